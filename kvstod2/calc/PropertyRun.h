// One calculation of a whole property: its stands one by one, then results (RESULTAT.btr), findings (FELLOG.btr),
// totals and legends. Opens no transaction: its rows are part of the caller's.
#pragma once

#include "common/StandKey.h"
#include "kvstod2/calc/Checks.h"
#include "kvstod2/calc/Results.h"
#include "platform/registers/RecordManager.h"

#include <optional>

class PropertyRun {
public:
    explicit PropertyRun(const StandCalculation::Context& context); // whose property and registers outlive the run

    // Makes the two registers where they are missing; before the transaction. Rows of the last run stay.
    static RegisterStatus prepare(const QString& planFolder);

    void calculate(Avd& stand); // checks what was entered and derives the rest
    // Stands come in reverse key order. `newStand`: it is no layer or part of the stand that came before.
    void add(const Avd& calculated, bool newStand) { results_.add(calculated, newStand); }

    struct Stored {
        Register results, findings;
        RegisterStatus open(const QString& planFolder);
    };
    RegisterStatus write(Stored& stored); // in place of the last run's rows
    void setTotals(Fast& property) const;
    // After the commit; a text for each file that cannot be written. Measures may have another scale than the
    // property's.
    QStringList writeLegends(const QString& planFolder, std::optional<double> measureScale = {}) const;
    QString findingsText() const; // the first ones, and how many there are; empty: none

private:
    struct Found {
        StandKey stand;
        QString text;
    };
    StandCalculation::Context context_;
    Results results_;
    std::vector<Found> found_;
};

// The findings of one stand in place of those that FELLOG.btr holds of it.
RegisterStatus storeFindings(const QString& planFolder, const StandKey& stand,
                             const std::vector<Checks::Finding>& findings);
