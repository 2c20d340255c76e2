#include "rivycmd/cmd/BatchFrm.h"
#include "rivycmd/cmd/RunTable.h"

void add_cmd_runs() {
    Runs::add({'B', QStringLiteral("BATCH"), BatchFrm::RunBatch});
}
