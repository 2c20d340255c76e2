#include "plan/valuation/windows/MVConfig.h"

#include "common/records/Fast.h"
#include "common/records/ValuationRecords.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "plan/data/DebugMode.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/Stands.h"
#include "plan/valuation/data/MVData.h"
#include "plan/valuation/data/Protocol.h"
#include "plan/valuation/engine/MVLuse.h"
#include "plan/valuation/engine/RunValuation.h"
#include "plan/valuation/windows/MVEdit.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/FormState.h"
#include "ui_MVConfig.h"

#include <QHeaderView>
#include <QMenuBar>
#include <QMouseEvent>
#include <cmath>
#include <limits>

namespace {

const QString allFiles = QStringLiteral("Alla filer (*.*)");
const QString protocolFilter = QStringLiteral("Protokoll -- Mirvast (*.mv);;") + allFiles;
const QString exchangeFilter = QStringLiteral("Utbytesmall (*.um);;") + allFiles;

int chosen(const QWidget* group) {
    int index = 0;
    for (const QRadioButton* button : group->findChildren<QRadioButton*>()) {
        if (button->isChecked())
            return index;
        ++index;
    }
    return 0;
}
void choose(const QWidget* group, int index) {
    const QList<QRadioButton*> buttons = group->findChildren<QRadioButton*>();
    if (index >= 0 && index < buttons.size())
        buttons[index]->setChecked(true);
}

int numberIn(const QComboBox* combo, int otherwise) {
    return Numbers::parseIntOr(combo->currentText(), otherwise);
}
void showNumber(QComboBox* combo, int number) {
    combo->setCurrentIndex(combo->findText(QString::number(number)));
}

// A name that one clicks to choose another file.
class Clicked : public QObject {
public:
    Clicked(QWidget* label, std::function<void()> run) : QObject(label), run_(std::move(run)) {
        label->installEventFilter(this);
    }

private:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::MouseButtonRelease)
            return false;
        run_();
        return true;
    }
    std::function<void()> run_;
};

QStringList linesOf(const QPlainTextEdit* memo) {
    const QString text = memo->toPlainText();
    return text.isEmpty() ? QStringList() : text.split(u'\n');
}

// The sections of the result, as its rows name them; the whole forest comes first.
struct Section {
    const char* name;
    int type, group; // of its rows; -1: all
    QStringList columns;
    const char* second = "";                                         // what LABEL2 holds
    const char* none = "";                                           // said where it has no rows
    const char *volume = "Volym(m3sk)", *withdrawal = "Uttag(m3sk)"; // what VOLYM and UTTAG hold
};
const std::vector<Section>& sections() {
    static const QStringList money{"Netto", "INKOMST", "KOSTAVV", "KOSTSKOG", "KOSTALLM"},
        forest{"AREAL", "VOLYM", "UTTAG"}, named{"Benamning"}, yearly{"Ar", "Benamning"};
    static const std::vector<Section> all{
        {"Sammandrag, nuvärden", 0, 1, QStringList{"Avser"} + named + money + forest},
        {"Skogens trädslag, nuvärden", 0, 2, named + money + forest},
        {"Bestånd, nuvärden", 0, 3, named + QStringList{"LABEL2"} + money + forest, "Trädslag"},
        {"Trädslag per period", 1, 0, yearly + money + QStringList{"VOLYM", "INCREMENT", "UTTAG"}},
        {"Sortiment per period", 1, 1, yearly + QStringList{"LABEL2", "Netto", "INKOMST", "KOSTAVV", "VOLYM"},
         "VMF-kod och enhet", "Värderingen räknar inte med sortiment", "Volym(handelsmått)"},
        {"Åtgärder per period", 1, 3, yearly + money + QStringList{"AREAL", "UTTAG"}},
        {"Resurser per period", 1, 2, yearly + QStringList{"KOSTAVV", "VOLYM", "UTTAG"}, "",
         "Värderingen räknar inte med resurser", "Volym(resursens mått)", "Dagsverken"},
        {"Allt", -1, -1, QStringList{"Avser"} + yearly + QStringList{"LABEL2"} + money + forest, "Text(2)", "", "Volym",
         "Uttag"}};
    return all;
}

} // namespace

TfrmMVConfig::TfrmMVConfig(TDataModule1& plan) : plan_(plan), ui_(std::make_unique<Ui::MVConfig>()), data_(plan) {
    ui_->setupUi(this);
    setObjectName(QStringLiteral("TfrmMVConfig"));
    auto* bar = new QMenuBar;
    makeMenus(*bar);
    layout()->setMenuBar(bar);
    ui_->groupLogg->setVisible(debugMode());
    ui_->pageCalculate->setTabVisible(ui_->pageCalculate->indexOf(ui_->sheetStatus), debugMode());
    fillChoices();
    connectControls();

    binder_ = new FormBinder(this);
    data_.OppnaResultat();
    binder_->setTable(QStringLiteral("MVPARAMS"), &data_.tblParams);
    ui_->gridResultat->setTable(&data_.tblResultat);
    ui_->navResultat->setTable(&data_.tblResultat);
    ui_->navResultat->setVisibleButtons(
        {TableNavigator::First, TableNavigator::Prior, TableNavigator::Next, TableNavigator::Last});
    showResults();

    DefaultInstallningar();
    LasInstallningar();
    updateNames();
    if (plan.TableAVD.isFiltered()) {
        ui_->lblOmfattning->setText(QStringLiteral("Ett urval är aktivt: bara %1 av %2 bestånd värderas.")
                                        .arg(AntalBestand(plan))
                                        .arg(plan.AvdAntal()));
        ui_->lblOmfattning->setStyleSheet(QStringLiteral("color: #a03010"));
    }
    ui_->pageCalculate->setCurrentWidget(ui_->sheetResultParam);
    ui_->edInterest->setFocus();
    new TMinEnter(this);
    resize(880, 600);
    RestoreFormPos(this);
}

TfrmMVConfig::~TfrmMVConfig() {
    ui_->gridResultat->setTable(nullptr);
    ui_->navResultat->setTable(nullptr);
}

void TfrmMVConfig::makeMenus(QMenuBar& bar) {
    const auto menu = [&bar](const char* name, const QString& text) {
        QMenu* made = bar.addMenu(text);
        made->setObjectName(QString::fromLatin1(name));
        return made;
    };
    const auto add = [this](QMenu* menu, const char* name, const QString& text, std::function<void()> run) {
        QAction* action = menu->addAction(text, this, std::move(run));
        action->setObjectName(QString::fromLatin1(name));
        return action;
    };
    QMenu* file = menu("mnuSystem", QStringLiteral("&Arkiv"));
    add(file, "mnuNyaInstallningar", QStringLiteral("&Ny"), [this] { nyaInstallningar(); });
    add(file, "mnuValjInstallningar", QStringLiteral("&Öppna"), [this] { valjInstallningar(); });
    add(file, "mnuSparaInstallningar", QStringLiteral("&Spara"), [this] { sparaInstallningar(false); });
    add(file, "mnuSparaInstallningarSom", QStringLiteral("Sp&ara som"), [this] { sparaInstallningar(true); });
    file->addSeparator();
    add(file, "mnuExit", QStringLiteral("&Avsluta"), [this] { close(); });
    QMenu* calculate = menu("mnuBerakning", QStringLiteral("&Värdering"));
    add(calculate, "mnuCalculate", QStringLiteral("&Beräkna"), [this] {
        berakna();
    })->setShortcut(QKeySequence(Qt::Key_F9));
    QMenu* management = menu("mnuSkotselmall", QStringLiteral("S&kötselmall"));
    add(management, "mnuValjSkotselmall", QStringLiteral("&Välj"), [this] { ValjSkotselmall(); });
    add(management, "mnuMallEdit", QStringLiteral("&Redigera"), [this] { redigeraMall(); });
    QMenu* exchange = menu("mnuUtbytesmall", QStringLiteral("&Utbytesmall"));
    add(exchange, "mnuNyUtbytesmall", QStringLiteral("&Ny"), [this] { nyUtbytesmall(); });
    add(exchange, "mnuValjUtbytesmall", QStringLiteral("&Öppna"), [this] { ValjUtbytesmall(); });
    add(exchange, "mnuSparaUtbytesmall", QStringLiteral("&Spara"), [this] { sparaUtbytesmall(false); });
    add(exchange, "mnuSparaUtbytesmallSom", QStringLiteral("Sp&ara som"), [this] { sparaUtbytesmall(true); });
    QMenu* help = menu("mnuHelp", QStringLiteral("&Hjälp"));
    add(help, "mnuHelpContent", QStringLiteral("Innehåll"), [] { UbeUtils::ShowHelp(QStringLiteral("Mirvas")); });
}

void TfrmMVConfig::fillChoices() {
    constexpr int youngUntil = 10;
    ui_->lblStepYoungWood->setText(QStringLiteral("Intervall (0-%1):").arg(youngUntil));
    ui_->lblStepWood->setText(QStringLiteral("Intervall (%1-):").arg(youngUntil));
    ui_->cbStepYoungWood->addItems({"1", "2", "5", "10"});
    ui_->cbStepWood->addItems({"1", "2", "5", "10", "20"});
    for (int years = 10; years <= 250; years += 10)
        if (years != 90)
            ui_->cbRange->addItem(QString::number(years));
    ui_->cbSortiment->addItem(QStringLiteral("Fastighetens egen"), QString());
    for (const QString& name : CodeRegisters::names(CodeRegister::SORTIM, plan_.project().projectFolder))
        ui_->cbSortiment->addItem(name, name);
    ui_->cbSortiment->setEnabled(ui_->cbSortiment->count() > 1);
    for (const Section& section : sections())
        ui_->cbVisa->addItem(QString::fromUtf8(section.name));
}

void TfrmMVConfig::connectControls() {
    connect(ui_->btnCalculate, &QPushButton::clicked, this, [this] { berakna(); });
    connect(ui_->btnStang, &QPushButton::clicked, this, [this] { close(); });
    ui_->btnStang->setProperty("stopsRun", true);
    setProperty("stopsRun", true);
    connect(ui_->btnValjSkotselmall, &QPushButton::clicked, this, [this] { ValjSkotselmall(); });
    connect(ui_->btnEditMall, &QPushButton::clicked, this, [this] { redigeraMall(); });
    connect(ui_->btnValjUtbytesmall, &QPushButton::clicked, this, [this] { ValjUtbytesmall(); });
    new Clicked(ui_->lblNamn, [this] { valjInstallningar(); });
    for (QWidget* label : {ui_->lblMall, ui_->lblSkotselmall})
        new Clicked(label, [this] { ValjSkotselmall(); });
    for (QWidget* label : {ui_->lblUtbytesmall, ui_->lblUtbytesmall2})
        new Clicked(label, [this] { ValjUtbytesmall(); });
    connect(ui_->cbPlanforslag, &QCheckBox::toggled, this, [this](bool on) {
        ui_->cbForfallnaatgarder->setEnabled(on);
        ui_->lblForfallna->setEnabled(on);
    });
    for (QRadioButton* button : ui_->radioCalculateIncome->findChildren<QRadioButton*>())
        connect(button, &QRadioButton::toggled, this, [this] { updateExchangeLabels(); });
    connect(ui_->lbExchangeTrees, &QListWidget::currentRowChanged, this, [this] { VisaUtbyte(); });
    connect(ui_->gridExchange, &QTableWidget::cellChanged, this,
            [this](int row, int column) { shareEdited(row, column); });
    connect(ui_->cbVisa, &QComboBox::currentIndexChanged, this, [this] { showResults(); });
    // The grid comes up with the columns that it had last; they may be another section's.
    connect(ui_->pageCalculate, &QTabWidget::currentChanged, this, [this] { showResults(); });
    FocusWatch::of(this)->onExit(ui_->memoResultatKommentar, [this](const FieldExit& exit) {
        if (exit.changed && data_.tblParams.isEditing())
            data_.tblParams.post();
    });
}

// ---- settings ------------------------------------------------------------------------------------------------------

ValuationSettings TfrmMVConfig::settings() const {
    const auto cost = [](const QLineEdit* edit) { return -std::abs(qRound(Numbers::parseOr(edit->text(), 0))); };
    const ValuationSettings defaults;
    ValuationSettings s;
    s.cost = ValuationSettings::Cost(chosen(ui_->radioCalculateCost));
    s.income = ValuationSettings::Income(chosen(ui_->radioCalculateIncome));
    s.interest = Numbers::parseOr(ui_->edInterest->text(), std::numeric_limits<double>::quiet_NaN());
    s.youngStep = numberIn(ui_->cbStepYoungWood, defaults.youngStep);
    s.laterStep = numberIn(ui_->cbStepWood, defaults.laterStep);
    s.span = numberIn(ui_->cbRange, defaults.span);
    s.costPerHectare = cost(ui_->edKostnadYta), s.costPerM3sk = cost(ui_->edKostnadVolym);
    s.planProposal = ui_->cbPlanforslag->isChecked();
    s.overdueMeasures = ui_->cbForfallnaatgarder->isChecked();
    s.priceList = ui_->cbSortiment->currentData().toString();
    s.dry = chosen(ui_->radioTorr), s.wet = chosen(ui_->radioVat);
    s.grass = chosen(ui_->radioOrterGras), s.cowberry = chosen(ui_->radioBlabarLingon);
    s.region = chosen(ui_->radioOmrade), s.climateZone = chosen(ui_->radioKlimatzon);
    s.thinningTemplate = chosen(ui_->radioMall), s.finalFellingComputed = chosen(ui_->radioSlut);
    return s;
}

void TfrmMVConfig::show(const ValuationSettings& s) {
    choose(ui_->radioCalculateCost, int(s.cost));
    choose(ui_->radioCalculateIncome, int(s.income));
    ui_->edInterest->setText(Numbers::formatFixedSv(s.interest, 2));
    showNumber(ui_->cbStepYoungWood, s.youngStep);
    showNumber(ui_->cbStepWood, s.laterStep);
    showNumber(ui_->cbRange, s.span);
    ui_->edKostnadYta->setText(QString::number(s.costPerHectare));
    ui_->edKostnadVolym->setText(QString::number(s.costPerM3sk));
    ui_->cbPlanforslag->setChecked(s.planProposal);
    ui_->cbForfallnaatgarder->setChecked(s.overdueMeasures);
    ui_->cbSortiment->setCurrentIndex(std::max(ui_->cbSortiment->findData(s.priceList), 0));
    choose(ui_->radioTorr, s.dry), choose(ui_->radioVat, s.wet);
    choose(ui_->radioOrterGras, s.grass), choose(ui_->radioBlabarLingon, s.cowberry);
    choose(ui_->radioOmrade, s.region), choose(ui_->radioKlimatzon, s.climateZone);
    choose(ui_->radioMall, s.thinningTemplate), choose(ui_->radioSlut, s.finalFellingComputed);
    updateExchangeLabels();
}

void TfrmMVConfig::DefaultInstallningar() {
    ValuationSettings defaults;
    defaults.region = regionHere();
    defaults.cost = ValuationSettings::Cost(chosen(ui_->radioCalculateCost)); // these two keep what is chosen
    defaults.income = ValuationSettings::Income(chosen(ui_->radioCalculateIncome));
    show(defaults);
    ui_->memoKommentar->clear();
}

// As the county's yields are grouped, from north to south.
int TfrmMVConfig::regionHere() const {
    const bool hasCounty = !plan_.TableFAST.isEmpty() && plan_.TableFAST.row<Fast>().LANKOD > 0;
    return hasCounty ? yieldGroup(plan_) - 1 : ValuationSettings().region;
}

void TfrmMVConfig::LasInstallningar() {
    const bool isFirst = !Paths::fileExists(MVData::filer().protokoll);
    Protocol protocol = Protocol::read(isFirst ? MVData::filer().forlaga : MVData::filer().protokoll);
    if (isFirst)
        protocol.settings.region = regionHere();
    show(protocol.settings);
    ui_->memoKommentar->setPlainText(protocol.comment.join(u'\n'));
    OppnaSkotselmall(protocol.managementTemplate.isEmpty() ? MVData::filer().skotselmall
                                                           : MVData::asNamedHere(protocol.managementTemplate));
    if (!protocol.exchangeTemplate.isEmpty())
        MVData::filer().utbytesmall = MVData::asNamedHere(protocol.exchangeTemplate);
    LasUtbytesmall();
    updateNames();
}

void TfrmMVConfig::SparaInstallningar() {
    if (isNew_)
        return;
    const Protocol protocol{settings(), linesOf(ui_->memoKommentar), MVData::filer().skotselmall,
                            MVData::filer().utbytesmall};
    if (QString error; !protocol.write(MVData::filer().protokoll, &error))
        ShowError(QStringLiteral("Protokollet kan inte sparas.\n%1").arg(error));
}

void TfrmMVConfig::nyaInstallningar() {
    MVData::filer().protokoll = Paths::join(Paths::folderOf(MVData::filer().protokoll), QStringLiteral("default.mv"));
    isNew_ = Paths::fileExists(MVData::filer().protokoll);
    DefaultInstallningar();
    updateNames();
}

void TfrmMVConfig::valjInstallningar() {
    const QString path = messages().openFile(QStringLiteral("Öppna protokoll"),
                                             Paths::folderOf(MVData::filer().protokoll), protocolFilter);
    if (path.isEmpty())
        return;
    MVData::filer().protokoll = path;
    isNew_ = false;
    LasInstallningar();
}

void TfrmMVConfig::sparaInstallningar(bool askName) {
    QString& path = MVData::filer().protokoll;
    if (askName || Text::sameText(Paths::nameOf(path), u"default.mv")) {
        const QString chosenPath = messages().saveFile(QStringLiteral("Spara protokoll"), path, protocolFilter);
        if (chosenPath.isEmpty())
            return;
        if (QString error; !takesValuation(chosenPath, &error))
            return ShowError(error);
        path = chosenPath;
    }
    isNew_ = false;
    SparaInstallningar();
    updateNames();
}

void TfrmMVConfig::updateNames() {
    const MVData::Files& files = MVData::filer();
    for (const auto& [label, path] : {std::pair(ui_->lblNamn, files.protokoll),
                                      {ui_->lblMall, files.skotselmall},
                                      {ui_->lblSkotselmall, files.skotselmall},
                                      {ui_->lblUtbytesmall, files.utbytesmall},
                                      {ui_->lblUtbytesmall2, files.utbytesmall}}) {
        label->setTextFormat(Qt::PlainText);
        label->setText(Paths::nameOf(path));
        label->setToolTip(path);
    }
}

void TfrmMVConfig::updateExchangeLabels() {
    const bool used = chosen(ui_->radioCalculateIncome) == int(ValuationSettings::Income::Exchange);
    ui_->lblUtbytesmallHdr->setEnabled(used);
    ui_->lblUtbytesmall2->setEnabled(used);
}

// ---- management template -------------------------------------------------------------------------------------------

void TfrmMVConfig::ValjSkotselmall() {
    const QString path = MVEdit::ValjFil(false);
    if (!path.isEmpty())
        OppnaSkotselmall(path);
}

void TfrmMVConfig::OppnaSkotselmall(const QString& path) {
    if (!Paths::fileExists(path)) {
        ShowError(QStringLiteral("Skötselmallen %1 finns inte. Välj en annan.").arg(path));
        return;
    }
    MVData::filer().skotselmall = path;
    ui_->memoMall->setPlainText(MVData::LasMallKommentar(path).join(u'\n'));
    updateNames();
}

void TfrmMVConfig::saveTemplateComment() {
    const QStringList lines = linesOf(ui_->memoMall);
    if (QString error; !lines.isEmpty() && !MVData::SparaMallKommentar(MVData::filer().skotselmall, lines, &error))
        ShowError(QStringLiteral("Skötselmallens kommentar kan inte sparas.\n%1").arg(error));
}

void TfrmMVConfig::redigeraMall() {
    saveTemplateComment();
    MVEdit::Visa(data_);
    OppnaSkotselmall(MVData::filer().skotselmall);
}

// ---- exchange template ---------------------------------------------------------------------------------------------

void TfrmMVConfig::LasUtbytesmall() {
    exchange_.read(MVData::filer().utbytesmall, plan_);
    const int row = std::max(ui_->lbExchangeTrees->currentRow(), 0);
    {
        const QSignalBlocker quiet(ui_->lbExchangeTrees);
        ui_->lbExchangeTrees->clear();
        for (const ExchangeSpecies& species : exchange_.species)
            ui_->lbExchangeTrees->addItem(species.name);
        ui_->lbExchangeTrees->setCurrentRow(row);
    }
    VisaUtbyte();
}

constexpr int sumRow = 5;

void TfrmMVConfig::VisaUtbyte() {
    QTableWidget* grid = ui_->gridExchange;
    const int row = ui_->lbExchangeTrees->currentRow();
    if (row < 0 || size_t(row) >= exchange_.species.size())
        return;
    const ExchangeSpecies& species = exchange_.species[size_t(row)];
    showing_ = true;
    if (grid->columnCount() == 0) {
        QStringList titles{QStringLiteral("Sortiment / ø(cm)")};
        for (int diameter = 5; diameter < 80; diameter += 5)
            titles << QStringLiteral("%1 - %2").arg(diameter).arg(diameter + 5);
        grid->setColumnCount(int(titles.size()) + 1);
        grid->setHorizontalHeaderLabels(titles << QStringLiteral("80 - "));
        grid->setRowCount(sumRow + 1);
        grid->verticalHeader()->setDefaultSectionSize(grid->fontMetrics().height() + 6);
        grid->verticalHeader()->hide();
        grid->horizontalHeader()->setDefaultSectionSize(
            grid->fontMetrics().horizontalAdvance(QStringLiteral("75 - 80")) + 14);
        grid->setColumnWidth(0, grid->fontMetrics().horizontalAdvance(QStringLiteral("Barrmassaved, klen")) + 14);
    }
    for (int i = 0; i <= sumRow; ++i)
        for (int column = 0; column < grid->columnCount(); ++column) {
            const ExchangeAssortment* assortment = i < sumRow ? &species.assortments[size_t(i)] : nullptr;
            auto* item = new QTableWidgetItem;
            const bool exists = assortment && !assortment->name.isEmpty();
            if (column == 0)
                item->setText(assortment ? assortment->name : QStringLiteral("Summa"));
            else if (exists)
                item->setText(QString::number(assortment->shares[size_t(column - 1)]));
            item->setFlags(!exists || column == 0 ? Qt::ItemIsEnabled
                                                  : Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable);
            item->setTextAlignment(column == 0 ? Qt::AlignLeft | Qt::AlignVCenter : Qt::AlignRight | Qt::AlignVCenter);
            grid->setItem(i, column, item);
        }
    for (int column = 1; column < grid->columnCount(); ++column)
        showSum(column);
    showing_ = false;
}

void TfrmMVConfig::showSum(int column) {
    const int sum = exchange_.species[size_t(ui_->lbExchangeTrees->currentRow())].sum(column - 1);
    QTableWidgetItem* item = ui_->gridExchange->item(sumRow, column);
    const bool wrong = sum != 0 && sum != 100;
    item->setText(QString::number(sum));
    item->setBackground(wrong ? QBrush(QColor(0xc0, 0x39, 0x2b)) : QBrush());
    item->setForeground(wrong ? QBrush(Qt::white) : QBrush());
}

void TfrmMVConfig::shareEdited(int row, int column) {
    if (showing_ || row >= sumRow || column == 0)
        return;
    showing_ = true;
    QTableWidgetItem* item = ui_->gridExchange->item(row, column);
    quint8& share = exchange_.species[size_t(ui_->lbExchangeTrees->currentRow())]
                        .assortments[size_t(row)]
                        .shares[size_t(column - 1)];
    share = quint8(std::clamp(Numbers::parseIntOr(item->text(), 0), 0, 255));
    item->setText(QString::number(share));
    showSum(column);
    showing_ = false;
}

void TfrmMVConfig::SparaUtbytesmall() {
    if (MVData::filer().utbytesmall.isEmpty() ||
        (!exchange_.hasShares() && !Paths::fileExists(MVData::filer().utbytesmall)))
        return;
    if (QString error; !exchange_.write(MVData::filer().utbytesmall, &error))
        ShowError(QStringLiteral("Utbytesmallen kan inte sparas.\n%1").arg(error));
    updateNames();
}

void TfrmMVConfig::ValjUtbytesmall() {
    const QString path = messages().openFile(QStringLiteral("Öppna utbytesmall"),
                                             Paths::folderOf(MVData::filer().utbytesmall), exchangeFilter);
    if (path.isEmpty())
        return;
    MVData::filer().utbytesmall = path;
    LasUtbytesmall();
    updateNames();
}

void TfrmMVConfig::nyUtbytesmall() {
    MVData::filer().utbytesmall =
        Paths::join(Paths::folderOf(MVData::filer().utbytesmall), QStringLiteral("default.um"));
    LasUtbytesmall();
    updateNames();
}

void TfrmMVConfig::sparaUtbytesmall(bool askName) {
    QString& path = MVData::filer().utbytesmall;
    if (askName || Text::sameText(Paths::nameOf(path), u"default.um")) {
        const QString chosenPath = messages().saveFile(QStringLiteral("Spara utbytesmall"), path, exchangeFilter);
        if (chosenPath.isEmpty())
            return;
        if (QString error; !takesValuation(chosenPath, &error))
            return ShowError(error);
        path = chosenPath;
    }
    SparaUtbytesmall();
}

// ---- the run -------------------------------------------------------------------------------------------------------

// False after a message: an entry that cannot be kept is mended first.
bool TfrmMVConfig::entriesAreRight() {
    const ValuationSettings wanted = settings();
    const auto refuse = [this](QLineEdit* field, const QString& why) {
        ShowError(why.arg(field->text()));
        ui_->pageCalculate->setCurrentWidget(ui_->sheetResultParam);
        field->setFocus();
        field->selectAll();
        return false;
    };
    if (!std::isfinite(wanted.interest) || wanted.interest < 0 || wanted.interest > 100)
        return refuse(ui_->edInterest, QStringLiteral("Kalkylräntan \"%1\" är inget tal mellan 0 och 100."));
    for (QLineEdit* cost : {ui_->edKostnadYta, ui_->edKostnadVolym})
        if (!cost->text().trimmed().isEmpty() && !Numbers::parseInt(cost->text()))
            return refuse(cost, QStringLiteral("Omkostnaden \"%1\" är inget helt antal kronor."));
    return true;
}

void TfrmMVConfig::berakna() {
    if (!entriesAreRight())
        return;
    const ValuationSettings wanted = settings();
    const bool calculated =
        plan_.isOpen() && (plan_.TableFAST.row<Fast>().CALCOK ||
                           Paths::fileExists(FastighetsFil(QStringLiteral("RESULTAT.btr"), plan_.project())));
    if (!calculated) {
        ShowInfo(QStringLiteral("Tyvärr, då ingen beräkning har skett av fastigheten måste den beräknas först!"));
        return;
    }
    // Land without forest has its area and value from there.
    const Provenance calculation = Provenance::ofCalculation(FastighetsFil({}, plan_.project()));
    if (!calculation.coverage().isEmpty()) {
        ShowInfo(QStringLiteral("Beräkningen gäller bara %1. Beräkna hela fastigheten först, annars saknas åkrar och "
                                "annan mark i värdet.")
                     .arg(calculation.coverage()));
        return;
    }
    const bool isOfTheseStands = calculation.day.isValid() && calculation.changed.isEmpty() &&
                                 calculation.planYear == plan_.project().year.toInt();
    if (!isOfTheseStands && !MVLuse::landIsAsCalculated(plan_)) {
        ShowInfo(
            QStringLiteral("Arealer eller ägoslag har ändrats sedan beräkningen. Beräkna fastigheten först, annars "
                           "får åkrar och annan mark fel värde."));
        return;
    }
    if (!selectionHasEmptied(plan_))
        KorVardering(wanted);
}

void TfrmMVConfig::KorVardering(const ValuationSettings& wanted) {
    if (takesValuation(MVData::filer().protokoll)) // else the user is told once, when the window closes
        SparaInstallningar();
    saveTemplateComment();
    data_.tblParams.refresh(); // stores the comment
    const ValuationOutcome outcome =
        RunValuation(plan_, wanted, exchange_, {ui_->vaxtmodlog->isChecked(), ui_->DoLogg->isChecked()});
    data_.LasResultat();
    showResults();
    ui_->memoStatus->setPlainText(outcome.status.join(u'\n'));
    ui_->Errors->setPlainText(outcome.errors.join(u'\n'));
    if (outcome.stored && !outcome.complete)
        ShowInfo(QStringLiteral("Värderingen avbröts. Resultatet gäller de bestånd som hann värderas."));
    if (outcome.stored)
        ui_->pageCalculate->setCurrentWidget(outcome.errors.isEmpty() ? ui_->sheetResultat : ui_->sheetError);
}

void TfrmMVConfig::showResults() {
    const Section& section = sections()[size_t(ui_->cbVisa->currentIndex())];
    data_.tblResultat.setFilter([&section](QByteArrayView record) {
        const Resvarde& row = rowOf<Resvarde>(record);
        const bool isFigure = row.TYP < 2; // the others are what the page "Fellog" says
        return section.type < 0 ? isFigure : row.TYP == section.type && row.GROUP == section.group;
    });
    data_.tblResultat.setFiltered(true);
    QStringList columns = section.columns;
    if (debugMode())
        columns << QStringLiteral("DIAMETER") << QStringLiteral("HOJD") << QStringLiteral("STAMMAR")
                << QStringLiteral("GRUNDYTA");
    data_.tblResultat.field(u"LABEL2").setDisplayLabel(QString::fromUtf8(section.second));
    data_.tblResultat.field(u"VOLYM").setDisplayLabel(QString::fromUtf8(section.volume));
    data_.tblResultat.field(u"UTTAG").setDisplayLabel(QString::fromUtf8(section.withdrawal));
    ui_->gridResultat->setColumns(columns);
    ui_->lblUrsprung->setText(data_.provenance().text());
    const bool isEmpty = data_.tblResultat.isOpen() && data_.tblResultat.positions().empty();
    ui_->lblIngenting->setText(QString::fromUtf8(section.none));
    ui_->lblIngenting->setVisible(isEmpty && *section.none);
}

void TfrmMVConfig::done(int result) {
    if (!entriesAreRight())
        return;
    SparaUtbytesmall();
    SparaInstallningar();
    saveTemplateComment();
    SaveFormPos(this);
    data_.StangResultat();
    QDialog::done(result);
}
