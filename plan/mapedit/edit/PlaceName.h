// The 64 bytes that every text of a map of place names carries: which name of the register it shows. The first letter
// tells what follows, "O" a place name and "U" an explaining text.
#pragma once

#include "maplib/store/MapObjects.h"

#include <QString>

namespace PlaceName {

using Record = std::array<char, TAttriRec::dataSize>;

// Places in the record. An explaining text has only `id`, of six letters.
struct Field {
    int from, length;
};
constexpr Field place{1, 10}, mapText{11, 6}, parish{17, 6}, language{23, 2}, part{25, 1}, id{1, 6};

bool isPlace(const Record& record);
QString value(const Record& record, Field field); // trimmed
void set(Record& record, Field field, const QString& value);
void prepare(Record& record, bool isPlace); // as it is stored: blanks where nothing is said, Swedish unless told
QString described(const Record& record);    // for the status line

// A name that stands on the map in parts: they are numbered from 1, and only the first keeps its number in the
// register.
void beginParts(Record& record);
void nextPart(Record& record);

} // namespace PlaceName
