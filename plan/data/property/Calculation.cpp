#include "plan/data/property/Calculation.h"

#include "common/records/Fast.h"
#include "kvstod2/Host.h"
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

#include <cmath>

namespace {

QString nameOf(const StandKey& key) {
    return key.part(StandKey::SKIFTE) + u'/' + key.part(StandKey::AVDNR) + u'.' + key.part(StandKey::AVDDEL);
}

// A price list chosen for all properties in helpreg.ini.
void useDefaultPrices() {
    const QString name = HelpregDefault(QStringLiteral("SORTIM"));
    if (name.isEmpty())
        return;
    const QString path = HelpregIniFil(QStringLiteral("SORTIM"), name);
    const QString now = HelpregSokvag(CodeRegister::SORTIM);
    Log(QStringLiteral("Default path: %1, aktuellt path: %2").arg(path, now));
    if (!path.isEmpty() && !Paths::samePath(path, now))
        helpregSetPath(CodeRegister::SORTIM, path);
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

// Sets fields of the plan year's row as it is stored now: another program may have written in it since the run began.
template <class Change> void changeProperty(TDataModule1& plan, Change change) {
    Table& table = plan.TableFAST;
    table.edit(); // reads it anew
    change(table.editRow<Fast>());
    table.recordTouched();
    table.post();
}

// Stored beside the table, whose posts tell the library of a new property.
void markAsNotCalculated(const Table& properties) {
    Register rows;
    CheckRegister(rows, rows.open(properties.path(), properties.definition()));
    CheckRegister(rows, rows.equal(0, {properties.row<Fast>().YEAR}));
    QByteArray row = rows.record();
    reinterpret_cast<Fast*>(row.data())->CALCOK = false;
    if (row != rows.record())
        CheckRegister(rows, rows.update(row));
}

// What a run finds out about the property.
void takeResults(Fast& row, const Fast& run) {
    row.ANTALAVD = run.ANTALAVD, row.ANTALFEL = run.ANTALFEL;
    row.TOTALAREAL = run.TOTALAREAL, row.PRODAREAL = run.PRODAREAL;
    row.TILLVAXTHA = run.TILLVAXTHA, row.IDEALBON = run.IDEALBON;
    row.FILTERON = run.FILTERON, row.CALCOK = run.CALCOK;
    row.BUDGET = false;
    row.BEREKDATE.set(QDate::currentDate());
}

// What others read beside the registers.
void writeList(const TDataModule1& plan, const char* name, const QStringList& lines) {
    QString error;
    if (!Text::writeLines(FastighetsFil(QString::fromLatin1(name), plan.project()), lines, Text::CodePage::Ansi1252,
                          &error))
        ShowError(QStringLiteral("%1 kan inte sparas.\n%2").arg(QString::fromLatin1(name), error));
}

// Gives every stand its figures and the library its share of the results. `keys` gets the properties' keys as
// FASTID.LST has them. False when the user stopped it.
bool calculateStands(const TDataModule1& plan, bool selection, LongRun& run, Register& stands, QStringList& keys,
                     std::vector<CheckedStand>& checked) {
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
        const int flags = KvPrepareAndCheck | (selection ? KvFiltered : 0) | (key.sameStand(last) ? 0 : KvNewStand);
        last = key;
        if (CalculateAvd(nullptr, &stand, flags) != 0)
            throw RegisterError(RegisterStatus::IoError,
                                QStringLiteral("Bestånd %1 kunde inte beräknas.").arg(nameOf(key)));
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
    plan.tellSupportLibrary();
    useDefaultPrices();

    const SupportLibrary::MessagesAfterwards quiet;
    Register stands;
    CheckRegister(stands, stands.open(plan.TableAVD.path(), plan.TableAVD.definition()));
    RegisterTransaction transaction(stands);
    CheckRegister(stands, transaction.status());

    Fast results = plan.TableFAST.row<Fast>();
    if (CalculateStart(nullptr, &results, 0) != 0)
        throw RegisterError(
            RegisterStatus::CannotCreate,
            QStringLiteral("Resultatregistret kan inte skapas i %1.").arg(FastighetsFil({}, plan.project())));
    CalculationOutcome outcome;
    QStringList keys;
    outcome.complete = calculateStands(plan, selection, run, stands, keys, outcome.stands);

    run.setText(QStringLiteral("Sparar resultat..."));
    // The library stores its results by itself. Until the stands have followed, the property is not calculated.
    markAsNotCalculated(plan.TableFAST);
    if (CalculateStop(nullptr, &results, 0) != 0)
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("Resultatet kunde inte sparas."));
    // Only a whole run has seen every key.
    const bool allKeys = outcome.complete && !selection;
    {
        Register& property = plan.TableFAST.cursor();
        RegisterTransaction together(property, outcome.complete ? std::vector{&stands} : std::vector<Register*>());
        CheckRegister(property, together.status());
        changeProperty(plan, [&](Fast& row) {
            takeResults(row, results);
            row.CALCOK = row.CALCOK && outcome.complete;
            if (allKeys)
                row.MULTIPLAN = qint16(keys.size());
        });
        CheckRegister(property, together.commit());
    }
    if (outcome.complete)
        CheckRegister(stands, transaction.commit());
    if (allKeys)
        writeList(plan, "FASTID.LST", keys);
    writeList(plan, "fastig.inf", {FastigLstRad(plan)});
    UppdateraFastigLst(plan);
    Log(QStringLiteral("Beräkning klar"));
    return outcome;
}
