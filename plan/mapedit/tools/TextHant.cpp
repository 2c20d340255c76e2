#include "plan/mapedit/tools/TextHant.h"

#include "maplib/draw/RitaText.h"
#include "maplib/draw/Sketch.h"
#include "maplib/geom/LineSnap.h"
#include "maplib/geom/NodeEdit.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/PointerHelp.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace {

using YtLib::waitForButton;

ObjectType typeOf(bool symbols) {
    return symbols ? ObjectType::Symbol : ObjectType::Text;
}

void redraw(const Box& changed) {
    if (MapView* view = mapView())
        view->refresh(changed);
}

Box extent() { // of the current text
    Box box;
    RitaText::MeasureText(box);
    return box;
}

// The user's text becomes the current one.
void prepare(int code, bool symbols) {
    const ToolState::Lettering& lettering = toolState().lettering(symbols);
    TextBuffer& text = LagraTxt::Buffer();
    text.code = code;
    text.placement = {};
    text.placement.text = !lettering.text.isEmpty() ? lettering.text
                          : symbols                 ? QStringLiteral("33")
                                                    : QStringLiteral("Hej på dig du!!");
    const TManerDef* definition = LagraMan::GetDefinition(typeOf(symbols), code);
    if (!symbols && definition && definition->StylePrefix)
        text.placement.style = LetterStyle{quint8(2 + lettering.italic + 4 * lettering.bold + 8 * lettering.underline),
                                           quint8(lettering.height * 10)};
    text.placement.alignment = lettering.alignment;
    text.groupText = lettering.group;
    text.newGroup = true;
    if (!lettering.group.isEmpty())
        LagraTxt::FindGroupByText(lettering.group);
}

struct Place {
    Node at, towards;
    bool rotated = false, spread = false;
};

void setPlace(const Place& place) {
    RitaText::SetTextPlacement(place.at, place.towards, place.rotated, place.spread, false,
                               LagraTxt::Buffer().placement.alignment);
}

void preview(ToolIo& io, const Place& place) {
    io.show(Sketch([&] {
        setPlace(place);
        RitaText::DrawText(LagraTxt::Buffer().placement.start);
    }));
}

void put(ToolIo& io, const Place& place) {
    if (!mapMayChange())
        return;
    setPlace(place);
    LagraTxt::NewText();
    redraw(extent());
    io.objectMade(typeOf(LagraTxt::Buffer().symbols));
}

// From the right end the direction is that of reading all the same.
Node readingWay(Node at, Node to) {
    const int alignment = LagraTxt::Buffer().placement.alignment;
    return alignment % 3 ? to : Node{2 * at.x - to.x, 2 * at.y - to.y};
}

void placeTurned(ToolIo& io, Node at, bool extended) {
    io.labels(extended ? ButtonLabels{QStringLiteral("Bestäm vridningsriktningen"), QStringLiteral("Återställ"),
                                      QStringLiteral("Utdragen text"), ButtonLabels::none}
                       : ButtonLabels{QStringLiteral("Bestäm vridningsriktningen"), QStringLiteral("Återställ"),
                                      ButtonLabels::none, ButtonLabels::none});
    io.rubberBand({RubberBand::Line, at});
    const ToolInput to = waitForButton(io, [&](Node pointer) { preview(io, {at, readingWay(at, pointer), true}); });
    io.rubberBand({});
    io.show({});
    const bool spread = extended && to.is(ToolInput::Green);
    if (to.is(ToolInput::White) || spread)
        put(io, {at, readingWay(at, to.at), true, spread});
}

void placeStraight(ToolIo& io, Node at, const ButtonLabels& labels, std::initializer_list<ToolInput::Button> places) {
    io.labels(labels);
    preview(io, {at, {}});
    const ToolInput to = waitForButton(io, [&](Node pointer) { preview(io, {pointer, {}}); });
    io.show({});
    if (to.kind == ToolInput::Pressed && std::find(places.begin(), places.end(), to.button) != places.end())
        put(io, {to.at, {}});
}

// The segment of the nearest line: where the text begins on it, and its other end to the right.
struct OnLine {
    Node at, towards;
    int code = -1;
};
std::optional<OnLine> besideLine(Node at) {
    const CursorScope keep;
    const int code = Lagra::FindLineAt(at, 0, 3, Codes::of(ObjectType::Line) - 1);
    if (code < 0) {
        Meny::ShowStatus(QStringLiteral("Linje saknas"));
        return {};
    }
    const Nodes& nodes = Lagra::CurrentLine()->nodes;
    const LineSnap snap = snapToLine(nodes, at, {Lagra::NodeSnapDistance(), 0});
    const int next = NodeEdit::nextReal(nodes, snap.node);
    if (next < 0) {
        Meny::ShowStatus(QStringLiteral("Går ej. Försök någon annanstans"));
        return {};
    }
    const Node a = nodes[size_t(snap.node)], b = nodes[size_t(next)], right = a.x > b.x ? a : b,
               left = a.x > b.x ? b : a;
    return OnLine{snap.at, snap.at == right ? Node{2 * right.x - left.x, 2 * right.y - left.y} : right, code};
}

void placeBesideLine(ToolIo& io, Node at) {
    const auto line = besideLine(at);
    if (!line)
        return;
    io.labels({QStringLiteral("Rit"), QStringLiteral("Återställ"), QStringLiteral("Rit"), QStringLiteral("Återställ")});
    const PointD way = PointD(line->towards) - PointD(line->at);
    const double length = std::hypot(way.x, way.y);
    const auto moved = [&](Node pointer) { // along the line's direction
        const PointD by = PointD(pointer) - PointD(line->at);
        const double along = length > 0 ? (by.x * way.x + by.y * way.y) / length : 0;
        const Node start = RivMath::RoundCoord(PointD(line->at) + way * (length > 0 ? along / length : 0));
        return Place{start, RivMath::RoundCoord(PointD(start) + way), true};
    };
    preview(io, moved(at));
    const ToolInput to = waitForButton(io, [&](Node pointer) { preview(io, moved(pointer)); });
    io.show({});
    if (to.is(ToolInput::White) || to.is(ToolInput::Green))
        put(io, moved(to.at));
}

class Cycling { // searching again goes on to the next text
public:
    Cycling() { LagraTxt::SetCycling(true); }
    ~Cycling() { LagraTxt::SetCycling(false); }
    Cycling(const Cycling&) = delete;
    Cycling& operator=(const Cycling&) = delete;
};

// The text at a place, marked until the user goes on; white searches for another one.
std::optional<ToolInput> find(ToolIo& io, Node at, const ButtonLabels& labels) {
    const bool symbols = LagraTxt::Buffer().symbols;
    const Cycling cycling;
    for (;;) {
        if (!LagraTxt::FindTextAt(at)) {
            Meny::ShowStatus(symbols ? QStringLiteral("Symbol saknas") : QStringLiteral("Texter saknas"));
            return {};
        }
        io.codeChosen(typeOf(symbols), LagraTxt::Buffer().code);
        const Box box = extent();
        io.labels(labels);
        io.show(Sketch([&] {
            Preview::mark(
                Line({{box.x0, box.y0}, {box.x1, box.y0}, {box.x1, box.y1}, {box.x0, box.y1}, {box.x0, box.y0}}));
        }));
        const ToolInput input = waitForButton(io);
        io.show({});
        if (!input.is(ToolInput::White))
            return input;
        at = input.at;
    }
}

Node shifted(Node node, PointD by) {
    return node ? RivMath::RoundCoord(PointD(node) + by) : node;
}

void shift(TextPlacement& text, PointD by) {
    text.start = shifted(text.start, by);
    text.end = shifted(text.end, by);
    text.anchor = shifted(text.anchor, by);
    for (Node& node : text.bend)
        node = shifted(node, by);
}

void move(ToolIo& io, Node from) {
    io.labels({QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Utför flyttningen")});
    const TextPlacement before = LagraTxt::Buffer().placement;
    const auto at = [&](Node pointer) {
        TextPlacement text = before;
        shift(text, PointD(pointer) - PointD(from));
        return text;
    };
    const auto show = [&](Node pointer) {
        io.show(Sketch([&] {
            LagraTxt::Buffer().placement = at(pointer);
            RitaText::LayoutText();
            RitaText::DrawText(LagraTxt::Buffer().placement.start);
        }));
    };
    const ToolInput to = waitForButton(io, show);
    io.show({});
    if (!(to.is(ToolInput::Green) || to.is(ToolInput::Blue)) || !mapMayChange())
        return;
    Box changed = extent();
    LagraTxt::Buffer().placement = at(to.at);
    LagraTxt::StorePlacementValues();
    if (before.bent && LagraTxt::FirstBendNode())
        for (const Node& node : LagraTxt::Buffer().placement.bend) {
            LagraTxt::SetBendNode(node);
            LagraTxt::NextBendNode();
        }
    const Box now = extent();
    changed.add({now.x0, now.y0});
    changed.add({now.x1, now.y1});
    redraw(changed);
}

void fetch(ToolIo& io, Node at) {
    const auto input = find(io, at,
                            {QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), QStringLiteral("Flytta"),
                             QStringLiteral("Ta bort")});
    if (!input)
        return;
    if (input->is(ToolInput::Green))
        return move(io, input->at);
    if (!input->is(ToolInput::Blue) || !confirmFarObject(LagraTxt::LastHitPoint(), input->at) || !mapMayChange())
        return;
    const Box changed = extent();
    LagraTxt::DeletePlacement();
    redraw(changed);
}

std::optional<ToolInput> begin(ToolIo& io, const ButtonLabels& labels) {
    io.labels(labels);
    const ToolInput first = waitForButton(io);
    return first.kind == ToolInput::Pressed && !first.yellow ? std::optional(first) : std::nullopt;
}

} // namespace

void TextHant::PlaceTexts(ToolIo& io, int code) {
    const SymbolModeScope texts(false);
    const auto first = begin(io, {QStringLiteral("Vriden"), QStringLiteral("Rak"), QStringLiteral("Hämta text")});
    if (!first)
        return;
    if (first->is(ToolInput::Green) || first->is(ToolInput::Blue))
        return fetch(io, first->at);
    if (Meny::IsCodeBlocked(ObjectType::Text, code))
        return;
    prepare(code, false);
    if (first->is(ToolInput::White))
        return placeTurned(io, first->at, false);
    placeStraight(io, first->at, {QStringLiteral("Placera ut texten"), {}, {}, QStringLiteral("Återställ")},
                  {ToolInput::White, ToolInput::Red, ToolInput::Green});
}

void TextHant::Extended(ToolIo& io, int code, bool symbols) {
    const SymbolModeScope mode(symbols);
    const auto first = begin(io, {QStringLiteral("Vriden"), QStringLiteral("Rak"),
                                  symbols ? ButtonLabels::none : QStringLiteral("Text parallell med linje"),
                                  symbols ? QStringLiteral("Hämta symbol") : QStringLiteral("Hämta text")});
    if (!first || (symbols && first->is(ToolInput::Green)))
        return;
    if (first->is(ToolInput::Blue))
        return fetch(io, first->at);
    if (Meny::IsCodeBlocked(typeOf(symbols), code))
        return;
    prepare(code, symbols);
    if (first->is(ToolInput::White))
        return placeTurned(io, first->at, !symbols);
    if (first->is(ToolInput::Green))
        return placeBesideLine(io, first->at);
    placeStraight(io, first->at, {QStringLiteral("Placera"), {}, QStringLiteral("Återställ")},
                  {ToolInput::White, ToolInput::Red});
}

void TextHant::ChangeCode(ToolIo& io, int code, bool symbols) {
    const SymbolModeScope mode(symbols);
    const auto first =
        begin(io, {ButtonLabels::none, ButtonLabels::none, ButtonLabels::none, QStringLiteral("Byt ut")});
    if (!first || !first->is(ToolInput::Blue))
        return;
    const auto input = find(
        io, first->at, {QStringLiteral("Sök efter annan"), QStringLiteral("Återställ"), {}, QStringLiteral("Byt ut")});
    if (input && input->is(ToolInput::Blue) && mapMayChange()) {
        const Box changed = extent();
        RitaText::ChangeTextCode(code, false, true);
        redraw(changed);
    }
    io.codeChosen(typeOf(symbols), code);
}

void TextHant::NumberContours(ToolIo& io, int code) {
    const SymbolModeScope texts(false);
    const auto first = begin(io, {QStringLiteral("Peka på en linje"), QStringLiteral("Återställ"), ButtonLabels::none,
                                  QStringLiteral("Hämta text")});
    if (!first)
        return;
    if (first->is(ToolInput::Blue))
        return fetch(io, first->at);
    if (!first->is(ToolInput::White) || Meny::IsCodeBlocked(ObjectType::Text, code))
        return;
    for (Node at = first->at;;) {
        const auto line = besideLine(at);
        if (!line)
            return;
        const QString height = LagraMan::GetDefinitionName(ObjectType::Line, line->code).section(u'"', 1, 1).trimmed();
        if (height.isEmpty())
            return Meny::ShowError(QStringLiteral("Kan ej sätta text. Linjens namn ska t.ex vara: Kurva \"5\""));
        prepare(code, false);
        LagraTxt::Buffer().placement.text = height;
        LagraTxt::Buffer().groupText = height;
        LagraTxt::FindGroupByText(height);
        Place place{line->at, line->towards, true};
        for (;;) {
            io.labels({QStringLiteral("Sök annan linje"), QStringLiteral("Återställ"), QStringLiteral("Ändra riktning"),
                       QStringLiteral("Acceptera läget")});
            preview(io, place);
            const ToolInput input = waitForButton(io);
            io.show({});
            if (input.is(ToolInput::Blue))
                return put(io, place);
            if (input.is(ToolInput::Red))
                return;
            if (input.is(ToolInput::White)) {
                at = input.at;
                break;
            }
            io.labels(
                {QStringLiteral("Återställ"), {}, QStringLiteral("Ändra riktning"), QStringLiteral("Vrid 180 grader")});
            const ToolInput turn = io.pick(place.at);
            if (turn.is(ToolInput::Green))
                place.towards = turn.at;
            else if (turn.is(ToolInput::Blue))
                place.towards = {2 * place.at.x - place.towards.x, 2 * place.at.y - place.towards.y};
        }
    }
}
