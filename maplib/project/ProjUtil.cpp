#include "maplib/project/ProjUtil.h"

#include "maplib/project/CmdUtils.h"
#include "maplib/project/FIOce.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <algorithm>

QString ProjectNode::text() const {
    return title.isEmpty() ? folder : folder + QStringLiteral(" ; ") + title;
}

int ProjectTree::find(const QString& folder) const {
    const auto at = std::find_if(nodes.begin(), nodes.end(),
                                 [&](const ProjectNode& node) { return ProjUtil::SameFolder(node.folder, folder); });
    return at == nodes.end() ? -1 : int(at - nodes.begin());
}

namespace ProjUtil {

namespace {

const ProjectNode backupNode{0, QStringLiteral("A:"), QStringLiteral("Backup")};
const ProjectNode deviceNode{0, QStringLiteral("WinCe:\\Rivy"), QStringLiteral("Mobile Device")};

QString treeFile(const QString& baseFolder) {
    return Paths::join(baseFolder, settingsFolder, QStringLiteral("PROJTRAD.INI"));
}

ProjectTree readTree(const QString& baseFolder) {
    ProjectTree tree;
    for (const QString& line : Text::readLines(treeFile(baseFolder)).lines) {
        const int depth =
            int(std::find_if(line.begin(), line.end(), [](QChar c) { return c != u'\t'; }) - line.begin());
        const auto [folder, title] = UbeUtils::SplitValueComment(line.mid(depth));
        if (!folder.isEmpty())
            tree.nodes.push_back({depth, ProjUtil::FolderFrom(baseFolder, folder), title});
    }
    return tree;
}

// "folder=map;sheet"; a shared folder's path may have such a sign, too
QString nameOfEntry(const QString& entry) {
    return entry.left(entry.lastIndexOf(u'='));
}

int placeOf(const QStringList& entries, const QString& folder) {
    for (int i = 0; i < entries.size(); ++i)
        if (entries[i].contains(u'=') && SameFolder(nameOfEntry(entries[i]), folder))
            return i;
    return -1;
}

// "-10 4 1920 1128 314 510 1081 F T"
void readScreenPara(const QString& text, StartSettings& start) {
    qsizetype at = 0;
    for (int& value : start.screen) {
        while (at < text.size() && text[at] == u' ')
            ++at;
        const qsizetype from = at;
        while (at < text.size() && (text[at] == u'-' || (text[at] >= u'0' && text[at] <= u'9')))
            ++at;
        bool ok = false;
        const int number = text.mid(from, at - from).toInt(&ok);
        if (ok)
            value = number;
    }
    if (text.size() - at >= 3)
        start.screenFlags = {text.mid(at + 1, 1) == QLatin1String("T"), text.mid(at + 3, 1) == QLatin1String("T")};
}

QStringList takeRecent(QStringList& entries) {
    const qsizetype at = entries.indexOf(QStringLiteral("5Senaste="));
    if (at < 0)
        return {};
    entries.removeAt(at);
    const QStringList recent = entries.mid(at, 5);
    entries.remove(at, recent.size());
    return recent;
}

QString quoted(const QString& text) {
    return u'"' + text + u'"';
}

} // namespace

QString LastProjectFolder() {
    return state().levels.isEmpty() ? QString() : state().levels.last();
}

QString MapFolder() {
    return MapFolder(state().active.projectFolder, state().active.mapName);
}

QString FolderFrom(const QString& start, const QString& folder) {
    if (folder == QLatin1String("."))
        return start;
    const bool relative = folder.startsWith(QLatin1String("./")) || folder.startsWith(QLatin1String(".\\"));
    return relative ? Paths::join(start, folder.mid(2)) : folder;
}

QString FolderSeenFrom(const QString& start, const QString& folder) {
    if (SameFolder(folder, start))
        return QStringLiteral(".");
    return folder.startsWith(start + u'/') ? u'.' + folder.mid(start.size()) : folder;
}

QString MapFolder(const QString& projectFolder, const QString& map) {
    return Paths::join(projectFolder, map);
}

QString SheetFileName(int row, int column) {
    return Paths::join(MapFolder(),
                       state().active.mapName.left(4) + SheetNumberText(row, column) + QStringLiteral(".KAR"));
}

std::optional<SheetNumber> ParseSheetNumber(QStringView text) {
    const auto number = [&](int at) {
        const int tens = text[at].unicode() - '0', ones = text[at + 1].unicode() - '0';
        return (tens == 0 && ones >= 1 && ones <= 9) || (tens == 1 && ones == 0) ? tens * 10 + ones : 0;
    };
    if (text.size() < 4 || !number(0) || !number(2))
        return {};
    return SheetNumber{number(0), number(2)};
}

QString SheetNumberText(int row, int column) {
    return QStringLiteral("%1%2").arg(row, 2, 10, QLatin1Char('0')).arg(column, 2, 10, QLatin1Char('0'));
}

bool IsValidFileName(const QString& name) {
    static const QString refused = QStringLiteral("\"*./:;<>?\\|");
    return !name.isEmpty() && std::none_of(name.begin(), name.end(), [](QChar c) { return refused.contains(c); });
}

bool SameFolder(const QString& a, const QString& b) {
    const auto plain = [](QString path) {
        path.replace(u'\\', u'/');
        while (path.size() > 1 && path.endsWith(u'/'))
            path.chop(1);
        return path;
    };
    return Text::sameText(plain(a), plain(b));
}

LevelSpec ParseSpec(const QString& spec) {
    if (spec.isEmpty())
        return {};
    const auto digit = [&](int at) { return at < spec.size() && spec[at] >= u'0' && spec[at] <= u'9'; };
    const int count = std::max(1, ProjectLevelCount());
    const QChar level = spec[0].toUpper();
    LevelSpec result;
    qsizetype nameAt = 1;
    if (level == u'R')
        result.level = 0;
    else if (level == u'P')
        result.level = count - 1;
    else if (digit(0)) {
        result.level = spec[0].digitValue();
        if (digit(1)) {
            result.level = result.level * 10 + spec[1].digitValue();
            nameAt = 2;
        }
    } else
        result.level = count;
    result.name = spec.mid(nameAt + (spec.mid(nameAt, 1) == QLatin1String(" ")));
    return result;
}

QString LevelName(int level) {
    const int count = std::max(1, ProjectLevelCount());
    return level == 0           ? QStringLiteral("R")
           : level == count - 1 ? QStringLiteral("P")
           : level == count     ? QStringLiteral("K")
                                : QString::number(level);
}

QString SettingsFilePath(const QString& kind, const QString& spec) {
    const auto [level, name] = ParseSpec(spec);
    if (!IsValidFileName(name) && name != QLatin1String("*"))
        return {};
    const QString file = kind + name + QStringLiteral(".INS");
    const QStringList& levels = state().levels;
    if (level >= std::max<qsizetype>(1, levels.size()))
        return Paths::join(MapFolder(), file);
    const QString project = levels.isEmpty() ? state().active.projectFolder : levels[levels.size() - level - 1];
    return Paths::join(project, settingsFolder, file);
}

QStringList SettingsFilesOfLevel(const QString& kind, int level) {
    const QString mask = SettingsFilePath(kind, QStringLiteral("%1 *").arg(level));
    QStringList specs;
    for (const QString& path : Paths::find(Paths::folderOf(mask), Paths::nameOf(mask)))
        specs << LevelName(level) + u' ' + CmdUtils::NameWithoutKind(kind, path);
    std::sort(specs.begin(), specs.end(), [](const QString& a, const QString& b) { return Text::compare(a, b) < 0; });
    return specs;
}

QStringList ListSettingsFiles(const QString& kind, int lowestLevel, bool withMap) {
    const int count = std::max(1, ProjectLevelCount());
    QStringList specs;
    if (withMap && !state().active.mapName.isEmpty())
        specs = SettingsFilesOfLevel(kind, count);
    for (int level = count - 1; level >= std::max(0, lowestLevel); --level)
        specs += SettingsFilesOfLevel(kind, level);
    return specs;
}

void EnsureSpecialTreeEntries(ProjectTree& tree) {
    auto& nodes = tree.nodes;
    if (nodes.empty())
        return;
    if (nodes.size() == 1 || nodes.back().depth > 0)
        nodes.push_back(backupNode);
    if (nodes.size() == 2 || nodes[nodes.size() - 2].depth > 0)
        nodes.push_back(deviceNode);
}

bool SaveProjectTree(const QString& baseFolder, const ProjectTree& tree) {
    QStringList lines;
    // Folders of the installation stay relative, so that it can be moved.
    for (ProjectNode node : tree.nodes) {
        node.folder = FolderSeenFrom(baseFolder, node.folder);
        lines << QString(node.depth, u'\t') + node.text();
    }
    return Text::writeLines(treeFile(baseFolder), lines);
}

ProjectTree LoadProjectTree(const QString& baseFolder) {
    ProjectTree tree = readTree(baseFolder);
    const bool isNew = !Paths::fileExists(treeFile(baseFolder)); // one that cannot be read is not written over
    if (tree.nodes.empty())
        tree.nodes.push_back({0, baseFolder, {}});
    tree.selected = tree.find(state().active.projectFolder);
    if (tree.selected < 0) {
        tree.selected = 0;
        state().active.projectFolder = baseFolder;
    }
    EnsureSpecialTreeEntries(tree);
    if (isNew)
        SaveProjectTree(baseFolder, tree); // a base folder that cannot be written is read all the same
    return tree;
}

bool IsTopLevelNode(const ProjectTree& tree, int index) {
    return index > 0 && index < int(tree.nodes.size()) && tree.nodes[std::size_t(index)].depth == 0;
}

void BuildProjectChain(const ProjectTree& tree, int index, const QString& folder) {
    if (index < 0 || index >= int(tree.nodes.size()) || IsTopLevelNode(tree, index))
        return;
    QStringList levels{folder};
    int depth = tree.nodes[std::size_t(index)].depth;
    for (int i = index - 1; i >= 0 && depth > 0; --i)
        if (const ProjectNode& node = tree.nodes[std::size_t(i)]; node.depth < depth) {
            levels << node.folder;
            depth = node.depth;
        }
    state().levels = levels;
}

bool LoadStartSettings(const QString& fileName, ProjectTree* tree) {
    const QString path = Paths::resolve(fileName);
    ProjectState& now = state();
    now.active.startFolder = Paths::folderOf(path).chopped(1);
    now.start = {};
    QStringList& lines = now.start.entries;
    if (Paths::fileExists(path)) {
        const Text::Lines file = Text::readLines(path);
        if (!file.ok) {
            messages().error(QStringLiteral("Kan ej läsa filen: %1").arg(path));
            return false;
        }
        lines = file.lines;
    }
    const QString screen = QStringLiteral("ScreenStartPara=");
    if (!lines.isEmpty() && lines.first().startsWith(screen))
        readScreenPara(lines.takeFirst().mid(screen.size()), now.start);

    const auto placed = [&](const QString& folder) { return FolderFrom(now.active.startFolder, folder); };
    for (QString& line : lines)
        if (const auto end = line.lastIndexOf(u'='); end > 0)
            line.replace(0, end, placed(line.left(end)));

    QString base;
    now.active.projectFolder.clear();
    now.active.startFlag = false;
    const QString first = lines.isEmpty() ? QString() : lines.takeFirst();
    if (!first.isEmpty()) {
        const QStringList parts = UbeUtils::SplitColumns(first);
        base = placed(parts.value(0));
        now.active.startFlag = parts.value(2).startsWith(u'S');
        if (const QString project = parts.value(1); project != QLatin1String("A:") && !FIOce::IsCePath(project))
            now.active.projectFolder = placed(project);
        if (!UbeUtils::PathExists(base)) {
            messages().error(QStringLiteral("Mappen %1 saknas. Fel i filen %2").arg(quoted(base), path));
            return false;
        }
    } else {
        base = Paths::programFolder();
        if (base.contains(u' ')) {
            messages().error(quoted(base) + QStringLiteral(" Tillåter inte blanktecken i sökvägen."));
            return false;
        }
    }
    now.start.recent = takeRecent(lines);
    if (!Paths::folderExists(Paths::join(base, settingsFolder))) {
        messages().error(QStringLiteral("Mappen %1 saknas.").arg(quoted(Paths::join(base, settingsFolder))));
        return false;
    }

    if (tree) {
        *tree = LoadProjectTree(base);
        BuildProjectChain(*tree, tree->selected, now.active.projectFolder);
        lines.removeIf([&](const QString& entry) { return tree->find(nameOfEntry(entry)) < 0; });
        return true;
    }
    if (now.active.projectFolder.isEmpty())
        now.active.projectFolder = base;
    now.levels = {now.active.projectFolder};
    if (!SameFolder(base, now.active.projectFolder))
        now.levels << base;
    const auto [map, sheet] = UbeUtils::SplitValueComment(GetProjectEntry());
    now.active.mapName = map;
    if (!sheet.isEmpty())
        now.active.sheet = sheet;
    return true;
}

void StoreProjectEntry(const QString& map, const QString& sheet) {
    StoreEntry(state().start.entries, state().active.projectFolder, map + (sheet.isEmpty() ? QString() : u';' + sheet));
}

QString GetProjectEntry() {
    return FindEntry(state().start.entries, state().active.projectFolder);
}

void StoreEntry(QStringList& entries, const QString& folder, const QString& value) {
    const QString entry = folder + u'=' + value;
    if (const int at = placeOf(entries, folder); at >= 0)
        entries[at] = entry;
    else
        entries << entry;
}

QString FindEntry(const QStringList& entries, const QString& folder) {
    const int at = placeOf(entries, folder);
    return at < 0 ? QString() : entries[at].section(u'=', -1);
}

} // namespace ProjUtil
