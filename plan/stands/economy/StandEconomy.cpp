#include "plan/stands/economy/StandEconomy.h"

#include "common/CodeLists.h"
#include "common/StandAreas.h"
#include "platform/base/Numbers.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"

double measureQuantity(const MeasureInfo& measure, double areaShare, double productiveArea, double quantity) {
    return measure.unit == 1 ? quantity : measure.unit == 2 ? areaShare * productiveArea / 100 : 0;
}

int AtgardNetto(const MeasureInfo& measure, const MeasureFigures& figures, double productiveArea, double quantity) {
    if (measure.code < 1)
        return 0;
    const double units = measureQuantity(measure, figures.areaShare, productiveArea, quantity);
    return Numbers::toInt32(figures.incomePerUnit * units + figures.fixedIncome -
                            (figures.costPerUnit * units + figures.fixedCost));
}

MeasureEconomy economyOf(const Avd& stand, int slot, const MeasureInfo& measure, double solidPerStanding) {
    MeasureEconomy result;
    if (stand.CUT[slot] < 1)
        return result;
    const double area = StandAreas::productive(stand);
    const double shown = measureQuantity(measure, stand.ATGAREAL[slot], area, stand.UTGV[slot]);
    result.text = QStringLiteral("%1 %2 %3")
                      .arg(measure.name.isEmpty() ? QString::number(stand.CUT[slot]) : measure.name,
                           Numbers::formatFixedSv(shown, 0),
                           CodeLists::list(QStringLiteral("CSV_ATGARDS_ENHETER")).value(measure.unit));
    const double quantity = stand.UTGV[slot];
    result.net = AtgardNetto(measure,
                             {double(stand.ATGAREAL[slot]), stand.COSTVARATG[slot], stand.COSTFIXATG[slot],
                              stand.INCOMEVARATG[slot], stand.INCOMEFIXATG[slot]},
                             area, quantity);
    if (quantity > 0)
        result.netPerUnit = Numbers::formatFixedSv(result.net / quantity / solidPerStanding, 0);
    return result;
}

bool pricesUnderBark() {
    return Text::sameText(
        Settings::text(Settings::root + QStringLiteral("\\Beståndsformulär"), QStringLiteral("Åtgärdsvolymenhet")),
        u"M3fub");
}

double priceUnit(const Avd& stand, int slot, const MeasureInfo& measure) {
    if (measure.unit != 1 || !pricesUnderBark())
        return 1;
    constexpr double usual = 0.82; // only the first measure's timber is known
    return slot == 0 && stand.UTGV[0] > 0 && stand.AVDVOLYMUB > 0 ? stand.AVDVOLYMUB / stand.UTGV[0] : usual;
}

QString diameterKind(int diamTyp) {
    static const QString kinds[] = {QStringLiteral("da"), QStringLiteral("dg"), QStringLiteral("dgv")};
    return diamTyp >= 0 && diamTyp < 3 ? kinds[diamTyp] : QString();
}
