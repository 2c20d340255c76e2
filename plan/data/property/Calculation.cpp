#include "plan/data/property/Calculation.h"

#include "common/Provenance.h"
#include "common/records/Fast.h"
#include "kvstod2/calc/PropertyRun.h"
#include "plan/data/property/AreaKeeper.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/RunScope.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <cmath>

namespace {

QString nameOf(const StandKey& key) {
    return key.part(StandKey::SKIFTE) + u'/' + key.part(StandKey::AVDNR) + u'.' + key.part(StandKey::AVDDEL);
}

CheckedStand checkedOf(const Avd& stand) {
    CheckedStand checked;
    checked.age = stand.ALDER;
    for (int row = 0, share = 0; row < 6; ++row)
        if (stand.TSL[row] > share)
            share = stand.TSL[row], checked.species = stand.TSLKOD[row];
    checked.volume = stand.VOLHA;
    checked.normalVolume = stand.BEREKVOLHA;
    checked.wholeVolume = stand.VOLTOT;
    checked.diameter = stand.DIAM / 10.0;
    checked.normalDiameter = stand.BERDIAM / 10.0;
    checked.thinning = stand.VOLTOT * stand.GALLRINGSMALL / 100.0;
    return checked;
}

// What others read beside the registers.
void writeList(const TDataModule1& plan, const char* name, const QStringList& lines) {
    QString error;
    if (!Text::writeLines(FastighetsFil(QString::fromLatin1(name), plan.project()), lines, Text::CodePage::Ansi1252,
                          &error))
        ShowError(QStringLiteral("%1 kan inte sparas.\n%2").arg(QString::fromLatin1(name), error));
}

// Gives every stand its figures and the results their share. `keys` gets the properties' keys as FASTID.LST has them,
// `count` how many stands there were. False when the user stopped it.
bool calculateStands(const TDataModule1& plan, bool selection, LongRun& run, Register& stands, PropertyRun& calculation,
                     QStringList& keys, std::vector<CheckedStand>& checked, qint64& count) {
    const std::vector<qint64> rows = stands.positions();
    run.setMaximum(qint64(rows.size()));
    AreaKeeper areas(stands);
    StandKey last;
    for (auto position = rows.rbegin(); position != rows.rend(); ++position) {
        CheckRegister(stands, stands.goTo(*position));
        if (selection && !plan.TableAVD.accepts(stands.record()))
            continue;
        QByteArray record = stands.record();
        Avd& stand = *reinterpret_cast<Avd*>(record.data());
        const StandKey key = StandKey::of(stand);
        const QString identity =
            QStringLiteral("\"%1\",\"%2\",\"%3\"")
                .arg(key.part(StandKey::REGION), key.part(StandKey::FASTID), key.part(StandKey::UPPDRAG));
        if (!keys.contains(identity))
            keys << identity;
        if (!selection)
            areas.update(stand, key);
        run.setText(nameOf(key));
        calculation.calculate(stand);
        calculation.add(stand, !key.sameStand(last));
        last = key;
        ++count;
        dropOldValue(stand, stands.row<Avd>());
        if (record != stands.record())
            CheckRegister(stands, stands.update(record));
        if (stand.ALDER > 0 && stand.BEREKVOLHA > 0)
            checked.push_back(checkedOf(stand));
        if (!run.step())
            return false;
    }
    return true;
}

} // namespace

CalculationOutcome BeraknaFastighet(TDataModule1& plan, bool selection, LongRun& run) {
    Log(QStringLiteral("Beräkning börjar"));
    const RunScope scope(plan);
    if (const QString theme = FastighetsFil(QStringLiteral("TEMA.LEG"), plan.project()); !Paths::fileExists(theme))
        Files::writeAll(theme, {});
    const QString folder = FastighetsFil({}, plan.project());
    const CalculationBasis basis = plan.basis();
    PropertyRun calculation(basis.context());
    PropertyRun::Stored stored;
    if (PropertyRun::prepare(folder) != RegisterStatus::Ok || stored.open(folder) != RegisterStatus::Ok)
        throw RegisterError(RegisterStatus::CannotCreate,
                            QStringLiteral("Resultatregistret kan inte skapas i %1.").arg(folder));
    Register stands;
    CheckRegister(stands, stands.open(plan.TableAVD.path(), plan.TableAVD.definition()));
    RegisterTransaction transaction(stands);
    CheckRegister(stands, transaction.status());

    CalculationOutcome outcome;
    QStringList keys;
    qint64 count = 0;
    outcome.complete = calculateStands(plan, selection, run, stands, calculation, keys, outcome.stands, count);
    const Origin origin = originOf(plan.project().year, count, allStands(stands.count(), basis.property),
                                   outcome.complete ? stateOfPlan(RegisterWalk(stands), basis.property) : QByteArray());

    run.setText(QStringLiteral("Sparar resultat..."));
    // Only a whole run has seen every key.
    const bool allKeys = outcome.complete && !selection;
    {
        Table& property = plan.TableFAST;
        std::vector<Register*> others{&stored.results, &stored.findings};
        if (outcome.complete)
            others.push_back(&stands);
        RegisterTransaction together(property.cursor(), others);
        CheckRegister(property.cursor(), together.status());
        CheckRegister(stored.results, calculation.write(stored));
        property.edit(); // reads it anew: another program may have written in it since the run began
        Fast& row = property.editRow<Fast>();
        calculation.setTotals(row);
        row.FILTERON = selection;
        row.CALCOK = outcome.complete;
        row.BUDGET = false;
        row.BEREKDATE.set(QDate::currentDate());
        row.BEREKURSPRUNG = origin;
        if (allKeys)
            row.MULTIPLAN = qint16(keys.size());
        property.recordTouched();
        property.post();
        CheckRegister(property.cursor(), together.commit());
    }
    if (outcome.complete)
        CheckRegister(stands, transaction.commit());

    for (const QString& failure : calculation.writeLegends(folder))
        ShowError(failure);
    if (const QString findings = calculation.findingsText(); !findings.isEmpty() && !basis.property.FELLOG)
        ShowWarning(findings);
    if (allKeys)
        writeList(plan, "FASTID.LST", keys);
    writeList(plan, "fastig.inf", {FastigLstRad(plan)});
    UppdateraFastigLst(plan);
    Log(QStringLiteral("Beräkning klar"));
    return outcome;
}
