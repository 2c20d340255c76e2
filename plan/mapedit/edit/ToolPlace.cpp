#include "plan/mapedit/edit/ToolPlace.h"

#include "plan/mapedit/edit/MapView.h"
#include "platform/widgets/FormState.h"

#include <QEvent>
#include <QMainWindow>
#include <QScreen>

ToolPlace::ToolPlace(QWidget* window, std::function<QPoint()> first)
    : QObject(window), window_(*window), first_(std::move(first)) {
    window->installEventFilter(this);
}

void ToolPlace::put() {
    window_.move(first_());
    put_ = window_.pos();
}

QPoint ToolPlace::besideMap(const QWidget& window) {
    const auto* map = dynamic_cast<const QMainWindow*>(mapView());
    if (!map)
        return window.pos();
    constexpr int frame = 12, bar = 20; // pixels: before it is shown a window has no frame
    const QRect screen = map->screen()->availableGeometry(), taken = map->frameGeometry();
    const int width = window.width() + frame;
    if (taken.left() - width >= screen.left())
        return {taken.left() - width, taken.top()};
    if (taken.right() + width <= screen.right())
        return {taken.right() + 1, taken.top()};
    const QWidget* sheet = map->centralWidget();
    const QPoint corner = sheet->mapToGlobal(QPoint(sheet->width(), 0));
    return {std::min(corner.x(), screen.right()) - width - bar, corner.y()};
}

bool ToolPlace::eventFilter(QObject* object, QEvent* event) {
    constexpr int still = 60; // pixels that a desktop moves a new window by, for its frame
    if (object == &window_ && !event->spontaneous()) {
        if (event->type() == QEvent::Show) {
            RestoreFormPos(&window_, true, false) ? void(put_ = window_.pos()) : put();
        } else if (event->type() == QEvent::Hide && window_.y() >= 0 && // else it was moved out of the way
                   (window_.pos() - put_).manhattanLength() > still) {
            SaveFormPos(&window_);
        }
    }
    return false;
}
