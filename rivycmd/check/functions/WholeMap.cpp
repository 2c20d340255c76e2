// The check functions that move a whole map, and the one that reads another map into a sheet.
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/geometry/Filbibli.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapStore.h"
#include "platform/base/FileError.h"
#include "platform/base/Paths.h"
#include "rivycmd/check/CheckMap.h"
#include "rivycmd/check/functions/Walks.h"

namespace {

struct OutsideMap {}; // thrown where a place cannot be kept

PointD within(const MapState& map, PointD p) {
    const double least = -32000.001, most = map.wide ? 1e9 : 32000.001;
    if (!(p.x >= least && p.y >= least && p.x <= most && p.y <= most))
        throw OutsideMap();
    return p;
}

using Exact = std::function<PointD(PointD)>;

struct Bounds {
    PointD least, greatest;
};
Bounds boundsOf(const Exact& place, PointD a, PointD b) {
    Bounds bounds{place(a), place(a)};
    for (const PointD corner : {PointD(b.x, a.y), b, PointD(a.x, b.y)}) {
        const PointD p = place(corner);
        bounds.least = {std::min(bounds.least.x, p.x), std::min(bounds.least.y, p.y)};
        bounds.greatest = {std::max(bounds.greatest.x, p.x), std::max(bounds.greatest.y, p.y)};
    }
    return bounds;
}
Bounds boundsOf(const Exact& place, const Box& box) {
    return boundsOf(place, {double(box.x0), double(box.y0)}, {double(box.x1), double(box.y1)});
}

// Brings the map's extent back into the range of its coordinates, its origin moving the other way.
Exact shiftedIntoRange(const Exact& place, const Box& extent, MapState& map) {
    const Bounds bounds = boundsOf(place, extent);
    const double least = -32000, most = map.wide ? 1e9 : 32000;
    const auto shift = [&](double from, double to) { return from < least ? least - from : to > most ? most - to : 0; };
    const PointD by(shift(bounds.least.x, bounds.greatest.x), shift(bounds.least.y, bounds.greatest.y));
    map.para.origin = map.para.origin + PointD(-by.x * map.unitGround, by.y * map.unitGround);
    return [place, by](PointD p) { return place(p) + by; };
}

void moveSheet(TDelbladRec& sheet, const Exact& place, const MapState& map) {
    const Bounds bounds = boundsOf(place, sheet.extent());
    const Node corner = RivMath::RoundCoord(bounds.least);
    sheet.x0 = corner.x;
    sheet.y0 = corner.y;
    const double most = map.wide ? 1e9 : 32000;
    double width = std::min(bounds.greatest.x - bounds.least.x, most - corner.x);
    const double height = std::min(bounds.greatest.y - bounds.least.y, most - corner.y);
    constexpr double step = 16;
    do {
        Filbibli::FitSheetSize(sheet, width * map.unitMm, height * map.unitMm, map.unitMm, map.display.sheetMemory);
        width -= step;
    } while (sheet.x0 + double(sheet.w) * sheet.m > most && width > step);
}

// Texts that lie level go on doing so: their other places follow from the first.
void settleTexts(MapContents& sheet) {
    for (const bool symbols : {false, true})
        for (size_t code = 0; code < sheet.groups[symbols].size(); ++code)
            for (TextGroup& group : sheet.groups[symbols][code])
                for (TextPlacement& placement : group.placements) {
                    MapText text{int(code), symbols, placement};
                    RitaText::SetTextPlacement(text, placement.start, placement.end, placement.rotated,
                                               placement.spread, placement.bent, placement.alignment);
                    placement = text.placement;
                }
}

} // namespace

void CheckFunctions::transformMap(CheckMap& map) {
    const MapState before = map.index();
    MapState& after = map.index();
    const auto& para = map.para.transformation;
    if (!para.affine && RivMath::SameProjection(para.target, before.projection)) {
        map.remark = QStringLiteral("Kartan har redan den projektionen.");
        return;
    }
    BlockLib::Transformation wanted;
    wanted.type = para.affine ? BlockLib::Transformation::Affine : BlockLib::Transformation::Projection;
    wanted.affinity = para.affinity;
    wanted.target = para.target;
    const auto prepared = BlockLib::PrepareTransformation(wanted, before);
    if (!prepared) {
        map.error = QStringLiteral("Parametrarna är fel");
        return;
    }
    Exact place = prepared->place;
    const auto& p = para.affinity.p;
    const bool onlyOrigin = para.affine && p[1] == 1 && p[2] == 0 && p[4] == 0 && p[5] == 1;
    if (onlyOrigin) {
        after.para.origin = before.toWorld({p[0], p[3]});
        place = [](PointD q) { return q; };
    } else if (para.affine) {
        place = shiftedIntoRange(place, RivData::SheetsExtent(), after);
    } else {
        after.para.origin = prepared->origin;
        after.projection = para.target;
    }
    // Rectangles that are kept in the grid's metres.
    const Exact world = [&](PointD q) { return after.toWorld(place(before.toInternal(q))); };
    try {
        const Bounds extent = boundsOf(place, RivData::SheetsExtent());
        within(after, extent.least);
        within(after, extent.greatest);
        for (TDelbladRec& sheet : after.sheets) {
            if (!sheet.exists)
                continue;
            if (!onlyOrigin)
                moveSheet(sheet, place, after);
            if (sheet.corner1.x != 0) {
                const Bounds corners = boundsOf(world, sheet.corner1, sheet.corner2);
                sheet.corner1 = {corners.least.x, corners.greatest.y};
                sheet.corner2 = {corners.greatest.x, corners.least.y};
            }
        }
        for (TUtsnitt& extract : map.extracts())
            if (extract.unread.isEmpty()) {
                const Bounds sides = boundsOf(world, {extract.west, extract.south}, {extract.east, extract.north});
                extract.west = sides.least.x;
                extract.south = sides.least.y;
                extract.east = sides.greatest.x;
                extract.north = sides.greatest.y;
            }
        if (!onlyOrigin)
            map.eachSheet([&](MapContents& sheet) {
                BlockLib::move(sheet, [&](Node n) { return RivMath::RoundCoord(within(after, place(n))); });
                settleTexts(sheet);
            });
        map.commit();
    } catch (const OutsideMap&) {
        map.error = QStringLiteral("Kartan hamnar utanför tillåtna gränser");
    }
}

// ---- reading another map ----

namespace {

// As settings files name a map: a folder that begins with ".." lies beside the current project.
struct Source {
    QString project, map;
};
Source sourceOf(const CheckParameters& para) {
    const auto& active = ProjUtil::ActiveProject();
    QString project = para.other.folder.isEmpty() ? active.projectFolder : para.other.folder;
    if (project.startsWith(QStringLiteral("..")))
        project = Paths::join(Paths::folderOf(Paths::resolve(active.projectFolder)), project.sliced(2));
    return {project, para.other.map.isEmpty() ? active.mapName : para.other.map};
}

// Of any size, and without a count.
void removeUnselected(const CheckSheet& sheet) {
    CheckParameters para = sheet.para;
    para.limits = {};
    CheckCounters counters{};
    CheckSheet same(para, counters, sheet.orders, sheet.actions);
    CheckFunctions::removeUnselected(same);
}

void removeSelected(const CheckSheet& sheet) {
    const CodeSelectionScope scope;
    RivData::InvertSelection();
    removeUnselected(sheet);
}

bool isEmpty() { // the active set
    for (int type = 0; type < Codes::types; ++type)
        for (int code = 0; code < Codes::of(ObjectType(type)); ++code)
            if (mapStore().hasObjects(ObjectType(type), code))
                return false;
    return true;
}

void removeAll(const CheckSheet& sheet) {
    const CodeSelectionScope scope;
    RivData::map().selection.setAll(false);
    removeUnselected(sheet);
}

} // namespace

void CheckFunctions::readOtherMap(CheckSheet& sheet) {
    const auto number = ProjUtil::ParseSheetNumber(sheet.para.other.sheet);
    if (!number) {
        if (!sheet.para.other.sheet.startsWith(QStringLiteral("00")))
            sheet.error = QStringLiteral("Fel delblad");
        return;
    }
    const FrmUtbre::KapRect clip = FrmUtbre::ComputeKapRect(sheet.para.other.clip);
    if (!clip.error.isEmpty()) { // the sheet's own rectangle, in its place, would bring and clear everything
        sheet.error = clip.error;
        return;
    }
    const PointD northWest = RivData::ToWorld({clip.rect.x0, clip.rect.y0}),
                 southEast = RivData::ToWorld({clip.rect.x1, clip.rect.y1});
    const Source source = sourceOf(sheet.para);
    QString why;
    const auto other =
        Filbibli::MatchOtherMap(source.project, source.map, {northWest.x, southEast.y, southEast.x, northWest.y}, why);
    if (!other) {
        sheet.error = QStringLiteral("Kunde ej läsas in kartan: ") + why;
        return;
    }
    if (!other->map.sheet(number->row, number->column).exists) {
        sheet.error = QStringLiteral("Kunde ej läsa in bladet (ej def.)");
        return;
    }
    if (!other->near[size_t((number->row - 1) * MapState::columns + number->column - 1)]) {
        sheet.error = QStringLiteral("kunde ej läsa in bladet. (utanför)");
        return;
    }
    auto contents = Filbibli::ReadFromOtherMap(*other, number->row, number->column, why);
    if (!contents) {
        sheet.error = QStringLiteral("Kunde ej läsas in kartan: ") + why;
        return;
    }
    const ObjectSetScope second;
    const auto fail = [&sheet](const QString& error) {
        removeAll(sheet); // that was read
        sheet.error = error;
    };
    LagraFil::Store(std::move(*contents));
    BlockLib::Block cut;
    cut.kind = BlockLib::Block::CutOutside;
    const auto there = [&](double x, double y) {
        return RivMath::RoundCoord((1 / other->scale) * (PointD(x, y) - PointD(other->shift)));
    };
    cut.box = Box::of(there(clip.rect.x0, clip.rect.y0), there(clip.rect.x1, clip.rect.y1));
    BlockLib::ProcessBlock(cut);
    BlockLib::Block place;
    place.kind = BlockLib::Block::Factor;
    place.factor = other->scale;
    place.at[0] = other->shift;
    if (!BlockLib::ProcessBlock(place))
        return fail(QStringLiteral("kunde ej läsa in bladet. (utanför)"));
    ::removeUnselected(sheet);
    enum { Everything, Selected, Nothing };
    const int clear = sheet.para.other.clear;
    if (clear != Nothing && isEmpty()) // it would only take away
        return fail(QStringLiteral("Det finns inget att läsa in där"));
    mapStore().activate(MapStore::Map);
    if (clear == Everything)
        removeAll(sheet);
    else if (clear == Selected)
        removeSelected(sheet);
    mapStore().changed = true;
    sheet.done = true;
}
