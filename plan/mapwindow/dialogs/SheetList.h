// The sheets of the current map as lists show them: "0103 Norra skiftet", the line of the map's DELBLAD.LST, or the
// bare number.
#pragma once

#include <QString>
#include <vector>

struct NamedSheet {
    int row = 1, column = 1;
    QString title;
    bool isOpen() const; // the one that is edited
};
std::vector<NamedSheet> sheetsOfMap(); // row by row
