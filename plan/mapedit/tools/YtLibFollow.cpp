// A new line along one that is there.
#include "maplib/draw/Sketch.h"
#include "maplib/geom/LineFollower.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtLib {

namespace {

ButtonLabels followLabels(ObjectType drawn, FollowFor purpose) {
    const QString third =
        drawn == ObjectType::Area ? QStringLiteral("Hoppa till ny linje") : QStringLiteral("Gå ur med ingångspunkten");
    switch (purpose) {
    case FollowFor::Boundary:
        return {QStringLiteral("Dela/Ändra yta"), QStringLiteral("Återställ"), third, QStringLiteral("Skapa yta")};
    case FollowFor::Change:
        return {QStringLiteral("Gå ur"), QStringLiteral("Återställ"), third, QStringLiteral("Gå ur")};
    case FollowFor::Drawing:
        break;
    }
    return {QStringLiteral("Gå ur"), QStringLiteral("Återställ"), third, QStringLiteral("Gå ur - Avsluta")};
}

// The line that the follow has gone over to; none when it stays.
LineRef hop(ToolIo& io, const LineRef& line, Node at, LineFollower& follower) {
    const Picked next =
        Pick(io, at, {.toFollow = true, .except = line},
             {QStringLiteral("Sök efter annan linje"), QStringLiteral("Återställ"), QStringLiteral("Hoppa")});
    if (!next || next.input.is(ToolInput::Red))
        return {};
    if (follower.hopTo(next.nodes(), next.input.at))
        return next.line;
    Meny::ShowStatus(QStringLiteral("Kunde ej hoppa till linjen."));
    return {};
}

} // namespace

Followed FollowLine(ToolIo& io, const LineRef& start, Node at, ObjectType drawn, FollowFor purpose,
                    std::optional<Node> from) {
    LineRef line = start;
    LineFollower follower(mapStore().find(line)->nodes, at,
                          {MapSearch::snapDistance(), RivData::DrawOptions().snapDistance});
    const auto show = [&] {
        Nodes shown = follower.path();
        if (from)
            shown.insert(shown.begin(), *from);
        io.show(Sketch([&] { Preview::mark(Line(shown)); }));
    };
    io.labels(followLabels(drawn, purpose));
    show();
    for (;;) {
        const ToolInput to = io.next();
        if (to.is(ToolInput::Red) && !to.yellow) {
            io.show({});
            return {{}, to};
        }
        if (to.kind == ToolInput::Pulse)
            continue;
        follower.moveTo(to.at);
        show();
        if (to.kind == ToolInput::Moved)
            continue;
        if (drawn != ObjectType::Area || !to.is(ToolInput::Green)) {
            io.show({});
            return {follower.path(), to};
        }
        if (const LineRef next = hop(io, line, to.at, follower))
            line = next;
        io.labels(followLabels(drawn, purpose));
        show();
    }
}

} // namespace YtLib
