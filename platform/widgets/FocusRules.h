// How a user moves through a form of many fields: events at entering and leaving a field, Enter as a way to the next
// field, and keys that the window sees before its controls.
#pragma once

#include <QObject>
#include <QPointer>
#include <functional>
#include <vector>

class QKeyEvent;
class QWidget;

struct FieldExit {
    QWidget* field; // what was left: a control, or a panel when the focus has gone outside it
    QWidget* next;  // where the focus is going, in the same window
    bool changed;   // the user has changed the text or choice since the field was entered
    bool withEnter; // left with Enter (only with a TMinEnter in the window)
};

// Watches the focus inside one window. Leaving for another window or program leaves no field, and coming back enters
// none. Fields are left before the panels around them, and entered after them. A handler may move the focus: then that
// place is entered, and the one first aimed at never was.
class FocusWatch : public QObject {
    Q_OBJECT
public:
    static FocusWatch* of(QWidget* form); // the form's own, made at first use

    // `field` may be a panel or page: it is entered and left with everything in it.
    void onEnter(QWidget* field, std::function<void()> handler);
    void onExit(QWidget* field, std::function<void(const FieldExit&)> handler);
    // Runs before the field's exit handlers; false keeps the user in the field.
    void beforeExit(std::function<bool(const FieldExit&)> handler);

    // The current field counts as left, for its own handlers, while the user stays in it: before a record is stored.
    void commit();
    // The form shows other values: what the current field holds now is not the user's change.
    void restart();

    QWidget* current() const { return current_; }
    bool changed(QWidget* field) const;
    void setLeftWithEnter() { withEnter_ = true; }

private:
    explicit FocusWatch(QWidget* form);
    void follow();
    struct Handler {
        QPointer<QWidget> field;
        std::function<void()> enter;
        std::function<void(const FieldExit&)> exit;
    };
    std::vector<Handler> concerned(const QWidget* inside, const QWidget* outside, bool leaving) const;
    QWidget* form_;
    QPointer<QWidget> current_;
    QString entryText_;
    std::vector<Handler> handlers_;
    std::vector<std::function<bool(const FieldExit&)>> before_;
    bool following_ = false, withEnter_ = false;
};

// The field that Tab would reach within a form or page, also from a date, whose own Tab goes from year to month to day.
// From the page itself: its first field. Null when there is none.
QWidget* nextField(const QWidget* page, QWidget* field);

// Lets Enter move to the next field of its form. Buttons, multi-line texts and open lists keep their Enter.
class TMinEnter : public QObject {
    Q_OBJECT
public:
    explicit TMinEnter(QWidget* form);
    bool leftWithEnter = false; // the last field was left with Enter

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    QWidget* form_;
    bool moving_ = false;
};

// Gives the form every key before its controls get it; true takes the key away from them.
class KeyPreview : public QObject {
    Q_OBJECT
public:
    KeyPreview(QWidget* form, std::function<bool(QKeyEvent*)> keyDown);

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    QWidget* form_;
    std::function<bool(QKeyEvent*)> keyDown_;
};
