#include "plan/mapedit/devices/TabletFitting.h"

#include "maplib/state/RivData.h"
#include "maplib/state/TabletSettings.h"
#include "plan/mapedit/devices/DigBord.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"

const std::array<const char16_t*, 4> TabletFitting::corners{u"SV", u"NV", u"NO", u"SO"};

int TInpassData::points() const {
    constexpr int needed[]{2, 2, 3, 4, 0};
    return needed[std::clamp<int>(type, KeepScale, Automatic)];
}

std::optional<TabletFitting::Result> TabletFitting::compute(const TInpassData& data) {
    if (data.points() == 0)
        return {};
    for (int i = 1; i < data.points(); ++i)
        for (int j = 0; j < i; ++j)
            if (data.tablet[size_t(i)] == data.tablet[size_t(j)] || data.map[size_t(i)] == data.map[size_t(j)])
                return {};
    TPassPunkter places;
    places.kind = data.type + 1;
    places.scale = TabletFit::unitsPerCount(data.inputScale);
    places.source = data.tablet;
    for (size_t i = 0; i < places.target.size(); ++i)
        places.target[i] = RivData::ToInternal(data.map[i]);
    const auto fit = RivMath::FitTransformation(places);
    if (!fit)
        return {};
    Result result{*fit, {}, 0, 0};
    if (data.type >= TInpassData::Affine)
        result.residuals = RivMath::TransformResiduals(places, *fit, RivData::UnitMm());
    const double scale = RivData::UnitMm() * RivData::MapScale() / tabletSettings().tablet.resolution;
    result.scaleX = std::hypot(fit->p[1], fit->p[4]) * scale;
    result.scaleY = std::hypot(fit->p[2], fit->p[5]) * scale;
    return result;
}

std::optional<TTransformPara> TabletFitting::automatic(const Box& seen) {
    const TDigbordPara& tablet = tabletSettings().tablet;
    if (!tablet.usable() || seen.empty() || seen.x0 == seen.x1 || seen.y0 == seen.y1)
        return {};
    const double field = 320 / tablet.resolution, edge = 1 / tablet.resolution; // 320 and 1 mm
    const double shape = (double(seen.y1) - seen.y0) / (double(seen.x1) - seen.x0);
    const PointD corner(tablet.maxX - edge, std::max(0.0, tablet.maxY - field));
    PointD other;
    const auto byHeight = [&] { other = {corner.x - (tablet.maxY - corner.y) / shape, double(tablet.maxY)}; };
    const auto byWidth = [&](double x) { other = {x, corner.y + (corner.x - x) * shape}; };
    if (shape > 1)
        byHeight();
    else
        byWidth(std::max(0.0, corner.x - field));
    if (other.x < 0)
        byWidth(0);
    if (other.y > tablet.maxY)
        byHeight();
    TPassPunkter places;
    places.kind = 2;
    places.source = {corner, other};
    places.target = {PointD(seen.x1, seen.y0), PointD(seen.x0, seen.y1)};
    return RivMath::FitTransformation(places);
}

std::optional<TTransformPara> TabletFitting::ofMenu(PointD upperLeft, PointD lowerRight) {
    TPassPunkter places;
    places.kind = 2;
    places.source = {upperLeft, lowerRight};
    places.target = {PointD(0, 0), PointD(TabletMenu::across * TabletMenu::cellWidth,
                                          TabletFit::menu().along() * TabletMenu::cellHeight)};
    return upperLeft.y == lowerRight.y ? std::nullopt : RivMath::FitTransformation(places);
}

// ---- files ----

std::optional<TabletFitting::Records> TabletFitting::read(const QString& path) {
    const auto bytes = Files::readAll(Paths::resolve(path));
    if (!bytes)
        return {};
    ByteReader file(*bytes);
    file.skip(4);
    Records records;
    for (TInpassData& record : records) {
        const qint32 type = file.i32(), source = file.i32();
        record.type = TInpassData::Type(std::clamp<qint32>(type, TInpassData::KeepScale, TInpassData::Automatic));
        record.source = TInpassData::Source(std::clamp<qint32>(source, TInpassData::Pointed, TInpassData::Kilometres));
        record.inputScale = file.f64();
        for (auto* places : {&record.tablet, &record.map})
            for (PointD& place : *places) {
                place.x = file.f64();
                place.y = file.f64();
            }
    }
    return file.failed() ? std::nullopt : std::optional(records);
}

bool TabletFitting::write(const QString& path, const Records& records) {
    ByteWriter file;
    file.i32(1);
    for (const TInpassData& record : records) {
        file.i32(record.type);
        file.i32(record.source);
        file.f64(record.inputScale);
        for (const auto* places : {&record.tablet, &record.map})
            for (const PointD& place : *places) {
                file.f64(place.x);
                file.f64(place.y);
            }
    }
    return Files::writeAll(Paths::resolve(path), file.data());
}
