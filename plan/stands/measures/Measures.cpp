#include "plan/stands/measures/Measures.h"

#include "common/StandAreas.h"
#include "kvstod2/calc/StandCalculation.h"
#include "platform/base/Numbers.h"

namespace Measures {

QString areaText(const Avd& stand, int slot) {
    if (stand.CUT[slot] <= 0)
        return {};
    return Numbers::formatFixedSv(stand.ATGAREAL[slot] * StandAreas::productive(stand) * 0.01, 1, 6);
}

QString timingText(const Avd& stand, int slot, bool years, int planYear) {
    constexpr int nothing = 3; // the code of "no measure"
    const int priority = stand.PRI[slot];
    if (stand.CUT[slot] <= 0 || stand.CUT[slot] == nothing)
        return {};
    if (priority <= 0)
        return stand.TYPAVV[slot] ? QStringLiteral("Förfallen") : QString();
    if (years)
        return QString::number(planYear + priority - 1);
    static const QString classes[] = {QStringLiteral("Omg."), QStringLiteral("Inom 5 år"), QStringLiteral("Inom 10 år"),
                                      QStringLiteral("Efter 10 år")};
    return classes[std::min(priority, 4) - 1];
}

bool isEmptyFrom(const Avd& stand, int slot) {
    for (int i = slot; i < slots; ++i)
        if (stand.CUT[i] || stand.PRI[i] || stand.UTGP[i] || stand.ATGAREAL[i] || stand.BUDGETATG[i] ||
            !stand.TYP[i].text().trimmed().isEmpty())
            return false;
    return true;
}

void clearFrom(Avd& stand, int slot) {
    for (int i = slot; i < slots; ++i) {
        stand.CUT[i] = stand.PRI[i] = stand.UTGP[i] = stand.ATGAREAL[i] = 0;
        stand.TYP[i].set(QStringLiteral(" "));
        stand.BUDGETATG[i] = false;
        clearEconomy(stand, i);
    }
}

void takeOut(Avd& stand, int slot) {
    for (int i = slot; i + 1 < slots; ++i) {
        const int next = i + 1;
        stand.CUT[i] = stand.CUT[next], stand.PRI[i] = stand.PRI[next], stand.TYP[i] = stand.TYP[next];
        stand.UTGP[i] = stand.UTGP[next], stand.ATGAREAL[i] = stand.ATGAREAL[next];
        stand.BUDGETATG[i] = stand.BUDGETATG[next];
        clearEconomy(stand, i);
        stand.TIMATG[i] = stand.TIMATG[next];
        if (!StandCalculation::isPriceEntered(stand, next))
            continue;
        stand.INCOMEVARATG[i] = stand.INCOMEVARATG[next], stand.INCOMEFIXATG[i] = stand.INCOMEFIXATG[next];
        stand.COSTVARATG[i] = stand.COSTVARATG[next], stand.COSTFIXATG[i] = stand.COSTFIXATG[next];
        if (i == 0)
            stand.BERATG1 = true;
    }
    clearFrom(stand, slots - 1);
}

void clearEconomy(Avd& stand, int slot) {
    stand.INCOMEVARATG[slot] = stand.INCOMEFIXATG[slot] = stand.COSTVARATG[slot] = stand.COSTFIXATG[slot] = 0;
    stand.TIMATG[slot] = 0;
    if (slot == 0) {
        stand.BERATG1 = false;
        stand.UTBFLAGGA = stand.KOSTFLAGGA = 0;
    }
}

void clearOldEconomy(Avd& stand, const Avd& before) {
    const auto economy = [](const Avd& of, int slot) {
        return std::array<float, 5>{of.INCOMEVARATG[slot], of.INCOMEFIXATG[slot], of.COSTVARATG[slot],
                                    of.COSTFIXATG[slot], float(of.TIMATG[slot])};
    };
    for (int slot = 0; slot < slots; ++slot)
        if (stand.CUT[slot] != before.CUT[slot] && economy(stand, slot) == economy(before, slot))
            clearEconomy(stand, slot);
}

bool isDescribedFrom(const Avd& stand, int code) {
    return std::any_of(std::begin(stand.BKOD) + code, std::end(stand.BKOD), [](int each) { return each != 0; });
}

void clearDescriptionsFrom(Avd& stand, int code) {
    std::fill(std::begin(stand.BKOD) + code, std::end(stand.BKOD), 0);
}

} // namespace Measures
