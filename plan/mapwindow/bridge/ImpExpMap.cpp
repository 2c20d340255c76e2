#include "plan/mapwindow/bridge/ImpExpMap.h"

#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"

#include <QOperatingSystemVersion>
#include <QSysInfo>

namespace {

const QString common = QStringLiteral("common"), queryFile = QStringLiteral("QUERYFILE;"),
              queryFolder = QStringLiteral("QUERYDIR");

struct System {
    QString name = QStringLiteral("?"), pack;
    int platform = 3, major = 0, minor = 0, build = 0;
};

const System& thisSystem() {
    static const System system = [] {
        System found;
        if (const auto version = QOperatingSystemVersion::current();
            version.type() == QOperatingSystemVersion::Windows) {
            found = {QStringLiteral("nt"),  {}, 2, version.majorVersion(), version.minorVersion(),
                     version.microVersion()};
        } else {
            const QStringList numbers = QSysInfo::kernelVersion().section(u'-', 0, 0).split(u'.');
            found.major = numbers.value(0).toInt();
            found.minor = numbers.value(1).toInt();
            found.build = numbers.value(2).toInt();
        }
        return found;
    }();
    return system;
}

QStringList systemSections() {
    const System& system = thisSystem();
    const QString major = system.name + QString::number(system.major);
    return {major + u'.' + QString::number(system.minor), major, system.name, common};
}

// Words between blanks; quotes hold one together and macros are never parted.
QStringList wordsOf(const QString& line) {
    QStringList words;
    QString word;
    bool quoted = false, any = false;
    for (const QChar c : line) {
        if (c == u'"') {
            quoted = !quoted;
            any = true;
        } else if (c.isSpace() && !quoted) {
            if (any)
                words += word;
            word.clear();
            any = false;
        } else {
            word += c;
            any = true;
        }
    }
    if (any)
        words += word;
    return words;
}

// "Text|*.txt|Alla|*.*" as Qt writes it.
QString qtFilter(const QString& filter) {
    const QStringList parts = filter.split(u'|');
    QStringList filters;
    for (qsizetype i = 0; i + 1 < parts.size(); i += 2)
        filters += QStringLiteral("%1 (%2)").arg(parts[i].section(u'(', 0, 0).trimmed(),
                                                 QString(parts[i + 1]).replace(u';', u' '));
    return filters.isEmpty() ? QStringLiteral("%1 (%1)").arg(filter) : filters.join(QStringLiteral(";;"));
}

} // namespace

ImpExpMap::ImpExpMap(const QString& script, const TActProjPara& property, const QString& parameters)
    : ini_(Paths::join(Paths::programFolder(), QStringLiteral("impexp.map"))), script_(script),
      programFolder_(Paths::programFolder()) {
    if (!ini_.value(script, QStringLiteral("1")).isEmpty())
        for (const QString& key : ini_.keys(script))
            templates_ += ini_.value(script, key);
    macros_ = {{QStringLiteral("PROGRAM"), programFolder_},
               {QStringLiteral("PROJEKT"), property.projectFolder},
               {QStringLiteral("FASTIGHET"), Paths::join(property.projectFolder, property.property)},
               {QStringLiteral("FASTIGHETSNAMN"), property.property},
               {QStringLiteral("INSPATH"), Paths::join(programFolder_, QStringLiteral("RITVY.UBE"))},
               {QStringLiteral("INS"), script}};
    for (const QString& pair : Text::splitCommaText(parameters))
        if (const qsizetype equals = pair.indexOf(u'='); equals > 0)
            macros_.push_back({pair.left(equals), pair.mid(equals + 1), false});
}

QString ImpExpMap::setting(const QString& key) const {
    for (const QString& section : systemSections())
        if (const QString value = ini_.value(section, key); !value.isEmpty())
            return value;
    return {};
}

const ImpExpMap::Macro* ImpExpMap::find(QStringView name) const {
    for (const Macro& macro : macros_)
        if (Text::sameText(macro.name, name))
            return &macro;
    return nullptr;
}

QString ImpExpMap::ExpandMacros(const QString& text, bool forBatch) const {
    const auto value = [&](const Macro& macro) {
        return forBatch && macro.own ? Text::decode(Text::encode(macro.value, Text::CodePage::Oem850)) : macro.value;
    };
    QString out;
    qsizetype word = 0; // where the word begins in `out`
    bool inQuotes = false, quoting = false;
    for (qsizetype at = 0; at < text.size(); ++at) {
        const QChar c = text[at];
        const qsizetype end = c == u'%' ? text.indexOf(u'%', at + 1) : -1;
        if (end > at) {
            const QStringView name = QStringView(text).sliced(at + 1, end - at - 1);
            if (Text::sameText(name, QStringLiteral("RIVYCMD"))) {
                const QString program = setting(QStringLiteral("rivycmd"));
                const QString path = ExpandMacros(program.isEmpty() ? Paths::sideProgram(QStringLiteral("rivycmd"))
                                                  : program.contains(QStringLiteral("%RIVYCMD%"), Qt::CaseInsensitive)
                                                      ? QStringLiteral("rivycmd")
                                                      : program);
                out += forBatch ? Text::decode(Text::encode(path, Text::CodePage::Oem850)) : path;
                at = end;
                continue;
            }
            if (const Macro* macro = find(name)) {
                if (forBatch && macro->own && !inQuotes && !quoting && macro->value.contains(u' ')) {
                    out.insert(word, u'"');
                    quoting = true;
                }
                out += value(*macro);
                at = end;
                continue;
            }
        }
        if (c == u'"')
            inQuotes = !inQuotes;
        if (c == u' ') {
            if (quoting)
                out += u'"';
            quoting = false;
            word = out.size() + 1;
        }
        out += c;
    }
    return quoting ? out + u'"' : out;
}

// A file or folder for one "%QUERY...%"; where it was chosen last time is where the next search begins.
QString ImpExpMap::answer(const QString& query, bool& given) {
    const QString key = Settings::root + QStringLiteral("\\Import\\Karta\\") + script_,
                  name = QStringLiteral("Bibliotek"), last = Settings::text(key, name);
    if (Text::sameText(query, queryFolder)) {
        const QString folder = messages().chooseFolder(QStringLiteral("Välj mapp"), last);
        given = !folder.isEmpty();
        if (given)
            Settings::setText(key, name, folder);
        return given ? folder : find(u"INSPATH")->value;
    }
    const QString title = query.section(u';', 1, 1), filter = query.section(u';', 3);
    const QString file = messages().openFile(title, last, qtFilter(filter));
    given = !file.isEmpty();
    if (given)
        Settings::setText(key, name, Paths::folderOf(file));
    return file;
}

bool ImpExpMap::ask() {
    bool all = true;
    for (QString& line : templates_) {
        qsizetype at = 0;
        while ((at = line.indexOf(u'%', at)) >= 0) {
            const qsizetype end = line.indexOf(u'%', at + 1);
            const QString query = end < 0 ? QString() : line.mid(at + 1, end - at - 1);
            const bool file = Text::startsWithText(query, queryFile);
            if (!file && !Text::sameText(query, queryFolder)) {
                ++at;
                continue;
            }
            if (file && (query.count(u';') < 3 || query.section(u';', 3).isEmpty())) {
                ShowError(
                    QStringLiteral("impexp.map [%1]: %%2% saknar titel, filtyp eller filter.").arg(script_, query));
                return false;
            }
            bool given = true;
            const QString name = QStringLiteral("?%1").arg(macros_.size());
            macros_.push_back({name, all ? answer(query, given) : QString(), false});
            all = all && given;
            line.replace(at, end - at + 1, u'%' + name + u'%');
            at += name.size() + 2;
        }
    }
    return all;
}

std::vector<MapJob::Command> ImpExpMap::commands() const {
    std::vector<MapJob::Command> commands;
    for (const QString& line : templates_) {
        QStringList words = wordsOf(line);
        for (QString& word : words)
            word = ExpandMacros(word);
        if (!words.isEmpty())
            commands.push_back({words.takeFirst(), words});
    }
    return commands;
}

QString ImpExpMap::BatFileName() const {
    const QString name = ExpandMacros(ini_.value(common, QStringLiteral("bat"), QStringLiteral("rivycmd.bat")));
    return Paths::resolve(QFileInfo(name).isAbsolute() || Paths::hasDrive(name) ? name
                                                                                : Paths::join(programFolder_, name));
}

QString ImpExpMap::SystemInfoLine() const {
    const System& system = thisSystem();
    return QStringLiteral("Key: %1, OS: %2(%3), %4.%5(%6), %7")
        .arg(systemSections().first(), system.name)
        .arg(system.platform)
        .arg(system.major)
        .arg(system.minor)
        .arg(system.build)
        .arg(system.pack);
}

QStringList ImpExpMap::batch() const {
    QStringList lines;
    if (isOn(QStringLiteral("verbose")))
        lines += QStringLiteral("REM ") + SystemInfoLine();
    lines += QStringLiteral("CD \"%1\"").arg(programFolder_);
    for (const QString& line : templates_)
        lines += ExpandMacros(line, true);
    lines += QStringLiteral("echo Done >\"%1\"").arg(Paths::join(programFolder_, QStringLiteral("impexp.flg")));
    if (setting(QStringLiteral("exit")) == QLatin1String("1"))
        lines += QStringLiteral("exit");
    return lines;
}
