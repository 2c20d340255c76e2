#include "install/Builder.h"

#include "common/RegisterText.h"
#include "common/records/CodeRecords.h"
#include "common/records/PlanRecords.h"
#include "common/records/ValuationRecords.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/valuation/data/MVData.h"
#include "plan/valuation/data/Protocol.h"
#include "plan/valuation/engine/RunValuation.h"
#include "platform/base/Ini.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <QFile>
#include <QTemporaryDir>

namespace {

void makeRegister(const Place& place, const QString& table, const QString& path, const RecordDefinition& definition) {
    Register reg;
    QFile file(place.from(table));
    QString error = file.errorString();
    if (Register::create(path, definition, true) != RegisterStatus::Ok ||
        reg.open(path, definition) != RegisterStatus::Ok)
        throw BuildError(path + QStringLiteral(": ") + reg.errorText());
    if (!file.open(QIODevice::ReadOnly) || !RegisterText::read(reg, file, &error))
        throw BuildError(table + QStringLiteral(": ") + error);
}

// Value types and budget items go in through the open property, as a person enters them.
void enter(const Place& place, const QString& name, Table& table) {
    const QTemporaryDir scratch;
    const QString path = scratch.filePath(QStringLiteral("rows.btr"));
    makeRegister(place, name, path, Assets::definition());
    for (RegisterWalk rows(path, Assets::definition()); rows.next();) {
        table.insert();
        table.editRow<Assets>() = rows.row<Assets>();
        table.post();
    }
}

void exchangeTemplate(const Place& place) {
    CIni file(place.to(QStringLiteral("default.um")));
    for (const QString& line : place.lines(QStringLiteral("registers/exchange.csv")).mid(1))
        file.setValue(line.section(u',', 0, 0), line.section(u',', 1, 1), line.section(u',', 2));
    if (QString error; !file.save(&error))
        throw BuildError(error);
}

} // namespace

// Templates and price lists for everybody, and the sample property valued with them.
void Steps::valuation(const Place& place) {
    const QString measures = place.to(QStringLiteral("default.sm"));
    makeRegister(place, QStringLiteral("registers/template.csv"), measures, Value::definition());
    makeRegister(place, QStringLiteral("registers/sorti-2020.csv"), place.to(QStringLiteral("helpreg/sorti-2020.btr")),
                 Sortim::definition());
    exchangeTemplate(place);
    QString error;
    if (!MVData::SparaMallKommentar(measures, place.lines(QStringLiteral("registers/template.txt")), &error))
        throw BuildError(error);

    // In the property's own folder, so that new properties begin with the usual settings.
    Protocol protocol;
    protocol.settings.interest = 3;
    protocol.settings.income = ValuationSettings::Income::Exchange;
    protocol.comment = place.lines(QStringLiteral("sample/valuation.txt"));
    const QString path = place.to(place.property() + QStringLiteral("/default.mv"));
    if (!protocol.write(path, &error))
        throw BuildError(error);

    TDataModule1& plan = DataModule1();
    if (!plan.OppnaAllaReg(place.target, place.property(), QString::number(SokPlanar(place.target, place.property()))))
        throw BuildError(QStringLiteral("%1 kan inte öppnas").arg(place.property()));
    enter(place, QStringLiteral("sample/assets.csv"), plan.TableASSETS);
    enter(place, QStringLiteral("sample/budget.csv"), plan.TableBPOSTER);
    MVData::filer() = {measures, place.to(QStringLiteral("default.um")), path};
    ExchangeTemplate exchange;
    exchange.read(MVData::filer().utbytesmall, plan);
    const ValuationOutcome outcome = RunValuation(plan, protocol.settings, exchange);
    plan.StangAllaReg();
    if (!outcome.stored || !outcome.errors.isEmpty())
        throw BuildError(outcome.errors.join(u'\n'));
}
