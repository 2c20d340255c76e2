#include "maplib/geometry/Filbibli.h"

#include "platform/base/Numbers.h"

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

} // namespace Filbibli
