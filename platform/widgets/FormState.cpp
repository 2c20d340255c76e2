#include "platform/widgets/FormState.h"

#include "platform/base/Settings.h"
#include "platform/base/Text.h"

#include <QFormLayout>
#include <QGuiApplication>
#include <QHeaderView>
#include <QMdiSubWindow>
#include <QScreen>
#include <QTableView>
#include <QWindow>
#include <algorithm>

namespace {

// An inner window is moved and sized by its frame.
QWidget* framed(QWidget* form) {
    auto* frame = qobject_cast<QMdiSubWindow*>(form->parentWidget());
    return frame ? static_cast<QWidget*>(frame) : form;
}

QRect room(const QWidget* window) {
    if (!window->isWindow() && window->parentWidget())
        return window->parentWidget()->rect();
    const QScreen* screen = QGuiApplication::screenAt(window->geometry().center());
    return (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
}

} // namespace

QString FormSettingsKey(const QWidget* form) {
    return Settings::root + u'\\' +
           (form->objectName().isEmpty() ? QString::fromLatin1(form->metaObject()->className()) : form->objectName());
}

bool RestoreFormPos(QWidget* form, bool position, bool size) {
    const QString key = FormSettingsKey(form) + QStringLiteral("\\Form");
    QWidget* window = framed(form);
    if (size && Settings::exists(key, QStringLiteral("Width")) && Settings::exists(key, QStringLiteral("Height"))) {
        const QSize wanted(Settings::integer(key, QStringLiteral("Width"), window->width()),
                           Settings::integer(key, QStringLiteral("Height"), window->height()));
        window->resize(wanted.expandedTo(QSize(80, 40)));
    }
    const bool known = Settings::exists(key, QStringLiteral("Left")) && Settings::exists(key, QStringLiteral("Top"));
    if (position && known) {
        const bool sized = window->testAttribute(Qt::WA_Resized);
        QRect place(QPoint(Settings::integer(key, QStringLiteral("Left"), window->x()),
                           Settings::integer(key, QStringLiteral("Top"), window->y())),
                    window->size());
        window->setGeometry(place); // move() would count the frame
        const QRect space = room(window);
        if (!space.adjusted(0, 0, -60, -30).intersects(QRect(place.topLeft(), QSize(place.width(), 1)))) {
            place.moveTopLeft(space.topLeft() + QPoint(20, 40));
            window->setGeometry(place);
        }
        window->setAttribute(Qt::WA_Resized, sized); // else it would not take the size of what it holds
    }
    if (size && window->isWindow() && Settings::integer(key, QStringLiteral("Maximized"), 0))
        window->setWindowState(window->windowState() | Qt::WindowMaximized);
    return known;
}

void SaveFormPos(QWidget* form) {
    const QString key = FormSettingsKey(form) + QStringLiteral("\\Form");
    const QWidget* window = framed(form);
    // A maximised or minimised window remembers the place it goes back to.
    const bool plain = !(window->windowState() & (Qt::WindowMaximized | Qt::WindowMinimized | Qt::WindowFullScreen));
    const QRect normal = plain || window->normalGeometry().isEmpty() ? window->geometry() : window->normalGeometry();
    Settings::setInteger(key, QStringLiteral("Top"), normal.top());
    Settings::setInteger(key, QStringLiteral("Left"), normal.left());
    Settings::setInteger(key, QStringLiteral("Height"), normal.height());
    Settings::setInteger(key, QStringLiteral("Width"), normal.width());
    Settings::setInteger(key, QStringLiteral("Maximized"), window->isWindow() && window->isMaximized());
}

QRect insideOf(const QRect& space, const QRect& inner, const QMargins& frame) {
    const QRect free = space.marginsRemoved(frame);
    QRect place(inner.topLeft(), inner.size().boundedTo(free.size()));
    place.moveRight(std::min(place.right(), free.right()));
    place.moveBottom(std::min(place.bottom(), free.bottom()));
    place.moveLeft(std::max(place.left(), free.left()));
    place.moveTop(std::max(place.top(), free.top()));
    return place;
}

// Before a window is shown nobody knows the frame that the desktop will give it: that of the last one, or a usual one.
static QMargins frameOf(const QWidget* window) {
    static QMargins last(6, 36, 6, 6);
    if (const QWindow* shown = window->windowHandle(); shown && !shown->frameMargins().isNull())
        last = shown->frameMargins();
    return last;
}

// Rows closer together, for a form that is higher than the screen with the user's large letters.
static void moveRowsTogether(QWidget* window) {
    for (QLayout* layout : window->findChildren<QLayout*>()) {
        const QMargins around = layout->contentsMargins();
        layout->setContentsMargins(around.left(), around.top() / 3, around.right(), around.bottom() / 3);
        constexpr int close = 1; // pixels
        if (auto* grid = qobject_cast<QGridLayout*>(layout))
            grid->setVerticalSpacing(close);
        else if (auto* form = qobject_cast<QFormLayout*>(layout))
            form->setVerticalSpacing(close);
        else if (auto* box = qobject_cast<QBoxLayout*>(layout);
                 box && (box->direction() == QBoxLayout::TopToBottom || box->direction() == QBoxLayout::BottomToTop))
            box->setSpacing(close);
        layout->activate();
    }
}

// A small dialog is as wide as its title, with the frame's picture and buttons beside it.
static void showTitle(QWidget* window) {
    constexpr int beside = 130, widest = 600; // pixels
    QFont bold = window->font();              // as most desktops write it
    bold.setBold(true);
    const int wanted = std::min(widest, QFontMetrics(bold).horizontalAdvance(window->windowTitle()) + beside);
    if (window->windowType() != Qt::Window && window->width() < wanted && window->maximumWidth() >= wanted)
        window->resize(wanted, window->height());
}

void fitOnScreen(QWidget* window) {
    if (window->windowState() & (Qt::WindowMaximized | Qt::WindowMinimized | Qt::WindowFullScreen))
        return;
    showTitle(window);
    const QMargins frame = frameOf(window);
    const QScreen* screen = QGuiApplication::screenAt(window->geometry().center());
    const QRect now = window->geometry();
    const QRect place = insideOf((screen ? screen : window->screen())->availableGeometry(), now, frame);
    if (window->minimumSizeHint().height() > place.height() && !window->property("rowsClose").toBool()) {
        window->setProperty("rowsClose", true);
        moveRowsTogether(window);
    }
    if (place.size() != now.size())
        window->resize(place.size());
    // Where nobody has said a place, the dialog or the desktop finds one first.
    const bool placed =
        window->testAttribute(Qt::WA_Moved) || (window->windowHandle() && window->windowHandle()->isExposed());
    if (placed && place.topLeft() != now.topLeft())
        window->setGeometry(QRect(place.topLeft(), window->size()));
}

void placeBeside(QWidget* window, const QWidget* other) {
    constexpr int least = 480; // pixels in which a map can be worked with
    // As the desktop has it now: a widget keeps what it was told of its frame while the desktop was making it.
    const QWindow* shown = other->windowHandle();
    const QRect screen = other->screen()->availableGeometry(),
                taken = shown ? shown->frameGeometry() : other->frameGeometry();
    const int left = taken.left() - screen.left(), right = screen.right() - taken.right();
    QRect place(left > right ? screen.left() : taken.right() + 1, taken.top(), std::max(left, right), taken.height());
    if (place.width() < least) {
        place = window->geometry().marginsAdded(frameOf(window));
        place.moveTopRight(screen.topRight());
    }
    window->setGeometry(place.marginsRemoved(frameOf(window)));
}

void RestoreGridColWidths(const QWidget* form, QTableView* grid, const QString& name) {
    const QStringList widths = Text::splitCommaText(Settings::text(FormSettingsKey(form), name));
    for (int column = 0; column < widths.size() && column < grid->horizontalHeader()->count(); ++column)
        if (const int width = widths[column].toInt(); width >= 8 && width <= 4000)
            grid->setColumnWidth(column, width);
}

void SaveGridColWidths(const QWidget* form, const QTableView* grid, const QString& name) {
    QStringList widths;
    for (int column = 0; column < grid->horizontalHeader()->count(); ++column)
        widths += QString::number(grid->columnWidth(column));
    Settings::setText(FormSettingsKey(form), name, Text::joinCommaText(widths));
}
