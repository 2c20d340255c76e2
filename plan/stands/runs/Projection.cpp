#include "plan/stands/runs/Projection.h"

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "kvstod2/kvstod2.h"
#include "plan/data/property/FileSwap.h"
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
    if (!from.isValid()) // never brought forward: the figures are from the survey
        from = property.INDELDATE.date();
    if (!from.isValid())
        from = QDate(property.YEAR, 1, 1);
    return Dates::addYears(from, years);
}

// The new year's row, and the current one marked as not calculated.
static void storeProperty(Register& properties, const Fast& now, int years, const QDate& date) {
    QByteArray row(reinterpret_cast<const char*>(&now), sizeof now);
    Fast& property = *reinterpret_cast<Fast*>(row.data());
    property.ANTALAVD = 0;
    CheckRegister(properties, properties.equal(0, {now.YEAR}));
    CheckRegister(properties, properties.update(row));
    property.YEAR = qint16(now.YEAR + years);
    property.FRAMSKRIVDATE.set(date);
    const bool exists = properties.equal(0, {property.YEAR}) == RegisterStatus::Ok;
    CheckRegister(properties, exists ? properties.update(row) : properties.insert(row));
}

bool SkrivFramFastighet(TDataModule1& plan, int years, bool shiftPeriods, LongRun& run) {
    const RunScope scope(plan);
    plan.tellSupportLibrary();
    const QString path = FastighetsFil(AvdFilnamnForAr(plan.project().year.toInt() + years), plan.project());
    const QString beside = Paths::withExtension(path, QStringLiteral(".TMP"));
    const auto cleared = qScopeGuard([&] { Files::remove(beside); });
    {
        Register projected;
        const RegisterStatus created = Register::create(beside, plan.TableAVD.definition(), true);
        if (created != RegisterStatus::Ok)
            throw RegisterError(created,
                                QStringLiteral("%1 kan inte skapas.\n%2").arg(beside, registerStatusText(created)));
        CheckRegister(projected, projected.open(beside, plan.TableAVD.definition()));
        RegisterTransaction transaction(projected);
        CheckRegister(projected, transaction.status());
        run.setMaximum(AntalBestand(plan));
        for (RegisterWalk walk(plan.TableAVD, RegisterWalk::Shown); walk.next();) {
            QByteArray record = walk.record().toByteArray();
            if (CalcFramSkriv(nullptr, record.data(), years, shiftPeriods ? 1 : 0) != 0)
                throw RegisterError(RegisterStatus::IoError, QStringLiteral("Ett bestånd kunde inte skrivas fram."));
            CheckRegister(projected, projected.insert(record));
            if (!run.step())
                return false;
        }
        CheckRegister(projected, transaction.commit());
    }
    RegisterSwap swap(FastighetsFil({}, plan.project()));
    Register properties;
    CheckRegister(properties, properties.open(plan.TableFAST.path(), plan.TableFAST.definition()));
    RegisterTransaction transaction(properties);
    CheckRegister(properties, transaction.status());
    const Fast now = plan.TableFAST.row<Fast>();
    storeProperty(properties, now, years, FramskrivenTill(plan, years));
    swap.replace(path, beside);
    CheckRegister(properties, transaction.commit());
    swap.commit();
    return true;
}
