// "Drag och båg": a smooth curve shaped by the places it passes through.
#include "maplib/draw/Sketch.h"
#include "maplib/geometry/ArcList.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapSearch.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/PointerHelp.h"
#include "plan/mapedit/tools/CirkelVerktyg.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace {

double pixel() {
    return MapSearch::snapDistance() / 10.0; // map units
}

class Shaping {
public:
    Shaping(ToolIo& io, ArcList list, int lineCode) : io_(io), list_(std::move(list)), code_(lineCode) {}
    std::optional<Nodes> run();

private:
    enum class Then { GoesOn, Done };
    void show(const ArcList& list, int moving) const;
    ToolInput move(int place, const ArcList& before);
    ToolInput moveAll(Node from);
    Then chosen(int place, ToolInput input);

    ToolIo& io_;
    ArcList list_;
    int code_; // -1: the boundary of an area
};

void Shaping::show(const ArcList& list, int moving) const {
    io_.show(Sketch([&] {
        const Line curve(list.curve());
        code_ < 0 ? Preview::mark(curve) : Preview::line(code_, curve);
        for (int i = 0; i < int(list.places.size()); ++i)
            if (list.mayMove(i))
                Preview::handle(list.places[size_t(i)], i != moving);
    }));
}

// `before` comes back when the user changes their mind.
ToolInput Shaping::move(int place, const ArcList& before) {
    io_.labels({QStringLiteral("Fastställ"), QStringLiteral("Återställ"), QStringLiteral("Fastställ"),
                QStringLiteral("Fastställ, Fastställ")});
    const ArcList from = list_;
    const ToolInput to = YtLib::waitForButton(io_, [&](Node pointer) { show(from.moved(place, pointer), place); });
    list_ = to.is(ToolInput::Red) ? before : from.moved(place, to.at);
    return to;
}

ToolInput Shaping::moveAll(Node from) {
    const ArcList before = list_;
    io_.labels({QStringLiteral("Skifta flytta/vrida"), QStringLiteral("Återställ"), QStringLiteral("Fastställ"),
                QStringLiteral("Fastställ, Fastställ")});
    for (bool turns = false;; turns = !turns) {
        const ArcList start = list_;
        std::optional<Node> first; // the direction from which it turns
        const auto at = [&](Node pointer) {
            TPassPunkter points;
            points.source[0] = from;
            points.target[0] = turns ? from : pointer;
            if (turns) {
                if (!first && RivMath::Distance(from, pointer) >= 5 * pixel())
                    first = pointer;
                if (!first)
                    return start;
                points.kind = 1;
                points.source[1] = *first;
                points.target[1] = pointer;
            }
            const auto by = RivMath::FitTransformation(points);
            return by ? start.transformed(*by) : start;
        };
        const ToolInput to = YtLib::waitForButton(io_, [&](Node pointer) { show(at(pointer), -1); });
        list_ = to.is(ToolInput::Red) ? before : at(to.at);
        if (!to.is(ToolInput::White))
            return to;
        from = to.at;
    }
}

Shaping::Then Shaping::chosen(int place, ToolInput input) {
    if (input.is(ToolInput::White)) {
        const QString none = ButtonLabels::none;
        io_.labels({list_.mayAdd() ? QStringLiteral("Lägg till bågpunkt") : none, QStringLiteral("Återställ"),
                    QStringLiteral("Flytta bågpunkt"),
                    list_.mayRemove(place) ? QStringLiteral("Ta bort bågpunkt") : none});
        show(list_, place);
        input = YtLib::waitForButton(io_);
        if (input.is(ToolInput::Red))
            return Then::GoesOn;
        if (input.is(ToolInput::Blue)) {
            if (list_.mayRemove(place))
                list_.remove(place);
            return Then::GoesOn;
        }
        if (input.is(ToolInput::White)) {
            if (!list_.mayAdd())
                return Then::GoesOn;
            const ArcList before = list_;
            place = list_.add(place, input.at);
            return move(place, before).is(ToolInput::Blue) ? Then::Done : Then::GoesOn;
        }
    }
    return move(place, list_).is(ToolInput::Blue) ? Then::Done : Then::GoesOn;
}

std::optional<Nodes> Shaping::run() {
    const EnlargedScope close(Line(list_.curve()).box());
    const auto clear = qScopeGuard([this] { io_.show({}); });
    if (list_.apex > 0 && list_.places.size() <= 3) { // pulled out of the line at once
        show(list_, list_.apex);
        return move(list_.apex, list_).is(ToolInput::Red) ? std::nullopt : std::optional(list_.curve());
    }
    const bool free = list_.closed || (!list_.before && !list_.after);
    for (;;) {
        io_.labels({QStringLiteral("Hämta bågpunkt"), QStringLiteral("Återställ"), QStringLiteral("Flytta bågpunkt"),
                    QStringLiteral("Fastställ"), free ? QStringLiteral("Flytta / vrida allt") : QString()});
        show(list_, -1);
        const ToolInput input = YtLib::waitForButton(io_);
        if (input.kind == ToolInput::Pressed && input.yellow) {
            if (moveAll(input.at).is(ToolInput::Blue))
                return list_.curve();
            continue;
        }
        if (input.is(ToolInput::Red))
            return {};
        const int place = list_.nearest(input.at);
        if (input.is(ToolInput::Blue) || (place >= 0 && chosen(place, input) == Then::Done))
            return list_.curve();
    }
}

double widthOf(int lineCode) {
    constexpr double boundary = 0.1; // mm
    const TManerDef* look = lineCode < 0 ? nullptr : LagraMan::GetDefinition(ObjectType::Line, lineCode);
    return (look ? double(look->Pen[0].Width) : boundary) / RivData::UnitMm();
}

// A part of a line from the first mark to the second, and the nodes beside it on the line.
struct Stretch {
    Nodes nodes;
    std::optional<Node> before, after;
};

Stretch stretchOf(const Nodes& line, const NodeEdit::Section& section, bool outside) {
    const auto real = [](Nodes nodes) {
        std::erase_if(nodes, [](const Node& node) { return node.isMarker(); });
        NodeEdit::removeRepeats(nodes);
        return nodes;
    };
    const auto reversed = [](Nodes nodes) {
        std::reverse(nodes.begin(), nodes.end());
        return nodes;
    };
    const auto joined = [](Nodes nodes, const Nodes& more) {
        nodes.insert(nodes.end(), more.begin(), more.end());
        NodeEdit::removeRepeats(nodes);
        return nodes;
    };
    const auto second = [](const Nodes& nodes) { return nodes.size() > 1 ? std::optional(nodes[1]) : std::nullopt; };

    const Nodes part = real(NodeEdit::between(line, section)), back = reversed(real(NodeEdit::before(line, section))),
                on = real(NodeEdit::after(line, section));
    const bool closed = NodeEdit::closed(line), toEnd = section.node2 < 0;
    if (!outside)
        return {part, second(closed ? joined(back, reversed(on)) : back),
                second(closed ? joined(on, reversed(back)) : on)};
    if (toEnd)
        return {back, second(part), {}};
    // Over the start of a closed line; an open one closes on itself.
    return {closed ? joined(back, reversed(on)) : Nodes{section.p1, section.p2}, second(part), second(reversed(part))};
}

} // namespace

std::optional<Nodes> Cirkel::ShapeSection(ToolIo& io, const Nodes& line, const NodeEdit::Section& section, bool outside,
                                          int lineCode) {
    const Stretch stretch = stretchOf(line, section, outside);
    auto list = ArcList::along(stretch.nodes, stretch.before, stretch.after, pixel(), widthOf(lineCode));
    if (list)
        return Shaping(io, std::move(*list), lineCode).run();
    Meny::ShowStatus(QStringLiteral("Gick ej att skapa båge"));
    return {};
}

NodeEdit::Section Cirkel::OntoNodes(const Nodes& line, NodeEdit::Section section, bool outside) {
    const auto nearNode = [&](int start, Node mark, bool next) {
        const Node node = line[size_t(next ? std::max(NodeEdit::nextReal(line, start), start) : start)];
        return RivMath::Distance(node, mark) < MapSearch::snapDistance() ? node : mark;
    };
    const Node p1 = nearNode(section.node1, section.p1, outside),
               p2 = section.node2 < 0 ? section.p2 : nearNode(section.node2, section.p2, !outside);
    if (p1 != p2) {
        section.p1 = p1;
        section.p2 = p2;
    }
    return section;
}

std::optional<Nodes> Cirkel::ShapeClosed(ToolIo& io, const Nodes& closedLine, int lineCode) {
    auto list = ArcList::around(closedLine, pixel());
    if (list)
        return Shaping(io, std::move(*list), lineCode).run();
    Meny::ShowStatus(QStringLiteral("För litet. Går ej."));
    return {};
}
