#include "plan/stands/history/HistoryPage.h"

#include "common/StandAreas.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/economy/VolumeQuestion.h"
#include "plan/stands/measures/Measures.h"
#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/FormBinder.h"
#include "ui_FplAvd.h"
#include "ui_HistoryPage.h"

#include <QHeaderView>
#include <QTimer>

static QString withoutCode() {
    return QStringLiteral("Du har skapat ett historikvärde utan att ange någon kod\r\n"
                          "Ta bort historiken eller lägg in en åtgärd, tack");
}

// What was taken from the stand's volume is not put back: trees may have been measured since.
static void sayVolumeStays() {
    messages().info(QStringLiteral("Beståndets volym ändras inte. Om uttaget har dragits av från den får du rätta den "
                                   "själv."));
}

HistoryPage::HistoryPage(TFormMdiFplAvd& window) : StandPart(window), ui_(std::make_unique<Ui::HistoryPage>()) {
    QWidget* page = window.page(StandPage::Historik);
    ui_->setupUi(page);
    Table& history = window.plan().TableHIS;
    for (QRadioButton* scope : {ui_->hisVisaBestand, ui_->hisVisaFastighet})
        connect(scope, &QRadioButton::clicked, this, [this] { hisVisaClick(); });
    connect(ui_->Buttonhislaggtill, &QPushButton::clicked, this, [this] { ButtonhislaggtillClick(); });
    connect(ui_->ButtonHisSave, &QPushButton::clicked, this, [this] { ButtonHisSaveClick(); });
    connect(ui_->ButtonHisTabort, &QPushButton::clicked, this, [this] { ButtonHisTabortClick(); });
    ui_->DBGridHistorik->horizontalHeader()->setStretchLastSection(true);
    // Whoever moves to another stand stores the row. One that does not say what was done keeps the user here.
    history.onBeforePost = [this, &history] {
        if (history.row<Historik>().HISKOD < 1)
            throw RegisterError(RegisterStatus::InvalidKey, withoutCode());
        if (history.state() != Table::State::Insert || !newRowOf_)
            return;
        RegisterWalk stand(this->window().stands()); // others may have given it another number since the row was begun
        if (!stand.goTo(newRowOf_))
            throw RegisterError(RegisterStatus::InvalidPosition,
                                QStringLiteral("Någon annan har tagit bort beståndet."));
        StandKey::ofRecord(stand.record()).store(history.editRecord().data());
    };
    connect(&history, &Table::recordChanged, this, [this] { refresh(); });
    connect(&history, &Table::stateChanged, this, [this] { refresh(); });
    history.onNewRecord = [this] { newRow(); };
    FocusWatch& focus = window.focus();
    focus.onEnter(ui_->cbHiskod,
                  [this, &history] { savedCode_ = history.isEmpty() ? 0 : history.row<Historik>().HISKOD; });
    focus.onExit(ui_->cbHiskod, [this](const FieldExit& exit) { cbHiskodExit(exit.changed); });
    focus.onExit(page, [this](const FieldExit&) { TabSheetHistorikExit(); });
    hisVisaClick();
}

HistoryPage::~HistoryPage() {
    window().plan().TableHIS.disconnect(this);
    window().plan().TableHIS.onNewRecord = nullptr;
    window().plan().TableHIS.onBeforePost = nullptr;
    window().plan().TableHIS.setMaster(nullptr);
}

void HistoryPage::propertyChanged() {
    hisVisaClick();
}

void HistoryPage::refresh() {
    const Table& history = window().plan().TableHIS;
    const bool any = history.isOpen() && !history.isEmpty();
    window().markPage(StandPage::Historik, any && history.row<Historik>().HISKOD != 0);
    ui_->ButtonHisTabort->setEnabled(any);
    ui_->ButtonHisSave->setEnabled(any);
    for (QWidget* field : std::initializer_list<QWidget*>{ui_->cbHiskod, ui_->DateHisdate, ui_->DBEditHisAreal,
                                                          ui_->DBEditHisVolym, ui_->cbHisEnhet, ui_->DBEditHisNotering})
        field->setEnabled(any);
}

void HistoryPage::hisVisaClick() {
    const bool ofStand = ui_->hisVisaBestand->isChecked();
    Table& history = window().plan().TableHIS;
    if ((history.master() != nullptr) != ofStand)
        history.setMaster(ofStand ? &window().stands() : nullptr);
    QStringList columns{QStringLiteral("HISDATE"), QStringLiteral("HISKOD"), QStringLiteral("AREAL"),
                        QStringLiteral("VOLYM"),   QStringLiteral("ENHET"),  QStringLiteral("NOTERING")};
    if (!ofStand)
        columns = QStringList{QStringLiteral("SKIFTE"), QStringLiteral("AVDNR")} + columns;
    if (ui_->DBGridHistorik->columns() != columns)
        ui_->DBGridHistorik->setColumns(columns);
    ui_->Buttonhislaggtill->setEnabled(ofStand);
    refresh();
}

void HistoryPage::ButtonhislaggtillClick() {
    if (!window().hasStand() || !window().followOthers())
        return;
    window().plan().TableHIS.insert();
    ui_->cbHiskod->setFocus();
}

// Not yet the user's own: a new row that nothing was written in goes when the stand is left.
void HistoryPage::newRow() {
    Table& history = window().plan().TableHIS;
    const Avd& stand = window().stand();
    newRowOf_ = window().stands().position();
    window().plan().currentKey().store(history.editRecord().data());
    history.editRow<Historik>().AREAL = float(StandAreas::productive(stand));
    history.editRow<Historik>().HISDATE.set(QDate::currentDate());
}

void HistoryPage::cbHiskodExit(bool changed) {
    Table& history = window().plan().TableHIS;
    if (!changed || history.isEmpty())
        return;
    const int code = history.row<Historik>().HISKOD;
    const MeasureInfo measure = measureOf(code, window().plan());
    history.edit();
    if (code != 0 && measure.name.isEmpty()) {
        history.field(u"HISKOD").setInteger(savedCode_);
        window().leaveTable();
        ui_->cbHiskod->setFocus();
        messages().info(QStringLiteral("Felaktig kod"));
        return;
    }
    history.field(u"ENHET").setInteger(measure.unit);
}

void HistoryPage::takeVolume(Avd& stand, double harvested) {
    const double area = StandAreas::productive(stand), left = stand.VOLTOT - harvested;
    stand.VOLTOT = left < 0.5 ? 0 : float(left); // whole cubic metres are shown, and typed
    stand.VOLHA = area > 0 ? qint16(std::min(Numbers::roundHalfAway(stand.VOLTOT / area), 32767.0)) : 0;
}

QDate HistoryPage::latest() const {
    QDate latest;
    const Table& history = window().plan().TableHIS;
    const StandKey key = StandKey::of(window().stand());
    for (RegisterWalk walk(history); walk.next();)
        if (StandKey::ofRecord(walk.record()) == key)
            latest = std::max(latest, walk.row<Historik>().HISDATE.date());
    return latest;
}

void HistoryPage::markStand(bool hasHistory) {
    constexpr int mark = 2;
    Table& stands = window().stands();
    const int before = window().stand().anvh[4], after = hasHistory ? before | mark : before & ~mark;
    if (!standSettings().anvH5Slask || before == after)
        return;
    stands.edit();
    stands.field(u"anvh5").setInteger(after);
}

void HistoryPage::ButtonHisSaveClick() {
    TDataModule1& plan = window().plan();
    Table& history = plan.TableHIS;
    if (history.isEmpty())
        return;
    if (QWidget* field = window().focus().current(); field && !window().binder().tryStore(field))
        return;
    if (history.row<Historik>().HISKOD < 1) {
        ui_->cbHiskod->setFocus();
        ShowError(QStringLiteral("Du måste ange en åtgärd..."));
        return;
    }
    if (!history.isEditing())
        return;
    const Historik row = history.row<Historik>();
    // A row that is only mended takes no more than what has been added to it.
    const double before =
        history.state() == Table::State::Insert ? 0 : rowOf<Historik>(history.cursor().record()).VOLYM;
    const double volume = row.VOLYM - before;
    history.post();
    if (volume < 0)
        sayVolumeStays();
    // Shown for the whole property, the row may be another stand's.
    if (!window().hasStand() || !(StandKey::ofRecord(history.record()) == plan.currentKey()))
        return;

    Table& stands = window().stands();
    stands.edit();
    const bool harvested = volume > 0 && FragaUppdateraVolym(StandAreas::productive(window().stand()),
                                                             window().stand().VOLTOT, row.AREAL, volume);
    if (harvested) {
        // What the mill has measured is never just what the plan had.
        const double nearlyAll = window().stand().VOLTOT / 5;
        takeVolume(stands.editRow<Avd>(), volume);
        const double left = window().stand().VOLTOT;
        const QString done =
            left > 0 ? QStringLiteral("Av virket i beståndet är %1 m³sk kvar.").arg(Numbers::formatFixedSv(left, 0))
                     : QStringLiteral("Allt virke i beståndet är avverkat.");
        if (left <= nearlyAll &&
            messages().ask(done +
                           QStringLiteral(" Vill du göra det till kalmark, utan träd och planerad avverkning och "
                                          "med åldern 0?")) == Answer::Yes) {
            Avd& stand = stands.editRow<Avd>();
            makeBareLand(stand);
            for (int slot = Measures::slots; slot-- > 0;)
                if (measureOf(stand.CUT[slot], plan).isFelling())
                    Measures::takeOut(stand, slot);
        }
        window().setCalculationDue();
    }
    markStand(true);
    stands.field(u"ADATE").setDate(latest());
    stands.recordTouched();
    plan.stampNextPost = harvested;
    stands.post();
    plan.stampNextPost = true; // also when nothing had to be written
    window().UppdateraBeroende();
}

void HistoryPage::ButtonHisTabortClick() {
    Table& history = window().plan().TableHIS;
    if (history.isEmpty() && !history.isEditing())
        return;
    if (history.state() == Table::State::Insert)
        return history.cancel();
    const QByteArray record = history.cursor().record();
    const Historik& row = rowOf<Historik>(record);
    history.remove();
    if (Table& stands = window().stands();
        window().hasStand() && StandKey::ofRecord(record) == StandKey::of(window().stand())) {
        if (!latest().isValid())
            markStand(false);
        if (row.HISDATE.date() == window().stand().ADATE.date()) {
            stands.edit();
            stands.field(u"ADATE").setDate(latest());
        }
        if (stands.isEditing())
            stands.post();
    }
    if (row.VOLYM > 0)
        sayVolumeStays();
}

// A row that says nothing of what was done is not left behind.
void HistoryPage::TabSheetHistorikExit() {
    const Table& history = window().plan().TableHIS;
    const bool unsaved = history.state() == Table::State::Insert || (history.isEditing() && history.isModified());
    if (!unsaved || history.row<Historik>().HISKOD != 0)
        return;
    // When the other page has come to the front; the focus is on its way there now.
    QTimer::singleShot(0, this, [this, &history] {
        if (!history.isEditing())
            return;
        window().ui->PageControl1->setCurrentWidget(window().page(StandPage::Historik));
        ui_->ButtonHisTabort->setFocus();
        ShowError(withoutCode());
    });
}
