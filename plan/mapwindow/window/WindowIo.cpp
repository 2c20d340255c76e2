#include "plan/mapwindow/window/WindowIo.h"

#include "maplib/draw/PainterDriver.h"
#include "maplib/draw/Sketch.h"
#include "maplib/geom/RivMath.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapwindow/window/Overlay.h"
#include "plan/mapwindow/window/ViewMain.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTimer>

namespace {

constexpr int blink = 150; // ms
const QString bandLayer = QStringLiteral("Gummiband"), sketchLayer = QStringLiteral("Skiss");

// Held level or upright when the user wants it so.
Node bandEnd(Node anchor, Node at) {
    if (!RivData::DrawOptions().rightAngles)
        return at;
    return std::abs(at.y - anchor.y) < std::abs(at.x - anchor.x) ? Node{at.x, anchor.y} : Node{anchor.x, at.y};
}

QString lengthText(double units) {
    return RivData::DrawOptions().lengthsInKm
               ? QString::number(units * RivData::UnitGround() / 1000, 'f', 3).replace(u'.', u',') +
                     QStringLiteral(" km")
               : QString::number(units * RivData::UnitMm(), 'f', 1).replace(u'.', u',') + QStringLiteral(" mm");
}

} // namespace

WindowIo::WindowIo(TVIEWFORM& window, TFormGrundKnappMeny& tool, std::optional<ToolInput> first)
    : window_(window), tool_(tool) {
    if (first) {
        last_ = *first;
        inputs_.push_back(*first);
    }
    window_.setInput(this);
}

WindowIo::~WindowIo() {
    window_.setInput(nullptr);
    window_.canvas().setOverlay(bandLayer, {});
    window_.canvas().setOverlay(sketchLayer, {});
    window_.setStatus(1, {});
}

void WindowIo::post(const ToolInput& input) {
    last_.at = input.at;
    if (input.kind == ToolInput::Moved && !inputs_.empty() && inputs_.back().kind == ToolInput::Moved)
        inputs_.pop_back(); // only the last place counts
    inputs_.push_back(input);
    showBand();
}

ToolInput WindowIo::next(bool pulse) {
    QElapsedTimer waited;
    waited.start();
    QTimer wake;
    if (pulse)
        wake.start(blink);
    while (inputs_.empty() && editSession().live()) {
        if (pulse && waited.elapsed() >= blink)
            return {ToolInput::Pulse, last_.at};
        QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
    }
    if (!editSession().live())
        return {ToolInput::Ended, last_.at};
    const ToolInput input = inputs_.front();
    inputs_.pop_front();
    return input;
}

void WindowIo::labels(const ButtonLabels& labels) {
    tool_.SetButtonLabels(labels);
}

void WindowIo::rubberBand(const RubberBand& band) {
    band_ = band;
    showBand();
}

void WindowIo::showBand() {
    if (band_.kind == RubberBand::None)
        return window_.canvas().setOverlay(bandLayer, {});
    if (band_.kind == RubberBand::Line)
        window_.setStatus(1, lengthText(RivMath::Distance(band_.anchor, bandEnd(band_.anchor, last_.at))));
    window_.canvas().setOverlay(bandLayer, [band = band_, at = last_.at, &graf = window_.graf()](QPainter& painter) {
        QPainterPath path;
        if (band.kind == RubberBand::Line) {
            path.moveTo(graf.WindowToScreen(band.anchor));
            path.lineTo(graf.WindowToScreen(bandEnd(band.anchor, at)));
        } else if (band.kind == RubberBand::Rectangle) {
            path.addRect(QRectF(graf.WindowToScreen(band.anchor), graf.WindowToScreen(at)).normalized());
        } else {
            QPolygonF figure;
            for (const Node& node : band.figure)
                figure << graf.WindowToScreen(QPointF(double(at.x) + node.x, double(at.y) + node.y));
            path.addPolygon(figure);
        }
        strokeSeen(painter, path);
    });
}

void WindowIo::show(const Sketch& sketch) {
    if (sketch.empty())
        return window_.canvas().setOverlay(sketchLayer, {});
    window_.canvas().setOverlay(sketchLayer, [sketch, &graf = window_.graf()](QPainter& painter) {
        PainterDriver driver(painter, {graf.unitsPerPixel(), graf.toMap({0, 0}), graf.visible()});
        sketch.replay(driver);
    });
}

void WindowIo::codeChosen(ObjectType type, int code) {
    tool_.codeChosen(type, code);
}

void WindowIo::objectMade(ObjectType type) {
    tool_.objectMade(type);
}
