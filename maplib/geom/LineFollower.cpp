#include "maplib/geom/LineFollower.h"

#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"

namespace {

void append(Nodes& nodes, Node node) {
    if (nodes.empty() || nodes.back() != node)
        nodes.push_back(node);
}

// How far a place lies beyond a segment's ends.
double overshoot(double along, double length) {
    return std::max({0.0, -along, along - length});
}

} // namespace

LineFollower::LineFollower(const Nodes& line, Node entry, SnapReach reach) : reach_(reach) {
    follow(line, entry);
    path_ = {entry_};
}

void LineFollower::follow(const Nodes& line, Node entry) {
    line_.clear();
    along_.clear();
    for (const Node& node : line)
        if (!node.isMarker() && (line_.empty() || line_.back() != node)) {
            along_.push_back(line_.empty() ? 0 : along_.back() + RivMath::Distance(line_.back(), node));
            line_.push_back(node);
        }
    closed_ = line_.size() > 2 && line_.front() == line_.back();
    const LineSnap snap = snapToLine(line_, entry, reach_);
    entry_ = snap.node < 0 ? entry : snap.at;
    entryNode_ = std::max(snap.node, 0);
    entryAlong_ = snap.node < 0 ? 0 : along(entryNode_, entry_);
    direction_ = 0;
    progress_ = 0;
}

double LineFollower::along(int node, Node at) const {
    const double place = along_[size_t(node)] + RivMath::Distance(line_[size_t(node)], at);
    return node + 1 < int(line_.size()) ? std::min(place, along_[size_t(node) + 1]) : place;
}

double LineFollower::progressTo(double place) const {
    const double way = direction_ * (place - entryAlong_);
    return closed_ && way < 0 ? way + along_.back() : way;
}

void LineFollower::endAt(double place, Node at) {
    const double whole = along_.back();
    if (direction_ == 0) {
        direction_ = 1;
        const double ahead = progressTo(place);
        if (ahead < 0 || (closed_ && ahead > whole / 2))
            direction_ = -1;
    }
    double progress = progressTo(place);
    // Over the entry of a closed line: the path has come round, or is back at its start.
    if (closed_ && progress - progress_ > whole / 2)
        progress = 0;
    else if (closed_ && progress_ - progress > whole / 2)
        progress = whole;
    if (progress <= 0)
        build(0, entry_);
    else
        build(progress, closed_ && progress >= whole ? entry_ : at);
}

void LineFollower::build(double progress, Node end) {
    progress_ = progress;
    path_ = earlier_;
    append(path_, entry_);
    const int last = int(line_.size()) - 1;
    if (progress > 0) {
        int node = direction_ > 0 ? entryNode_ + 1 : entryNode_;
        for (int steps = 0; steps < last; ++steps, node += direction_) { // a closed line has its first node twice
            if (closed_ && (node < 0 || node > last))
                node = node < 0 ? last - 1 : 1;
            if (node < 0 || node > last)
                break;
            const double way = progressTo(along_[size_t(node)]);
            if (way >= progress)
                break;
            if (way > 0)
                append(path_, line_[size_t(node)]);
        }
        append(path_, end);
    } else {
        direction_ = 0;
    }
}

void LineFollower::moveTo(Node pointer) {
    if (line_.size() < 2)
        return;
    const LineSnap snap = snapToLine(line_, pointer, reach_);
    if (snap.near)
        return endAt(along(snap.node, snap.at), snap.at);
    // From where the path is, node by node toward the pointer.
    const int last = int(line_.size()) - 1;
    int node = snapToLine(line_, path_.back(), reach_).node;
    const auto step = [&](int by) {
        const int next = node + by;
        return closed_ ? (next < 0 ? last - 1 : next > last ? 1 : next) : std::clamp(next, 0, last);
    };
    const auto distance = [&](int i) { return RivMath::AxisDistance(line_[size_t(i)], pointer); };
    for (int steps = 0; steps < last; ++steps) {
        const int next = distance(step(1)) < distance(step(-1)) ? step(1) : step(-1);
        if (distance(next) >= distance(node))
            break;
        node = next;
    }
    if (RivMath::AxisDistance(entry_, pointer) <= distance(node))
        build(0, entry_);
    else
        endAt(along_[size_t(node)], line_[size_t(node)]);
}

std::optional<LineFollower::Hop> LineFollower::meeting(const Nodes& line, Node near) const {
    const double reach = reach_.line;
    Box around; // of the followed line
    for (const Node& node : line_)
        around.add(node);
    const auto widened = [&](const Box& box) {
        return Box{box.x0 - reach_.line, box.y0 - reach_.line, box.x1 + reach_.line, box.y1 + reach_.line};
    };
    std::vector<size_t> close; // segments of the other line
    for (size_t i = 1; i < line.size(); ++i)
        if (widened(around).meets(Box::of(line[i - 1], line[i])))
            close.push_back(i);

    std::optional<Hop> best;
    quint32 bestWay = std::numeric_limits<quint32>::max();
    bool bestInFirst = false, bestInLast = false;
    for (size_t s = 1; s < line_.size(); ++s) {
        const Node from = line_[s - 1], to = line_[s];
        const RivMath::Frame frame(from, to);
        const double length = RivMath::Distance(from, to);
        const Box box = widened(Box::of(from, to));
        for (const size_t i : close) {
            if (!box.meets(Box::of(line[i - 1], line[i])))
                continue;
            const PointD a = frame.WorldToFrame(line[i - 1]), b = frame.WorldToFrame(line[i]);
            if (std::abs(a.y) < 1 && std::abs(b.y) < 1)
                continue; // they run together
            double least = 9999.99, place = 0;
            Node matching;
            const auto offer = [&](double along, double distance, Node at) {
                if (along > -reach && along < length + reach && distance < least) {
                    least = distance;
                    place = along;
                    matching = at;
                }
            };
            const auto crossing = [&] {
                const double along = a.x - a.y * (b.x - a.x) / (b.y - a.y);
                offer(along, overshoot(along, length), RivMath::RoundCoord(frame.FrameToWorld({along, 0})));
            };
            const auto nearMiss = [&](PointD end, Node at) {
                if (std::abs(end.y) < reach)
                    offer(end.x, std::max(std::abs(end.y), overshoot(end.x, length)), at);
            };
            if (a.y * b.y <= 0) {
                crossing();
            } else {
                nearMiss(a, line[i - 1]);
                if (i + 1 == line.size())
                    nearMiss(b, line[i]);
                if (i == 1 && std::abs(a.y) < reach && std::abs(b.y - a.y) >= 0.2 * std::abs(b.x - a.x) &&
                    std::abs(a.y) < std::abs(b.y))
                    crossing();
            }
            if (matching && RivMath::KeepIfNearer(matching, near, bestWay)) {
                best = {RivMath::RoundCoord(RivMath::PointAlong(from, to, length, std::clamp(place, 0.0, length))),
                        matching};
                bestInFirst = s == 1;
                bestInLast = s + 1 == line_.size();
            }
        }
    }
    if (!best || closed_)
        return best;
    // Not over the end that lies farther away: the user did not mean to run the whole line.
    const bool firstFarther = RivMath::Distance(near, line_.front()) >= RivMath::Distance(near, line_.back());
    const bool refused =
        firstFarther ? bestInFirst && best->from == line_.front() : bestInLast && best->from == line_.back();
    return refused ? std::nullopt : best;
}

// The end of the earlier path becomes the current part again when it runs along the line that is followed now.
bool LineFollower::takeBackTail() {
    size_t first = earlier_.size();
    while (first > 0 && snapToLine(line_, earlier_[first - 1], {1, 0}).foot == earlier_[first - 1])
        --first;
    if (earlier_.size() - first < 2)
        return false;
    const Nodes tail(earlier_.begin() + qsizetype(first), earlier_.end()), line = line_;
    earlier_.resize(first);
    follow(line, tail.front());
    path_ = {entry_};
    for (size_t i = 1; i < tail.size(); ++i) {
        const LineSnap snap = snapToLine(line_, tail[i], {1, 0});
        endAt(along(snap.node, snap.at), snap.at);
    }
    return true;
}

bool LineFollower::hopTo(const Nodes& other, Node near) {
    Nodes line;
    for (const Node& node : other)
        if (!node.isMarker())
            append(line, node);
    if (line.size() < 2 || line_.size() < 2)
        return false;
    const auto hop = meeting(line, near);
    if (!hop)
        return false;
    const bool been = std::any_of(earlier_.begin(), earlier_.end(), [&](Node node) {
        return std::abs(node.x - hop->to.x) <= 2 && std::abs(node.y - hop->to.y) <= 2;
    });
    if (!been) {
        const LineSnap snap = snapToLine(line_, hop->from, reach_);
        endAt(along(snap.node, hop->from), hop->from);
        earlier_ = path_;
    }
    follow(line, hop->to);
    if (!been || !takeBackTail())
        build(0, entry_);
    return true;
}
