// A digitizer tablet in place of the mouse.
#include "maplib/state/RivData.h"
#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/Rutnat.h"
#include "plan/mapwindow/window/MapUser.h"
#include "plan/mapwindow/window/Overlay.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/Messages.h"
#include "platform/widgets/Application.h"

#include <QApplication>
#include <QKeyEvent>

static const QString puckLayer = QStringLiteral("Digbord");

static void sayNoTablet() {
    ShowError(QStringLiteral("Ingen kontakt med digbordet.\r\nÄr bordet påslaget och dess cursor på den aktiva "
                             "delen?\r\nProgrammet ställer om till mus."));
}

bool TVIEWFORM::useTablet(bool on) {
    DigBord& tablet = digBord();
    if (!on) {
        tablet.close();
        tabletLeft();
        return false;
    }
    if (tablet.isOpen())
        return true;
    followGps(false); // they share a port
    for (const TabletFit::Which which : {TabletFit::Map, TabletFit::Screen})
        TabletFit::of(which) = TabletFit::whole();
    const WaitCursor hourglass;
    if (tablet.open() != DigBord::Opened::Yes) {
        sayNoTablet();
        return false;
    }
    // A tool may wait for the next input inside what this one begins.
    tablet.input = [this](const TabletInput& said) {
        QMetaObject::invokeMethod(
            this, [this, said] { tabletSays(said); }, Qt::QueuedConnection);
    };
    tablet.lost = [this] {
        tabletLeft();
        sayNoTablet();
    };
    puck_ = graf_.ScreenToMap(QPointF(graf_.window().width(), graf_.window().height()) / 2);
    canvas_->setOverlay(puckLayer, [this](QPainter& painter) {
        constexpr double arm = 9;
        const QPointF at = graf_.WindowToScreen(puck_.value_or(Node{0, 0}));
        QPainterPath cross;
        cross.moveTo(at - QPointF(arm, 0));
        cross.lineTo(at + QPointF(arm, 0));
        cross.moveTo(at - QPointF(0, arm));
        cross.lineTo(at + QPointF(0, arm));
        strokeSeen(painter, cross);
    });
    showInputNames();
    return true;
}

void TVIEWFORM::tabletLeft() {
    puck_.reset();
    canvas_->setOverlay(puckLayer, {});
    showInputNames();
}

void TVIEWFORM::showInputNames() {
    for (TFormGrundKnappMeny* window : tools_)
        if (window)
            window->showInputNames();
}

// The map window and what belongs to it; other windows get the puck's buttons as keys.
bool TVIEWFORM::isAtMap() const {
    if (QApplication::activeModalWidget())
        return false;
    const QWidget* window = QApplication::activeWindow();
    while (window && window != this)
        window = window->parentWidget();
    return window || !QApplication::activeWindow();
}

static void typeInto(QWidget* field, DigBord::Typed typed) {
    static constexpr std::pair<int, Qt::Key> keys[]{
        {8, Qt::Key_Backspace}, {9, Qt::Key_Tab}, {13, Qt::Key_Return}, {27, Qt::Key_Escape}, {32, Qt::Key_Space},
        {37, Qt::Key_Left},     {38, Qt::Key_Up}, {39, Qt::Key_Right},  {40, Qt::Key_Down},   {46, Qt::Key_Delete}};
    const auto known =
        std::find_if(std::begin(keys), std::end(keys), [&](auto key) { return key.first == typed.code; });
    const int key = known != std::end(keys) ? int(known->second) : typed.code;
    const QString text = typed.character ? QString(QLatin1Char(typed.character)) : QString();
    if (!field || (!key && text.isEmpty()))
        return;
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease})
        QCoreApplication::postEvent(field, new QKeyEvent(type, key, Qt::NoModifier, text));
}

void TVIEWFORM::tabletSays(const TabletInput& said) {
    if (!map_)
        return;
    if (!isAtMap())
        return typeInto(QApplication::focusWidget(), DigBord::typed(digBord().last()));
    const QPointF place = graf_.WindowToScreen(said.at);
    switch (said.kind) {
    case TabletInput::Moved:
    case TabletInput::Button:
        puck_ = graf_.ScreenToMap(place); // within the map
        showPlace(place);
        canvas_->viewport()->update();
        if (said.kind == TabletInput::Moved) {
            if (user_)
                user_->give({ToolInput::Moved, Rutnat::snapped(*puck_)});
            if (RivData::DrawOptions().scrollAtEdge && user_)
                scrollAtEdge(place);
        } else if (tool()) {
            const bool yellow = said.button == 5;
            toolInput(
                {ToolInput::Pressed, pointerPlace(), yellow ? ToolInput::Red : ToolInput::Button(said.button), yellow});
            showChanged();
        }
        return;
    case TabletInput::Key:
    case TabletInput::Option: {
        const bool option = said.kind == TabletInput::Option;
        QKeyEvent key(option ? QEvent::KeyPress : QEvent::KeyRelease, QChar(said.key).toUpper().unicode(),
                      option ? Qt::ControlModifier : Qt::NoModifier);
        QCoreApplication::sendEvent(this, &key);
        return;
    }
    case TabletInput::Word:
        return ExecuteCommand(said.word, said.code);
    case TabletInput::Escape:
        return EndOperation();
    }
}
