#include "rivycmd/exchange/import/ImportJob.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"

#include <numbers>

namespace {

constexpr QStringView letters = u"PLYTS"; // by ObjectType

} // namespace

ImportJob::ImportJob() : format(&mapFormats().front()) {
    clip.runLetter = 'O';
}

std::optional<TInkorPara> TInkorPara::parse(const QString& text) {
    TInkorPara result;
    const auto [sheet, rest] = UbeUtils::SplitValueComment(text);
    const auto [types, file] = UbeUtils::SplitValueComment(rest);
    if (ProjUtil::ParseSheetNumber(sheet))
        result.sheet = sheet;
    result.file = file.trimmed();
    for (std::size_t type = 0; type < letters.size(); ++type)
        result.types[type] = types.contains(letters[qsizetype(type)]);
    if (const qsizetype at = types.indexOf(u'A'); at >= 0) {
        result.attributes = true;
        const auto digit = [&](qsizetype place) {
            return place < types.size() && types[place].isDigit() ? types[place].digitValue() : 0;
        };
        result.table = digit(at + 1);
        result.conversion = digit(at + 3);
    }
    return result.types == std::array<bool, Codes::types>{} ? std::nullopt : std::optional(result);
}

QString TInkorPara::toText() const {
    QString text = sheet + u';';
    for (std::size_t type = 0; type < letters.size(); ++type)
        if (types[type])
            text += QString(letters[qsizetype(type)]) + u' ';
    if (attributes)
        text += QStringLiteral("A%1,%2").arg(table).arg(conversion);
    return (text + u';' + file).trimmed();
}

std::optional<ObjectType> TInkorPara::oneKind() const {
    if (std::count(types.begin(), types.end(), true) != 1)
        return {};
    return ObjectType(std::find(types.begin(), types.end(), true) - types.begin());
}

double ImportJob::tolerance() const {
    const double scale = convert ? std::abs(factor) : 1;
    return unitGround / 2 / (scale > 0 ? scale : 1);
}

int chords(double radius, double sweep, double tolerance) {
    constexpr double least = 3, most = 10000; // of a whole turn
    const double turns = sweep / (2 * std::numbers::pi);
    if (!(radius > 0) || !(tolerance > 0) || tolerance >= radius)
        return int(std::ceil(std::max(least * turns, 1.0)));
    const double angle = 2 * std::acos(1 - tolerance / radius); // whose chord is so far off in the middle
    return int(std::ceil(std::clamp(sweep / std::max(angle, 1e-9), std::max(least * turns, 1.0), most)));
}

std::vector<PointD> arcPoints(PointD centre, PointD from, PointD to, bool clockwise, double tolerance) {
    constexpr double turn = 2 * std::numbers::pi, none = 1e-9;
    const double start = std::atan2(from.y - centre.y, from.x - centre.x);
    const double end = std::atan2(to.y - centre.y, to.x - centre.x);
    double sweep = clockwise ? start - end : end - start;
    while (sweep < none)
        sweep += turn;
    const double radius = RivMath::Distance(centre, from);
    const int n = chords(radius, sweep, tolerance);
    std::vector<PointD> points{from};
    for (int k = 1; k < n; ++k) {
        const double angle = start + (clockwise ? -sweep : sweep) * k / n;
        points.push_back(centre + PointD(std::cos(angle), std::sin(angle)) * radius);
    }
    points.push_back(to);
    return points;
}
