// Pointer and keys of the map window.
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapwindow/window/ViewMain.h"

#include <QCursor>
#include <QKeyEvent>
#include <QLabel>
#include <QMouseEvent>
#include <QWheelEvent>

void TVIEWFORM::setTool(PointerMode mode, TFormGrundKnappMeny* window) {
    tools_.at(size_t(mode)) = window;
}

TFormGrundKnappMeny* TVIEWFORM::tool() const {
    return tools_[size_t(mode_)];
}

void TVIEWFORM::setPointerMode(PointerMode mode) {
    mode_ = mode;
    QWidget* map = canvas_->viewport();
    if (!present_) {
        map->unsetCursor();
        setStatus(0, {});
        setStatus(1, {});
        return;
    }
    if (TFormGrundKnappMeny* window = tool())
        return window->pointerModeSet();
    switch (mode) {
    case PointerMode::ZoomIn:
    case PointerMode::ZoomOut:
        map->setCursor(Qt::CrossCursor);
        setStatus(0,
                  mode == PointerMode::ZoomIn ? QStringLiteral("Zooma in - Peka") : QStringLiteral("Zooma ut - Peka"));
        break;
    case PointerMode::MoveRectangle:
        map->setCursor(Qt::DragMoveCursor);
        setStatus(0, QStringLiteral("Flytta rektangeln"));
        break;
    case PointerMode::Stands: // the status text is the forest map's
        map->unsetCursor();
        break;
    default:
        map->unsetCursor();
        setStatus(0, QStringLiteral("Panorera"));
    }
}

void TVIEWFORM::EndOperation() {
    setStatus(1, {});
    editSession().stop();
    if (TFormGrundKnappMeny* window = tool())
        window->finish();
}

void TVIEWFORM::CloseToolWindows() {
    held_ = false;
    EndOperation();
    for (TFormGrundKnappMeny* window : tools_)
        if (window && window->isVisible())
            window->close();
    if (mode_ == PointerMode::Rectangle)
        setPointerMode(PointerMode::Pan);
}

// ---- pointer --------------------------------------------------------------------------------------------------------

bool TVIEWFORM::eventFilter(QObject* object, QEvent* event) {
    if (object != canvas_->viewport() || !present_)
        return QMainWindow::eventFilter(object, event);
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick:
        pressed(static_cast<QMouseEvent&>(*event));
        return true;
    case QEvent::MouseMove:
        moved(static_cast<QMouseEvent&>(*event));
        return true;
    case QEvent::MouseButtonRelease:
        released(static_cast<QMouseEvent&>(*event));
        return true;
    case QEvent::Wheel:
        wheel(static_cast<QWheelEvent&>(*event));
        return true;
    default:
        return QMainWindow::eventFilter(object, event);
    }
}

void TVIEWFORM::pressed(QMouseEvent& event) {
    anchor_ = event.position();
    held_ = true;
    panned_ = false;
}

void TVIEWFORM::showPlace(QPointF at) {
    const Node place = graf_.ScreenToMap(at);
    const PointD world = RivData::ToWorld({double(place.x), double(place.y)});
    const auto kilometres = [](double metres) { return QString::number(metres / 1000, 'f', 3).replace(u'.', u','); };
    north_->setText(QStringLiteral("N ") + kilometres(world.y));
    east_->setText(QStringLiteral("Ö ") + kilometres(world.x));
}

void TVIEWFORM::moved(QMouseEvent& event) {
    if (held_ && panOnMove(event.position()))
        panned_ = true;
    showPlace(event.position());
}

bool TVIEWFORM::panOnMove(QPointF at) {
    const bool panning = mode_ == PointerMode::Pan || panned_;
    const QPointF by = at - anchor_;
    if (std::max(std::abs(by.x()), std::abs(by.y())) <= (panning ? 5 : 15) && !panned_)
        return false;
    canvas_->viewport()->setCursor(Qt::ClosedHandCursor);
    graf_.ScrollWindow(-by.x(), -by.y());
    anchor_ = at;
    viewMoved();
    return true;
}

void TVIEWFORM::released(QMouseEvent& event) {
    if (!std::exchange(held_, false)) // a gesture is judged at its first release
        return;
    if (std::exchange(panned_, false)) {
        setPointerMode(mode_);
        return;
    }
    const QPointF at = event.position();
    const Node place = graf_.ScreenToMap(at);
    if (TFormGrundKnappMeny* window = tool())
        return window->mapClicked(place);
    if (event.button() != Qt::LeftButton)
        return;
    if (mode_ == PointerMode::ZoomIn || mode_ == PointerMode::ZoomOut)
        return zoomStep(mode_ == PointerMode::ZoomIn, at);
    clicked(place, event.modifiers());
}

void TVIEWFORM::wheel(QWheelEvent& event) {
    const int turn = event.angleDelta().y() ? event.angleDelta().y() : event.angleDelta().x();
    if (held_ || turn == 0)
        return;
    const bool away = turn > 0;
    if (event.modifiers() & Qt::ShiftModifier)
        return zoomStep(away, event.position());
    const int step = away ? -20 : 20;
    event.modifiers() & Qt::ControlModifier ? graf_.ScrollWindow(step, 0) : graf_.ScrollWindow(0, step);
    viewMoved();
}

// ---- keys -----------------------------------------------------------------------------------------------------------

void TVIEWFORM::keyPressEvent(QKeyEvent* event) {
    if (!present_)
        return QMainWindow::keyPressEvent(event);
    const int step = event->modifiers() & Qt::ShiftModifier ? 200 : 40;
    switch (event->key()) {
    case Qt::Key_Left:
        graf_.ScrollWindow(-step, 0);
        break;
    case Qt::Key_Right:
        graf_.ScrollWindow(step, 0);
        break;
    case Qt::Key_Up:
        graf_.ScrollWindow(0, -step);
        break;
    case Qt::Key_Down:
        graf_.ScrollWindow(0, step);
        break;
    case Qt::Key_Plus:
        return zoomStep(true);
    case Qt::Key_Minus:
        return zoomStep(false);
    default:
        return QMainWindow::keyPressEvent(event);
    }
    viewMoved();
}

void TVIEWFORM::keyReleaseEvent(QKeyEvent* event) {
    if (!present_ || event->isAutoRepeat())
        return QMainWindow::keyReleaseEvent(event);
    if (event->key() == Qt::Key_Escape)
        return EndOperation();
    QMainWindow::keyReleaseEvent(event);
}
