// The sheets (delblad) that a run works on. The text form after "FILVAL: " and the walk over the sheets are in
// RivUrval.
#pragma once

#include <QString>

struct TDelbladUrval {
    enum Kind : quint8 {
        None = 0,
        Current = 1,   // the current sheet
        Marked = 2,    // sheets marked in the drawing program
        Range = 3,     // a block of rows and columns
        List = 4,      // `list`
        SavedList = 5, // `list`, read from the settings file `savedList`
        All = 6,
        Parameter = 7 // the sheet given as argument number `parameter`
    };
    Kind kind = None;
    int fromRow = 1, toRow = 1, fromColumn = 1, toColumn = 1; // 1..10
    int count = 0;                                            // sheets found when last counted
    QString list = QStringLiteral("0101,0103");
    QString parameter = QStringLiteral("2"); // one digit
    QString savedList;                       // "R Norra": level, blank and name of a "Dd" settings file

    friend bool operator==(const TDelbladUrval&, const TDelbladUrval&) = default;
};
