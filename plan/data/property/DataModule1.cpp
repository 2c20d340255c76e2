#include "plan/data/property/DataModule1.h"
#include "common/CodeLists.h"
#include "common/Dictionary.h"
#include "common/StandAreas.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "kvstod2/calc/StandCalculation.h"
#include "plan/data/property/BudgetItems.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/NumberHistory.h"
#include "plan/data/property/OtherYears.h"
#include "plan/data/property/Stands.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <QCoreApplication>
#include <QPointer>
#include <QThreadPool>
#include <cmath>

TDataModule1::TDataModule1(QObject* parent)
    : QObject(parent), TableAVD(Avd::definition()), TableFAST(Fast::definition()), TableTLG(Tillreg::definition()),
      TableHIS(Historik::definition()), TableHIS2(Historik::definition()), TableASSETS(Assets::definition()),
      TableBPOSTER(Assets::definition()), TableBONITET(Bonitet::definition()), TableCUT(Kvcut::definition()),
      TableTREE(Treeslag::definition()), TableDESCRIPT(Beskriv::definition()), TableCOUNTY(County::definition()),
      TableLANDUSE(Landuse::definition()), TableSORTI(Sortim::definition()), TableRESURS(Resurs::definition()),
      TableBIOTOP(Biotop::definition()), descriptionCode_(QStringLiteral("KVISKOD")),
      measureCode_(QStringLiteral("ATGKOD")), budgetItems_(std::make_unique<BudgetItems>(TableBPOSTER)) {
    defineFields();
    TableAVD.onNewRecord = [this] { TableAVD.editRecord() = newStand(); };
    TableAVD.onBeforePost = [this] { beforePostOfStand(); };
    for (Table* table : {&TableAVD, &TableFAST, &TableTLG, &TableHIS})
        table->onConflict = [](bool gone) {
            if (!gone)
                return messages().ask(QStringLiteral(
                           "Någon annan har ändrat samma uppgifter medan du skrev.\n\nVill du "
                           "läsa om dem? Det som du själv har ändrat här går då förlorat.")) == Answer::Yes;
            ShowWarning(QStringLiteral("Någon annan har tagit bort det som du skrev i, och det kan inte sparas."));
            return true;
        };
    TableAVD.onJoining = [](QByteArray& record) {
        StandCalculation::clearCalculatedPrices(*reinterpret_cast<Avd*>(record.data()));
    };
    TableAVD.onJoined = [this](QByteArray& record, const QByteArray& theirs) {
        Avd& stand = *reinterpret_cast<Avd*>(record.data());
        UppdateraArealAvdrag(stand);
        NormaliseraAvdKoder(stand, *this);
        basis().calculate(stand);
        stand.VARDENU = rowOf<Avd>(theirs).VARDENU;
        dropOldValue(stand, rowOf<Avd>(theirs));
    };
    TableFAST.onAfterPost = [this] { SattKodsystem(); };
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
    Table& stand = TableAVD;
    coded_.show(stand, fieldFamily("CUT", 4), PickLists::measures);
    coded_.show(stand, fieldFamily("TYPAVV", 4), PickLists::measureClasses);
    coded_.show(stand, fieldFamily("TYP", 4), PickLists::alternatives);
    coded_.show(stand, fieldFamily("BKOD", 5), PickLists::descriptions);
    coded_.show(stand, fieldFamily("AVDRKOD", 3), PickLists::landUseDescriptions);
    coded_.show(stand, fieldFamily("TSLKOD", 6) << "MAINTREE", PickLists::species);
    coded_.show(stand, fieldFamily("KVALITET", 6), "CSV_TSL_KVALITETER");
    coded_.show(stand, {"MAINTREETYP"}, PickLists::speciesGroups);
    coded_.show(stand, {"AGOSLAG"}, PickLists::landUses);
    coded_.show(stand, {"svs_biotop"}, PickLists::biotopes);
    const std::pair<const char*, const char*> byPlace[] = {{"LANDUSEGRUPP", "CSV_AGOSLAG_GRUPPKOD"},
                                                           {"MALKLASS", "CSV_MALKLASSER"},
                                                           {"AVDSKIKT", "CSV_SKIKT"},
                                                           {"VEGTYP", "CSV_VEGETATIONSTYPER"},
                                                           {"JORDART", "CSV_JORDARTER"},
                                                           {"YTF", "CSV_YTSTRUKTURER"},
                                                           {"AVDGRUND", "CSV_GRUNDFORHALLANDEN"},
                                                           {"MARKSLAG", "CSV_MARKSLAG"},
                                                           {"FUKTKLASS", "CSV_FUKTIGHETSKLASSER"},
                                                           {"LUTN", "CSV_LUTNINGSKLASSER"},
                                                           {"barighet", "CSV_BARIGHETSTYPER"},
                                                           {"NATURTYP", "CSV_NATURTYPER"},
                                                           {"ASIO", "CSV_BRANDKLASSER"},
                                                           {"Naturvarden", "CSV_NATURVARDEN"}};
    for (const auto& [field, list] : byPlace)
        coded_.show(stand, {field}, list);
    coded_.offer(stand, {"HKL"}, PickLists::cuttingClasses); // old number codes are typed too: NormaliseraAvdKoder
    for (int measure = 1; measure <= 3; ++measure)
        coded_.offer(stand, fieldFamily(QStringLiteral("SORTIMENT%1").arg(measure), 5), PickLists::assortments);
    coded_.offer(stand, fieldFamily("RESURS", 5), PickLists::resources);
    for (Table* history : {&TableHIS, &TableHIS2}) {
        coded_.show(*history, {"HISKOD"}, PickLists::measures);
        coded_.show(*history, {"ENHET"}, "CSV_ATGARDS_ENHETER");
    }
    coded_.show(TableFAST, {"AVTTYP"}, "CSV_BESTANDSNUMMERTYPER");
    coded_.show(TableFAST, {"TILLVAXTTYP"}, "CSV_TILLVAXTSTYPER");
    coded_.show(TableFAST, {"KODSYSTEM"}, "CSV_SYSTEMKODSTYPER");
    coded_.show(TableFAST, {"DIAMTYP"}, "CSV_DIAMETERTYPER");
    coded_.show(TableFAST, {"HOJDTYP"}, "CSV_HOJDTYPER");
    coded_.offer(TableFAST, {"LEGSIZEAGO", "LEGSIZEATG"}, "CSV_LEGENDSTORLEKAR");
    coded_.offer(TableFAST, {"LANKOD"}, PickLists::counties);
    // A cutting class or site index may be typed as its old number.
    stand.field(u"HKL").storedForm = [](const QString& typed) {
        const QString code = typedCuttingClass(typed);
        return code.isEmpty() ? typed.trimmed() : code;
    };
    stand.field(u"H100").storedForm = typedSiteIndex;
    stand.field(u"H100").accepts = [this](const Field&, QByteArrayView record) {
        const Avd& row = rowOf<Avd>(record);
        return row.H100.isEmpty() || !knownSiteIndex(row.H100.text(), *this).isEmpty();
    };
    // A projection leaves -1 for what has become overdue; forms say so beside the box.
    for (const QString& name : fieldFamily("PRI", 4)) {
        stand.field(name).onGetText = [](const Field& field, QByteArrayView record, bool) {
            return QString::number(std::max<qint64>(field.definition().integer(record), 0));
        };
        stand.field(name).setDisplayFormat(QStringLiteral("0")); // it is a number all the same
    }
    // What no forest has.
    const QStringList percents = fieldFamily("TSL", 6) + fieldFamily("UTGP", 4) + fieldFamily("ATGAREAL", 4);
    for (const QString& percent : percents)
        stand.field(percent).setRange(0, 100);
    const std::pair<const char16_t*, double> greatest[] = {{u"PROCKOMB", 100},   {u"AREAL", 99999}, {u"ALDER", 999},
                                                           {u"VOLHA", 9999},     {u"GYTA", 999},    {u"STAM", 32767},
                                                           {u"VOLTOT", 99999999}};
    for (const auto& [field, most] : greatest)
        stand.field(field).setRange(0, most);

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
                                 return area > 0 && row.VARDENU != 0 ? QVariant(row.VARDENU / area) : QVariant();
                             });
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

    coded_.readCodeLists();
    coded_.set(PickLists::measures, AtgardLista(*this));
    coded_.set(PickLists::descriptions, BeskrivningLista(*this));
    coded_.set(PickLists::landUseDescriptions, BeskrivningAgoslagLista(*this));
    coded_.set(PickLists::species, TradslagLista(*this));
    coded_.set(PickLists::landUses, LanduseLista(*this));
    coded_.set(PickLists::assortments, SortimentLista(*this));
    coded_.set(PickLists::resources, ResursLista(*this));
    coded_.set(PickLists::counties, LanLista(*this));
    coded_.set(PickLists::biotopes, BiotopLista(*this));
    coded_.set(PickLists::speciesGroups, choicesByPosition(CodeLists::speciesGroups()));
    coded_.set(PickLists::measureClasses, choicesByPosition(CodeLists::CuttingClasses()));
    Choices classes, letters;
    for (const QString& text : CodeLists::list("CSV_HUGGNINGSKLASSER"))
        classes.push_back({text, text, {}});
    coded_.set(PickLists::cuttingClasses, classes);
    for (const QString& text : CodeLists::list("CSV_ATGARDSALTERNATIV")) // stored as letters, in the list's order
        letters.push_back({text, QStringLiteral(" GHLFYPUA").mid(qsizetype(letters.size()), 1).trimmed(), {}});
    coded_.set(PickLists::alternatives, letters);

    // Classes of the property: Omg., within 5 and 10 years, later; or years from the plan year, the eleventh for later.
    const bool years = TableFAST.isOpen() && !TableFAST.isEmpty() && TableFAST.row<Fast>().PRIORITET;
    for (const QString& name : fieldFamily("PRI", 4))
        TableAVD.field(name).setRange(0, years ? 11 : 4);
    Q_EMIT choicesChanged();
}

// ---- stands --------------------------------------------------------------------------------------------------------

StandKey TDataModule1::currentKey() const {
    if (!isOpen() || TableAVD.isEmpty())
        return defaultKey();
    RegisterWalk now(TableAVD);
    return StandKey::ofRecord(TableAVD.position() && now.goTo(TableAVD.position()) ? now.record() : TableAVD.record());
}

QByteArray TDataModule1::newStand() const {
    QByteArray record = Avd::definition().emptyRecord();
    defaultKey_.with(StandKey::AVDDEL, u"0").with(StandKey::AVDSKIKT, u"0").store(record.data());
    Avd& stand = *reinterpret_cast<Avd*>(record.data());
    stand.AREAL = 1;
    stand.VERSION = 1;
    stand.UPPDATUM.set(QDate::currentDate());
    return record;
}

void TDataModule1::beforePostOfStand() {
    const StandKey key = StandKey::ofRecord(TableAVD.record());
    if (key.part(StandKey::SKIFTE).isEmpty() || key.part(StandKey::AVDNR).isEmpty())
        throw RegisterError(RegisterStatus::InvalidKey, QStringLiteral("Skifte och beståndsnummer måste vara satta."));
    const bool stamp = std::exchange(stampNextPost, true);
    // A record that came back to what is stored is not written, and so keeps its date.
    if (TableAVD.state() == Table::State::Edit && TableAVD.record() == TableAVD.cursor().record())
        return;
    RecalculateAvd(*this);
    if (Avd stand = TableAVD.row<Avd>(); TableAVD.state() == Table::State::Edit && stand.VARDENU != 0) {
        dropOldValue(stand, rowOf<Avd>(TableAVD.cursor().record()));
        TableAVD.field(u"VARDENU").setFloat(stand.VARDENU); // windows show it, too
    }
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

void TDataModule1::publish() const {
    if (const RegisterStatus status = publishRegisters(FastighetsFil({}, project_), AvdFilnamn(project_.year));
        status != RegisterStatus::Ok)
        Log(QStringLiteral("Registrens platser sparas inte: %1").arg(registerStatusText(status)));
}

// ---- opening -------------------------------------------------------------------------------------------------------

// Said once a file, not at every change of window.
static void tellMissing(CodeRegister number, const QString& path, const QString& why) {
    static QSet<QString> said;
    if (std::exchange(said, said | QSet{path}).contains(path))
        return;
    ShowWarning(QStringLiteral("Kodregistret %1 kan inte läsas (%2). Koder visas som nummer.%3")
                    .arg(QString::fromLatin1(CodeRegisters::alias(int(number))), path,
                         Paths::fileExists(path) ? u'\n' + why : QString()));
}

void TDataModule1::OppnaKodregister(const TActProjPara& project) {
    for (int number = 0; number < CodeRegisters::count; ++number) {
        Table& table = codeTable(CodeRegister(number));
        if (table.isOpen())
            continue;
        const QString path = CodeRegisters::fileFor(CodeRegister(number), project.projectFolder, project.property);
        try {
            table.open(path);
            for (RegisterWalk all(table); all.next();) { // half a list of codes is worse than none
            }
        } catch (const RegisterError& error) {
            table.close();
            tellMissing(CodeRegister(number), path, error.text());
        }
    }
    SattKodsystem();
}

// A damaged page shows only when somebody comes to it. So all are read, while the user works already.
static void inspectSoon(TDataModule1& plan, const QStringList& registers) {
    QThreadPool::globalInstance()->start([registers, plan = QPointer(&plan)] {
        QStringList damaged;
        for (const QString& path : registers)
            if (Register::inspect(path) == RegisterStatus::IoError)
                damaged << path;
        if (!damaged.isEmpty())
            QMetaObject::invokeMethod(qApp, [registers, damaged, plan] {
                if (plan && plan->isOpen() && plan->TableAVD.path() == registers.first())
                    ShowWarning(
                        QStringLiteral("Det här registret är skadat, och en del av det kan inte läsas:\n%1\n\nHämta "
                                       "det ur en säkerhetskopia innan du arbetar vidare.")
                            .arg(damaged.join(u'\n')));
            });
    });
}

bool TDataModule1::OppnaAllaReg(const QString& projectFolder, const QString& property, const QString& year) {
    StangAllaReg();
    project_ = activeProject();
    project_.projectFolder = projectFolder, project_.property = property, project_.year = year;
    publish();
    OppnaKodregister(project_);
    const std::pair<Table*, QString> registers[] = {{&TableFAST, FastFilnamn()},
                                                    {&TableASSETS, QStringLiteral("ASSETS.btr")},
                                                    {&TableAVD, AvdFilnamn(year)},
                                                    {&TableTLG, QStringLiteral("FRITEXT.btr")},
                                                    {&TableHIS, QStringLiteral("HISTORIK.btr")},
                                                    {&TableHIS2, QStringLiteral("HISTORIK.btr")}};
    try {
        FileSwap::recover(FastighetsFil({}, project_));
        MapKeys::finish(project_);
        OtherYears::catchUpOrSay(project_);
        numbers_ = NumberHistory::changes(project_);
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
        if (TableAVD.isEmpty() && !InfogaAvd({QStringLiteral("0"), QStringLiteral("1")}, *this)) {
            StangAllaReg(); // InfogaAvd has said why
            return false;
        }
    } catch (const std::exception& error) { // of a register or of the folder's files
        StangAllaReg();
        ShowError(QString::fromUtf8(error.what()));
        return false;
    }
    inspectSoon(*this, {TableAVD.path(), TableFAST.path(), TableTLG.path(), TableHIS.path(), TableASSETS.path()});
    Q_EMIT opened();
    return true;
}

void TDataModule1::followNumbers() {
    if (!isOpen())
        return;
    try {
        const int before = std::exchange(numbers_, NumberHistory::changes(project_));
        if (numbers_ == before)
            return;
        if (const QHash<StandKey, StandKey> newKeys = NumberHistory::since(before, project_); !newKeys.isEmpty())
            Q_EMIT keysChanged(newKeys, true);
    } catch (const RegisterError& error) {
        Log(error.text()); // whoever goes on to write is told
    }
}

bool TDataModule1::catchUp() {
    followNumbers();
    budgetItems_->catchUp();
    const std::array tables{&TableFAST, &TableAVD, &TableTLG, &TableHIS, &TableHIS2};
    if (std::any_of(tables.begin(), tables.end(),
                    [](const Table* table) { return table->isEditing() || table->controlsDisabled(); }))
        return false;
    bool any = false;
    for (Table* table : tables)
        any = table->catchUp() || any;
    return any;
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
    stampNextPost = true;
    if (wasOpen)
        Q_EMIT closed();
    Log(QStringLiteral("StängAllaReg.X"));
}
