// Sheet selections as settings files write them after "FILVAL:", the walk over the selected sheets, and selections of
// object codes. The record TDelbladUrval is in SheetSelection.h.
#pragma once

#include "maplib/Codes.h"
#include "maplib/definitions/SheetSelection.h"

#include <QString>
#include <functional>

// Where a walk over the sheets of a selection stands.
struct TFindDelbladUrval {
    int row = 1, column = 1; // the sheet found
    QString fileName;        // its map file

    // The block being walked and the place in a list; the walk's own.
    int firstColumn = 1, lastColumn = 1, lastRow = 1;
    int position = 0;
    bool insideBlock = false, finished = false, mustExist = false;
};

namespace RivUrval {

// "*", "%ACTFILVAL%", "*1-2,9-10", "0101,0103", "*E P Norra" ...; ok is false when a block's four numbers are not
// there or a saved list cannot be read.
TDelbladUrval ParseSelection(const QString& text, bool* ok = nullptr);
// Four numbers 1 to 10 into rows and columns; false and nothing changed when there are not four.
bool ParseSheetRange(const QString& text, TDelbladUrval& selection);
QString SelectionValueText(const TDelbladUrval& selection);
QString SelectionText(const TDelbladUrval& selection); // "FILVAL: " and the value, lists in quotes

// With mustExist only sheets that have a map file.
bool FirstSheet(const TDelbladUrval& selection, bool mustExist, TFindDelbladUrval& at);
bool NextSheet(const TDelbladUrval& selection, TFindDelbladUrval& at);
QString FirstSheetNumber(const QString& selectionText); // "0101", empty when nothing is selected
bool SheetInSelection(const QString& sheet, const QString& selectionText);

// Counts the sheets that have a map file; with `load` the store is emptied and they are read into it. False when one
// could not be read, which has been reported.
bool LoadSelectedSheets(bool load, TDelbladUrval& selection);
QString ReadListFile(const QString& spec); // first line of a saved list; a missing file throws FileError

// "P3-5,9L10Y": points, lines, areas (Y), texts and symbols; a letter alone is its whole type, an empty text
// everything.
TKodSelektering ParseCodeSelection(const QString& text);
bool NamesCodes(const QString& text); // and says nothing else, as "XYZ" does
// Every run of codes that such a text names, clamped to its type.
void ScanCodes(const QString& text, const std::function<void(ObjectType, int first, int last)>& run);
// A code-selection file "S_"; false and nothing changed when there is none.
bool LoadCodeSelection(const QString& spec, TKodSelektering& selection);
bool SaveCodeSelection(const QString& path, const TKodSelektering& selection); // false after a message
QString CodeSelectionText(const TKodSelektering& selection); // as ParseCodeSelection reads it; empty: no code at all

} // namespace RivUrval
