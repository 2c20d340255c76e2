// Many lines under work at once: their nodes are linked, so that a line is split, shortened or given a node without
// being copied, and their segments are found by place. Made from lines of the map or of any list; take() gives the
// lines as they are then, in the same order, each part of a split line after the one before it.
//
// A node's number also names the segment that starts there. Marker nodes do not count as nodes here: they stay with
// the node that they follow.
#pragma once

#include "maplib/geom/SegmentGrid.h"
#include "maplib/store/MapObjects.h"

#include <unordered_map>

struct CheckedLine : Line {
    int code = 0;
    bool touched = false; // not as it was
    bool refit = false;   // its dash pattern must be fitted to its ends anew
};

class LineNet {
public:
    using Id = quint32;
    static constexpr Id none = ~0u;

    // Lines may be split and moved only if they take part. Where ends meet, the lowest priority keeps its place. The
    // line itself must stay until take(), which gives every part its attributes.
    void add(const Line& line, int code, bool takesPart = true, int priority = 0);
    std::vector<CheckedLine> take();

    // ---- walking: for (Id line = firstLine(); line != none; line = nextLine(line)) ----
    // A line is named by its first node.
    Id firstLine() const { return lineFrom(0); }
    Id nextLine(Id first) const;
    Id last(Id first) const;

    Id size() const { return Id(points_.size()); } // no node has this number yet
    const Node& at(Id node) const { return points_[node].at; }
    Id next(Id node) const { return isLast(node) ? none : points_[node].next; }
    Id previous(Id node) const { return isFirst(node) ? none : points_[node].previous; }
    bool isFirst(Id node) const {
        const Id before = points_[node].previous;
        return before == none || (points_[before].flags & Last);
    }
    bool isLast(Id node) const { return points_[node].flags & Last; }
    bool gone(Id node) const { return points_[node].flags & Gone; }
    bool isSegment(Id node) const { return !(points_[node].flags & (Last | Gone)); }
    quint64 order(Id node) const { return points_[node].order; }
    int code(Id node) const { return sources_[points_[node].line].code; }
    int priority(Id node) const { return sources_[points_[node].line].priority; }
    const AttributeRecords& says(Id node) const { return sources_[points_[node].line].line->attributes; }
    bool takesPart(Id node) const { return !(points_[node].flags & Aside); }
    bool degenerate(Id first) const; // fewer than two places, or there and back
    // How much of all lay before it when they were indexed: 0 to 1.
    double passed(Id node) const { return places_.empty() ? 0 : placeOf(node) / double(places_.size()); }

    // ---- what is near ----
    // Sorts the segments by place, unless they are: to be called before near(), once all lines are added, and again
    // where ends may have moved or many lines been split. It costs nothing while it is not worth while. Orders change.
    void index();
    // Segments whose boxes meet the box, in the order of the lines: found(Id) gives false to end it. Those that come
    // into being meanwhile are not found. `from`: an order to begin with.
    template <class Found> void near(const Box& box, Found found, quint64 from = 0) const {
        const Segments segments = segmentsNear(box, from);
        for (const Id segment : segments)
            if (isSegment(segment) && !found(segment))
                return;
    }

    // ---- changing ----
    // Ends the line at a place on the segment and begins another there; without a node there it gets one. Gives the
    // node that begins the other line; none when the place is an end already.
    Id split(Id segment, Node at);
    bool splitAt(Id node);
    void move(Id end, Node to); // the first or last node of a line
    Id dropFirst(Id first);     // gives the new first node
    Id dropLast(Id last);
    void remove(Id first); // the whole line
    void refit(Id node) { points_[node].flags |= Refit; }
    // For whoever compares segments: this one is no longer where it was.
    bool isBent(Id segment) const { return points_[segment].flags & Bent; }
    void setBent(Id segment) { points_[segment].flags |= Bent; }

private:
    enum Flag : quint32 { Last = 1, Gone = 2, Changed = 4, Refit = 8, StartsUp = 16, Bent = 32, Aside = 64 };
    struct Point {
        Node at;
        quint64 order;
        Id next, previous; // through all parts of the line that was added
        quint32 line, flags;
    };
    struct Source {
        const Line* line;
        int code, priority;
        bool gaps;
        Id first;
    };
    Id add(const Point& point) {
        points_.push_back(point);
        return size() - 1;
    }
    Id lineFrom(size_t source) const;
    void addMarkers(Nodes& nodes, Id node, bool end) const;
    void unlink(Id node);
    void noteGap(Id node); // before a line begins there: in a gap it begins with the pen up

    // The index knows the segments as they were: one that has been split since leads to its parts, which lie where it
    // lay but for what a rounded node is beside it.
    using Segments = SegmentGrid::Ids;
    static constexpr int room = 32; // bits between the orders of two nodes; what is above them is a place's number
    struct Place {
        Id node;
        Node at;
    };
    quint32 placeOf(Id node) const { return quint32(points_[node].order >> room); }
    const Segments& segmentsNear(const Box& box, quint64 from) const;
    void stray(Id segment, Node at); // part of the segment lies there now

    std::vector<Point> points_;
    std::vector<Source> sources_;
    std::unordered_map<Id, Nodes> markers_;
    SegmentGrid grid_{64};
    std::vector<Place> places_;
    int strayed_ = 0;             // how far parts lie outside the boxes of their segments
    mutable size_t passedBy_ = 0; // parts that were looked at in vain
    // Where a line ends another begins, and the question is the same.
    struct Answer {
        Box box;
        quint64 from = 0;
        Segments segments;
    };
    mutable Answer last_;
};
