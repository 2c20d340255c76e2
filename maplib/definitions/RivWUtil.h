// Lists of a project's maps (KARTOR.LST) and a map's sheets (DELBLAD.LST), and the keys of a map's KART.INI. The views
// that show the lists are filled by maplib/dialogs/MapListViews.h.
#pragma once

#include "maplib/geom/Node.h"

#include <QString>
#include <QStringList>
#include <array>
#include <optional>

namespace RivWUtil {

// Looks through a project's folder for maps and brings each one's DELBLAD.LST up to date. Nothing after a message when
// the folder is missing; a folder that cannot be written is only read, after a warning.
struct ProjectMaps {
    QStringList lines; // "FAST12 ;title"
    bool writable = true;
};
std::optional<ProjectMaps> ScanProjectMaps(const QString& projectFolder);
inline const QString mapList = QStringLiteral("KARTOR.LST");              // in the project's folder
std::optional<QStringList> LoadProjectMaps(const QString& projectFolder); // and writes the lines into KARTOR.LST

// The rectangle last given in the drawing program, when it belongs to the current map.
std::optional<Box> ClipRectangle();
inline bool HasClipRectangle() {
    return ClipRectangle().has_value();
}

// The keys of KART.INI, each on the line of its place.
inline constexpr std::array<QLatin1StringView, 9> kartIniKeys{
    QLatin1StringView("Titel="),       QLatin1StringView("Maner="),        QLatin1StringView("PlotlogSvartVit="),
    QLatin1StringView("PlotlogFarg="), QLatin1StringView("Plotlog4Film="), QLatin1StringView("PlotlogFlerFilm="),
    QLatin1StringView("RitLista="),    QLatin1StringView("Raster="),       QLatin1StringView("Attribut=")};
// Adds the standard keys that the lines are too few for.
void CompleteKartIni(QStringList& lines);
// Into the current map's KART.INI. False after a message.
bool WriteKartIniKey(const QString& key, const QString& value);

} // namespace RivWUtil
