#include "plan/stands/adjust/BudgetPage.h"
#include "common/records/Avd.h"
#include "plan/stands/adjust/Budget.h"
#include "plan/stands/adjust/ChangeStands.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/Application.h"
#include "ui_BudgetPage.h"

BudgetPage::BudgetPage(QWidget* parent) : QWidget(parent), ui_(std::make_unique<Ui::BudgetPage>()) {
    ui_->setupUi(this);
    ui_->RadioForstaAtgard->setChecked(true);
    ui_->EditTrakt->setMaxLength(12);
    for (QAbstractButton* button : findChildren<QAbstractButton*>())
        if (button->isCheckable())
            connect(button, &QAbstractButton::toggled, this, &BudgetPage::UppdateraBudgetKontroller);
    connect(ui_->ComboBoxAtgard, &QComboBox::currentIndexChanged, this, &BudgetPage::UppdateraBudgetKontroller);
    connect(ui_->EditTrakt, &QLineEdit::textChanged, this, &BudgetPage::UppdateraBudgetKontroller);
    connect(ui_->ListBoxTrakter, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem* item) { ui_->EditTrakt->setText(item->text()); });
    connect(ui_->ButtonUppdateraTrakter, &QPushButton::clicked, this, [this] { readTrakter(); });
    UppdateraBudgetKontroller();
}

BudgetPage::~BudgetPage() = default;

bool BudgetPage::isActive() const {
    return ui_->CheckBoxBudget->isChecked();
}

void BudgetPage::propertyChanged() {
    ui_->ListBoxTrakter->clear();
    ui_->ComboBoxAtgard->clear();
    if (isVisible())
        entered();
}

void BudgetPage::entered() {
    if (ui_->ListBoxTrakter->count() == 0)
        readTrakter();
    if (ui_->ComboBoxAtgard->count() == 0) {
        ui_->ComboBoxAtgard->addItem(QStringLiteral("  "), 0);
        for (const MeasureInfo& measure : measures(DataModule1()))
            ui_->ComboBoxAtgard->addItem(measure.name, measure.code);
    }
    UppdateraBudgetKontroller();
}

void BudgetPage::readTrakter() {
    const WaitCursor waiting;
    ui_->ListBoxTrakter->clear();
    ui_->ListBoxTrakter->addItems(LasBefintligaTrakter(DataModule1()));
    ui_->ListBoxTrakter->setCurrentRow(ui_->ListBoxTrakter->count() - 1);
    UppdateraBudgetKontroller();
}

void BudgetPage::UppdateraBudgetKontroller() {
    const bool budget = isActive(), plan = budget && ui_->CheckBoxEnligtPlan->isChecked(),
               trakt = budget && ui_->CheckBoxTrakt->isChecked();
    ui_->PanelBudget->setEnabled(budget);
    ui_->PanelTrakt->setEnabled(trakt);
    ui_->PanelPlan->setEnabled(plan);
    ui_->PanelEgen->setEnabled(!plan);
    const bool felling = measureOf(ui_->ComboBoxAtgard->currentData().toInt(), DataModule1()).isFelling();
    ui_->EditUttag->setEnabled(budget && !plan && felling);
    ui_->LabelUttag->setEnabled(ui_->EditUttag->isEnabled());
    const QString typed = ui_->EditTrakt->text().trimmed();
    ui_->LabelNyTrakt->setVisible(
        trakt && !typed.isEmpty() &&
        ui_->ListBoxTrakter->findItems(TraktText(typed).trimmed(), Qt::MatchFixedString).isEmpty());
    Q_EMIT changed();
}

// Stands where the budget takes the place of another measure, or of a later time, in the plan.
static qint64 replacedPlans(const Budget& budget, TDataModule1& plan) {
    qint64 count = 0;
    for (RegisterWalk walk(plan.TableAVD, RegisterWalk::Shown); walk.next();) {
        const Avd planned = walk.row<Avd>();
        Avd stand = planned;
        budget.SattBudgetAtgard(stand);
        bool replaced = false;
        for (int slot = 0; slot < 4; ++slot)
            replaced |= planned.CUT[slot] > 0 && (stand.CUT[slot] != planned.CUT[slot] ||
                                                  (planned.PRI[slot] > 1 && stand.PRI[slot] != planned.PRI[slot]));
        count += replaced;
    }
    return count;
}

bool BudgetPage::SkrivBudget() {
    entered();
    Budget budget(DataModule1());
    if (ui_->EditUttag->isEnabled()) {
        budget.uttag = Numbers::parseIntOr(ui_->EditUttag->text(), 0);
        if (budget.uttag < 1 || budget.uttag > 100) {
            ShowError(QStringLiteral("Du måste ange en uttagsprocent!"));
            return false;
        }
    }
    budget.enligtPlan = ui_->CheckBoxEnligtPlan->isChecked();
    budget.alla = ui_->RadioAllaAtgarder->isChecked();
    budget.oavsettTid = ui_->CheckBoxAvenOm->isChecked();
    budget.egen = measureOf(ui_->ComboBoxAtgard->currentData().toInt(), DataModule1());
    budget.komplettera = ui_->CheckBoxKomplettera->isChecked();
    const QString trakt = ui_->PanelTrakt->isEnabled() ? ui_->EditTrakt->text().trimmed() : QString();
    if (const qint64 count = replacedPlans(budget, DataModule1());
        count > 0 && messages().ask(QStringLiteral("Budgetens åtgärder får tidpunkt 1. I %1 bestånd ersätter de en "
                                                   "annan åtgärd eller en senare tidpunkt i planen.\n\n"
                                                   "Vill du fortsätta?")
                                        .arg(count)) != Answer::Yes)
        return false;

    ui_->ListBoxFel->clear();
    QStringList faults;
    const bool written = changeStands(
        QStringLiteral("Skriver budget"),
        [&](QByteArray& record) {
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            if (const QString fault = budget.SattBudgetAtgard(stand); !fault.isEmpty())
                faults << QStringLiteral("%1.%2: \"%3\"")
                              .arg(stand.AVDNR.text().trimmed(), stand.AVDDEL.text().trimmed(), fault);
            if (!trakt.isEmpty())
                stand.TRAKT.set(TraktText(trakt));
        },
        DataModule1());
    if (!written)
        return false;
    ui_->ListBoxFel->addItems(faults);
    if (!trakt.isEmpty())
        readTrakter();
    return true;
}
