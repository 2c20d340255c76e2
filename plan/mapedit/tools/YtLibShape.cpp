// Closed figures, areas built round a point, and whole objects moved, turned and scaled or changed node by node.
#include "maplib/draw/Sketch.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"
#include "maplib/geometry/YtPunkt.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraYt.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/PointerHelp.h"
#include "plan/mapedit/tools/Preview.h"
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

// The object as it was picked, and as it would be.
class Moving {
public:
    Moving(ToolIo& io, const Picked& found) : io_(io), found_(found) {
        const Area* area = mapStore().areaSlots().find(found.area);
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
    void put(Nodes nodes, const std::vector<NodeStep>& steps = {}); // of the line or ring alone

private:
    bool fits(const Nodes& nodes) const {
        return !RivData::map().currentSheet().exists || std::all_of(nodes.begin(), nodes.end(), [](Node node) {
            return node.isMarker() || RivData::PointInDelblad(node);
        });
    }
    ToolIo& io_;
    const Picked& found_;
    std::optional<Area> whole_;
};

void Moving::put(Nodes nodes, const std::vector<NodeStep>& steps) {
    NodeEdit::removeRepeats(nodes);
    if (!fits(nodes))
        return Meny::ShowStatus(QStringLiteral("Hamnar utanför."));
    MapChange change;
    if (found_.line.line) {
        Line with = *mapStore().find(found_.line);
        with.nodes = std::move(nodes);
        change.replace(found_.line, found_.code, std::move(with));
    } else {
        Area with = *mapStore().areaSlots().find(found_.area);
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
    if (!whole_)
        return put(transformed(found_.nodes(), by));
    Area with = *whole_;
    for (Ring& ring : with.rings) {
        ring.nodes = transformed(ring.nodes, by);
        NodeEdit::removeRepeats(ring.nodes);
        if (!fits(ring.nodes))
            return Meny::ShowStatus(QStringLiteral("Hamnar utanför."));
    }
    for (TAttriRec& record : with.attributes)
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

constexpr double leastScale = 0.25;

void tooSmall(ToolIo& io) {
    io.show({});
    Meny::ShowStatus(QStringLiteral("Ej tillåtit att förminska så mycket."));
}

// "Skriv": about the place where the object was taken hold of, moved as it is now.
void moveByValues(ToolIo& io, Moving& moving, Node from, Node to) {
    TypedTransform typed{PointD(from), {to.x - from.x, to.y - from.y}};
    const bool ok = askTransform()(typed, TypedTransform::Move | TypedTransform::Rotate | TypedTransform::Scale,
                                   [&](const TypedTransform& by) {
                                       moving.show(by);
                                       return moving.hasRoom(by);
                                   });
    if (ok && typed.scaleX < leastScale)
        return tooSmall(io);
    io.show({});
    if (ok)
        moving.apply(typed);
}

void moveAlong(ToolIo& io, Moving& moving, Node from) {
    const QString typed = askTransform() ? QStringLiteral("Skriv") : QString();
    const auto shift = [&](Node to) -> Transform {
        return [by = PointD(to) - PointD(from)](PointD p) { return p + by; };
    };
    ToolInput to = follow(io, moving,
                          {QStringLiteral("Vrid / skala också"),
                           QStringLiteral("Återställ"),
                           QStringLiteral("Utför flyttningen"),
                           {},
                           typed},
                          shift);
    if (to.yellow)
        return moveByValues(io, moving, from, to.at);
    Transform chosen = shift(to.at);
    if (to.is(ToolInput::White)) { // about the place it was moved to
        const Transform shifted = chosen;
        const PointD centre(to.at);
        std::optional<double> first; // the direction from which it turns
        const auto turn = [&](Node pointer) -> Transform {
            if (RivMath::Distance(centre, pointer) < Lagra::NodeSnapDistance() / 2.0)
                return shifted;
            const double angle = std::atan2(pointer.y - centre.y, pointer.x - centre.x);
            if (!first)
                first = angle;
            const double c = std::cos(angle - *first), s = std::sin(angle - *first);
            return [=](PointD p) {
                const PointD q = shifted(p) - centre;
                return PointD(centre.x + c * q.x - s * q.y, centre.y + s * q.x + c * q.y);
            };
        };
        to = follow(io, moving,
                    {QStringLiteral("Skala - Sätt FRÅN punkt"),
                     QStringLiteral("Återställ"),
                     QStringLiteral("Utför vridningen"),
                     {},
                     typed},
                    turn);
        if (to.yellow)
            return moveByValues(io, moving, from, RivMath::RoundCoord(centre));
        chosen = turn(to.at);
        if (to.is(ToolInput::White)) {
            const Transform turned = chosen;
            const double length = std::max(1.0, RivMath::Distance(centre, to.at));
            double factor = 1;
            const auto scale = [&](Node pointer) -> Transform {
                factor = RivMath::Distance(centre, pointer) / length;
                return [=](PointD p) { return centre + (turned(p) - centre) * factor; };
            };
            to = follow(io, moving,
                        {QStringLiteral("Skala - Sätt TILL punkt"), QStringLiteral("Återställ"),
                         QStringLiteral("Utför skalningen(2)")},
                        scale);
            chosen = scale(to.at);
            if (factor < leastScale && !to.is(ToolInput::Red))
                return tooSmall(io);
        }
    }
    io.show({});
    if (!to.is(ToolInput::Red))
        moving.apply(chosen);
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
            const PointD previous(nodes[size_t(std::max(0, node - 1))]),
                next(nodes[size_t(std::min(int(nodes.size()) - 1, node + 1))]), here(nodes[size_t(node)]);
            const PointD way = next - previous, to = PointD(input.at) - here;
            const bool ahead =
                (way.x * to.x + way.y * to.y >= 0 && node + 1 < int(nodes.size())) || (closed && node == 0);
            const int at = ahead ? node + 1 : std::max(node, closed ? 1 : 0);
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

Nodes circle(PointD centre, double radius) {
    const double shortest = std::max(2.0, radius);
    const int count = std::clamp(4 * int(std::sqrt(shortest)), 8, 60);
    Nodes nodes;
    for (int i = 0; i <= count; ++i) {
        const double angle = 2 * M_PI * (i % count) / count;
        nodes.push_back(
            RivMath::RoundCoord(PointD(centre.x + shortest * std::cos(angle), centre.y + shortest * std::sin(angle))));
    }
    return nodes;
}

void drawCircle(ToolIo& io, ObjectType type, int code, Node from) {
    io.labels(
        {QStringLiteral("Cirkel-direkt"), QStringLiteral("Återställ"), QStringLiteral("Cirkel-direkt Mittpunkt")});
    const auto figure = [&](Node to, bool centred) {
        return centred ? circle(PointD(to), RivMath::Distance(from, to))
                       : circle((PointD(from) + PointD(to)) * 0.5, RivMath::Distance(from, to) / 2);
    };
    const ToolInput to =
        waitForButton(io, [&](Node pointer) { io.show(Sketch([&] { Preview::mark(Line(figure(pointer, false))); })); });
    io.show({});
    if (!to.is(ToolInput::Red))
        PutObject(io, type, code, figure(to.at, !to.is(ToolInput::White)));
}

// A house: one side, then how deep it is.
void drawRectangle(ToolIo& io, ObjectType type, int code, Node from) {
    io.labels({QStringLiteral("Rit"), QStringLiteral("Återställ")});
    const ToolInput side = io.pick(from);
    if (!side.is(ToolInput::White) || side.at == from)
        return;
    const RivMath::Frame frame(from, side.at);
    const double length = RivMath::Distance(from, side.at);
    const auto figure = [&](Node pointer) {
        const double depth = frame.WorldToFrame(pointer).y;
        return Nodes{from, side.at, RivMath::RoundCoord(frame.FrameToWorld({length, depth})),
                     RivMath::RoundCoord(frame.FrameToWorld({0, depth})), from};
    };
    const ToolInput to =
        waitForButton(io, [&](Node pointer) { io.show(Sketch([&] { Preview::mark(Line(figure(pointer))); })); });
    io.show({});
    if (to.is(ToolInput::White))
        PutObject(io, type, code, figure(to.at));
}

void moveRotateScale(ToolIo& io, ObjectType type, Node at) {
    const bool areas = type == ObjectType::Area;
    const Picked found = Pick(io, at, {.among = areas ? Search::Areas : Search::Lines},
                              {areas ? QStringLiteral("Sök efter annan yta") : QStringLiteral("Sök efter annan linje"),
                               QStringLiteral("Återställ"), QStringLiteral("Ändra koordinaterna"),
                               QStringLiteral("Flytta - Sätt FRÅN punkt")});
    if (!found || found.input.is(ToolInput::Red))
        return;
    Moving moving(io, found);
    if (found.input.is(ToolInput::Green))
        editNodes(io, found, moving);
    else
        moveAlong(io, moving, found.input.at);
}

} // namespace

void ClosedFigures(ToolIo& io, ObjectType type, int code) {
    io.labels({QStringLiteral("Vinkelrätt"), QStringLiteral("Cirkel"), QStringLiteral("Flytta, Vrida, Skala"),
               type == ObjectType::Area ? QStringLiteral("Hämta yta") : QStringLiteral("Hämta linje")});
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.yellow)
        return;
    if (first.is(ToolInput::Green))
        return moveRotateScale(io, type, first.at);
    if (first.is(ToolInput::Blue))
        return ChangeObject(io, type, first.at, false);
    if (Meny::IsCodeBlocked(type, code))
        return;
    first.is(ToolInput::White) ? drawRectangle(io, type, code, first.at) : drawCircle(io, type, code, first.at);
}

void AreaFromPoint(ToolIo& io, int code, Node at) {
    constexpr int polygonLines = 1;   // the symbology's group of lines that bound areas
    constexpr double tolerance = 0.1; // mm on the map
    std::vector<Line> lines;
    for (int each = 0; each < Codes::of(ObjectType::Line); ++each) {
        const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Line, each);
        if (definition && definition->AreaBoundary == polygonLines && RivData::IsCodeSelected(ObjectType::Line, each))
            for (const Line& line : mapStore().lines(each))
                lines.push_back(line);
    }
    const YtPunkt::Network network(lines, YtPunkt::Meeting::Anywhere, std::max(1, int(tolerance / RivData::UnitMm())));
    const YtPunkt::Face face = network.face(at);
    if (face.ring.size() < 4) {
        if (face.at)
            io.show(Sketch([&] { Preview::mark(face.at); }));
        Meny::ShowError(QStringLiteral("Fel: ") + (face.error.isEmpty() ? QStringLiteral("Linje saknas") : face.error));
        return io.show({});
    }
    io.labels(
        {QStringLiteral("Skapa yta"), QStringLiteral("Återställ"), ButtonLabels::none, QStringLiteral("Skapa yta")});
    io.show(Sketch([&] { Preview::mark(Line(face.ring)); }));
    const ToolInput input = waitForButton(io);
    io.show({});
    if (input.is(ToolInput::White) || input.is(ToolInput::Blue))
        PutObject(io, ObjectType::Area, code, face.ring);
}

void ChangeCode(ToolIo& io, ObjectType type, int code) {
    io.labels({ButtonLabels::none, ButtonLabels::none, ButtonLabels::none, QStringLiteral("Byt ut")});
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || !first.is(ToolInput::Blue) || Meny::IsCodeBlocked(type, code))
        return;
    const Picked found =
        Pick(io, first.at, {.among = type == ObjectType::Area ? Search::Areas : Search::Lines, .aside = true},
             {QStringLiteral("Sök efter en annan"), QStringLiteral("Återställ"), QStringLiteral("Byt")});
    if (!found || found.input.is(ToolInput::Red) || found.code == code)
        return;
    MapChange change;
    if (const Area* area = mapStore().areaSlots().find(found.area)) {
        change.add(code, *area);
        change.absorb(found.area);
    } else {
        change.add(code, *mapStore().find(found.line));
        change.absorb(found.line);
    }
    change.commit();
}

} // namespace YtLib
