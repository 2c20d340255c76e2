#include "plan/mapwindow/window/LineEnds.h"

#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraFil.h"
#include "platform/base/Messages.h"

void LineEnds::clear() {
    SlotLists<Line>& lines = mapStore().lineSlots();
    const quint32 list = mapStore().lineList(LagraFil::TransferCode(), MapStore::Map);
    while (const Ref<Line> line = lines.first(list))
        lines.take(line);
    mapStore().touch();
}

bool LineEnds::mark(const Nodes& ends) {
    const int code = LagraFil::TransferCode();
    if (code < 0) {
        ShowError(QStringLiteral("Kartans manér har ingen kod för överföringslinjer."));
        return false;
    }
    clear();
    const CursorScope cursors;
    const bool changed = Lagra::IsChanged(); // flags are never saved
    const Box sheet = RivData::map().currentSheet().extent();
    const auto step = std::max(10, int(std::lround(1 / RivData::UnitMm()))); // a millimetre, or a flag that is seen
    for (const Node end : ends) {                                            // towards the middle of the sheet
        const qint32 x = end.x > sheet.x0 + (sheet.x1 - sheet.x0) / 2 ? -step : step;
        const qint32 y = end.y > sheet.y0 + (sheet.y1 - sheet.y0) / 2 ? -step : step;
        Lagra::PutLine(code, Line({end, {end.x + x, end.y + 3 * y}, {end.x + 2 * x, end.y + 2 * y}}));
    }
    Lagra::SetChanged(changed);
    return true;
}
