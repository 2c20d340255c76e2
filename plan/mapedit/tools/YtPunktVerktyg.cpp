#include "plan/mapedit/tools/YtPunktVerktyg.h"

#include "maplib/draw/Sketch.h"
#include "maplib/state/Meny.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtPunkt {

using YtLib::waitForButton;

namespace {

const QString reset = QStringLiteral("Återställ");

class Maker {
public:
    Maker(ToolIo& io, int code, Node at) : io_(io), code_(code), at_(at) {}
    void run();

private:
    enum class Then { Makes, Removes, Leaves };
    Then begin(const Network& network);
    Face trace();
    std::optional<size_t> choose(Node at, const Nodes& towards);
    bool goOn(const Face& face); // after a line's end; false: given up
    bool mend(Node end);
    void remove() const;
    void put(const Face& face, const Network& network);

    ToolIo& io_;
    const int code_;
    Node at_;
    Standing there_;
    bool deadEnds_ = false;
    std::vector<std::pair<Node, Node>> chosen_; // not asked twice: the place, and where it went on to
};

void change() {
    if (askParameters())
        askParameters()(parameters());
}

// What the lines round the place make, and what the user says to it.
Maker::Then Maker::begin(const Network& network) {
    const auto west = network.lineWestOf(at_);
    if (!west) {
        Meny::ShowError(QStringLiteral("Fel: Linje saknas"));
        change();
        return Then::Leaves;
    }
    there_ = standingAt(parameters(), code_, at_, *west);
    const QString other = askParameters() ? QStringLiteral("Ändra parametrar") : ButtonLabels::none;
    if (there_.code >= 0) {
        Meny::ShowStatus(there_.ring ? QStringLiteral("En ö tas bort") : QStringLiteral("En yta tas bort"));
        io_.labels({reset, reset, other, QStringLiteral("Ta bort")});
        const Area area = *mapStore().find(there_.area);
        io_.show(Sketch([&] { Preview::mark(Line(area.rings[there_.ring].nodes)); }));
    } else {
        const bool outside = !MapSearch::areaAround(code_, at_);
        Meny::ShowStatus(outside ? QStringLiteral("En yta genereras") : QStringLiteral("En ö genereras"));
        const QString make = QStringLiteral("Skapa yta");
        io_.labels({make, reset, other, make});
    }
    const ToolInput input = waitForButton(io_);
    io_.show({});
    Meny::ShowStatus({});
    if (input.is(ToolInput::Green))
        change();
    if (input.is(ToolInput::Red) || input.is(ToolInput::Green))
        return Then::Leaves;
    if (there_.code >= 0)
        return input.is(ToolInput::Blue) ? Then::Removes : Then::Leaves;
    return Then::Makes;
}

std::optional<size_t> Maker::choose(Node at, const Nodes& towards) {
    constexpr double stroke = 150; // map units
    for (const auto& [place, way] : chosen_)
        if (const auto known = std::find(towards.begin(), towards.end(), way); place == at && known != towards.end())
            return size_t(known - towards.begin());
    const QString on = QStringLiteral("Fortsätt");
    io_.labels({on, QStringLiteral("Avbryt"), QStringLiteral("Ny linje"), on});
    for (size_t way = 0;; way = (way + 1) % towards.size()) {
        const Node end = RivMath::PointAlongInt(at, towards[way], RivMath::Distance(at, towards[way]), stroke);
        io_.show(Sketch([&] { Preview::mark(Line({at, end})); }));
        const ToolInput input = waitForButton(io_);
        io_.show({});
        if (input.is(ToolInput::Red))
            return {};
        if (!input.is(ToolInput::Green)) {
            chosen_.emplace_back(at, towards[way]);
            return way;
        }
    }
}

// The line that ends there goes on to another one that the user points at.
bool Maker::mend(Node end) {
    LineRef own;
    int code = -1;
    bool first = false;
    for (int each = 0; each < Codes::of(ObjectType::Line) && code < 0; ++each) {
        const auto lines = mapStore().lines(each);
        for (auto line = lines.begin(); line != lines.end(); ++line)
            if (line->nodes.front() == end || line->nodes.back() == end) {
                own = {line.ref(), {}, 0};
                code = each;
                first = line->nodes.front() == end;
            }
    }
    if (code < 0)
        return false;
    Nodes nodes = mapStore().find(own)->nodes;
    std::erase_if(nodes, [](const Node& node) { return node.isMarker() && node.y != Node::gapMarker; });
    if (first)
        std::reverse(nodes.begin(), nodes.end());
    const auto show = [&](const Nodes& path) { io_.show(Sketch([&] { Preview::mark(Line(path)); })); };
    io_.labels({QStringLiteral("Sätt punkt"), reset});
    ToolInput input = YtLib::pointOn(io_, {end}, show);
    for (;;) {
        if (input.is(ToolInput::Red)) {
            io_.show({});
            return false;
        }
        const auto found = MapSearch::lineAt(input.at, {.chosen = toolState().code(ObjectType::Line), .step = 10});
        const Node to = found ? YtLib::snappedTo(mapStore().find(found.line)->nodes, input.at).at : Node();
        const PointD back = RivMath::PointAlong(end, nodes[nodes.size() - 2],
                                                RivMath::Distance(end, nodes[nodes.size() - 2]), 100),
                     on = RivMath::PointAlong(end, to, RivMath::Distance(end, to), 100);
        constexpr double sharp = 20;
        const bool fits = to && found.line != own && RivMath::Distance(back, on) >= sharp;
        if (!to)
            Meny::ShowStatus(QStringLiteral("Inga linjer att ansluta till"));
        else if (found.line == own)
            Meny::ShowStatus(QStringLiteral("Kan ej ansluta till samma linje"));
        else if (!fits)
            Meny::ShowStatus(QStringLiteral("För spetsig vinkel. Sätt ny punkt"));
        else
            Meny::ShowStatus(QStringLiteral("Flytta cursorn och verifiera eller sök ny punkt"));
        io_.labels({QStringLiteral("Sök ny punkt"), reset, fits ? QStringLiteral("Ny koordinat") : ButtonLabels::none,
                    fits ? QStringLiteral("Ändra koordinat") : ButtonLabels::none});
        input = YtLib::pointOn(io_, fits ? Nodes{end, to} : Nodes{end}, show);
        if (!fits || input.is(ToolInput::White) || input.is(ToolInput::Red))
            continue;
        io_.show({});
        if (input.is(ToolInput::Blue))
            nodes.pop_back();
        nodes.push_back(to);
        if (first)
            std::reverse(nodes.begin(), nodes.end());
        Line with = *mapStore().find(own);
        with.nodes = std::move(nodes);
        MapChange change;
        change.replace(own, code, std::move(with));
        return change.commit();
    }
}

bool Maker::goOn(const Face& face) {
    for (;;) {
        io_.show(Sketch([&] { Preview::mark(face.at); }));
        io_.labels({QStringLiteral("Sök ny linje"), QStringLiteral("Avbryt"), QStringLiteral("Laga"),
                    QStringLiteral("Fortsätt")});
        const ToolInput input = waitForButton(io_);
        io_.show({});
        if (input.is(ToolInput::Red))
            return false;
        if (input.is(ToolInput::Green) && !mend(face.at))
            continue;
        if (input.is(ToolInput::White))
            at_ = input.at;
        deadEnds_ |= input.is(ToolInput::Blue);
        return true;
    }
}

Face Maker::trace() {
    for (;;) {
        Network network = boundaries(parameters());
        network.deadEnds = deadEnds_;
        if (parameters().verifyCrossings)
            network.choose = [this](Node at, const Nodes& towards) { return choose(at, towards); };
        Face face = network.face(at_);
        if (face.error != QStringLiteral("Linjeslut"))
            return face;
        if (!goOn(face))
            return {};
    }
}

void Maker::remove() const {
    MapChange change;
    if (there_.ring == 0) {
        change.remove(there_.area);
    } else {
        Area with = *mapStore().find(there_.area);
        with.rings.erase(with.rings.begin() + qsizetype(there_.ring));
        change.replace(there_.area, std::move(with));
    }
    change.commit();
}

void Maker::put(const Face& face, const Network& network) {
    AreaShapes::Rings rings{face.ring};
    int missing = 0;
    for (const Face& island : islandsWithin(parameters(), network, face.ring))
        if (!island.ring.empty())
            rings.push_back(island.ring);
        else
            ++missing;
    if (missing > 0)
        Meny::ShowError(QStringLiteral("Öar som saknas i ytan, som därför är för stor: %1").arg(missing));
    if (!AreaShapes::innerPoint(rings))
        return Meny::ShowError(QStringLiteral("Ytan för liten"));
    if (parameters().verifyDone) {
        const QString make = QStringLiteral("Skapa");
        io_.labels({make, reset, {}, make});
        io_.show(Sketch([&] {
            for (const Nodes& ring : rings)
                Preview::mark(Line(ring));
        }));
        const ToolInput input = waitForButton(io_);
        io_.show({});
        if (!input.is(ToolInput::White) && !input.is(ToolInput::Blue))
            return;
    }
    if (rings.size() == 1)
        return YtLib::PutObject(io_, ObjectType::Area, code_, face.ring);
    Area area;
    MapChange change;
    Nodes all;
    for (const Nodes& ring : rings) {
        area.rings.emplace_back(ring);
        all.insert(all.end(), ring.begin(), ring.end());
    }
    YtLib::ShareNodes(change, all, {});
    change.add(code_, std::move(area));
    if (change.commit())
        io_.objectMade(ObjectType::Area);
}

void Maker::run() {
    const Then then = begin(boundaries(parameters()));
    if (then == Then::Removes)
        remove();
    if (then != Then::Makes)
        return;
    const Face face = trace();
    if (!face.ring.empty())
        return put(face, boundaries(parameters()));
    if (face.error.isEmpty())
        return;
    io_.show(Sketch([&] { Preview::mark(face.at); }));
    Meny::ShowError(QStringLiteral("Fel: ") + face.error);
    io_.show({});
}

} // namespace

Parameters& parameters() {
    static Parameters only;
    return only;
}

std::function<void(Parameters&)>& askParameters() {
    static std::function<void(Parameters&)> ask;
    return ask;
}

void MakeArea(ToolIo& io, int code, Node at) {
    Maker(io, code, at).run();
}

} // namespace YtPunkt
