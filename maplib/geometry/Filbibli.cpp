#include "maplib/geometry/Filbibli.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"

namespace Filbibli {

void FitSheetSize(TDelbladRec& sheet, double width, double height, double unitMm, int memory) {
    constexpr int step = 16, most = 32000;
    const auto fit = [&] {
        sheet.w = Numbers::toInt32(width / sheet.m / unitMm);
        sheet.h = Numbers::toInt32(height / sheet.m / unitMm);
        sheet.w = (sheet.w / step + 1) * step - 1;
        const qint64 cells = 1'000'000LL * memory * (sheet.count > 0 ? 8 / sheet.count : 0) / (sheet.w + 1);
        return cells == 0 ? 0 : cells >= most ? most : cells - 1;
    };
    for (qint64 limit = fit(); sheet.h >= limit && sheet.m < most; limit = fit())
        ++sheet.m;
    if (width > sheet.w * unitMm * sheet.m)
        ++sheet.m;
    if (height > sheet.h * unitMm * sheet.m)
        ++sheet.m;
}

bool DefineSheet(int row, int column, int step, const RivData::WorldRect& rect) {
    MapState& map = RivData::map();
    const PointD first = map.toInternal({rect.west, rect.north}), last = map.toInternal({rect.east, rect.south});
    if (!(rect.west < rect.east && rect.south < rect.north) || RivData::OutOfRange(first) ||
        RivData::OutOfRange(last) || map.unitMm <= 0)
        return false;
    TDelbladRec& sheet = map.sheet(row, column);
    const Node corner = RivMath::RoundCoord(first);
    sheet.exists = true;
    sheet.x0 = corner.x;
    sheet.y0 = corner.y;
    sheet.m = step;
    FitSheetSize(sheet, (last.x - first.x) * map.unitMm, (last.y - first.y) * map.unitMm, map.unitMm,
                 map.display.sheetMemory);
    return true;
}

std::optional<OtherMap> MatchOtherMap(const QString& project, const QString& map, const RivData::WorldRect& rect,
                                      QString& why) {
    OtherMap other;
    other.project = project;
    other.name = map;
    const auto bytes = map.isEmpty() ? std::nullopt : Files::readAll(DefFiler::SheetIndexPath(project, map));
    if (!bytes || !SheetIndex::read(*bytes, other.map) || other.map.oldIndex || other.map.unitGround <= 0) {
        why = map + QStringLiteral(" finns ej");
        return std::nullopt;
    }
    bool any = false, near = false;
    for (size_t i = 0; i < other.near.size(); ++i) {
        const TDelbladRec& sheet = other.map.sheets[i];
        const Box box = sheet.extent();
        const PointD northWest = other.map.toWorld(Node{box.x0, box.y0}),
                     southEast = other.map.toWorld(Node{box.x1, box.y1});
        any |= sheet.exists;
        other.near[i] = sheet.exists && southEast.x >= rect.west && northWest.x <= rect.east &&
                        northWest.y >= rect.south && southEast.y <= rect.north;
        near |= other.near[i];
    }
    if (!near) {
        why = any ? QStringLiteral("Inga blad finns innanför.") : QStringLiteral("Kartan utanför.");
        return std::nullopt;
    }
    const MapState& own = RivData::map();
    constexpr double same = 1e-8;
    if (std::abs(other.map.unitGround - own.unitGround) > same) {
        other.scale = other.map.unitGround / own.unitGround;
        Meny::ShowStatus(QStringLiteral("Kartorna har ej samma upplösning."));
    }
    const PointD apart = other.map.para.origin - own.para.origin;
    other.shift = {Numbers::toInt32(apart.x / own.unitGround), Numbers::toInt32(-apart.y / own.unitGround)};
    return other;
}

std::optional<MapContents> ReadFromOtherMap(const OtherMap& other, int row, int column, QString& why) {
    const QString file = Paths::resolve(
        Paths::join(other.project, other.name,
                    other.name.left(4) + ProjUtil::SheetNumberText(row, column) + QStringLiteral(".KAR")));
    MapContents sheet;
    if (!Paths::fileExists(file))
        return sheet;
    const auto bytes = Files::readAll(file, &why);
    ByteReader reader(bytes.value_or(QByteArray()));
    return bytes && KarFile::read(reader, sheet, why) ? std::optional(std::move(sheet)) : std::nullopt;
}

} // namespace Filbibli
