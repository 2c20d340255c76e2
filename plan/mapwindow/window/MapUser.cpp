#include "plan/mapwindow/window/MapUser.h"

#include "maplib/state/RivData.h"
#include "maplib/store/MapHistory.h"
#include "maplib/store/MapSearch.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapwindow/window/ViewMain.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPainter>
#include <QTimer>

namespace {
const QString sketchLayer = QStringLiteral("Verktyg 1"), bandLayer = QStringLiteral("Verktyg 2");
quint32 lastStep = 0;
} // namespace

MapUser::MapUser(TVIEWFORM& window, TFormGrundKnappMeny& menu, std::optional<ToolInput> first)
    : window_(window), menu_(menu) {
    if (first)
        inputs_.push_back(*first);
    mapHistory().settle();
    lastStep = mapHistory().lastStep();
    window_.setUser(this);
}

quint32 MapUser::stepBefore() {
    return lastStep;
}

MapUser::~MapUser() {
    window_.setUser(nullptr);
    inputs_.insert(inputs_.end(), afterEnd_.begin(), afterEnd_.end());
    for (const ToolInput& input : inputs_) // clicks that came faster than the program worked: they begin the next edit
        if (input.kind == ToolInput::Pressed)
            QMetaObject::invokeMethod(
                &window_, [&window = window_, input] { window.toolInput(input); }, Qt::QueuedConnection);
    rubberBand({});
    show({});
}

void MapUser::give(ToolInput input) {
    // Upright or level, when the user wants it so.
    if (RivData::DrawOptions().rightAngles && band_.kind == RubberBand::Line) {
        const qint64 dx = qint64(input.at.x) - band_.anchor.x, dy = qint64(input.at.y) - band_.anchor.y;
        (std::abs(dx) < std::abs(dy) ? input.at.x : input.at.y) =
            std::abs(dx) < std::abs(dy) ? band_.anchor.x : band_.anchor.y;
    }
    if (band_.kind == RubberBand::Line)
        window_.showLength(RivMath::Distance(band_.anchor, input.at));
    if (input.yellow && labels_.yellow.isEmpty())
        return;
    if (input.kind != ToolInput::Moved)
        window_.setStatus(1, {}); // what was said to the step before
    std::deque<ToolInput>& inputs = editSession().live() ? inputs_ : afterEnd_;
    if (input.kind == ToolInput::Moved && !inputs.empty() && inputs.back().kind == ToolInput::Moved)
        inputs.back() = input; // only where the pointer is now
    else
        inputs.push_back(input);
}

void MapUser::deletePressed(Node at) {
    ToolInput input{ToolInput::Ended, at};
    input.deleteKey = true;
    for (const QString& offered : {labels_.blue, labels_.blue.isEmpty() ? labels_.green : QString()})
        if (offered.startsWith(QStringLiteral("Ta bort"))) {
            input.kind = ToolInput::Pressed;
            input.button = ToolInput::Blue;
        }
    inputs_.push_back(input);
}

ToolInput MapUser::next(bool pulse) {
    constexpr int beat = 300; // ms
    QElapsedTimer passed;
    passed.start();
    QTimer wakes; // there may be no event to come
    if (pulse)
        wakes.start(beat);
    // What "near" means follows the scale, which the user may change meanwhile.
    const auto near =
        qScopeGuard([this] { MapSearch::setReach(std::max(1, int(std::lround(window_.unitsPerPixel())))); });
    while (editSession().live() || !inputs_.empty()) { // what was clicked before the end counts
        if (!inputs_.empty()) {
            const ToolInput input = inputs_.front();
            inputs_.pop_front();
            return input;
        }
        if (pulse && passed.elapsed() >= beat)
            return {ToolInput::Pulse, window_.pointerPlace()};
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return {ToolInput::Ended, window_.pointerPlace()};
}

void MapUser::labels(const ButtonLabels& labels) {
    labels_ = labels;
    menu_.SetButtonLabels(labels);
}

void MapUser::rubberBand(const RubberBand& band) {
    band_ = band;
    if (band.kind != RubberBand::Line)
        window_.showLength({});
    if (band.kind == RubberBand::None)
        return window_.canvas().setOverlay(bandLayer, {});
    window_.canvas().setOverlay(
        bandLayer, [this](QPainter& painter) { paintBand(painter, band_, window_.pointerPlace(), window_.graf()); });
}

void MapUser::show(const Sketch& sketch) {
    if (sketch.empty())
        return window_.sketchDone(sketchLayer);
    window_.sketchDone({}); // the one before goes at once
    window_.canvas().setOverlay(
        sketchLayer, [sketch, &graf = window_.graf()](QPainter& painter) { paintSketch(painter, sketch, graf); });
}

void MapUser::codeChosen(ObjectType type, int code) {
    menu_.codeChosen(type, code);
}

void MapUser::objectMade(ObjectType type) {
    menu_.objectMade(type);
}
