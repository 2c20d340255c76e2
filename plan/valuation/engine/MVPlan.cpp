#include "plan/valuation/engine/MVPlan.h"

#include "common/CodeLists.h"
#include "common/records/CodeRecords.h"
#include "kvstod2/calc/StandCalculation.h"

#include <algorithm>
#include <cmath>

namespace MVPlan {

namespace {

constexpr int finalFelling = 3, planting = 7, sowing = 8, combined = 20; // measure classes
constexpr int plannedYears = 10;    // what is planned for later is left to the template
constexpr int restAfterFelling = 2; // years before anything grows or is planted anew
constexpr int youngForest = 20;     // years up to which plants take the place of what stands there

bool plants(int measureClass) {
    return measureClass == planting || measureClass == sowing;
}

class Builder {
public:
    Builder(const Avd& stand, const QString& h100, const QString& site, const Source& source, QStringList& errors)
        : stand_(stand), h100_(h100), site_(site), source_(source), errors_(errors) {}

    std::vector<PlannedMeasure> build() {
        // Alternatives to another measure, and those already carried out, are none of the plan's own.
        for (int slot = 0; slot < 4 && !stop_; ++slot)
            if (StandCalculation::slotKind(stand_, slot) == StandCalculation::SlotKind::Ordinary)
                LosAtgard(slot, 0, stand_.CUT[slot]);
        std::ranges::stable_sort(list_, {}, &PlannedMeasure::age);
        return std::move(list_);
    }

private:
    // A code that says nothing to do, or nothing at all, ends the reading of the later measures.
    void LosAtgard(int slot, int part, int code) {
        if (code <= 0)
            return;
        const auto kind = source_.kinds.find(code);
        if (kind == source_.kinds.end() || kind->second.measureClass == 0) {
            stop_ = true;
            if (kind == source_.kinds.end())
                unresolved(slot, part, code, 0);
            return;
        }
        const int measureClass = kind->second.measureClass;
        if (measureClass == combined) {
            for (int i = 0; i < 3 && part == 0 && !stop_; ++i)
                LosAtgard(slot, i + 1, kind->second.parts[size_t(i)]);
            return;
        }
        const int priority = stand_.PRI[slot];
        const double withdrawal = measureClass == finalFelling && isReplanted(slot) ? 1 : stand_.UTGP[slot] / 100.0;
        const bool isFinalFelling = isFellingClass(measureClass) && withdrawal >= 1;
        if (priority < 0 && !source_.overdueMeasures) {
            stop_ = isFinalFelling; // what follows it is for the next forest
            return;
        }
        if (yearsUntil(priority) >= plannedYears)
            return;
        int age = stand_.ALDER + yearsUntil(priority);
        const PlannedMeasure* row = source_.measures.nearest(site_, age, code, measureClass);
        if (isFinalFelling)
            felledAt_ = age;
        else if (felledAt_ >= 0)
            age = std::max(age - felledAt_, restAfterFelling);
        else if (plants(measureClass) && stand_.ALDER > youngForest)
            return; // the engine would have them as old as the trees around them
        if (!row) {
            unresolved(slot, part, code, measureClass);
            return;
        }
        PlannedMeasure measure = *row;
        measure.age = age;
        measure.code = code;
        measure.withdrawal = isFellingClass(measureClass) ? withdrawal : 0;
        measure.slot = slot + 1, measure.part = part;
        useOwnFigures(measure);
        list_.push_back(measure);
    }

    // Land that is planted after its final felling is a new forest, whatever trees have been left there for good.
    bool isReplanted(int slot) const {
        const auto classOf = [&](int code) {
            const auto kind = source_.kinds.find(code);
            return kind == source_.kinds.end() ? 0 : kind->second.measureClass;
        };
        const auto isPlanted = [&](int code) { return plants(classOf(code)); };
        for (int later = slot + 1; later < 4 && !isFellingClass(classOf(stand_.CUT[later])); ++later)
            if (isPlanted(stand_.CUT[later]) ||
                (classOf(stand_.CUT[later]) == combined &&
                 std::ranges::any_of(source_.kinds.at(stand_.CUT[later]).parts, isPlanted)))
                return true;
        return false;
    }

    int yearsUntil(int priority) const {
        if (source_.priorityIsYear)
            return std::max(priority - 1, 0);
        static constexpr int years[] = {0, 0, 4, 7, plannedYears};
        return years[std::clamp(priority, 0, 4)];
    }

    // What the stand's own page says of income and cost, where it says anything.
    void useOwnFigures(PlannedMeasure& measure) const {
        if (measure.part > 0)
            return;
        const double income = source_.ownIncomes ? stand_.INCOMEVARATG[measure.slot - 1] : 0;
        const double cost = source_.ownCosts ? stand_.COSTVARATG[measure.slot - 1] : 0;
        if (income > 0)
            measure.revenue = int(std::lrint(income));
        if (cost > 0)
            measure.cost = -int(std::lrint(cost));
    }

    void unresolved(int slot, int part, int code, int measureClass) {
        errors_ << QStringLiteral("Åtgärd nummer %1.%2 (%3, typ: %4/\"%5\") kunde inte lösas för %6!")
                       .arg(slot + 1)
                       .arg(part)
                       .arg(code)
                       .arg(measureClass)
                       .arg(CodeLists::KodText(measureClass, source_.classNames), h100_);
    }

    const Avd& stand_;
    const QString &h100_, &site_;
    const Source& source_;
    QStringList& errors_;
    std::vector<PlannedMeasure> list_;
    int felledAt_ = -1; // age of a final felling among them
    bool stop_ = false;
};

} // namespace

std::vector<PlannedMeasure> Bygg(const Avd& stand, const QString& h100, const QString& site, const Source& source,
                                 QStringList& errors) {
    return Builder(stand, h100, site, source, errors).build();
}

} // namespace MVPlan
