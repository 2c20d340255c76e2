#include "plan/stands/adjust/JusteraVarden.h"
#include "common/records/Avd.h"
#include "plan/stands/adjust/ChangeStands.h"
#include "plan/stands/selection/ConditionText.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Messages.h"
#include "platform/widgets/FormState.h"
#include "ui_JusteraVarden.h"

#include <QFocusEvent>

TfrmJusteraVarden::TfrmJusteraVarden(QWidget* parent) : QDialog(parent), ui_(std::make_unique<Ui::frmJusteraVarden>()) {
    ui_->setupUi(this);
    ui_->cbSetTarget->addItems(formulas_.names());
    ui_->cbSetTarget->setCurrentIndex(-1);
    ui_->cbSetTarget->setMaxVisibleItems(25);
    ui_->lbSetFields->addItems(formulas_.names());
    connect(ui_->cbSetTarget, &QComboBox::currentIndexChanged, this, &TfrmJusteraVarden::targetChosen);
    connect(ui_->lbSetFields, &QListWidget::currentTextChanged, this, &TfrmJusteraVarden::VisaVarden);
    connect(ui_->lbSetFields, &QListWidget::itemActivated, this,
            [this](const QListWidgetItem* item) { insert(item->text()); });
    connect(ui_->lbSetValues, &QListWidget::itemActivated, this, [this](const QListWidgetItem* item) {
        insert(u'\'' + QString(item->text()).replace(u'\'', QStringLiteral("''")) + u'\'');
    });

    struct Key {
        QPushButton* button;
        QString text;
        int back = 0;
    };
    const Key keys[] = {{ui_->ButtonDelat, QStringLiteral("/")},
                        {ui_->ButtonGanger, QStringLiteral("*")},
                        {ui_->ButtonPi, QStringLiteral("PI()")},
                        {ui_->ButtonOch, QStringLiteral(" OCH ")},
                        {ui_->ButtonEller, QStringLiteral(" ELLER ")},
                        {ui_->ButtonOm, QStringLiteral("OM(;;)"), 3},
                        {ui_->ButtonAvdNr, QStringLiteral("AVDNR()"), 1},
                        {ui_->ButtonSkifte, QStringLiteral("SKIFTE()"), 1},
                        {ui_->ButtonRensa, {}},
                        {ui_->ButtonBackspace, {}}};
    for (const Key& key : keys)
        if (!key.text.isEmpty())
            connect(key.button, &QPushButton::clicked, this, [this, key] { insert(key.text, key.back); });
    for (int i = 0; i < ui_->keys->count(); ++i) // all others stand for what is written on them
        if (auto* button = qobject_cast<QPushButton*>(ui_->keys->itemAt(i)->widget());
            button &&
            std::none_of(std::begin(keys), std::end(keys), [&](const Key& key) { return key.button == button; }))
            connect(button, &QPushButton::clicked, this, [this, button] { insert(button->text()); });
    connect(ui_->ButtonRensa, &QPushButton::clicked, this, &TfrmJusteraVarden::clear);
    connect(ui_->ButtonBackspace, &QPushButton::clicked, this, [this] {
        ui_->edValue->backspace();
        ui_->edValue->setFocus();
    });

    ui_->DBNavigator1->setVisibleButtons(
        {TableNavigator::First, TableNavigator::Prior, TableNavigator::Next, TableNavigator::Last});
    ui_->DBNavigator1->setTable(&DataModule1().TableAVD);
    connect(ui_->DBNavigator1, &TableNavigator::clicked, this, [this] {
        showStand();
        UppdateraAktivtAvdFonster();
    });
    connect(ui_->ButtonKontrollera, &QPushButton::clicked, this, &TfrmJusteraVarden::Kontrollera);
    connect(ui_->ButtonVerkstall, &QPushButton::clicked, this, &TfrmJusteraVarden::Justera);
    connect(ui_->ButtonStang, &QPushButton::clicked, this, &QDialog::reject);
    for (QWidget* watched : {static_cast<QWidget*>(ui_->ButtonVerkstall), static_cast<QWidget*>(ui_->edValue)})
        watched->installEventFilter(this);
    const qint64 count = AntalBestand(DataModule1());
    ui_->lblOmfattning->setText(DataModule1().TableAVD.isFiltered()
                                    ? QStringLiteral("Gäller de %1 valda bestånden").arg(count)
                                    : QStringLiteral("Gäller alla %1 bestånd").arg(count));
    targetChosen();
    showStand();
    RestoreFormPos(this);
}

TfrmJusteraVarden::~TfrmJusteraVarden() {
    SaveFormPos(this);
}

void VisaJusteraVarden() {
    TfrmJusteraVarden(QApplication::activeWindow()).exec();
}

// With the part that was selected there before a key or a list was clicked. All of it is selected by Tab alone.
void TfrmJusteraVarden::backToFormula() {
    ui_->edValue->setFocus();
    if (const auto [start, length] = std::exchange(selected_, {}); length > 0 && length < ui_->edValue->text().size())
        ui_->edValue->setSelection(start, length);
}

void TfrmJusteraVarden::insert(const QString& text, int back) {
    backToFormula();
    ui_->edValue->insert(text);
    ui_->edValue->setCursorPosition(ui_->edValue->cursorPosition() - back);
}

void TfrmJusteraVarden::clear() {
    backToFormula();
    if (!ui_->edValue->hasSelectedText())
        ui_->edValue->selectAll();
    ui_->edValue->del();
}

void TfrmJusteraVarden::targetChosen() {
    const bool chosen = ui_->cbSetTarget->currentIndex() >= 0;
    for (QWidget* widget :
         std::initializer_list<QWidget*>{ui_->edValue, ui_->LabelValue, ui_->lbSetFields, ui_->LabellbSetFields,
                                         ui_->ButtonKontrollera, ui_->ButtonVerkstall})
        widget->setEnabled(chosen);
    for (int i = 0; i < ui_->keys->count(); ++i)
        if (QWidget* key = ui_->keys->itemAt(i)->widget())
            key->setEnabled(chosen);
    VisaVarden(ui_->cbSetTarget->currentText());
}

void TfrmJusteraVarden::VisaVarden(const QString& name) {
    ui_->lbSetValues->clear();
    const Field* field = formulas_.field(name);
    if (const Choices* list = field ? formulas_.valueList(*field) : nullptr)
        for (const Choice& choice : *list)
            ui_->lbSetValues->addItem(choice.text);
    for (QWidget* widget : std::initializer_list<QWidget*>{ui_->lbSetValues, ui_->LabellbSetValues})
        widget->setEnabled(!name.isEmpty());
}

void TfrmJusteraVarden::showStand() {
    const Table& stands = DataModule1().TableAVD;
    if (stands.isEmpty())
        return ui_->lblBestand->clear();
    const StandKey key = StandKey::of(stands.row<Avd>());
    ui_->lblBestand->setText(key.part(StandKey::AVDNR) + u',' + key.part(StandKey::SKIFTE));
}

static QString withHelp(const EExpression& error, const QString& formula) {
    const QString help = faultHelp(error.text(), formula, error.place());
    return help.isEmpty() ? error.text() : error.text() + u'\n' + help;
}

void TfrmJusteraVarden::showFault(const EExpression& error) {
    ShowError(withHelp(error, ui_->edValue->text()));
    ui_->edValue->setFocus();
    if (error.place() >= 0)
        ui_->edValue->setSelection(std::min(error.place(), std::max(int(ui_->edValue->text().size()) - 1, 0)), 1);
}

void TfrmJusteraVarden::Kontrollera() {
    const QString formula = ui_->edValue->text();
    try {
        const Expression tree = formulas_.parse(formula, DataModule1().TableAVD.record());
        if (!tree)
            return;
        const ExpressionType type = tree->ValueType();
        ShowInfo(
            QStringLiteral("Uttryck: \"%1\"\nResultat: \"%2\", %3").arg(formula, tree->AsString(), typeName(type)));
        const Field* target = formulas_.field(ui_->cbSetTarget->currentText());
        if (!target)
            return;
        const auto refuse = [&](const char* wanted) {
            ShowError(QStringLiteral("Kan inte översätta värdetypen till %1 för %2\r\nfrån %3")
                          .arg(QString::fromLatin1(wanted), target->name(), typeName(type)));
        };
        const FieldType wanted = target->type();
        const bool whole = wanted == FieldType::Smallint || wanted == FieldType::Integer || wanted == FieldType::Word;
        if (whole && !formulas_.valueList(*target) && type <= ExpressionType::Float)
            ui_->edValue->setText(QStringLiteral("HELTAL(") + formula + u')');
        else if (wanted == FieldType::Boolean && type != ExpressionType::Boolean)
            refuse("boolean");
        else if ((wanted == FieldType::Float || wanted == FieldType::Currency) && type == ExpressionType::String)
            refuse("flyttal");
    } catch (const EExpression& error) {
        showFault(error);
    }
}

void TfrmJusteraVarden::Justera() {
    if (justRun_ && messages().ask(QStringLiteral("Vill du göra om det hela en gång till?"), Answer::No, false,
                                   QStringLiteral("Justera värde")) != Answer::Yes)
        return;
    const Field* target = formulas_.field(ui_->cbSetTarget->currentText());
    const QString formula = ui_->edValue->text();
    if (!target || formula.trimmed().isEmpty())
        return;
    int faultPlace = -1;
    const qint64 count = AntalBestand(DataModule1()); // some may leave the selection
    const bool done = changeStands(
        QStringLiteral("Justerar värden"),
        [&](QByteArray& stand) {
            try {
                if (const Expression tree = formulas_.parse(formula, stand))
                    formulas_.SkrivVarde(*tree, *target, stand);
            } catch (const EExpression& error) {
                faultPlace = error.place();
                throw EExpression(withHelp(error, formula), error.place());
            }
        },
        DataModule1());
    showStand();
    UppdateraAktivtAvdFonster();
    if (faultPlace >= 0) {
        ui_->edValue->setFocus();
        ui_->edValue->setSelection(std::min(faultPlace, int(formula.size()) - 1), 1);
    } else if (done) {
        ui_->lblOmfattning->setText(
            QStringLiteral("%1 är satt i %2 bestånd").arg(ui_->cbSetTarget->currentText()).arg(count));
        ui_->ButtonVerkstall->setFocus();
        justRun_ = true;
    }
}

bool TfrmJusteraVarden::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::FocusOut && object == ui_->edValue)
        selected_ = {ui_->edValue->selectionStart(), ui_->edValue->selectionLength()};
    // Another window, such as the question itself, does not count as leaving the button.
    if (event->type() == QEvent::FocusOut && static_cast<QFocusEvent*>(event)->reason() != Qt::ActiveWindowFocusReason)
        justRun_ = false;
    return QDialog::eventFilter(object, event);
}
