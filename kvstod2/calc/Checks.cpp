#include "kvstod2/calc/Checks.h"

#include "common/StandAreas.h"
#include "platform/base/Numbers.h"

#include <cmath>
#include <numbers>

namespace Checks {

using HelpRegisters::Measure;

namespace {

class List {
public:
    std::vector<Finding> findings;
    void error(int number, const QString& text) { findings.push_back({true, number, text}); }
    void warning(int number, const QString& text) { findings.push_back({false, number, text}); }
};

QString number(double value, int decimals = 0) {
    return Numbers::formatFixedSv(value, decimals);
}

// What no stand has. The figure is left out of the calculation or taken as the nearest that a stand can have.
void checkBounds(const Avd& stand, List& list) {
    const auto bounds = [&](const char* field, double value, double least, double most) {
        if (!std::isfinite(value))
            list.error(2, QStringLiteral("%1 är inget tal").arg(QString::fromUtf8(field)));
        else if (value < least || value > most)
            list.error(2, QStringLiteral("%1 kan inte vara %2 (%3 till %4)")
                              .arg(QString::fromUtf8(field), number(value), number(least), number(most)));
    };
    bounds("Arealen", stand.AREAL, 0, 1e5);
    bounds("Åldern", stand.ALDER, 0, 500);
    bounds("Diametern (mm)", stand.DIAM, 0, 1500);
    bounds("Höjden (dm)", stand.HOJD, 0, 500);
    bounds("Grundytan", stand.GYTA, 0, 100);
    bounds("Stamantalet", stand.STAM, 0, 32000);
    bounds("Volymen per hektar", stand.VOLHA, 0, 2000);
    bounds("Volymen", stand.VOLTOT, 0, 1e8);
    for (int i = 0; i < 6; ++i)
        bounds("Trädslagsandelen", stand.TSL[i], 0, 100);
}

void checkAreas(const Avd& stand, List& list) {
    if (std::isfinite(float(stand.AREAL)) && stand.AREAL <= 0)
        list.error(1, QStringLiteral("Arealen är 0, beståndet räknas inte med"));
    else if (stand.AREALAVDRAG + StandAreas::smallDeductions(stand) > stand.AREAL + 0.005)
        list.error(3,
                   QStringLiteral("Arealavdragen (%1 ha) är större än arealen (%2 ha)")
                       .arg(number(stand.AREALAVDRAG + StandAreas::smallDeductions(stand), 1), number(stand.AREAL, 1)));
}

// When a planned measure is done at the latest.
int ageAt(int priority, const Avd& stand, const Fast& property) {
    static constexpr int years[] = {0, 0, 5, 10, 500}; // to the end of a period; the last one has none
    return stand.ALDER + (property.PRIORITET ? std::max(priority - 1, 0) : years[std::clamp(priority, 0, 4)]);
}

void checkCodes(const Avd& stand, const StandCalculation::Context& context, List& list) {
    const auto& registers = context.registers;
    if (registers.landUse(0) && !registers.landUse(stand.AGOSLAG))
        list.error(4, QStringLiteral("Ägoslag %1 finns inte").arg(stand.AGOSLAG));
    int shares = 0;
    for (int i = 0; i < 6; ++i) {
        shares += stand.TSL[i];
        if (stand.TSL[i] > 0 && !registers.species().empty() && !registers.speciesOf(stand.TSLKOD[i]))
            list.error(5, QStringLiteral("Trädslag %1 finns inte").arg(stand.TSLKOD[i]));
    }
    if (shares != 0 && shares != 100)
        list.error(6, QStringLiteral("Trädslagsandelarna blir %1 och inte 100").arg(shares));
    for (int slot = 0; slot < 4; ++slot) {
        if (stand.CUT[slot] <= 0)
            continue;
        const Measure* measure = registers.measure(stand.CUT[slot], context.property.KODSYSTEM);
        if (!measure) {
            if (!registers.measures().empty())
                list.error(7, QStringLiteral("Åtgärd %1 finns inte").arg(stand.CUT[slot]));
            continue;
        }
        if (stand.UTGP[slot] < 0 || stand.UTGP[slot] > 100 || stand.ATGAREAL[slot] < 0 || stand.ATGAREAL[slot] > 100)
            list.error(8, QStringLiteral("%1: uttag och areal ska vara 0 till 100 procent").arg(measure->name));
        else if (measure->isFelling() && stand.UTGP[slot] == 0)
            list.warning(8, QStringLiteral("%1 har inget uttag").arg(measure->name));
        if (measure->measureClass > 0 && stand.PRI[slot] == 0)
            list.warning(11, QStringLiteral("%1 har ingen prioritet och står som förfallen").arg(measure->name));
        const int age = ageAt(stand.PRI[slot], stand, context.property);
        if (measure->measureClass == 3 && stand.ls_age > 0 && stand.ALDER > 0 && age < stand.ls_age &&
            stand.AVDSKIKT.number() == 0 && stand.VOLHA >= 80)
            list.warning(9, QStringLiteral("%1 vid %2 år: lägsta slutavverkningsålder är %3 år")
                                .arg(measure->name)
                                .arg(age)
                                .arg(stand.ls_age));
    }
}

// Given against calculated, by the property's tolerances in percent.
void checkYield(const Avd& stand, const StandCalculation::Context& context, List& list) {
    const Fast& property = context.property;
    Avd calculated = stand;
    StandCalculation::calculate(calculated, context);
    const auto compare = [&](int code, bool wanted, int tolerance, const char* what, double given, double normal,
                             double divisor, int decimals) {
        if (!wanted || given <= 0 || normal <= 0 || std::abs(given - normal) <= normal * std::max(tolerance, 0) / 100.0)
            return;
        list.warning(code, QStringLiteral("%1 %2 avviker mer än %3 % från den beräknade, %4")
                               .arg(QString::fromUtf8(what), number(given / divisor, decimals),
                                    QString::number(tolerance), number(normal / divisor, decimals)));
    };
    compare(1, property.DIAMSET, property.SETDIAMGRENS, "Diametern (cm)", stand.DIAM, calculated.BERDIAM, 10, 1);
    compare(2, property.HOJDSET, property.SETHOJDGRENS, "Höjden (m)", stand.HOJD, calculated.BEREKHOJD, 10, 1);
    compare(3, property.VOLSET, property.SETVOLGRENS, "Volymen per hektar", stand.VOLHA, calculated.BEREKVOLHA, 1, 0);
    compare(4, property.GYTASET, property.SETGYTAGRENS, "Grundytan", stand.GYTA, calculated.BEREKGYTA, 1, 1);
    compare(5, property.STAMSET, property.SETSTAMGRENS, "Stamantalet", stand.STAM, calculated.BEREKSTAM, 1, 0);
}

void checkForest(const Avd& stand, const StandCalculation::Facts& facts, List& list) {
    if (!facts.site)
        list.warning(6, QStringLiteral("Ståndortsindex saknas eller är okänt"));
    if (stand.ALDER <= 0 && stand.VOLHA > 0)
        list.warning(7, QStringLiteral("Beståndet har volym men ingen ålder"));
    if (stand.GYTA > 0 && stand.STAM > 0 && stand.DIAM > 0) {
        const double fromTrees = stand.STAM * std::numbers::pi / 4 * stand.DIAM * stand.DIAM / 1e6;
        if (std::abs(fromTrees - stand.GYTA) > 0.25 * std::max<double>(stand.GYTA, 2))
            list.warning(10, QStringLiteral("Grundytan är %1, men diameter och stamantal ger %2")
                                 .arg(number(stand.GYTA, 1), number(fromTrees, 1)));
    }
}

} // namespace

std::vector<Finding> check(const Avd& stand, const StandCalculation::Context& context) {
    List list;
    checkBounds(stand, list);
    checkAreas(stand, list);
    checkCodes(stand, context, list);
    const StandCalculation::Facts facts = StandCalculation::facts(stand, context);
    if (facts.landUseGroup == 0 && stand.AREAL > 0) {
        checkForest(stand, facts, list);
        if (facts.site && stand.ALDER > 0)
            checkYield(stand, context, list);
    }
    return std::move(list.findings);
}

QString boxText(const std::vector<Finding>& findings, size_t which) {
    return QStringLiteral("%1[%2]: Felkod = %3\n%4")
        .arg(which + 1)
        .arg(findings.size())
        .arg(findings[which].code(), findings[which].text);
}

} // namespace Checks
