// The layout of a map file, apart from the store: bytes to objects in the file's order, and back. LagraFil loads and
// saves the open map with it, kardump turns it into text.
#pragma once

#include "maplib/Codes.h"
#include "maplib/store/MapObjects.h"
#include "platform/base/Files.h"

class MapStore;

// By code; a list shorter than a type's codes means empty codes.
struct MapContents {
    std::vector<std::vector<Line>> lines;
    std::vector<std::vector<PointObject>> points;
    std::vector<std::vector<Area>> areas;
    std::array<std::vector<std::vector<TextGroup>>, 2> groups; // texts, symbol strings

    bool wide = false;       // 32-bit coordinates
    bool oem = false;        // texts in code page 850 (versions 31 and 32)
    bool attributes = false; // the map has its attributes switched on
    int textMode = 0;        // TextModes::attributeMode

    bool empty() const; // no object
};

namespace KarFile {

// False, with a sentence for the user, when the bytes are no map file of a known version or end too early.
bool read(ByteReader& file, MapContents& contents, QString& error);

struct WriteOptions {
    bool wide = false; // when a coordinate does not fit into 16 bits the file is written wide all the same
    bool oem = false;
    bool attributes = false;
    int textMode = 0;
    int omittedLines = -1; // a code whose lines are not written
};
// How many objects were written. Lines, areas and texts that are none (one node, no text) are left out.
qsizetype write(ByteWriter& file, const MapStore& store, const WriteOptions& options);
qsizetype write(ByteWriter& file, const MapContents& contents);

} // namespace KarFile
