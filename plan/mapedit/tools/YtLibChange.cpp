// An object that is there: deleted, joined with another, drawn anew in part, or cut.
#include "maplib/draw/Sketch.h"
#include "maplib/geom/RivMath.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraEdi.h"
#include "maplib/store/LagraYt.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/PointerHelp.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtLib {

namespace {

using NodeEdit::Section;

bool withinSheet(const Nodes& nodes) {
    if (!RivData::map().currentSheet().exists || // a map without sheets has no edge
        std::all_of(nodes.begin(), nodes.end(), [](Node n) { return n.isMarker() || RivData::PointInDelblad(n); }))
        return true;
    Meny::ShowStatus(QStringLiteral("Hamnar utanför ritarean."));
    return false;
}

// The label of an area that has changed its shape stays inside.
void keepLabelInside(Area& area) {
    for (TAttriRec& record : area.attributes)
        if (!AreaShapes::inside(area, record.anchor))
            if (const auto place = AreaShapes::innerPoint(AreaShapes::ringsOf(area)))
                record.anchor = *place;
}

class Change {
public:
    Change(ToolIo& io, const Picked& found) : io_(io), found_(found), nodes_(found.nodes()) {}
    void remove() const;
    void redraw(); // "Börja ändra"
    void replaceBoundary(Nodes path);

private:
    bool area() const { return bool(found_.area); }
    size_t ring() const;
    LineSnap snapped(Node at) const { return snappedTo(nodes_, at); }
    void apply(Section section, Nodes path);
    void cut(Section section, bool ask);
    Nodes connected(const LineSnap& end) const;
    void putRing(Nodes nodes);
    void putLines(std::vector<Nodes> lines, Nodes taken);

    ToolIo& io_;
    const Picked& found_;
    Nodes nodes_;
};

size_t Change::ring() const {
    const auto& rings = mapStore().areaSlots().find(found_.area)->rings;
    size_t i = 0;
    while (i + 1 < rings.size() && rings[i].id != found_.line.ring)
        ++i;
    return i;
}

void Change::remove() const {
    const Node at = found_.input.at;
    const Area* around = mapStore().areaSlots().find(found_.area);
    if (!(around && AreaShapes::inside(*around, at)) && !confirmFarObject(snapped(at).at, at))
        return;
    MapChange change;
    if (!area()) {
        change.remove(found_.line);
    } else if (const size_t hole = ring()) {
        Area with = *mapStore().areaSlots().find(found_.area);
        with.rings.erase(with.rings.begin() + qsizetype(hole));
        change.replace(found_.area, std::move(with));
    } else {
        change.remove(found_.area);
    }
    change.commit();
}

void Change::putRing(Nodes nodes) {
    NodeEdit::removeRepeats(nodes);
    if (nodes.size() > 1 && nodes.front() != nodes.back())
        nodes.push_back(nodes.front());
    if (nodes.size() < 4 || !withinSheet(nodes))
        return;
    const size_t changed = ring();
    Area with = *mapStore().areaSlots().find(found_.area);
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
            return io_.show({});
        }
    keepLabelInside(with);
    MapChange change;
    change.keep(*mapStore().areaSlots().find(found_.area));
    change.replace(found_.area, std::move(with));
    change.commit();
}

void Change::putLines(std::vector<Nodes> lines, Nodes taken) {
    std::erase_if(lines, [](const Nodes& nodes) { return Line(nodes).degenerate(); });
    for (const Nodes& nodes : lines)
        if (!withinSheet(nodes))
            return;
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
    if (Line gone(std::move(taken)); !gone.degenerate())
        change.keep(std::move(gone));
    change.commit();
}

// The path takes the place of the part that the user chooses.
void Change::apply(Section section, Nodes path) {
    section = ordered(nodes_, section, path);
    const ButtonLabels labels = area() ? ButtonLabels{QStringLiteral("Skifta blinkningen"), QStringLiteral("Återställ"),
                                                      QStringLiteral("Ändra")}
                                       : ButtonLabels{QStringLiteral("Skifta blinkningen"), QStringLiteral("Återställ"),
                                                      QStringLiteral("Utför ändringen")};
    const PartChoice choice = choosePart(io_, nodes_, section, path, labels);
    if (choice.end.is(ToolInput::Red))
        return;
    Nodes with = NodeEdit::replace(nodes_, section, path, choice.outside);
    if (area())
        return putRing(std::move(with));
    Nodes taken = choice.outside ? NodeEdit::before(nodes_, section) : NodeEdit::between(nodes_, section);
    putLines({std::move(with)}, std::move(taken));
}

// The chosen part goes; what is left are two lines, or one.
void Change::cut(Section section, bool ask) {
    Nodes none;
    section = ordered(nodes_, section, none);
    bool outside = false;
    if (ask && section.p1 != section.p2) {
        const PartChoice choice = choosePart(
            io_, nodes_, section, {},
            {QStringLiteral("Skifta blinkningen"), QStringLiteral("Återställ"), QStringLiteral("Utför ändringen")});
        if (choice.end.is(ToolInput::Red))
            return;
        outside = choice.outside;
    }
    const Nodes between = NodeEdit::between(nodes_, section);
    Nodes first = NodeEdit::before(nodes_, section), second = NodeEdit::after(nodes_, section);
    if (outside)
        return putLines({between}, std::move(first));
    if (NodeEdit::closed(nodes_)) { // it opens there
        second.insert(second.end(), first.begin() + (first.empty() ? 0 : 1), first.end());
        return putLines({std::move(second)}, between);
    }
    putLines({std::move(first), std::move(second)}, between);
}

// The line with this end moved to where it meets another line; empty when it is no end, or no line is near.
Nodes Change::connected(const LineSnap& end) const {
    const CursorScope keep;
    Lagra::SetCurrentLine(found_.line);
    Lagra::SetSectionMark(1, end.node, end.at);
    bool near = false;
    return !area() && Lagra::FindEndCrossing(near) && near ? LagraEdi::LineToEndCrossing() : Nodes();
}

void Change::redraw() {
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
    ButtonLabels labels{QStringLiteral("Rita ny rak linje"), QStringLiteral("Rita ny båge"), end};
    const Nodes longer = connected(begin);
    if (!area()) {
        labels.blue = QStringLiteral("Skapa glapp i / Kapa linje");
        labels.yellow = longer.empty() ? QStringLiteral("Dela på linje") : QStringLiteral("Anslut automatiskt");
    }
    io_.labels(labels);
    ToolInput to = pointOn(io_, path, show);
    const auto leave = [&] { io_.show({}); };
    if (to.yellow) {
        leave();
        return longer.empty() ? cut({begin.node, begin.at, begin.node, begin.at}, false) : putLines({longer}, {});
    }
    if (to.kind == ToolInput::Ended)
        return leave();
    if (!area() && to.is(ToolInput::Blue)) {
        const LineSnap last = snapped(to.at);
        leave();
        return cut({begin.node, begin.at, last.node, last.at}, true);
    }
    labels = {QStringLiteral("Rita linje"), QStringLiteral("Rita båge"), end};
    if (!area())
        labels.blue = QStringLiteral("Avsluta");
    to = drawOn(io_, path, to, labels, show);
    leave();
    if (path.size() < 2 && to.kind == ToolInput::Ended)
        return;
    Section section{begin.node, begin.at, -1, {}};
    if (area() || to.is(ToolInput::Green)) {
        const LineSnap last = snapped(to.at);
        if (area() || last.near) {
            section.node2 = last.node;
            section.p2 = last.at;
            if (path.back() != last.at)
                path.push_back(last.at);
        } else { // on another line
            const CursorScope keep;
            Node at = to.at;
            if (Lagra::FindLineAt(at, 0, 3, Codes::of(ObjectType::Line) - 1) >= 0)
                at = snappedTo(Lagra::CurrentLine()->nodes, at).at;
            if (path.back() != at)
                path.push_back(at);
        }
    }
    if (path.size() > 1)
        apply(section, std::move(path));
}

void Change::replaceBoundary(Nodes path) {
    const LineSnap first = snapped(path.front()), last = snapped(path.back());
    if (!first.near || !last.near || first.at == last.at)
        return Meny::ShowStatus(QStringLiteral("Linjen kunde ej ändra ytan."));
    path.front() = first.at;
    path.back() = last.at;
    apply({first.node, first.at, last.node, last.at}, std::move(path));
}

} // namespace

void JoinLines(ToolIo& io, const Picked& first) {
    LagraEdi::SetExcludedLine(first.line);
    const auto include = qScopeGuard([] { LagraEdi::SetExcludedLine({}); });
    const Picked second = Pick(io, first.input.at, {.among = Search::Lines, .from = first.code, .to = first.code},
                               {QStringLiteral("Sök efter en annan linje"), QStringLiteral("Återställ"),
                                QStringLiteral("Koppla ihop"), QStringLiteral("Slå samman")});
    if (!second || second.input.is(ToolInput::Red) || second.code != first.code)
        return;
    Line joined = *mapStore().find(first.line);
    Kontr1::JoinPara para;
    para.connect = second.input.is(ToolInput::Green);
    para.inView = [](Node at) { return RivData::PointInDelblad(at); };
    if (para.connect)
        para.ends = {first.input.at, second.input.at};
    MapChange change;
    Kontr1::JoinTwoLines(joined, *mapStore().find(second.line), para);
    change.absorb(second.line);
    change.replace(first.line, first.code, std::move(joined));
    change.commit();
}

void MergeAreas(ToolIo& io, const Picked& first) {
    LagraYt::SetExcludedArea(true);
    const Picked second =
        Pick(io, first.input.at, {.among = Search::AreasAround},
             {QStringLiteral("Sök efter annan yta"), QStringLiteral("Återställ"), QStringLiteral("Slå samman")});
    LagraYt::SetExcludedArea(false);
    const Area *one = mapStore().areaSlots().find(first.area), *other = mapStore().areaSlots().find(second.area);
    if (!one || !other || one == other || second.input.is(ToolInput::Red))
        return;
    const auto merged = AreaShapes::merge(AreaShapes::ringsOf(*one), AreaShapes::ringsOf(*other));
    if (!merged)
        return Meny::ShowStatus(QStringLiteral("Ytorna kunde ej slåsammans."));
    Area with = *one; // with its stand's key
    with.rings.clear();
    for (const Nodes& ring : *merged)
        with.rings.emplace_back(ring);
    keepLabelInside(with);
    MapChange change;
    change.absorb(second.area);
    change.replace(first.area, std::move(with));
    change.commit();
    io.codeChosen(ObjectType::Area, first.code);
}

void ReplaceBoundary(ToolIo& io, const Picked& area, Nodes path) {
    Change(io, area).replaceBoundary(std::move(path));
}

void ChangeObject(ToolIo& io, ObjectType type, Node at, bool around) {
    const bool areas = type == ObjectType::Area;
    ButtonLabels labels{areas ? QStringLiteral("Sök efter annan yta") : QStringLiteral("Sök efter annan linje"),
                        QStringLiteral("Återställ"), QStringLiteral("Börja ändra"), QStringLiteral("Ta bort"),
                        areas ? QStringLiteral("Nästa yta att slå samman")
                              : QStringLiteral("Nästa linje att slå samman")};
    const Picked found = Pick(io, at,
                              {.among = !areas   ? Search::Lines
                                        : around ? Search::AreasAround
                                                 : Search::Areas},
                              labels);
    if (!found)
        return;
    Change change(io, found);
    if (found.input.yellow)
        areas ? MergeAreas(io, found) : JoinLines(io, found);
    else if (found.input.deleteKey || found.input.is(ToolInput::Blue))
        change.remove();
    else if (found.input.is(ToolInput::Green))
        change.redraw();
}

} // namespace YtLib
