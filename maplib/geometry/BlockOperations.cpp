// BlockLib::ProcessBlock. Every change is worked out before the first one is made, so that a block which would leave
// the map's coordinates changes nothing.
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/geom/LinePieces.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapEdit.h"

namespace {

using BlockLib::Block;
using Exact = std::function<PointD(PointD)>;

enum class Where { Inside, Across, Outside };

// What the operation works on: a rectangle without its edges, some areas, or everything.
class Region {
public:
    explicit Region(const Block& block) : box_(block.box) {
        if (!block.areas.empty()) {
            box_.reset();
            areas_ = block.areas;
        }
    }
    const std::optional<std::vector<AreaShapes::Rings>>& areas() const { return areas_; }

    bool holds(Node n) const {
        if (areas_)
            return std::any_of(areas_->begin(), areas_->end(),
                               [&](const AreaShapes::Rings& rings) { return AreaShapes::inside(rings, n); });
        return !box_ || (n.x > box_->x0 && n.x < box_->x1 && n.y > box_->y0 && n.y < box_->y1);
    }
    Where of(const Box& b) const {
        if (areas_)
            return ofNodes({{b.x0, b.y0}, {b.x1, b.y0}, {b.x1, b.y1}, {b.x0, b.y1}});
        if (!box_ || (b.x0 > box_->x0 && b.y0 > box_->y0 && b.x1 < box_->x1 && b.y1 < box_->y1))
            return Where::Inside;
        return b.meets(*box_) ? Where::Across : Where::Outside;
    }
    Where of(const Line& line) const {
        if (!areas_)
            return of(line.box());
        const Where where = ofNodes(line.nodes);
        return where == Where::Inside && runsAlongEdge(line.nodes) ? Where::Across : where;
    }

private:
    Where ofNodes(const Nodes& nodes) const {
        bool in = false, out = false;
        for (Node node : nodes)
            if (!node.isMarker())
                (holds(node) ? in : out) = true;
        return in && out ? Where::Across : in ? Where::Inside : Where::Outside;
    }
    bool runsAlongEdge(const Nodes& line) const {
        return std::all_of(areas_->begin(), areas_->end(), [&](const AreaShapes::Rings& rings) {
            return AreaShapes::clipLine(line, rings).side == AreaShapes::Side::Outside;
        });
    }
    std::optional<Box> box_;
    std::optional<std::vector<AreaShapes::Rings>> areas_;
};

// The pieces of a line that lie in the rectangle, edges included.
std::vector<Nodes> piecesInside(const Nodes& line, const Box& box) {
    NodeEdit::Pieces pieces;
    NodeEdit::eachSegment(line, [&](Node a, Node b, bool up) {
        Segment segment{a, b};
        if (!RivMath::ClipSegment(segment, {double(box.x0), double(box.y0)}, {double(box.x1), double(box.y1)}))
            return;
        const Node from = RivMath::RoundCoord(segment.a), to = RivMath::RoundCoord(segment.b);
        if (from != to)
            pieces.add(from, to, up);
    });
    return pieces.take();
}

// What becomes of an object.
template <class T> struct Edit {
    Ref<T> ref;
    int code = 0;
    bool stays = false;   // as it is
    std::optional<T> now; // else it goes
    std::vector<T> added;
    int addedCode = -1; // -1: its own
    bool fit = false;   // the patterns of changed lines must end whole
};

class BlockRun {
public:
    explicit BlockRun(const Block& block) : block_(block), region_(block) {}

    std::optional<Box> run() {
        if (!prepare())
            return std::nullopt;
        Meny::ShowStatus(QStringLiteral("Vänta.."));
        std::vector<Edit<Area>> areas;
        std::vector<Edit<Line>> lines;
        std::vector<Edit<PointObject>> points;
        std::array<std::vector<Edit<TextGroup>>, 2> groups;
        plan(ObjectType::Area, areas);
        if (!block_.areasOnly) {
            plan(ObjectType::Line, lines);
            plan(ObjectType::Point, points);
            for (const bool symbols : {false, true})
                plan(symbols ? ObjectType::Symbol : ObjectType::Text, groups[symbols]);
        }
        if (outOfRange_) {
            Meny::ShowStatus(QStringLiteral("Hamnar utanför"));
            return std::nullopt;
        }
        MapEdit map;
        carryOut(map, ObjectType::Area, areas);
        carryOut(map, ObjectType::Line, lines);
        carryOut(map, ObjectType::Point, points);
        carryOut(map, ObjectType::Text, groups[0]);
        carryOut(map, ObjectType::Symbol, groups[1]);
        map.commit();
        Meny::ShowStatus({});
        return touched_;
    }

private:
    bool refuse(const QString& why) {
        Meny::ShowStatus(why);
        return false;
    }

    // ---- what the kind makes of a place ----

    bool prepare() {
        const Node to = block_.at[0];
        const bool needsBox = block_.kind == Block::Align || block_.kind == Block::Scale ||
                              block_.kind == Block::ScaleBoth || block_.kind == Block::Rotate ||
                              block_.kind == Block::Mirror;
        box_ = block_.box ? *block_.box : needsBox ? BlockLib::MapExtent(false) : Box{};
        const Box& box = box_;
        const PointD corner(box.x0, box.y0);
        const double width = double(box.x1) - box.x0, height = double(box.y1) - box.y0;
        const auto shift = [&] { place_ = [by = PointD(to)](PointD p) { return p + by; }; };
        switch (block_.kind) {
        case Block::Move:
        case Block::Copy:
            shift();
            return true;
        case Block::Factor:
            place_ = [by = PointD(to), factor = block_.factor](PointD p) { return p * factor + by; };
            textFactor_ = block_.factor;
            return true;
        case Block::Scale:
        case Block::ScaleBoth: {
            const bool both = block_.kind == Block::ScaleBoth;
            const double newWidth = double(to.x) - box.x0, newHeight = double(to.y) - box.y0;
            if (newWidth < smallest || (both && newHeight < 0) || width <= 0 || height <= 0)
                return refuse(QStringLiteral("Rektangelen för liten"));
            if (newWidth == width)
                return refuse(QStringLiteral("Samma storlek"));
            const double x = newWidth / width, y = both && newHeight > smallest ? newHeight / height : x;
            place_ = [=](PointD p) { return PointD(corner.x + (p.x - corner.x) * x, corner.y + (p.y - corner.y) * y); };
            textFactor_ = y;
            return true;
        }
        case Block::Rotate: {
            const PointD way = PointD(to) - corner;
            const double length = RivMath::Distance({}, way);
            if (length == 0)
                return refuse(QStringLiteral("Kan ej vrida"));
            const double c = way.x / length, s = way.y / length;
            place_ = [=](PointD p) {
                const PointD d = p - corner;
                return corner + PointD(d.x * c - d.y * s, d.x * s + d.y * c);
            };
            return staysInView(box);
        }
        case Block::Mirror: {
            const RivMath::Frame frame(to, block_.at[1]);
            if (!frame)
                return refuse(QStringLiteral("Kan ej spegla"));
            place_ = [=](PointD p) {
                const PointD in = frame.WorldToFrame(p);
                return frame.FrameToWorld({in.x, -in.y});
            };
            return staysInView(box);
        }
        default:
            return true;
        }
    }

    bool staysInView(const Box& box) {
        for (const Node corner :
             {Node{box.x0, box.y1}, Node{box.x1, box.y1}, Node{box.x1, box.y0}, Node{box.x0, box.y0}})
            if (const PointD p = place_(corner);
                RivData::OutOfRange(p) || (block_.view && !block_.view->contains(RivMath::RoundCoord(p))))
                return refuse(QStringLiteral("Hamnar utanför"));
        return true;
    }

    Node placed(PointD p) {
        outOfRange_ |= RivData::OutOfRange(p);
        return RivMath::RoundCoord(p);
    }

    Node transformed(Node n) {
        const Node to = block_.place(n);
        // A place beyond the least coordinate comes back as that one.
        outOfRange_ |= RivData::OutOfRange(PointD(to)) || to.x <= leastCoordinate || to.y <= leastCoordinate;
        return to;
    }

    PointD alignmentStep(const Box& object) const {
        const Box& to = box_;
        const auto middle = [](qint32 from, qint32 end) { return from + (end - from) / 2; };
        switch (block_.alignment) {
        case 0:
            return {double(to.x0) - object.x0, 0};
        case 1:
            return {double(middle(to.x0, to.x1)) - middle(object.x0, object.x1), 0};
        case 2:
            return {double(to.x1) - object.x1, 0};
        case 3:
            return {0, double(to.y0) - object.y0};
        case 4:
            return {0, double(middle(to.y0, to.y1)) - middle(object.y0, object.y1)};
        default:
            return {0, double(to.y1) - object.y1};
        }
    }

    // `onlyInside`: nodes of an object that crosses the block's edge.
    BlockLib::Place placeOf(const Box& object, bool onlyInside) {
        if (block_.kind == Block::Transform && onlyInside)
            return [this](Node n) { return region_.holds(n) ? transformed(n) : n; };
        if (block_.kind == Block::Transform)
            return [this](Node n) { return transformed(n); };
        if (block_.kind == Block::Align)
            return [this, by = alignmentStep(object)](Node n) { return placed(PointD(n) + by); };
        return [this](Node n) { return placed(place_(n)); };
    }

    bool copies() const { return block_.kind == Block::Copy || block_.kind == Block::Mirror; }
    // Does the kind change an object that lies so?
    bool concerns(Where where) const {
        if (block_.kind == Block::CutOutside)
            return where != Where::Inside;
        if (block_.kind == Block::Transform && !block_.whole)
            return where != Where::Outside;
        return where == Where::Inside;
    }

    // ---- planning ----

    template <class T> void plan(ObjectType type, std::vector<Edit<T>>& edits) {
        const bool recode = block_.kind == Block::Recode;
        for (int code = 0; code < Codes::of(type); ++code) {
            const bool mine =
                recode ? block_.symbolNumbers ? type == ObjectType::Symbol : type == block_.type && code == block_.code
                       : true;
            if (!mine || (!block_.allCodes && !RivData::IsCodeSelected(type, code)))
                continue;
            if (recode && !block_.symbolNumbers && !Codes::valid(type, block_.target) && block_.target >= 0)
                continue;
            const auto range = mapStore().objects<T>(type, code);
            if (range.empty())
                continue;
            chooseCode(type, code);
            for (auto object = range.begin(); object != range.end(); ++object)
                if (auto edit = left(object.ref()) || (block_.plainOnly && !object->attributes.empty())
                                    ? std::nullopt
                                    : planned(code, *object)) {
                    edit->ref = object.ref();
                    edit->code = code;
                    edits.push_back(std::move(*edit));
                }
        }
    }

    bool left(Ref<Area> area) const { return area == block_.spared; }
    bool left(const auto&) const { return false; }

    // How far beyond its nodes an object of the code is drawn.
    void chooseCode(ObjectType type, int code) {
        margin_ = 0;
        type_ = type;
        if (type == ObjectType::Line) {
            const Grafikli::Scope pen;
            const StateScope<RitaLinj::state> keep;
            RitaLinj::SelectLineCode(code);
            margin_ = RivMath::RoundCoord(std::ceil(RitaLinj::state().style.reach));
        }
    }

    void touch(const Box& box) {
        if (box.empty())
            return;
        const int margin = block_.kind == Block::Extent ? 0 : margin_;
        touched_.add(RivMath::RoundCoord(PointD(box.x0, box.y0) - PointD(margin, margin)));
        touched_.add(RivMath::RoundCoord(PointD(box.x1, box.y1) + PointD(margin, margin)));
    }

    std::optional<Edit<Line>> planned(int, const Line& line) {
        const Where where = region_.of(line);
        if (!concerns(where))
            return std::nullopt;
        Edit<Line> edit;
        if (block_.kind == Block::CutOutside) {
            std::vector<Nodes> pieces = cut(line, where);
            if (pieces.size() == 1 && pieces.front() == line.nodes)
                return std::nullopt;
            edit.fit = region_.areas().has_value();
            for (Nodes& nodes : pieces)
                edit.added.emplace_back(std::move(nodes)).attributes = line.attributes;
        } else if (!replace(edit, line, where, line.box())) {
            return std::nullopt;
        }
        edit.fit |= edit.now && scales();
        if (edit.now && block_.kind == Block::Factor)
            for (Node& node : edit.now->nodes.edit())
                if (node.y == Node::dashMarker || node.y == Node::symbolMarker)
                    node.x = RivMath::RoundCoord(node.x * block_.factor);
        touchAll(edit, line);
        return edit;
    }

    std::vector<Nodes> cut(const Line& line, Where where) const {
        if (where == Where::Outside && !region_.areas())
            return {};
        if (!region_.areas())
            return piecesInside(line.nodes, *block_.box);
        std::vector<Nodes> inside, left{line.nodes};
        for (const AreaShapes::Rings& area : *region_.areas()) {
            std::vector<Nodes> beyond;
            for (const Nodes& nodes : left) {
                AreaShapes::ClippedLine clipped = AreaShapes::clipLine(nodes, area, AreaShapes::Side::Inside);
                std::move(clipped.inside.begin(), clipped.inside.end(), std::back_inserter(inside));
                std::move(clipped.outside.begin(), clipped.outside.end(), std::back_inserter(beyond));
            }
            left = std::move(beyond);
        }
        return inside;
    }

    std::optional<Edit<Area>> planned(int, const Area& area) {
        const Where where = region_.of(area.rings.front());
        if (!concerns(where))
            return std::nullopt;
        Edit<Area> edit;
        if (block_.kind == Block::CutOutside) {
            const AreaShapes::Rings rings = AreaShapes::ringsOf(area);
            const auto pieces = cut(rings, where);
            if (!pieces || (pieces->size() == 1 && pieces->front() == rings))
                return std::nullopt;
            edit.added = AreaShapes::areasOf(*pieces, area.attributes);
        } else if (!replace(edit, area, where, area.box())) {
            return std::nullopt;
        }
        touchAll(edit, area);
        return edit;
    }

    // Nothing: it cannot be cut and stays as it is.
    std::optional<std::vector<AreaShapes::Rings>> cut(const AreaShapes::Rings& area, Where where) const {
        if (!region_.areas())
            return where == Where::Outside ? std::vector<AreaShapes::Rings>() : AreaShapes::cutToBox(area, *block_.box);
        std::vector<AreaShapes::Rings> inside, left{area};
        for (const AreaShapes::Rings& tool : *region_.areas()) {
            std::vector<AreaShapes::Rings> beyond;
            for (const AreaShapes::Rings& rings : left) {
                AreaShapes::CutAreas pieces = AreaShapes::cut(rings, tool);
                if (!pieces.ok)
                    return std::nullopt;
                std::move(pieces.inside.begin(), pieces.inside.end(), std::back_inserter(inside));
                std::move(pieces.outside.begin(), pieces.outside.end(), std::back_inserter(beyond));
            }
            left = std::move(beyond);
        }
        return inside;
    }

    std::optional<Edit<PointObject>> planned(int code, const PointObject& point) {
        Box box;
        if (block_.kind == Block::CutOutside || block_.kind == Block::Transform)
            box.add(point.at);
        else
            RitaPunk::PointSymbolExtent(code, point, box);
        const Where where = region_.of(box);
        const bool cut = block_.kind == Block::CutOutside;
        if (where != (cut ? Where::Outside : Where::Inside))
            return std::nullopt;
        Edit<PointObject> edit;
        if (!cut && !replace(edit, point, where, box))
            return std::nullopt;
        touch(box);
        for (const PointObject* made : {edit.now ? &*edit.now : nullptr, edit.added.empty() ? nullptr : &edit.added[0]})
            if (Box after; made) {
                RitaPunk::PointSymbolExtent(code, *made, after);
                touch(after);
            }
        return edit;
    }

    // What all kinds but the cutting make of a line, an area or a point. False: it was only measured.
    template <class T> bool replace(Edit<T>& edit, const T& object, Where where, const Box& box) {
        if (block_.kind == Block::Extent) {
            touch(box);
            return false;
        }
        if (block_.kind == Block::Delete || (block_.kind == Block::Recode && block_.target < 0))
            return true;
        T made = object;
        if (block_.kind == Block::Recode) {
            edit.addedCode = block_.target;
            edit.added.push_back(std::move(made));
            return true;
        }
        BlockLib::move(made, placeOf(box, where == Where::Across));
        edit.stays = copies();
        if (edit.stays) {
            made.attributes.clear();
            edit.added.push_back(std::move(made));
        } else {
            edit.now = std::move(made);
        }
        return true;
    }

    template <class T> void touchAll(const Edit<T>& edit, const T& before) {
        touch(before.box());
        if (edit.now)
            touch(edit.now->box());
        for (const T& made : edit.added)
            touch(made.box());
    }

    // ---- texts and symbol strings: a group has several placements, which may lie apart ----

    std::optional<Edit<TextGroup>> planned(int code, const TextGroup& group) {
        const bool toCode = block_.kind == Block::Recode && !block_.symbolNumbers;
        const bool alone = type_ == ObjectType::Symbol || LagraTxt::Modes().attributeMode == 2;
        TextGroup now = group, other = group; // `other` goes to another code, or holds copies that cannot share a group
        now.placements.clear();
        other.placements.clear();
        bool changed = false;
        for (const TextPlacement& placement : group.placements) {
            Box box;
            RitaText::MeasureText(type_, code, placement, box);
            if (!concernsText(region_.of(box), placement)) {
                now.placements.push_back(placement);
                continue;
            }
            touch(box);
            changed |= block_.kind != Block::Extent;
            if (copies() || block_.kind == Block::Extent)
                now.placements.push_back(placement);
            if (block_.kind == Block::Extent || block_.kind == Block::Delete || block_.kind == Block::CutOutside ||
                (toCode && block_.target < 0))
                continue;
            TextPlacement made = remade(code, placement, box);
            if (copies())
                made.id = mapStore().newId();
            if (!made.empty())
                (toCode || (copies() && alone) ? other : now).placements.push_back(std::move(made));
        }
        if (!changed)
            return std::nullopt;
        Edit<TextGroup> edit;
        edit.addedCode = toCode ? block_.target : -1;
        if (copies())
            other.attributes.clear();
        if (!other.placements.empty())
            edit.added.push_back(std::move(other));
        if (!now.placements.empty())
            edit.now = std::move(now);
        return edit;
    }

    bool concernsText(Where where, const TextPlacement& placement) const {
        if (block_.kind == Block::CutOutside)
            return where == Where::Outside;
        return concerns(where) &&
               (block_.kind != Block::Transform || where == Where::Inside || region_.holds(placement.start));
    }

    TextPlacement remade(int code, const TextPlacement& placement, const Box& box) {
        MapText text{code, type_ == ObjectType::Symbol, placement};
        TextPlacement& p = text.placement;
        if (block_.kind == Block::Recode) {
            if (block_.symbolNumbers)
                RitaSymb::ReplaceSymbolNumber(code, p.text, block_.code, block_.target);
            return p;
        }
        if (scales() && p.style && !text.symbols && scaleTexts())
            p.style->height = quint8(std::clamp(int(p.style->height * textFactor_), 1, 255));
        const BlockLib::Place place = placeOf(box, false);
        for (Node& node : p.bend)
            node = place(node);
        RitaText::SetTextPlacement(text, place(p.start), place(p.end), p.rotated, p.spread, p.bent, p.alignment);
        Box after;
        RitaText::MeasureText(text, after);
        touch(after);
        return p;
    }

    bool scales() const { return block_.kind == Block::Scale || block_.kind == Block::ScaleBoth || block_.allGrows; }
    bool scaleTexts() {
        if (!scaleTexts_)
            scaleTexts_ =
                block_.scaleTexts ? *block_.scaleTexts : Meny::AskYesNo(QStringLiteral("Ska även text skalas"));
        return *scaleTexts_;
    }

    // ---- carrying it out ----

    template <class T> void carryOut(MapEdit& map, ObjectType type, std::vector<Edit<T>>& edits) {
        for (Edit<T>& edit : edits) {
            for (T& made : edit.added) {
                fit(edit, made);
                map.add(type, edit.addedCode >= 0 ? edit.addedCode : edit.code, std::move(made));
            }
            if (edit.now) {
                fit(edit, *edit.now);
                *map.change(edit.ref) = std::move(*edit.now);
            } else if (!edit.stays) {
                if (edit.added.empty())
                    deletedObjects().keep(type, *map.find(edit.ref));
                map.remove(edit.ref);
            }
        }
    }

    static void fit(const auto&, const auto&) {}
    static void fit(const Edit<Line>& edit, Line& line) {
        if (!edit.fit)
            return;
        const Grafikli::Scope pen;
        const StateScope<RitaLinj::state> keep;
        RitaLinj::SelectLineCode(edit.code);
        StreckAn::Fit(line);
    }

    const Block& block_;
    Region region_;
    ObjectType type_ = ObjectType::Area; // of what is planned
    Box box_;
    Exact place_;
    double textFactor_ = 1;
    std::optional<bool> scaleTexts_;
    bool outOfRange_ = false;
    Box touched_;
    qint32 margin_ = 0;
    static constexpr double smallest = 20; // a rectangle's width
    static constexpr qint32 leastCoordinate = -32000;
};

} // namespace

std::optional<Box> BlockLib::ProcessBlock(const Block& block) {
    return BlockRun(block).run();
}

std::optional<BlockLib::Prepared> BlockLib::PrepareTransformation(const Transformation& wanted, const MapState& map) {
    const double scale = map.para.scale > 0 ? map.para.scale : 1;
    Prepared prepared{{}, {}, {}, scale, scale, map.para.origin};
    if (wanted.type == Transformation::Projection) {
        if (RivMath::SameProjection(wanted.target, map.projection))
            return std::nullopt;
        const RivMath::ProjectionPair pair = RivMath::SetupProjectionPair(map.projection, wanted.target);
        const auto origin = RivMath::TransformBetweenSystems(pair, map.para.origin);
        if (!origin || map.unitGround <= 0)
            return std::nullopt;
        prepared.origin = *origin;
        prepared.place = [pair, from = map.para.origin, to = *origin, unit = map.unitGround](PointD p) {
            const auto world = RivMath::TransformBetweenSystems(pair, {from.x + p.x * unit, from.y - p.y * unit});
            constexpr double nowhere = -1e12;
            return world ? PointD((world->x - to.x) / unit, (to.y - world->y) / unit) : PointD(nowhere, nowhere);
        };
        return prepared;
    }
    TTransformPara fitted = wanted.affinity;
    if (wanted.type != Transformation::Affine) {
        const auto& source = wanted.points.source;
        const bool onlyMoved = wanted.type == Transformation::MovedByPoints && wanted.mode == 1;
        if (onlyMoved ? source[0] == wanted.points.target[0]
                      : source[0].x == 0 || (wanted.type == Transformation::FittedToPoints && source[1].x == 0))
            return std::nullopt;
        TPassPunkter points = wanted.points;
        for (auto* places : {&points.source, &points.target})
            for (PointD& place : *places)
                place = map.toInternal(place);
        points.kind = wanted.type == Transformation::MovedByPoints ? (onlyMoved ? 0 : 1) : 2 + wanted.mode;
        const auto found = RivMath::FitTransformation(points);
        if (!found)
            return std::nullopt;
        fitted = *found;
        prepared.residuals = RivMath::TransformResiduals(points, fitted, map.unitMm);
    }
    const auto& p = fitted.p;
    prepared.scaleX = std::hypot(p[1], p[4]) * scale;
    prepared.scaleY = std::hypot(p[2], p[5]) * scale;
    // What makes a stand smaller than a place, a sheet flat, or lies beyond the earth.
    constexpr double least = 1e-3, farthest = 1e8;
    const double size = std::abs(p[1] * p[5] - p[2] * p[4]);
    const PointD origin = map.toWorld({p[0], p[3]});
    if (!(size >= least * least && size * scale * scale >= least * prepared.scaleX * prepared.scaleY &&
          std::abs(origin.x) <= farthest && std::abs(origin.y) <= farthest))
        return std::nullopt;
    prepared.affinity = fitted;
    prepared.place = fitted;
    return prepared;
}
