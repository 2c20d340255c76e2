// Texts that follow a line.
#include "maplib/draw/RitaText.h"
#include "maplib/geom/LineSnap.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/TextWork.h"
#include "plan/mapedit/tools/YtLib.h"

namespace TextHant {

namespace {

// A text on the line: from the place nearest to the pointer, or spread over all of it.
MapText bentAt(MapText whole, Nodes line, Node pointer, bool spread) {
    TextPlacement& text = whole.placement;
    Node at = line.front();
    if (!spread) {
        const LineSnap snap = snapToLine(line, pointer, {std::numeric_limits<int>::max(), 0});
        int node = snap.node;
        at = snap.at;
        if (at == line.back() && node > 0) { // the letters need a direction
            --node;
            const Node before = line[size_t(node)];
            at = RivMath::PointAlongInt(at, before, RivMath::Distance(at, before), 1);
        }
        if (line[size_t(node)] != at)
            line.insert(line.begin() + node + 1, at);
    }
    text.start = text.anchor = at;
    text.end = line.back();
    text.rotated = text.bent = true;
    text.spread = spread;
    text.alignment = 7;
    text.bend = std::move(line);
    return whole;
}

// Nothing when the user gave up.
struct Slid {
    std::optional<MapText> text;
    ToolInput end;
};
Slid slideAlong(ToolIo& io, const MapText& text, const Nodes& line, Node from, const ButtonLabels& labels) {
    io.labels(labels);
    preview(io, bentAt(text, line, from, false));
    const ToolInput to = YtLib::waitForButton(io, [&](Node at) { preview(io, bentAt(text, line, at, false)); });
    io.show({});
    if (!to.is(ToolInput::Green) && !to.is(ToolInput::Blue))
        return {{}, to};
    return {bentAt(text, line, to.at, to.is(ToolInput::Green)), to};
}

// Without the node that only marked where the text began.
Nodes bendOf(const TextPlacement& text) {
    Nodes line = text.bend;
    const auto at = std::find(line.begin(), line.end(), text.anchor);
    if (at != line.begin() && at != line.end() && at + 1 != line.end() &&
        RivMath::FootOn(PointD(*at), PointD(*(at - 1)), PointD(*(at + 1))).distance < 1)
        line.erase(at);
    return line;
}

// Empty when the user gave up.
Nodes drawGuide(ToolIo& io, Nodes guide, std::optional<Node> along) {
    const auto show = [&](const Nodes& nodes) { io.show(Sketch([&] { Preview::mark(Line(nodes)); })); };
    for (;;) {
        if (along) {
            const ToolInput end =
                YtLib::goAlong(io, guide, *std::exchange(along, {}), ObjectType::Line, YtLib::FollowFor::Drawing,
                               {QStringLiteral("Sök efter annan linje"), QStringLiteral("Återställ"),
                                QStringLiteral("Följ"), QStringLiteral("Backa")});
            if (guide.empty())
                return {};
            if (end.is(ToolInput::Blue))
                return guide;
        }
        io.labels({QStringLiteral("Rak linje"), QStringLiteral("Återställ"), QStringLiteral("Följ linje/yta"),
                   QStringLiteral("Avsluta")});
        const ToolInput to = YtLib::pointOn(io, guide, show);
        io.show({});
        if (to.is(ToolInput::Red))
            return {};
        if (to.is(ToolInput::Blue))
            return guide;
        if (to.is(ToolInput::Green))
            along = to.at;
        else if (guide.back() != to.at)
            guide.push_back(to.at);
    }
}

} // namespace

void placeBent(ToolIo& io, NewText text, Nodes guide, std::optional<Node> along) {
    const Nodes line = drawGuide(io, std::move(guide), along);
    if (line.size() < 2)
        return;
    const Slid slid =
        slideAlong(io, text.text, line, line.front(),
                   {QStringLiteral("Återställ"), {}, QStringLiteral("Rit - utdragen"), QStringLiteral("Rit")});
    if (!slid.text)
        return;
    text.text = *slid.text;
    put(io, text);
}

ToolInput moveBent(ToolIo& io, const TextRef& ref, Node from) {
    const MapText text = textOf(ref);
    const Slid slid = slideAlong(io, text, bendOf(text.placement), from,
                                 {QStringLiteral("Sök efter annan text"), QStringLiteral("Återställ"),
                                  QStringLiteral("Utdragen text"), QStringLiteral("Utför flyttningen")});
    if (slid.text && mapMayChange())
        store(ref, slid.text->placement);
    return slid.end;
}

} // namespace TextHant
