// The files of one input run, one after the other through their format's reader.
#pragma once

#include "rivycmd/exchange/import/ImpoHant.h"

namespace ImportIn {

struct Result {
    int files = 0;         // that fit the pattern
    int whole = 0;         // read to their end, whatever small faults they had
    int cut = 0;           // of those: that end within a line
    bool replaces = false; // one of those was not cut and gave the sheet something: what was there before may go
};
// What goes wrong with a file is an error line of the run, and the next one is read.
Result ImportFiles(const ImportJob& job, ImpoHant& sink);
QString pattern(const ImportJob& job);   // with its folder
QStringList files(const ImportJob& job); // that fit it

} // namespace ImportIn
