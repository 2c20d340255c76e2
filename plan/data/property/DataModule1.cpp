#include "plan/data/property/DataModule1.h"
#include "common/CodeLists.h"
#include "common/StandAreas.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "kvstod2/Host.h"
#include "plan/data/property/BudgetItems.h"
#include "plan/data/property/CodeList.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <cmath>

namespace {

// Measure alternatives are stored as letters, in the order of their list.
const QString alternativeLetters = QStringLiteral(" GHLFYPUA");

Choices textsAsCodes(const QStringList& texts) {
    Choices choices;
    for (const QString& text : texts)
        choices.push_back({text, text, {}});
    return choices;
}

QStringList family(const char* name, int count) {
    QStringList names;
    for (int i = 1; i <= count; ++i)
        names << QString::fromLatin1(name) + QString::number(i);
    return names;
}

} // namespace

// The pick lists and which fields show their codes by which.
struct TDataModule1::Codes {
    enum List {
        Measures,
        Descriptions,
        LandUseDescriptions,
        Species,
        SpeciesGroups,
        LandUses,
        LandUseGroups,
        Assortments,
        Resources,
        Counties,
        Biotopes,
        MeasureClasses,
        Alternatives,
        CuttingClass,
        Aim,
        Layer,
        Quality,
        Vegetation,
        Soil,
        Surface,
        Ground,
        GroundKind,
        Moisture,
        Slope,
        Bearing,
        NatureType,
        Fire,
        NatureValue,
        Unit,
        StandNumbers,
        Growth,
        CodeSystem,
        DiameterKind,
        HeightKind,
        LegendSize,
        ListCount
    };
    std::array<CodeList, ListCount> lists;
    QHash<Field*, List> fields;

    void show(Table& table, const QStringList& names, List list) {
        for (const QString& name : names) {
            Field& field = table.field(name);
            fields.insert(&field, list);
            showAsText(field, lists[list]);
        }
    }
    // A pick list for a field that shows its stored value.
    void offer(Table& table, const char* name, List list) {
        fields.insert(&table.field(QString::fromLatin1(name)), list);
    }
};

TDataModule1::TDataModule1(QObject* parent)
    : QObject(parent), TableAVD(Avd::definition()), TableFAST(Fast::definition()), TableTLG(Tillreg::definition()),
      TableHIS(Historik::definition()), TableHIS2(Historik::definition()), TableASSETS(Assets::definition()),
      TableBPOSTER(Assets::definition()), TableBONITET(Bonitet::definition()), TableCUT(Kvcut::definition()),
      TableTREE(Treeslag::definition()), TableDESCRIPT(Beskriv::definition()), TableCOUNTY(County::definition()),
      TableLANDUSE(Landuse::definition()), TableSORTI(Sortim::definition()), TableRESURS(Resurs::definition()),
      TableBIOTOP(Biotop::definition()), descriptionCode_(QStringLiteral("KVISKOD")),
      measureCode_(QStringLiteral("ATGKOD")), budgetItems_(std::make_unique<BudgetItems>(TableBPOSTER)),
      codes_(std::make_unique<Codes>()) {
    defineFields();
    TableAVD.onNewRecord = [this] { newStand(); };
    TableAVD.onBeforePost = [this] { beforePostOfStand(); };
    TableFAST.onAfterPost = [this] {
        SattKodsystem();
        SetFastBuf(nullptr, TableFAST.record().data());
    };
}

TDataModule1::~TDataModule1() = default;

Table& TDataModule1::codeTable(CodeRegister number) {
    const std::array<Table*, size_t(CodeRegister::Count)> tables{&TableBONITET,  &TableCUT,    &TableTREE,
                                                                 &TableDESCRIPT, &TableCOUNTY, &TableLANDUSE,
                                                                 &TableSORTI,    &TableRESURS, &TableBIOTOP};
    return *tables.at(size_t(number));
}

// ---- fields --------------------------------------------------------------------------------------------------------

void TDataModule1::defineFields() {
    using C = Codes;
    Codes& codes = *codes_;
    Table& stand = TableAVD;
    codes.show(stand, family("CUT", 4), C::Measures);
    codes.show(stand, family("TYPAVV", 4), C::MeasureClasses);
    codes.show(stand, family("BKOD", 5), C::Descriptions);
    codes.show(stand, family("AVDRKOD", 3), C::LandUseDescriptions);
    codes.show(stand, family("TSLKOD", 6) << QStringLiteral("MAINTREE"), C::Species);
    codes.show(stand, family("KVALITET", 6), C::Quality);
    const std::pair<const char*, C::List> single[] = {{"MAINTREETYP", C::SpeciesGroups},
                                                      {"AGOSLAG", C::LandUses},
                                                      {"LANDUSEGRUPP", C::LandUseGroups},
                                                      {"MALKLASS", C::Aim},
                                                      {"VEGTYP", C::Vegetation},
                                                      {"JORDART", C::Soil},
                                                      {"YTF", C::Surface},
                                                      {"AVDGRUND", C::Ground},
                                                      {"MARKSLAG", C::GroundKind},
                                                      {"FUKTKLASS", C::Moisture},
                                                      {"LUTN", C::Slope},
                                                      {"barighet", C::Bearing},
                                                      {"NATURTYP", C::NatureType},
                                                      {"ASIO", C::Fire},
                                                      {"Naturvarden", C::NatureValue},
                                                      {"svs_biotop", C::Biotopes},
                                                      {"AVDSKIKT", C::Layer}};
    for (const auto& [name, list] : single)
        codes.show(stand, {QString::fromLatin1(name)}, list);
    codes.offer(stand, "HKL", C::CuttingClass);
    for (Field* field : {&stand.field(u"TYP1"), &stand.field(u"TYP2"), &stand.field(u"TYP3"), &stand.field(u"TYP4")}) {
        codes.fields.insert(field, C::Alternatives);
        field->onGetText = [](const Field& f, QByteArrayView record, bool) {
            const QString letter = f.definition().text(record);
            const qsizetype place = letter.isEmpty() ? 0 : alternativeLetters.indexOf(letter);
            return place < 0 ? letter : CodeLists::list(QStringLiteral("CSV_ATGARDSALTERNATIV")).value(place);
        };
        field->onSetText = [this](Field& f, const QString& text) {
            const QVariant letter = codeOfText(codes_->lists[C::Alternatives].choices(), text);
            f.setText(letter.toString());
        };
    }
    for (Table* history : {&TableHIS, &TableHIS2}) {
        codes.show(*history, {QStringLiteral("HISKOD")}, C::Measures);
        codes.show(*history, {QStringLiteral("ENHET")}, C::Unit);
    }
    const std::pair<const char*, C::List> property[] = {{"AVTTYP", C::StandNumbers},
                                                        {"TILLVAXTTYP", C::Growth},
                                                        {"KODSYSTEM", C::CodeSystem},
                                                        {"DIAMTYP", C::DiameterKind},
                                                        {"HOJDTYP", C::HeightKind}};
    for (const auto& [name, list] : property)
        codes.show(TableFAST, {QString::fromLatin1(name)}, list);
    codes.offer(TableFAST, "LEGSIZEAGO", C::LegendSize);
    codes.offer(TableFAST, "LEGSIZEATG", C::LegendSize);
    codes.offer(TableFAST, "LANKOD", C::Counties);
    for (int i = 1; i <= 3; ++i)
        for (int j = 1; j <= 5; ++j)
            codes.offer(stand, ("SORTIMENT" + QByteArray::number(i) + QByteArray::number(j)).constData(),
                        C::Assortments);
    for (int i = 1; i <= 5; ++i)
        codes.offer(stand, ("RESURS" + QByteArray::number(i)).constData(), C::Resources);

    stand.addCalculatedField(QStringLiteral("ArealSmaAvdrag"), FieldType::Float, QStringLiteral("Små avdrag"), 2,
                             [](QByteArrayView record) { return StandAreas::smallDeductions(rowOf<Avd>(record)); });
    stand.addCalculatedField(QStringLiteral("ArealProduktiv"), FieldType::Float, QStringLiteral("Produktiv areal"), 1,
                             [](QByteArrayView record) { return StandAreas::productive(rowOf<Avd>(record)); });
    stand.addCalculatedField(QStringLiteral("MarkvardeTotalt"), FieldType::Float, QStringLiteral("Markvärde totalt"), 0,
                             [](QByteArrayView record) {
                                 const Avd& row = rowOf<Avd>(record);
                                 return row.VARDEMARK * StandAreas::productive(row);
                             });
    stand.addCalculatedField(QStringLiteral("NuvardePerHa"), FieldType::Float, QStringLiteral("Nuvärde per ha"), 0,
                             [](QByteArrayView record) -> QVariant {
                                 const Avd& row = rowOf<Avd>(record);
                                 const double area = StandAreas::productive(row);
                                 return area > 0 ? QVariant(row.VARDENU / area) : QVariant();
                             });
}

const Choices* TDataModule1::choicesOf(const Field& field) const {
    const auto found = codes_->fields.constFind(const_cast<Field*>(&field));
    return found == codes_->fields.constEnd() ? nullptr : &codes_->lists[*found].choices();
}

void TDataModule1::SattKodsystem() {
    struct Names {
        const char *description, *measure;
    };
    constexpr Names names[] = {{"KVISKOD", "ATGKOD"},
                               {"OSIKOD", "ATGOSI"},
                               {"EGENKOD", "ATGEGEN"},
                               {"STANDARD", "ATGSTAND"},
                               {"SVSKOD", "SVSKOD"}};
    const int system = TableFAST.isOpen() && !TableFAST.isEmpty() ? int(TableFAST.row<Fast>().KODSYSTEM) : 0;
    const Names& chosen = names[system >= 0 && system < 5 ? system : 0];
    descriptionCode_ = QString::fromLatin1(chosen.description);
    measureCode_ = QString::fromLatin1(chosen.measure);

    using C = Codes;
    auto& lists = codes_->lists;
    lists[C::Measures].set(AtgardLista(*this));
    lists[C::Descriptions].set(BeskrivningLista(*this));
    lists[C::LandUseDescriptions].set(BeskrivningAgoslagLista(*this));
    lists[C::Species].set(TradslagLista(*this));
    lists[C::LandUses].set(LanduseLista(*this));
    lists[C::Assortments].set(SortimentLista(*this));
    lists[C::Resources].set(ResursLista(*this));
    lists[C::Counties].set(LanLista(*this));
    lists[C::Biotopes].set(BiotopLista(*this));
    lists[C::SpeciesGroups].set(choicesByPosition(CodeLists::speciesGroups()));
    lists[C::MeasureClasses].set(choicesByPosition(CodeLists::CuttingClasses()));
    lists[C::CuttingClass].set(textsAsCodes(CodeLists::list(QStringLiteral("CSV_HUGGNINGSKLASSER"))));
    const QStringList alternatives = CodeLists::list(QStringLiteral("CSV_ATGARDSALTERNATIV"));
    Choices letters;
    for (qsizetype i = 0; i < std::min(alternatives.size(), alternativeLetters.size()); ++i)
        letters.push_back({alternatives[i], i ? QString(alternativeLetters[i]) : QString(), {}});
    lists[C::Alternatives].set(letters);
    const std::pair<C::List, const char*> byPosition[] = {{C::LandUseGroups, "CSV_AGOSLAG_GRUPPKOD"},
                                                          {C::Aim, "CSV_MALKLASSER"},
                                                          {C::Layer, "CSV_SKIKT"},
                                                          {C::Quality, "CSV_TSL_KVALITETER"},
                                                          {C::Vegetation, "CSV_VEGETATIONSTYPER"},
                                                          {C::Soil, "CSV_JORDARTER"},
                                                          {C::Surface, "CSV_YTSTRUKTURER"},
                                                          {C::Ground, "CSV_GRUNDFORHALLANDEN"},
                                                          {C::GroundKind, "CSV_MARKSLAG"},
                                                          {C::Moisture, "CSV_FUKTIGHETSKLASSER"},
                                                          {C::Slope, "CSV_LUTNINGSKLASSER"},
                                                          {C::Bearing, "CSV_BARIGHETSTYPER"},
                                                          {C::NatureType, "CSV_NATURTYPER"},
                                                          {C::Fire, "CSV_BRANDKLASSER"},
                                                          {C::NatureValue, "CSV_NATURVARDEN"},
                                                          {C::Unit, "CSV_ATGARDS_ENHETER"},
                                                          {C::StandNumbers, "CSV_BESTANDSNUMMERTYPER"},
                                                          {C::Growth, "CSV_TILLVAXTSTYPER"},
                                                          {C::CodeSystem, "CSV_SYSTEMKODSTYPER"},
                                                          {C::DiameterKind, "CSV_DIAMETERTYPER"},
                                                          {C::HeightKind, "CSV_HOJDTYPER"},
                                                          {C::LegendSize, "CSV_LEGENDSTORLEKAR"}};
    for (const auto& [list, name] : byPosition)
        lists[list].set(choicesByPosition(CodeLists::list(QString::fromLatin1(name))));

    for (auto it = codes_->fields.cbegin(); it != codes_->fields.cend(); ++it)
        widenFor(*it.key(), lists[*it]);

    // Classes of the property: Omg., within 5 and 10 years, later; or years from the plan year, the eleventh for later.
    const bool years = TableFAST.isOpen() && !TableFAST.isEmpty() && TableFAST.row<Fast>().PRIORITET;
    for (const QString& name : family("PRI", 4))
        TableAVD.field(name).setRange(0, years ? 11 : 4);
    Q_EMIT choicesChanged();
}

// ---- stands --------------------------------------------------------------------------------------------------------

void TDataModule1::newStand() {
    Avd& stand = TableAVD.editRow<Avd>();
    defaultKey_.with(StandKey::AVDDEL, u"0").with(StandKey::AVDSKIKT, u"0").store(TableAVD.editRecord().data());
    stand.AREAL = 1;
    stand.VERSION = 1;
    stand.UPPDATUM.set(QDate::currentDate());
}

void TDataModule1::beforePostOfStand() {
    const bool stamp = std::exchange(stampNextPost, true);
    // A record that came back to what is stored is not written, and so keeps its date.
    if (TableAVD.state() == Table::State::Edit && TableAVD.record() == TableAVD.cursor().record())
        return;
    RecalculateAvd(*this);
    if (stamp)
        TableAVD.field(u"SENASTDATUM").setDate(QDate::currentDate());
}

void TDataModule1::rememberDefaults() {
    defaultKey_ = StandKey();
    if (!TableAVD.isEmpty()) {
        defaultKey_ = StandKey::of(TableAVD.row<Avd>());
    } else if (!TableFAST.isEmpty()) {
        const Fast& property = TableFAST.row<Fast>();
        defaultKey_.set(StandKey::REGION, property.REGION.text()).set(StandKey::FASTID, property.FASTID.text());
        defaultKey_.set(StandKey::UPPDRAG, property.UPPDRAG.text());
    }
    for (auto [part, otherwise] : {std::pair(StandKey::IDTYP, u"1"),
                                   {StandKey::REGION, u"0"},
                                   {StandKey::FASTID, u"1"},
                                   {StandKey::UPPDRAG, u"0"},
                                   {StandKey::TRAKT, u"0"},
                                   {StandKey::KOD, u"0"}})
        if (defaultKey_.part(part).isEmpty())
            defaultKey_.set(part, otherwise);
    defaultKey_.set(StandKey::SKIFTE, {}).set(StandKey::AVDNR, {});
}

void TDataModule1::tellSupportLibrary() {
    SupportLibrary::setPaths(project_.programFolder, project_.projectFolder, project_.property,
                             AvdFilnamn(project_.year));
    if (!TableFAST.record().isEmpty())
        SetFastBuf(nullptr, TableFAST.record().data());
}

// ---- opening -------------------------------------------------------------------------------------------------------

void TDataModule1::OppnaKodregister() {
    // The support library has told of a code register that is missing; its codes are shown as numbers.
    for (int number = 0; number < int(CodeRegister::Count); ++number) {
        Table& table = codeTable(CodeRegister(number));
        try {
            if (!table.isOpen())
                table.open(SupportLibrary::registerPath(number));
        } catch (const RegisterError& error) {
            Log(QStringLiteral("OppnaKodregister: %1").arg(error.text()));
        }
    }
    SattKodsystem();
}

bool TDataModule1::OppnaAllaReg(const QString& projectFolder, const QString& property, const QString& year) {
    StangAllaReg();
    project_ = activeProject();
    project_.projectFolder = projectFolder, project_.property = property, project_.year = year;
    BtrvStart(0);
    tellSupportLibrary();

    OppnaKodregister();
    const std::pair<Table*, QString> registers[] = {{&TableFAST, FastFilnamn()},
                                                    {&TableASSETS, QStringLiteral("ASSETS.btr")},
                                                    {&TableAVD, AvdFilnamn(year)},
                                                    {&TableTLG, QStringLiteral("FRITEXT.btr")},
                                                    {&TableHIS, QStringLiteral("HISTORIK.btr")},
                                                    {&TableHIS2, QStringLiteral("HISTORIK.btr")}};
    try {
        for (const auto& [table, name] : registers)
            table->open(FastighetsFil(name, project_));
        budgetItems_->open(FastighetsFil(QStringLiteral("BPOSTER2.DBF"), project_));
        if (TableFAST.isEmpty())
            throw RegisterError(
                RegisterStatus::End,
                QStringLiteral("Fastighetsregistret är tomt: %1 (FAST)").arg(FastighetsFil(FastFilnamn(), project_)));
        if (!TableFAST.locate(QStringLiteral("YEAR"), year.toInt())) {
            ShowWarning(QStringLiteral("Kan inte hitta fastighetsuppgifter för år ") + year);
            TableFAST.last();
        }
        rememberDefaults();
        SattKodsystem();
        SetFastBuf(nullptr, TableFAST.record().data());
        if (TableAVD.isEmpty() && !InfogaAvd({QStringLiteral("0"), QStringLiteral("1")}, *this)) {
            StangAllaReg(); // InfogaAvd has said why
            return false;
        }
    } catch (const RegisterError& error) {
        StangAllaReg();
        ShowError(error.text());
        return false;
    }
    Q_EMIT opened();
    return true;
}

void TDataModule1::StangAllaReg() {
    Log(QStringLiteral("StängAllaReg.0"));
    const bool wasOpen = isOpen();
    const auto close = [](Table& table) {
        try {
            table.close();
        } catch (const std::exception& error) {
            Log(QStringLiteral("StängAllaReg: %1").arg(QString::fromUtf8(error.what())));
            table.cancel();
            table.close();
        }
    };
    for (Table* table : {&TableHIS2, &TableHIS, &TableTLG, &TableAVD, &TableASSETS, &TableBPOSTER, &TableFAST})
        close(*table);
    budgetItems_->close();
    for (int number = 0; number < int(CodeRegister::Count); ++number)
        close(codeTable(CodeRegister(number)));
    TableAVD.setFiltered(false);
    TableAVD.setFilter({});
    AntalFiltrerade = 0;
    stampNextPost = true;
    if (wasOpen)
        Q_EMIT closed();
    Log(QStringLiteral("StängAllaReg.X"));
}
