#include "platform/widgets/FormState.h"

#include "platform/base/Settings.h"
#include "platform/base/Text.h"

#include <QGuiApplication>
#include <QHeaderView>
#include <QMdiSubWindow>
#include <QScreen>
#include <QTableView>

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

void RestoreFormPos(QWidget* form, bool position, bool size) {
    const QString key = FormSettingsKey(form) + QStringLiteral("\\Form");
    QWidget* window = framed(form);
    if (size && Settings::exists(key, QStringLiteral("Width")) && Settings::exists(key, QStringLiteral("Height"))) {
        const QSize wanted(Settings::integer(key, QStringLiteral("Width"), window->width()),
                           Settings::integer(key, QStringLiteral("Height"), window->height()));
        window->resize(wanted.expandedTo(QSize(80, 40)));
    }
    if (position && Settings::exists(key, QStringLiteral("Left")) && Settings::exists(key, QStringLiteral("Top"))) {
        window->move(Settings::integer(key, QStringLiteral("Left"), window->x()),
                     Settings::integer(key, QStringLiteral("Top"), window->y()));
        const QRect space = room(window);
        if (!space.adjusted(0, 0, -60, -30).intersects(QRect(window->pos(), QSize(window->width(), 1))))
            window->move(space.topLeft() + QPoint(20, 20));
    }
}

void SaveFormPos(QWidget* form) {
    const QString key = FormSettingsKey(form) + QStringLiteral("\\Form");
    const QWidget* window = framed(form);
    // A maximised or minimised window remembers the place it goes back to.
    const bool plain = !(window->windowState() & (Qt::WindowMaximized | Qt::WindowMinimized | Qt::WindowFullScreen));
    const QRect normal =
        plain || window->normalGeometry().isEmpty() ? QRect(window->pos(), window->size()) : window->normalGeometry();
    Settings::setInteger(key, QStringLiteral("Top"), normal.top());
    Settings::setInteger(key, QStringLiteral("Left"), normal.left());
    Settings::setInteger(key, QStringLiteral("Height"), normal.height());
    Settings::setInteger(key, QStringLiteral("Width"), normal.width());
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
