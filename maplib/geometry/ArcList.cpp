#include "maplib/geometry/ArcList.h"

#include "maplib/geom/NodeEdit.h"
#include "maplib/geometry/Cirkel.h"

namespace {

constexpr size_t mostOpen = 22, mostClosed = 21; // people lose their way among more

// Where a stretch, seen from its chord, rises through the three levels and comes down through them again.
std::array<double, 6> crossings(const std::vector<PointD>& shape, double side, const std::array<double, 3>& levels) {
    std::array<double, 6> found{};
    size_t next = 0;
    for (size_t i = 1; i < shape.size() && next < found.size(); ++i) {
        const PointD a = shape[i - 1], b = shape[i];
        while (next < found.size()) {
            const bool rising = next < levels.size();
            const double level = levels[rising ? next : 5 - next], from = side * a.y, to = side * b.y;
            if (rising ? to < level : to > level)
                break;
            const double share = to == from ? 0 : std::clamp((level - from) / (to - from), 0.0, 1.0);
            found[next++] = a.x + share * (b.x - a.x);
        }
    }
    return found;
}

// How a coordinate follows another one that goes from `was` to `now`.
double inStep(double value, double was, double now) {
    constexpr double least = 0.1;
    return std::abs(was) > least ? value / was * now : value;
}

} // namespace

std::optional<ArcList> ArcList::through(Node a, Node b, Node c, Node d, double pixel) {
    if (RivMath::Distance(a, b) < 5 * pixel)
        return {};
    ArcList list;
    list.closed = true;
    list.places = {a, c, b, d};
    return list;
}

std::optional<ArcList> ArcList::around(const Nodes& ring, double pixel) {
    const NodeEdit::Chord chord = NodeEdit::longestChord(ring);
    if (chord.first < 0)
        return {};
    const Node a = ring[size_t(chord.first)], b = ring[size_t(chord.second)];
    const RivMath::Frame frame(a, b);
    Node right = a, left = a;
    double most = 0, least = 0;
    for (const Node& node : ring)
        if (!node.isMarker()) {
            const double across = frame.WorldToFrame(node).y;
            if (across > most)
                most = across, right = node;
            if (across < least)
                least = across, left = node;
        }
    return through(a, b, right, left, pixel);
}

std::optional<ArcList> ArcList::along(const Nodes& stretch, std::optional<Node> before, std::optional<Node> after,
                                      double pixel, double width, std::optional<double> local) {
    if (stretch.size() < 2)
        return {};
    const Node a = stretch.front(), b = stretch.back();
    const double chord = RivMath::Distance(a, b);
    ArcList list;
    list.before = before;
    list.after = after;
    list.fitted_ = true;
    list.width_ = std::max(width, 2.0);
    list.corner = local || chord <= 5 * list.width_;
    if (chord < 4 * pixel || (list.corner && stretch.size() > 2))
        return {};

    const RivMath::Frame frame(a, b);
    std::vector<PointD> shape;
    for (const Node& node : stretch)
        shape.push_back(frame.WorldToFrame(node));
    const auto [least, most] =
        std::minmax_element(shape.begin(), shape.end(), [](PointD p, PointD q) { return p.y < q.y; });
    const double side = most->y >= -least->y ? 1 : -1, height = std::max(most->y, -least->y);
    const size_t top = size_t((side > 0 ? most : least) - shape.begin());
    const auto place = [&](PointD p) { return RivMath::RoundCoord(frame.FrameToWorld({p.x, side * p.y})); };
    const bool flat =
        stretch.size() == 2 || height < 3 || chord < 10 * pixel || (chord < 20 * pixel && height < 10 * pixel);
    list.apex = 1;
    if (flat) {
        list.places = {a, place({local.value_or(chord / 2), 0}), b};
        return list;
    }

    const double low = 0.25 * height, middle = 0.75 * height,
                 high = std::max(middle, std::min(0.95 * height, height - 4));
    const auto at = crossings(shape, side, {low, middle, high});
    const double mean = (at[2] + at[3]) / 2;
    const PointD apex(mean < chord ? mean : chord / 2, height);
    // The places on one side of the apex, from the end on.
    const auto flank = [&](PointD end, PointD lower, PointD upper, bool steep, std::optional<Node> beyond) {
        if (steep) {
            const double way = shape[top].x - end.x;
            lower = {end.x + 0.45 * way, 0.1 * height};
            upper = {end.x + 0.7 * way, 0.85 * height};
        }
        std::vector<PointD> places;
        const PointD outside = beyond ? frame.WorldToFrame(*beyond) : end;
        if (steep || side * outside.y > 0) // the line comes from over there and dips first
            places.push_back(lower);
        const double away = RivMath::Distance(apex, upper), enough = 5 * pixel;
        if (away > 0 && away < enough)
            upper = apex + (upper - apex) * (enough / away);
        if (RivMath::Distance(upper, end) > enough)
            places.push_back(upper);
        return places;
    };
    const auto first = flank({0, 0}, {at[0], low}, {at[1], middle}, top == 1, before);
    const auto second = flank({chord, 0}, {at[5], low}, {at[4], middle}, top + 2 == stretch.size(), after);
    list.places = {a};
    for (const PointD& p : first)
        list.places.push_back(place(p));
    list.apex = int(list.places.size());
    list.places.push_back(place(apex));
    for (auto p = second.rbegin(); p != second.rend(); ++p)
        list.places.push_back(place(*p));
    list.places.push_back(b);
    return list;
}

Nodes ArcList::curve() const {
    if (corner)
        return places;
    if (!closed)
        return Cirkel::Through(places, before, after);
    Nodes round = places;
    round.push_back(places.front());
    return Cirkel::Through(round, places.back(), places[1]);
}

// The ends of a fitted curve stay on their line.
bool ArcList::mayMove(int place) const {
    return (place > 0 || closed || !before) && (place + 1 < int(places.size()) || closed || !after);
}

int ArcList::nearest(Node to) const {
    int best = -1;
    double way = std::numeric_limits<double>::max();
    for (int i = 0; i < int(places.size()); ++i)
        if (const double distance = RivMath::Distance(places[size_t(i)], to); mayMove(i) && distance < way) {
            way = distance;
            best = i;
        }
    return best;
}

bool ArcList::mayAdd() const {
    return places.size() < (closed ? mostClosed : mostOpen);
}

bool ArcList::mayRemove(int place) const {
    return closed ? places.size() > 4 : places.size() > 3 && place > 0 && place + 1 < int(places.size());
}

Node ArcList::beside(int index, int way) const {
    const int count = int(places.size()), next = index + way;
    return places[size_t(closed ? (next + count) % count : std::clamp(next, 0, count - 1))];
}

int ArcList::add(int place, Node at) {
    const RivMath::Frame way(beside(place, -1), beside(place, 1));
    const bool ahead = way.WorldToFrame(at).x >= way.WorldToFrame(places[size_t(place)]).x;
    const int index = place + (ahead ? 1 : 0);
    places.insert(places.begin() + index, at);
    if (apex >= index)
        ++apex;
    return index;
}

void ArcList::remove(int place) {
    places.erase(places.begin() + place);
    if (apex == place)
        apex = -1;
    else if (apex > place)
        --apex;
}

ArcList ArcList::moved(int place, Node to) const {
    if (place == apex && !closed)
        return corner && fitted_ ? cornerMoved(to) : apexMoved(to);
    ArcList result = *this;
    result.places[size_t(place)] = to;
    return result;
}

// A new curve gets a place on either side of its apex; those that are there keep their share of its way.
ArcList ArcList::apexMoved(Node to) const {
    ArcList result = *this;
    result.fitted_ = false;
    result.places[size_t(apex)] = to;
    const RivMath::Frame frame(places.front(), places.back());
    const double chord = RivMath::Distance(places.front(), places.back());
    const PointD was = frame.WorldToFrame(places[size_t(apex)]), now = frame.WorldToFrame(to);
    const auto world = [&](PointD p) { return RivMath::RoundCoord(frame.FrameToWorld(p)); };
    if (fitted_ && places.size() == 3) {
        result.places = {places[0], world({0.5 * now.x, 0.75 * now.y}), to,
                         world({chord - 0.5 * (chord - now.x), 0.75 * now.y}), places[2]};
        result.apex = 2;
        return result;
    }
    for (const int way : {1, -1}) { // what goes from behind the apex leaves its number
        const int beside = apex + way, end = way > 0 ? int(places.size()) - 1 : 0;
        if (beside == end)
            continue;
        const double from = way > 0 ? chord : 0; // the end of the chord on this side
        PointD p = frame.WorldToFrame(places[size_t(beside)]);
        bool stays;
        if (beside + way != end) {
            p = p + (now - was);
            stays = std::abs(p.y) >= std::abs(frame.WorldToFrame(places[size_t(beside + way)]).y);
        } else {
            p = {from + inStep(p.x - from, was.x - from, now.x - from), inStep(p.y, was.y, now.y)};
            stays = (p.x - from) * (now.x - from) >= 0 && std::abs(p.x - from) <= std::abs(now.x - from);
        }
        if (stays)
            result.places[size_t(beside)] = world(p);
        else
            result.remove(beside);
    }
    return result;
}

// A notch in the line, square to it and as wide as the line needs to be seen there.
ArcList ArcList::cornerMoved(Node to) const {
    ArcList result = *this;
    result.fitted_ = false;
    const RivMath::Frame frame(places.front(), places.back());
    const double along = frame.WorldToFrame(places[size_t(apex)]).x, height = frame.WorldToFrame(to).y;
    const double up = height < 0 ? -1 : 1, out = std::abs(height), half = 1.25 * width_;
    const auto world = [&](double x, double y) { return RivMath::RoundCoord(frame.FrameToWorld({x, up * y})); };
    result.places = {places.front()};
    if (out > 3 * width_)
        result.places.push_back(world(along - half, width_));
    if (out > 2 * width_)
        result.places.push_back(world(along - half, out - width_));
    result.apex = int(result.places.size());
    result.places.push_back(world(along, out));
    if (out > 2 * width_)
        result.places.push_back(world(along + half, out - width_));
    if (out > 3 * width_)
        result.places.push_back(world(along + half, width_));
    result.places.push_back(places.back());
    return result;
}

ArcList ArcList::transformed(const TTransformPara& by) const {
    ArcList result = *this;
    for (Node& place : result.places)
        place = RivMath::ApplyTransformation(by, place);
    for (std::optional<Node>* end : {&result.before, &result.after})
        if (*end)
            **end = RivMath::ApplyTransformation(by, **end);
    return result;
}
