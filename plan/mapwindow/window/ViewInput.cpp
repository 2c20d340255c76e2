// Pointer and keys of the map window.
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/Rutnat.h"
#include "plan/mapwindow/window/MapUser.h"
#include "plan/mapwindow/window/ViewMain.h"

#include <QCursor>
#include <QKeyEvent>
#include <QLabel>
#include <QMouseEvent>
#include <QPainter>
#include <QTimer>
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

// ---- a tool's user ----

// A press as the five colours, with a mouse of two buttons or three.
static std::optional<ToolInput> inputOf(const QMouseEvent& event) {
    ToolInput input;
    input.kind = ToolInput::Pressed;
    const bool ctrl = event.modifiers() & Qt::ControlModifier, shift = event.modifiers() & Qt::ShiftModifier;
    switch (event.button()) {
    case Qt::LeftButton:
        input.button = ctrl ? ToolInput::Red : ToolInput::White;
        input.yellow = shift;
        break;
    case Qt::MiddleButton:
        input.button = ToolInput::Red;
        break;
    case Qt::RightButton:
        input.button = ctrl ? ToolInput::Green : ToolInput::Blue;
        break;
    default:
        return {};
    }
    if (input.yellow)
        input.button = ToolInput::Red;
    return input;
}

std::unique_ptr<ToolIo> TVIEWFORM::toolIo(TFormGrundKnappMeny& menu) {
    Meny::setStatusReceiver([this](const QString& text) { setStatus(1, text); }); // long runs take it for a time
    return std::make_unique<MapUser>(*this, menu, std::exchange(begins_, {}));
}

Node TVIEWFORM::pointerPlace() const {
    return Rutnat::snapped(graf_.ScreenToMap(canvas_->viewport()->mapFromGlobal(QCursor::pos())));
}

void TVIEWFORM::toolInput(const ToolInput& input) {
    if (user_)
        return user_->give(input);
    if (editSession().running())
        return;
    begins_ = input;
    tool()->mapClicked(input.at);
    begins_.reset();
}

// 1 to 5 are the coloured buttons, at the pointer.
bool TVIEWFORM::toolKey(int key) {
    if (!tool() || key < Qt::Key_1 || key > Qt::Key_5)
        return false;
    ToolInput input{ToolInput::Pressed, pointerPlace()};
    input.yellow = key == Qt::Key_5;
    if (!input.yellow)
        input.button = ToolInput::Button(key - Qt::Key_1 + 1);
    toolInput(input);
    return true;
}

void TVIEWFORM::pointTo(std::optional<Node> at) {
    const QString layer = QStringLiteral("Gummisnodd");
    if (!at)
        return canvas_->setOverlay(layer, {});
    canvas_->setOverlay(layer, [this, at](QPainter& painter) {
        paintBand(painter, {RubberBand::Line, *at}, pointerPlace(), graf_);
    });
}

void TVIEWFORM::sketchDone(const QString& layer) {
    constexpr int soon = 50; // ms: a change of the map has begun its drawing by then
    leaving_ = layer;
    QTimer::singleShot(soon, this, [this] {
        if (!drawing_.drawing() && !leaving_.isEmpty())
            canvas_->setOverlay(std::exchange(leaving_, {}), {});
    });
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
    if (tool())
        canvas_->viewport()->update(); // what follows the pointer
    if (user_ && !panned_)
        user_->give({ToolInput::Moved, pointerPlace()});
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
    if (tool()) {
        if (auto input = inputOf(event)) {
            input->at = Rutnat::snapped(place);
            toolInput(*input);
        }
        return;
    }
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
    if (event->key() == Qt::Key_Delete && user_)
        return user_->deletePressed(pointerPlace());
    if (event->key() == Qt::Key_Escape || event->key() == Qt::Key_Delete)
        return EndOperation();
    if (event->modifiers() == Qt::NoModifier && toolKey(event->key()))
        return;
    QMainWindow::keyReleaseEvent(event);
}
