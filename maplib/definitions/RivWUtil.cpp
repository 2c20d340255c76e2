#include "maplib/definitions/RivWUtil.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/project/MyFileCtrl.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFileInfo>
#include <algorithm>

namespace RivWUtil {

namespace {

const QString kartIni = QStringLiteral("KART.INI"), delblad = QStringLiteral("DELBLAD.LST");

// What a map's sheet index says, read in a session of its own so that the open map keeps its state.
std::optional<MapState> sheetIndexOf(const QString& project, const QString& map) {
    MapSession visited;
    visited.part<ProjectState>() = ProjUtil::state();
    visited.part<MapState>().program = RivData::map().program;
    const SessionScope scope(visited);
    if (!DefFiler::LoadSheetIndexOf(project, map))
        return {};
    return RivData::map();
}

void bringSheetListUpToDate(const QString& folder, const MapState& map) {
    const QString path = Paths::join(folder, delblad);
    const QStringList before = UbeUtils::LoadListFile(path);
    QStringList lines;
    std::array<bool, MapState::rows * MapState::columns> listed{};
    for (const QString& line : before)
        if (const auto sheet = ProjUtil::ParseSheetNumber(line); sheet && map.sheet(sheet->row, sheet->column).exists) {
            lines << line;
            listed[std::size_t((sheet->row - 1) * MapState::columns + sheet->column - 1)] = true;
        }
    for (int row = 1; row <= MapState::rows; ++row)
        for (int column = 1; column <= MapState::columns; ++column)
            if (map.sheet(row, column).exists && !listed[std::size_t((row - 1) * MapState::columns + column - 1)])
                lines << ProjUtil::SheetNumberText(row, column) + QStringLiteral(" ; ");
    if (lines == before)
        return;
    lines.sort();
    MyFileCtrl::SaveStrings(path, lines);
}

// " ;Norra skogen"; a map whose index is of an older kind has a star before its title.
QString titleOf(const QString& folder, bool oldIndex) {
    const Text::Lines file = Text::readLines(Paths::join(folder, kartIni));
    const QString title = (oldIndex ? QStringLiteral("*") : QString()) + file.lines.value(0).section(u'=', 1);
    return title.isEmpty() ? QString() : QStringLiteral(" ;") + title;
}

} // namespace

std::optional<ProjectMaps> ScanProjectMaps(const QString& projectFolder) {
    if (!Paths::folderExists(projectFolder)) {
        messages().error(QStringLiteral("Projekt katalogen %1 finns ej").arg(projectFolder));
        return {};
    }
    ProjectMaps maps;
    maps.writable = QFileInfo(Paths::resolve(projectFolder)).isWritable();
    if (!maps.writable)
        messages().warning(
            QStringLiteral("Projekt katalogen %1 är skriv skyddad. Inget kan sparas.").arg(projectFolder));
    for (const QString& folder : Paths::findFolders(projectFolder)) {
        const QString name = Paths::nameOf(folder);
        if (name.startsWith(u'.'))
            continue;
        const auto map = sheetIndexOf(projectFolder, name);
        if (!map)
            continue;
        try {
            if (maps.writable && !map->oldIndex)
                bringSheetListUpToDate(folder, *map);
        } catch (const FileError& error) { // the other maps can be opened all the same
            messages().warning(error.text());
        }
        maps.lines << name + titleOf(folder, map->oldIndex);
    }
    std::sort(maps.lines.begin(), maps.lines.end(),
              [](const QString& a, const QString& b) { return Text::compare(a, b) < 0; });
    return maps;
}

std::optional<QStringList> LoadProjectMaps(const QString& projectFolder) {
    const auto maps = ScanProjectMaps(projectFolder);
    if (!maps)
        return {};
    if (maps->writable)
        MyFileCtrl::SaveStrings(Paths::join(projectFolder, mapList), maps->lines);
    return maps->lines;
}

std::optional<Box> ClipRectangle() {
    const StoredClip& clip = RivData::map().clip;
    if (clip.folder != ProjUtil::MapFolder() || clip.x0 >= clip.x1 || clip.y0 >= clip.y1)
        return {};
    return Box{clip.x0, clip.y0, clip.x1, clip.y1};
}

void CompleteKartIni(QStringList& lines) {
    for (qsizetype i = lines.size(); i < qsizetype(kartIniKeys.size()); ++i)
        lines << kartIniKeys[std::size_t(i)];
}

bool WriteKartIniKey(const QString& key, const QString& value) {
    const QString path = Paths::join(ProjUtil::MapFolder(), kartIni);
    QStringList lines = Paths::fileExists(path) ? MyFileCtrl::LoadStrings(path) : QStringList();
    CompleteKartIni(lines);
    const QString name = key.section(u'=', 0, 0).trimmed() + u'=';
    const auto line =
        std::find_if(lines.begin(), lines.end(), [&](const QString& l) { return Text::startsWithText(l, name); });
    if (line != lines.end())
        *line = name + value.trimmed();
    else
        messages().error(QStringLiteral("Fel i eller gammal KART.INI. Lagra om i Kartegenskaperna"));
    const bool found = line != lines.end();
    MyFileCtrl::SaveStrings(path, lines);
    return found;
}

} // namespace RivWUtil
