#include "plan/mapwindow/window/LineEnds.h"

#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapEdit.h"
#include "platform/base/Messages.h"

// Flags are never saved, so they are no change of the map.
static void putFlags(const std::vector<Line>& flags) {
    const int code = LagraFil::TransferCode();
    const bool changed = mapStore().changed, onlyColours = mapStore().onlyColours;
    MapEdit edit(MapStore::Map);
    for (const Ref<Line> line : edit.lines(code))
        edit.remove(line);
    for (const Line& flag : flags)
        edit.add(code, flag);
    edit.commit();
    mapStore().changed = changed;
    mapStore().onlyColours = onlyColours;
}

void LineEnds::clear() {
    putFlags({});
}

bool LineEnds::mark(const Nodes& ends) {
    if (LagraFil::TransferCode() < 0) {
        ShowError(QStringLiteral("Kartans manér har ingen kod för överföringslinjer."));
        return false;
    }
    std::vector<Line> flags;
    const Box sheet = RivData::map().currentSheet().extent();
    const auto step = std::max(10, int(std::lround(1 / RivData::UnitMm()))); // a millimetre, or a flag that is seen
    for (const Node end : ends) {                                            // towards the middle of the sheet
        const qint32 x = end.x > sheet.x0 + (sheet.x1 - sheet.x0) / 2 ? -step : step;
        const qint32 y = end.y > sheet.y0 + (sheet.y1 - sheet.y0) / 2 ? -step : step;
        flags.push_back(Line({end, {end.x + x, end.y + 3 * y}, {end.x + 2 * x, end.y + 2 * y}}));
    }
    putFlags(flags);
    return true;
}
