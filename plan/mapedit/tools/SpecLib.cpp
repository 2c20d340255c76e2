#include "plan/mapedit/tools/SpecLib.h"

#include "maplib/draw/Sketch.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapHistory.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/tools/LineWork.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/TypedTransform.h"
#include "plan/mapedit/tools/YtLib.h"

namespace SpecLib {

using BlockLib::Block;
using YtLib::waitForButton;

namespace {

const QString reset = QStringLiteral("Återställ");

using Corners = std::array<PointD, 4>;

Corners cornersOf(const Box& box) {
    return {PointD(box.x0, box.y0), PointD(box.x1, box.y0), PointD(box.x1, box.y1), PointD(box.x0, box.y1)};
}

Nodes outline(const Corners& corners) {
    Nodes nodes;
    for (const PointD corner : corners)
        nodes.push_back(RivMath::RoundCoord(corner));
    nodes.push_back(nodes.front());
    return nodes;
}

bool hasRoom(const Corners& corners) {
    const Box room = mapView() ? mapView()->drawingArea() : Box{-32000, -32000, 1'000'000'000, 1'000'000'000};
    return std::all_of(corners.begin(), corners.end(),
                       [&](PointD corner) { return room.contains(RivMath::RoundCoord(corner)); });
}

class Blocking {
public:
    Blocking(ToolIo& io, const BlockWork& work) : io_(io), work_(work), block_(work.block) {}
    bool pass();

private:
    void begin(const ToolInput& first);
    std::optional<Box> pull(Node from);
    Nodes drawRing(Node from);
    void operate(const Box& box);

    ToolInput follow(const ButtonLabels& labels, const std::function<Corners(Node)>& placed);
    bool fits(const Corners& corners);
    bool move();
    bool moveFrom(Node from);
    bool scale();
    bool rotate();
    bool mirror();
    bool agree(const QString& label);
    bool type(int parts);
    void execute();

    ToolIo& io_;
    const BlockWork& work_;
    Block block_;
    Box box_;
};

std::optional<Box> Blocking::pull(Node from) {
    const QString corner = QStringLiteral("Bestäm rektangel");
    io_.labels({corner, reset, corner, reset});
    const auto placed = [&](Node to) { return cornersOf(Box::of(from, to)); };
    const ToolInput to =
        waitForButton(io_, [&](Node at) { io_.show(Sketch([&] { Preview::mark(Line(outline(placed(at)))); })); });
    io_.show({});
    if ((!to.is(ToolInput::White) && !to.is(ToolInput::Green)) || to.at.x == from.x || to.at.y == from.y)
        return {};
    return Box::of(from, to.at);
}

Nodes Blocking::drawRing(Node from) {
    Nodes ring{from};
    const auto show = [&](const Nodes& nodes) { io_.show(Sketch([&] { Preview::mark(Line(nodes)); })); };
    for (;;) {
        io_.labels({QStringLiteral("Rit linje"), {}, reset, QStringLiteral("Avsluta")});
        const ToolInput to = YtLib::pointOn(io_, ring, show);
        io_.show({});
        if (to.kind == ToolInput::Ended || to.is(ToolInput::Green) || (to.is(ToolInput::Blue) && ring.size() < 3))
            return {};
        if (to.is(ToolInput::Blue)) {
            ring.push_back(from);
            return ring;
        }
        if (ring.back() != to.at)
            ring.push_back(to.at);
    }
}

// The rectangle as it would be, until a button.
ToolInput Blocking::follow(const ButtonLabels& labels, const std::function<Corners(Node)>& placed) {
    io_.labels(labels);
    const auto show = [&](const Corners& corners) { io_.show(Sketch([&] { Preview::mark(Line(outline(corners))); })); };
    show(cornersOf(box_));
    const ToolInput to = waitForButton(io_, [&](Node at) { show(placed(at)); });
    io_.show({});
    return to;
}

bool Blocking::fits(const Corners& corners) {
    if (hasRoom(corners))
        return true;
    Meny::ShowStatus(QStringLiteral("Hamnar utanför"));
    return false;
}

Corners shifted(const Box& box, PointD by) {
    Corners corners = cornersOf(box);
    for (PointD& corner : corners)
        corner = corner + by;
    return corners;
}

// "Skriv": about the rectangle's upper left corner.
bool Blocking::type(int parts) {
    TypedTransform typed{.centre = PointD(box_.x0, box_.y0)};
    const auto placed = [&](const TypedTransform& by) {
        Corners corners = cornersOf(box_);
        for (PointD& corner : corners)
            corner = by(corner);
        return corners;
    };
    const bool ok = askTransform()(typed, parts, [&](const TypedTransform& by) {
        io_.show(Sketch([&] { Preview::mark(Line(outline(placed(by)))); }));
        return hasRoom(placed(by));
    });
    io_.show({});
    if (!ok)
        return false;
    const Corners corners = placed(typed);
    if (parts & TypedTransform::Move) {
        block_.at[0] = typed.move;
    } else if (parts & TypedTransform::Rotate) {
        constexpr double far = 1e6; // the angle holds for narrow blocks, too
        block_.at[0] = RivMath::RoundCoord(typed(PointD(box_.x0 + far, box_.y0)));
    } else {
        block_.kind = Block::ScaleBoth;
        block_.at[0] = RivMath::RoundCoord(corners[2]);
    }
    return true;
}

bool Blocking::move() {
    const PointD corner(box_.x0, box_.y0);
    const QString typed = askTransform() ? QStringLiteral("Skriv") : ButtonLabels::none;
    for (;;) {
        const ToolInput to =
            follow({QStringLiteral("Flytta rektangel"), reset, QStringLiteral("Flytta från punkt"), typed},
                   [&](Node at) { return shifted(box_, PointD(at) - corner); });
        if (to.is(ToolInput::Red))
            return false;
        if (to.is(ToolInput::Green))
            return moveFrom(to.at);
        if (to.is(ToolInput::Blue))
            return askTransform() && type(TypedTransform::Move);
        if (!fits(shifted(box_, PointD(to.at) - corner)))
            continue;
        block_.at[0] = {to.at.x - box_.x0, to.at.y - box_.y0};
        return true;
    }
}

bool Blocking::moveFrom(Node from) {
    const QString there = QStringLiteral("Flytta till punkt");
    for (;;) {
        io_.rubberBand({RubberBand::Line, from});
        const ToolInput to =
            follow({there, reset, there}, [&](Node at) { return shifted(box_, PointD(at) - PointD(from)); });
        io_.rubberBand({});
        if (to.is(ToolInput::Red))
            return false;
        if (!fits(shifted(box_, PointD(to.at) - PointD(from))))
            continue;
        block_.at[0] = {to.at.x - from.x, to.at.y - from.y};
        return true;
    }
}

bool Blocking::scale() {
    const auto scaled = [&](Node at) { // as much both ways
        const double by = (double(at.x) - box_.x0) / std::max(1.0, double(box_.x1) - box_.x0);
        return cornersOf({box_.x0, box_.y0, at.x, RivMath::RoundCoord(box_.y0 + by * (double(box_.y1) - box_.y0))});
    };
    const QString typed = askTransform() ? QStringLiteral("Skriv") : ButtonLabels::none;
    for (;;) {
        const ToolInput to = follow({QStringLiteral("Skala rektangel"), reset, {}, typed}, scaled);
        if (to.is(ToolInput::Blue) && askTransform())
            return type(TypedTransform::ScaleBoth);
        if (!to.is(ToolInput::White))
            return false;
        if (to.at.x <= box_.x0 || !fits(scaled(to.at)))
            continue;
        block_.at[0] = RivMath::RoundCoord(scaled(to.at)[2]);
        return true;
    }
}

bool Blocking::rotate() {
    PointD centre(box_.x0, box_.y0);
    const auto turn = [&](Node towards) { // east turns toward there
        const double way = std::max(1.0, RivMath::Distance(centre, towards));
        const double c = (towards.x - centre.x) / way, s = (towards.y - centre.y) / way;
        return [=](PointD p) {
            const PointD q = p - centre;
            return PointD(centre.x + c * q.x - s * q.y, centre.y + s * q.x + c * q.y);
        };
    };
    const auto turned = [&](Node towards) {
        Corners corners = cornersOf(box_);
        std::transform(corners.begin(), corners.end(), corners.begin(), turn(towards));
        return corners;
    };
    const QString typed = askTransform() ? QStringLiteral("Skriv") : ButtonLabels::none;
    for (bool own = false;;) { // a centre of its own
        io_.rubberBand({RubberBand::Line, RivMath::RoundCoord(centre)});
        const ToolInput to = follow(
            {QStringLiteral("Bestäm vridningen"), reset, QStringLiteral("Ny vridningspunkt"), own ? reset : typed},
            turned);
        io_.rubberBand({});
        if (to.is(ToolInput::Blue) && !own && askTransform())
            return type(TypedTransform::Rotate);
        if (to.is(ToolInput::Red) || to.is(ToolInput::Blue))
            return false;
        if (to.is(ToolInput::Green)) {
            centre = PointD(to.at);
            own = true;
            continue;
        }
        if (PointD(to.at) == centre || !fits(turned(to.at)))
            continue;
        block_.at[0] = to.at;
        if (own) {
            block_.kind = Block::Transform;
            block_.place = [by = turn(to.at)](Node node) { return RivMath::RoundCoord(by(PointD(node))); };
        }
        return true;
    }
}

bool Blocking::mirror() {
    const auto still = [&](Node) { return cornersOf(box_); };
    const ToolInput first = follow({QStringLiteral("1:a pkt på speglingslinje"), reset}, still);
    if (!first.is(ToolInput::White))
        return false;
    io_.rubberBand({RubberBand::Line, first.at});
    const ToolInput second = follow({QStringLiteral("2:a pkt på speglingslinje"), reset}, still);
    io_.rubberBand({});
    block_.at = {first.at, second.at};
    return second.is(ToolInput::White) && first.at != second.at;
}

bool Blocking::agree(const QString& label) {
    return follow({label, reset}, [&](Node) { return cornersOf(box_); }).is(ToolInput::White);
}

void Blocking::execute() {
    if (!work_.ask) {
        run(block_);
        return;
    }
    while (work_.ask(block_) && run(block_))
        if (!Meny::AskYesNo(QStringLiteral("Vil Du byta ut fler inom samma område")))
            return;
}

void Blocking::operate(const Box& box) {
    block_.box = box_ = box; // of an area, too: what is scaled or turned is so about its corner
    const auto removes = [&](const QString& side) {
        return agree(QStringLiteral("Ta bort")) &&
               Meny::AskYesNo(QStringLiteral("Vill Du verkligen radera %1 området").arg(side));
    };
    bool ready = false;
    switch (block_.kind) {
    case Block::Move:
    case Block::Copy:
        ready = move();
        break;
    case Block::Delete:
        ready = removes(QStringLiteral("INNANFÖR"));
        break;
    case Block::CutOutside:
        ready = removes(QStringLiteral("UTANFÖR"));
        break;
    case Block::Scale:
        block_.scaleTexts.reset();
        ready = scale();
        break;
    case Block::Rotate:
        ready = rotate();
        break;
    case Block::Mirror:
        ready = mirror();
        break;
    case Block::Align:
        ready = agree(QStringLiteral("Justera"));
        break;
    case Block::Recode:
        ready = agree(QStringLiteral("Byt ut"));
        break;
    case Block::Transform: {
        Corners corners = cornersOf(box_);
        for (PointD& corner : corners)
            corner = PointD(block_.place(RivMath::RoundCoord(corner)));
        ready = agree(QStringLiteral("Transformera"));
        if (ready && !hasRoom(corners))
            return Meny::ShowError(QStringLiteral("Kartan hamnar utanför ritarean."));
        break;
    }
    default:
        break;
    }
    if (ready)
        execute();
}

bool Blocking::pass() {
    io_.labels({QStringLiteral("Bestäm rektangel"), QStringLiteral("Rita yta"), QStringLiteral("Hämta yta"),
                QStringLiteral("Hämta definierad rektangel")});
    const ToolInput first = waitForButton(io_);
    if (first.kind != ToolInput::Pressed || first.yellow)
        return false;
    begin(first);
    return true;
}

void Blocking::begin(const ToolInput& first) {
    if (first.is(ToolInput::Red)) {
        const Nodes drawn = drawRing(first.at);
        if (drawn.empty())
            return;
        block_.areas = {{drawn}};
        return operate(Line(drawn).box());
    }
    if (first.is(ToolInput::Green)) { // it stands for the block, and is not worked on itself
        const YtLib::Picked picked =
            YtLib::Pick(io_, first.at, {.among = YtLib::Search::Areas, .aside = true},
                        {QStringLiteral("Sök efter en annan yta"), reset, QStringLiteral("Behandla")});
        if (!picked || picked.input.is(ToolInput::Red))
            return;
        const Area& area = *mapStore().find(picked.area);
        block_.areas = {AreaShapes::ringsOf(area)};
        block_.spared = picked.area;
        return operate(area.box());
    }
    std::optional<Box> box;
    if (first.is(ToolInput::White)) {
        box = pull(first.at);
    } else if (const auto corners = RivData::SheetCorners(false)) {
        box = Box::of(RivMath::RoundCoord(corners->a), RivMath::RoundCoord(corners->b));
    } else {
        Meny::ShowError(QStringLiteral("Ingen rektangel är definierad."));
    }
    if (!box)
        return;
    Block within = block_;
    within.box = box;
    within.kind = Block::Extent;
    const auto extent = BlockLib::ProcessBlock(within);
    if (block_.kind != Block::CutOutside && block_.kind != Block::Align && (!extent || extent->empty()))
        return Meny::ShowStatus(QStringLiteral("Inget i rektangeln"));
    operate(*box);
}

} // namespace

bool run(Block block) {
    if (!mapMayChange())
        return false;
    if (MapView* view = mapView())
        block.view = view->drawingArea();
    const MapStep step;
    const auto changed = BlockLib::ProcessBlock(block);
    if (changed && mapView())
        mapView()->refresh(*changed);
    return changed.has_value();
}

bool Blocks(ToolIo& io, const BlockWork& work) {
    return Blocking(io, work).pass();
}

Pointed controlPoints(ToolIo& io, TPassPunkter& pairs, int first, int count) {
    for (int i = std::max(first, 1); i <= count; ++i)
        for (const bool from : {true, false}) {
            io.labels({QStringLiteral("Sätt en %1 punkt %2")
                           .arg(from ? QStringLiteral("FRÅN") : QStringLiteral("TILL"))
                           .arg(i),
                       reset, QStringLiteral("Meny")});
            const ToolInput to = waitForButton(io);
            if (to.is(ToolInput::Red))
                return Pointed::GivenUp;
            if (!to.is(ToolInput::White))
                return Pointed::Menu;
            (from ? pairs.source : pairs.target)[size_t(i) - 1] = RivData::ToWorld(PointD(to.at));
        }
    return Pointed::All;
}

} // namespace SpecLib
