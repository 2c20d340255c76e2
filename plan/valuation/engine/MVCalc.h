// What a property's forest is worth: every stand is carried forward year by year to its final fellings, with the
// measures of a management template or of its own plan, and what they earn and cost is discounted to today.
//
// Works on copies. Written are, at the end and together: VARDENU of the valued stands, the result register (RESVARDE)
// and the run's parameters (MVPARAMS).
#pragma once

#include "plan/data/property/PlanSession.h"
#include "plan/valuation/data/ExchangeTemplate.h"
#include "plan/valuation/data/ManagementTemplate.h"
#include "plan/valuation/data/ValuationSettings.h"
#include "plan/valuation/engine/YearStore.h"

#include <QStringList>
#include <memory>

class LongRun;
struct Avd;
struct Mvparams;
struct Origin;

// What the run's parameters tell of where its figures come from.
struct ValuationNames {
    QString managementTemplate, exchangeTemplate, protocol; // without folder and extension
};

class ValuationRun {
public:
    ValuationRun(TDataModule1& plan, const ValuationSettings& settings, const ManagementTemplate& measures,
                 const ExchangeTemplate& exchange, ValuationNames names = {});
    ~ValuationRun();

    // Values the stands that the stand register shows. False: the user stopped it; what was done until then is stored.
    // A stand that cannot be valued gets a line in errors(), and in the result, and keeps its value. Throws
    // RegisterError when nothing could be stored; then everything is as it was.
    bool run(LongRun& run);

    const QStringList& errors() const { return errors_; }
    const QStringList& status() const { return status_; } // for developers
    bool detailedStatus = false;                          // also what is done with each stand

private:
    struct Shared;
    class Stand;
    int valueStands(LongRun& run, Shared& shared); // how many
    void setParameters(Mvparams& row, const Origin& origin) const;
    void describe(const Avd& stand, int number);
    void MVFel(const Avd& stand, const QString& text);
    void MVLogg(const QString& text);

    TDataModule1& plan_;
    const ValuationSettings settings_;
    const ManagementTemplate& measures_;
    const ExchangeTemplate& exchange_;
    const ValuationNames names_;
    QStringList errors_, status_;
    ResultRows findings_; // the errors of stands, as the result has them
};
