#include "plan/mapedit/tools/Par.h"

#include "maplib/draw/Sketch.h"
#include "maplib/geom/RivMath.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/AreaShapes.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"
#include "platform/base/Numbers.h"

namespace Par {

namespace {

constexpr double leastWidth = 0.1, greatestWidth = 99999.9; // mm on the map

std::optional<Kontr1::ParallelLines> beside(const Nodes& line, double distance) {
    return Kontr1::OffsetLine(line, distance, YtLib::onSheet);
}

class Parallels {
public:
    Parallels(ToolIo& io, ObjectType type, int code, ToolState::Parallel& setting)
        : io_(io), areas_(type == ObjectType::Area), code_(code),
          lineCode_(areas_ ? toolState().code(ObjectType::Line) : code), setting_(setting) {}
    void drawDouble(Node from);
    void offset(Node at);
    void join(Node at);

private:
    void putLine(const Nodes& nodes, int code) {
        if (!Meny::IsCodeBlocked(ObjectType::Line, code))
            YtLib::PutObject(io_, ObjectType::Line, code, nodes);
    }
    void putBand(const Nodes& one, const Nodes& other);
    bool measure(const YtLib::Picked& found, NodeEdit::Section& section);
    void putBeside(const Nodes& line);

    ToolIo& io_;
    bool areas_;
    int code_, lineCode_;
    ToolState::Parallel& setting_;
};

// The area between two lines that run the same way.
void Parallels::putBand(const Nodes& one, const Nodes& other) {
    if (NodeEdit::closed(one) && NodeEdit::closed(other)) {
        if (Meny::IsCodeBlocked(ObjectType::Area, code_))
            return;
        Area area;
        area.rings.emplace_back(one);
        area.rings.emplace_back(other);
        AreaShapes::widestFirst(area.rings);
        MapChange change;
        change.add(code_, std::move(area));
        if (change.commit())
            io_.objectMade(ObjectType::Area);
        return;
    }
    Nodes ring = one;
    ring.insert(ring.end(), other.rbegin(), other.rend());
    std::erase_if(ring, [](Node node) { return node.isMarker(); });
    ring.push_back(ring.front());
    NodeEdit::removeRepeats(ring);
    YtLib::PutObject(io_, ObjectType::Area, code_, ring);
}

void Parallels::drawDouble(Node from) {
    const double aside = setting_.width / RivData::UnitMm() / 2;
    const ButtonLabels labels{QStringLiteral("Rit rak dubbellinje"), QStringLiteral("Rit kurvanp. dubbellinje"),
                              areas_ ? QStringLiteral("Avsluta - Yta") : QStringLiteral("Vägslut"),
                              areas_ ? QString() : QStringLiteral("Avsluta")};
    const auto show = [&](const Nodes& centre) {
        io_.show(Sketch([&] {
            if (centre.size() < 2)
                return;
            Preview::mark(Line(centre));
            if (const auto sides = beside(centre, aside))
                for (const Nodes& side : {sides->first, sides->second})
                    Preview::line(lineCode_, Line(side));
        }));
    };
    Nodes centre{from};
    io_.labels(labels);
    ToolInput end = YtLib::drawOn(io_, centre, YtLib::pointOn(io_, centre, show), labels, show);
    io_.show({});
    const auto sides = centre.size() > 1 ? beside(centre, aside) : std::nullopt;
    if (!sides)
        return;
    if (areas_) {
        putBand(sides->first, sides->second);
        io_.labels({QStringLiteral("Återställ"),
                    {},
                    QStringLiteral("Linjer också - Vägslut"),
                    QStringLiteral("Linjer också")});
        end = YtLib::waitForButton(io_);
        if (!end.is(ToolInput::Green) && !end.is(ToolInput::Blue))
            return;
    }
    if (end.is(ToolInput::Green) && !NodeEdit::closed(centre)) {
        putLine(sides->joined(), lineCode_);
    } else {
        putLine(sides->first, lineCode_);
        putLine(sides->second, lineCode_);
    }
    if (setting_.centre >= 0)
        putLine(centre, setting_.centre);
}

// "Peka ut nytt avstånd", as often as the user likes, then the second mark.
bool Parallels::measure(const YtLib::Picked& found, NodeEdit::Section& section) {
    const LineSnap first = YtLib::snappedTo(found.nodes(), found.input.at);
    section = {first.node, first.at, -1, {}};
    io_.labels({QStringLiteral("Peka ut nytt avstånd"), QStringLiteral("Återställ"), QStringLiteral("2:a punkten")});
    for (;;) {
        const ToolInput to = YtLib::pointOn(
            io_, {first.at}, [&](const Nodes&) { io_.show(Sketch([&] { Preview::mark(Line(found.nodes())); })); });
        io_.show({});
        if (to.is(ToolInput::Red))
            return false;
        if (!to.is(ToolInput::White)) {
            const LineSnap second = YtLib::snappedTo(found.nodes(), to.at);
            section.node2 = second.node;
            section.p2 = second.at;
            return second.at != first.at;
        }
        const double distance = RivMath::Distance(first.at, to.at), width = distance * RivData::UnitMm();
        if (width < leastWidth)
            continue;
        setting_.width = width;
        Meny::ShowStatus(
            QStringLiteral("Nytt avstånd : %1mm (=%2m)")
                .arg(Numbers::formatFixedSv(width, 2), Numbers::formatFixedSv(distance * RivData::UnitGround(), 0)));
    }
}

void Parallels::offset(Node at) {
    const YtLib::Picked found =
        YtLib::Pick(io_, at, {.among = YtLib::Search::Lines, .aside = true},
                    {QStringLiteral("Sök efter en annan linje"), QStringLiteral("Återställ"),
                     QStringLiteral("1:a punkten/Peka ut nytt avstånd"), QStringLiteral("Hela linjen")});
    if (!found || found.input.is(ToolInput::Red))
        return;
    const Nodes line = found.nodes();
    if (found.input.is(ToolInput::Blue))
        return putBeside(line);
    NodeEdit::Section section;
    Nodes none;
    if (!measure(found, section))
        return;
    section = YtLib::ordered(line, section, none);
    const YtLib::PartChoice choice = YtLib::choosePart(
        io_, line, section, {},
        {QStringLiteral("Skifta blinkningen"), QStringLiteral("Återställ"), QStringLiteral("Parall. förskjut")});
    if (!choice.end.is(ToolInput::Red))
        for (const Nodes& part : YtLib::partOf(line, section, choice.outside))
            if (!Line(part).degenerate())
                putBeside(part);
}

void Parallels::putBeside(const Nodes& line) {
    const auto sides = beside(line, setting_.width / RivData::UnitMm());
    if (!sides)
        return;
    const Nodes *one = &sides->second, *other = &sides->first;
    io_.labels({QStringLiteral("Skifta sida"), QStringLiteral("Återställ"), QStringLiteral("Rit - båda sidorna"),
                QStringLiteral("Rit - ena sidan")});
    ToolInput end;
    for (;; std::swap(one, other)) {
        io_.show(Sketch([&] { Preview::mark(Line(*one)); }));
        end = YtLib::waitForButton(io_);
        if (!end.is(ToolInput::White))
            break;
    }
    io_.show({});
    if (end.is(ToolInput::Red))
        return;
    if (areas_) {
        putBand(*one, end.is(ToolInput::Green) ? *other : line);
        io_.labels({QStringLiteral("Återställ"),
                    {},
                    QStringLiteral("Linjer också - båda sidorna"),
                    QStringLiteral("Linjer också - ena sidan")});
        end = YtLib::waitForButton(io_);
        if (!end.is(ToolInput::Green) && !end.is(ToolInput::Blue))
            return;
    }
    putLine(*one, lineCode_);
    if (end.is(ToolInput::Green))
        putLine(*other, lineCode_);
}

void Parallels::join(Node at) {
    const YtLib::Picked first =
        YtLib::Pick(io_, at, {.among = YtLib::Search::Lines},
                    {QStringLiteral("Sök efter en annan linje"), QStringLiteral("Återställ"),
                     QStringLiteral("Sätt para. avstånd"), QStringLiteral("Sök efter nästa linje")});
    if (!first)
        return;
    if (first.input.is(ToolInput::Blue))
        return YtLib::JoinLines(io_, first);
    if (first.input.is(ToolInput::Green))
        if (const auto width = Meny::AskReal(QStringLiteral("Skriv avstånd mellan linjerna :"), setting_.width,
                                             leastWidth, greatestWidth))
            setting_.width = *width;
}

} // namespace

void ParallelLines(ToolIo& io, ObjectType type, int code, int setting) {
    const bool areas = type == ObjectType::Area;
    io.labels({QStringLiteral("Rita dubbellinje"), QStringLiteral("Slå samman"), QStringLiteral("Parallellförskjut"),
               areas ? QStringLiteral("Hämta yta") : QStringLiteral("Hämta linje")});
    const ToolInput first = YtLib::waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.yellow || Meny::IsCodeBlocked(type, code))
        return;
    if (first.is(ToolInput::Blue))
        return YtLib::ChangeObject(io, type, first.at);
    Parallels parallels(io, type, code, toolState().parallels[size_t(setting)]);
    if (first.is(ToolInput::White))
        parallels.drawDouble(first.at);
    else if (first.is(ToolInput::Red))
        parallels.join(first.at);
    else
        parallels.offset(first.at);
}

} // namespace Par
