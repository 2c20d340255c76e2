// Where the outcome of a valuation is kept: its rows (resvarde.btr), its parameters (mvparams.btr) and VARDENU of the
// stands. What a run has found goes there all together, or not at all.
#pragma once

#include "common/records/ValuationRecords.h"
#include "plan/data/property/PlanSession.h"

#include <functional>

// Opens one of a property's two valuation registers and points its alias at it. A missing one is made; one that cannot
// be read is kept under the name with .OLD behind it, with a message, and made anew. Throws RegisterError.
void OppnaVarderingsregister(Register& reg, const QString& fileName, const RecordDefinition& definition,
                             const TActProjPara& project);

class ResultStore {
public:
    // Throws RegisterError when the outcome could not be written: a read-only folder, another program that holds a
    // register.
    explicit ResultStore(TDataModule1& plan);

    struct Value {
        qint64 stand; // its position in the stand register
        double kronor;
    };
    // The stands are read anew, so what others have changed in them meanwhile stays; those that are gone are passed
    // over.
    void write(const std::vector<Resvarde>& rows, const std::function<void(Mvparams&)>& setParameters,
               const std::vector<Value>& values);

private:
    Register rows_, parameters_, stands_;
};
