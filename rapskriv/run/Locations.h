// Points each report's tables at the open property's registers and sets the formulas that it expects. Numbers of
// tables, sections and subreports are those of the report files.
#pragma once

#include "common/Project.h"

#include <vector>

class PrintRun;

struct ReportLocation { // one row a report
    const char16_t* file;
    int code;
    bool landscape;
    void (*locate)(PrintRun& run);
};
const std::vector<ReportLocation>& reportLocations();

// Finds the report, whatever the case of its name. An unknown one prints with the registers that its tables name.
void SetLocation(PrintRun& run, const QString& report);
void SetLocationMain(PrintRun& run);

// The conditions of a list's rows, joined by "and".
QString AddSelectionTerm(const QString& terms, const QString& term);

// The management template that the valuation works with.
QString SkotselmallPath(const TActProjPara& project);
