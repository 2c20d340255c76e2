// A stand's own planned measures, completed with the template's figures. They come before the template's for the first
// ten years, when the valuation is to follow the plan.
#pragma once

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/valuation/data/ManagementTemplate.h"

#include <QStringList>
#include <map>

namespace MVPlan {

struct MeasureKind {
    int measureClass = 0;
    std::array<int, 3> parts{}; // codes, of a combined measure
};

struct Source {
    const ManagementTemplate& measures;
    const std::map<int, MeasureKind>& kinds; // by code, in the property's code system
    const QStringList& classNames;
    bool overdueMeasures = false;
    bool priorityIsYear = false;             // the property's PRIORITET
    bool ownIncomes = true, ownCosts = true; // those that the stand's economy page names go before the template's
};

// In order of age. A measure before which a final felling is planned is timed from there. `errors` gets a line for each
// that the template cannot complete.
std::vector<PlannedMeasure> Bygg(const Avd& stand, const QString& h100, const QString& site, const Source& source,
                                 QStringList& errors);

} // namespace MVPlan
