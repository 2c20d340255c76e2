#include "common/Provenance.h"

#include "common/Project.h"
#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "common/records/ValuationRecords.h"
#include "platform/base/Dates.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <QCryptographicHash>

#include <array>
#include <cstring>

static constexpr int settingsPart = 4; // bytes of the state, its last ones

// What the figures of all stands follow from.
static QByteArray stateOfSettings(const Fast& property) {
    const std::array<int, 5> settings{property.LANKOD, property.TILLVAXTTYP, property.DIAMTYP, property.HOJDTYP,
                                      property.KODSYSTEM};
    return QCryptographicHash::hash(QByteArrayView(reinterpret_cast<const char*>(settings.data()), sizeof settings),
                                    QCryptographicHash::Md5)
        .first(settingsPart);
}

static QByteArray stateOfStands(RegisterWalk&& stands) {
    QCryptographicHash sum(QCryptographicHash::Md5);
    while (stands.next()) {
        Avd stand;
        memcpy(static_cast<void*>(&stand), stands.record().data(), sizeof stand);
        stand.VARDENU = 0;
        sum.addData(QByteArrayView(reinterpret_cast<const char*>(&stand), sizeof stand));
    }
    return sum.result();
}

QByteArray stateOfPlan(RegisterWalk&& stands, const Fast& property) {
    return stateOfStands(std::move(stands)).chopped(settingsPart) + stateOfSettings(property);
}

qint64 allStands(qint64 ofYear, const Fast& property) {
    constexpr int most = 1'000'000; // older programs have left blanks there
    return ofYear + (property.EJFRAMSKRIVNA > 0 && property.EJFRAMSKRIVNA < most ? +property.EJFRAMSKRIVNA : 0);
}

Origin originOf(const QString& year, qint64 stands, qint64 ofStands, const QByteArray& state) {
    Origin origin{};
    origin.planYear = qint16(year.toInt());
    origin.day.set(QDate::currentDate());
    origin.stands = qint32(stands), origin.ofStands = qint32(ofStands);
    memcpy(origin.state, state.constData(), std::min(sizeof origin.state, size_t(state.size())));
    return origin;
}

static Provenance read(const Origin& origin, const QString& folder) {
    Provenance result;
    if (!origin.day.date().isValid()) // also where older programs have left blanks
        return result;
    result.planYear = origin.planYear;
    result.day = origin.day.date();
    result.stands = origin.stands, result.ofStands = origin.ofStands;
    const QByteArray then(origin.state, sizeof origin.state);
    RegisterWalk stands(Paths::join(folder, AvdFilnamnForAr(origin.planYear)), Avd::definition());
    if (then == QByteArray(sizeof origin.state, '\0') || !stands.isOpen())
        return result;
    // Older runs have noted the stands alone.
    const QByteArray now = stateOfStands(std::move(stands));
    RegisterWalk years(Paths::join(folder, FastFilnamn()), Fast::definition());
    if (now.chopped(settingsPart) != then.chopped(settingsPart))
        result.changed = QStringLiteral("Bestånd");
    else if (now != then && years.isOpen() && years.find({origin.planYear}) &&
             !then.endsWith(stateOfSettings(years.row<Fast>())))
        result.changed = QStringLiteral("Fastighetens inställningar");
    return result;
}

Provenance Provenance::ofCalculation(const QString& folder) {
    RegisterWalk results(Paths::join(folder, QStringLiteral("RESULTAT.btr")), Resultat::definition());
    if (!results.isOpen() || !results.next())
        return {};
    const int year = results.row<Resultat>().YEAR;
    Provenance result;
    RegisterWalk years(Paths::join(folder, FastFilnamn()), Fast::definition());
    if (years.isOpen() && years.find({year})) {
        const Fast& property = years.row<Fast>();
        result = read(property.BEREKURSPRUNG, folder);
        result.selection = property.FILTERON;
    }
    result.planYear = year;
    return result;
}

Provenance Provenance::ofValuation(const QString& folder) {
    RegisterWalk runs(Paths::join(folder, QStringLiteral("mvparams.btr")), Mvparams::definition());
    Provenance result;
    if (runs.isOpen() && runs.next())
        result = read(runs.row<Mvparams>().URSPRUNG, folder);
    result.isValuation = true;
    for (RegisterWalk rows(Paths::join(folder, QStringLiteral("resvarde.btr")), Resvarde::definition());
         rows.isOpen() && rows.next();)
        if (const Resvarde& row = rows.row<Resvarde>();
            row.TYP == 0 && row.GROUP == 2 && row.UTTAG > 0 && !(row.INKOMST > 0))
            result.unpriced << row.LABEL2.text().trimmed();
    return result;
}

QString Provenance::coverage() const {
    if (stands != ofStands)
        return QStringLiteral("%1 av %2 bestånd").arg(stands).arg(ofStands);
    return selection && ofStands == 0 ? QStringLiteral("ett urval av bestånden") : QString();
}

QString Provenance::text() const {
    if (planYear == 0)
        return {};
    QString text = (isValuation ? QStringLiteral("Planåret %1")
                                : QStringLiteral("Siffrorna är från beräkningen av "
                                                 "planen %1"))
                       .arg(planYear);
    if (const QString some = coverage(); !some.isEmpty())
        text += QStringLiteral(", ") + some;
    text += u'.';
    if (!changed.isEmpty())
        text += QStringLiteral(" %1 har ändrats sedan %2 %3.")
                    .arg(changed, isValuation ? QStringLiteral("värderingen") : QStringLiteral("beräkningen"),
                         Dates::isoDate(day));
    if (!unpriced.isEmpty())
        text += QStringLiteral(" Avverkas utan pris: %1.").arg(unpriced.join(QStringLiteral(", ")));
    return text;
}

QString Provenance::remark(const QString& year) const {
    return planYear == year.toInt() && coverage().isEmpty() && changed.isEmpty() && unpriced.isEmpty() ? QString()
                                                                                                       : text();
}
