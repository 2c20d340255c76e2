// Pointer and keys of the map window.
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/edit/OptionKeys.h"
#include "plan/mapedit/edit/Rutnat.h"
#include "plan/mapedit/windows/FrmValjM.h"
#include "plan/mapwindow/window/MapUser.h"
#include "plan/mapwindow/window/Overlay.h"
#include "plan/mapwindow/window/PointerButtons.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"

#include <QCursor>
#include <QDateTime>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QTimer>
#include <QWheelEvent>

static const QString rectangleLayer = QStringLiteral("Rektangel"), frameLayer = QStringLiteral("Ram");

void TVIEWFORM::setTool(PointerMode mode, TFormGrundKnappMeny* window) {
    tools_.at(size_t(mode)) = window;
}

TFormGrundKnappMeny* TVIEWFORM::tool() const {
    return tools_[size_t(mode_)];
}

void TVIEWFORM::setPointerMode(PointerMode mode) {
    mode_ = mode;
    QWidget* map = canvas_->viewport();
    map->unsetCursor();
    if (!map_) {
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
    case PointerMode::Rectangle:
        map->setCursor(Qt::CrossCursor);
        break;
    case PointerMode::MoveRectangle:
        map->setCursor(Qt::DragMoveCursor);
        setStatus(0, QStringLiteral("Flytta rektangeln"));
        break;
    case PointerMode::Stands:
        break;
    default:
        setStatus(0, QStringLiteral("Panorera"));
    }
}

void TVIEWFORM::EndOperation() {
    setStatus(1, {});
    editSession().stop();
    if (TFormGrundKnappMeny* window = tool())
        window->finish();
    placeDone_ = {};
    canvas_->setOverlay(rectangleLayer, {});
    if (mode_ == PointerMode::MoveRectangle)
        setPointerMode(PointerMode::Pan);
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

std::unique_ptr<ToolIo> TVIEWFORM::toolIo(TFormGrundKnappMeny& menu) {
    return std::make_unique<MapUser>(*this, menu, std::exchange(begins_, {}));
}

Node TVIEWFORM::pointerPlace() const {
    if (!tablet_.mouseDraws())
        return Rutnat::snapped(*tablet_.puck());
    return Rutnat::snapped(graf_.ScreenToMap(canvas_->viewport()->mapFromGlobal(QCursor::pos())));
}

void TVIEWFORM::showInputNames() {
    for (TFormGrundKnappMeny* window : tools_)
        if (window)
            window->showInputNames();
}

void TVIEWFORM::toolInput(const ToolInput& input) {
    if (user_)
        return user_->give(input);
    if (!tool() || editSession().running())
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

void TVIEWFORM::showLength(std::optional<double> units) {
    length_->setVisible(units.has_value());
    if (units)
        length_->setText(RivData::DrawOptions().lengthsInKm
                             ? Numbers::formatFixedSv(*units * RivData::UnitGround() / 1000, 3) + QStringLiteral(" km")
                             : Numbers::formatFixedSv(*units * RivData::UnitMm(), 1) + QStringLiteral(" mm"));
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

// ---- rectangles -----------------------------------------------------------------------------------------------------

void TVIEWFORM::showFrame(const Box& frame) {
    if (frame.empty())
        return canvas_->setOverlay(frameLayer, {});
    canvas_->setOverlay(frameLayer, [this, frame](QPainter& painter) {
        const QRectF place = graf_.onScreen(frame);
        QPainterPath path;
        path.addRect(place);
        strokeSeen(painter, path);
        constexpr double side = 6;
        painter.setPen(QPen(Qt::black, 1));
        painter.setBrush(Qt::white);
        for (const double x : {place.left(), place.center().x(), place.right()})
            for (const double y : {place.top(), place.center().y(), place.bottom()})
                if (QPointF(x, y) != place.center())
                    painter.drawRect(QRectF(x - side / 2, y - side / 2, side, side));
    });
}

void TVIEWFORM::paintOver(const QImage& picture, const Box& part) {
    paintedOver_.emplace_back(picture, part);
    canvas_->setOverlay(QStringLiteral("Ifyllda ytor"), [this](QPainter& painter) {
        QImage layer(graf_.window(), QImage::Format_ARGB32_Premultiplied); // the last one of several at a place
        layer.fill(Qt::transparent);
        QPainter over(&layer);
        for (const auto& [image, place] : paintedOver_)
            over.drawImage(graf_.onScreen(place), image);
        over.end();
        painter.setCompositionMode(QPainter::CompositionMode_Multiply); // the map's lines and letters stay
        painter.drawImage(0, 0, layer);
        painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    });
}

void TVIEWFORM::showMarks(const Sketch& marks) {
    const QString layer = QStringLiteral("Märken");
    if (marks.empty())
        return canvas_->setOverlay(layer, {});
    canvas_->setOverlay(layer, [this, marks](QPainter& painter) { paintSketch(painter, marks, graf_); });
}

void TVIEWFORM::showText(const Box& around) {
    const QString layer = QStringLiteral("Text");
    if (around.empty())
        return canvas_->setOverlay(layer, {});
    canvas_->setOverlay(layer, [this, around](QPainter& painter) {
        constexpr double margin = 3;
        QPainterPath path;
        path.addRect(graf_.onScreen(around).adjusted(-margin, -margin, margin, margin));
        strokeSeen(painter, path, 1, Qt::magenta);
    });
}

void TVIEWFORM::askPlace(Node size, std::function<void(Node)> done) {
    placeDone_ = std::move(done);
    placeSize_ = size;
    setPointerMode(PointerMode::MoveRectangle);
}

void TVIEWFORM::showMovedRectangle(QPointF at) {
    const double units = graf_.unitsPerPixel();
    const QRectF place(at, QSizeF(placeSize_.x, placeSize_.y) / units);
    const Box& map = graf_.rectangle();
    const Node corner = graf_.ScreenToMap(at);
    const bool fits = qint64(corner.x) + placeSize_.x <= map.x1 && qint64(corner.y) + placeSize_.y <= map.y1;
    canvas_->viewport()->setCursor(fits ? Qt::DragMoveCursor : Qt::ForbiddenCursor);
    canvas_->setOverlay(rectangleLayer, [place](QPainter& painter) {
        QPainterPath path;
        path.addRect(place);
        strokeSeen(painter, path);
    });
}

// ---- pointer --------------------------------------------------------------------------------------------------------

bool TVIEWFORM::eventFilter(QObject* object, QEvent* event) {
    if (object != canvas_->viewport() || !map_)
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
    case QEvent::ContextMenu: // a right click's release comes here too
        return true;
    default:
        return QMainWindow::eventFilter(object, event);
    }
}

void TVIEWFORM::pressed(QMouseEvent& event) {
    if (!held_) {
        anchor_ = event.position();
        pressed_ = {};
        panned_ = false;
    }
    held_ = true;
    pressed_ |= event.button();
}

void TVIEWFORM::showPlace(QPointF at) {
    const Node place = Rutnat::snapped(graf_.ScreenToMap(at));
    const PointD world = RivData::ToWorld({double(place.x), double(place.y)});
    const auto kilometres = [](double metres) { return QString::number(metres / 1000, 'f', 3).replace(u'.', u','); };
    north_->setText(QStringLiteral("N ") + kilometres(world.y));
    east_->setText(QStringLiteral("Ö ") + kilometres(world.x));
}

void TVIEWFORM::moved(QMouseEvent& event) {
    const QPointF at = event.position();
    if (held_ && mode_ == PointerMode::Rectangle && pressed_ == Qt::LeftButton) {
        constexpr double still = 4;                             // pixels
        if (!user_ && (at - anchor_).manhattanLength() > still) // pulled: press and release are its two corners
            return toolInput({ToolInput::Pressed, Rutnat::snapped(graf_.ScreenToMap(anchor_)), ToolInput::White});
    } else if ((held_ || quickPan_) && !quick_ && panOnMove(at)) {
        panned_ = true;
    }
    if (placeDone_)
        showMovedRectangle(at);
    pointerAt(at, !panned_ && tablet_.mouseDraws());
}

void TVIEWFORM::pointerAt(QPointF at, bool draws) {
    showPlace(at);
    if (tool())
        canvas_->viewport()->update(); // what follows the pointer
    if (user_ && draws)
        user_->give({ToolInput::Moved, Rutnat::snapped(graf_.ScreenToMap(at))});
    if (RivData::DrawOptions().scrollAtEdge && user_ && !held_)
        scrollAtEdge(at);
}

void TVIEWFORM::scrollAtEdge(QPointF pointer) {
    if (const QPointF step = graf_.EdgeScrollStep(pointer); !step.isNull()) {
        graf_.ScrollWindow(step.x(), step.y());
        viewMoved();
    }
}

// The pointer is moved, or stays where a desktop that refuses this leaves it.
void TVIEWFORM::movePointer(QPointF pointer) {
    QWidget* map = canvas_->viewport();
    QCursor::setPos(map->mapToGlobal(pointer.toPoint()));
    anchor_ = map->mapFromGlobal(QCursor::pos());
}

// The map follows the hand. Without a button it runs ahead of the pointer, which comes back to the middle: one can go
// on for ever.
bool TVIEWFORM::panOnMove(QPointF at) {
    const bool free = !held_, panning = mode_ == PointerMode::Pan || quickPan_;
    const QPointF by = at - anchor_;
    if (std::max(std::abs(by.x()), std::abs(by.y())) <= (panned_ && !free ? 0 : panning ? 5 : 15))
        return false;
    canvas_->viewport()->setCursor(Qt::ClosedHandCursor);
    const QPointF step = free ? 3 * by : by;
    graf_.ScrollWindow(-step.x(), -step.y());
    viewMoved();
    free ? movePointer(QPointF(graf_.window().width(), graf_.window().height()) / 2) : void(anchor_ = at);
    return true;
}

void TVIEWFORM::released(QMouseEvent& event) {
    if (!std::exchange(held_, false)) // a gesture is judged at its first release
        return;
    quickPan_ = false;
    const QPointF at = event.position();
    if (std::exchange(panned_, false))
        return setPointerMode(mode_);
    if (placeDone_ && event.button() == Qt::LeftButton) {
        showMovedRectangle(at); // the pointer may have come here without a move
        if (canvas_->viewport()->cursor().shape() == Qt::ForbiddenCursor)
            return;
        const auto done = std::exchange(placeDone_, {});
        canvas_->setOverlay(rectangleLayer, {});
        setPointerMode(PointerMode::Pan);
        done(graf_.ScreenToMap(at));
        return showChanged();
    }
    const bool three = RivData::map().window.pointingDevice == 1;
    if (tool() && !tablet_.mouseDraws()) {
        // only the tablet does
    } else if (tool()) {
        const auto button = three ? threeButtonMouse(event.button(), pressed_ & ~Qt::MouseButtons(event.button()))
                                  : twoButtonMouse(event.button(), event.modifiers());
        if (button)
            toolInput({ToolInput::Pressed, Rutnat::snapped(graf_.ScreenToMap(at)), button->button, button->yellow});
    } else if (event.button() == Qt::RightButton) {
        contextMenu(event.globalPosition().toPoint());
    } else if (event.button() == Qt::LeftButton) {
        if (mode_ == PointerMode::ZoomIn || mode_ == PointerMode::ZoomOut)
            zoomStep(mode_ == PointerMode::ZoomIn, at);
        else
            clicked(graf_.ScreenToMap(at), event.modifiers());
    }
    saveByItself();
    showChanged();
}

void TVIEWFORM::saveByItself() {
    constexpr qint64 interval = 59960; // ms
    if (map_ && RivData::map().window.automaticSave && !editSession().running() && mapStore().changed &&
        QDateTime::currentMSecsSinceEpoch() - savedAt_ > interval)
        save();
}

void TVIEWFORM::contextMenu(QPoint place) {
    QMenu menu;
    const auto add = [&](const char* name) {
        if (const MapCommand* row = MapCommands::find(QLatin1StringView(name))) {
            QAction* action = menu.addAction(row->text, this, [name = row->name] { MapCommands::run(name); });
            action->setEnabled(MapCommands::available(*row));
        }
    };
    for (const char* name : {"Panorera", "ZoomaInPeka", "ZoomaUtPeka"})
        add(name);
    menu.addSeparator();
    for (const char* name : {"SnabbForstoring1", "SnabbForstoring2", "SnabbForstoringAv", "SnabbPanorering"})
        add(name);
    menu.exec(place);
}

void TVIEWFORM::wheel(QWheelEvent& event) {
    const int turn = event.angleDelta().y() ? event.angleDelta().y() : event.angleDelta().x();
    if (held_ || quick_ || turn == 0)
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
    if (!map_)
        return QMainWindow::keyPressEvent(event);
    const int pressed = event->key();
    if (event->modifiers() & Qt::ControlModifier && ToggleOptionKey(RivData::DrawOptions(), pressed)) {
        if (pressed == Qt::Key_G || pressed == Qt::Key_B)
            redraw();
        MapCommands::run(QStringLiteral("#INSTALLNINGAR")); // which shows what the key has done
        return;
    }
    // The windows of tools send what is pressed there: the keys of commands work in them too.
    const QKeySequence keys(event->keyCombination());
    for (const MapCommand& row : MapCommands::all())
        if (!row.shortcut.isEmpty() && row.shortcut == keys)
            return void(MapCommands::run(row.name));
    const int step = event->modifiers() & Qt::ShiftModifier ? 200 : 40;
    switch (pressed) {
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
        if (event->isAutoRepeat() || !commandKey(pressed, event->modifiers()))
            QMainWindow::keyPressEvent(event);
        return;
    }
    viewMoved();
}

// What ends or deletes, the buttons of tools, and the keys that the user has given command words.
bool TVIEWFORM::commandKey(int key, Qt::KeyboardModifiers with) {
    if (key == Qt::Key_Escape || key == Qt::Key_Delete) {
        if (key == Qt::Key_Delete && user_)
            user_->deletePressed(pointerPlace());
        else if (key == Qt::Key_Escape && tool() && mode_ != PointerMode::Draw && !editSession().running())
            tool()->close();
        else
            EndOperation();
        return true;
    }
    if (with & ~Qt::KeypadModifier)
        return false;
    if (toolKey(key))
        return true;
    QString word;
    if (key >= Qt::Key_A && key <= Qt::Key_Z)
        word = Meny::WordOfKey(key - Qt::Key_A + 'A');
    else if (key >= Qt::Key_F2 && key <= Qt::Key_F12)
        word = Meny::WordOfKey(key - Qt::Key_F1 + 1);
    if (word.isEmpty())
        return false;
    static const QStringList colours{QStringLiteral("#Vit"), QStringLiteral("#Röd"), QStringLiteral("#Grön"),
                                     QStringLiteral("#Blå"), QStringLiteral("#Gul")};
    if (const auto colour = colours.indexOf(word); colour >= 0)
        toolKey(Qt::Key_1 + int(colour));
    else
        ExecuteCommand(word);
    return true;
}

void TVIEWFORM::ExecuteCommand(QString word, int code) {
    // The line in work is kept first, so that "Spara" stores it too.
    if (editSession().defer([this, word, code] { ExecuteCommand(word, code); }))
        return;
    if (word.startsWith(u"#MENY") && !FrmValjM::RunMenuCommand(word))
        return;
    if (word.isEmpty() || (word.startsWith(u"#HAMTABUFFERT") && mode_ != PointerMode::Draw))
        return;
    if (MapCommands::find(word))
        MapCommands::run(word, code);
    else
        ShowError(QStringLiteral("Kommandot ") + word + QStringLiteral(" utförs ej."));
}
