#include "plan/data/property/Calculation.h"

#include "common/StandAreas.h"
#include "common/records/Fast.h"
#include "kvstod2/kvstod2.h"
#include "plan/data/property/FileSwap.h"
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

int layerOf(const StandKey& key) {
    const QString text = key.part(StandKey::AVDSKIKT);
    const auto layer = Numbers::parseInt(text);
    if (!layer && !text.isEmpty())
        throw RegisterError(
            RegisterStatus::InvalidKey,
            QStringLiteral("Bestånd %1 har skiktet \"%2\", som inte är ett tal.").arg(nameOf(key), text));
    return int(layer.value_or(0));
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

// The areas of a stand, its layers and its deviating parts depend on each other. Stands come in reverse key order, so
// the parts are met before the stand that they lie in.
class AreaKeeper {
public:
    explicit AreaKeeper(const Register& stands) { others_.openBeside(stands); }

    void update(Avd& stand, const StandKey& key) {
        if (!key.sameStand(key_))
            key_ = key, parts_ = 0;
        UppdateraArealAvdrag(stand);
        const int layer = layerOf(key);
        if (layer == 0) {
            stand.AREALAVDRAG = parts_ > 0.01 ? float(parts_) : 0;
            parts_ = 0;
        } else if (layer > 2) {
            parts_ += stand.AREAL;
        } else if (stand.SAMAREALHUVUDAVD) {
            if (const std::optional<Avd> main = mainStand(key))
                stand.AREAL = float(std::max(main->AREAL - parts_ - StandAreas::smallDeductions(*main), 0.0));
        }
    }

private:
    std::optional<Avd> mainStand(const StandKey& key) {
        QVariantList values;
        for (int part = 0; part < StandKey::AVDSKIKT; ++part)
            values << key.part(StandKey::Part(part));
        if (others_.equal(0, values) != RegisterStatus::Ok || StandKey::ofRecord(others_.record()).layer() != 0)
            return std::nullopt;
        Avd main = others_.row<Avd>();
        UppdateraArealAvdrag(main);
        return main;
    }
    Register others_;
    StandKey key_;
    double parts_ = 0; // hectares of deviating parts waiting for their stand
};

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

void storeProperty(Table& table, const Fast& row) {
    table.edit();
    table.editRow<Fast>() = row;
    table.recordTouched();
    table.post();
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
    const auto file = [&](const char* name) { return FastighetsFil(QString::fromLatin1(name), plan.project()); };
    if (!Paths::fileExists(file("TEMA.LEG")))
        Files::writeAll(file("TEMA.LEG"), {});
    plan.tellSupportLibrary();
    useDefaultPrices();

    Register stands;
    CheckRegister(stands, stands.open(plan.TableAVD.path(), plan.TableAVD.definition()));

    RegisterTransaction transaction(stands);
    CheckRegister(stands, transaction.status());
    RegisterSwap results(file("")); // are made anew
    for (const char* name : {"RESULTAT.btr", "FELLOG.btr"})
        results.replace(file(name));

    Fast property = plan.TableFAST.row<Fast>();
    property.CALCOK = false;
    property.BUDGET = false;
    if (CalculateStart(nullptr, &property, 0) != 0)
        throw RegisterError(RegisterStatus::CannotCreate,
                            QStringLiteral("Resultatregistret kan inte skapas i %1.").arg(file("")));

    CalculationOutcome outcome;
    QStringList keys;
    outcome.complete = calculateStands(plan, selection, run, stands, keys, outcome.stands);

    run.setText(QStringLiteral("Sparar resultat..."));
    if (CalculateStop(nullptr, &property, 0) != 0)
        throw RegisterError(RegisterStatus::IoError, QStringLiteral("Resultatet kunde inte sparas."));
    property.BEREKDATE.set(QDate::currentDate());
    // Only a whole run has seen every key.
    const bool allKeys = outcome.complete && !selection;
    if (allKeys)
        property.MULTIPLAN = qint16(keys.size());
    if (!outcome.complete)
        property.CALCOK = false;

    RegisterTransaction propertyChange(plan.TableFAST.cursor());
    CheckRegister(plan.TableFAST.cursor(), propertyChange.status());
    storeProperty(plan.TableFAST, property);
    if (outcome.complete)
        CheckRegister(stands, transaction.commit());
    CheckRegister(plan.TableFAST.cursor(), propertyChange.commit());
    results.commit();
    if (allKeys)
        writeList(plan, "FASTID.LST", keys);
    writeList(plan, "fastig.inf", {FastigLstRad(plan)});
    UppdateraFastigLst(plan);
    Log(QStringLiteral("Beräkning klar"));
    return outcome;
}
