// What a measure earns and costs for one growth-model species of a stand, in the way that the user chose.
#pragma once

#include "plan/valuation/data/ManagementTemplate.h"
#include "plan/valuation/engine/MVResurs.h"
#include "plan/valuation/engine/MVSort.h"
#include "plan/valuation/engine/MVSupp.h"

#include <functional>
#include <map>

namespace Pricing {

struct Felled {
    int species = 0;             // of the growth model
    int year = 0;                // from the plan year
    int age = 0;                 // of the trees
    qint64 withdrawal = 0;       // m3sk of the stand
    bool firstOfMeasure = false; // moving the machines is paid once
};

struct Outcome {
    qint64 income = 0, cost = 0; // ten-thousandths of a krona, costs negative
};

class PriceList {
public:
    PriceList(const ValuationSettings& settings, const ExchangeTemplate& exchange, const CalculationBasis& basis,
              std::map<int, int> costPerHectare, MVSort::Store& assortments, MVResurs::Store& resources);
    Outcome price(const PlannedMeasure& measure, const Felled& felled, const MVSupp::Trees& trees) const;
    std::function<void(const QString&)> log; // for developers; none: nothing is told

private:
    // The stand is calculated as if it were of this species alone and had this one measure.
    Outcome CalculateRevenue(const PlannedMeasure& measure, const Felled& felled, const MVSupp::Trees& trees,
                             bool withIncome, bool withCost, bool withTimber) const;
    qint64 AtgardKostnadHa(int code) const;

    const ValuationSettings& settings_;
    const ExchangeTemplate& exchange_;
    CalculationBasis basis_;            // with the property's budget on
    std::map<int, int> costPerHectare_; // kronor by measure code
    MVSort::Store& assortments_;
    MVResurs::Store& resources_;
};

} // namespace Pricing
