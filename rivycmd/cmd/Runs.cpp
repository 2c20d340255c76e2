#include "rivycmd/cmd/BatchFrm.h"
#include "rivycmd/cmd/RunTable.h"

void add_cmd_runs() {
    Runs::add({'B', {}, BatchFrm::RunBatch}); // a batch starts no other, which might be itself
}
