// The files of one input run, one after the other through their format's reader.
#pragma once

#include "rivycmd/exchange/import/ImpoHant.h"

namespace ImportIn {

struct Result {
    int files = 0;  // that fit the pattern
    int read = 0;   // to their end, whatever small faults they had
    int failed = 0; // the others
    int cut = 0;    // end too early, as far as can be told
    bool whole() const { return failed == 0 && cut == 0; }
};
// What goes wrong with a file is an error line of the run, and the next one is read. For a map that is only now made of
// it a file that ends too early will do, with a remark.
Result ImportFiles(const ImportJob& job, ImpoHant& sink);
QString pattern(const ImportJob& job);   // with its folder
QStringList files(const ImportJob& job); // that fit it

} // namespace ImportIn
