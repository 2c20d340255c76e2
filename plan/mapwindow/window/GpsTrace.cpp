#include "plan/mapwindow/window/GpsTrace.h"

#include "maplib/geom/RivMath.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Filtrera.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/MapHistory.h"
#include "plan/mapedit/edit/MapView.h"

static void refresh(const Line& line) {
    if (mapView())
        mapView()->refresh(line.box());
}

void GpsTrace::add(Node at) {
    if (!on_ || !RivData::PointInDelblad(at))
        return;
    constexpr double metres = 2, units = 4;
    const double step = std::max(units, metres / RivData::UnitGround());
    if (last_ && RivMath::Distance(last_, at) < step)
        return;
    if (last_) {
        mapHistory().settle();
        const bool goesOn = step_ != 0 && mapHistory().lastStep() == step_;
        const CursorScope cursors;
        if (const Line* line = mapStore().find(line_)) {
            Line longer(line->nodes);
            longer.attributes = line->attributes;
            longer.nodes.edit().push_back(at);
            Lagra::ReplaceLine(line_, std::move(longer));
        } else { // the first two places, or somebody has deleted the line
            Lagra::PutLine(RivData::map().window.traceLineCode, Line({last_, at}));
            line_ = Lagra::CurrentLineRef();
        }
        mapHistory().settle(goesOn); // the whole way is one step
        step_ = mapHistory().lastStep();
        refresh(*mapStore().find(line_));
    }
    last_ = at;
}

void GpsTrace::finish() {
    on_ = false;
    last_ = {};
    if (const LineRef line = std::exchange(line_, {}); mapStore().find(line)) {
        mapHistory().settle();
        const CursorScope cursors;
        Lagra::SetCurrentLine(line);
        Filtrera::FilterCurrentLine({TFilterPara::Douglas, 0.2 / RivData::UnitMm(), 0, 0, false});
        mapHistory().settle(mapHistory().lastStep() == step_);
        refresh(*mapStore().find(line));
    }
}
