#include "maplib/store/MapHistory.h"

#include "maplib/state/RivData.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/SheetFile.h"

MapHistory::State MapHistory::current() {
    return {mapStore().objects(), LagraTxt::Modes().attributeMode};
}

void MapHistory::begin() {
    undo_.clear();
    redo_.clear();
    now_ = current();
    revision_ = mapStore().revision();
}

bool MapHistory::settle(bool joined) {
    return open_ == 0 && note(joined);
}

bool MapHistory::note(bool joined) {
    if (revision_ == mapStore().revision())
        return false;
    revision_ = mapStore().revision();
    State before = std::exchange(now_, current());
    // Patterns that are fitted anew, or sets that are merged for the file, leave the map as it was.
    if (!now_.objects.difference(before.objects) && now_.textMode == before.textMode)
        return false;
    redo_.clear();
    if (!joined)
        undo_.push_back({std::move(before), ++lastNumber_});
    if (undo_.size() > most)
        undo_.pop_front();
    return true;
}

std::optional<Box> MapHistory::go(Steps& from, Steps& to) {
    if (from.empty())
        return {};
    Step step = std::move(from.back());
    from.pop_back();
    const Box changed = step.before.objects.difference(now_.objects).value_or(Box());
    to.push_back({std::exchange(now_, std::move(step.before)), step.number});
    mapStore().restore(now_.objects);
    LagraTxt::Modes().attributeMode = now_.textMode;
    mapStore().changed = true;
    mapStore().onlyColours = false;
    revision_ = mapStore().revision();
    return changed;
}

std::optional<Box> MapHistory::undo() {
    note(false);
    return go(undo_, redo_);
}

std::optional<Box> MapHistory::redo() {
    note(false);
    return go(redo_, undo_);
}

std::shared_ptr<const MapHistory::Aside> MapHistory::aside() {
    note(false);
    const QString file = sheetFile().path();
    return std::make_shared<const Aside>(undo_, redo_, now_, lastNumber_, file, Files::Stamp::of(file),
                                         RivData::map().para.origin, RivData::map().unitGround);
}

void MapHistory::back(const Aside& aside) {
    const QString file = sheetFile().path();
    if (file != aside.file || RivData::map().para.origin != aside.origin ||
        RivData::map().unitGround != aside.unitGround)
        return;
    undo_ = aside.undo;
    redo_ = aside.redo;
    now_ = aside.now;
    lastNumber_ = aside.lastNumber;
    if (Files::Stamp::of(file) != aside.stamp) {
        revision_ = 0;
        note(false);
        return;
    }
    mapStore().restore(now_.objects); // the same map: what it shares with its steps it goes on sharing
    revision_ = mapStore().revision();
}

MapStep::MapStep(Begins begins) : history_(mapHistory()) {
    if (begins == Now)
        history_.settle();
    ++history_.open_;
}

MapStep::~MapStep() {
    --history_.open_;
    history_.settle();
}
