#include "maplib/drawfile/FrmLegen.h"
#include "rivycmd/cmd/BatchFrm.h"
#include "rivycmd/cmd/KommTolk.h"
#include "rivycmd/cmd/RunTable.h"

// "RIT_FRAN_FIL: 'Rutor.txt' L": a drawing in millimetres into the sheet. What did not fit is no fault.
static bool drawFromFile(const QStringList& arguments) {
    const QString message = FrmLegen::DrawFromFile(arguments.value(0), arguments.value(1));
    KommTolk::Say(message.isEmpty() ? QStringLiteral("OK") : message);
    return true;
}

void add_cmd_runs() {
    Runs::add(BatchCommand{QStringLiteral("RIT_FRAN_FIL"), drawFromFile});
    Runs::add({'B', {}, BatchFrm::RunBatch}); // a batch starts no other, which might be itself
}
