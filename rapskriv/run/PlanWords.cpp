#include "rapskriv/run/PlanWords.h"

#include "common/Dictionary.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "common/records/Records.h"
#include "common/records/ValuationRecords.h"
#include "kvstod2/calc/StandCalculation.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/DataModule2.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Log.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

#include <algorithm>
#include <cstring>

const QStringList& summaryNames() {
    static const QStringList names{"",
                                   "Fastighetsuppgifter",
                                   "Arealer",
                                   "Virkesförråd",
                                   "Åldersklasser",
                                   "Huggningsklasser",
                                   "Avverkningar",
                                   "Naturvärdesklasser",
                                   "Målklasser",
                                   "Lövdominans",
                                   "Grandominans",
                                   "Skogs- och Miljö-redovisning",
                                   "Åtgärdsförslag"};
    return names;
}

PlanWords::PlanWords() = default;

// ---- the property --------------------------------------------------------------------------------------------------

bool PlanWords::open(const TActProjPara& project, QString* error) {
    project_ = project;
    row_.clear();
    if (project.property.isEmpty() || project.projectFolder.isEmpty()) {
        *error = QStringLiteral("Ingen fastighet är öppen. Öppna en i Gransyn och försök igen.");
        return false;
    }
    if (project_.programFolder.isEmpty())
        project_.programFolder = Paths::programFolder();
    activeProject() = project_;
    TDataModule1& plan = DataModule1();
    for (int number = 0; number < int(CodeRegister::Count); ++number)
        plan.codeTable(CodeRegister(number)).close();
    plan.TableFAST.close();
    try {
        plan.TableFAST.open(FastighetsFil(FastFilnamn(), project_), RegisterMode::ReadOnly);
        if (!plan.TableFAST.locate(QStringLiteral("YEAR"), year()))
            plan.TableFAST.last();
    } catch (const RegisterError& fault) {
        *error = fault.text();
        return false;
    }
    plan.OppnaKodregister(project_);
    DataModule2().fillLists();
    row_ = propertyRow().value_or(plan.TableFAST.record().toByteArray());
    calculation_ = Provenance::ofCalculation(FastighetsFil({}, project_));
    valuation_ = Provenance::ofValuation(FastighetsFil({}, project_));
    measureClasses_ = AtgardKlassLista(plan);
    return true;
}

static const QString selectionFile = QStringLiteral("PRFILTER.btr");

void PlanWords::takeSelection() {
    selection_.reset();
    chosen_ = PublishedSelection();
    auto own = std::make_unique<QTemporaryDir>();
    const QString file = own->filePath(selectionFile);
    try {
        RegisterWalk chosen(FastighetsFil(selectionFile, project_), Omnumrering::definition());
        Register copy;
        if (!chosen.isOpen() || Register::create(file, Omnumrering::definition()) != RegisterStatus::Ok)
            return;
        CheckRegister(copy, copy.open(file, Omnumrering::definition()));
        RegisterTransaction all(copy);
        while (chosen.next())
            CheckRegister(copy, copy.insert(chosen.record().toByteArray()));
        CheckRegister(copy, all.commit());
        selection_ = std::move(own);
    } catch (const RegisterError& error) {
        Log(error.text()); // the property's file is read when it is printed
    }
}

bool PlanWords::followSelection() {
    if (PublishedSelection() == chosen_)
        return true;
    RegisterWalk rows(FastighetsFil(selectionFile, project_), Omnumrering::definition());
    if (rows.next() && rows.row<Omnumrering>().NOTERING.text() != PublishedSelection())
        return false;
    takeSelection();
    return true;
}

Fast PlanWords::property() const {
    const QByteArray row = row_.size() >= qsizetype(sizeof(Fast)) ? row_ : Fast::definition().emptyRecord();
    Fast fast;
    memcpy(static_cast<void*>(&fast), row.constData(), sizeof fast);
    return fast;
}

QString PlanWords::caption() const {
    const Fast fast = property();
    for (const QString& name : {fast.FASTIGHETSBETECKNIN.text().trimmed(), fast.DRIVENHET.text().trimmed()})
        if (!name.isEmpty())
            return name + QStringLiteral(", ") + project_.year;
    return project_.property + QStringLiteral(", ") + project_.year;
}

QString PlanWords::selection() const {
    if (!flags.is(PrintFlags::CurrentSelection))
        return {};
    Register chosen, stands;
    if (chosen.open(registerFile(QStringLiteral("OMNUMRERING")), Omnumrering::definition()) != RegisterStatus::Ok ||
        stands.open(registerFile(QStringLiteral("AVD")), Avd::definition()) != RegisterStatus::Ok)
        return {};
    Provenance printed;
    printed.stands = int(chosen.count()), printed.ofStands = int(stands.count());
    return printed.coverage();
}

std::optional<QByteArray> PlanWords::propertyRow() const {
    RegisterWalk walk(FastighetsFil(FastFilnamn(), project_), Fast::definition());
    while (walk.isOpen() && walk.next())
        if (walk.row<Fast>().YEAR == year())
            return walk.record().toByteArray();
    return {};
}

PrintFlags PlanWords::lastFlags() const {
    RegisterWalk walk(FastighetsFil(FastFilnamn(), project_), Fast::definition());
    return PrintFlags(walk.isOpen() && walk.previous() ? walk.row<Fast>().PRINTFLAGG.text() : QString());
}

bool PlanWords::storeFlags(const PrintFlags& flags, QString* error) const {
    Register fast;
    RegisterStatus status = fast.open(FastighetsFil(FastFilnamn(), project_), Fast::definition());
    for (int tries = 0; status == RegisterStatus::Ok && tries < 5; ++tries) {
        status = fast.first();
        while (status == RegisterStatus::Ok && fast.row<Fast>().YEAR != year())
            status = fast.next();
        if (status != RegisterStatus::Ok)
            break;
        QByteArray record = fast.record();
        reinterpret_cast<Fast*>(record.data())->PRINTFLAGG.set(flags.text());
        if (record == fast.record() || (status = fast.update(record)) == RegisterStatus::Ok)
            return true;
        if (status == RegisterStatus::Conflict) // somebody wrote the row meanwhile: his values stay
            status = RegisterStatus::Ok;
    }
    *error = fast.errorText();
    return false;
}

// ---- what report files ask -----------------------------------------------------------------------------------------

namespace {

// Registers whose fields know their texts.
std::vector<Table*> tablesWithTexts() {
    TDataModule1& plan = DataModule1();
    std::vector<Table*> tables{&plan.TableAVD, &plan.TableFAST, &plan.TableHIS};
    for (int number = 0; number < int(CodeRegister::Count); ++number)
        tables.push_back(&DataModule2().table(CodeRegister(number)));
    return tables;
}

} // namespace

const RecordDefinition* PlanWords::definition(const QString& table) const {
    return table == LogoTable::definition().name ? &LogoTable::definition() : Records::find(table);
}

void PlanWords::prepare(Table& table) {
    for (const Table* known : tablesWithTexts())
        if (&known->definition() == &table.definition())
            for (const auto& field : table.fields())
                if (const Field* like = known->findField(field->name())) {
                    field->onGetText = like->onGetText;
                    field->setDisplayFormat(like->displayFormat());
                    field->setDisplayLabel(like->displayLabel());
                }
}

int PlanWords::measureClass(int code) const {
    const auto found = measureClasses_.find(code);
    return found == measureClasses_.end() ? 0 : found->second;
}

// One rule for all reports: a stand's measures are what is still to be done there, as the calculation counts them. What
// is done and lower or higher alternatives leave their places to those behind them, and what has no priority is
// overdue. "Ingen åtgärd" stands alone, and at no time.
void PlanWords::asPrinted(const QString& table, QByteArray& record) const {
    if (table != QLatin1String("AVD"))
        return;
    Avd& stand = *reinterpret_cast<Avd*>(record.data());
    const Avd before = stand;
    const auto isPlanned = [&](int slot) {
        const int code = before.CUT[slot];
        return code > 0 && (measureClass(code) > 0 || !measureClasses_.contains(code)) &&
               StandCalculation::slotKind(before, slot) == StandCalculation::SlotKind::Ordinary;
    };
    int count = 0;
    for (int slot = 0; slot < 4; ++slot) {
        if (!isPlanned(slot))
            continue;
        stand.CUT[count] = before.CUT[slot], stand.PRI[count] = before.PRI[slot] ? before.PRI[slot] : qint16(-1);
        stand.UTGP[count] = before.UTGP[slot], stand.UTGV[count] = before.UTGV[slot];
        stand.ATGAREAL[count] = before.ATGAREAL[slot], stand.BUDGETATG[count] = before.BUDGETATG[slot];
        stand.INCOMEFIXATG[count] = before.INCOMEFIXATG[slot], stand.INCOMEVARATG[count] = before.INCOMEVARATG[slot];
        stand.COSTFIXATG[count] = before.COSTFIXATG[slot], stand.COSTVARATG[count] = before.COSTVARATG[slot];
        stand.CUTNETTO[count] = before.CUTNETTO[slot];
        ++count;
    }
    for (int slot = count; slot < 4; ++slot) {
        stand.CUT[slot] = stand.PRI[slot] = stand.UTGP[slot] = stand.ATGAREAL[slot] = 0;
        stand.UTGV[slot] = 0, stand.CUTNETTO[slot] = 0, stand.BUDGETATG[slot] = false;
    }
    if (count == 0 && StandCalculation::slotKind(before, 0) == StandCalculation::SlotKind::Ordinary)
        stand.CUT[0] = before.CUT[0];
}

QImage PlanWords::picture(const QString& name, const QSizeF& millimetres) {
    if (name == u"logo")
        return flags.is(PrintFlags::Logo) ? logos.logo(millimetres) : QImage();
    return name == u"karta" ? map_.draw(project_, millimetres) : QImage();
}

QString PlanWords::registerFile(const QString& table) const {
    static const std::pair<const char*, const char*> names[] = {
        {"FAST", "FAST2.btr"},      {"RESULTAT", "RESULTAT.btr"}, {"HISTORIK", "HISTORIK.btr"},
        {"TILLREG", "FRITEXT.btr"}, {"RESVARDE", "resvarde.btr"}, {"MVPARAMS", "mvparams.btr"},
        {"ASSETS", "BPOSTER2.DBF"}};
    if (table == QLatin1String("OMNUMRERING"))
        return selection_ ? selection_->filePath(selectionFile) : FastighetsFil(selectionFile, project_);
    if (table == QLatin1String("AVD"))
        return FastighetsFil(AvdFilnamn(project_.year), project_);
    for (const auto& [known, file] : names)
        if (table == QLatin1String(known))
            return FastighetsFil(QString::fromLatin1(file), project_);
    for (int number = 0; number < int(CodeRegister::Count); ++number)
        if (table.compare(QLatin1String(CodeRegisters::alias(number)), Qt::CaseInsensitive) == 0)
            return HelpregSokvag(CodeRegister(number), DataModule1());
    return {};
}

std::optional<std::vector<QByteArray>> PlanWords::records(const QString& file) const {
    if (Paths::extensionOf(file).compare(QLatin1String(".mdb"), Qt::CaseInsensitive) != 0)
        return {};
    return logos.records();
}
