#include "maplib/geometry/LineNet.h"

#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"

namespace {

bool oddGaps(const Nodes& markers) {
    return NodeEdit::gapMarkers(markers, int(markers.size())) % 2 == 1;
}

} // namespace

void LineNet::add(const Line& line, int code, bool takesPart, int priority) {
    const quint32 source = quint32(sources_.size()), aside = takesPart ? 0u : quint32(Aside);
    Id last = none;
    for (const Node& node : line.nodes) {
        if (node.isMarker()) {
            if (last != none) {
                markers_[last].push_back(node);
                sources_.back().gaps |= node.y == Node::gapMarker;
            }
            continue;
        }
        const Id id = add({node, quint64(points_.size()) << room, none, last, source, aside});
        if (last == none) {
            sources_.push_back({&line, code, priority, false, id});
        } else {
            points_[last].next = id;
        }
        last = id;
    }
    if (last != none)
        points_[last].flags |= Last;
}

// ---- walking ----

LineNet::Id LineNet::lineFrom(size_t source) const {
    for (; source < sources_.size(); ++source)
        if (sources_[source].first != none)
            return sources_[source].first;
    return none;
}

LineNet::Id LineNet::last(Id first) const {
    while (!isLast(first))
        first = points_[first].next;
    return first;
}

LineNet::Id LineNet::nextLine(Id first) const {
    const Point& end = points_[last(first)];
    return end.next != none ? end.next : lineFrom(end.line + 1);
}

bool LineNet::degenerate(Id first) const {
    Nodes places; // the first few that differ from the one before
    for (Id node = first; node != none && places.size() < 4; node = next(node))
        if (places.empty() || places.back() != at(node))
            places.push_back(at(node));
    return places.size() < 2 || (places.size() == 3 && places[0] == places[2]);
}

// ---- what is near ----

void LineNet::index() {
    constexpr int enough = 2;         // a unit is what rounding does
    constexpr size_t worthWhile = 50; // looks in vain for each node; sorting costs no more
    if (!places_.empty() && strayed_ <= enough && passedBy_ <= worthWhile * points_.size())
        return;
    passedBy_ = 0;
    places_.clear();
    places_.reserve(points_.size());
    for (const Source& source : sources_)
        for (Id node = source.first; node != none; node = points_[node].next) {
            points_[node].order = quint64(places_.size()) << room;
            places_.push_back({node, points_[node].at});
        }
    grid_.build(places_.size(), [this](auto add) {
        for (quint32 i = 0; i < places_.size(); ++i)
            if (isSegment(places_[i].node))
                add(i, Box::of(places_[i].at, places_[i + 1].at));
    });
    strayed_ = 0;
    last_ = {};
}

const LineNet::Segments& LineNet::segmentsNear(const Box& box, quint64 from) const {
    if (last_.box == box && last_.from == from)
        return last_.segments;
    last_ = {box, from, {}};
    Segments places;
    grid_.find({box.x0 - strayed_, box.y0 - strayed_, box.x1 + strayed_, box.y1 + strayed_}, quint32(from >> room),
               places);
    size_t looked = 0;
    for (const quint32 place : places)
        for (Id node = places_[place].node; node != none && placeOf(node) == place; node = points_[node].next) {
            ++looked;
            if (isSegment(node) && order(node) >= from && Box::of(at(node), at(points_[node].next)).meets(box))
                last_.segments.push_back(node);
        }
    passedBy_ += looked - size_t(places.size());
    return last_.segments;
}

void LineNet::stray(Id segment, Node at) {
    last_.box = {};
    const quint32 place = placeOf(segment);
    if (place + 1 >= places_.size())
        return;
    const Box box = Box::of(places_[place].at, places_[place + 1].at);
    strayed_ = std::max({strayed_, box.x0 - at.x, at.x - box.x1, box.y0 - at.y, at.y - box.y1});
}

// ---- changing ----

void LineNet::noteGap(Id node) {
    if (!sources_[points_[node].line].gaps)
        return;
    bool up = false;
    for (Id before = node; !isFirst(before);) {
        before = points_[before].previous;
        if (const auto markers = markers_.find(before); markers != markers_.end())
            up ^= oddGaps(markers->second);
        if (isFirst(before))
            up ^= bool(points_[before].flags & StartsUp);
    }
    if (up)
        points_[node].flags |= StartsUp;
}

// The node goes on as the first of the new line, so that its segment keeps its name; the old line gets a new last node.
bool LineNet::splitAt(Id node) {
    if (isFirst(node) || isLast(node))
        return false;
    noteGap(node);
    const Point point = points_[node];
    const Id before = point.previous;
    const Id end = add({point.at, point.order - 1, node, before, point.line, (point.flags & Aside) | Last | Changed});
    points_[before].next = end;
    points_[node].previous = end;
    points_[node].flags |= Changed;
    return true;
}

LineNet::Id LineNet::split(Id segment, Node at) {
    const Id next = points_[segment].next;
    if (at == points_[segment].at)
        return splitAt(segment) ? segment : none;
    if (at == points_[next].at)
        return splitAt(next) ? next : none;
    const Point a = points_[segment], b = points_[next];
    // As far between the two as the place lies; where there is no room left, beside the first.
    const double toA = RivMath::DistanceInt(a.at, at), toB = RivMath::DistanceInt(at, b.at);
    const quint64 room = b.order - a.order;
    const quint64 step = std::min(quint64(double(room) * (toA / (toA + toB))), room > 0 ? room - 1 : 0);
    const Id middle =
        add({at, a.order + std::max<quint64>(step, room > 1), next, segment, a.line, (a.flags & Aside) | Changed});
    points_[segment].next = middle;
    points_[next].previous = middle;
    stray(segment, at);
    splitAt(middle);
    return middle;
}

void LineNet::move(Id end, Node to) {
    points_[end].at = to;
    points_[end].flags |= Changed;
    if (isSegment(end))
        stray(end, to);
    if (!isFirst(end))
        stray(points_[end].previous, to);
}

void LineNet::unlink(Id node) {
    Point& point = points_[node];
    if (point.previous == none)
        sources_[point.line].first = point.next;
    else
        points_[point.previous].next = point.next;
    if (point.next != none)
        points_[point.next].previous = point.previous;
    point.flags |= Gone;
}

LineNet::Id LineNet::dropFirst(Id first) {
    const Id next = points_[first].next;
    noteGap(next);
    unlink(first);
    points_[next].flags |= Changed;
    return next;
}

LineNet::Id LineNet::dropLast(Id last) {
    const Id before = points_[last].previous;
    unlink(last);
    points_[before].flags |= Last | Changed;
    return before;
}

void LineNet::remove(Id first) {
    for (bool end = false; !end;) {
        end = isLast(first);
        const Id next = points_[first].next;
        unlink(first);
        first = next;
    }
}

std::vector<CheckedLine> LineNet::take() {
    grid_ = SegmentGrid(1);
    places_ = {};
    std::vector<CheckedLine> lines;
    for (const Source& source : sources_)
        for (Id node = source.first; node != none;) {
            CheckedLine line;
            line.code = source.code;
            line.attributes = source.line->attributes;
            Nodes& nodes = line.nodes.edit();
            quint32 flags = 0;
            for (bool end = false; !end; node = points_[node].next) {
                const Point& point = points_[node];
                end = point.flags & Last;
                nodes.push_back(point.at);
                if (source.gaps || !markers_.empty())
                    addMarkers(nodes, node, end);
                flags |= point.flags;
            }
            line.touched = flags & (Changed | Refit);
            line.refit = flags & Refit;
            lines.push_back(std::move(line));
        }
    return lines;
}

void LineNet::addMarkers(Nodes& nodes, Id node, bool end) const {
    const Point& point = points_[node];
    if (end && (point.flags & Changed))
        return;
    Nodes markers;
    if (const auto found = markers_.find(node); found != markers_.end())
        markers = found->second;
    if (point.flags & StartsUp) {
        const auto own = std::find_if(markers.begin(), markers.end(), [](Node n) { return n.y == Node::gapMarker; });
        if (own == markers.end())
            markers.insert(markers.begin(), {0, Node::gapMarker});
        else
            markers.erase(own); // two at one node are none
    }
    nodes.insert(nodes.end(), markers.begin(), markers.end());
}
