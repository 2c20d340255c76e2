// Batch commands that prepare a map for an outside system:
//
//     PRE_ARC_IMPORT: 'Koder.txt' 'Symboler.xml' 1       symbols and codes of that system become a symbology
//     SPLITT_DASHLINE:                                   each dash and symbol along a line becomes an object
//     CREATE_ARCVIEW_TEMA: C:\Mallar C:\Export vagar     a theme file for an exported shape file
#pragma once

#include <QString>

namespace BatcHant {

// Writes SdPreArcImport.INS and M_PreArcImport.INS into the project's settings. False after a report; warnings stand on
// the page. Symbols that this program has no room for are left out of both files.
bool PreArcImport(const QString& codeList, const QString& symbolFile, const QString& shapeUnits);

// The lines of the loaded sheet that are drawn with dashes or symbols.
void SplitDashLines();

// What went wrong, empty when it is done.
QString CreateArcViewTema(const QString& templateFolder, const QString& exportFolder, const QString& theme);

} // namespace BatcHant
