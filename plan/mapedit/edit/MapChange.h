// What a tool does to the lines and areas of the map, gathered while the user works and carried out at the end: whole
// or not at all, with one redraw. Until commit() the map is as it was, so a tool may be left at any time.
//
//     MapChange change;
//     change.remove(area);
//     change.add(code, std::move(half));
//     change.commit();
#pragma once

#include "maplib/store/MapStore.h"

class MapChange {
public:
    void remove(const LineRef& line); // "Bufferten" has it afterwards
    void remove(Ref<Area> area);
    void absorb(const LineRef& line); // it has become part of another object
    void absorb(Ref<Area> area);
    // It keeps its place among the others of its code. What is replaced twice is as the last one says; what goes as
    // well is gone. Lines get their pattern fitted to their ends, unless `with` has it already.
    void replace(const LineRef& line, int code, Line with, bool fitted = false);
    void replace(Ref<Area> area, Area with);
    void add(int code, Line line);
    void add(int code, Area area);
    // What "Bufferten" has afterwards, when that isn't a whole object of the map.
    void keep(Line line) { keptLine_ = std::move(line); }
    // An area as it was, of which this change makes others: `now` and those added.
    void keep(Area area, Ref<Area> now) {
        keptArea_ = std::move(area);
        changedArea_ = now;
    }

    bool empty() const;
    // The last object replaced or added is the current one afterwards. False after a message when the map may not be
    // changed, or when an object is gone: nothing has happened then.
    bool commit();

private:
    template <class Ref, class Value> struct Replaced {
        Ref object;
        int code; // of lines
        Value with;
        bool fitted = false;
    };
    template <class Value> struct Added {
        int code;
        Value object;
    };
    bool possible() const;
    Box extent() const;

    std::vector<LineRef> removedLines_, absorbedLines_;
    std::vector<Ref<Area>> removedAreas_, absorbedAreas_;
    std::vector<Replaced<LineRef, Line>> replacedLines_;
    std::vector<Replaced<Ref<Area>, Area>> replacedAreas_;
    std::vector<Added<Line>> addedLines_;
    std::vector<Added<Area>> addedAreas_;
    std::optional<Line> keptLine_;
    std::optional<Area> keptArea_;
    Ref<Area> changedArea_;
};

// "Bufferten" for areas; false: it is empty. Where it holds an area as it was before a change, what the change made of
// it goes, so that no stand is there twice. The area is the current one.
bool putBackArea(int code);

// Has this program the right to write the open map, or does it get it now? Says why not; tools ask before they begin.
bool mapMayChange();
