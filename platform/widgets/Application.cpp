#include "platform/widgets/Application.h"

#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/FormState.h"

#include <QAbstractButton>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QEvent>
#include <QFontDatabase>
#include <QFontInfo>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QPainter>
#include <QPlainTextEdit>
#include <QProxyStyle>
#include <QSlider>
#include <QSpinBox>
#include <QTimer>
#include <QWidget>
#include <algorithm>
#include <cstdio>

namespace {

// What a number box takes, for who has typed something else. False: it is none.
bool sayRange(const QObject* box) {
    if (const auto* whole = qobject_cast<const QSpinBox*>(box)) {
        messages().error(
            QStringLiteral("Här går bara hela tal från %1 till %2.").arg(whole->minimum()).arg(whole->maximum()));
        return true;
    }
    const auto* number = qobject_cast<const QDoubleSpinBox*>(box);
    if (number)
        messages().error(QStringLiteral("Här går bara tal från %1 till %2 med högst %3.")
                             .arg(number->textFromValue(number->minimum()), number->textFromValue(number->maximum()),
                                  number->decimals() == 1 ? QStringLiteral("en decimal")
                                                          : QStringLiteral("%1 decimaler").arg(number->decimals())));
    return number;
}

// Lists, number boxes and sliders of all windows.
class FieldRules : public QObject {
public:
    // A number box drops the keys that it cannot take, and takes the next: 12,5 would be 125, and 15 years of at most
    // 10 would be 1.
    void keyRefused() { sayRange(sender()->parent()); }

private:
    bool eventFilter(QObject* field, QEvent* event) override {
        switch (event->type()) {
        case QEvent::Wheel:
            // The wheel scrolls. A closed list keeps its value under it, and a number too unless the user is in it.
            if (!qobject_cast<QComboBox*>(field) && static_cast<QWidget*>(field)->hasFocus())
                return false;
            event->ignore();
            return true;
        case QEvent::KeyPress: {
            const auto* key = static_cast<QKeyEvent*>(event);
            if (key->text() == u"." && qobject_cast<QDoubleSpinBox*>(field)) { // a comma, as in all other fields
                QKeyEvent comma(QEvent::KeyPress, Qt::Key_Comma, Qt::NoModifier, QStringLiteral(","));
                QCoreApplication::sendEvent(field, &comma);
                return true;
            }
            return (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter) && isUnfinished(field) &&
                   sayRange(field);
        }
        case QEvent::FocusOut: // it goes back to the number before
            if (const auto reason = static_cast<QFocusEvent*>(event)->reason();
                reason <= Qt::BacktabFocusReason && isUnfinished(field) &&
                !(reason == Qt::MouseFocusReason && givesUp(QApplication::focusWidget())))
                sayRange(field);
            return false;
        default:
            return false;
        }
    }
    // A button that closes the window as if nothing had been typed: a message would take its click away. "Stäng" may
    // store what is there.
    static bool givesUp(const QWidget* next) {
        const auto* button = qobject_cast<const QAbstractButton*>(next);
        const QString does = button ? button->text().remove(u'&') : QString();
        return does == u"Avbryt" || does == u"Spara EJ";
    }
    static bool isUnfinished(const QObject* field) { // 19 of a year, or nothing
        const auto* box = qobject_cast<const QAbstractSpinBox*>(field);
        return box && !box->hasAcceptableInput();
    }
};

// Buttons of all dialogs look alike: words without pictures, and as much air around a long text as around a short one.
// Tabs take a little less, so that the many pages of a form stand side by side on a small screen. Labels and messages
// show texts as they are: a parcel's name from another's property must not load pictures.
class Style : public QProxyStyle {
    using QProxyStyle::polish;
    void polish(QWidget* widget) override {
        QProxyStyle::polish(widget);
        if (auto* label = qobject_cast<QLabel*>(widget); label && label->textFormat() == Qt::AutoText)
            label->setTextFormat(Qt::PlainText);
        if (auto* memo = qobject_cast<QPlainTextEdit*>(widget))
            memo->setTabChangesFocus(true); // a form is gone through with Tab
        if (qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractSpinBox*>(widget) ||
            qobject_cast<QSlider*>(widget)) {
            if (widget->focusPolicy() == Qt::WheelFocus)
                widget->setFocusPolicy(Qt::StrongFocus);
            widget->installEventFilter(&fields_);
            if (const auto* line = widget->findChild<QLineEdit*>(); qobject_cast<QAbstractSpinBox*>(widget))
                QObject::connect(line, &QLineEdit::inputRejected, &fields_, &FieldRules::keyRefused,
                                 Qt::UniqueConnection);
        }
    }
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override {
        return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0 : QProxyStyle::styleHint(hint, option, widget, result);
    }
    QSize sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                           const QWidget* widget) const override {
        const QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        return type == CT_PushButton ? size.expandedTo(QSize(contents.width() + 20, 0)) : size;
    }
    // On a screen scaled to 150 % half of a list's frame would lie beside it or under what it holds.
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override {
        const double shift = element == PE_Frame && painter->device()->devicePixelRatioF() != 1 ? 0.5 : 0;
        painter->translate(shift, shift);
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        painter->translate(-shift, -shift);
    }
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override {
        const int size = QProxyStyle::pixelMetric(metric, option, widget);
        return metric == PM_TabBarTabHSpace ? size * 3 / 4 : size;
    }

    FieldRules fields_;
};

// What must be said before Qt begins: it would end the program with a core dump where there is no display.
int& prepared(int& argc, char** argv) {
    Paths::nameRuntimeFolder();
#if defined(Q_OS_UNIX) && !defined(Q_OS_MACOS)
    const char* const places[]{"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"};
    if (std::all_of(std::begin(places), std::end(places), qEnvironmentVariableIsEmpty)) {
        std::fprintf(stderr, "%s: det finns ingen skärm att öppna fönster på\n",
                     qUtf8Printable(Paths::nameOf(QString::fromLocal8Bit(argv[0]))));
        std::exit(1);
    }
#endif
    return argc;
}

} // namespace

Application::Application(int& argc, char** argv, const QString& name, bool windows)
    : QApplication(prepared(argc, argv), argv) {
    setApplicationName(name); // no display name: it would be added to each window's title
    useHouseStyle();
    useSwedishTexts();
    if (windows)
        useShippedTypeface();
}

void useHouseStyle() {
    QApplication::setStyle(new Style);
}

// Where a dialog begins with a number, what is typed takes its place. Only the window that has the keyboard selects.
class FirstNumber : public QObject {
public:
    explicit FirstNumber(QWidget* window) : QObject(window) { window->installEventFilter(this); }

private:
    bool eventFilter(QObject* window, QEvent* event) override {
        if (event->type() != QEvent::WindowActivate)
            return false;
        QTimer::singleShot(0, window, [window = static_cast<QWidget*>(window)] {
            if (auto* number = qobject_cast<QAbstractSpinBox*>(window->focusWidget()))
                number->selectAll();
        });
        deleteLater();
        return false;
    }
};

// A window that opens is all on the screen. Its frame is there a little later, and is looked at then.
static void windowOpens(QObject* receiver) {
    auto* window = qobject_cast<QWidget*>(receiver);
    if (!window || !window->isWindow() ||
        (window->windowType() != Qt::Window && window->windowType() != Qt::Dialog && window->windowType() != Qt::Tool))
        return;
    if (window->windowType() == Qt::Dialog)
        new FirstNumber(window);
    if (QGuiApplication::platformName() == QLatin1StringView("offscreen"))
        return;
    fitOnScreen(window);
    QTimer::singleShot(200, window, [window] {
        if (window->isVisible() && window->isWindow()) // it may have become a part of another one
            fitOnScreen(window);
    });
}

bool Application::notify(QObject* receiver, QEvent* event) {
    try {
        if (event->type() == QEvent::Show && !event->spontaneous())
            windowOpens(receiver);
        return QApplication::notify(receiver, event);
    } catch (...) {
        reportException(receiver && !receiver->objectName().isEmpty() ? receiver->objectName()
                        : receiver ? QString::fromLatin1(receiver->metaObject()->className())
                                   : applicationName());
    }
    return true;
}

void reportException(const QString& where) {
    QString text;
    try {
        throw;
    } catch (const std::exception& error) {
        text = QString::fromUtf8(error.what());
    } catch (const QString& error) {
        text = error;
    } catch (...) {
        text = QStringLiteral("Okänt fel");
    }
    Log(where + QStringLiteral(": Exception ") + text);
    // A handler that fails while its own message is open, a paint event for instance, must not open another.
    static bool showing = false;
    if (showing)
        return;
    showing = true;
    messages().error(text);
    showing = false;
}

void useShippedTypeface() {
    const auto faces =
        Paths::find(Paths::join(Paths::programFolder(), QStringLiteral("fonts")), QStringLiteral("*.ttf"));
    for (const QString& face : faces)
        QFontDatabase::addApplicationFont(face);
    // In the size that the user has set for his desktop.
    const QFont desktop = QApplication::font();
    const double points = desktop.pointSizeF() > 0 ? desktop.pointSizeF() : QFontInfo(desktop).pointSizeF();
    QFont font(QStringLiteral("Liberation Sans"));
    font.setPointSizeF(std::max(9.0, points));
    font.setStyleHint(QFont::SansSerif);
    QApplication::setFont(font);
}

void bringToFront(QWidget* window) {
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->show();
    window->raise();
    window->activateWindow();
}

WaitCursor::WaitCursor() {
    QApplication::setOverrideCursor(Qt::WaitCursor);
}

WaitCursor::~WaitCursor() {
    QApplication::restoreOverrideCursor();
}
