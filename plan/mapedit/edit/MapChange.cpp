#include "plan/mapedit/edit/MapChange.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/MapHistory.h"
#include "plan/mapedit/edit/MapView.h"

// The current line's pattern ends whole at both ends.
static void fitDashes(int code) {
    const DrawingScope keep;
    RitaLinj::SelectLineCode(code);
    Lagra::FirstNode();
    Lagra::StripMarkers();
    StreckAn::FitDashLine();
}

void MapChange::remove(const LineRef& line) {
    removedLines_.push_back(line);
}

void MapChange::remove(Ref<Area> area) {
    removedAreas_.push_back(area);
}

void MapChange::replace(const LineRef& line, int code, Line with, bool fitted) {
    with.changed();
    replacedLines_.push_back({line, code, std::move(with), fitted});
}

void MapChange::replace(Ref<Area> area, Area with) {
    for (Ring& ring : with.rings)
        ring.changed();
    replacedAreas_.push_back({area, 0, std::move(with)});
}

void MapChange::add(int code, Line line) {
    line.changed();
    addedLines_.push_back({code, std::move(line)});
}

void MapChange::add(int code, Area area) {
    for (Ring& ring : area.rings)
        ring.changed();
    addedAreas_.push_back({code, std::move(area)});
}

bool MapChange::empty() const {
    return removedLines_.empty() && removedAreas_.empty() && replacedLines_.empty() && replacedAreas_.empty() &&
           addedLines_.empty() && addedAreas_.empty();
}

bool MapChange::possible() const {
    MapStore& store = mapStore();
    const auto line = [&](const LineRef& ref) { return store.lineSlots().find(ref.line) != nullptr; };
    const auto area = [&](Ref<Area> ref) { return store.areaSlots().find(ref) != nullptr; };
    return std::all_of(removedLines_.begin(), removedLines_.end(), line) &&
           std::all_of(removedAreas_.begin(), removedAreas_.end(), area) &&
           std::all_of(replacedLines_.begin(), replacedLines_.end(), [&](const auto& r) { return line(r.object); }) &&
           std::all_of(replacedAreas_.begin(), replacedAreas_.end(), [&](const auto& r) { return area(r.object); });
}

// Of all that goes and comes.
Box MapChange::extent() const {
    MapStore& store = mapStore();
    Box all;
    const auto add = [&](const Box& box) {
        if (!box.empty()) {
            all.add({box.x0, box.y0});
            all.add({box.x1, box.y1});
        }
    };
    for (const LineRef& line : removedLines_)
        add(store.find(line)->box());
    for (const Ref<Area> area : removedAreas_)
        add(store.areaSlots().find(area)->box());
    for (const auto& line : replacedLines_)
        add(store.find(line.object)->box()), add(line.with.box());
    for (const auto& area : replacedAreas_)
        add(store.areaSlots().find(area.object)->box()), add(area.with.box());
    for (const auto& line : addedLines_)
        add(line.object.box());
    for (const auto& area : addedAreas_)
        add(area.object.box());
    return all;
}

static MapView::Right takeSheet() {
    return mapView() ? mapView()->takeSheet() : MapView::rightByLock();
}

bool MapChange::commit() {
    if (empty())
        return true;
    if (takeSheet() == MapView::Right::Refused) // after one that was read anew new objects still go in
        return false;
    if (!possible()) {
        Meny::ShowError(QStringLiteral("Kartan har ändrats under tiden. Gör om ändringen."));
        return false;
    }
    const Box changed = extent();
    const MapStep step;
    const bool deletes = replacedLines_.empty() && replacedAreas_.empty() && addedLines_.empty() && addedAreas_.empty();
    for (const LineRef& line : removedLines_) {
        Lagra::SetCurrentLine(line);
        deletes ? Lagra::DeleteLine() : Lagra::DeleteLineNoUndo();
    }
    for (const Ref<Area> area : removedAreas_) {
        Lagra::SetCurrentArea(area);
        if (deletes) {
            Lagra::DeleteRing();
        } else {
            mapStore().areaSlots().take(area);
            Lagra::SetChanged(true);
        }
    }
    for (auto& line : replacedLines_) {
        if (!mapStore().lineSlots().find(line.object.line)) // taken away as well
            continue;
        Lagra::ReplaceLine(line.object, std::move(line.with));
        if (!line.fitted)
            fitDashes(line.code);
    }
    for (auto& area : replacedAreas_)
        if (mapStore().areaSlots().find(area.object))
            Lagra::ReplaceArea(area.object, std::move(area.with));
    for (auto& line : addedLines_) {
        Lagra::PutLine(line.code, std::move(line.object));
        fitDashes(line.code);
    }
    for (auto& area : addedAreas_)
        Lagra::PutArea(area.code, std::move(area.object));
    *this = {};
    if (MapView* view = mapView())
        view->refresh(changed);
    return true;
}

bool mapMayChange() {
    return takeSheet() == MapView::Right::Ours;
}
