// Closed figures, areas built round a point, and whole objects moved, turned and scaled or changed node by node.
#include "maplib/draw/Sketch.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"
#include "maplib/state/Meny.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/MapSearch.h"
#include "plan/mapedit/edit/PointerHelp.h"
#include "plan/mapedit/tools/CirkelVerktyg.h"
#include "plan/mapedit/tools/Figures.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/PunYtLib.h"
#include "plan/mapedit/tools/TypedTransform.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtLib {

namespace {

using Transform = std::function<PointD(PointD)>;

Nodes transformed(const Nodes& nodes, const Transform& by) {
    Nodes result = nodes;
    for (Node& node : result)
        if (!node.isMarker())
            node = RivMath::RoundCoord(by(PointD(node)));
    return result;
}

// How much longer lines become, along the axis where it is least and where it is most.
std::pair<double, double> stretch(const Transform& by) {
    constexpr double far = 1e6;
    const PointD origin = by({0, 0});
    return std::minmax({RivMath::Distance(origin, by({far, 0})) / far, RivMath::Distance(origin, by({0, far})) / far});
}

// The object as it was picked, and as it would be.
class Moving {
public:
    Moving(ToolIo& io, const Picked& found) : io_(io), found_(found) {
        const Area* area = mapStore().find(found.area);
        if (area && area->rings.front().id == found.line.ring)
            whole_ = *area; // its holes go with it
    }
    void show(const Transform& by) const {
        io_.show(Sketch([&] {
            if (!whole_)
                return Preview::mark(Line(transformed(found_.nodes(), by)));
            for (const Ring& ring : whole_->rings)
                Preview::mark(Line(transformed(ring.nodes, by)));
        }));
    }
    bool hasRoom(const Transform& by) const { return fits(transformed(found_.nodes(), by)); }
    void apply(const Transform& by);
    // Of the line or ring alone. `sameLength`: a line's dashes stay where they are on it.
    void put(Nodes nodes, const std::vector<NodeStep>& steps = {}, bool sameLength = false);

private:
    bool fits(const Nodes& nodes) const {
        return std::all_of(nodes.begin(), nodes.end(), [](Node node) { return node.isMarker() || onSheet(node); });
    }
    ToolIo& io_;
    const Picked& found_;
    std::optional<Area> whole_;
};

void Moving::put(Nodes nodes, const std::vector<NodeStep>& steps, bool sameLength) {
    NodeEdit::removeRepeats(nodes);
    if (!fits(nodes))
        return Meny::ShowStatus(QStringLiteral("Hamnar utanför."));
    MapChange change;
    if (found_.line.line) {
        Line with = *mapStore().find(found_.line);
        with.nodes = std::move(nodes);
        change.replace(found_.line, found_.code, std::move(with), sameLength);
    } else {
        Area with = *mapStore().find(found_.area);
        for (Ring& ring : with.rings)
            if (ring.id == found_.line.ring)
                ring.nodes = nodes;
        const AreaShapes::Rings rings = AreaShapes::ringsOf(with);
        for (size_t hole = 1; hole < rings.size(); ++hole)
            for (const Node& node : rings[hole])
                if (!AreaShapes::inside({rings.front()}, node))
                    return Meny::ShowStatus(QStringLiteral("Ö:n hamnar utanför ytan."));
        ShareSteps(change, steps, found_.area);
        change.replace(found_.area, std::move(with));
    }
    change.commit();
}

void Moving::apply(const Transform& by) {
    if (!whole_) {
        const auto [least, most] = stretch(by);
        return put(transformed(found_.nodes(), by), {}, std::abs(least - 1) < 1e-4 && std::abs(most - 1) < 1e-4);
    }
    Area with = *whole_;
    for (Ring& ring : with.rings) {
        ring.nodes = transformed(ring.nodes, by);
        NodeEdit::removeRepeats(ring.nodes.edit());
        if (!fits(ring.nodes))
            return Meny::ShowStatus(QStringLiteral("Hamnar utanför."));
    }
    for (TAttriRec& record : with.attributes)
        if (record.anchor)
            record.anchor = RivMath::RoundCoord(by(PointD(record.anchor)));
    MapChange change;
    change.replace(found_.area, std::move(with));
    change.commit();
}

// Waits while `by` shows the object at the pointer; then tells with which button it ended.
ToolInput follow(ToolIo& io, const Moving& moving, const ButtonLabels& labels,
                 const std::function<Transform(Node)>& by) {
    io.labels(labels);
    return waitForButton(io, [&](Node pointer) { moving.show(by(pointer)); });
}

// Not smaller than a quarter of what it was, either way.
bool largeEnough(ToolIo& io, const Transform& by) {
    constexpr double least = 0.25;
    if (stretch(by).first >= least)
        return true;
    io.show({});
    Meny::ShowStatus(QStringLiteral("Ej tillåtit att förminska så mycket."));
    return false;
}

// "Skriv": about the place where the object was taken hold of, moved as it is now.
void moveByValues(ToolIo& io, Moving& moving, Node from, Node to) {
    if (!askTransform())
        return io.show({});
    TypedTransform typed{PointD(from), {to.x - from.x, to.y - from.y}};
    const bool ok = askTransform()(typed, TypedTransform::Move | TypedTransform::Rotate | TypedTransform::Scale,
                                   [&](const TypedTransform& by) {
                                       moving.show(by);
                                       return moving.hasRoom(by);
                                   });
    io.show({});
    if (ok && largeEnough(io, typed))
        moving.apply(typed);
}

// From one step to the next: how the object lies now, and with which button the step ended.
struct Moved {
    Transform by;
    ToolInput end;
};

// About the place it was moved to, from the first direction that the pointer shows.
Moved turnAbout(ToolIo& io, const Moving& moving, const Transform& before, PointD centre, const QString& typed) {
    std::optional<double> first;
    const auto turn = [&](Node pointer) -> Transform {
        if (RivMath::Distance(centre, pointer) < MapSearch::snapDistance() / 2.0)
            return before;
        const double angle = std::atan2(pointer.y - centre.y, pointer.x - centre.x);
        if (!first)
            first = angle;
        const double c = std::cos(angle - *first), s = std::sin(angle - *first);
        return [=](PointD p) {
            const PointD q = before(p) - centre;
            return PointD(centre.x + c * q.x - s * q.y, centre.y + s * q.x + c * q.y);
        };
    };
    const ToolInput to = follow(io, moving,
                                {QStringLiteral("Skala - Sätt FRÅN punkt"),
                                 QStringLiteral("Återställ"),
                                 QStringLiteral("Utför vridningen"),
                                 {},
                                 typed},
                                turn);
    return {turn(to.at), to};
}

// One place after the other is pulled to where it belongs; those before it stay where they are: the second one turns
// and scales the object, the third and the fourth make it lean.
Moved pullPlaces(ToolIo& io, const Moving& moving, Moved now, Node centre) {
    constexpr int most = 4;
    const QString reset = QStringLiteral("Återställ");
    TPassPunkter pairs;
    pairs.source[0] = pairs.target[0] = centre;
    for (int count = 2; count <= most && now.end.is(ToolInput::White); ++count) {
        Node from = now.end.at;
        if (count > 2) {
            const QString next = QStringLiteral("Sätt FRÅN punkt");
            io.labels({next, reset, next});
            moving.show(now.by);
            now.end = waitForButton(io);
            if (now.end.is(ToolInput::Red))
                break;
            from = now.end.at;
        }
        const size_t pair = size_t(count) - 1;
        pairs.kind = count;
        pairs.source[pair] = from;
        const Transform before = now.by;
        Transform last = before;
        const auto pull = [&](Node pointer) -> Transform {
            pairs.target[pair] = pointer;
            if (const auto fitted = RivMath::FitTransformation(pairs)) // else as it was shown last
                last = [=](PointD p) { return (*fitted)(before(p)); };
            return last;
        };
        const QString done = QStringLiteral("Utför skalningen(%1)").arg(count);
        now.end =
            follow(io, moving, {count < most ? QStringLiteral("Skala - Sätt TILL punkt") : done, reset, done}, pull);
        now.by = pull(now.end.at);
        pairs.source[pair] = pairs.target[pair];
    }
    return now;
}

void moveAlong(ToolIo& io, Moving& moving, Node from) {
    const QString typed = askTransform() ? QStringLiteral("Skriv") : QString();
    const auto shift = [&](Node to) -> Transform {
        return [by = PointD(to) - PointD(from)](PointD p) { return p + by; };
    };
    const ToolInput to = follow(io, moving,
                                {QStringLiteral("Vrid / skala också"),
                                 QStringLiteral("Återställ"),
                                 QStringLiteral("Utför flyttningen"),
                                 {},
                                 typed},
                                shift);
    Moved moved{shift(to.at), to};
    if (to.is(ToolInput::White) && !to.yellow) {
        moved = turnAbout(io, moving, moved.by, to.at, typed);
        if (!moved.end.yellow)
            moved = pullPlaces(io, moving, moved, to.at);
    }
    if (moved.end.yellow)
        return moveByValues(io, moving, from, to.at);
    io.show({});
    if (!moved.end.is(ToolInput::Red) && largeEnough(io, moved.by))
        moving.apply(moved.by);
}

int nearestNode(const Nodes& nodes, Node at) {
    int best = -1;
    quint32 way = std::numeric_limits<quint32>::max();
    for (int i = 0; i < int(nodes.size()); ++i)
        if (!nodes[size_t(i)].isMarker() && RivMath::KeepIfNearer(nodes[size_t(i)], at, way))
            best = i;
    return best;
}

// Node by node, in a closer view of a small object.
void editNodes(ToolIo& io, const Picked& found, Moving& moving) {
    const EnlargedScope close(mapStore().find(found.line)->box());
    Nodes nodes = found.nodes();
    std::erase_if(nodes, [](const Node& node) { return node.isMarker() && node.y != Node::gapMarker; });
    const bool closed = NodeEdit::closed(nodes);
    const auto set = [&](int i, Node at) {
        nodes[size_t(i)] = at;
        if (closed && (i == 0 || i + 1 == int(nodes.size())))
            nodes.front() = nodes.back() = at;
    };
    const auto show = [&] {
        io.show(Sketch([&] {
            Preview::mark(Line(nodes));
            for (const Node& node : nodes)
                if (!node.isMarker())
                    Preview::mark(node);
        }));
    };
    std::vector<NodeStep> steps;
    const auto beside = [&](int i, int way) { // the node before or after, also across a ring's start
        const int count = int(nodes.size()), next = i + way;
        return nodes[size_t(next < 0 ? (closed ? count - 2 : 0) : next >= count ? (closed ? 1 : count - 1) : next)];
    };
    const auto drag = [&](int i, const Nodes& before) {
        io.labels({QStringLiteral("Fastställ"), QStringLiteral("Återställ"), QStringLiteral("Fastställ")});
        const ToolInput to = waitForButton(io, [&](Node pointer) {
            set(i, pointer);
            show();
        });
        if (to.is(ToolInput::Red)) {
            nodes = before;
        } else {
            set(i, to.at);
            const bool added = nodes.size() > before.size();
            steps.push_back({beside(i, -1), added ? Node() : before[size_t(i)], to.at, beside(i, 1)});
        }
        return to;
    };
    for (;;) {
        io.labels({QStringLiteral("Hämta punkt"), QStringLiteral("Återställ"), QStringLiteral("Flytta punkt"),
                   QStringLiteral("Fastställ")});
        show();
        ToolInput input = waitForButton(io);
        if (input.is(ToolInput::Red))
            return io.show({});
        if (input.is(ToolInput::Blue))
            break;
        const int node = nearestNode(nodes, input.at);
        if (node < 0)
            continue;
        if (input.is(ToolInput::White)) {
            io.labels({QStringLiteral("Lägg till punkt"), QStringLiteral("Återställ"), QStringLiteral("Flytta punkt"),
                       QStringLiteral("Ta bort punkt")});
            io.show(Sketch([&] {
                Preview::mark(Line(nodes));
                Preview::mark(nodes[size_t(node)]);
            }));
            input = waitForButton(io);
            if (input.is(ToolInput::Red))
                continue;
        }
        const Nodes before = nodes;
        if (input.is(ToolInput::Blue)) {
            const bool end = closed && (node == 0 || node + 1 == int(nodes.size()));
            if (nodes.size() > (closed ? 4u : 2u)) {
                steps.push_back({beside(node, -1), nodes[size_t(node)], {}, beside(node, 1)});
                nodes.erase(nodes.begin() + node);
                if (end)
                    node == 0 ? void(nodes.back() = nodes.front()) : void(nodes.front() = nodes.back());
            }
        } else if (input.is(ToolInput::White)) {
            // Before the node or after it, as the pointer lies along the line.
            const PointD way = PointD(beside(node, 1)) - PointD(beside(node, -1)),
                         to = PointD(input.at) - PointD(nodes[size_t(node)]);
            const bool ahead = way.x * to.x + way.y * to.y >= 0;
            const int at = ahead ? node + 1 : closed && node == 0 ? int(nodes.size()) - 1 : node;
            nodes.insert(nodes.begin() + at, input.at);
            if (drag(at, before).is(ToolInput::Blue))
                break;
        } else if (drag(node, before).is(ToolInput::Blue)) {
            break;
        }
    }
    io.show({});
    NodeEdit::removeRepeats(nodes);
    if (Line(nodes).degenerate() || (closed && nodes.size() < 4))
        return Meny::ShowStatus(QStringLiteral("Fel på linjen."));
    moving.put(std::move(nodes), steps);
}

void moveRotateScale(ToolIo& io, ObjectType type, Node at) {
    const bool areas = type == ObjectType::Area;
    const Picked found = Pick(io, at, {.among = areas ? Search::Areas : Search::Lines, .closedCurve = true},
                              {areas ? QStringLiteral("Sök efter annan yta") : QStringLiteral("Sök efter annan linje"),
                               QStringLiteral("Återställ"), QStringLiteral("Ändra koordinaterna"),
                               QStringLiteral("Flytta - Sätt FRÅN punkt")});
    if (!found || (found.input.is(ToolInput::Red) && !found.input.yellow))
        return;
    Moving moving(io, found);
    if (found.input.yellow) {
        if (auto curve = Cirkel::ShapeClosed(io, found.nodes(), areas ? -1 : found.code))
            moving.put(std::move(*curve));
        return;
    }
    if (found.input.is(ToolInput::Green))
        editNodes(io, found, moving);
    else
        moveAlong(io, moving, found.input.at);
}

} // namespace

void ClosedFigures(ToolIo& io, ObjectType type, int code) {
    io.labels({QStringLiteral("Vinkelrätt AUTO"), QStringLiteral("Sluten linje, Cirkel"),
               QStringLiteral("Flytta, Vrida, Skala"),
               type == ObjectType::Area ? QStringLiteral("Hämta yta") : QStringLiteral("Hämta linje")});
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.yellow)
        return;
    if (first.is(ToolInput::Green))
        return moveRotateScale(io, type, first.at);
    if (first.is(ToolInput::Blue))
        return ChangeObject(io, type, first.at, {.others = true});
    if (Meny::IsCodeBlocked(type, code))
        return;
    first.is(ToolInput::White) ? Figures::rightAngled(io, type, code, first.at)
                               : Figures::circleAndArcs(io, type, code, first.at);
}

void ChangeCode(ToolIo& io, ObjectType type, int code) {
    io.labels(
        {QStringLiteral("Byt ut"), QStringLiteral("Återställ"), QStringLiteral("Byt ut"), QStringLiteral("Byt ut")});
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.is(ToolInput::Red) || Meny::IsCodeBlocked(type, code))
        return;
    const Picked found =
        Pick(io, first.at, {.among = type == ObjectType::Area ? Search::Areas : Search::Lines, .aside = true},
             {QStringLiteral("Sök efter en annan"), QStringLiteral("Återställ"),
              askCode ? QStringLiteral("Byt till annan symb") : ButtonLabels::none, QStringLiteral("Byt")});
    if (!found || found.input.is(ToolInput::Red))
        return;
    if (found.input.is(ToolInput::Green)) {
        const auto chosen = askCode ? askCode(type, found.code, code) : std::nullopt;
        if (!chosen)
            return;
        code = *chosen;
    }
    const bool there = found.area ? bool(mapStore().find(found.area)) : bool(mapStore().find(found.line));
    if (found.code == code || !there) // or somebody else has deleted it
        return;
    MapChange change;
    if (code < 0) {
        found.area ? change.remove(found.area) : change.remove(found.line);
    } else if (const Area* area = mapStore().find(found.area)) {
        change.add(code, *area);
        change.remove(found.area);
    } else {
        change.add(code, *mapStore().find(found.line));
        change.remove(found.line);
    }
    if (change.commit() && code >= 0)
        io.codeChosen(type, code);
}

} // namespace YtLib
