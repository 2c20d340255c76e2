#include "tests/support/Hands.h"

#include <QApplication>
#include <QPointer>
#include <QTest>
#include <QWheelEvent>
#include <QWindow>

namespace {

// The window manager's part: a modal window has the keyboard at once, and one that closes leaves it to the one before.
QWindow* withKeyboard() {
    static QList<QPointer<QWindow>> had;
    const auto focused = [] {
        const QWidget* modal = QApplication::activeModalWidget();
        QWindow* window = modal ? modal->windowHandle() : QGuiApplication::focusWindow();
        return window && window->isVisible() ? window : nullptr;
    };
    QWindow* window = focused();
    if (!window) {
        QCoreApplication::processEvents(); // it may just have been shown
        window = focused();
    }
    had.removeIf([&](const QPointer<QWindow>& each) { return !each || !each->isVisible() || each == window; });
    if (!window && !had.empty()) {
        window = had.takeLast();
        window->requestActivate();
        QCoreApplication::processEvents();
    }
    if (window)
        had.append(window);
    return window;
}

struct Held {
    Qt::KeyboardModifier modifier;
    Qt::Key key;
};
constexpr Held holdable[] = {{Qt::ShiftModifier, Qt::Key_Shift},
                             {Qt::ControlModifier, Qt::Key_Control},
                             {Qt::AltModifier, Qt::Key_Alt},
                             {Qt::GroupSwitchModifier, Qt::Key_AltGr}};

void hold(Qt::KeyboardModifiers held, QEvent::Type way) {
    Qt::KeyboardModifiers down = way == QEvent::KeyPress ? Qt::KeyboardModifiers() : held;
    for (const Held& each : holdable)
        if (held & each.modifier)
            qt_handleKeyEvent(withKeyboard(), way, each.key, down ^= each.modifier);
}

struct Key {
    int code;
    QString text;
};

void stroke(const Key& key, Qt::KeyboardModifiers held, const Key& bare) {
    const Qt::KeyboardModifiers keypad = held & Qt::KeypadModifier;
    bool down = true;
    const auto letGo = [&] {
        if (!std::exchange(down, false))
            return;
        hold(held, QEvent::KeyRelease);
        qt_handleKeyEvent(withKeyboard(), QEvent::KeyRelease, bare.code, keypad, bare.text);
    };
    hold(held, QEvent::KeyPress);
    {
        // A key that opens a modal window goes up in there, before anything is done in it.
        QObject opened;
        QMetaObject::invokeMethod(&opened, letGo, Qt::QueuedConnection);
        qt_handleKeyEvent(withKeyboard(), QEvent::KeyPress, key.code, held, key.text);
    }
    QCoreApplication::processEvents();
    letGo();
    QCoreApplication::processEvents();
}

void goTo(QWidget* field) {
    if (!field->isActiveWindow() && field->window() != QApplication::activeModalWidget()) {
        field->activateWindow();
        QCoreApplication::processEvents();
    }
    if (!field->isWindow() && !field->hasFocus())
        field->setFocus();
}

// What lies on a key beside its own letter.
struct Layer {
    Qt::KeyboardModifier modifier;
    QStringView letters, keys;
};
constexpr Layer layers[] = {{Qt::ShiftModifier, u"!\"#¤%&/()=?*>;:_", u"1234567890+'<,.-"},
                            {Qt::GroupSwitchModifier, u"@£$€{[]}\\|", u"234e7890+<"}};

} // namespace

void Hands::type(const QString& text) {
    const auto keyOf = [](QChar letter) { return Key{letter.toUpper().unicode(), letter}; };
    for (const QChar letter : text) {
        QChar bare = letter.toLower();
        Qt::KeyboardModifiers held = bare != letter ? Qt::ShiftModifier : Qt::NoModifier;
        for (const Layer& layer : layers)
            if (const qsizetype place = layer.letters.indexOf(letter); place >= 0) {
                bare = layer.keys[place];
                held = layer.modifier;
            }
        stroke(keyOf(letter), held, keyOf(bare));
    }
}

void Hands::press(QKeyCombination key) {
    const Qt::KeyboardModifiers held = key.keyboardModifiers();
    const char letter = QTest::keyToAscii(key.key());
    const QString bare = letter ? QString(QLatin1Char(letter)) : QString();
    const bool control = held & Qt::ControlModifier && key.key() >= Qt::Key_A && key.key() <= Qt::Key_Z;
    const QString text = control                    ? QString(QChar(key.key() - Qt::Key_A + 1))
                         : held & Qt::ShiftModifier ? bare.toUpper()
                                                    : bare;
    stroke({key.key(), text}, held, {key.key(), bare});
}

void Hands::type(QWidget* field, const QString& text) {
    goTo(field);
    type(text);
}

void Hands::press(QWidget* field, QKeyCombination key) {
    goTo(field);
    press(key);
}

void Hands::turnWheel(QWidget* over, int notches, Qt::KeyboardModifiers held, std::optional<QPointF> at) {
    QWidget* window = over->window();
    const QPointF place = over->mapTo(window, at.value_or(over->rect().center()));
    hold(held, QEvent::KeyPress);
    constexpr int notch = 120;
    for (int turned = 0; turned < std::abs(notches); ++turned) {
        QWheelEvent turn(place, window->mapToGlobal(place), {}, {0, notches > 0 ? notch : -notch}, {}, held,
                         Qt::NoScrollPhase, false);
        QSpontaneKeyEvent::setSpontaneous(&turn);
        qApp->notify(window->windowHandle(), &turn);
    }
    hold(held, QEvent::KeyRelease);
    QCoreApplication::processEvents();
}
