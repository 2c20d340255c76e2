#include "rivycmd/cmd/frProjektion.h"

#include "maplib/geom/RivMath.h"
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

const std::vector<System>& Systems() {
    static const std::vector<System> systems{
        {TProjektion::Grs80, u"SWEREF 99 TM", u"15", 0.9996, 0, 500000},
        {TProjektion::Grs80, u"SWEREF 99 12 00", u"1200", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 13 30", u"1330", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 15 00", u"1500", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 16 30", u"1630", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 18 00", u"1800", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 14 15", u"1415", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 15 45", u"1545", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 17 15", u"1715", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 18 45", u"1845", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 20 15", u"2015", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 21 45", u"2145", 1, 0, 150000},
        {TProjektion::Grs80, u"SWEREF 99 23 15", u"2315", 1, 0, 150000},
        {TProjektion::Bessel, u"7.5 gon V", u"111829.8", 1, 0, 1500000},
        {TProjektion::Bessel, u"5.0 gon V", u"133329.8", 1, 0, 1500000},
        {TProjektion::Bessel, u"2.5 gon V RT90", u"154829.8", 1, 0, 1500000},
        {TProjektion::Bessel, u"0.0 gon", u"180329.8", 1, 0, 1500000},
        {TProjektion::Bessel, u"2.5 gon O", u"201829.8", 1, 0, 1500000},
        {TProjektion::Bessel, u"5.0 gon O", u"223329.8", 1, 0, 1500000},
        {TProjektion::Wgs84, u"UTM Zone 29", u"-9", 0.9996, 0, 500000},
        {TProjektion::Wgs84, u"UTM Zone 30", u"-3", 0.9996, 0, 500000},
        {TProjektion::Wgs84, u"UTM Zone 31", u"3", 0.9996, 0, 500000},
        {TProjektion::Wgs84, u"UTM Zone 32", u"9", 0.9996, 0, 500000},
        {TProjektion::Wgs84, u"UTM Zone 33 - Sverige", u"15", 0.9996, 0, 500000},
        {TProjektion::Wgs84, u"UTM Zone 34", u"21", 0.9996, 0, 500000},
        {TProjektion::Wgs84, u"UTM Zone 35", u"27", 0.9996, 0, 500000},
        {TProjektion::Wgs84, u"UTM Zone 33 - Södra halvklotet", u"15", 0.9996, 10000000, 500000},
    };
    return systems;
}

QString EllipsoidName(const TProjektion& projection) {
    static const QStringList names{QStringLiteral("Egen"), QStringLiteral("GRS 80  (Sweref..."),
                                   QStringLiteral("Bessel 1841 (Rt90.."), QStringLiteral("WGS 84 (Utm..")};
    return names.value(projection.ellipsoid);
}

QString SystemName(const TProjektion& p) {
    for (const System& system : Systems())
        if (system.ellipsoid == p.ellipsoid && p.meridian == QStringView(system.meridian) && p.scale == system.scale &&
            p.falseNorthing == system.falseNorthing && p.falseEasting == system.falseEasting)
            return QString::fromUtf16(system.name);
    return QStringLiteral("Egen");
}

TProjektion OnEllipsoid(TProjektion projection) {
    if (projection.ellipsoid != TProjektion::Own) {
        projection.axis = ellipsoids[projection.ellipsoid].axis;
        projection.inverseFlattening = ellipsoids[projection.ellipsoid].inverseFlattening;
    }
    return projection;
}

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
    projection = OnEllipsoid(projection);
    projection.meridian = fields[4].trimmed().left(16);
    projection.scale = number(5, -any, any);
    projection.falseNorthing = number(6, -any, any);
    projection.falseEasting = number(7, -any, any);
    ok &= projection.axis > 0 && projection.scale > 0; // nothing can be reckoned with less
    ok &= RivMath::ParseDms(projection.meridian).has_value();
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
