#include "rapskriv/run/PlanWords.h"

#include "common/Analyses.h"
#include "common/Dictionary.h"
#include "common/StandNumberText.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/Records.h"
#include "common/records/ValuationRecords.h"
#include "kvstod2/Host.h"
#include "maplib/draw/MapPicture.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/DataModule2.h"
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
    SupportLibrary::setPaths(project_.programFolder, project_.projectFolder, project_.property,
                             AvdFilnamn(project_.year));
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
    plan.OppnaKodregister();
    DataModule2().fillLists();
    row_ = propertyRow().value_or(plan.TableFAST.record().toByteArray());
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

// A family's fields, found once.
std::vector<const Field*> standFields(std::initializer_list<const char*> names) {
    std::vector<const Field*> fields;
    for (const char* name : names)
        fields.push_back(&DataModule1().TableAVD.field(QString::fromLatin1(name)));
    return fields;
}

QString speciesOf(const QByteArray& record, const std::vector<const Field*>& names) {
    const Avd& stand = rowOf<Avd>(record);
    std::vector<std::pair<int, const Field*>> parts;
    for (size_t i = 0; i < names.size(); ++i)
        if (stand.TSL[i] > 0)
            parts.emplace_back(stand.TSL[i], names[i]);
    std::stable_sort(parts.begin(), parts.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
    QString words;
    for (const auto& [share, name] : parts) {
        if (!words.isEmpty())
            words += QStringLiteral(", ");
        words += name->displayText(record).trimmed() + u' ' + QString::number(share);
    }
    return words;
}

QString shown(const char* field, const QByteArray& stand) {
    return DataModule1().TableAVD.field(QString::fromLatin1(field)).displayText(stand).trimmed();
}

QString descriptionsOf(const QByteArray& stand, const std::vector<const Field*>& fields) {
    QStringList words;
    for (const Field* field : fields)
        if (const QString word = field->displayText(stand).trimmed(); !word.isEmpty())
            words << (words.isEmpty() ? word : word.left(1).toLower() + word.mid(1));
    return words.join(QStringLiteral(", "));
}

QString natureOf(const QByteArray& record, bool withClass) {
    const Avd& stand = rowOf<Avd>(record);
    QStringList words;
    if (withClass && stand.NATURKLASS > 0)
        words << QStringLiteral("naturvärdesklass %1").arg(int(stand.NATURKLASS));
    if (stand.Naturvarden > 0)
        words << QStringLiteral("naturvärden: ") + shown("Naturvarden", record).toLower();
    const QString biotope = shown("svs_biotop", record);
    if (stand.svs_nyckelbiotop)
        words << QStringLiteral("nyckelbiotop ") + stand.svs_objektnummer.text().trimmed();
    if (!biotope.isEmpty())
        words << biotope.toLower();
    if (stand.Natura2000)
        words << QStringLiteral("Natura 2000");
    QString all = words.join(QStringLiteral(", ")).simplified().replace(QStringLiteral(" ,"), QStringLiteral(","));
    return all.isEmpty() ? all : all.left(1).toUpper() + all.mid(1);
}

// The register holds prices by unit and the net. What was sold follows from them, in whatever unit it was measured.
double incomeOf(const Avd& stand, int slot) {
    const double price = stand.INCOMEVARATG[slot], cost = stand.COSTVARATG[slot];
    const double fixed = stand.INCOMEFIXATG[slot] - stand.COSTFIXATG[slot];
    const double quantity = price != cost ? (stand.CUTNETTO[slot] - fixed) / (price - cost) : double(stand.UTGV[slot]);
    return price * quantity + stand.INCOMEFIXATG[slot];
}

// Layers and deviating parts bear the number of their stand.
QString numberOf(const StandKey& key, int avtTyp) {
    const int layer = key.layer();
    return AvdNrText(key, avtTyp) + (layer == 1   ? QStringLiteral(" ÖF")
                                     : layer == 2 ? QStringLiteral(" UB")
                                     : layer > 2  ? QStringLiteral(" del %1").arg(layer - 2)
                                                  : QString());
}

// A valuation names its stands by the middle of their keys, from the parcel to the layer.
QString valuedStand(const QByteArray& record, int avtTyp) {
    const StandKey key(QString(StandKey::offsets[StandKey::SKIFTE], u' ') + rowOf<Resvarde>(record).LABEL1.text());
    return key.part(StandKey::SKIFTE) + u':' + numberOf(key, avtTyp);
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

Expression PlanWords::word(const QString& name, TParameterList* parameters, const RecordOf& record) {
    using Type = ExpressionType;
    const size_t count = parameters ? parameters->size() : 0;
    const QByteArray* stand = record(QStringLiteral("AVD"));
    if (name == u"BESTÅND" && count == 0) {
        const QByteArray* keyed = stand;
        for (const char* table : {"HISTORIK", "OMNUMRERING"})
            if (!keyed)
                keyed = record(QString::fromLatin1(table));
        const int avtTyp = property().AVTTYP;
        if (keyed)
            return reportValue(Type::String,
                               [keyed, avtTyp] { return QVariant(numberOf(StandKey::ofRecord(*keyed), avtTyp)); });
        if (const QByteArray* valued = record(QStringLiteral("RESVARDE")))
            return reportValue(Type::String, [valued, avtTyp] { return QVariant(valuedStand(*valued, avtTyp)); });
    }
    if (name == u"TRÄDSLAG" && count == 0 && stand)
        return reportValue(Type::String,
                           [stand, names = standFields({"TSLKOD1", "TSLKOD2", "TSLKOD3", "TSLKOD4", "TSLKOD5",
                                                        "TSLKOD6"})] { return QVariant(speciesOf(*stand, names)); });
    if (name == u"BESKRIVNING" && count == 0 && stand)
        return reportValue(Type::String, [stand, fields = standFields({"BKOD1", "BKOD2", "BKOD3", "BKOD4", "BKOD5"})] {
            return QVariant(descriptionsOf(*stand, fields));
        });
    if (name == u"NATURVÄRDEN" && count == 0 && stand)
        return reportValue(Type::String,
                           [this, stand] { return QVariant(natureOf(*stand, !flags.is(PrintFlags::NoNatureClass))); });
    const auto taken = [&](size_t i) { return std::shared_ptr<TExpression>(std::move((*parameters)[i])); };
    const auto classOf = [classes = AtgardKlassLista()](int measure) {
        const auto found = classes.find(measure);
        return found == classes.end() ? 0 : found->second;
    };
    if (name == u"TID" && (count == 1 || count == 2))
        return reportValue(Type::String, [priority = taken(0), measure = count == 2 ? taken(1) : nullptr, classOf,
                                          fast = property()] {
            return measure && classOf(measure->AsInteger()) <= 0 ? QVariant(QString())
                                                                 : QVariant(measureTiming(priority->AsInteger(), fast));
        });
    if (name == u"ÅTGÄRDSKLASS" && count == 1)
        return reportValue(Type::Integer, [code = taken(0), classOf] { return QVariant(classOf(code->AsInteger())); });
    if ((name == u"INTÄKT" || name == u"KOSTNAD") && count == 1 && stand) {
        const int slot = std::clamp(parameters->front()->AsInteger(), 1, 4) - 1;
        return reportValue(Type::Float, [stand, slot, income = name == u"INTÄKT"] {
            const Avd& row = rowOf<Avd>(*stand);
            return QVariant(income ? incomeOf(row, slot) : incomeOf(row, slot) - row.CUTNETTO[slot]);
        });
    }
    if (name == u"FLAGGA" && count == 1) {
        const int position = parameters->front()->AsInteger();
        return reportValue(Type::Integer, [this, position] { return QVariant(flags.at(position)); });
    }
    if (name == u"VALD" && count == 1) {
        const int position = parameters->front()->AsInteger();
        return reportValue(Type::Boolean, [this, position] { return QVariant(flags.at(position) != 0); });
    }
    if (name == u"FASTIGHET" && count == 0)
        return reportValue(Type::String, [this] { return QVariant(caption().section(u',', 0, -2)); });
    if (name == u"ÅR" && count == 0)
        return reportValue(Type::Integer, [this] { return QVariant(year()); });
    if (name == u"BERÄKNAD" && count == 0)
        return reportValue(Type::Boolean, [this] {
            RegisterWalk results(FastighetsFil(QStringLiteral("RESULTAT.btr"), project_), Resultat::definition());
            return QVariant(property().CALCOK && results.isOpen() && results.next() &&
                            results.row<Resultat>().YEAR == year());
        });
    return nullptr;
}

QImage PlanWords::picture(const QString& name, const QSizeF& millimetres) {
    if (name == u"logo")
        return flags.is(PrintFlags::Logo) ? logos.logo(millimetres) : QImage();
    return name == u"karta" ? map(millimetres) : QImage();
}

// Drawn once a property; a map takes longer than all the rest of the plan.
QImage PlanWords::map(const QSizeF& millimetres) {
    const QString folder = FastighetsFil({}, project_);
    if (mapOf_ != folder) {
        mapOf_ = folder;
        QString error;
        constexpr double dotsAMillimetre = 12; // 300 an inch
        map_ = MapPicture::draw({project_.projectFolder, project_.property, (millimetres * dotsAMillimetre).toSize()},
                                &error);
        if (map_.isNull())
            Log(QStringLiteral("Karta till rapporten: ") + error);
    }
    return map_;
}

QString PlanWords::registerFile(const QString& table) const {
    static const std::pair<const char*, const char*> names[] = {
        {"FAST", "FAST2.btr"},        {"OMNUMRERING", "PRFILTER.btr"}, {"RESULTAT", "RESULTAT.btr"},
        {"HISTORIK", "HISTORIK.btr"}, {"TILLREG", "FRITEXT.btr"},      {"RESVARDE", "resvarde.btr"},
        {"MVPARAMS", "mvparams.btr"}, {"ASSETS", "BPOSTER2.DBF"}};
    if (table == QLatin1String("AVD"))
        return FastighetsFil(AvdFilnamn(project_.year), project_);
    for (const auto& [known, file] : names)
        if (table == QLatin1String(known))
            return FastighetsFil(QString::fromLatin1(file), project_);
    for (int number = 0; number < int(CodeRegister::Count); ++number)
        if (SupportLibrary::registerAlias(number).compare(table, Qt::CaseInsensitive) == 0)
            return SupportLibrary::registerPath(number);
    return {};
}

std::optional<std::vector<QByteArray>> PlanWords::records(const QString& file) const {
    if (Paths::extensionOf(file).compare(QLatin1String(".mdb"), Qt::CaseInsensitive) != 0)
        return {};
    return logos.records();
}
