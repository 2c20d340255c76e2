// An object that is there: deleted, joined with another, drawn anew in part, or cut.
#include "maplib/draw/Sketch.h"
#include "maplib/geom/RivMath.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/state/Meny.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/MapHistory.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/PointerHelp.h"
#include "plan/mapedit/tools/CirkelVerktyg.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtLib {

namespace {

using NodeEdit::Section;

// The label of an area that has changed its shape stays inside.
void keepLabelInside(Area& area) {
    for (TAttriRec& record : area.attributes)
        if (!AreaShapes::inside(area, record.anchor))
            if (const auto place = AreaShapes::innerPoint(AreaShapes::ringsOf(area)))
                record.anchor = *place;
}

class Change {
public:
    Change(ToolIo& io, const Picked& found, bool follows = false)
        : io_(io), found_(found), follows_(follows), nodes_(found.nodes()) {}
    void remove() const;
    Nodes redraw();                             // "Börja ändra"; what was drawn, if it changed the object
    bool replaceBoundary(Nodes path);           // whose ends lie on it
    size_t ring() const;                        // its place among the area's
    Node replaced() const { return replaced_; } // a place on what was there before, well away from its ends

private:
    bool area() const { return bool(found_.area); }
    LineSnap snapped(Node at) const { return snappedTo(nodes_, at); }
    bool apply(Section section, Nodes path);
    void cut(Section section, bool ask);
    void makeCurve();
    Nodes connected(const LineSnap& end) const;
    ToolInput drawPath(Nodes& path, ToolInput to, const ButtonLabels& labels, const ShowPath& show);
    bool putRing(Nodes nodes, const Nodes& shared = {});
    bool putLines(std::vector<Nodes> lines);

    ToolIo& io_;
    const Picked& found_;
    const bool follows_;
    Nodes nodes_;
    Node replaced_;
};

// In the middle of the longest of these pieces.
Node middleOf(const std::vector<Nodes>& pieces) {
    const Nodes& piece = *std::max_element(pieces.begin(), pieces.end(), [](const Nodes& a, const Nodes& b) {
        return RivMath::Length(a) < RivMath::Length(b);
    });
    if (piece.empty())
        return {};
    return RivMath::RoundCoord((PointD(piece[(piece.size() - 1) / 2]) + PointD(piece[piece.size() / 2])) * 0.5);
}

size_t Change::ring() const {
    const auto& rings = mapStore().find(found_.area)->rings;
    size_t i = 0;
    while (i + 1 < rings.size() && rings[i].id != found_.line.ring)
        ++i;
    return i;
}

void Change::remove() const {
    const Node at = found_.input.at;
    const Area* around = mapStore().find(found_.area);
    if (!(around && AreaShapes::inside(*around, at)) && !confirmFarObject(snapped(at).at, at))
        return;
    MapChange change;
    if (!area()) {
        change.remove(found_.line);
    } else if (const size_t hole = ring()) {
        Area with = *mapStore().find(found_.area);
        with.rings.erase(with.rings.begin() + qsizetype(hole));
        change.replace(found_.area, std::move(with));
    } else {
        change.remove(found_.area);
    }
    change.commit();
}

// `shared`: places on the old boundary that neighbours get a node at.
bool Change::putRing(Nodes nodes, const Nodes& shared) {
    NodeEdit::removeRepeats(nodes);
    if (nodes.size() > 1 && nodes.front() != nodes.back())
        nodes.push_back(nodes.front());
    if (nodes.size() < 4 || !withinSheet(nodes))
        return false;
    const size_t changed = ring();
    Area with = *mapStore().find(found_.area);
    with.rings[changed].nodes = std::move(nodes);
    with.rings[changed].changed();
    const AreaShapes::Rings rings = AreaShapes::ringsOf(with);
    for (size_t hole = 1; hole < rings.size(); ++hole)
        if (!std::all_of(rings[hole].begin(), rings[hole].end(),
                         [&](Node node) { return AreaShapes::inside({rings.front()}, node); })) {
            Meny::ShowStatus(QStringLiteral("Hål utanför ytan. Ytan är återställd."));
            io_.labels({QStringLiteral("Verifiera hålet som är utanför"), {}});
            io_.show(Sketch([&] { Preview::mark(Line(rings[hole])); }));
            waitForButton(io_);
            io_.show({});
            return false;
        }
    keepLabelInside(with);
    MapChange change;
    ShareNodes(change, shared, found_.area);
    change.replace(found_.area, std::move(with));
    return change.commit();
}

bool Change::putLines(std::vector<Nodes> lines) {
    std::erase_if(lines, [](const Nodes& nodes) { return Line(nodes).degenerate(); });
    for (const Nodes& nodes : lines)
        if (!withinSheet(nodes))
            return false;
    MapChange change;
    Line like = *mapStore().find(found_.line);
    if (lines.empty())
        change.remove(found_.line);
    for (size_t i = 0; i < lines.size(); ++i) {
        like.nodes = std::move(lines[i]);
        if (i == 0)
            change.replace(found_.line, found_.code, like);
        else
            change.add(found_.code, like);
    }
    return change.commit();
}

// The path takes the place of the part that the user chooses; or a smooth curve does, made of that part.
bool Change::apply(Section section, Nodes path) {
    section = ordered(nodes_, section, path);
    const QString other = QStringLiteral("Skifta blinkningen"), reset = QStringLiteral("Återställ"),
                  curve = QStringLiteral("Drag och båg");
    const ButtonLabels labels = area() ? ButtonLabels{other, reset, QStringLiteral("Ta bort"),
                                                      QStringLiteral("Ta bort och rita om hela ytan"), curve}
                                       : ButtonLabels{other, reset, curve, QStringLiteral("Utför ändringen")};
    const PartChoice choice = choosePart(io_, nodes_, section, path, labels);
    if (choice.end.yellow || (!area() && choice.end.is(ToolInput::Green))) {
        section = Cirkel::OntoNodes(nodes_, section, choice.outside);
        const auto shaped = Cirkel::ShapeSection(io_, nodes_, section, choice.outside, area() ? -1 : found_.code);
        if (!shaped)
            return false;
        path = *shaped;
    } else if (choice.end.is(ToolInput::Red)) {
        return false;
    }
    Nodes with = NodeEdit::replace(nodes_, section, path, choice.outside);
    replaced_ = middleOf(partOf(nodes_, section, choice.outside));
    if (area())
        return putRing(std::move(with), path);
    return putLines({std::move(with)});
}

// The chosen part goes; what is left are two lines, or one.
void Change::cut(Section section, bool ask) {
    Nodes none;
    section = ordered(nodes_, section, none);
    bool outside = false;
    if (ask && section.p1 != section.p2) {
        const PartChoice choice = choosePart(io_, nodes_, section, {},
                                             {QStringLiteral("Skifta blinkningen"), QStringLiteral("Återställ"),
                                              QStringLiteral("Drag och båg"), QStringLiteral("Utför ändringen")});
        if (choice.end.is(ToolInput::Red))
            return;
        outside = choice.outside;
        if (choice.end.is(ToolInput::Green)) {
            section = Cirkel::OntoNodes(nodes_, section, outside);
            if (const auto curve = Cirkel::ShapeSection(io_, nodes_, section, outside, found_.code))
                putLines({NodeEdit::replace(nodes_, section, *curve, outside)});
            return;
        }
    }
    const Nodes between = NodeEdit::between(nodes_, section);
    Nodes first = NodeEdit::before(nodes_, section), second = NodeEdit::after(nodes_, section);
    if (outside) {
        putLines({between});
    } else if (NodeEdit::closed(nodes_)) { // it opens there
        NodeEdit::Joiner opened;
        opened.add(second);
        opened.add(first);
        putLines({opened.take()});
    } else {
        putLines({std::move(first), std::move(second)});
    }
}

// "Drag och båg - sluten"
void Change::makeCurve() {
    const auto curve = Cirkel::ShapeClosed(io_, nodes_, area() ? -1 : found_.code);
    if (curve)
        area() ? putRing(*curve) : putLines({*curve});
}

// The line with this end moved to where it meets another line; empty when it is no end, or no line is near.
Nodes Change::connected(const LineSnap& end) const {
    return area() ? Nodes() : MapSearch::connectedEnd(found_.line.line, found_.code, end.node, end.at);
}

ToolInput Change::drawPath(Nodes& path, ToolInput to, const ButtonLabels& labels, const ShowPath& show) {
    if (!follows_)
        return drawOn(io_, path, to, labels, show);
    while (to.is(ToolInput::White) || (to.is(ToolInput::Red) && to.kind != ToolInput::Ended)) {
        if (to.is(ToolInput::Red))
            goAlong(io_, path, to.at, found_.area ? ObjectType::Area : ObjectType::Line, FollowFor::Change,
                    {QStringLiteral("Sök efter annan yta/linje"), QStringLiteral("Återställ"), QStringLiteral("Följ")});
        else if (path.back() != to.at)
            path.push_back(to.at);
        io_.labels(labels);
        to = pointOn(io_, path, show);
    }
    return to;
}

Nodes Change::redraw() {
    const LineSnap begin = snapped(found_.input.at);
    Nodes path{begin.at};
    const auto show = [&](const Nodes& nodes) {
        io_.show(Sketch([&] {
            Preview::mark(Line(nodes_));
            if (nodes.size() > 1)
                area() ? Preview::mark(Line(nodes)) : Preview::line(found_.code, Line(nodes));
        }));
    };
    const QString end = area() ? QStringLiteral("Avsluta på ytan") : QStringLiteral("Avsluta på en linje");
    ButtonLabels labels{QStringLiteral("Rita ny rak linje"),
                        follows_ ? QStringLiteral("Följa en linje") : QStringLiteral("Rita ny båge"), end};
    const bool curve = canBeCurve(found_);
    const Nodes longer = curve ? Nodes() : connected(begin);
    if (!area()) {
        labels.blue = QStringLiteral("Skapa glapp i / Kapa linje");
        labels.yellow = longer.empty() ? QStringLiteral("Dela på linje") : QStringLiteral("Anslut automatiskt");
    }
    if (curve)
        labels.yellow = QStringLiteral("Drag och båg - sluten");
    io_.labels(labels);
    ToolInput to = pointOn(io_, path, show);
    const auto leave = qScopeGuard([&] { io_.show({}); });
    if (to.kind == ToolInput::Ended)
        return {};
    if (to.yellow) {
        if (curve)
            makeCurve();
        else if (longer.empty())
            cut({begin.node, begin.at, begin.node, begin.at}, false);
        else
            putLines({longer});
        return {};
    }
    if (!area() && to.is(ToolInput::Blue)) {
        const LineSnap last = snapped(to.at);
        cut({begin.node, begin.at, last.node, last.at}, true);
        return {};
    }
    labels = {QStringLiteral("Rita linje"), follows_ ? QStringLiteral("Följa") : QStringLiteral("Rita båge"), end};
    if (!area())
        labels.blue = QStringLiteral("Avsluta");
    to = drawPath(path, to, labels, show);
    if (path.size() < 2 && to.kind == ToolInput::Ended)
        return {};
    Section section{begin.node, begin.at, -1, {}};
    if (area() || to.is(ToolInput::Green)) {
        const LineSnap last = snapped(to.at);
        if (area() || last.near) {
            section.node2 = last.node;
            section.p2 = last.at;
            if (path.back() != last.at)
                path.push_back(last.at);
        } else { // on another line
            const Node at = ontoLine(to.at).value_or(to.at);
            if (path.back() != at)
                path.push_back(at);
        }
    }
    return path.size() > 1 && apply(section, path) ? path : Nodes();
}

bool Change::replaceBoundary(Nodes path) {
    const LineSnap first = snapped(path.front()), last = snapped(path.back());
    if (!first.near || !last.near || (first.at == last.at && path.size() < 3)) {
        Meny::ShowStatus(area() ? QStringLiteral("Linjen kunde ej ändra ytan.")
                                : QStringLiteral("Linjen kunde ej ändras."));
        return false;
    }
    path.front() = first.at;
    path.back() = last.at;
    return apply({first.node, first.at, last.node, last.at}, std::move(path));
}

// "Slutna": what was drawn for an area changes what shares its old boundary, at `old`, too.
void changeOther(ToolIo& io, ObjectType type, const LineRef& own, const Nodes& path, Node old) {
    const bool areas = type == ObjectType::Area;
    const Picked found = Pick(io, old, {.among = areas ? Search::Areas : Search::Lines, .aside = true, .except = own},
                              {areas ? QStringLiteral("Sök efter annan yta") : QStringLiteral("Sök efter annan linje"),
                               QStringLiteral("Återställ"),
                               areas ? QStringLiteral("Ändra en YTA till") : QStringLiteral("Ändra en LINJE också")});
    if (found && !found.input.is(ToolInput::Red))
        Change(io, found).replaceBoundary(path);
}

} // namespace

void JoinLines(ToolIo& io, const Picked& first) {
    const Picked second =
        Pick(io, first.input.at, {.among = Search::Lines, .from = first.code, .to = first.code, .except = first.line},
             {QStringLiteral("Sök efter en annan linje"), QStringLiteral("Återställ"), QStringLiteral("Koppla ihop"),
              QStringLiteral("Slå samman")});
    if (!second || second.input.is(ToolInput::Red) || second.code != first.code)
        return;
    Line joined = *mapStore().find(first.line);
    Kontr1::JoinPara para;
    para.connect = second.input.is(ToolInput::Green);
    para.inView = onSheet;
    if (para.connect) // a fetched line was pointed at anywhere along it: its end near the next one joins
        para.ends = {first.input.yellow ? second.at : first.at, second.at};
    MapChange change;
    Kontr1::JoinTwoLines(joined, *mapStore().find(second.line), para);
    change.remove(second.line);
    change.replace(first.line, first.code, std::move(joined));
    change.commit();
}

void ReplaceBoundary(ToolIo& io, const Picked& area, Nodes path) {
    Change(io, area).replaceBoundary(std::move(path));
}

void RemoveObject(ToolIo& io, const Picked& object) {
    Change(io, object).remove();
}

void ChangeObject(ToolIo& io, ObjectType type, Node at, const ChangeOptions& options) {
    const bool areas = type == ObjectType::Area;
    ButtonLabels labels{areas ? QStringLiteral("Sök efter annan yta") : QStringLiteral("Sök efter annan linje"),
                        QStringLiteral("Återställ"), QStringLiteral("Börja ändra"), QStringLiteral("Ta bort"),
                        areas ? QStringLiteral("Nästa yta att slå samman")
                              : QStringLiteral("Nästa linje att slå samman")};
    const Picked found = Pick(io, at,
                              {.among = !areas           ? Search::Lines
                                        : options.around ? Search::AreasAround
                                                         : Search::Areas},
                              labels);
    if (!found)
        return;
    Change change(io, found, options.follows);
    if (found.input.yellow)
        areas ? MergeAreas(io, found) : JoinLines(io, found);
    else if (found.input.deleteKey || found.input.is(ToolInput::Blue))
        change.remove();
    else if (found.input.is(ToolInput::Green)) {
        const size_t ring = areas ? change.ring() : 0;
        const MapStep together; // with the neighbour, and the line between them
        const Nodes drawn = change.redraw();
        if (drawn.empty() || !areas || !options.others)
            return;
        const LineRef own{{}, found.area, mapStore().find(found.area)->rings[ring].id};
        changeOther(io, ObjectType::Area, own, drawn, change.replaced());
        changeOther(io, ObjectType::Line, own, drawn, change.replaced());
        io.codeChosen(ObjectType::Area, found.code);
    }
}

} // namespace YtLib
