#include "platform/widgets/FormBinder.h"

#include "platform/base/Dates.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/registers/Table.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FocusRules.h"
#include "platform/widgets/Icons.h"
#include "platform/widgets/TableGrid.h"
#include "platform/widgets/TableNavigator.h"

#include <QAction>
#include <QCalendarWidget>
#include <QCheckBox>
#include <QComboBox>
#include <QFocusEvent>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QStyledItemDelegate>
#include <QTextEdit>
#include <QTimer>
#include <QWidgetAction>

namespace {

enum class Kind { Label, Line, Combo, Check, Radio, Plain, Rich, Other };

Kind kindOf(QWidget* control) {
    if (qobject_cast<QLabel*>(control))
        return Kind::Label;
    if (qobject_cast<QLineEdit*>(control))
        return Kind::Line;
    if (qobject_cast<QComboBox*>(control))
        return Kind::Combo;
    if (qobject_cast<QCheckBox*>(control))
        return Kind::Check;
    if (qobject_cast<QGroupBox*>(control))
        return Kind::Radio;
    if (qobject_cast<QPlainTextEdit*>(control))
        return Kind::Plain;
    if (qobject_cast<QTextEdit*>(control))
        return Kind::Rich;
    return Kind::Other;
}

int valueOf(const QRadioButton* button, int position) {
    const QVariant own = button->property("value");
    return own.isValid() ? own.toInt() : position;
}

// Lines of an open list with a remark at the right edge.
class RemarkDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    static constexpr int Remark = Qt::UserRole + 1;

private:
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        QStyledItemDelegate::paint(painter, option, index);
        painter->save();
        painter->setPen(option.palette.color(option.state & QStyle::State_Selected ? QPalette::HighlightedText
                                                                                   : QPalette::PlaceholderText));
        painter->drawText(option.rect.adjusted(0, 0, -6, 0), Qt::AlignRight | Qt::AlignVCenter,
                          index.data(Remark).toString());
        painter->restore();
    }
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        const int remark = option.fontMetrics.horizontalAdvance(index.data(Remark).toString());
        return QStyledItemDelegate::sizeHint(option, index) + QSize(remark ? remark + 24 : 0, 0);
    }
};

QString tableNameOf(const QWidget* control) {
    for (const QWidget* widget = control; widget; widget = widget->parentWidget())
        if (const QVariant name = widget->property("table"); name.isValid())
            return name.toString();
    return {};
}

} // namespace

struct FormBinder::Binding {
    QPointer<QWidget> control;
    Kind kind = Kind::Other;
    QString tableName, fieldName;
    bool showsLabel = false, lockedByDesign = false;
    bool typed = false;   // something that the record does not have yet
    bool clicked = false; // into, the button is still down
    Source* source = nullptr;
    Field* field = nullptr;
    Choices choices;
    QHash<QString, int> lineOfCode;
    QPointer<Table> list;
    QString listKey, listText, listRemark;
    bool listStale = false;
    std::function<double()> unit;

    bool hasChoices() const { return !choices.empty() || list; }
};

struct FormBinder::Source {
    QString name;
    QPointer<Table> table;
    std::vector<Binding*> bindings;
};

FormBinder::FormBinder(QWidget* form) : QObject(form), form_(form) {
    // The watch outlives a binder that is taken away before its form.
    FocusWatch::of(form)->beforeExit(
        [self = QPointer(this)](const FieldExit& exit) { return !self || self->tryStore(exit.field); });
}

FormBinder::~FormBinder() {
    for (const auto& binding : bindings_) // the combos may live on
        if (binding->list && binding->control)
            disconnect(binding->list, nullptr, binding->control, nullptr);
}

FormBinder::Binding* FormBinder::bindingOf(const QWidget* control) const {
    return byControl_.value(control);
}

Field* FormBinder::fieldOf(const QWidget* control) const {
    const Binding* binding = bindingOf(control);
    return binding && binding->source && binding->source->table ? binding->field : nullptr;
}

// --- binding ---------------------------------------------------------------------------------------------------------

void FormBinder::bind(QWidget* control, const QString& table, const QString& field) {
    Binding* binding = bindingOf(control);
    if (!binding) {
        bindings_.push_back(std::make_unique<Binding>());
        binding = bindings_.back().get();
        binding->control = control;
        binding->kind = kindOf(control);
        if (auto* line = qobject_cast<QLineEdit*>(control))
            binding->lockedByDesign = line->isReadOnly();
        byControl_.insert(control, binding);
        connectControl(*binding);
    }
    binding->tableName = table;
    binding->fieldName = field;
    binding->field = nullptr;
    for (const auto& source : sources_) {
        std::erase(source->bindings, binding);
        if (source->name == table) {
            binding->source = source.get();
            source->bindings.push_back(binding);
            binding->field = source->table ? source->table->findField(field) : nullptr;
            showAccess(*source);
        }
    }
    show(*binding, true);
}

void FormBinder::rescan() {
    const auto widgets = form_->findChildren<QWidget*>();
    for (QWidget* widget : widgets) {
        if (byControl_.contains(widget))
            continue;
        const QString field = widget->property("field").toString(), label = widget->property("fieldLabel").toString();
        if (field.isEmpty() && label.isEmpty())
            continue;
        bind(widget, tableNameOf(widget), field.isEmpty() ? label : field);
        byControl_[widget]->showsLabel = field.isEmpty();
    }
}

void FormBinder::setTable(const QString& name, Table* table) {
    rescan();
    Source* source = nullptr;
    for (const auto& known : sources_)
        if (known->name == name)
            source = known.get();
    if (!source) {
        sources_.push_back(std::make_unique<Source>());
        source = sources_.back().get();
        source->name = name;
    }
    if (source->table)
        source->table->disconnect(this);
    source->table = table;
    source->bindings.clear();
    for (const auto& binding : bindings_)
        if (binding->control && binding->tableName == name) {
            binding->source = source;
            binding->field = table ? table->findField(binding->fieldName) : nullptr;
            binding->typed = false;
            source->bindings.push_back(binding.get());
        }
    for (TableGrid* grid : form_->findChildren<TableGrid*>())
        if (grid->property("table").toString() == name && grid->property("table").isValid())
            grid->setTable(table);
    for (TableNavigator* navigator : form_->findChildren<TableNavigator*>())
        if (navigator->property("table").toString() == name && navigator->property("table").isValid())
            navigator->setTable(table);
    if (table) {
        connect(table, &Table::recordChanged, this, [this, source] { showAll(*source, false); });
        connect(table, &Table::fieldChanged, this, [this, source](Field* field) {
            for (Binding* binding : source->bindings)
                if (binding->field == field || (binding->field && binding->field->isCalculated()))
                    show(*binding);
        });
        connect(table, &Table::layoutChanged, this, [this, source] {
            showAccess(*source);
            showAll(*source, false);
        });
        connect(table, &Table::flushEdits, this, [this, source] {
            for (Binding* binding : source->bindings)
                storeTyped(*binding);
        });
        connect(table, &QObject::destroyed, this, [this, source] {
            for (Binding* binding : source->bindings)
                binding->field = nullptr;
            showAll(*source, true);
        });
    }
    showAccess(*source);
    showAll(*source, true);
}

void FormBinder::connectControl(Binding& binding) {
    Binding* b = &binding;
    const auto changed = [this, b] { guarded(b->fieldName, [&] { typed(*b); }); };
    // A choice is whole when it is made and goes into the record at once; a text when its field is left.
    const auto chosen = [this, b] {
        guarded(b->fieldName, [&] {
            typed(*b);
            tryStore(b->control);
        });
    };
    switch (binding.kind) {
    case Kind::Line:
        connect(static_cast<QLineEdit*>(b->control.data()), &QLineEdit::textEdited, this, changed);
        break;
    case Kind::Combo: {
        auto* combo = static_cast<QComboBox*>(b->control.data());
        combo->setInsertPolicy(QComboBox::NoInsert);
        combo->setMaxVisibleItems(24);
        connect(combo, &QComboBox::activated, this, chosen);
        if (combo->lineEdit())
            connect(combo->lineEdit(), &QLineEdit::textEdited, this, changed);
        break;
    }
    case Kind::Check:
        connect(static_cast<QCheckBox*>(b->control.data()), &QCheckBox::clicked, this, chosen);
        break;
    case Kind::Radio:
        for (QRadioButton* button : b->control->findChildren<QRadioButton*>())
            connect(button, &QRadioButton::clicked, this, chosen);
        break;
    case Kind::Plain:
        connect(static_cast<QPlainTextEdit*>(b->control.data()), &QPlainTextEdit::textChanged, this, changed);
        break;
    case Kind::Rich:
        connect(static_cast<QTextEdit*>(b->control.data()), &QTextEdit::textChanged, this, changed);
        break;
    case Kind::Label:
    case Kind::Other:
        break;
    }
    b->control->installEventFilter(this);
    connect(b->control, &QObject::destroyed, this, [this, b](QObject* gone) {
        byControl_.remove(gone);
        if (b->source)
            std::erase(b->source->bindings, b);
    });
}

// --- showing ---------------------------------------------------------------------------------------------------------

void FormBinder::showAll(Source& source, bool force) {
    for (Binding* binding : source.bindings)
        show(*binding, force);
}

void FormBinder::refresh() {
    for (const auto& source : sources_)
        showAll(*source, false);
}

static QString shownText(const Field& field, const QWidget& control) {
    const QString mask = control.property("mask").toString();
    return mask.isEmpty() ? field.displayText() : Numbers::formatMask(mask, field.asFloat());
}

// Whoever stores in the middle of a sentence goes on writing behind its last blank, which no register keeps.
static bool shows(const QWidget& field, const QString& held, const QString& text) {
    return held == text || (field.hasFocus() && held.trimmed() == text.trimmed());
}

void FormBinder::show(Binding& binding, bool force) {
    if (!binding.control)
        return;
    Table* table = binding.source ? binding.source->table.data() : nullptr;
    // What the user is typing stays until it is stored or taken back.
    if (binding.typed && !force && table && table->isEditing())
        return;
    binding.typed = false;
    const Field* field = table ? binding.field : nullptr;
    const bool any = field && table->isOpen() && !table->isEmpty();
    const QSignalBlocker quiet(binding.control);
    switch (binding.kind) {
    case Kind::Label: {
        auto* label = static_cast<QLabel*>(binding.control.data());
        const QString text = binding.showsLabel ? (field ? field->displayLabel() : label->text())
                                                : (any ? shownText(*field, *label) : QString());
        if (label->text() != text)
            label->setText(text);
        break;
    }
    case Kind::Line: {
        auto* line = static_cast<QLineEdit*>(binding.control.data());
        QString text;
        if (any && binding.unit)
            text = Numbers::formatFixedSv(field->asFloat() / binding.unit(), field->definition().decimals, 7);
        else if (any)
            text = line->hasFocus() && !line->isReadOnly() ? field->editText() : shownText(*field, *line);
        if (!shows(*line, line->text(), text)) {
            line->setText(text);
            if (line->hasFocus())
                line->selectAll(); // as when the field is entered: what is typed next takes its place
            else
                line->setCursorPosition(0);
        }
        break;
    }
    case Kind::Combo: {
        auto* combo = static_cast<QComboBox*>(binding.control.data());
        if (binding.hasChoices()) {
            if (binding.listStale)
                choices(combo);
            const QVariant code = any ? field->value() : QVariant();
            const QString key = code.toString().trimmed();
            const int line = any ? binding.lineOfCode.value(key, -1) : -1;
            // A code without a line is shown as it is.
            const QString text = line >= 0 || key == QLatin1String("0") ? combo->itemText(line) : key;
            if (combo->currentIndex() != line)
                combo->setCurrentIndex(line);
            else if (line >= 0 && combo->isEditable() && combo->currentText() != text)
                combo->setEditText(text); // something was typed that is in no line
            if (line < 0) {
                if (combo->isEditable() && combo->currentText() != text)
                    combo->setEditText(text);
                else if (!combo->isEditable() && combo->placeholderText() != text)
                    combo->setPlaceholderText(text);
            }
            break;
        }
        const QString text = any ? field->displayText() : QString();
        if (combo->currentText() == text && (combo->currentIndex() >= 0 || combo->isEditable()))
            break;
        const int line = combo->findText(text, Qt::MatchFixedString);
        combo->setCurrentIndex(line);
        if (line < 0 && combo->isEditable())
            combo->setEditText(text);
        else if (line < 0)
            combo->setPlaceholderText(text);
        break;
    }
    case Kind::Check:
        static_cast<QCheckBox*>(binding.control.data())->setChecked(any && field->asBoolean());
        break;
    case Kind::Radio: {
        const int value = any ? field->asInteger() : -1;
        int position = 0;
        for (QRadioButton* button : binding.control->findChildren<QRadioButton*>()) {
            const QSignalBlocker quietButton(button);
            const bool on = valueOf(button, position++) == value;
            if (button->isChecked() != on) {
                button->setAutoExclusive(false); // else the last one cannot be switched off
                button->setChecked(on);
                button->setAutoExclusive(true);
            }
        }
        break;
    }
    case Kind::Plain: {
        auto* edit = static_cast<QPlainTextEdit*>(binding.control.data());
        const QString text = any ? field->displayText() : QString();
        if (!shows(*edit, edit->toPlainText(), text))
            edit->setPlainText(text);
        edit->document()->setModified(false);
        break;
    }
    case Kind::Rich: {
        auto* edit = static_cast<QTextEdit*>(binding.control.data());
        const QString text = any ? field->displayText() : QString();
        if (!shows(*edit, edit->toPlainText(), text))
            edit->setPlainText(text);
        edit->document()->setModified(false);
        break;
    }
    case Kind::Other:
        break;
    }
}

// What may be typed where, from the field and the table.
void FormBinder::showAccess(Source& source) {
    for (Binding* binding : source.bindings) {
        auto* line = qobject_cast<QLineEdit*>(binding->control);
        const Field* field = binding->field;
        if (!line || !field || !source.table)
            continue;
        line->setReadOnly(binding->lockedByDesign || field->isReadOnly() || source.table->isReadOnly());
        if (field->type() == FieldType::String && !field->onSetText && line->maxLength() > field->size())
            line->setMaxLength(field->size());
        if (field->definition().isNumber() && (!field->onGetText || !field->displayFormat().isEmpty()) &&
            !line->property("keepAlignment").toBool())
            line->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        if (field->type() == FieldType::Date && !line->isReadOnly() &&
            !line->findChild<QAction*>(QStringLiteral("calendar"))) {
            QAction* pick = line->addAction(icon(QStringLiteral("calendar")), QLineEdit::TrailingPosition);
            pick->setObjectName(QStringLiteral("calendar"));
            pick->setToolTip(QStringLiteral("Välj datum"));
            connect(pick, &QAction::triggered, line, [line] {
                QMenu menu;
                auto* calendar = new QCalendarWidget;
                calendar->setGridVisible(true);
                if (const QDate date = Dates::parse(line->text()); date.isValid())
                    calendar->setSelectedDate(date);
                auto* holder = new QWidgetAction(&menu);
                holder->setDefaultWidget(calendar);
                menu.addAction(holder);
                connect(calendar, &QCalendarWidget::clicked, &menu, [&](const QDate& date) {
                    menu.close();
                    line->setFocus();
                    line->setText(Dates::isoDate(date));
                    line->setModified(true);
                    Q_EMIT line->textEdited(line->text());
                });
                menu.exec(line->mapToGlobal(QPoint(0, line->height())));
            });
        }
    }
}

// --- pick lists ------------------------------------------------------------------------------------------------------

static void fillCombo(QComboBox* combo, const Choices& choices) {
    const QSignalBlocker quiet(combo);
    combo->clear();
    bool remarks = false;
    for (const Choice& choice : choices) {
        combo->addItem(choice.text, choice.code);
        if (!choice.remark.isEmpty()) {
            combo->setItemData(combo->count() - 1, choice.remark, RemarkDelegate::Remark);
            remarks = true;
        }
    }
    if (remarks && !dynamic_cast<RemarkDelegate*>(combo->itemDelegate()))
        combo->setItemDelegate(new RemarkDelegate(combo));
    combo->setCurrentIndex(-1);
}

static QHash<QString, int> linesByCode(const Choices& choices) {
    QHash<QString, int> lines;
    for (size_t i = 0; i < choices.size(); ++i)
        if (const QString code = choices[i].code.toString().trimmed(); !lines.contains(code))
            lines.insert(code, int(i));
    return lines;
}

void FormBinder::setChoices(QComboBox* combo, const Choices& choices) {
    if (!bindingOf(combo))
        rescan();
    Binding* binding = bindingOf(combo);
    if (!binding) {
        bind(combo, tableNameOf(combo), {});
        binding = bindingOf(combo);
    }
    binding->choices = choices;
    binding->lineOfCode = linesByCode(choices);
    fillCombo(combo, choices);
    show(*binding, true);
}

void FormBinder::setLookup(QComboBox* combo, Table* list, const QString& key, const QString& text,
                           const QString& remark) {
    setChoices(combo, {});
    Binding* binding = bindingOf(combo);
    if (binding->list)
        disconnect(binding->list, nullptr, combo, nullptr);
    binding->list = list;
    binding->listKey = key;
    binding->listText = text;
    binding->listRemark = remark;
    binding->listStale = true;
    if (list)
        connect(list, &Table::rowsChanged, combo, [this, binding] {
            if (std::exchange(binding->listStale, true))
                return;
            QTimer::singleShot(0, binding->control, [this, binding] { show(*binding); });
        });
    show(*binding, true);
}

const Choices& FormBinder::choices(const QComboBox* combo) const {
    static const Choices none;
    Binding* binding = bindingOf(combo);
    if (!binding)
        return none;
    if (std::exchange(binding->listStale, false) && binding->list) {
        binding->choices.clear();
        if (binding->list->isOpen()) {
            const Field& key = binding->list->field(binding->listKey);
            const Field& text = binding->list->field(binding->listText);
            const Field* remark = binding->listRemark.isEmpty() ? nullptr : &binding->list->field(binding->listRemark);
            for (RegisterWalk walk(*binding->list, RegisterWalk::Shown); walk.next();)
                binding->choices.push_back({text.displayText(walk.record()), key.value(walk.record()),
                                            remark ? remark->displayText(walk.record()) : QString()});
        }
        binding->lineOfCode = linesByCode(binding->choices);
        fillCombo(const_cast<QComboBox*>(combo), binding->choices);
    }
    return binding->choices;
}

// --- typing ----------------------------------------------------------------------------------------------------------

void FormBinder::typed(Binding& binding) {
    Table* table = binding.source ? binding.source->table.data() : nullptr;
    if (!table || !binding.field || !table->isOpen() || binding.field->isReadOnly() || table->isReadOnly()) {
        show(binding, true);
        return;
    }
    binding.typed = true;
    try {
        if (!table->isEditing())
            table->edit();
    } catch (...) {
        show(binding, true);
        throw;
    }
}

void FormBinder::storeTyped(Binding& binding) {
    if (!binding.typed || !binding.control || !binding.field || !binding.source->table)
        return;
    Field& field = *binding.field;
    switch (binding.kind) {
    case Kind::Line: {
        const QString text = static_cast<QLineEdit*>(binding.control.data())->text();
        const std::optional<double> number = binding.unit ? Numbers::parse(text) : std::nullopt;
        if (number)
            field.setEntered(*number * binding.unit());
        else
            field.setEditText(text);
        break;
    }
    case Kind::Combo: {
        auto* combo = static_cast<QComboBox*>(binding.control.data());
        const int line = combo->currentIndex();
        if (!binding.hasChoices()) {
            field.setEditText(combo->currentText());
        } else if (line >= 0 && combo->itemText(line) == combo->currentText()) {
            field.setEntered(binding.choices.at(size_t(line)).code);
        } else if (const QVariant code =
                       codeOfText(binding.choices, combo->currentText(), combo->property("nearestChoice").toBool());
                   code.isValid()) {
            // Some windows have words of their own for a code that is in no list.
            combo->property("takesAnyCode").toBool() ? field.setValue(code) : field.setEntered(code);
        } else if (field.type() == FieldType::String) {
            field.setEditText(combo->currentText()); // the field may know it or refuse it; numbers keep what they have
        }
        break;
    }
    case Kind::Check:
        field.setBoolean(static_cast<QCheckBox*>(binding.control.data())->isChecked());
        break;
    case Kind::Radio: {
        int position = 0;
        for (const QRadioButton* button : binding.control->findChildren<QRadioButton*>()) {
            const int value = valueOf(button, position++);
            if (button->isChecked())
                field.setInteger(value);
        }
        break;
    }
    case Kind::Plain:
        field.setText(static_cast<QPlainTextEdit*>(binding.control.data())->toPlainText());
        break;
    case Kind::Rich:
        field.setText(static_cast<QTextEdit*>(binding.control.data())->toPlainText());
        break;
    case Kind::Label:
    case Kind::Other:
        break;
    }
    binding.typed = false;
}

void FormBinder::setUnit(const QLineEdit* edit, std::function<double()> unit) {
    if (!bindingOf(edit))
        rescan();
    if (Binding* binding = bindingOf(edit)) {
        binding->unit = std::move(unit);
        show(*binding);
    }
}

void FormBinder::store() {
    for (const auto& binding : bindings_)
        storeTyped(*binding);
}

bool FormBinder::tryStore(QWidget* control) {
    Binding* binding = bindingOf(control);
    if (!binding)
        return true;
    try {
        storeTyped(*binding);
    } catch (const std::exception& refusal) {
        // Back first: the message gives the focus back to where it was.
        control->setFocus();
        messages().error(QString::fromUtf8(refusal.what()));
        return false;
    }
    show(*binding);
    return true;
}

bool FormBinder::holdsTyped(const QWidget* control) const {
    const Binding* binding = bindingOf(control);
    return binding && binding->typed;
}

void FormBinder::takeBack(Binding& binding) {
    show(binding, true);
    if (auto* line = qobject_cast<QLineEdit*>(binding.control))
        line->selectAll();
    Table* table = binding.source->table;
    if (table && table->state() == Table::State::Edit && !table->isModified())
        table->cancel();
}

bool FormBinder::eventFilter(QObject* object, QEvent* event) {
    Binding* binding = byControl_.value(object);
    if (!binding)
        return false;
    switch (event->type()) {
    case QEvent::FocusIn:
        if (binding->kind == Kind::Line) {
            show(*binding); // the text to edit in place of the one to read
            // Tab marks it all; so does whoever sends the user here, and a window that opens on this field.
            auto* line = static_cast<QLineEdit*>(binding->control.data());
            const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
            if ((reason == Qt::OtherFocusReason || reason == Qt::ActiveWindowFocusReason) && !line->isModified())
                line->selectAll();
            binding->clicked = reason == Qt::MouseFocusReason;
        }
        break;
    case QEvent::MouseButtonRelease:
        // A number stands to the right, and most clicks land before it: what is typed would stand before its digits.
        // Who points behind one of them wants to mend it.
        if (auto* line = qobject_cast<QLineEdit*>(binding->control);
            std::exchange(binding->clicked, false) && binding->field && binding->field->definition().isNumber() &&
            !line->hasSelectedText() && line->cursorPosition() == 0)
            line->selectAll();
        break;
    case QEvent::KeyPress:
        if (static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape && binding->typed) {
            guarded(binding->fieldName, [&] { takeBack(*binding); });
            return true;
        }
        break;
    default:
        break;
    }
    return false;
}
