#include "platform/widgets/FocusRules.h"

#include "platform/widgets/Application.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextEdit>

namespace {

QLineEdit* lineOf(const QWidget* field) {
    if (auto* combo = qobject_cast<const QComboBox*>(field))
        return combo->lineEdit();
    return const_cast<QLineEdit*>(qobject_cast<const QLineEdit*>(field));
}

// What a field that keeps no mark of its own is compared by.
QString stateOf(const QWidget* field) {
    if (auto* combo = qobject_cast<const QComboBox*>(field))
        return QString::number(combo->currentIndex()) + combo->currentText();
    if (auto* button = qobject_cast<const QAbstractButton*>(field))
        return button->isChecked() ? QStringLiteral("1") : QString();
    if (auto* date = qobject_cast<const QDateTimeEdit*>(field))
        return date->text();
    return {};
}

bool holds(const QWidget* outer, const QWidget* inner) {
    return inner && (outer == inner || outer->isAncestorOf(inner));
}

// The inner editor of a combo or spin box stands for the box.
QWidget* fieldOf(QWidget* widget) {
    for (QWidget* outer = widget ? widget->parentWidget() : nullptr; outer; outer = outer->parentWidget())
        if (qobject_cast<QComboBox*>(outer) || qobject_cast<QAbstractSpinBox*>(outer))
            return outer;
    return widget;
}

} // namespace

QWidget* nextField(const QWidget* page, QWidget* field) {
    for (QWidget* next = field->nextInFocusChain(); next && next != field; next = next->nextInFocusChain())
        if ((next->focusPolicy() & Qt::TabFocus) && next->isVisibleTo(page) && next->isEnabled() && next != page &&
            page->isAncestorOf(next) && (field == page || !holds(field, next)) && !next->focusProxy())
            return next;
    return nullptr;
}

FocusWatch* FocusWatch::of(QWidget* form) {
    if (auto* known = form->findChild<FocusWatch*>(QString(), Qt::FindDirectChildrenOnly))
        return known;
    return new FocusWatch(form);
}

FocusWatch::FocusWatch(QWidget* form) : QObject(form), form_(form) {
    connect(qApp, &QApplication::focusChanged, this, [this] { follow(); });
    follow();
}

void FocusWatch::onEnter(QWidget* field, std::function<void()> handler) {
    handlers_.push_back({field, std::move(handler), {}});
}

void FocusWatch::onExit(QWidget* field, std::function<void(const FieldExit&)> handler) {
    handlers_.push_back({field, {}, std::move(handler)});
}

void FocusWatch::beforeExit(std::function<bool(const FieldExit&)> handler) {
    before_.push_back(std::move(handler));
}

bool FocusWatch::changed(QWidget* field) const {
    if (auto* text = qobject_cast<const QPlainTextEdit*>(field))
        return text->document()->isModified();
    if (auto* text = qobject_cast<const QTextEdit*>(field))
        return text->document()->isModified();
    if (const QLineEdit* line = lineOf(field); line && line->isModified())
        return true;
    return field == current_ && stateOf(field) != entryText_;
}

// The handlers of `inside` and of the panels that hold it but not `outside`: leaving goes from the inside out, entering
// from the outside in. A copy, since a handler may add others.
std::vector<FocusWatch::Handler> FocusWatch::concerned(const QWidget* inside, const QWidget* outside,
                                                       bool leaving) const {
    std::vector<Handler> found;
    for (const QWidget* widget = inside; widget; widget = widget == form_ ? nullptr : widget->parentWidget()) {
        if (outside && holds(widget, outside))
            break;
        std::vector<Handler> own;
        for (const Handler& handler : handlers_)
            if (handler.field == widget && (leaving ? bool(handler.exit) : bool(handler.enter)))
                own.push_back(handler);
        found.insert(leaving ? found.end() : found.begin(), own.begin(), own.end());
    }
    return found;
}

void FocusWatch::follow() {
    if (following_)
        return;
    following_ = true;
    const QPointer<FocusWatch> alive = this; // a handler may close the form
    // Handlers may move the focus, so go on until nobody does. The limit ends two fields that send the user to and fro.
    for (int turn = 0; turn < 20; ++turn) {
        QWidget* target = fieldOf(QApplication::focusWidget());
        if (!target || target == current_ || !holds(form_, target))
            break;
        const bool withEnter = std::exchange(withEnter_, false);
        const QPointer<QWidget> left = current_, next = target;
        if (left) {
            const FieldExit exit{left, target, changed(left), withEnter};
            bool stay = false;
            for (const auto& before : before_)
                guarded(left->objectName(), [&] { stay = stay || !before(exit); });
            if (stay) {
                if (left)
                    left->setFocus();
                break;
            }
            if (QLineEdit* line = lineOf(left))
                line->setModified(false);
            for (const Handler& handler : concerned(left, next, true)) {
                if (!alive)
                    return;
                if (!left || !next || !handler.field)
                    continue;
                FieldExit own = exit;
                own.field = handler.field;
                guarded(handler.field->objectName(), [&] { handler.exit(own); });
            }
            if (!alive)
                return;
        }
        current_ = fieldOf(QApplication::focusWidget());
        if (!current_ || !holds(form_, current_)) {
            current_ = next;
            break;
        }
        entryText_ = stateOf(current_);
        const QPointer<QWidget> entered = current_;
        for (const Handler& handler : concerned(entered, left, false))
            if (alive && entered && handler.field)
                guarded(handler.field->objectName(), [&] { handler.enter(); });
        if (!alive)
            return;
    }
    following_ = false;
}

void FocusWatch::commit() {
    if (following_ || !current_ || !changed(current_))
        return;
    const QPointer<FocusWatch> alive = this;
    const QPointer<QWidget> field = current_;
    const FieldExit exit{field, field, true, false};
    following_ = true;
    if (QLineEdit* line = lineOf(field))
        line->setModified(false);
    const std::vector<Handler> handlers = handlers_;
    for (const Handler& handler : handlers)
        if (alive && field && handler.field == field && handler.exit)
            guarded(field->objectName(), [&] { handler.exit(exit); });
    if (!alive)
        return;
    entryText_ = field ? stateOf(field) : QString();
    following_ = false;
    follow();
}

void FocusWatch::restart() {
    if (!current_)
        return;
    if (QLineEdit* line = lineOf(current_)) {
        line->setModified(false);
        if (line->hasFocus())
            line->selectAll(); // as when the field is entered: what is typed next takes its place
    }
    entryText_ = stateOf(current_);
}

// --- Enter as a way on -----------------------------------------------------------------------------------------------

TMinEnter::TMinEnter(QWidget* form) : QObject(form), form_(form) {
    qApp->installEventFilter(this);
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
        if (now && holds(form_, now) && !moving_)
            leftWithEnter = false;
    });
}

bool TMinEnter::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::KeyPress)
        return false;
    auto* key = static_cast<QKeyEvent*>(event);
    if ((key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter) || (key->modifiers() & ~Qt::KeypadModifier))
        return false;
    auto* widget = qobject_cast<QWidget*>(object);
    if (!widget || !holds(form_, widget) || widget->window() != form_->window())
        return false;
    QWidget* field = fieldOf(widget);
    const bool inView = [&] {
        for (const QWidget* outer = widget; outer && outer != form_; outer = outer->parentWidget())
            if (qobject_cast<const QAbstractItemView*>(outer))
                return true;
        return false;
    }();
    const bool moves = qobject_cast<QLineEdit*>(field) || qobject_cast<QComboBox*>(field) ||
                       qobject_cast<QAbstractSpinBox*>(field) ||
                       (qobject_cast<QAbstractButton*>(field) && static_cast<QAbstractButton*>(field)->isCheckable());
    if (!moves || inView)
        return false;
    moving_ = true;
    leftWithEnter = true;
    FocusWatch::of(form_)->setLeftWithEnter();
    if (QWidget* next = nextField(form_, field))
        next->setFocus(Qt::TabFocusReason);
    moving_ = false;
    return true;
}

KeyPreview::KeyPreview(QWidget* form, std::function<bool(QKeyEvent*)> keyDown)
    : QObject(form), form_(form), keyDown_(std::move(keyDown)) {
    qApp->installEventFilter(this);
}

bool KeyPreview::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::KeyPress)
        return false;
    auto* widget = qobject_cast<QWidget*>(object);
    // A key that a control does not take travels up to its parents: the form sees it once, at the control.
    if (!widget || widget != QApplication::focusWidget() || !holds(form_, widget))
        return false;
    bool taken = false;
    guarded(form_->objectName(), [&] { taken = keyDown_(static_cast<QKeyEvent*>(event)); });
    return taken;
}
