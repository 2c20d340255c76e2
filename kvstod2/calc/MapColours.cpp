#include "kvstod2/calc/MapColours.h"

#include "common/CodeLists.h"
#include "common/MapAreaCodes.h"
#include "common/records/Avd.h"
#include "kvstod2/calc/PropertySettings.h"

namespace MapColours {

namespace {

qint16 chosen(qint16 code, int otherwise) {
    return code > 0 && code < 200 ? code : qint16(otherwise);
}

int landUseCode(const Avd& stand, const StandCalculation::Facts& facts, const Fast& property) {
    if (facts.landUseGroup != 0)
        return MapAreaCodes::landUse(std::clamp<int>(stand.AGOSLAG, 1, 14));
    const StandCalculation::Species* main = facts.main();
    if (stand.ALDER <= 0 || !main)
        return chosen(property.COLORKALM, MapAreaCodes::bareLand);
    const int stage = stand.ALDER <= PropertySettings::youngerUntil(property)  ? 0
                      : stand.ALDER <= PropertySettings::middleUntil(property) ? 1
                                                                               : 2;
    switch (PropertySettings::speciesColours(property)) {
    case 0:
        return MapAreaCodes::forest;
    case 1:
        return MapAreaCodes::species(main->group, 1);
    case 2:
        return MapAreaCodes::species(main->group, stage == 0 ? 0 : 2);
    default:
        return MapAreaCodes::species(main->group, stage);
    }
}

int careCode(const Avd& stand, const Fast& property) {
    switch (stand.AVDSKIKT.number()) {
    case 1:
        return chosen(property.COLOROF, MapAreaCodes::layerOver);
    case 2:
        return chosen(property.COLORUB, MapAreaCodes::layerUnder);
    }
    if (stand.svs_nyckelbiotop)
        return MapAreaCodes::keyHabitat;
    switch (stand.MALKLASS) { // PG, PF, NS, NO
    case 2:
        return MapAreaCodes::careProduction;
    case 3:
        return MapAreaCodes::careManaged;
    case 4:
        return MapAreaCodes::careUntouched;
    default:
        return 0;
    }
}

} // namespace

void set(Avd& stand, const StandCalculation::Facts& facts, const StandCalculation::Context& context) {
    const Fast& property = context.property;
    stand.MAPAGOKOD = qint16(landUseCode(stand, facts, property));

    const HelpRegisters::Measure* measure = context.registers.measure(stand.CUT[0], property.KODSYSTEM);
    const int kind = measure ? MapAreaCodes::measureKind(measure->measureClass) : -1;
    stand.MAPATGKOD = kind >= 0 ? qint16(MapAreaCodes::measure(kind)) : 0;

    stand.MAPRASTERKOD = qint16(careCode(stand, property));
    stand.Adellovskogsraster = stand.ArAdellov ? chosen(property.COLOR_ADELLOV, MapAreaCodes::nobleBroadleaves)
                                               : qint16(MapAreaCodes::noPattern);
    const bool broadleaves = facts.landUseGroup == 0 && facts.broadleafShare >= 0.495 && !stand.ArAdellov;
    stand.LovDominansRaster = broadleaves ? chosen(property.Color_LovDominans, MapAreaCodes::broadleafDominance)
                                          : qint16(MapAreaCodes::noPattern);
}

QString landUseName(int code, const StandCalculation::Context& context) {
    const Fast& property = context.property;
    if (code == MapAreaCodes::forest)
        return QStringLiteral("Skog");
    if (code == chosen(property.COLORKALM, MapAreaCodes::bareLand))
        return QStringLiteral("Kalmark");
    if (code >= MapAreaCodes::species(0, 0) && code <= MapAreaCodes::species(6, 2)) {
        const int place = code - MapAreaCodes::species(0, 0), stage = place % 3;
        const QString group = CodeLists::KodText(place / 3, CodeLists::speciesGroups());
        const int younger = PropertySettings::youngerUntil(property), middle = PropertySettings::middleUntil(property);
        switch (PropertySettings::speciesColours(property)) {
        case 1:
            return group;
        case 2:
            return stage == 0 ? QStringLiteral("%1, till %2 år").arg(group).arg(younger)
                              : QStringLiteral("%1, över %2 år").arg(group).arg(younger);
        default:
            return stage == 0   ? QStringLiteral("%1, till %2 år").arg(group).arg(younger)
                   : stage == 1 ? QStringLiteral("%1, %2-%3 år").arg(group).arg(younger + 1).arg(middle)
                                : QStringLiteral("%1, över %2 år").arg(group).arg(middle);
        }
    }
    const int landUse = code - MapAreaCodes::landUse(0);
    const HelpRegisters::LandUseRow* row = context.registers.landUse(landUse);
    return row ? row->name : QString::number(landUse);
}

} // namespace MapColours
