// What the figures of a run were made of, as the run notes it beside its outcome. See common/Provenance.h.
#pragma once

#include "platform/registers/RecordTypes.h"

#pragma pack(push, 1)
struct Origin {
    qint16 planYear; // 0: the run is from a time that did not note it
    RecordDate day;
    qint32 stands, ofStands; // rows of the stand register that took part, and that it had
    char state[16];          // of all its stands and settings (stateOfPlan()); zeros: not known
};
#pragma pack(pop)
