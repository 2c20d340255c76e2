#include "plan/stands/measures/Measures.h"

#include "common/StandAreas.h"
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
        clearMoney(stand, i);
    }
}

void takeOut(Avd& stand, int slot) {
    for (int i = slot; i + 1 < slots; ++i) {
        stand.CUT[i] = stand.CUT[i + 1], stand.PRI[i] = stand.PRI[i + 1], stand.TYP[i] = stand.TYP[i + 1];
        stand.UTGP[i] = stand.UTGP[i + 1], stand.ATGAREAL[i] = stand.ATGAREAL[i + 1];
        stand.BUDGETATG[i] = stand.BUDGETATG[i + 1];
        clearMoney(stand, i);
    }
    clearFrom(stand, slots - 1);
}

void clearMoney(Avd& stand, int slot) {
    stand.INCOMEVARATG[slot] = stand.INCOMEFIXATG[slot] = stand.COSTVARATG[slot] = stand.COSTFIXATG[slot] = 0;
    if (slot == 0)
        stand.BERATG1 = false;
}

void clearOldMoney(Avd& stand, const Avd& before) {
    const auto money = [](const Avd& of, int slot) {
        return std::array<float, 4>{of.INCOMEVARATG[slot], of.INCOMEFIXATG[slot], of.COSTVARATG[slot],
                                    of.COSTFIXATG[slot]};
    };
    for (int slot = 0; slot < slots; ++slot)
        if (stand.CUT[slot] != before.CUT[slot] && money(stand, slot) == money(before, slot))
            clearMoney(stand, slot);
}

bool isDescribedFrom(const Avd& stand, int code) {
    return std::any_of(std::begin(stand.BKOD) + code, std::end(stand.BKOD), [](int each) { return each != 0; });
}

void clearDescriptionsFrom(Avd& stand, int code) {
    std::fill(std::begin(stand.BKOD) + code, std::end(stand.BKOD), 0);
}

} // namespace Measures
