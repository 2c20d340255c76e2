#include "install/Builder.h"

#include "common/RegisterText.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/Calculation.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/NewProperty.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"

#include <QFile>

namespace {

// Fills a register from its table under sample/. `complete` gives each record what the table leaves out.
template <class Row, class Complete>
void fill(const Place& place, const QString& table, const QString& path, Complete complete) {
    Register reg;
    QFile file(place.from(QStringLiteral("sample/") + table));
    QString error = file.errorString();
    if (reg.open(path, Row::definition()) != RegisterStatus::Ok)
        throw BuildError(reg.errorText());
    if (!file.open(QIODevice::ReadOnly) || !RegisterText::read(reg, file, &error))
        throw BuildError(table + QStringLiteral(": ") + error);
    RegisterTransaction all(reg);
    RegisterStatus status = reg.stepFirst();
    for (; status == RegisterStatus::Ok; status = reg.stepNext()) {
        QByteArray record = reg.record();
        complete(*reinterpret_cast<Row*>(record.data()));
        if (reg.update(record) != RegisterStatus::Ok)
            break;
    }
    if (status != RegisterStatus::End || all.commit() != RegisterStatus::Ok)
        throw BuildError(reg.errorText());
}

} // namespace

// The sample property, its derived figures and results calculated as the program does it.
void Steps::property(const Place& place) {
    CIni ini(place.from(QStringLiteral("property.ini")));
    const QString name = place.property();
    StandKey head; // what all its keys share
    const auto share = [&](StandKey::Part part, const char* key) {
        head.set(part, ini.value(name, QString::fromLatin1(key)));
    };
    share(StandKey::IDTYP, "IDTYP"), share(StandKey::REGION, "REGION"), share(StandKey::FASTID, "FASTID");
    share(StandKey::UPPDRAG, "UPPDRAG"), share(StandKey::TRAKT, "TRAKT"), share(StandKey::KOD, "KOD");
    const auto complete = [&](auto& row) {
        const StandKey own = StandKey::ofRecord({reinterpret_cast<const char*>(&row), StandKey::length});
        StandKey key = head;
        for (auto part : {StandKey::SKIFTE, StandKey::AVDNR, StandKey::AVDDEL, StandKey::AVDSKIKT})
            key.set(part, own.part(part));
        key.store(reinterpret_cast<char*>(&row));
    };

    Paths::setProgramFolder(place.target);
    activeProject() = {.programFolder = place.target, .projectFolder = place.target, .property = name, .year = {}};
    const QString year = place.lines(QStringLiteral("sample/property.csv")).value(1).section(u',', 0, 0);
    QString error;
    if (!PropertyMaker::create({.projectFolder = place.target, .name = name, .year = year.toInt()}, &error))
        throw BuildError(error);
    QDate planned;
    fill<Fast>(place, QStringLiteral("property.csv"), FastighetsFil(FastFilnamn()), [&](Fast& row) {
        row.REGION.set(head.part(StandKey::REGION));
        row.FASTID.set(head.part(StandKey::FASTID));
        row.UPPDRAG.set(head.part(StandKey::UPPDRAG));
        planned = row.INDELDATE.date();
    });
    fill<Avd>(place, QStringLiteral("stands.csv"), FastighetsFil(AvdFilnamn(year)), [&](Avd& row) {
        complete(row);
        giveSpeciesTheirPart(row);
        row.VERSION = 1;
        row.UPPDATUM.set(planned);
        row.SENASTDATUM.set(planned);
    });
    fill<Historik>(place, QStringLiteral("history.csv"), FastighetsFil(QStringLiteral("HISTORIK.btr")), complete);
    fill<Tillreg>(place, QStringLiteral("texts.csv"), FastighetsFil(QStringLiteral("FRITEXT.btr")), [&](Tillreg& row) {
        complete(row);
        fritextKey(row.TYP, StandKey::ofRecord({reinterpret_cast<const char*>(&row), StandKey::length}))
            .store(reinterpret_cast<char*>(&row));
    });

    TDataModule1& plan = DataModule1();
    if (!plan.OppnaAllaReg(place.target, name, year) || !UppdateraFastigLst(plan))
        throw BuildError(QStringLiteral("%1 kan inte öppnas").arg(name));
    Table& stands = plan.TableAVD;
    RegisterTransaction all(stands.cursor());
    stands.first();
    do {
        NormaliseraAvdKoder(plan);
        plan.stampNextPost = false;
        stands.post();
    } while (stands.next());
    if (all.commit() != RegisterStatus::Ok)
        throw BuildError(stands.cursor().errorText());
    // The calculation writes the legends, each at the place in the map that it already has.
    for (const char* legend : {"AGOSLAG", "ATGARD", "BUDGET", "TEMA"})
        place.save(name + u'/' + QString::fromLatin1(legend) + QStringLiteral(".LEG"),
                   "Placering=" + ini.value(name, QStringLiteral("Legender")).toLatin1() + "\r\n");
    LongRun run(QStringLiteral("Beräknar"));
    BeraknaFastighet(plan, false, run);
    plan.TableFAST.edit();
    plan.TableFAST.editRow<Fast>().BEREKDATE.set(planned);
    plan.TableFAST.post();
    plan.StangAllaReg();
}
