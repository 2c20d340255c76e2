#include "maplib/draw/StreckAn.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/geom/LineSnap.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace StreckAn {
namespace {

// Where a dash or symbol group begins, and the index of the line's node that follows.
struct Record {
    Node at;
    int node = 0;
};
struct Recording {
    int count = 0;  // dashes or groups after the first one
    Record chosen;  // the one before the last, or the one nearest to the target
    Record current; // the last one
    Node position;  // nearest to the target
};

class Recorder : public OutputDriver {
public:
    Recorder(Recording& recording, std::optional<Node> target) : r_(recording), target_(target) {}

    void start(Node at) {
        r_.current = {at, RitaLinj::state().node};
        ++r_.count;
    }
    void MoveTo(double x, double y) override {
        if (first_) { // to the line's beginning, where the first dash counts as begun
            last_ = RivMath::RoundCoord(PointD(x, y));
            return;
        }
        if (open_)
            offer(last_);
        last_ = RivMath::RoundCoord(PointD(x, y));
        open_ = false;
    }
    void LineTo(double x, double y) override {
        first_ = false;
        if (!open_) {
            if (!target_)
                r_.chosen = r_.current;
            start(last_);
        }
        last_ = RivMath::RoundCoord(PointD(x, y));
        open_ = true;
    }
    void Dot(double x, double y) override {
        if (!RitaLinj::AtGroupEnd())
            return;
        const Node at = RivMath::RoundCoord(PointD(x, y));
        if (target_)
            offer(at);
        else
            r_.chosen = r_.current;
        start(at);
    }

private:
    void offer(Node at) {
        if (target_ && RivMath::KeepIfNearer(at, *target_, nearest_)) {
            r_.chosen = r_.current;
            r_.position = at;
        }
    }
    Recording& r_;
    std::optional<Node> target_;
    quint32 nearest_ = std::numeric_limits<quint32>::max();
    Node last_;
    bool open_ = true, first_ = true;
};

Node towards(Node from, Node to) { // one unit
    return RivMath::PointAlongInt(from, to, RivMath::DistanceInt(from, to), 1);
}

Recording record(const Line& line, std::optional<Node> target, bool symbolMode) {
    Recording recording;
    if (line.nodes.empty())
        return recording;
    Recorder recorder(recording, target);
    RitaLinj::state().node = 1;
    if (target || (symbolMode && !RitaLinj::GetDashPattern().notOnBoth))
        recorder.start(line.nodes.front());
    const Grafikli::Scope keep;
    Grafikli::SetDriver(&recorder);
    RitaLinj::TraceLine(line);
    if (target && !recording.position) {
        recording.chosen = recording.current;
        recording.position = RitaLinj::GetLinePoint();
    }
    return recording;
}

void adjustEnd(Line& line, const Record& record, bool symbolMode, double length) {
    const int index = std::max(record.node, 1);
    if (index >= int(line.nodes.size()) || !record.at)
        return;
    const Node next = line.nodes[index];
    Node before = line.nodes[0], earlier = before;
    for (int i = 1; i < index; ++i) {
        if (line.nodes[i].isMarker())
            continue;
        earlier = before;
        before = line.nodes[i];
    }
    Node at = record.at;
    if (symbolMode && at != next && at != earlier) {
        at = towards(at, next);
        length -= 1;
    }
    if (at == before && at != next) {
        at = towards(at, next);
        length -= 1;
    }
    const qint32 kind = symbolMode ? Node::symbolMarker : Node::dashMarker;
    int current = index;
    NodeList nodes(line.nodes.edit(), {&current});
    NodeEdit::insertMarker(nodes, current, at, RivMath::RoundCoord(std::max(length, 0.0)), kind);
    NodeEdit::removeMarkers(nodes, current, kind);
    line.changed();
}

void insertMarker(Line& line, qint32 kind, double position, double value) {
    double sum = 0;
    Node before = line.nodes.empty() ? Node() : line.nodes.front();
    for (int i = 1; i < int(line.nodes.size()); ++i) {
        const Node node = line.nodes[i];
        if (node.isMarker())
            continue;
        const double length = RivMath::DistanceInt(before, node);
        if (sum + length > position) {
            Node at = RivMath::PointAlongInt(before, node, length, position - sum);
            if (position > 0 && at == before && kind < Node::gapMarker) {
                at = towards(before, node);
                value -= 1;
            }
            NodeList nodes(line.nodes.edit());
            NodeEdit::insertMarker(nodes, i, at, RivMath::RoundCoord(value), kind);
            line.changed();
            return;
        }
        sum += length;
        before = node;
    }
}

bool hasMarkers(const Line& line) {
    return std::any_of(line.nodes.begin(), line.nodes.end(), [](const Node& n) { return n.isMarker(); });
}

void moveStart(Line& line, double distance) {
    NodeList nodes(line.nodes.edit());
    NodeEdit::moveClosedStart(nodes, distance);
    line.changed();
}

void strip(Line& line) {
    NodeList nodes(line.nodes.edit());
    NodeEdit::stripMarkers(nodes);
    line.changed();
}

// A closed ring of few dashes is divided evenly.
bool fitClosedDash(Line& line, const RitaLinj::DashPattern& pattern) {
    const double D = pattern.dash, G = pattern.gap;
    const double length = RivMath::Length(line.nodes);
    if (pattern.secondDash > 0 || length > (D + G) * 7)
        return false;
    if (length <= (D + G) * 3.5) {
        if (length <= 4 * G) {
            insertMarker(line, Node::dashMarker, 0, length);
            return true;
        }
        moveStart(line, G + (length - 2 * G) / 4);
        const double dash = (RivMath::Length(line.nodes) - 2 * G) / 2;
        insertMarker(line, Node::dashMarker, 0, dash);
        insertMarker(line, Node::dashMarker, dash + G, dash);
        return true;
    }
    if (hasMarkers(line))
        return false;
    moveStart(line, G + D / 2);
    const double moved = RivMath::Length(line.nodes);
    double dash = (moved - 2 * D - 4 * G) / 2;
    if (dash > 1.6 * D + G)
        dash -= D + G;
    insertMarker(line, Node::dashMarker, 0, dash);
    insertMarker(line, Node::dashMarker, moved - G - D - G - dash, dash);
    return true;
}

void fitDashes(Line& line, bool symbols) {
    const RitaLinj::DashPattern pattern = RitaLinj::GetDashPattern();
    const bool closed = NodeEdit::closed(line.nodes);
    if (closed && fitClosedDash(line, pattern))
        return;
    const Record start{line.nodes[0], 1};
    Recording recording = record(line, {}, false);
    if (recording.count == 1)
        recording.chosen = start;
    const bool none = recording.count == 0;
    if (none)
        recording.current = start;
    const auto correction = RitaLinj::DashEndCorrection(none, closed);
    if (!correction)
        return;
    adjustEnd(line, correction->which == 1 && !none ? recording.chosen : recording.current, false, correction->amount);
    if (closed && !none)
        return;
    if (symbols && pattern.percent > 0 && (none || correction->which == 1))
        adjustEnd(line, record(line, {}, false).current, false, correction->amount);
}

void fitSymbols(Line& line) {
    const RitaLinj::DashPattern pattern = RitaLinj::GetDashPattern();
    Recording recording = record(line, {}, true);
    const double length = RivMath::Length(line.nodes);
    RitaLinj::Correction last; // what is adjusted at the end
    if (!pattern.notOnBoth) {
        if (recording.count < 1)
            return;
        if (recording.count <= 2) {
            last = {recording.count == 1 ? 2 : 1, length / 2 - pattern.halfGroup};
        } else if (const auto correction = RitaLinj::DashEndCorrection(false, false)) {
            last = *correction;
        } else {
            return;
        }
    } else if (recording.count <= 1) {
        last = {2, length - 1};
    } else if (recording.count == 2 && length < 1.5 * pattern.spacing) {
        last = {1, length - 1};
    } else if (recording.count == 2) {
        adjustEnd(line, recording.chosen, true, length / 2);
        recording = record(line, {}, true);
        last = {2, RivMath::Length(line.nodes) / 2 - 2};
    } else {
        const auto correction = RitaLinj::DashEndCorrection(false, false);
        if (!correction)
            return;
        adjustEnd(line, correction->which == 1 ? recording.chosen : recording.current, true, correction->amount - 1.5);
        if (correction->amount >= pattern.spacing)
            return;
        recording = record(line, {}, true);
        last = {2, correction->amount - 1};
    }
    adjustEnd(line, last.which == 1 ? recording.chosen : recording.current, true, last.amount);
}

void fit(Line& line) {
    if (line.degenerate())
        return;
    const RitaLinj::Kind kind = RitaLinj::DashKind();
    if (kind.dashed)
        fitDashes(line, kind.symbols);
    else if (kind.symbols)
        fitSymbols(line);
}

} // namespace

void Fit(Line& line) {
    if (hasMarkers(line))
        strip(line);
    fit(line);
}

void MoveDashEnd(Line& line, Node picked, Node to) {
    if (line.degenerate())
        return;
    const RitaLinj::Kind kind = RitaLinj::DashKind();
    const bool symbols = kind.symbols && !kind.dashed;
    const Record dash = record(line, picked, symbols).chosen;
    constexpr SnapReach anywhere{std::numeric_limits<int>::max(), -1};
    const LineSnap foot = snapToLine(line.nodes, to, anywhere);
    const int node = NodeEdit::previousReal(line.nodes, std::max(dash.node, 1));
    const double start = NodeEdit::lengthTo(line.nodes, node, dash.at),
                 length = NodeEdit::lengthTo(line.nodes, foot.node, foot.at) - start;
    if (length < 1) {
        strip(line);
        return fit(line);
    }
    adjustEnd(line, dash, symbols, length);
    const RitaLinj::DashPattern pattern = RitaLinj::GetDashPattern();
    const double step = symbols ? pattern.spacing : pattern.dash + pattern.gap, whole = RivMath::Length(line.nodes),
                 rest = whole - start - length;
    const bool evenly = NodeEdit::closed(line.nodes) && whole <= 7 * step; // a small ring would lose what was moved
    if (rest > step && !evenly)
        fit(line);
    else if (symbols && rest <= step)
        adjustEnd(line, record(line, {}, true).current, true, rest - 1);
}

} // namespace StreckAn
