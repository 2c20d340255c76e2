// Where the store's cursors stand, and what is kept outside every list. Private to the units of the store.
#pragma once

#include "maplib/store/AreaShapes.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapStore.h"

struct NodePlace {
    LineRef line;
    int index = -1;
};

// What CursorScope saves, with the text buffer.
struct StoreCursors {
    int lineCode = 0, areaCode = 0, pointCode = 0;
    Ref<Area> area, afterArea;
    LineRef line, afterLine;
    NodePlace node;

    Ref<PointObject> point, afterPoint;

    Ref<TextGroup> group, afterGroup;
    quint32 placement = 0, afterPlacement = 0; // ids
};

struct StoreEdits {
    TextBuffer text;
    std::optional<Line> undoLine;
    std::optional<Area> undoArea;
    std::optional<PointObject> undoPoint;

    // By kind: texts and symbol strings. A placement alone can come back only while its group is current.
    struct UndoText {
        std::optional<TextGroup> group;
        std::optional<TextPlacement> placement;
        Ref<TextGroup> from;
    };
    std::array<UndoText, 2> undoText;

    bool changed = false;
    QStringList files; // that the objects come from

    // Searches that step through the objects at one place skip the last two hits.
    template <class T> struct Hits {
        bool on = false;
        T first{}, second{};

        void start(bool record) { *this = {record, {}, {}}; }
        bool skips(const T& hit) const { return on && (hit == first || hit == second); }
        // After two hits, or a search that found nothing, the sequence starts over.
        void record(const T& hit) {
            if (first == T{} || hit == T{} || second != T{}) {
                first = hit;
                second = {};
            } else {
                second = hit;
            }
        }
    };
    Hits<LineRef> lineHits;
    Hits<Ref<PointObject>> pointHits;
    struct PlacementRef {
        Ref<TextGroup> group;
        quint32 placement = 0;
        friend bool operator==(const PlacementRef&, const PlacementRef&) = default;
    };
    Hits<PlacementRef> textHits;
    std::array<Ref<Area>, 2> areaHits;
    Ref<Area> excludedArea;
    LineRef excludedLine;
    Node lastTextHit;

    int searchStep = 20, boxMargin = 50, snapDistance = 20; // map units; the last two follow the view's scale
    bool ascending = true;                                  // order of the next line search
    bool orderA = false, orderB = false;                    // of the next line-and-area search
};

// Of the current session's store.
namespace StoreState {
inline StoreCursors& cur() {
    return mapStore().cursors();
}
inline StoreEdits& edits() {
    return mapStore().edits();
}
} // namespace StoreState
