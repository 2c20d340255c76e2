#include "plan/mapwindow/window/MapTablet.h"

#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapwindow/window/MapGps.h"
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

MapTablet::~MapTablet() {
    digBord().close();
    digBord().input = {};
    digBord().lost = {};
}

bool MapTablet::mouseDraws() const {
    return !puck_ || digBord().mouseToo;
}

bool MapTablet::use(bool on) {
    DigBord& tablet = digBord();
    if (!on) {
        tablet.close();
        left();
        return false;
    }
    if (tablet.isOpen())
        return true;
    window_.gps().follow(false); // they share a port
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
            &window_, [this, said] { hear(said); }, Qt::QueuedConnection);
    };
    tablet.lost = [this] {
        left();
        sayNoTablet();
    };
    const Graf& view = window_.graf();
    puck_ = view.ScreenToMap(QPointF(view.window().width(), view.window().height()) / 2);
    window_.canvas().setOverlay(puckLayer, [this](QPainter& painter) {
        constexpr double arm = 9;
        const QPointF at = window_.graf().WindowToScreen(puck_.value_or(Node{0, 0}));
        QPainterPath cross;
        cross.moveTo(at - QPointF(arm, 0));
        cross.lineTo(at + QPointF(arm, 0));
        cross.moveTo(at - QPointF(0, arm));
        cross.lineTo(at + QPointF(0, arm));
        strokeSeen(painter, cross);
    });
    window_.showInputNames();
    return true;
}

void MapTablet::left() {
    puck_.reset();
    window_.canvas().setOverlay(puckLayer, {});
    window_.showInputNames();
}

// The map window and what belongs to it; other windows get the puck's buttons as keys.
bool MapTablet::isAtMap() const {
    if (QApplication::activeModalWidget())
        return false;
    const QWidget* window = QApplication::activeWindow();
    while (window && window != &window_)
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

void MapTablet::hear(const TabletInput& said) {
    if (!window_.mapPresent())
        return;
    if (!isAtMap())
        return typeInto(QApplication::focusWidget(), DigBord::typed(digBord().last()));
    const QPointF place = window_.graf().WindowToScreen(said.at);
    switch (said.kind) {
    case TabletInput::Moved:
        puck_ = window_.graf().ScreenToMap(place); // within the map
        window_.canvas().viewport()->update();
        return window_.pointerAt(place, true);
    case TabletInput::Button: {
        puck_ = window_.graf().ScreenToMap(place);
        const bool yellow = said.button == 5;
        window_.toolInput({ToolInput::Pressed, window_.pointerPlace(),
                           yellow ? ToolInput::Red : ToolInput::Button(said.button), yellow});
        return window_.showChanged();
    }
    case TabletInput::Key:
    case TabletInput::Option: {
        QKeyEvent key(QEvent::KeyPress, QChar(said.key).toUpper().unicode(),
                      said.kind == TabletInput::Option ? Qt::ControlModifier : Qt::NoModifier);
        QCoreApplication::sendEvent(&window_, &key);
        return;
    }
    case TabletInput::Word:
        return window_.ExecuteCommand(said.word, said.code);
    case TabletInput::Escape:
        return window_.EndOperation();
    }
}
