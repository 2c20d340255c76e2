// The symbols that symbol strings name by number: drawings of up to three pens, from the map session's SYM.DAT. 500
// units are the full symbol size; x grows from the symbol's origin on the base line, y downward.
#pragma once

#include "maplib/geom/Node.h"

#include <QString>
#include <array>
#include <vector>

class ByteReader;

struct SymbolPart {
    std::vector<std::vector<Nodes>> areas; // rings: the outer one first
    std::vector<Nodes> lines, dots;
    float penWidth = 0.01f; // fraction of the symbol size
};
struct SymbolRecord {
    QString name; // up to 11 characters
    std::array<SymbolPart, 3> part;
    int width = 500, height = 500;
    int extNumber = 0; // its number in exchange files, 0: the symbol's own
};

namespace SymbolLibrary {

// The file from its symbol count on. False, and no library, when it is damaged. With `createEmpty` numbers without a
// drawing get an empty one.
bool read(ByteReader& file, bool createEmpty);
void clear();

int last();                             // highest number, -1 without a library
const SymbolRecord* symbol(int number); // null when there is none

void setExternalNumber(int number, int value);
int externalNumber(int number);    // the number itself when the symbol has no other
int withExternalNumber(int value); // the other way; 1 when there is none

} // namespace SymbolLibrary
