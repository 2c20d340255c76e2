#include "rivycmd/cmd/frProjektion.h"

#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"

#include <QStringList>

namespace frProjektion {

namespace {

constexpr double any = 1e300;

struct Ellipsoid {
    double axis, inverseFlattening;
};
constexpr Ellipsoid ellipsoids[] = {{}, {6378137, 298.257222101}, {6377397.155, 299.1528128}, {6378137, 298.257223563}};

} // namespace

std::optional<TProjektion> ParseProjection(const QString& text) {
    QStringList fields = UbeUtils::SplitColumns(text);
    fields.resize(8);
    bool ok = true;
    const auto number = [&](int field, double min, double max) {
        const auto value = UbeUtils::StrToFloatRange(fields[field], min, max);
        ok &= value.has_value();
        return value.value_or(0);
    };
    TProjektion projection;
    projection.ellipsoid = quint8(Numbers::toInt32(number(1, 0, 3)));
    projection.axis = number(2, -any, any);
    projection.inverseFlattening = number(3, -any, any);
    if (projection.ellipsoid != TProjektion::Own) {
        projection.axis = ellipsoids[projection.ellipsoid].axis;
        projection.inverseFlattening = ellipsoids[projection.ellipsoid].inverseFlattening;
    }
    projection.meridian = fields[4].trimmed().left(16);
    projection.scale = number(5, -any, any);
    projection.falseNorthing = number(6, -any, any);
    projection.falseEasting = number(7, -any, any);
    return ok ? std::optional(projection) : std::nullopt;
}

QString ProjectionText(const TProjektion& p) {
    const auto number = [](double value) { return Numbers::formatGeneral(value); };
    return QStringList{QString::number(p.formula),
                       QString::number(p.ellipsoid),
                       number(p.axis),
                       number(p.inverseFlattening),
                       p.meridian,
                       number(p.scale),
                       number(p.falseNorthing),
                       number(p.falseEasting)}
        .join(QStringLiteral(" ; "));
}

} // namespace frProjektion
