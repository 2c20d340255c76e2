// What a tool does to the map, gathered while the user works and carried out at the end: whole
// or not at all, with one redraw. Until commit() the map is as it was, so a tool may be left at any time.
//
//     MapChange change;
//     change.remove(area);
//     change.add(code, std::move(half));
//     change.commit();
#pragma once

#include "maplib/store/MapEdit.h"

class MapChange {
public:
    // "Bufferten" has it afterwards, unless something else is put in its place.
    void remove(const LineRef& line);
    void remove(Ref<Area> area);
    // It keeps its place among the others of its code. What is replaced twice is as the last one says; what goes as
    // well is gone. Lines get their pattern fitted to their ends, unless `with` has it already.
    void replace(const LineRef& line, int code, Line with, bool fitted = false);
    void replace(Ref<Area> area, Area with);
    void add(int code, Line line);
    void add(int code, Area area);
    void add(int code, PointObject point);
    void add(ObjectType type, int code, TextGroup text); // or symbol string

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
    std::vector<LineRef> removedLines_;
    std::vector<Ref<Area>> removedAreas_;
    std::vector<Replaced<LineRef, Line>> replacedLines_;
    std::vector<Replaced<Ref<Area>, Area>> replacedAreas_;
    std::vector<Added<Line>> addedLines_;
    std::vector<Added<Area>> addedAreas_;
    std::vector<Added<PointObject>> addedPoints_;
    std::array<std::vector<Added<TextGroup>>, 2> addedTexts_; // texts, symbol strings
};

// Carries an edit out and draws anew what looks otherwise. False after a message: somebody else has changed the map
// since it began, and nothing has happened.
bool carryOut(MapEdit& edit);

// Has this program the right to write the open map, or does it get it now? Says why not; tools ask before they begin.
bool mapMayChange();
