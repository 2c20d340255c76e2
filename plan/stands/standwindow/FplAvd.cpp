#include "plan/stands/standwindow/FplAvd.h"

#include "common/StandNumberText.h"
#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/DataModule2.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/pages/Pages.h"
#include "plan/stands/selection/SelectionFile.h"
#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/DeductionsPage.h"
#include "plan/stands/standwindow/DgsBox.h"
#include "plan/stands/standwindow/FieldWidths.h"
#include "plan/stands/standwindow/KeyPanel.h"
#include "plan/stands/standwindow/SpeciesPanel.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "platform/widgets/Icons.h"
#include "platform/widgets/MdiWindows.h"
#include "platform/widgets/TableNavigator.h"
#include "platform/widgets/WindowHost.h"
#include "ui_FplAvd.h"

#include <QCloseEvent>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QMenu>
#include <QPointer>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <QTabBar>
#include <QTimer>
#include <QToolButton>
#include <cmath>

static QPointer<TFormMdiFplAvd> currentWindow;

// Texts grow with the form's diagonal, from the size it was made for.
struct TFormMdiFplAvd::Resize {
    QSizeF made;
    double points;
};

StandPart::StandPart(TFormMdiFplAvd& window) : QObject(&window), window_(window) {}

// The table's columns until the user or the field catalogue chooses others.
static void showUsualColumns(TDataModule1& plan) {
    static const QStringList usual{
        QStringLiteral("SKIFTE"),  QStringLiteral("AVDNR"),   QStringLiteral("AVDDEL"),   QStringLiteral("AVDSKIKT"),
        QStringLiteral("AREAL"),   QStringLiteral("AGOSLAG"), QStringLiteral("ALDER"),    QStringLiteral("H100"),
        QStringLiteral("HKL"),     QStringLiteral("BONITET"), QStringLiteral("MALKLASS"), QStringLiteral("VOLHA"),
        QStringLiteral("VOLTOT"),  QStringLiteral("TSL1"),    QStringLiteral("TSLKOD1"),  QStringLiteral("TSL2"),
        QStringLiteral("TSLKOD2"), QStringLiteral("TSL3"),    QStringLiteral("TSLKOD3"),  QStringLiteral("DIAM"),
        QStringLiteral("HOJD"),    QStringLiteral("GYTA"),    QStringLiteral("STAM"),     QStringLiteral("TILLV"),
        QStringLiteral("CUT1"),    QStringLiteral("PRI1"),    QStringLiteral("UTGP1"),    QStringLiteral("UTGV1"),
        QStringLiteral("CUT2"),    QStringLiteral("PRI2"),    QStringLiteral("BKOD1"),    QStringLiteral("NOT")};
    const ControlsGuard still(plan.TableAVD);
    for (const auto& field : plan.TableAVD.fields())
        field->setVisible(usual.contains(field->name()));
    // As wide as their longest text.
    for (const char16_t* name : {u"AVDSKIKT", u"AGOSLAG"}) {
        Field& field = plan.TableAVD.field(name);
        qsizetype longest = 0;
        if (const Choices* choices = plan.choicesOf(field))
            for (const Choice& choice : *choices)
                longest = std::max(longest, choice.text.size());
        field.setDisplayWidth(std::max(field.displayWidth(), int(longest)));
    }
}

// What may be written in the table: keys are changed with all that belongs to them, and shares and means are spread
// over the species by the form.
static bool canEditInTable(const Field& field) {
    static const QStringList formOnly{QStringLiteral("DIAM"), QStringLiteral("HOJD"),    QStringLiteral("GYTA"),
                                      QStringLiteral("STAM"), QStringLiteral("BONITET"), QStringLiteral("TILLV")};
    return field.definition().offset >= StandKey::length && !field.name().contains(QStringLiteral("TSL")) &&
           !formOnly.contains(field.name());
}

// ---- life ----------------------------------------------------------------------------------------------------------

TFormMdiFplAvd* TFormMdiFplAvd::open() {
    const WaitCursor hourglass;
    PlanSession& before = PlanApp::current();
    PlanSession& session = PlanApp::take();
    const TActProjPara& project = session.project;
    if (!session.data.OppnaAllaReg(project.projectFolder, project.property, project.year)) {
        PlanApp::giveBack(session);
        if (&before != &session && before.data.isOpen())
            PlanApp::activate(before);
        return nullptr;
    }
    return new TFormMdiFplAvd(session);
}

TFormMdiFplAvd::TFormMdiFplAvd(PlanSession& session)
    : ui(std::make_unique<Ui::FormMdiFplAvd>()), session_(session), before_(session.data) {
    FormCreate();
}

TFormMdiFplAvd::~TFormMdiFplAvd() {
    delete focus_; // its handlers are the parts'
    qDeleteAll(parts_);
    delete binder_; // it must not see the registers close
    for (Table* table : {&stands(), &plan().TableHIS, &plan().TableTLG}) {
        table->disconnect(this);
        table->onAfterDelete = nullptr;
    }
    plan().disconnect(this);
    Datapaket::StangAllaReg();
    PlanApp::giveBack(session_);
}

void TFormMdiFplAvd::FormCreate() {
    ui->setupUi(this);
    setWindowIcon(icon(QStringLiteral("stand")));
    const Table& property = plan().TableFAST;
    setWindowTitle(QStringLiteral("%1 %2 %3")
                       .arg(session_.project.property, session_.project.year,
                            property.record().isEmpty() ? QString() : property.row<Fast>().DRIVENHET.text())
                       .trimmed());
    showUsualColumns(plan());
    ui->DBGridAvd->hide();
    ui->DBGridAvd->model()->setProperty("units", QVariantMap{{"AREAL", "ha"},
                                                             {"ALDER", "år"},
                                                             {"DIAM", "mm"},
                                                             {"HOJD", "dm"},
                                                             {"GYTA", "m2/ha"},
                                                             {"VOLTOT", "m3sk"},
                                                             {"UTGV1", "m3sk"}});
    ui->PageControl1->tabBar()->setFocusPolicy(Qt::ClickFocus); // Tab and Enter go on into the page
    for (StandPage hidden : {StandPage::Foryngring, StandPage::Diagram, StandPage::Bild}) {
        page(hidden)->setEnabled(false);
        ui->PageControl1->setTabVisible(int(hidden), false);
    }
    for (QLabel* fault : {ui->LabelForStortAvdrag, ui->LabelFelSumma})
        emphasise(fault, true, QColor(0xc0, 0, 0));
    emphasise(ui->LabelSkifteNamn, true, {});
    ui->PanelNycklar->setBackgroundRole(QPalette::Base);
    ui->PanelNycklar->setAutoFillBackground(!desktopIsDark()); // there its fields have no frame that one sees
    // What comes and goes with the stand leaves its place empty, so that nothing else moves.
    for (QWidget* guest : std::initializer_list<QWidget*>{ui->LabelFelSumma, ui->LabelProduktiv, ui->LabelBONITET,
                                                          ui->LabelTILLV, ui->LabelPROCKOMB, ui->DBEditProcKomb}) {
        QSizePolicy policy = guest->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        guest->setSizePolicy(policy);
    }

    binder_ = new FormBinder(this);
    focus_ = FocusWatch::of(this);
    new TMinEnter(this);
    PopupMenuSok = new QMenu(this);
    PopupMenuSok->setObjectName(QStringLiteral("PopupMenuSok"));
    keys_ = new KeyPanel(*this);
    parts_ = {keys_, new SpeciesPanel(*this), new DeductionsPage(*this), new DgsBox(*this)};
    for (StandPart* part : makePages(*this))
        parts_.push_back(part);
    buildMenu();

    binder_->setTable(QStringLiteral("AVD"), &stands());
    binder_->setTable(QStringLiteral("FAST"), &plan().TableFAST);
    binder_->setTable(QStringLiteral("HIS"), &plan().TableHIS);
    binder_->setTable(QStringLiteral("TLG"), &plan().TableTLG);
    ui->DBGridAvd->setEditable(true);
    ui->DBGridAvd->canEdit = [](const Field& field, QByteArrayView) { return canEditInTable(field); };
    ui->DBGridAvd->keepInSight([](const Field& field) {
        static const QStringList number{QStringLiteral("SKIFTE"), QStringLiteral("AVDNR"), QStringLiteral("AVDDEL"),
                                        QStringLiteral("AVDSKIKT")};
        return number.contains(field.name());
    });
    connect(&stands(), &Table::fieldChanged, this, [this](Field* field) {
        // Leaving these calculates nothing, but what timber brings and costs follows from them, or the map's hatching.
        static const QRegularExpression others(QStringLiteral("^(TSLKOD.|KVALITET.|YTF|LUTN|AVSTBG|MALKLASS)$"));
        if (ui->DBGridAvd->isWriting() || others.match(field->name()).hasMatch())
            calculationDue_ = true;
    });
    // After the binder's own: what is typed is in the record by then.
    connect(&stands(), &Table::flushEdits, this, &TFormMdiFplAvd::beforePost);
    connect(&stands(), &Table::recordChanged, this, [this] {
        if (!busy_ && !stands().isEditing())
            keys_->keepTyping([this] { SetNyAvd(); });
        else if (stands().isEditing())
            keys_->followKey();
    });
    connect(&stands(), &Table::rowsChanged, this, &TFormMdiFplAvd::rowsChanged);
    ui->DBGridAvd->mayLeaveRow = [this] { return mayLeaveStand(); };
    for (Table* table : {&stands(), &plan().TableHIS, &plan().TableTLG})
        connect(table, &Table::stateChanged, this, [this, table] {
            before_.stored(*table);
            showUndo();
        });
    for (Table* table : {&plan().TableHIS, &plan().TableTLG})
        table->onAfterDelete = [this, table] {
            before_.stored(*table);
            showUndo();
        };
    connect(&plan(), &TDataModule1::choicesChanged, this, &TFormMdiFplAvd::propertyChanged);
    connect(&plan(), &TDataModule1::keysChanged, this,
            [this](const QHash<StandKey, StandKey>& newKeys, bool elsewhere) {
                if (!elsewhere)
                    followKeysInFiles(newKeys, plan());
            });
    connect(ui->PageControl1, &QTabWidget::currentChanged, this, [this](int page) {
        // Deductions greater than the area are mended before anything else.
        if (lastPage_ == int(StandPage::ArealAvdrag) && page != lastPage_ && hasFault(ForStortAvdrag)) {
            ui->PageControl1->setCurrentIndex(lastPage_);
            return;
        }
        lastPage_ = page;
        followOthers();
        VisaSida();
        UppdateraBeroende();
    });
    if (TMainForm* main = MainForm()) {
        connect(&main->windows(), &MdiWindows::activated, this, [this](QWidget* form) {
            if (form == this)
                FormActivate();
        });
        connect(main->SpeedButtonFormTabell, &QToolButton::clicked, this, [this] {
            if (currentWindow == this)
                MenuListaFormularClick();
        });
    }
    setFieldWidths(this);

    standMap().open(false);
    propertyChanged();
    FormActivate();
    SetNyAvd();
    ui->PageControl1->updateGeometry(); // a tab widget that was never shown does not tell that its pages were filled
    ui->PanelFormular->layout()->activate();
    resize_ = std::make_unique<Resize>(Resize{ui->PanelFormular->sizeHint(), font().pointSizeF()});
    resize(ui->PanelFormular->sizeHint() + QSize(20, 20));
    keys_->focusNumber();
}

void TFormMdiFplAvd::FormActivate() {
    standMap().standWindowActivated();
    const bool other = std::exchange(currentWindow, this) != this || &PlanApp::current() != &session_;
    if (other) {
        PlanApp::activate(session_);
        readAgain();
        if (TMainForm* main = MainForm())
            main->DBNavigator->setTable(&stands());
        propertyChanged();
        SetNyAvd();
        VisaStatusrad();
    }
    if (TMainForm* main = MainForm()) {
        main->SpeedButtonFormTabell->setChecked(!ui->DBGridAvd->isHidden());
        main->UppdateraFilterKnapp();
    }
    showUndo();
    showNavigator();
}

// Another window may show the same property and have changed it.
void TFormMdiFplAvd::readAgain() {
    const QScopedValueRollback busy(busy_, true);
    for (Table* table : {&plan().TableFAST, &stands(), &plan().TableHIS})
        if (table->isOpen() && !table->isEditing())
            table->refresh();
}

void TFormMdiFplAvd::closeEvent(QCloseEvent* event) {
    if (!mayLeaveStand()) {
        event->ignore();
        return;
    }
    for (Table* table : {&stands(), &plan().TableHIS}) {
        try {
            if (table->isEditing())
                table->refresh(); // stores it; what nothing was written in goes
        } catch (const std::exception& error) {
            const QString text = QString::fromUtf8(error.what()) +
                                 QStringLiteral("\n\nVill du stänga fönstret och förlora den senaste ändringen?");
            if (messages().ask(text) != Answer::Yes) {
                event->ignore();
                return;
            }
            table->cancel();
        }
    }
    // Who keeps his map keeps the property under it.
    event->setAccepted(!standMap().shows(plan().project()) || standMap().close());
}

// ---- the parts' services -------------------------------------------------------------------------------------------

bool TFormMdiFplAvd::hasStand() const {
    return stands().isOpen() && stands().position() != 0;
}

const Avd& TFormMdiFplAvd::stand() const {
    return stands().row<Avd>();
}

QWidget* TFormMdiFplAvd::page(StandPage page) const {
    return ui->PageControl1->widget(int(page));
}

bool TFormMdiFplAvd::isInFront(StandPage page) const {
    return ui->PageControl1->currentIndex() == int(page);
}

void TFormMdiFplAvd::markPage(StandPage page, bool holdsData) {
    const QString caption = ui->PageControl1->tabText(int(page));
    const QString bare = caption.mid(caption.startsWith(u'*')).trimmed() + QStringLiteral("   ");
    if (const QString marked = holdsData ? u'*' + bare : bare; marked != caption)
        ui->PageControl1->setTabText(int(page), marked);
}

void TFormMdiFplAvd::setFault(Fault fault, bool on) {
    const int faults = on ? faults_ | fault : faults_ & ~fault;
    if (std::exchange(faults_, faults) != faults)
        showNavigator();
}

QString TFormMdiFplAvd::faultText() const {
    return hasFault(FelSumma) ? QStringLiteral("Trädslagens andelar blir inte 100 %.")
                              : QStringLiteral("Avdragen är större än beståndets areal.");
}

bool TFormMdiFplAvd::mayLeaveStand() const {
    return !faults_ || messages().ask(faultText() + QStringLiteral("\n\nVill du lämna beståndet ändå?")) == Answer::Yes;
}

bool TFormMdiFplAvd::followOthers() const {
    return !MainForm() || currentWindow != this || MainForm()->followOthers();
}

bool TFormMdiFplAvd::mendFirst() {
    if (!faults_)
        return false;
    leaveTable();
    if (!hasFault(FelSumma))
        ui->PageControl1->setCurrentWidget(page(StandPage::ArealAvdrag));
    QWidget* field = hasFault(FelSumma) ? ui->DBEditTsl1 : control(QStringLiteral("edArealavdrag1haproc"));
    field->setFocus(); // first: the message gives the focus back to where it was
    messages().info(faultText() + QStringLiteral("\nRätta det först."));
    return true;
}

void TFormMdiFplAvd::showUndo() {
    if (MainForm() && currentWindow == this)
        MainForm()->SpeedButtonAngra->setEnabled(stands().isEditing() || before_.differs());
}

void TFormMdiFplAvd::undo() {
    QByteArray typed, typedUpon;
    if (stands().state() == Table::State::Edit)
        try {
            binder_->store();
            beforePost();
            if (stands().isModified())
                typed = stands().record().toByteArray(), typedUpon = stands().cursor().record();
        } catch (const std::exception&) {
            // what its field refuses is not worth keeping
        }
    if (Table& history = plan().TableHIS; history.isEditing())
        try {
            binder_->store();
            if (history.isModified()) // stored, it is among what comes back
                history.post();
        } catch (const std::exception&) {
            // it does not say what was done
        }
    for (Table* table : {&plan().TableHIS, &stands()})
        table->cancel();
    bool back = before_.differs(); // else there is but what was typed to give up
    try {
        back = before_.putBack(typed, typedUpon) && back;
    } catch (const RegisterError& error) {
        ShowError(QStringLiteral("Beståndet kunde inte återställas.\n") + error.text());
    }
    SetNyAvd();
    if (!back && before_.overtaken())
        messages().info(QStringLiteral("Beståndet har ändrats av ett annat program eller en körning sedan det visades. "
                                       "Det som står nu gäller."));
}

void TFormMdiFplAvd::showNavigator() {
    if (MainForm() && currentWindow == this)
        MainForm()->DBNavigator->setVisible(!faults_);
}

void TFormMdiFplAvd::fillPickLists() {
    for (QComboBox* combo : findChildren<QComboBox*>())
        if (const Field* field = binder_->fieldOf(combo))
            if (const Choices* choices = plan().choicesOf(*field))
                binder_->setChoices(combo, *choices);
    for (const auto& field : stands().fields())
        if (const Choices* choices = plan().choicesOf(*field); choices && canEditInTable(*field)) {
            QStringList texts;
            for (const Choice& choice : *choices)
                texts << choice.text;
            ui->DBGridAvd->setChoices(field->name(), texts);
        }
}

void TFormMdiFplAvd::propertyChanged() {
    const QScopedValueRollback busy(busy_, true);
    fillPickLists();
    // Whose stand it is matters when the register holds stands of several properties.
    const Table& property = plan().TableFAST;
    const bool several = !property.record().isEmpty() && property.row<Fast>().MULTIPLAN > 1;
    for (StandPart* part : parts_)
        part->propertyChanged();
    if (std::exchange(several_, several) || several)
        for (const char16_t* name : {u"REGION", u"FASTID", u"UPPDRAG"})
            stands().field(name).setVisible(several);
    fitText();
    UppdateraBeroende();
}

// ---- the current stand ---------------------------------------------------------------------------------------------

void TFormMdiFplAvd::SetNyAvd() {
    const QScopedValueRollback busy(busy_, true);
    try {
        if (stands().isEditing()) { // shown again while it is being written: nothing typed is lost
            binder_->store();
            focus_->commit();
        } else {
            calculationDue_ = false;
        }
        for (StandPart* part : parts_)
            part->standChanged();
        UppdateraBeroende();
        VisaSida();
        if (hasStand() && standMap().followsStands() && standMap().shows(plan().project()))
            standMap().markStand(HelaNyckel(plan()), true);
    } catch (const std::exception& error) {
        Log(QStringLiteral("SetNyAvd.E: ") + QString::fromUtf8(error.what()));
    }
    guarded(QStringLiteral("SetNyAvd"), [this] { before_.shown(); });
    showUndo();
    focus_->restart();
}

void TFormMdiFplAvd::UppdateraBeroende() {
    if (!hasStand())
        return;
    for (StandPart* part : parts_)
        part->refresh();
}

void TFormMdiFplAvd::VisaSida() {
    for (StandPart* part : parts_)
        if (part->page == ui->PageControl1->currentIndex())
            part->pageShown();
}

void TFormMdiFplAvd::calculate() {
    UppdateraArealAvdrag(plan());
    NormaliseraAvdKoder(plan());
    BeraknaAvd(plan());
    calculationDue_ = false;
}

// Whoever stores the record, a move for instance: the field being written in counts as left, and what follows from the
// changes is stored with them.
void TFormMdiFplAvd::beforePost() {
    if (busy_ || stands().controlsDisabled())
        return;
    const QScopedValueRollback busy(busy_, true);
    focus_->commit();
    if (calculationDue_)
        calculate();
}

void TFormMdiFplAvd::RaknaOmAvd() {
    if (!hasStand())
        return;
    if (!keys_->parcelIsCurrent())
        ShowError(QStringLiteral("FEL: EditSkifte,AvdNr stämmer ej. Får ej inträffa"));
    if (stands().isEditing()) {
        const bool posting = busy_; // then whoever is storing the record does so
        const QScopedValueRollback busy(busy_, true);
        try {
            calculate();
        } catch (const std::exception&) {
            ShowError(QStringLiteral("Fel i DLL"));
            return;
        }
        if (!posting)
            stands().post();
    }
    UppdateraBeroende();
    // Bare land has no species, and a measure slot without a measure no priority: go on to what comes after them.
    const QWidget* now = QApplication::focusWidget();
    if (now == ui->DBEditTsl1 && stand().VOLHA == 0 && !(stand().VOLTOT > 0))
        ui->cbBKod1->setFocus(Qt::TabFocusReason);
    for (int slot = 1; slot <= 4; ++slot)
        if (now && now->objectName() == QStringLiteral("DBEditPri%1").arg(slot) && stand().CUT[slot - 1] == 0)
            if (QWidget* note = control(QStringLiteral("DBEditNot")))
                note->setFocus(Qt::TabFocusReason);
}

void TFormMdiFplAvd::UppdateraArealer() {
    if (!hasStand())
        return;
    UppdateraArealAvdrag(plan());
    RecalculateAvd(plan());
    RaknaOmAvd();
}

bool TFormMdiFplAvd::MenuSparaClick() {
    if (!hasStand() || !ui->DBGridAvd->storeTyped())
        return false;
    if (QWidget* field = focus_->current(); field && !binder_->tryStore(field))
        return false;
    try {
        focus_->commit();
        for (StandPart* part : parts_)
            part->beforeSave();
        UppdateraArealer();
        const QScopedValueRollback busy(busy_, true);
        stands().edit();
        if (standSettings().rimlighetskontroll)
            KontrolleraAvd(plan());
        calculate();
        stands().post();
    } catch (const std::exception& error) {
        ShowError(QStringLiteral("Beståndet kunde inte sparas.\n") + QString::fromUtf8(error.what()));
        return false;
    }
    UppdateraBeroende();
    return true;
}

// ---- the register --------------------------------------------------------------------------------------------------

void TFormMdiFplAvd::MenuListaFormularClick() {
    const bool hidden = ui->DBGridAvd->isHidden();
    // An entry that its field refuses is mended there: nobody gets back to a hidden one. The table is a way to other
    // stands, too.
    QWidget* field = focus_->current();
    const bool stays = (field && field->isVisible() && !binder_->tryStore(field)) || (hidden && mendFirst()),
               table = hidden != stays;
    if (TMainForm* main = MainForm(); main && currentWindow == this)
        main->SpeedButtonFormTabell->setChecked(table);
    if (stays)
        return;
    constexpr int fewestRows = 10;
    const int form = ui->PanelFormular->sizeHint().height(),
              row = ui->DBGridAvd->verticalHeader()->defaultSectionSize();
    const bool both = height() - form >= (fewestRows + 2) * row; // with the titles and the scroll bar
    ui->ScrollFormular->setVisible(!table || both);
    ui->DBGridAvd->setVisible(table);
    if (table && both)
        ui->Delare->setSizes({form, height() - form});
    SetNyAvd();
    if (table)
        ui->DBGridAvd->setFocus();
    else
        keys_->focusNumber();
}

void TFormMdiFplAvd::leaveTable() {
    if (ui->ScrollFormular->isHidden())
        MenuListaFormularClick();
}

bool TFormMdiFplAvd::showTyped() {
    if (!keys_->makingNewStand())
        return keys_->goToTyped();
    SetNyAvd(); // the new one is not made
    VisaStatusrad();
    return false;
}

void TFormMdiFplAvd::beginNewStand() {
    if (mendFirst())
        return;
    if (stands().isEditing())
        stands().post();
    keys_->beginNewStand();
}

void TFormMdiFplAvd::rowsChanged() {
    steps_.forget(); // others may be shown, or have other numbers
    if (stands().isFiltered() || counted_ != plan().AvdAntal())
        VisaStatusrad();
}

// Only looks: the stand being edited stays so.
void TFormMdiFplAvd::VisaStatusrad() {
    TMainForm* main = MainForm();
    if (!main || currentWindow != this || !stands().isOpen())
        return;
    const Table& property = plan().TableFAST;
    main->setStatus(0, property.record().isEmpty() ? session_.project.property : property.row<Fast>().DRIVENHET.text());
    main->setStatus(1, session_.project.year);
    const int mode = FastAvtTyp(plan());
    RegisterWalk walk(stands(), RegisterWalk::Shown);
    const auto place = [&](bool found, const char* text) {
        if (!found)
            return QString();
        const StandKey key = StandKey::of(walk.row<Avd>());
        return QString::fromUtf8(text).arg(key.part(StandKey::SKIFTE), AvdNrText(key, mode));
    };
    main->setStatus(2, place(walk.next(), "Från: Skifte %1 Bestånd %2"));
    walk.restart();
    main->setStatus(3, place(walk.previous(), "Till: Skifte %1 Bestånd %2"));
    counted_ = plan().AvdAntal();
    main->setStatus(4, stands().isFiltered()
                           ? QStringLiteral("Antal %1 av %2 valda").arg(AntalBestand(plan())).arg(counted_)
                           : QStringLiteral("Antal %1").arg(counted_));
}

bool TFormMdiFplAvd::ByggAvdNrLista() {
    return steps_.build(plan());
}

bool TFormMdiFplAvd::stepByNumber(int direction) {
    if (!hasStand() || !ByggAvdNrLista())
        return false;
    if (const QString key = steps_.next(StandKey::of(stand()), direction, plan()); !key.isEmpty())
        FindHelaNyckel(key, plan());
    return true;
}

// ---- menu and size -------------------------------------------------------------------------------------------------

// The main window's commands have the keys; this menu shows them.
void TFormMdiFplAvd::buildMenu() {
    const auto add = [this](const char* name, const char* text, const char* hint, std::function<void()> run) {
        QAction* action = PopupMenuSok->addAction(QString::fromUtf8(text));
        action->setObjectName(QString::fromLatin1(name));
        action->setToolTip(QString::fromUtf8(hint));
        connect(action, &QAction::triggered, this, run);
    };
    add("MenuPopFormularLista", "Välj lista/formulär\tF6", "växla mellan formulär och tabell",
        [this] { MenuListaFormularClick(); });
    add("MenuPopSpara", "Uppdatera bestånd\tF2", "Spara ändringar till databas", [this] { MenuSparaClick(); });
    add("MenuPopAngra", "Ångra\tCtrl+Z", "Beståndet som det var när det visades", [this] { undo(); });
    add("MenuPopSkrivUt", "Dumpa fönster till skrivaren\tCtrl+P", "", [this] { PrintForm(this); });
    for (QWidget* field : findChildren<QWidget*>())
        field->installEventFilter(this);
}

bool TFormMdiFplAvd::eventFilter(QObject* object, QEvent* event) {
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    if (key == Qt::Key_Escape && keys_->makingNewStand()) {
        SetNyAvd();
        return true;
    }
    // An entry that its field refuses is mended on its own page. All keys that a field leaves get to the pages, also
    // the Shift of a capital.
    const bool otherPage = object == ui->PageControl1->tabBar()
                               ? event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Shortcut ||
                                     event->type() == QEvent::Wheel
                               : object == ui->PageControl1 && (key == Qt::Key_Tab || key == Qt::Key_Backtab);
    if (QWidget* field = focus_->current(); otherPage && field && binder_->holdsTyped(field))
        if (event->type() == QEvent::MouseButtonPress || !binder_->tryStore(field)) // a click has left the field before
            return true;
    // In a field that nothing was typed in, Ctrl+Z is the window's.
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent*>(event)->matches(QKeySequence::Undo)) {
        const auto* combo = qobject_cast<QComboBox*>(object);
        const auto* line = combo ? combo->lineEdit() : qobject_cast<QLineEdit*>(object);
        if (line && !line->isModified()) {
            event->ignore();
            return true;
        }
    }
    // A page chosen with its letter is where the user wants to write.
    if (event->type() == QEvent::Shortcut && object == ui->PageControl1->tabBar())
        QTimer::singleShot(0, this, [this] {
            QWidget* page = ui->PageControl1->currentWidget();
            if (QWidget* first = nextField(page, page))
                first->setFocus(Qt::TabFocusReason);
        });
    if (event->type() != QEvent::ContextMenu)
        return false;
    auto* field = qobject_cast<QWidget*>(object);
    if (!field || ui->DBGridAvd == field || ui->DBGridAvd->isAncestorOf(field))
        return false;
    showPopup(field, static_cast<QContextMenuEvent*>(event)->globalPos());
    return true;
}

void TFormMdiFplAvd::showPopup(QWidget* field, const QPoint& at) {
    if (field->focusPolicy() != Qt::NoFocus)
        field->setFocus(Qt::MouseFocusReason);
    std::unique_ptr<QMenu> editing;
    if (auto* line = qobject_cast<QLineEdit*>(field))
        editing.reset(line->createStandardContextMenu());
    if (!editing) {
        PopupMenuSok->exec(at);
        return;
    }
    Q_EMIT PopupMenuSok->aboutToShow(); // whoever enables its commands
    QAction* first = editing->actions().value(0);
    editing->insertActions(first, PopupMenuSok->actions());
    editing->insertSeparator(first);
    editing->exec(at);
}

void TFormMdiFplAvd::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    fitText();
}

void TFormMdiFplAvd::fitText() {
    if (!resize_)
        return;
    const auto diagonal = [](const QSizeF& size) { return std::hypot(size.width(), size.height()); };
    // As the diagonal grows, but never so much that the form no longer fits.
    const double fits = std::min(width() / resize_->made.width(), height() / resize_->made.height());
    const double factor =
        standSettings().autoresize ? std::min(diagonal(size()) / diagonal(resize_->made), std::max(fits, 0.6)) : 1;
    QFont scaled = font();
    const double points = std::round(resize_->points * factor * 2) / 2;
    if (points == scaled.pointSizeF())
        return;
    scaled.setPointSizeF(points);
    setFont(scaled);
    setFieldWidths(this);
}

// ---- for the rest of the program -----------------------------------------------------------------------------------

TFormMdiFplAvd* AktuelltAvdFonster() {
    return currentWindow;
}

bool mayLeaveCurrentStand() {
    return !currentWindow || currentWindow->mayLeaveStand();
}

void UppdateraAktivtAvdFonster() {
    if (currentWindow)
        currentWindow->SetNyAvd();
}

bool ByggAvdNrListaAktivt() {
    return currentWindow && !currentWindow->stands().controlsDisabled() && currentWindow->ByggAvdNrLista();
}
