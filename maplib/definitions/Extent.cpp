#include "maplib/definitions/Extent.h"

#include "maplib/definitions/Extracts.h"
#include "maplib/state/RivData.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"

namespace FrmUtbre {

namespace {

TUtbredning previous; // of the last computation in this program run

MapRect rectOf(const Box& box) {
    return {double(box.x0), double(box.y0), double(box.x1), double(box.y1)};
}

// The current sheet less one unit on every side, so that its own frame stays outside.
MapRect sheetRect() {
    const Box sheet = std::as_const(RivData::map()).currentSheet().extent();
    return {sheet.x0 + 1.0, sheet.y0 + 1.0, sheet.x1 - 1.0, sheet.y1 - 1.0};
}

KapRect failed(const char16_t* error) {
    return {sheetRect(), QString::fromUtf16(error)};
}

KapRect fromWorld(PointD northWest, PointD southEast) {
    if (!(southEast.x > northWest.x && northWest.y > southEast.y))
        return failed(u"Koordinatfel1 vid kapning");
    const PointD from = RivData::ToInternal(northWest), to = RivData::ToInternal(southEast);
    return {{from.x, from.y, to.x, to.y}, {}};
}

std::optional<Segment> cornersOf(int row, int column) {
    MapState& map = RivData::map();
    const int currentRow = map.row, currentColumn = map.column;
    if (row > 0)
        map.row = row;
    if (column > 0)
        map.column = column;
    const auto corners = RivData::SheetCorners(true);
    map.row = currentRow;
    map.column = currentColumn;
    return corners;
}

bool take(const QString& value, double min, double max, double& field) {
    const auto number = UbeUtils::StrToFloatRange(value, min, max);
    if (number)
        field = *number;
    return number.has_value();
}

bool take(const QString& value, int& sheetPart) {
    double number = 0;
    if (!take(value, 0, MapState::rows, number))
        return false;
    sheetPart = int(Numbers::roundHalfEven(number));
    return true;
}

} // namespace

ValueResult ParseKapRekt(const QString& value, int number, TUtbredning& extent) {
    if (number == 1) {
        const char kind = value.isEmpty() ? '\0' : value[0].toLatin1();
        if (kind)
            extent.kind = kind;
        if (QByteArray("ABMU-").contains(kind) && kind)
            return {true, false};
        return {kind && QByteArray("EIK").contains(kind), true};
    }
    switch (extent.kind) {
    case 'E':
        if (number == 2)
            extent.extract = value;
        return {};
    case 'I':
        if (number == 2)
            return {take(value, extent.row), true};
        if (number == 3)
            return {take(value, extent.column), false};
        return {};
    case 'K': {
        if (number > 5)
            return {};
        double* const sides[] = {&extent.west, &extent.east, &extent.south, &extent.north};
        double km = 0;
        bool ok = take(value, -999999999, 999999999, km);
        if (ok)
            *sides[number - 2] = km * 1000;
        if (number == 5)
            ok = ok && extent.west < extent.east && extent.south < extent.north;
        return {ok, number < 5};
    }
    default:
        return {};
    }
}

QString KapRektText(const TUtbredning& extent) {
    QString text = QStringLiteral("KapRekt: ") + QLatin1Char(extent.kind);
    switch (extent.kind) {
    case 'I':
        return text + QStringLiteral(" %1 %2").arg(extent.row).arg(extent.column);
    case 'E':
        return text + QStringLiteral(" '") + extent.extract + u'\'';
    case 'K':
        for (const double metres : {extent.west, extent.east, extent.south, extent.north})
            text += u' ' + Numbers::formatFixed(metres / 1000, 4, 8);
        return text;
    default:
        return text;
    }
}

QString KapRektName(const TUtbredning& extent) {
    const bool plot = extent.runLetter == 'P';
    switch (extent.kind) {
    case 'E':
        return QStringLiteral("Via \"Extra utsnitt\" :   ") + extent.extract;
    case 'I':
        return QStringLiteral("Via \"Inpassningen rektangel\"   Rad:%1  Kol:%2").arg(extent.row).arg(extent.column);
    case 'K':
        return QStringLiteral("Via koordinater  ");
    case 'A':
        return QStringLiteral("Enligt angivet i Rita programmet");
    case '-':
        return QStringLiteral("Enligt föregående");
    case 'U':
        return plot ? QStringLiteral("Hela - exkl linjebredder") : QStringLiteral("Enligt föregående");
    default:
        return plot ? QStringLiteral("Hela - inkl linjebredder") : QStringLiteral("Enligt delbladet");
    }
}

KapRect ComputeKapRect(const TUtbredning& wanted) {
    const TUtbredning extent = wanted.kind == '-' ? previous : wanted;
    previous = extent;
    switch (extent.kind) {
    case 'K':
        return fromWorld({extent.west, extent.north}, {extent.east, extent.south});
    case 'I':
        if (const auto corners = cornersOf(extent.row, extent.column))
            return fromWorld(corners->a, corners->b);
        return failed(u"Kapningsrektangel är EJ definierad");
    case 'E':
        if (const auto box = FrmUtsni::FindUtsnitt(extent.extract))
            return {rectOf(*box), {}};
        return failed(u"Kunde ej hämta från extra utsnitten");
    case 'A':
        if (const auto box = RivWUtil::ClipRectangle())
            return {rectOf(*box), {}};
        return failed(u"Angivet utsnitt saknas");
    default:
        previous.kind = 'B';
        return {sheetRect(), {}};
    }
}

QString CheckKapRect(const TUtbredning& extent) {
    return ComputeKapRect(extent).error;
}

} // namespace FrmUtbre
