#include "plan/mapedit/tools/AreaOutline.h"

#include "maplib/geom/RivMath.h"

#include <cmath>

namespace {

// Counter-clockwise from the upper left, as the picture is seen.
constexpr std::array<Pixel, 8> steps{{{-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}}};
enum Direction { UpLeft = 0, Left, DownLeft, Down, DownRight, Right, UpRight, Up };

} // namespace

AreaOutline::AreaOutline(const BoundaryPicture& picture, Pixel start, int direction)
    : picture_(&picture), start_(start), at_(start), last_(start), first_(direction),
      direction_(direction), nodes_{picture.placeOf(start)} {}

std::optional<AreaOutline> AreaOutline::begin(const BoundaryPicture& picture, Node inside, QString* error) {
    error->clear();
    Pixel at = picture.pixelOf(inside);
    if (!picture.inside(at) || at.y == 0 || at.y + 1 == picture.height())
        return {};
    if (picture.isLine(at)) {
        *error = QStringLiteral("Cursorn på en gräns.");
        return {};
    }
    while (!picture.isLine(at))
        if (--at.x < 0)
            return {};
    // The region lies to the right; its outline goes up there first.
    for (const Direction up : {UpRight, Up, UpLeft})
        if (picture.isLine(at + steps[up]))
            return AreaOutline(picture, at, up);
    for (const auto& [down, back] : {std::pair(DownRight, UpLeft), std::pair(Down, Up), std::pair(DownLeft, UpRight)})
        if (picture.isLine(at + steps[down]))
            return AreaOutline(picture, at + steps[down], back);
    *error = QStringLiteral("Fel");
    return {};
}

void AreaOutline::vertex(Pixel at) {
    if (const Node node = picture_->placeOf(at); nodes_.back() != node)
        nodes_.push_back(node);
    last_ = at;
}

// Where the line from `beyond_` to the candidate crosses the one from the last vertex to the junction.
void AreaOutline::corner(Pixel candidate) {
    if (!std::exchange(cornerWaits_, false))
        return;
    const auto real = [](Pixel p) { return PointD(p.x + 0.25, p.y + 0.25); };
    const RivMath::Frame frame(real(last_), real(junctionAt_));
    const PointD junction = frame.WorldToFrame(real(junctionAt_)), to = frame.WorldToFrame(real(candidate)),
                 from = frame.WorldToFrame(real(beyond_));
    const double slope = to.x == from.x ? 0 : (to.y - from.y) / (to.x - from.x);
    const double along = slope == 0 ? to.x : to.x - to.y / slope;
    constexpr double farthest = 10; // pixels
    if (std::abs(from.y) > std::abs(to.y) || to.y * from.y < 0 || along < junction.x || along > junction.x + farthest)
        return vertex(junctionAt_);
    const PointD crossing = frame.FrameToWorld({along, 0});
    const Pixel pixel{int(std::lround(crossing.x)), int(std::lround(crossing.y))};
    if (picture_->isLine(pixel))
        return vertex(pixel);
    if (const auto node = picture_->nodeBeside(pixel))
        return vertex(*node);
    const Node origin = picture_->placeOf({0, 0});
    nodes_.push_back(RivMath::RoundCoord(PointD(origin) + crossing * picture_->unitsPerPixel()));
    last_ = pixel;
}

// The vertices that the pixel gives before the outline leaves it.
void AreaOutline::turnAt(int direction) {
    constexpr int quiet = 2;
    if (picture_->isNode(at_)) {
        corner(at_);
        quiet_ = quiet;
        vertex(at_);
        junction_ = false;
    } else if (quiet_ > 0) {
        --quiet_;
        if (std::exchange(junction_, false)) {
            beyond_ = at_ + steps[size_t(direction)];
            cornerWaits_ = true;
        }
    } else if (picture_->linesBeside(at_) > 2) {
        corner(at_);
        quiet_ = quiet;
        if (const auto node = picture_->nodeBeside(at_)) {
            vertex(*node);
        } else {
            junction_ = true;
            junctionAt_ = at_;
        }
    }
}

void AreaOutline::close() {
    corner(start_);
    if (std::exchange(junction_, false))
        vertex(junctionAt_);
    if (!picture_->isNode(start_) && nodes_.size() > 2) // begun in the middle of a line
        nodes_.erase(nodes_.begin());
    if (nodes_.front() != nodes_.back())
        nodes_.push_back(nodes_.front());
}

AreaOutline::Event AreaOutline::follow() {
    constexpr int many = 500;
    for (;;) {
        at_ = at_ + steps[size_t(direction_)];
        if (at_.x < 1 || at_.y < 1 || at_.x > picture_->width() - 2 || at_.y > picture_->height() - 2)
            return Event::Outside;
        // The first boundary pixel on the region's side, from the way it came on.
        const int back = (direction_ + 4) % 8;
        int turn = 2;
        while (turn < 8 && !picture_->isLine(at_ + steps[size_t(back + turn) % 8]))
            ++turn;
        direction_ = (back + turn) % 8;
        const bool end = direction_ == back;
        if (!end)
            turnAt(direction_);
        // After a loose end the outline comes past its start on the line's other side.
        if (at_ == start_ && (back != first_ || direction_ == first_)) {
            close();
            return Event::Closed;
        }
        if (end)
            return Event::LineEnd;
        if (++steps_ == many) {
            steps_ = 0;
            return Event::Long;
        }
    }
}

namespace {

struct Piece { // of a line, between two nodes
    Node from, to;
};

std::optional<Node> crossing(const Piece& a, const Piece& b) {
    const double ax = a.to.x - a.from.x, ay = a.to.y - a.from.y, bx = b.to.x - b.from.x, by = b.to.y - b.from.y;
    const double x = b.from.x - a.from.x, y = b.from.y - a.from.y, across = ax * by - ay * bx;
    if (across == 0)
        return {};
    const double alongA = (x * by - y * bx) / across, alongB = (x * ay - y * ax) / across;
    if (alongA < 0 || alongA > 1 || alongB < 0 || alongB > 1)
        return {};
    return Node{qint32(std::lround(a.from.x + alongA * ax)), qint32(std::lround(a.from.y + alongA * ay))};
}

// Where lines cross within the box, the nearest to its middle.
std::optional<Node> crossingIn(const Box& box, Node middle, const std::vector<const Nodes*>& lines) {
    std::vector<Piece> pieces;
    for (const Nodes* line : lines) {
        Node last;
        for (const Node& node : *line) {
            if (node.isMarker())
                continue;
            if (last && Box{std::min(last.x, node.x), std::min(last.y, node.y), std::max(last.x, node.x),
                            std::max(last.y, node.y)}
                            .meets(box))
                pieces.push_back({last, node});
            last = node;
        }
    }
    std::optional<Node> best;
    for (size_t i = 0; i < pieces.size(); ++i)
        for (size_t j = 0; j < i; ++j)
            if (const auto at = crossing(pieces[i], pieces[j]);
                at && box.contains(*at) && (!best || RivMath::Distance(*at, middle) < RivMath::Distance(*best, middle)))
                best = at;
    return best;
}

} // namespace

void snapToNodes(Nodes& ring, const std::vector<const Nodes*>& lines, int reach) {
    Box near;
    for (const Node& node : ring)
        near.add(node);
    near = {near.x0 - reach, near.y0 - reach, near.x1 + reach, near.y1 + reach};
    Nodes candidates;
    for (const Nodes* line : lines)
        for (const Node& node : *line)
            if (!node.isMarker() && near.contains(node))
                candidates.push_back(node);
    for (Node& node : ring) {
        std::optional<Node> best;
        int least = reach;
        for (const Node& other : candidates) {
            const int dx = std::abs(other.x - node.x), dy = std::abs(other.y - node.y);
            if (dx < reach && dy < reach && std::min(dx, dy) < least) {
                least = std::min(dx, dy);
                best = other;
            }
        }
        if (!best)
            best = crossingIn({node.x - reach, node.y - reach, node.x + reach, node.y + reach}, node, lines);
        node = best.value_or(node);
    }
    if (!ring.empty())
        ring.back() = ring.front();
    ring.erase(std::unique(ring.begin(), ring.end()), ring.end());
}

void dropLooseEnds(Nodes& ring) {
    Nodes kept;
    for (const Node& node : ring) {
        if (kept.size() > 1 && kept[kept.size() - 2] == node)
            kept.pop_back();
        else if (kept.empty() || kept.back() != node)
            kept.push_back(node);
    }
    size_t first = 0, last = kept.size(); // the ring may begin on such a line
    while (last - first > 3 && kept[first + 1] == kept[last - 2]) {
        ++first;
        --last;
    }
    ring.assign(kept.begin() + qsizetype(first), kept.begin() + qsizetype(last));
    if (ring.size() < 4)
        ring.clear();
}
