#include "plan/mapwindow/raster/RasterBackground.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/draw/RasterUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "maplib/state/RivData.h"
#include "plan/mapwindow/raster/PictureParts.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QImageReader>
#include <QPainter>

namespace {

bool isWorldFile(const QString& name) {
    return Text::endsWithText(name, u".jgw") || Text::endsWithText(name, u".bpw");
}

QString pathOf(const QString& name) {
    return Paths::resolve(Paths::folderOf(name).isEmpty() ? Paths::join(ProjUtil::MapFolder(), name) : name);
}

QString folderOf(const TRasterInfo& info) {
    return info.folder.isEmpty() ? ProjUtil::MapFolder()
                                 : ProjUtil::FolderFrom(ProjUtil::ActiveProject().projectFolder, info.folder);
}

PictureParts& pictures() {
    static PictureParts all;
    return all;
}

// From metres of the grid to a view's pixels.
struct Places {
    PointD origin;
    double unitGround;
    QRectF of(const RivData::WorldRect& r, const MapPicture::View& view) const {
        const auto place = [&](double east, double north) {
            return QPointF(((east - origin.x) / unitGround - view.origin.x) / view.unitsPerPixel,
                           ((origin.y - north) / unitGround - view.origin.y) / view.unitsPerPixel);
        };
        return {place(r.west, r.north), place(r.east, r.south)};
    }
};

// Far out the coarse pictures, close up the fine ones; a level without tiles gives way to the next.
// Paper and files never get a picture that is coarser than they are.
RasterLevel levelFor(const TRasterCache& cache, double metresPerPixel, bool exact) {
    const auto& resolution = cache.resolution;
    const double overview = resolution[size_t(RasterLevel::Overview)];
    const auto fits = [&](RasterLevel level, double coarserThan) {
        return !cache.of(level).empty() &&
               (exact ? metresPerPixel >= resolution[size_t(level)] : metresPerPixel > coarserThan);
    };
    return fits(RasterLevel::High, 3 * overview)          ? RasterLevel::High
           : fits(RasterLevel::Overview, cache.minDetail) ? RasterLevel::Overview
                                                          : RasterLevel::Detail;
}

MapPicture::Paint tiles(const QString& folder, const Places& places) {
    const auto cache = RasterUtil::ReadRasterDat(folder);
    if (!cache)
        return {};
    return [cache = *cache, folder, places](QPainter& painter, const MapPicture::View& view) {
        const RasterLevel level = levelFor(cache, view.unitsPerPixel * places.unitGround, view.exact);
        const auto& all = cache.of(level);
        for (size_t i = 0; i < all.size(); ++i)
            if (const QRectF at = places.of(all[i], view); at.intersects(painter.viewport()))
                pictures().paint(painter, Paths::resolve(RasterUtil::TileFileName(folder, level, int(i))), at,
                                 qint64(cache.memoryPixels) * 1000000);
    };
}

} // namespace

namespace RasterBackground {

QString fault() {
    return current().active ? fault(current()) : QString();
}

TRasterInfo& current() {
    static TRasterInfo info;
    static QString of;
    if (const QString map = ProjUtil::MapFolder(); map != of) {
        of = map;
        constexpr size_t raster = 7; // its line in KART.INI
        info = ParseRasterSetting(DefFiler::KartIni().values[raster]);
    }
    return info;
}

TRasterInfo ParseRasterSetting(const QString& line) {
    const QStringList parts = line.split(u';');
    const auto number = [&](int part, double least) {
        return UbeUtils::StrToFloatRange(parts.value(part).trimmed(), least, 1e9).value_or(0);
    };
    TRasterInfo info;
    info.active = parts[0].startsWith(u'A');
    info.fitted = parts[0].trimmed().endsWith(u'C');
    (info.fitted ? info.folder : info.file) = parts.value(1).trimmed();
    info.west = number(2, -1e9) * 1000;
    info.north = number(3, -1e9) * 1000;
    info.resolution = number(4, 0.001);
    return info;
}

QString SettingsText(const TRasterInfo& info) {
    const QString head = QString(info.active ? u'A' : u'-') + (info.fitted ? u'C' : u'-') + u';';
    if (info.fitted)
        return head + info.folder;
    QString text = head + info.file + u';';
    if (!isWorldFile(info.file))
        text += Numbers::formatFixed(info.west / 1000, 3) + u';' + Numbers::formatFixed(info.north / 1000, 3) + u';' +
                Numbers::formatFixed(info.resolution, 3);
    return text;
}

bool exists(const QString& file) {
    return !file.isEmpty() && Paths::fileExists(pathOf(file));
}

QString fault(const TRasterInfo& info) {
    if (info.fitted) {
        const QString folder = folderOf(info);
        if (!Paths::fileExists(Paths::join(folder, RasterUtil::indexName)))
            return QStringLiteral("Filer saknas");
        return RasterUtil::ReadRasterDat(folder) ? QString() : QStringLiteral("Filen RASTER.DAT är skadad");
    }
    QString why;
    if (!exists(info.file))
        return QStringLiteral("Saknas");
    if (isWorldFile(info.file))
        return RasterUtil::ReadWorldFile(pathOf(info.file), why) ? QString() : why;
    return info.resolution >= 0.001 ? QString() : QStringLiteral("Bildens upplösning saknas");
}

std::optional<TOneFile> placed(const TRasterInfo& info) {
    QString why;
    if (info.fitted || !fault(info).isEmpty())
        return std::nullopt;
    if (isWorldFile(info.file))
        return RasterUtil::ReadWorldFile(pathOf(info.file), why);
    QImageReader reader(pathOf(info.file));
    reader.setDecideFormatFromContent(true);
    TOneFile picture;
    picture.name = pathOf(info.file);
    picture.west = info.west;
    picture.north = info.north;
    picture.pixelX = picture.pixelY = info.resolution;
    picture.width = reader.size().width();
    picture.height = reader.size().height();
    return reader.size().isEmpty() ? std::nullopt : std::optional(picture);
}

MapPicture::Paint paint() {
    const TRasterInfo info = current();
    if (!info.active)
        return {};
    const Places places{RivData::map().para.origin, RivData::map().unitGround};
    if (info.fitted)
        return tiles(folderOf(info), places);
    const auto picture = placed(info);
    if (!picture)
        return {};
    return [path = Paths::resolve(picture->name), extent = picture->extent(), places](QPainter& painter,
                                                                                      const MapPicture::View& view) {
        constexpr qint64 most = 64'000'000;
        pictures().paint(painter, path, places.of(extent, view), most);
    };
}

} // namespace RasterBackground
