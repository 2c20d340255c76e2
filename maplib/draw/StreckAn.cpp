#include "maplib/draw/StreckAn.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/geom/LineSnap.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"
#include "maplib/store/Lagra.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace StreckAn {
namespace {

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

void selectNode(int index) {
    Node node = Lagra::FirstNode();
    for (int i = 0; i < index && node; ++i)
        node = Lagra::NextNode();
}

bool hasMarkers(const Line& line) {
    return std::any_of(line.nodes.begin(), line.nodes.end(), [](const Node& n) { return n.isMarker(); });
}

// A closed ring of few dashes is divided evenly.
bool fitClosedDash(const RitaLinj::DashPattern& pattern) {
    const double D = pattern.dash, G = pattern.gap;
    const double length = RitaLinj::CurrentLineLength();
    if (pattern.secondDash > 0 || length > (D + G) * 7)
        return false;
    if (length <= (D + G) * 3.5) {
        if (length <= 4 * G) {
            InsertDashMarker(Node::dashMarker, 0, length);
            return true;
        }
        Lagra::MoveClosedLineStart(G + (length - 2 * G) / 4);
        const double dash = (RitaLinj::CurrentLineLength() - 2 * G) / 2;
        InsertDashMarker(Node::dashMarker, 0, dash);
        InsertDashMarker(Node::dashMarker, dash + G, dash);
        return true;
    }
    if (hasMarkers(*Lagra::CurrentLine()))
        return false;
    Lagra::MoveClosedLineStart(G + D / 2);
    const double moved = RitaLinj::CurrentLineLength();
    double dash = (moved - 2 * D - 4 * G) / 2;
    if (dash > 1.6 * D + G)
        dash -= D + G;
    InsertDashMarker(Node::dashMarker, 0, dash);
    InsertDashMarker(Node::dashMarker, moved - G - D - G - dash, dash);
    return true;
}

void fitDashes(const Line& line, bool symbols) {
    const RitaLinj::DashPattern pattern = RitaLinj::GetDashPattern();
    const bool closed = Lagra::IsLineClosed();
    if (closed && fitClosedDash(pattern))
        return;
    const Record start{line.nodes[0], 1};
    Recording recording = RecordDashes({}, false);
    if (recording.count == 1)
        recording.chosen = start;
    const bool none = recording.count == 0;
    if (none)
        recording.current = start;
    const auto correction = RitaLinj::DashEndCorrection(none, closed);
    if (!correction)
        return;
    AdjustLineEnd(correction->which == 1 && !none ? recording.chosen : recording.current, false, correction->amount);
    if (closed && !none)
        return;
    if (symbols && pattern.percent > 0 && (none || correction->which == 1))
        AdjustLineEnd(RecordDashes({}, false).current, false, correction->amount);
}

void fitSymbols() {
    const RitaLinj::DashPattern pattern = RitaLinj::GetDashPattern();
    Recording recording = RecordDashes({}, true);
    const double length = RitaLinj::CurrentLineLength();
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
        AdjustLineEnd(recording.chosen, true, length / 2);
        recording = RecordDashes({}, true);
        last = {2, RitaLinj::CurrentLineLength() / 2 - 2};
    } else {
        const auto correction = RitaLinj::DashEndCorrection(false, false);
        if (!correction)
            return;
        AdjustLineEnd(correction->which == 1 ? recording.chosen : recording.current, true, correction->amount - 1.5);
        if (correction->amount >= pattern.spacing)
            return;
        recording = RecordDashes({}, true);
        last = {2, correction->amount - 1};
    }
    AdjustLineEnd(last.which == 1 ? recording.chosen : recording.current, true, last.amount);
}

} // namespace

Recording RecordDashes(std::optional<Node> target, bool symbolMode) {
    Recording recording;
    const Line* line = Lagra::CurrentLine();
    if (!line || line->nodes.empty())
        return recording;
    Recorder recorder(recording, target);
    RitaLinj::state().node = 1;
    if (target || (symbolMode && !RitaLinj::GetDashPattern().notOnBoth))
        recorder.start(line->nodes.front());
    const Grafikli::Scope keep;
    Grafikli::SetDriver(&recorder);
    RitaLinj::TraceLine(*line);
    if (target && !recording.position) {
        recording.chosen = recording.current;
        recording.position = RitaLinj::GetLinePoint();
    }
    return recording;
}

void AdjustLineEnd(const Record& record, bool symbolMode, double length) {
    const Line* line = Lagra::CurrentLine();
    const int index = std::max(record.node, 1);
    if (!line || index >= int(line->nodes.size()) || !record.at)
        return;
    const Node next = line->nodes[index];
    Node before = line->nodes[0], earlier = before;
    for (int i = 1; i < index; ++i) {
        if (line->nodes[i].isMarker())
            continue;
        earlier = before;
        before = line->nodes[i];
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
    selectNode(index);
    Lagra::InsertMarker(at, RivMath::RoundCoord(std::max(length, 0.0)), kind);
    Lagra::RemoveMarkers(kind);
}

void InsertDashMarker(qint32 kind, double position, double value) {
    const Line* line = Lagra::CurrentLine();
    if (!line)
        return;
    double sum = 0;
    Node before = line->nodes.empty() ? Node() : line->nodes.front();
    for (int i = 1; i < int(line->nodes.size()); ++i) {
        const Node node = line->nodes[i];
        if (node.isMarker())
            continue;
        const double length = RivMath::DistanceInt(before, node);
        if (sum + length > position) {
            Node at = RivMath::PointAlongInt(before, node, length, position - sum);
            if (position > 0 && at == before && kind < Node::gapMarker) {
                at = towards(before, node);
                value -= 1;
            }
            selectNode(i);
            Lagra::InsertMarker(at, RivMath::RoundCoord(value), kind);
            return;
        }
        sum += length;
        before = node;
    }
}

void FitDashLine() {
    const Line* line = Lagra::CurrentLine();
    if (!line || line->degenerate())
        return;
    const RitaLinj::Kind kind = RitaLinj::DashKind();
    if (kind.dashed)
        fitDashes(*line, kind.symbols);
    else if (kind.symbols)
        fitSymbols();
}

void MoveDashEnd(Node picked, Node to) {
    const Line* line = Lagra::CurrentLine();
    if (!line || line->degenerate())
        return;
    const RitaLinj::Kind kind = RitaLinj::DashKind();
    const bool symbols = kind.symbols && !kind.dashed;
    const Record dash = RecordDashes(picked, symbols).chosen;
    constexpr SnapReach anywhere{std::numeric_limits<int>::max(), -1};
    const LineSnap foot = snapToLine(line->nodes, to, anywhere);
    const int node = NodeEdit::previousReal(line->nodes, std::max(dash.node, 1));
    const double start = NodeEdit::lengthTo(line->nodes, node, dash.at),
                 length = NodeEdit::lengthTo(line->nodes, foot.node, foot.at) - start;
    if (length < 1) {
        selectNode(0);
        Lagra::StripMarkers();
        return FitDashLine();
    }
    AdjustLineEnd(dash, symbols, length);
    const RitaLinj::DashPattern pattern = RitaLinj::GetDashPattern();
    const double step = symbols ? pattern.spacing : pattern.dash + pattern.gap, whole = RitaLinj::CurrentLineLength(),
                 rest = whole - start - length;
    const bool evenly = Lagra::IsLineClosed() && whole <= 7 * step; // a small ring would lose what was moved
    if (rest > step && !evenly)
        FitDashLine();
    else if (symbols && rest <= step)
        AdjustLineEnd(RecordDashes({}, true).current, true, rest - 1);
}

} // namespace StreckAn
