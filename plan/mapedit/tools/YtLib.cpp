#include "plan/mapedit/tools/YtLib.h"

#include "maplib/draw/RitaYta.h"
#include "maplib/draw/Sketch.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/geom/RivMath.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/CirkelVerktyg.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtPunktVerktyg.h"

namespace YtLib {

namespace {

// One object, from its first node to its last. It is a value until it is finished.
class Drawing {
public:
    Drawing(ToolIo& io, ObjectType type, int code, double* measured)
        : io_(io), type_(type), code_(code), measured_(measured) {}

    bool areas() const { return type_ == ObjectType::Area; }
    int followMode() const { return areas() ? 0 : RivData::DrawOptions().followMode; }

    void begin(Node at);
    bool beginOnLine(Node at);    // false: nothing has begun
    void draw();                  // until the user ends it
    void put(const Nodes& nodes); // at once
    void measure(ToolInput at);

private:
    enum class Then { GoesOn, Ends, GivenUp };
    Then alongLine(Node at);
    Ref<Area> areaAround(Node at) const;
    void add(Node at);
    void show(const Nodes& nodes);
    ToolInput point(); // the next one, with the length so far in the status line
    void finish();
    void finishArea();
    void measured(const Line& line) const;

    ToolIo& io_;
    ObjectType type_;
    int code_;
    double* measured_; // hectares or metres; null: the object comes to the map
    Ref<Area> around_; // in which a hole is made
    Nodes nodes_;
};

QString startOnLine(const Drawing& drawing) {
    return drawing.followMode() ? QStringLiteral("Börja på en linje") : QStringLiteral("Börja på en linje/yta");
}

void Drawing::begin(Node at) {
    nodes_ = {at};
    if (!areas() || measured_)
        return;
    around_ = areaAround(at);
    if (around_)
        Meny::ShowStatus(QStringLiteral("Ö i en yta skapas"));
}

// Of the same code. None on its boundary: there a neighbour may begin as well.
Ref<Area> Drawing::areaAround(Node at) const {
    const Ref<Area> area = MapSearch::areaAround(code_, at);
    const bool inside = area && AreaShapes::distanceToBoundary(AreaShapes::ringsOf(*mapStore().find(area)), at) >
                                    AreaShapes::nearBoundary;
    return inside ? area : Ref<Area>();
}

void Drawing::add(Node at) {
    if (nodes_.empty())
        begin(at);
    else if (nodes_.back() != at)
        nodes_.push_back(at);
}

void Drawing::show(const Nodes& nodes) {
    io_.show(Sketch([&] {
        if (areas() || measured_)
            Preview::mark(Line(nodes));
        else
            Preview::line(code_, Line(nodes));
    }));
}

ToolInput Drawing::point() {
    show(nodes_);
    io_.rubberBand({RubberBand::Line, nodes_.back()});
    const double length = RivMath::Length(nodes_);
    const ToolInput input = waitForButton(io_, [&](Node to) {
        const double metres = (length + RivMath::Distance(nodes_.back(), to)) * RivData::UnitGround();
        Meny::ShowStatus(QStringLiteral("Längd: %1 m").arg(metres, 0, 'f', 0));
    });
    io_.rubberBand({});
    return input;
}

void Drawing::draw() {
    std::optional<ToolInput> given; // by the arc that has ended
    const ButtonLabels labels{QStringLiteral("Rak linje"), QStringLiteral("Båge"),
                              followMode() ? QStringLiteral("Avsluta på en linje") : QStringLiteral("Följ linje/yta"),
                              QStringLiteral("Avsluta")};
    for (;;) {
        io_.labels(labels);
        const ToolInput to = given ? *std::exchange(given, {}) : point();
        if (to.kind == ToolInput::Ended || to.is(ToolInput::Blue))
            break;
        if (to.is(ToolInput::White))
            add(to.at);
        else if (to.is(ToolInput::Red))
            given = Cirkel::ArcThroughPoints(io_, nodes_, {to.at}, labels, [this](const Nodes& nodes) { show(nodes); });
        else if (alongLine(to.at) == Then::Ends)
            break;
    }
    finish();
}

void Drawing::put(const Nodes& nodes) {
    if (!withinSheet(nodes))
        return;
    begin(nodes.front());
    nodes_ = nodes;
    finish();
}

bool Drawing::beginOnLine(Node at) {
    const Then then = alongLine(at);
    if (then == Then::GivenUp)
        return false;
    if (then == Then::Ends)
        finish();
    else
        draw();
    return true;
}

// "Börja på en linje", "Följ linje/yta", "Avsluta på en linje": the object begins there, goes along there or ends
// there.
Drawing::Then Drawing::alongLine(Node at) {
    const bool starting = nodes_.empty();
    const Then back = starting ? Then::GivenUp : Then::GoesOn, after = starting ? Then::GoesOn : Then::Ends;
    if (followMode() == 2) {
        const auto place = ontoLine(at);
        if (!place)
            return back;
        add(*place);
        return after;
    }
    const QString reset = QStringLiteral("Återställ"), set = QStringLiteral("Sätt punkt"),
                  undo = QStringLiteral("Backa");
    if (followMode() == 0) {
        Nodes path = nodes_;
        const ToolInput end = goAlong(io_, path, at, type_, FollowFor::Drawing,
                                      {QStringLiteral("Sök efter annan yta/linje"), reset, set, undo});
        if (starting && !path.empty())
            begin(path.front());
        nodes_ = std::move(path);
        if (end.is(ToolInput::Red))
            return back;
        return end.is(ToolInput::Blue) ? Then::Ends : Then::GoesOn;
    }
    const Picked line = Pick(io_, at, {.among = Search::Lines, .toFollow = true},
                             {QStringLiteral("Sök efter annan linje"), reset, set, undo});
    if (line && line.input.is(ToolInput::Blue) && nodes_.size() > 1)
        nodes_.pop_back();
    if (!line || !line.input.is(ToolInput::Green))
        return back;
    add(snappedTo(line.nodes(), line.input.at).at);
    return after;
}

void Drawing::measured(const Line& line) const {
    const double ground = RivData::UnitGround();
    if (!areas()) {
        *measured_ = RivMath::Length(line.nodes) * ground;
        return;
    }
    Area area;
    area.rings.emplace_back(line.nodes);
    *measured_ = ground * (RitaYta::AreaByScanlines(area) * ground) / 10000;
}

void Drawing::finishArea() {
    if (nodes_.size() > 1 && nodes_.front() == nodes_.back())
        nodes_.pop_back();
    if (nodes_.size() < 3)
        return;
    nodes_.push_back(nodes_.front());
    if (measured_)
        return measured(Line(nodes_));
    const auto within = [this](const Area& area) {
        const AreaShapes::Rings outer{AreaShapes::ringsOf(area).front()};
        return std::all_of(nodes_.begin(), nodes_.end(), [&](Node node) { return AreaShapes::inside(outer, node); });
    };
    if (const auto middle = AreaShapes::innerPoint({nodes_}); middle && !around_) // begun on a boundary
        if (const Ref<Area> area = areaAround(*middle); area && within(*mapStore().find(area)))
            around_ = area;
    MapChange change;
    ShareNodes(change, nodes_, around_); // where it was drawn along others
    const Area* around = mapStore().find(around_);
    if (!around) {
        Area area;
        area.rings.emplace_back(nodes_);
        change.add(code_, std::move(area));
    } else {
        if (!within(*around))
            return Meny::ShowError(QStringLiteral("Hålet utanför yttre begränsningslinjen."));
        Area with = *around;
        with.rings.insert(with.rings.begin() + 1, Ring(nodes_));
        change.replace(around_, std::move(with));
    }
    if (change.commit() && !around_)
        io_.objectMade(ObjectType::Area);
}

void Drawing::finish() {
    io_.show({});
    if (areas())
        return finishArea();
    Line line(nodes_);
    if (line.degenerate())
        return;
    if (measured_)
        return measured(line);
    MapChange change;
    change.add(code_, std::move(line));
    if (change.commit())
        io_.objectMade(ObjectType::Line);
}

// An object that is there.
void Drawing::measure(ToolInput at) {
    const Picked found =
        Pick(io_, at.at,
             {.among = at.yellow ? Search::AreasAround
                       : areas() ? Search::Areas
                                 : Search::Lines},
             {areas() ? QStringLiteral("Sök efter annan yta") : QStringLiteral("Sök efter annan linje"),
              QStringLiteral("Återställ"),
              {},
              QStringLiteral("Utför")});
    if (found && found.input.is(ToolInput::Blue))
        measured(*mapStore().find(found.line));
}

ButtonLabels idle(const Drawing& drawing, bool areasAndLines) {
    if (areasAndLines)
        return {QStringLiteral("Börja rita linjer"), QStringLiteral("Skapa ytbegränsningslinje"), startOnLine(drawing),
                QStringLiteral("Hämta linje"), QStringLiteral("Hämta yta")};
    if (drawing.areas())
        return {QStringLiteral("Börja"), QStringLiteral("Börja med ytpunkt"), startOnLine(drawing),
                QStringLiteral("Hämta yta"), QStringLiteral("Hämta yta - Peka i")};
    return {QStringLiteral("Börja"), {}, startOnLine(drawing), QStringLiteral("Hämta linje")};
}

void linesAndAreas(ToolIo& io, int areaCode) {
    const int code = toolState().code(ObjectType::Line);
    Drawing drawing(io, ObjectType::Line, code, nullptr);
    io.labels(idle(drawing, true));
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed)
        return;
    if (first.yellow) {
        AreaFunctions(io, first.at);
        return io.labels(idle(drawing, true));
    }
    if (first.is(ToolInput::Red)) {
        if (!Meny::IsCodeBlocked(ObjectType::Area, areaCode))
            BoundaryLine(io, areaCode, first.at);
        io.codeChosen(ObjectType::Line, code);
    } else {
        io.codeChosen(ObjectType::Line, code);
        toolState().current.area = {}; // the next one gets a number of its own
        if (first.is(ToolInput::Blue)) {
            ChangeObject(io, ObjectType::Line, first.at);
        } else if (!Meny::IsCodeBlocked(ObjectType::Line, code)) {
            if (first.is(ToolInput::Green)) {
                drawing.beginOnLine(first.at);
            } else {
                drawing.begin(first.at);
                drawing.draw();
            }
        }
    }
    io.codeChosen(ObjectType::Area, areaCode);
    io.labels(idle(drawing, true));
}

void digitise(ToolIo& io, ObjectType type, int code, double* measured) {
    Drawing drawing(io, type, code, measured);
    io.labels(idle(drawing, false));
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed)
        return;
    const bool fetches = first.yellow || first.is(ToolInput::Blue);
    if (!fetches && !measured && Meny::IsCodeBlocked(type, code))
        return;
    if (fetches) {
        if (measured)
            drawing.measure(first);
        else
            ChangeObject(io, type, first.at, {.around = first.yellow});
    } else if (first.is(ToolInput::Green)) {
        drawing.beginOnLine(first.at);
    } else if (first.is(ToolInput::Red) && drawing.areas()) {
        if (!measured)
            YtPunkt::MakeArea(io, code, first.at);
    } else {
        drawing.begin(first.at);
        drawing.draw();
    }
    io.labels(idle(drawing, false));
}

} // namespace

void Digitise(ToolIo& io, ObjectType type, int code, bool areasAndLines) {
    if (areasAndLines)
        linesAndAreas(io, code);
    else
        digitise(io, type, code, nullptr);
}

void PutObject(ToolIo& io, ObjectType type, int code, const Nodes& nodes) {
    Drawing(io, type, code, nullptr).put(nodes);
}

double MeasureAreaOrLength(ToolIo& io, ObjectType type) {
    double measured = 0;
    digitise(io, type, 0, &measured);
    return measured;
}

} // namespace YtLib
