#include "platform/widgets/MdiWindows.h"

#include <QAction>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMenu>

MdiWindows::MdiWindows(QMdiArea* area) : QObject(area), area_(area) {
    connect(area, &QMdiArea::subWindowActivated, this,
            [this](QMdiSubWindow* window) { Q_EMIT activated(window ? window->widget() : nullptr); });
}

QMdiSubWindow* MdiWindows::add(QWidget* form, bool maximized) {
    form->setAttribute(Qt::WA_DeleteOnClose);
    form->setProperty("ownSize", form->size());
    QMdiSubWindow* window = area_->addSubWindow(form);
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->setWindowIcon(form->windowIcon());
    // A frame that Tab reaches goes on to the next field whenever the program comes to the front.
    window->setFocusPolicy(Qt::ClickFocus);
    if (maximized)
        window->showMaximized();
    else
        window->show();
    form->show();
    return window;
}

QWidget* MdiWindows::active() const {
    const QMdiSubWindow* window = area_->currentSubWindow();
    return window ? window->widget() : nullptr;
}

QList<QWidget*> MdiWindows::forms() const {
    QList<QWidget*> forms;
    for (const QMdiSubWindow* window : area_->subWindowList())
        if (window->widget())
            forms += window->widget();
    return forms;
}

void MdiWindows::activate(QWidget* form) {
    for (QMdiSubWindow* window : area_->subWindowList())
        if (window->widget() == form)
            area_->setActiveSubWindow(window);
}

bool MdiWindows::closeAll() {
    area_->closeAllSubWindows();
    return area_->subWindowList().isEmpty();
}

void MdiWindows::cascade() {
    area_->cascadeSubWindows();
    for (QMdiSubWindow* window : area_->subWindowList())
        if (window->widget() && !window->isMinimized()) {
            const QSize frame = window->size() - window->contentsRect().size();
            const QSize room(area_->width() - window->x(), area_->height() - window->y());
            window->resize((window->widget()->property("ownSize").toSize() + frame).boundedTo(room));
        }
}

void MdiWindows::listIn(QMenu* menu) {
    connect(menu, &QMenu::aboutToShow, this, [this, menu] {
        const auto old = menu->actions();
        for (QAction* action : old)
            if (action->data().toString() == QLatin1String("window"))
                delete action;
        int number = 0;
        for (QWidget* form : forms()) {
            if (!number) {
                QAction* line = menu->addSeparator();
                line->setData(QStringLiteral("window"));
            }
            ++number;
            QString title = form->windowTitle();
            QAction* action = menu->addAction(QStringLiteral("%1%2 %3")
                                                  .arg(number < 10 ? QStringLiteral("&") : QString())
                                                  .arg(number)
                                                  .arg(title.replace(u'&', QStringLiteral("&&"))));
            action->setData(QStringLiteral("window"));
            action->setCheckable(true);
            action->setChecked(form == active());
            connect(action, &QAction::triggered, form, [this, form] { activate(form); });
        }
    });
}
