// Named extracts: rectangles of a map stored under a name in UTSNITT.LST of the map's folder.
#pragma once

#include "maplib/geom/Node.h"

#include <QStringList>
#include <optional>
#include <vector>

struct TUtsnitt {
    QString name;                                    // without ";"
    double west = 0, north = 0, east = 0, south = 0; // world coordinates, metres
    QString unread; // the line as it stood in the file when a number in it could not be read; written back as it is
    friend bool operator==(const TUtsnitt&, const TUtsnitt&) = default;
};
using TUtsnittsData = std::vector<TUtsnitt>;

namespace FrmUtsni {

inline const QString listName = QStringLiteral("UTSNITT.LST");     // in the map's folder
inline const QString latest = QStringLiteral("<Senaste angivna>"); // the rectangle last given in the drawing program

// Internal map units of the current map; nothing when it has no size.
std::optional<Box> RectOf(const TUtsnitt& extract);

// The current map's extracts. Extracts in the older files (*.BLA, *.UTS) are moved into UTSNITT.LST first.
TUtsnittsData LoadList();
// Lines as they stand in UTSNITT.LST of a map's folder; nothing when the map has no such file.
std::optional<TUtsnittsData> ReadList(const QString& mapFolder);
QStringList Lines(const TUtsnittsData& extracts); // of that file
void SaveList(const TUtsnittsData& extracts);     // throws FileError; an empty list removes the file

std::optional<Box> FindUtsnitt(const QString& name);    // exact name
void SaveUtsnitt(const QString& name, const Box& rect); // throws FileError

} // namespace FrmUtsni
