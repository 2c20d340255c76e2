#include "plan/stands/runs/Projection.h"

#include "common/Provenance.h"
#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Dates.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <QScopeGuard>

QDate FramskrivenTill(TDataModule1& plan, int years) {
    const Fast& property = plan.TableFAST.row<Fast>();
    QDate from = property.FRAMSKRIVDATE.date();
    if (!from.isValid()) { // never brought forward: the figures are from the survey
        from = property.INDELDATE.date();
        if (!from.isValid() || from.year() > property.YEAR) // a plan for a year that was over when it was made
            from = QDate(property.YEAR, 1, 1);
    }
    return Dates::addYears(from, years);
}

// A plan year that is brought forward anew keeps the owner that it has: the forest may have been sold since.
static void keepOwner(Fast& property, const Fast& before) {
    if (before.AGARE.text().isEmpty())
        return;
    property.AGARE = before.AGARE;
    property.ADRESS1 = before.ADRESS1;
    property.ADRESS2 = before.ADRESS2;
    property.POSTNR = before.POSTNR;
    property.POSTADRESS = before.POSTADRESS;
    property.TELE = before.TELE;
    property.MOBILTELE = before.MOBILTELE;
    property.EMAIL = before.EMAIL;
}

// The new year's row, and the current one marked as not calculated. Both from what is stored now: another program may
// have written in it since this one read it.
static void storeProperty(Register& properties, int year, int years, const QDate& date, qint64 leftOut) {
    CheckRegister(properties, properties.equal(0, {year}));
    QByteArray row = properties.record();
    Fast& property = *reinterpret_cast<Fast*>(row.data());
    property.ANTALAVD = 0;
    CheckRegister(properties, properties.update(row));
    property.YEAR = qint16(year + years);
    property.FRAMSKRIVDATE.set(date);
    property.EJFRAMSKRIVNA = qint32(leftOut);
    const bool exists = properties.equal(0, {property.YEAR}) == RegisterStatus::Ok;
    if (exists)
        keepOwner(property, properties.row<Fast>());
    CheckRegister(properties, exists ? properties.update(row) : properties.insert(row));
}

bool SkrivFramFastighet(TDataModule1& plan, int years, bool shiftPeriods, LongRun& run) {
    const RunScope scope(plan);
    const CalculationBasis basis = plan.basis();
    const QString path = FastighetsFil(AvdFilnamnForAr(plan.project().year.toInt() + years), plan.project());
    // A year that exists is replaced within its register; a new one gets its name when all of it is there.
    const bool exists = Register::definitionName(path) == plan.TableAVD.definition().name;
    const QString target = exists ? path : Paths::withExtension(path, QStringLiteral(".TMP"));
    const auto cleared = qScopeGuard([&] {
        if (!exists)
            Files::remove(target);
    });
    Register projected, properties;
    const RegisterStatus made =
        exists ? RegisterStatus::Ok : Register::create(target, plan.TableAVD.definition(), true);
    if (made != RegisterStatus::Ok)
        throw RegisterError(made, QStringLiteral("%1 kan inte skapas.\n%2").arg(target, registerStatusText(made)));
    CheckRegister(projected, projected.open(target, plan.TableAVD.definition()));
    CheckRegister(properties, properties.open(plan.TableFAST.path(), plan.TableFAST.definition()));
    RegisterTransaction transaction(projected);
    CheckRegister(projected, transaction.status());
    CheckRegister(projected, projected.clear());
    run.setMaximum(AntalBestand(plan));
    for (RegisterWalk walk(plan.TableAVD, RegisterWalk::Shown); walk.next();) {
        QByteArray record = walk.record().toByteArray();
        StandCalculation::project(*reinterpret_cast<Avd*>(record.data()), years, shiftPeriods, basis.context());
        CheckRegister(projected, projected.insert(record));
        if (!run.step())
            return false;
    }
    if (!exists) {
        CheckRegister(projected, transaction.commit());
        projected.close();
    }
    RegisterTransaction together(properties, exists ? std::vector{&projected} : std::vector<Register*>());
    CheckRegister(properties, together.status());
    const Fast& property = plan.TableFAST.row<Fast>();
    storeProperty(properties, property.YEAR, years, FramskrivenTill(plan, years),
                  allStands(plan.AvdAntal(), property) - AntalBestand(plan));
    // Before the row is there for good: it can be taken back.
    if (!exists && !Files::rename(target, path))
        throw RegisterError(RegisterStatus::CannotCreate, QStringLiteral("%1 kan inte skapas.").arg(path));
    const RegisterStatus stored = together.commit();
    if (!exists && stored != RegisterStatus::Ok)
        Files::remove(path);
    CheckRegister(properties, stored);
    CheckRegister(projected, transaction.commit());
    return true;
}
