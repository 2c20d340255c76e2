#include "plan/mapwindow/window/GpsTrace.h"

#include "maplib/geom/RivMath.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Filtrera.h"
#include "maplib/store/MapEdit.h"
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
        MapEdit edit;
        if (Line* line = edit.change(line_))
            line->nodes.edit().push_back(at);
        else // the first two places, or somebody has deleted the line
            line_ = edit.add(RivData::map().window.traceLineCode, Line({last_, at}));
        edit.commit();
        mapHistory().settle(goesOn); // the whole way is one step
        step_ = mapHistory().lastStep();
        refresh(*mapStore().find({line_, {}, 0}));
    }
    last_ = at;
}

void GpsTrace::finish() {
    on_ = false;
    last_ = {};
    MapEdit edit;
    if (Line* line = edit.change(std::exchange(line_, {}))) {
        mapHistory().settle();
        Nodes nodes = line->nodes;
        Filtrera::filter(nodes, {TFilterPara::Douglas, 0.2 / RivData::UnitMm(), 0, 0, false});
        line->nodes = std::move(nodes);
        const Line shown = *line;
        edit.commit();
        mapHistory().settle(mapHistory().lastStep() == step_);
        refresh(shown);
    }
}
