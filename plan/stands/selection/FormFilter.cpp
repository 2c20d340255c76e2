#include "plan/stands/selection/FormFilter.h"
#include "common/MapAreaCodes.h"
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/StandMap.h"
#include "plan/stands/adjust/BudgetPage.h"
#include "plan/stands/selection/ConditionText.h"
#include "plan/stands/selection/SelectionFile.h"
#include "plan/stands/settings/StandSettings.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"
#include "ui_FormFilter.h"

#include <QCloseEvent>
#include <QPointer>
#include <QScopedValueRollback>

namespace {

const QString caption = QStringLiteral("Filter (urval)");
const QString onlyMarked = QStringLiteral("(MARK)");
enum ThemeMap { NoColour, Colour, AddColour }; // lines of ComboBoxTemakarta

QString countText(qint64 stands, double area) {
    return QStringLiteral("Antal bestånd: %1  Areal: %2 ha").arg(stands).arg(Numbers::formatFixedSv(area, 2));
}

} // namespace

TFormFilter::TFormFilter(QWidget* parent)
    : QMainWindow(parent, Qt::Window), ui(std::make_unique<Ui::FormFilter>()), budget_(new BudgetPage) {
    ui->setupUi(this);
    ui->PageControl1->addTab(budget_, QStringLiteral("Budget"));
    ui->ButtonFilterAv->setIcon(icon(QStringLiteral("filter")));
    ui->LabelBudgetAktiv->setStyleSheet(QStringLiteral("background: #ffe08a; color: black; font-weight: bold"));
    ui->DBNavigator->setVisibleButtons(
        {TableNavigator::First, TableNavigator::Prior, TableNavigator::Next, TableNavigator::Last});
    ui->CheckBoxSnabb->setChecked(ReadSetting(QStringLiteral("Urval\\Snabb"), QStringLiteral("0")) == u'1');
    ui->CheckBoxKarta->setChecked(ReadSetting(QStringLiteral("Urval\\Visa Karta"), QStringLiteral("1")) == u'1');
    ui->ComboBoxTemakarta->setCurrentIndex(
        ui->CheckBoxKarta->isChecked()
            ? std::clamp(ReadSetting(QStringLiteral("Urval\\Temakarta"), QStringLiteral("1")).toInt(), 0, 2)
            : int(Colour));

    connect(ui->EditTitel, &QLineEdit::textEdited, this, [this] { setChanged(); });
    connect(ui->ComboBoxFargKod, &QComboBox::activated, this, [this] {
        if (ui->ComboBoxFargKod->currentData().toInt() == 0) // not a colour
            ui->ComboBoxFargKod->setCurrentIndex(std::max(ui->ComboBoxFargKod->findData(1), 0));
        setChanged();
    });
    connect(ui->EditVillkor, &QPlainTextEdit::textChanged, this, &TFormFilter::EditVillkorChange);
    connect(ui->lbDisplayName, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem* item) { insertField(item->text()); });
    connect(ui->lbValues, &QListWidget::itemClicked, this,
            [this](const QListWidgetItem* item) { insertValue(item->data(Qt::UserRole).toString()); });
    connect(ui->ListBoxUrval, &QListWidget::itemClicked, this, [this](const QListWidgetItem* item) {
        InfogaText(QStringLiteral("(URVAL=\"%1\") ").arg(item->text()), true);
    });
    for (QPushButton* sign : {ui->ButtonMindre, ui->ButtonOlika, ui->ButtonLika, ui->ButtonStorre})
        connect(sign, &QPushButton::clicked, this, [this, sign] { insertSign(sign->text()); });
    for (QPushButton* sign : {ui->ButtonVanster, ui->ButtonHoger})
        connect(sign, &QPushButton::clicked, this, [this, sign] { InfogaText(sign->text()); });
    for (QPushButton* word : {ui->ButtonOch, ui->ButtonEller, ui->ButtonInte})
        connect(word, &QPushButton::clicked, this, [this, word] { InfogaText(word->text() + u' ', true); });
    connect(ui->ButtonMarkerade, &QPushButton::clicked, this, [this] { InfogaText(onlyMarked + u' ', true); });
    connect(ui->ButtonIngaVillkor, &QPushButton::clicked, this, [this] { setCondition({}); });
    connect(ui->ButtonSkapaLista, &QPushButton::clicked, this, [this] { SkapaLista(); });
    for (QWidget* control : ui->TabSheetVillkor->findChildren<QWidget*>())
        if (qobject_cast<QPushButton*>(control) || qobject_cast<QListWidget*>(control))
            control->installEventFilter(this);

    MarkedStands* marked = ui->StringGridMark;
    connect(ui->ButtonMarkLaggTill, &QPushButton::clicked, this, &TFormFilter::ButtonMarkLaggTillClick);
    connect(ui->ButtonMarkTaBort, &QPushButton::clicked, this, [marked] {
        standMap().clearMarkedStand();
        marked->removeCurrent();
    });
    connect(ui->ButtonMarkTaBortAlla, &QPushButton::clicked, this, [marked] {
        standMap().clearMarkedStand();
        marked->clearStands();
    });
    connect(marked, &MarkedStands::changed, this, &TFormFilter::marksChanged);
    connect(marked, &QTableWidget::cellClicked, this, [this] { showMarked(); });
    ui->DBNavigator->mayMove = mayLeaveCurrentStand;
    connect(ui->DBNavigator, &TableNavigator::clicked, this, [this] { showCurrentStand(); });

    connect(ui->CheckBoxKarta, &QCheckBox::toggled, this, &TFormFilter::UppdateraKnappar);
    connect(ui->ButtonFilterAv, &QToolButton::clicked, this, [this](bool on) {
        if (!hasSelection(DataModule1()))
            MenuVerkstallClick(); // nothing has been applied yet
        else if (mayLeaveCurrentStand() && !switchSelection(on, DataModule1()))
            ShowInfo(QStringLiteral("Hittade inga poster som uppfyller villkoren."));
        showCurrentStand();
    });
    connect(ui->PageControl1, &QTabWidget::currentChanged, this, [this] {
        if (ui->PageControl1->currentWidget() == budget_)
            budget_->entered();
        UppdateraKnappar();
    });
    connect(budget_, &BudgetPage::changed, this, &TFormFilter::UppdateraKnappar);

    connect(ui->MenuNy, &QAction::triggered, this, &TFormFilter::MenuNyClick);
    connect(ui->MenuOppna, &QAction::triggered, this, &TFormFilter::MenuOppnaClick);
    connect(ui->MenuSparaSom, &QAction::triggered, this, &TFormFilter::MenuSparaSomClick);
    connect(ui->ButtonSparaSom, &QPushButton::clicked, this, &TFormFilter::MenuSparaSomClick);
    connect(ui->MenuStang, &QAction::triggered, this, &QWidget::close);
    connect(ui->ButtonStang, &QPushButton::clicked, this, &QWidget::close);
    connect(ui->MenuVerkstall, &QAction::triggered, this, &TFormFilter::MenuVerkstallClick);
    connect(ui->ButtonVerkstall, &QPushButton::clicked, this, &TFormFilter::MenuVerkstallClick);
    connect(ui->MenuTemakarta, &QAction::triggered, this, [] { standMap().defineTheme(); });

    PlanApp::onChange(this, [this] { QMetaObject::invokeMethod(this, &TFormFilter::follow, Qt::QueuedConnection); });
    RestoreFormPos(this);
    RestoreGridColWidths(this, marked, QStringLiteral("Grid Widths"));
    UppdateraKnappar();
}

TFormFilter::~TFormFilter() {
    SaveFormPos(this);
    SaveGridColWidths(this, ui->StringGridMark, QStringLiteral("Grid Widths"));
}

TFormFilter& FormFilter() {
    static QPointer<TFormFilter> window;
    if (!window)
        window = new TFormFilter(MainForm());
    return *window;
}

void TFormFilter::visa() {
    ui->PageControl1->setCurrentWidget(ui->TabSheetVillkor);
    ui->MenuTemakarta->setEnabled(standMap().open(false));
    propertyChanged();
    bringToFront(this);
    ui->EditVillkor->setFocus();
}

// ---- the property --------------------------------------------------------------------------------------------------

// Once it has settled: another property is in front, or none any more.
void TFormFilter::follow() {
    if (!DataModule1().isOpen())
        hide();
    else if (isVisible())
        propertyChanged();
}

void TFormFilter::propertyChanged() {
    fields_ = selectionFields(DataModule1());
    ui->lbDisplayName->clear();
    for (const SelectionField& field : fields_)
        ui->lbDisplayName->addItem(field.name);
    ui->lbValues->clear();
    Table& stands = DataModule1().TableAVD;
    ui->DBNavigator->setTable(&stands);
    TDataModule1* plan = &DataModule1();
    // What is marked has followed the numbers with the window before. This one may not have heard of them yet.
    if (followed_)
        followed_->followNumbers();
    for (const QMetaObject::Connection& connection : following_)
        disconnect(connection);
    plan->followNumbers();
    followed_ = plan;
    following_ = {connect(&stands, &Table::rowsChanged, this,
                          [this, &stands] { ui->ButtonFilterAv->setChecked(stands.isFiltered()); }),
                  connect(plan, &TDataModule1::keysChanged, this, &TFormFilter::keysChanged),
                  connect(plan, &TDataModule1::closed, this, &TFormFilter::follow, Qt::QueuedConnection)};
    listStored();
    fillColours();
    budget_->propertyChanged();
    keysChanged({});               // the same numbers may be other stands
    const bool changed = changed_; // only what the names in it mean may be another
    EditVillkorChange();
    setChanged(changed);
}

void TFormFilter::keysChanged(const QHash<StandKey, StandKey>& newKeys) {
    QStringList marked;
    for (const QString& key : ui->StringGridMark->keys())
        if (const StandKey now = newKeys.value(StandKey(key), StandKey(key)); now != StandKey())
            marked << now.text();
    const bool changed = changed_; // the file follows too
    ui->StringGridMark->setStands(marked);
    setChanged(changed);
}

void TFormFilter::listStored() {
    ui->ListBoxUrval->clear();
    ui->ListBoxUrval->addItems(lagradeUrval(DataModule1()));
}

void TFormFilter::fillColours() {
    QComboBox* box = ui->ComboBoxFargKod;
    const int chosen = box->count() ? box->currentData().toInt() : MapAreaCodes::selection;
    showAreaCodes(*box, chosen);
}

const SelectionField* TFormFilter::fieldOf(const QString& name) const {
    const auto found = std::find_if(fields_.begin(), fields_.end(),
                                    [&](const SelectionField& field) { return Text::sameText(field.name, name); });
    return found == fields_.end() ? nullptr : &*found;
}

// ---- the condition -------------------------------------------------------------------------------------------------

QString TFormFilter::condition() const {
    return ui->EditVillkor->toPlainText();
}

void TFormFilter::setCondition(const QString& text) {
    QTextCursor all(ui->EditVillkor->document());
    all.select(QTextCursor::Document);
    all.insertText(text); // so that it can be undone
}

void TFormFilter::EditVillkorChange() {
    SelectionFault fault;
    hint_.clear();
    try {
        QStringList stored;
        TUrval compiled = KompileraUrval(condition(), fields_, &stored, DataModule1());
        valid_ = true;
        if (!compiled.unquoted.isEmpty())
            hint_ = QStringLiteral("\nUtan citattecken räknas det som koden 0. Skriv \"%1\"")
                        .arg(compiled.unquoted.remove(u'\'').remove(u'"'));
        ui->LabelKompOk->setText(QStringLiteral("OK") + hint_);
    } catch (const SelectionFault& found) {
        fault = found;
        valid_ = false;
        ui->LabelKompOk->setText(fault.text.isEmpty() ? QString() : faultText(fault));
    }
    markFault(fault);
    setChanged();
}

QString TFormFilter::faultText(const SelectionFault& fault) const {
    const QString help = faultHelp(fault.text, condition(), fault.place);
    return QStringLiteral("Fel: ") + fault.text + (help.isEmpty() ? QString() : u'\n' + help);
}

void TFormFilter::markFault(const SelectionFault& fault) {
    QList<QTextEdit::ExtraSelection> marks;
    if (fault.place >= 0) {
        QTextEdit::ExtraSelection mark;
        mark.cursor = QTextCursor(ui->EditVillkor->document());
        const int last = ui->EditVillkor->document()->characterCount() - 1;
        mark.cursor.setPosition(std::clamp(fault.place, 0, std::max(last - 1, 0)));
        mark.cursor.movePosition(QTextCursor::NextCharacter, QTextCursor::KeepAnchor);
        if (mark.cursor.selectedText().at(0).isLetterOrNumber())
            mark.cursor.movePosition(QTextCursor::EndOfWord, QTextCursor::KeepAnchor);
        mark.format.setUnderlineStyle(QTextCharFormat::WaveUnderline);
        mark.format.setUnderlineColor(Qt::red);
        mark.format.setBackground(QColor(255, 225, 225));
        marks << mark;
    }
    ui->EditVillkor->setExtraSelections(marks);
}

void TFormFilter::InfogaText(const QString& text, bool joined, int back) {
    QTextCursor cursor = ui->EditVillkor->textCursor();
    cursor.removeSelectedText();
    ConditionText written{condition(), cursor.position()};
    written.InfogaText(text, joined);
    setCondition(written.text);
    cursor.setPosition(written.cursor - back);
    ui->EditVillkor->setTextCursor(cursor);
    ui->EditVillkor->setFocus();
}

void TFormFilter::insertField(const QString& name) {
    InfogaText(u'(' + name + QStringLiteral(") "), true, 2);
    showValues(name);
}

void TFormFilter::showValues(const QString& name) {
    ui->lbValues->clear();
    const SelectionField* field = fieldOf(name);
    const Choices* choices = field ? DataModule1().choicesOf(*field->field) : nullptr;
    if (!choices)
        return;
    for (const Choice& choice : *choices) {
        auto* item = new QListWidgetItem(choice.text, ui->lbValues);
        // Text fields hold the code itself.
        item->setData(Qt::UserRole, choice.code.typeId() == QMetaType::QString ? choice.code.toString() : choice.text);
    }
}

void TFormFilter::insertSign(const QString& sign) {
    const ConditionText written{condition(), ui->EditVillkor->textCursor().position()};
    const SelectionField* field = fieldOf(written.wordBefore());
    const bool text = field && (field->field->definition().isText() || isCodeField(*field->field, DataModule1()));
    // Between the quotes when the value is a text.
    InfogaText(text ? sign + QStringLiteral("\"\"") : sign, false, text ? 1 : 0);
}

void TFormFilter::insertValue(const QString& value) {
    const int cursor = ui->EditVillkor->textCursor().selectionStart();
    const QChar before = cursor > 0 ? condition().at(cursor - 1) : QChar(u' ');
    if (before == u'"')
        InfogaText(value);
    else if (QStringView(u"<>=").contains(before))
        InfogaText(u'"' + value + u'"');
    else
        InfogaText(QStringLiteral("=\"%1\"").arg(value));
}

// Writing goes on in the condition wherever the last click was.
bool TFormFilter::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::KeyPress) {
        const auto* key = static_cast<QKeyEvent*>(event);
        const QString text = key->text();
        auto* list = qobject_cast<QListWidget*>(object);
        if (list && list->currentItem() && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter)) {
            Q_EMIT list->itemClicked(list->currentItem());
            return true;
        }
        const bool command = key->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
        if (!command && key->key() == Qt::Key_Backspace) {
            InfogaText(QStringLiteral("\b"));
            return true;
        }
        if (!command && !text.isEmpty() && text[0].isPrint() && text[0] != u' ') {
            InfogaText(text);
            return true;
        }
    }
    return QMainWindow::eventFilter(object, event);
}

// ---- marked stands -------------------------------------------------------------------------------------------------

QStringList TFormFilter::markedStands() const {
    return ui->StringGridMark->keys();
}

void TFormFilter::marksChanged() {
    ui->lblAreal->setText(Numbers::formatFixedSv(ui->StringGridMark->area(), 2) + QStringLiteral(" ha"));
    ui->lblVolym->setText(Numbers::formatFixedSv(ui->StringGridMark->volume(), 2) + QStringLiteral(" m3sk"));
    setChanged();
    Q_EMIT marked();
}

void TFormFilter::ButtonMarkLaggTillClick() {
    const QString key = HelaNyckel(DataModule1());
    if (key.isEmpty())
        return;
    ui->PageControl1->setCurrentWidget(ui->TabSheetMarkera);
    ui->StringGridMark->add(StandKey(key));
    if (condition().trimmed() != onlyMarked)
        setCondition(onlyMarked);
    setChanged();
}

void TFormFilter::showMarked() {
    const QString key = ui->StringGridMark->current().text();
    if (standMap().exists())
        standMap().markStand(key, true);
    if (FindHelaNyckel(key, DataModule1())) {
        showCurrentStand();
        return;
    }
    const bool hidden = RegisterWalk(DataModule1().TableAVD).find(StandKey(key).values());
    ShowInfo(hidden ? QStringLiteral("Beståndet ingår inte i det filter som är på.")
                    : QStringLiteral("Bestånd saknas i registret."));
}

void TFormFilter::SkapaLista() {
    if (condition().trimmed() == onlyMarked)
        return;
    {
        const WaitCursor waiting;
        QStringList keys;
        for (const StandKey& key : shownStands(DataModule1()))
            keys << key.text();
        ui->StringGridMark->setStands(keys);
    }
    ui->PageControl1->setCurrentWidget(ui->TabSheetMarkera);
    setCondition(onlyMarked);
    MenuVerkstallClick();
}

// ---- files ---------------------------------------------------------------------------------------------------------

void TFormFilter::setChanged(bool changed) {
    changed_ = changed;
    UppdateraKnappar();
}

void TFormFilter::setFile(const QString& path) {
    file_ = path;
    if (!deleting_)
        setWindowTitle(path.isEmpty() ? caption : caption + QStringLiteral(" - ") + Paths::nameOf(path));
}

bool TFormFilter::FragaSpara() {
    const bool empty = condition().trimmed().isEmpty() && ui->StringGridMark->rowCount() == 0;
    if (!changed_ || empty || deleting_)
        return true;
    if (messages().ask(QStringLiteral("Spara ändringarna")) == Answer::Yes)
        return MenuSparaSomClick();
    setChanged(false);
    return true;
}

void TFormFilter::MenuNyClick() {
    if (!FragaSpara())
        return;
    setFile({});
    ui->EditTitel->clear();
    ui->StringGridMark->clearStands();
    setCondition({});
    ui->LabelKompOk->clear();
    setChanged(false);
}

void TFormFilter::MenuOppnaClick() {
    const QString path =
        messages().openFile(QStringLiteral("Urval / Markerade"), FastighetsFil({}, DataModule1().project()),
                            QStringLiteral("Urval (*.URV *.urv)"));
    if (!path.isEmpty())
        oppna(path);
}

void TFormFilter::oppna(const QString& path) {
    QString error;
    const std::optional<Urvalsfil> selection = LasUrvalsfil(path, &error);
    if (!selection) {
        ShowError(error);
        return;
    }
    MenuNyClick();
    if (changed_)
        return;
    setFile(path);
    ui->EditTitel->setText(selection->titel);
    if (selection->farg) {
        if (ui->ComboBoxFargKod->findData(selection->farg) < 0)
            ui->ComboBoxFargKod->addItem(QString::number(selection->farg), selection->farg);
        ui->ComboBoxFargKod->setCurrentIndex(ui->ComboBoxFargKod->findData(selection->farg));
    }
    ui->StringGridMark->setStands(selection->markerade);
    setCondition(selection->villkor);
    setChanged(false);
}

bool TFormFilter::MenuSparaSomClick() {
    const QString folder = FastighetsFil({}, DataModule1().project());
    QString path = messages().saveFile(QStringLiteral("Urval / Markerade"), file_.isEmpty() ? folder : file_,
                                       QStringLiteral("Urval (*.URV)"));
    if (path.isEmpty())
        return false;
    if (Paths::extensionOf(path).compare(QStringLiteral(".URV"), Qt::CaseInsensitive) != 0)
        path += QStringLiteral(".URV");
    if (ui->EditTitel->text().trimmed().isEmpty())
        ui->EditTitel->setText(Paths::stemOf(path));
    QString error;
    if (!SparaUrvalsfil(path,
                        {ui->EditTitel->text(), ui->ComboBoxFargKod->currentData().toInt(), condition(),
                         ui->StringGridMark->keys()},
                        &error)) {
        ShowError(error);
        return false;
    }
    setFile(path);
    listStored();
    setChanged(false);
    return true;
}

// ---- buttons -------------------------------------------------------------------------------------------------------

void TFormFilter::UppdateraKnappar() {
    const bool save = valid_ && changed_, open = DataModule1().isOpen();
    ui->ButtonSparaSom->setEnabled(save);
    ui->MenuSparaSom->setEnabled(save);
    ui->ButtonVerkstall->setEnabled(valid_ && open);
    ui->MenuVerkstall->setEnabled(valid_ && open);
    ui->ButtonFilterAv->setEnabled(open && (valid_ || hasSelection(DataModule1())));
    ui->ButtonFilterAv->setChecked(open && DataModule1().TableAVD.isFiltered());
    const bool marked = ui->StringGridMark->rowCount() > 0;
    ui->ButtonMarkTaBort->setEnabled(marked);
    ui->ButtonMarkTaBortAlla->setEnabled(marked);
    ui->ComboBoxTemakarta->setEnabled(ui->CheckBoxKarta->isChecked());
    ui->LabelTemakarta->setEnabled(ui->CheckBoxKarta->isChecked());
    ui->LabelBudgetAktiv->setVisible(!deleting_ && budget_->isActive() && ui->PageControl1->currentWidget() != budget_);
    if (MainForm())
        MainForm()->UppdateraFilterKnapp();
}

void TFormFilter::showCurrentStand() {
    UppdateraAktivtAvdFonster();
    if (TFormMdiFplAvd* window = AktuelltAvdFonster())
        window->VisaStatusrad();
    UppdateraKnappar();
}

// ---- applying ------------------------------------------------------------------------------------------------------

void TFormFilter::MenuVerkstallClick() {
    if (busy_)
        return;
    const QScopedValueRollback running(busy_, true);
    if (!mayLeaveCurrentStand())
        return;
    DataModule1().followNumbers();
    if (ui->LabelBudgetAktiv->isVisibleTo(this) &&
        messages().ask(
            QStringLiteral("Varning!\r\nDetta urval kommer att skrivas till budget.\r\nVill du verkligen det?"),
            Answer::No, true) != Answer::Yes) {
        UppdateraKnappar();
        return;
    }
    WriteSetting(QStringLiteral("Urval\\Snabb"), QString::number(ui->CheckBoxSnabb->isChecked()));
    WriteSetting(QStringLiteral("Urval\\Visa Karta"), QString::number(ui->CheckBoxKarta->isChecked()));
    if (ui->CheckBoxKarta->isChecked())
        WriteSetting(QStringLiteral("Urval\\Temakarta"), QString::number(ui->ComboBoxTemakarta->currentIndex()));
    try {
        apply();
    } catch (const std::exception& error) {
        const QString text = QString::fromUtf8(error.what());
        Log(QStringLiteral("Något gick fel när vi försökte köra filtret... ") + text);
        ShowError(QStringLiteral("Kan inte applicera filtret.\r\n") + text);
        // Else what is being written has to be put right first.
        if (!DataModule1().TableAVD.isEditing() && !DataModule1().TableHIS.isEditing())
            DataModule1().TableAVD.setFiltered(false);
    }
    showCurrentStand();
    if (deleting_)
        hide();
}

void TFormFilter::apply() {
    SelectionFault fault;
    const auto selection = Selection::TolkaUrval(condition(), ui->StringGridMark->keys(), DataModule1(), &fault);
    if (!selection) { // a stored selection may be missing; what was applied before stays
        markFault(fault);
        ui->LabelKompOk->setText(faultText(fault));
        ShowError(faultText(fault));
        return;
    }
    const SelectedStands chosen = applySelection(selection, ui->CheckBoxSnabb->isChecked(), DataModule1());
    const QString found = countText(qint64(chosen.keys.size()), chosen.area);
    ui->LabelKompOk->setText(found + hint_);
    const qint64 printed = ByggPrFilter(chosen.keys, DataModule1());
    if (!chosen.stopped)
        colour(chosen);
    if (chosen.keys.empty()) {
        if (!chosen.stopped)
            ShowInfo(QStringLiteral("Hittade inga poster som uppfyller villkoren."));
        return;
    }
    if (printed == 0)
        return; // it has said why
    if (deleting_)
        RaderaUrval(chosen.keys);
    else if (budget_->isActive()) {
        // Reports print the stands that were chosen, also those that leave the selection now; their keys may change.
        QSet<StandKey> keys(chosen.keys.begin(), chosen.keys.end());
        QObject scope;
        connect(&DataModule1(), &TDataModule1::keysChanged, &scope,
                [&](const auto& changed) { followKeys(keys, changed); });
        if (budget_->SkrivBudget())
            ByggPrFilter({keys.begin(), keys.end()}, DataModule1());
    }
}

void TFormFilter::colour(const SelectedStands& chosen) {
    const int theme = ui->ComboBoxTemakarta->currentIndex();
    if (deleting_ || !ui->CheckBoxKarta->isChecked() || !standMap().hasMap() || !standMap().open(true))
        return;
    const WaitCursor waiting;
    standMap().clearMarkedStand();
    if (theme == NoColour)
        return;
    if (theme == Colour)
        standMap().blank();
    standMap().colourStands(chosen.keys, ui->ComboBoxFargKod->currentData().toInt());
    standMap().showFilledAreas();
}

// ---- deleting ------------------------------------------------------------------------------------------------------

void TFormFilter::visaTaBort() {
    visa();
    deleting_ = true;
    setWindowTitle(QStringLiteral("Ta bort flera bestånd"));
    ui->ButtonVerkstall->setText(QStringLiteral("Ta &bort..."));
    ui->MenuVerkstall->setText(QStringLiteral("Ta bort..."));
    ui->ButtonStang->setText(QStringLiteral("A&vbryt"));
    ui->PageControl1->setTabVisible(ui->PageControl1->indexOf(budget_), false);
    ui->ButtonSparaSom->hide();
    UppdateraKnappar();
}

void TFormFilter::endDeleteMode() {
    if (!std::exchange(deleting_, false))
        return;
    setFile(file_);
    ui->ButtonVerkstall->setText(QStringLiteral("&Verkställ"));
    ui->MenuVerkstall->setText(QStringLiteral("Verkställ"));
    ui->ButtonStang->setText(QStringLiteral("Stän&g"));
    ui->PageControl1->setTabVisible(ui->PageControl1->indexOf(budget_), true);
    ui->ButtonSparaSom->show();
    UppdateraKnappar();
}

void TFormFilter::RaderaUrval(const std::vector<StandKey>& chosen) {
    QSet<StandKey> taken;
    for (const StandKey& key : chosen)
        for (const StandKey& part : withLayers(key, DataModule1()))
            taken.insert(part);
    QObject scope;
    connect(&DataModule1(), &TDataModule1::keysChanged, &scope,
            [&](const auto& changed) { followKeys(taken, changed); });
    if (messages().ask(
            QStringLiteral("Vill du verkligen radera dessa bestånd?\nDe är %1, skikt medräknade.").arg(taken.size())) !=
        Answer::Yes)
        return;
    DataModule1().followNumbers();
    QStringList keys;
    for (const StandKey& key : std::as_const(taken))
        keys << key.text();
    const WaitCursor waiting;
    DataModule1().TableAVD.setFiltered(false);
    if (RaderaBestand(keys, DataModule1()))
        ShowInfo(QStringLiteral("%1 bestånd har nu tagits bort.").arg(keys.size()));
}

void TFormFilter::hideEvent(QHideEvent* event) {
    if (!event->spontaneous())
        endDeleteMode();
    QMainWindow::hideEvent(event);
}

void TFormFilter::closeEvent(QCloseEvent* event) {
    event->setAccepted(FragaSpara());
}
