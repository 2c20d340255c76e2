// Areas against each other and against lines: masking, splitting, and areas made of lines.
#include "maplib/draw/Sketch.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/AreaSplit.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"
#include "platform/base/LongRun.h"

namespace YtLib {

namespace {

bool near(const Box& box, Node at) {
    return at.x >= box.x0 - 1 && at.x <= box.x1 + 1 && at.y >= box.y0 - 1 && at.y <= box.y1 + 1;
}

// True when some of `nodes` lie on the path and were not there.
bool takeNodes(Nodes& path, const Nodes& nodes) {
    const Box box = Line(path).box();
    bool changed = false;
    for (const Node& node : nodes)
        if (auto with = near(box, node) ? AreaShapes::withNode(path, node) : std::nullopt) {
            path = std::move(*with);
            changed = true;
        }
    return changed;
}

// ---- masking: what lies under an area goes ----

class Masking {
public:
    Masking(MapChange& change, AreaShapes::Rings by, Ref<Area> own) : change_(change), by_(std::move(by)), own_(own) {
        for (const Node& node : by_.front())
            box_.add(node);
    }
    void line(const LineRef& ref, int code);
    bool area(Ref<Area> ref, int code); // false: it could not be cut
    bool lines(LongRun& run);           // all that are seen; false: stopped
    bool areas(LongRun& run, bool& whole);
    void leave(Ref<Area> area) { doneAreas_.push_back(area); } // as it is
    bool removesItself(Ref<Area> area);                        // the area whose mask this is was picked: it goes
    void markRest() const;                                     // what stays of the objects that are cut
    // Carries it out. What is left meets the boundary of `by`, the area whose mask this is, in nodes that both have:
    // true when `by` has got some.
    bool finish(Area& by);

private:
    struct CutLine {
        LineRef line;
        int code;
        std::vector<Nodes> pieces;
    };
    struct CutArea {
        Ref<Area> area;
        int code;
        std::vector<Area> pieces;
    };
    MapChange& change_;
    const AreaShapes::Rings by_;
    const Ref<Area> own_;
    Box box_;
    std::vector<LineRef> doneLines_;
    std::vector<Ref<Area>> doneAreas_;
    std::vector<CutLine> cutLines_;
    std::vector<CutArea> cutAreas_;
};

void Masking::line(const LineRef& ref, int code) {
    const Line& line = *mapStore().find(ref);
    if (!line.box().meets(box_) || std::find(doneLines_.begin(), doneLines_.end(), ref) != doneLines_.end())
        return;
    doneLines_.push_back(ref);
    AreaShapes::ClippedLine clipped = AreaShapes::clipLine(line.nodes, by_);
    if (clipped.side == AreaShapes::Side::Outside)
        return;
    if (clipped.side == AreaShapes::Side::Inside)
        clipped.outside.clear();
    cutLines_.push_back({ref, code, std::move(clipped.outside)});
}

bool Masking::area(Ref<Area> ref, int code) {
    const Area& area = *mapStore().find(ref);
    if (ref == own_ || !area.box().meets(box_) ||
        std::find(doneAreas_.begin(), doneAreas_.end(), ref) != doneAreas_.end())
        return true;
    doneAreas_.push_back(ref);
    const AreaShapes::CutAreas cut = AreaShapes::cut(AreaShapes::ringsOf(area), by_);
    if (!cut.ok)
        return false;
    if (cut.side == AreaShapes::Side::Outside)
        return true;
    std::vector<Area> pieces;
    if (cut.side == AreaShapes::Side::Across)
        pieces = AreaShapes::areasOf(cut.outside, area.attributes);
    cutAreas_.push_back({ref, code, std::move(pieces)});
    return true;
}

void Masking::markRest() const {
    for (const CutLine& cut : cutLines_)
        for (const Nodes& piece : cut.pieces)
            Preview::mark(Line(piece));
    for (const CutArea& cut : cutAreas_)
        for (const Area& piece : cut.pieces)
            Preview::mark(piece);
}

bool Masking::finish(Area& by) {
    if (own_ && cutLines_.empty() && cutAreas_.empty())
        return false;
    bool changed = false;
    for (Ring& shore : by.rings)
        for (const CutArea& cut : cutAreas_)
            for (const Area& piece : cut.pieces)
                for (const Ring& ring : piece.rings)
                    changed |= takeNodes(shore.nodes.edit(), ring.nodes);
    Nodes shores;
    for (const Ring& shore : by.rings)
        shores.insert(shores.end(), shore.nodes.begin(), shore.nodes.end());
    YtLib::ShareNodes(change_, shores, own_); // of those cut, too: what follows replaces them
    for (CutLine& cut : cutLines_) {
        if (cut.pieces.empty())
            change_.remove(cut.line);
        Line piece = *mapStore().find(cut.line);
        for (size_t i = 0; i < cut.pieces.size(); ++i) {
            piece.nodes = std::move(cut.pieces[i]);
            takeNodes(piece.nodes.edit(), shores);
            i == 0 ? change_.replace(cut.line, cut.code, piece) : change_.add(cut.code, piece);
        }
    }
    for (CutArea& cut : cutAreas_) {
        if (cut.pieces.empty())
            change_.remove(cut.area);
        for (size_t i = 0; i < cut.pieces.size(); ++i) {
            for (Ring& ring : cut.pieces[i].rings)
                takeNodes(ring.nodes.edit(), shores);
            i == 0 ? change_.replace(cut.area, std::move(cut.pieces[i])) : change_.add(cut.code, cut.pieces[i]);
        }
    }
    return changed;
}

bool Masking::removesItself(Ref<Area> area) {
    if (area != own_ || !own_)
        return false;
    change_.remove(area);
    return true;
}

bool Masking::lines(LongRun& run) {
    for (int code = 0; code < Codes::of(ObjectType::Line); ++code) {
        if (!RivData::IsCodeSelected(ObjectType::Line, code))
            continue;
        const auto all = mapStore().lines(code);
        for (auto each = all.begin(); each != all.end(); ++each) {
            if (!run.step())
                return false;
            line({each.ref(), {}, 0}, code);
        }
    }
    return true;
}

bool Masking::areas(LongRun& run, bool& whole) {
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code) {
        if (!RivData::IsCodeSelected(ObjectType::Area, code))
            continue;
        const auto all = mapStore().areas(code);
        for (auto each = all.begin(); each != all.end(); ++each) {
            if (!run.step())
                return false;
            whole &= area(each.ref(), code);
        }
    }
    return true;
}

enum class Masked { GoesOn, Done, GivenUp };

Masked maskAll(ToolIo& io, Masking& masking) {
    io.labels({QStringLiteral("Maska bara linjer"), QStringLiteral("Återställ"),
               QStringLiteral("Maska både linjer och ytor"), QStringLiteral("Maska bara ytor")});
    const ToolInput input = waitForButton(io);
    if (input.is(ToolInput::Red))
        return input.kind == ToolInput::Ended ? Masked::GivenUp : Masked::GoesOn;
    const bool lines = !input.is(ToolInput::Blue), areas = !input.is(ToolInput::White);
    const QString what = lines && areas ? QStringLiteral("BÅDE linjer och ytor.")
                         : lines        ? QStringLiteral("alla LINJER.")
                                        : QStringLiteral("alla YTOR.");
    if (!Meny::AskYesNo(QStringLiteral("Ok att maska bort ") + what))
        return Masked::GoesOn;
    LongRun run(QStringLiteral("Maskar"));
    bool whole = true;
    if ((lines && !masking.lines(run)) || (areas && !masking.areas(run, whole)))
        return Masked::GivenUp;
    if (whole)
        return Masked::Done;
    Meny::ShowStatus(QStringLiteral("En yta gick ej att maska bort"));
    return Masked::GivenUp;
}

// False: given up, nothing is to change. `finish` is what the red button says.
bool maskObjects(ToolIo& io, Masking& masking, const Area& by, const QString& finish) {
    for (;;) {
        io.labels({QStringLiteral("Linje att maska bort"), finish, QStringLiteral("Maska automatiskt"),
                   QStringLiteral("Yta att maska bort")});
        io.show(Sketch([&] {
            Preview::mark(by);
            masking.markRest();
        }));
        const ToolInput input = waitForButton(io);
        io.show({});
        if (input.is(ToolInput::Red))
            return true;
        if (input.is(ToolInput::Green)) {
            const Masked all = maskAll(io, masking);
            if (all != Masked::GoesOn)
                return all == Masked::Done;
            continue;
        }
        const bool line = input.is(ToolInput::White);
        const Picked found =
            Pick(io, input.at, {.among = line ? Search::Lines : Search::AreasAround},
                 {line ? QStringLiteral("Sök efter annan linje") : QStringLiteral("Sök efter annan yta"),
                  QStringLiteral("Återställ"), line ? QStringLiteral("Maska") : QStringLiteral("Maska / Ta bort")});
        if (!found || found.input.is(ToolInput::Red))
            continue;
        if (line)
            masking.line(found.line, found.code);
        else if (masking.removesItself(found.area))
            return true;
        else if (!masking.area(found.area, found.code))
            Meny::ShowStatus(QStringLiteral("Ytan gick ej att maska."));
    }
}

// ---- nodes that neighbours share ----

// Rings are closed: the last node repeats the first.
bool follow(Nodes& ring, const NodeStep& step) {
    const size_t count = ring.size();
    if (count < 4)
        return false;
    if (step.from && step.to) {
        if (std::find(ring.begin(), ring.end(), step.from) == ring.end())
            return false;
        std::replace(ring.begin(), ring.end(), step.from, step.to);
        return true;
    }
    const auto between = [&](Node a, Node b) {
        return (a == step.previous && b == step.next) || (a == step.next && b == step.previous);
    };
    for (size_t i = 0; i + 1 < count; ++i) {
        if (step.to) {
            if (!between(ring[i], ring[i + 1]))
                continue;
            ring.insert(ring.begin() + qsizetype(i) + 1, step.to);
            return true;
        }
        if (ring[i] != step.from || count < 5 || !between(ring[i > 0 ? i - 1 : count - 2], ring[i + 1]))
            continue;
        ring.erase(ring.begin() + qsizetype(i));
        if (i == 0)
            ring.back() = ring.front();
        return true;
    }
    return false;
}

// Calls `changeRing` for the rings of all other areas that reach into the box. It says whether it has changed one.
template <class ChangeRing>
void changeNeighbours(MapChange& change, const Box& reach, Ref<Area> own, ChangeRing changeRing) {
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code) {
        const auto all = mapStore().areas(code);
        for (auto area = all.begin(); area != all.end(); ++area) {
            if (area.ref() == own || !area->box().meets(reach))
                continue;
            Area with = *area;
            bool changed = false;
            for (Ring& ring : with.rings)
                changed |= changeRing(ring.nodes.edit());
            if (changed)
                change.replace(area.ref(), std::move(with));
        }
    }
}

} // namespace

void ShareSteps(MapChange& change, const std::vector<NodeStep>& steps, Ref<Area> own) {
    Box reach; // a ring that follows has one of these nodes
    for (const NodeStep& step : steps)
        for (const Node& node : {step.previous, step.from, step.next})
            if (node)
                reach.add(node);
    changeNeighbours(change, reach, own, [&](Nodes& ring) {
        bool changed = false;
        for (const NodeStep& step : steps)
            changed |= follow(ring, step);
        return changed;
    });
}

void ShareNodes(MapChange& change, const Nodes& nodes, Ref<Area> own) {
    Box reach;
    for (const Node& node : nodes) {
        reach.add({node.x - 1, node.y - 1});
        reach.add({node.x + 1, node.y + 1});
    }
    changeNeighbours(change, reach, own, [&](Nodes& ring) { return takeNodes(ring, nodes); });
    for (int code = 0; code < Codes::of(ObjectType::Line); ++code) {
        const auto all = mapStore().lines(code);
        for (auto line = all.begin(); line != all.end(); ++line) {
            if (!line->box().meets(reach))
                continue;
            Line with = *line;
            if (takeNodes(with.nodes.edit(), nodes))
                change.replace(LineRef{line.ref(), {}, 0}, code, std::move(with), true);
        }
    }
}

bool SplitAreaByLine(const Picked& whole, const Nodes& line, const Picked& divider) {
    const Ref<Area> ref = whole.area;
    const Area& area = *mapStore().find(ref);
    const AreaShapes::Rings rings = AreaShapes::ringsOf(area);
    const std::vector<AreaShapes::Rings> parts = AreaShapes::split(rings, line);
    if (parts.size() < 2) {
        Meny::ShowStatus(QStringLiteral("Linjen kunde ej dela ytan."));
        return false;
    }
    Nodes added; // on the boundary, where the line meets it
    for (const AreaShapes::Rings& part : parts)
        for (const Node& node : part.front())
            if (AreaShapes::distanceToBoundary(rings, node) <= AreaShapes::nearBoundary &&
                std::find(rings.front().begin(), rings.front().end(), node) == rings.front().end() &&
                std::find(added.begin(), added.end(), node) == added.end())
                added.push_back(node);
    MapChange change;
    for (size_t i = 0; i < parts.size(); ++i) {
        Area part; // each half has the stand's key and shows its own label
        part.attributes = area.attributes;
        for (const Nodes& ring : parts[i])
            part.rings.emplace_back(ring);
        for (TAttriRec& record : part.attributes) {
            const double room = std::max(1.0, record.style[1] / 10.0 / RivData::UnitMm() / 2); // half a label's height
            const bool stays = AreaShapes::inside(parts[i], record.anchor) &&
                               AreaShapes::distanceToBoundary(parts[i], record.anchor) >= room;
            if (!stays)
                record.anchor = AreaShapes::innerPoint(parts[i]).value_or(parts[i].front().front());
        }
        if (i == 0)
            change.replace(ref, std::move(part));
        else
            change.add(whole.code, std::move(part));
    }
    ShareNodes(change, added, ref);
    if (divider.line.line) {
        Line piece = *mapStore().find(divider.line);
        bool first = true;
        for (Nodes& inside : AreaShapes::clipLine(line, rings).inside) {
            piece.nodes = std::move(inside);
            if (std::exchange(first, false))
                change.replace(divider.line, divider.code, piece);
            else
                change.add(divider.code, piece);
        }
    }
    if (!change.commit())
        return false;
    Meny::ShowStatus(QStringLiteral("Uppdelat i %1 nya ytor.").arg(parts.size()));
    return true;
}

bool FinishNewArea(ToolIo& io, int code, Area area) {
    if (!area.rings.empty() && area.rings.front().nodes.size() < 4)
        return false;
    MapChange change;
    Masking masking(change, AreaShapes::ringsOf(area), {});
    if (!maskObjects(io, masking, area, QStringLiteral("Färglägg")))
        return false;
    masking.finish(area);
    change.add(code, std::move(area));
    if (!change.commit())
        return false;
    io.objectMade(ObjectType::Area);
    return true;
}

void MergeAreas(ToolIo& io, const Picked& first, bool thenMask) {
    const Picked second =
        Pick(io, first.input.at, {.among = Search::AreasAround, .exceptArea = first.area},
             {QStringLiteral("Sök efter annan yta"), QStringLiteral("Återställ"), QStringLiteral("Slå samman")});
    const Area *one = mapStore().find(first.area), *other = mapStore().find(second.area);
    if (!one || !other || one == other || second.input.is(ToolInput::Red))
        return;
    const auto merged = AreaShapes::merge(AreaShapes::ringsOf(*one), AreaShapes::ringsOf(*other));
    if (!merged)
        return Meny::ShowStatus(QStringLiteral("Ytorna kunde ej slåsammans."));
    Area with = AreaShapes::areasOf({*merged}, one->attributes).front(); // with the first one's key
    MapChange change;
    if (thenMask) {
        Masking masking(change, *merged, {});
        masking.leave(first.area);
        masking.leave(second.area);
        if (maskObjects(io, masking, with, QStringLiteral("Färglägg"))) // else the areas are merged all the same
            masking.finish(with);
    }
    change.remove(second.area);
    change.replace(first.area, std::move(with));
    change.commit();
    io.codeChosen(ObjectType::Area, first.code);
}

void AreaFunctions(ToolIo& io, Node at) {
    const Picked found =
        Pick(io, at, {.among = Search::AreasAround},
             {QStringLiteral("Sök efter annan yta"), QStringLiteral("Återställ"), QStringLiteral("Dela med linje"),
              QStringLiteral("Maska under"), QStringLiteral("Nästa yta att slå samman")});
    if (!found)
        return;
    const auto codes = qScopeGuard([&, line = toolState().code(ObjectType::Line)] { // not those of what was masked
        toolState().current.area = found.area;
        io.codeChosen(ObjectType::Line, line);
        io.codeChosen(ObjectType::Area, found.code);
    });
    if (found.input.yellow)
        return MergeAreas(io, found, true);
    if (found.input.deleteKey)
        return RemoveObject(io, found);
    if (found.input.is(ToolInput::Green)) {
        const Picked line = Pick(io, found.input.at, {.among = Search::Lines, .toFollow = true},
                                 {QStringLiteral("Sök efter annan linje"), QStringLiteral("Återställ"),
                                  QStringLiteral("Dela"), QStringLiteral("Dela + Ändra linjen")});
        if (!line || line.input.is(ToolInput::Red))
            return;
        const Nodes along = line.nodes();
        SplitAreaByLine(found, along, line.input.is(ToolInput::Blue) ? line : Picked());
        return;
    }
    if (found.input.is(ToolInput::Blue)) {
        Area by = *mapStore().find(found.area);
        MapChange change;
        Masking masking(change, AreaShapes::ringsOf(by), found.area);
        if (!maskObjects(io, masking, by, QStringLiteral("Återställ")))
            return;
        if (masking.finish(by))
            change.replace(found.area, std::move(by));
        change.commit();
    }
}

void BoundaryLine(ToolIo& io, int areaCode, Node at) {
    const Picked line = Pick(io, at, {.among = Search::Lines, .toFollow = true},
                             {QStringLiteral("Sök efter annan linje"), QStringLiteral("Återställ"),
                              QStringLiteral("Startpunkt"), QStringLiteral("Slut linjen och skapa yta")});
    if (!line || line.input.is(ToolInput::Red))
        return;
    const auto finished = [&](Nodes nodes) {
        std::erase_if(nodes, [](const Node& node) { return node.isMarker(); });
        NodeEdit::removeRepeats(nodes);
        if (nodes.front() != nodes.back())
            nodes.push_back(nodes.front());
        Area area;
        area.rings.emplace_back(std::move(nodes));
        FinishNewArea(io, areaCode, std::move(area));
    };
    if (line.input.is(ToolInput::Blue)) {
        Line ring = *mapStore().find(line.line);
        if (NodeEdit::closed(ring.nodes) || Kontr1::CloseLine(ring, {.connect = true, .inView = {}, .ends = {}}))
            finished(std::move(ring.nodes));
        return;
    }
    const Followed path = FollowLine(io, line.line, line.input.at, ObjectType::Area, FollowFor::Boundary);
    if (path.path.size() < 2)
        return;
    if (path.end.is(ToolInput::Blue)) {
        if (path.path.size() >= 3)
            finished(path.path);
        return;
    }
    Picked area;
    while (!area) {
        const QString mark = QStringLiteral("Makera yta att dela/ändra");
        io.labels({mark, QStringLiteral("Återställ"), mark});
        io.show(Sketch([&] { Preview::mark(Line(path.path)); }));
        const ToolInput in = waitForButton(io);
        io.show({});
        if (in.is(ToolInput::Red))
            return;
        area = Pick(io, in.at, {.among = Search::AreasAround},
                    {QStringLiteral("Sök efter annan yta"), QStringLiteral("Återställ"), QStringLiteral("Dela"),
                     QStringLiteral("Ändra")});
    }
    if (area.input.is(ToolInput::Green))
        SplitAreaByLine(area, path.path);
    else if (area.input.is(ToolInput::Blue))
        ReplaceBoundary(io, area, path.path);
}

} // namespace YtLib
