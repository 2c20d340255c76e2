#include "maplib/draw/RasterUtil.h"

#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QPainter>
#include <cmath>

using RivData::WorldRect;

// ---- world files and the index ----

namespace {

constexpr int indexVersion = 2;
constexpr double million = 1e6;
constexpr std::array<char, 3> levelLetters{'H', 'O', 'D'};

bool overlap(const WorldRect& a, const WorldRect& b) {
    return a.west < b.east && b.west < a.east && a.south < b.north && b.south < a.north;
}

QString withExtension(const QString& file, const QString& extension) {
    return file.left(file.lastIndexOf(u'.') + 1) + extension;
}

// Tiles of any map: never sources.
bool isTile(const QString& file) {
    const QString name = Paths::nameOf(file).toLower();
    return name.size() > 8 &&
           (name.startsWith(QLatin1String("rivh")) || name.startsWith(QLatin1String("rivo")) ||
            name.startsWith(QLatin1String("rivd"))) &&
           name[4].isDigit();
}

} // namespace

std::optional<TOneFile> RasterUtil::ReadWorldFile(const QString& worldFile, QString& why) {
    if (!Paths::fileExists(worldFile)) {
        why = worldFile + QStringLiteral(" saknas");
        return std::nullopt;
    }
    const QStringList lines = Text::readLines(Paths::resolve(worldFile)).lines;
    std::array<double, 6> value{};
    bool ok = lines.size() >= 6;
    for (qsizetype i = 0; ok && i < 6; ++i) {
        const auto number = Numbers::parse(lines[i].trimmed());
        ok = number && std::isfinite(*number);
        value[size_t(i)] = number.value_or(0);
    }
    if (!ok || value[0] == 0 || value[3] == 0) {
        why = QStringLiteral("Fel i filen");
        return std::nullopt;
    }
    if (value[1] != 0 || value[2] != 0) {
        why = QStringLiteral("Kan ej hantera vridna bilder");
        return std::nullopt;
    }
    TOneFile file;
    const bool jpeg = worldFile.endsWith(QStringLiteral(".jgw"), Qt::CaseInsensitive);
    file.name = withExtension(worldFile, jpeg ? QStringLiteral("jpg") : QStringLiteral("bmp"));
    if (!Paths::fileExists(file.name)) {
        why = file.name + QStringLiteral(" saknas");
        return std::nullopt;
    }
    const QString path = Paths::resolve(file.name);
    const QSize size = QImageReader(path).size();
    if (size.isEmpty()) {
        why = QStringLiteral("Error reading file: ") + file.name;
        return std::nullopt;
    }
    file.date = QFileInfo(path).lastModified().date();
    file.width = size.width();
    file.height = size.height();
    file.pixelX = std::abs(value[0]);
    file.pixelY = std::abs(value[3]);
    file.west = value[4];
    file.north = value[5] + (value[3] > 0 ? file.height * file.pixelY : 0); // then it names the lower corner
    return file;
}

bool RasterUtil::WriteWorldFile(const QString& picture, double pixel, double north, double west) {
    const auto number = [](double value) { return Numbers::formatFixed(value, 6); };
    return Text::writeLines(
        Paths::resolve(withExtension(picture, QStringLiteral("jgw"))),
        {number(pixel), QStringLiteral("0"), QStringLiteral("0"), number(-pixel), number(west), number(north)});
}

QString RasterUtil::TileFileName(const QString& folder, RasterLevel level, int index) {
    return Paths::join(folder, QStringLiteral("Riv%1%2.jpg").arg(QLatin1Char(levelLetters[size_t(level)])).arg(index));
}

std::optional<TRasterCache> RasterUtil::ReadRasterDat(const QString& folder) {
    const auto bytes = Files::readAll(Paths::resolve(Paths::join(folder, indexName)));
    if (!bytes)
        return std::nullopt;
    ByteReader file(*bytes);
    TRasterCache cache;
    const int version = file.i32();
    const int length = file.u8();
    cache.name = Text::decode(file.bytes(length));
    auto& resolution = cache.resolution;
    resolution[1] = file.f64();
    resolution[2] = file.f64();
    cache.minDetail = file.f64();
    cache.megaPixels = file.i32();
    cache.memoryPixels = file.i32();
    const auto tiles = [&](RasterLevel level) {
        constexpr qsizetype size = 32;
        const int count = file.i32();
        if (count < 0 || count > file.left() / size)
            return file.fail();
        for (int i = 0; i < count; ++i) {
            const double west = file.f64(), east = file.f64(), south = file.f64(), north = file.f64();
            cache.tiles[size_t(level)].push_back({west, south, east, north});
        }
    };
    tiles(RasterLevel::Overview);
    tiles(RasterLevel::Detail);
    if (version == indexVersion) {
        resolution[0] = file.f64();
        tiles(RasterLevel::High);
    }
    const bool sound = std::all_of(resolution.begin(), resolution.end(), [](double r) { return r > 0; });
    return file.failed() || !sound ? std::nullopt : std::optional(cache);
}

static QByteArray indexOf(const TRasterCache& cache) {
    ByteWriter file;
    file.i32(indexVersion);
    const QByteArray name = Text::encode(cache.name).left(255);
    file.u8(int(name.size()));
    file.bytes(name);
    file.f64(cache.resolution[1]);
    file.f64(cache.resolution[2]);
    file.f64(cache.minDetail);
    file.i32(cache.megaPixels);
    file.i32(cache.memoryPixels);
    const auto tiles = [&](RasterLevel level) {
        file.i32(qint64(cache.of(level).size()));
        for (const WorldRect& tile : cache.of(level))
            for (const double side : {tile.west, tile.east, tile.south, tile.north})
                file.f64(side);
    };
    tiles(RasterLevel::Overview);
    tiles(RasterLevel::Detail);
    file.f64(cache.resolution[0]);
    tiles(RasterLevel::High);
    return file.data();
}

bool RasterUtil::WriteRasterDat(const QString& folder, const TRasterCache& cache) {
    return Files::writeAll(Paths::resolve(Paths::join(folder, indexName)), indexOf(cache));
}

// ---- the list ----

bool TFileList::LoadFromFile(const QString& file, QString& why) {
    files.clear();
    const Text::Lines text = Text::readLines(Paths::resolve(file));
    if (!text.ok) {
        why = file + QStringLiteral(" saknas");
        return false;
    }
    const auto atLeast = [](const QString& value, double least) {
        const auto number = Numbers::parse(value.trimmed());
        return number && *number >= least ? number : std::nullopt;
    };
    for (qsizetype i = 0; i < text.lines.size(); ++i) {
        const QString& line = text.lines[i];
        constexpr double finest = 0.01;
        if (i == 0 && line.startsWith(QStringLiteral("PARA:"))) {
            const QStringList values = line.sliced(5).split(u';');
            cache.resolution[1] = atLeast(values.value(0), finest).value_or(cache.resolution[1]);
            cache.resolution[2] = atLeast(values.value(1), finest).value_or(cache.resolution[2]);
            cache.megaPixels = int(std::lround(std::min(atLeast(values.value(2), 1).value_or(cache.megaPixels), 1e6)));
            cache.memoryPixels =
                int(std::lround(std::min(atLeast(values.value(3), 1).value_or(cache.memoryPixels), 1e6)));
            cache.minDetail = atLeast(values.value(4), finest).value_or(cache.minDetail);
            continue;
        }
        if (line.trimmed().isEmpty())
            continue;
        const QStringList parts = line.split(u';');
        const auto west = atLeast(parts.value(2), -1e300), north = atLeast(parts.value(3), -1e300),
                   x = atLeast(parts.value(4), 0.0001), y = atLeast(parts.value(5), 0.0001),
                   width = atLeast(parts.value(6), 1), height = atLeast(parts.value(7), 1);
        if (west && north && x && y && width && height && *width < 1e9 && *height < 1e9)
            files.push_back(
                {parts[0], QDate::fromString(parts[1], Qt::ISODate), *west, *north, *x, *y, int(*width), int(*height)});
        else
            why = QStringLiteral("Fel i filen \"%1\" Rad%2").arg(file).arg(i + 1);
    }
    return true;
}

bool TFileList::SaveToFile(const QString& file) const {
    const auto number = [](double value, int decimals) { return Numbers::formatFixed(value, decimals); };
    const auto resolution = [&](double value) { // 10.0, but 0.25
        return number(value, std::abs(value - std::round(value * 10) / 10) < 0.001 ? 1 : 2);
    };
    QStringList lines{QStringLiteral("PARA: ") +
                      QStringList{resolution(cache.resolution[1]), resolution(cache.resolution[2]),
                                  QString::number(cache.megaPixels), QString::number(cache.memoryPixels),
                                  number(cache.minDetail, 3)}
                          .join(QStringLiteral(" ; "))};
    for (const TOneFile& f : files)
        lines << QStringList{f.name,
                             f.date.toString(Qt::ISODate),
                             number(f.west, 3),
                             number(f.north, 3),
                             number(f.pixelX, 6),
                             number(f.pixelY, 6),
                             QString::number(f.width),
                             QString::number(f.height)}
                     .join(u';');
    return Text::writeLines(Paths::resolve(file), lines);
}

TOneFile* TFileList::FindFile(const QString& name) {
    const auto found = std::find_if(files.begin(), files.end(),
                                    [&](const TOneFile& f) { return f.name.compare(name, Qt::CaseInsensitive) == 0; });
    return found == files.end() ? nullptr : &*found;
}

bool TFileList::AddRaster(const QString& worldFile, bool& added, QString& why) {
    const auto file = RasterUtil::ReadWorldFile(worldFile, why);
    if (!file)
        return false;
    TOneFile* old = FindFile(file->name);
    added = !old;
    old ? void(*old = *file) : files.push_back(*file);
    return true;
}

int TFileList::ScanWorldFiles(const QString& folder, QString& why) {
    int failures = 0;
    bool any = false;
    for (const QString& mask : {QStringLiteral("*.jgw"), QStringLiteral("*.bpw")})
        for (const QString& file : Paths::find(folder, mask)) {
            bool added = false;
            if (isTile(file) || Paths::nameOf(file).startsWith(u'.'))
                continue;
            const bool ok = AddRaster(file, added, why);
            any |= ok;
            failures += !ok;
        }
    if (!any && failures == 0)
        why = QStringLiteral("Mappen saknar .jgw och .bpw filer");
    return failures;
}

void TFileList::SortBy(Column column, bool ascending) {
    const auto compare = [](const TOneFile& a, const TOneFile& b, Column by) -> double {
        switch (by) {
        case Name:
            return a.name.compare(b.name, Qt::CaseInsensitive);
        case Date:
            return double(b.date.daysTo(a.date));
        case West:
            return a.west - b.west;
        case North:
            return a.north - b.north;
        case Pixel:
            return a.pixelX - b.pixelX;
        case Width:
            return a.width - b.width;
        default:
            return a.height - b.height;
        }
    };
    std::stable_sort(files.begin(), files.end(), [&](const TOneFile& a, const TOneFile& b) {
        double order = compare(a, b, column);
        if (order == 0)
            order = compare(a, b, column == Name ? Date : Name);
        return ascending ? order < 0 : order > 0;
    });
}

QString TFileList::CellText(Column column, int index) const {
    const TOneFile& file = files.at(size_t(index));
    constexpr double km = 1000;
    switch (column) {
    case Name:
        return file.name;
    case Date:
        return file.date.toString(Qt::ISODate);
    case West:
        return Numbers::formatFixed(file.west / km, 4);
    case North:
        return Numbers::formatFixed(file.north / km, 4);
    case Pixel:
        return Numbers::formatFixed(file.pixelX, 3);
    default:
        return QString::number(column == Width ? file.width : file.height);
    }
}

// ---- tiles ----

namespace {

std::vector<WorldRect> tilesOf(const WorldRect& area, double r, double budget) {
    const qint64 c = std::llround((area.east - area.west) / r), d = std::llround((area.north - area.south) / r);
    if (c <= 0 || d <= 0)
        return {};
    const double count = std::ceil(double(c) * double(d) / budget);
    if (count <= 1)
        return {area};
    const double h = double(c) / double(d);
    qint64 columns = qint64(std::sqrt(count * h)) + 1, rows = h == 1 ? columns : qint64(double(columns) / h) + 1;
    while (rows > 1 && double(d / (rows - 1)) * double(c / columns) <= budget)
        --rows;
    while (columns > 1 && double(c / (columns - 1)) * double(d / rows) <= budget)
        --columns;
    const double width = double(c / columns) * r, height = double(d / rows) * r;
    const double top = r * (std::trunc(area.north / r) - 1), left = r * (std::trunc(area.west / r) + 1);
    std::vector<WorldRect> tiles;
    for (qint64 row = 0; row < rows; ++row)
        for (qint64 column = 0; column < columns; ++column)
            tiles.push_back({left + double(column) * width,
                             row + 1 == rows ? area.south + r : top - double(row + 1) * height,
                             column + 1 == columns ? area.east - r : left + double(column + 1) * width,
                             top - double(row) * height});
    return tiles;
}

QSize sizeOf(const WorldRect& tile, double r) {
    return {int(std::lround((tile.east - tile.west) / r)), int(std::lround((tile.north - tile.south) / r))};
}

} // namespace

void TFileList::ComputeLevels(const WorldRect& wanted) {
    for (auto& tiles : cache.tiles)
        tiles.clear();
    if (files.empty())
        return;
    WorldRect all = files.front().extent();
    for (const TOneFile& file : files) {
        const WorldRect own = file.extent();
        all = {std::min(all.west, own.west), std::min(all.south, own.south), std::max(all.east, own.east),
               std::max(all.north, own.north)};
    }
    if (!overlap(wanted, all))
        return;
    const WorldRect area{std::max(wanted.west, all.west), std::max(wanted.south, all.south),
                         std::min(wanted.east, all.east), std::min(wanted.north, all.north)};
    const double budget = cache.megaPixels * million;
    auto& [high, overview, detail] = cache.tiles;
    auto& [highest, coarse, fine] = cache.resolution;
    if (!(coarse > 0 && fine > 0 && budget > 0))
        return;
    overview = tilesOf(area, coarse, budget);
    detail = tilesOf(area, fine, budget);
    if (detail.size() <= 2)
        overview.clear();
    constexpr size_t few = 9;
    if (overview.size() <= few)
        return;
    highest = 3 * coarse;
    do
        highest += 1;
    while ((area.east - area.west) / highest * ((area.north - area.south) / highest) >= budget);
    high = {area};
}

namespace {

// One level's tiles while pictures are drawn into them, from the north.
class TileMaker {
public:
    TileMaker(const TRasterCache& cache, RasterLevel level, const std::function<void(int, const QImage&)>& finish)
        : tiles_(cache.of(level)), resolution_(cache.resolution[size_t(level)]), finish_(finish), open_(tiles_.size()),
          done_(tiles_.size()) {}

    bool needs(const WorldRect& picture) const {
        for (size_t i = 0; i < tiles_.size(); ++i)
            if (!done_[i] && overlap(tiles_[i], picture))
                return true;
        return false;
    }
    void draw(const QImage& picture, const WorldRect& place) {
        for (size_t i = 0; i < tiles_.size(); ++i) {
            const WorldRect& tile = tiles_[i];
            if (done_[i] || !overlap(tile, place))
                continue;
            QImage& image = open_[i];
            if (image.isNull()) {
                image = QImage(sizeOf(tile, resolution_), QImage::Format_RGB32);
                image.fill(Qt::white);
            }
            const QRectF target((place.west - tile.west) / resolution_, (tile.north - place.north) / resolution_,
                                (place.east - place.west) / resolution_, (place.north - place.south) / resolution_);
            QPainter painter(&image);
            painter.setRenderHint(QPainter::SmoothPixmapTransform);
            painter.drawImage(target, picture);
            painter.end();
            if (place.west <= tile.west && place.east >= tile.east && place.south <= tile.south &&
                place.north >= tile.north)
                finish(i);
        }
    }
    // Nothing more reaches tiles that lie north of it.
    void passed(double north) {
        for (size_t i = 0; i < tiles_.size(); ++i)
            if (!done_[i] && tiles_[i].south >= north)
                finish(i);
    }

private:
    void finish(size_t i) {
        done_[i] = true;
        if (open_[i].isNull()) {
            open_[i] = QImage(sizeOf(tiles_[i], resolution_).expandedTo({1, 1}), QImage::Format_RGB32);
            open_[i].fill(Qt::white);
        }
        finish_(int(i), open_[i]);
        open_[i] = {};
    }

    const std::vector<WorldRect>& tiles_;
    double resolution_;
    const std::function<void(int, const QImage&)>& finish_;
    std::vector<QImage> open_;
    std::vector<bool> done_;
};

// No finer than the tiles need it.
QImage pictureOf(const TOneFile& file, double finest, QString& why) {
    QImageReader reader(Paths::resolve(file.name));
    QSize size = reader.size();
    const double share = std::min(1.0, std::max(file.pixelX, file.pixelY) / finest);
    if (share < 1)
        size = QSize(std::max(1, int(size.width() * share)), std::max(1, int(size.height() * share)));
    reader.setScaledSize(size);
    const QImage image = reader.read();
    if (image.isNull())
        why = QStringLiteral("Error reading file: %1:  %2").arg(file.name, reader.errorString());
    return image;
}

} // namespace

bool TFileList::BuildCache(const QString& folder, QString& why, bool withWorldFiles) {
    QImageReader::setAllocationLimit(0); // orthophotos are large
    const QString target = Paths::resolve(folder);
    const QString unfinished = QStringLiteral("~NY");
    QStringList made;
    SortBy(North, false);
    LongRun run(QStringLiteral("Skapar rasterfiler.."), qint64(files.size()));
    try {
        const auto keep = [&](const QString& path, QByteArrayView bytes) {
            if (!Files::writeAll(path + unfinished, bytes, &why))
                throw FileError(why);
            made << path;
        };
        std::array<std::function<void(int, const QImage&)>, 3> finish;
        std::vector<TileMaker> levels;
        for (const RasterLevel level : {RasterLevel::High, RasterLevel::Overview, RasterLevel::Detail}) {
            finish[size_t(level)] = [&, level](int index, const QImage& image) {
                const QString path = RasterUtil::TileFileName(target, level, index);
                QByteArray bytes;
                QBuffer buffer(&bytes);
                constexpr int quality = 90;
                if (!image.save(&buffer, "JPG", quality))
                    throw FileError(QStringLiteral("%1 gick EJ att lagra").arg(path));
                keep(path, bytes);
            };
            levels.emplace_back(cache, level, finish[size_t(level)]);
        }
        for (const TOneFile& file : files) {
            for (TileMaker& level : levels)
                level.passed(file.north);
            const WorldRect place = file.extent();
            if (std::any_of(levels.begin(), levels.end(), [&](const TileMaker& level) { return level.needs(place); }))
                if (const QImage picture = pictureOf(file, cache.resolution[2], why); !picture.isNull())
                    for (TileMaker& level : levels)
                        level.draw(picture, place);
            if (!run.step())
                throw FileError(QStringLiteral("Avbrutet"));
        }
        for (TileMaker& level : levels)
            level.passed(-1e300);
        keep(Paths::join(target, RasterUtil::indexName), indexOf(cache));
        FileSwap swap(target);
        for (const QString& mask : {QStringLiteral("Riv*.jpg"), QStringLiteral("Riv*.jgw")}) // places of the old ones
            for (const QString& old : Paths::find(target, mask))
                if (isTile(old) && !made.contains(Paths::resolve(old)))
                    swap.remove(old);
        for (const QString& path : std::as_const(made))
            swap.replace(path, path + unfinished);
        swap.commit();
    } catch (const FileError& error) {
        for (const QString& path : std::as_const(made))
            Files::remove(path + unfinished);
        why = error.text();
        return false;
    }
    if (withWorldFiles)
        for (const RasterLevel level : {RasterLevel::High, RasterLevel::Overview, RasterLevel::Detail})
            for (size_t i = 0; i < cache.of(level).size(); ++i) {
                const QString tile = RasterUtil::TileFileName(target, level, int(i));
                const WorldRect& place = cache.of(level)[i];
                if (!RasterUtil::WriteWorldFile(tile, cache.resolution[size_t(level)], place.north, place.west)) {
                    why = QStringLiteral("%1 gick EJ att lagra").arg(withExtension(tile, QStringLiteral("jgw")));
                    return false;
                }
            }
    return true;
}

void TFileList::DeleteCache(const QString& folder) {
    for (const QString& mask : {QStringLiteral("Riv*.jpg"), QStringLiteral("Riv*.jgw")})
        for (const QString& file : Paths::find(folder, mask))
            if (isTile(file))
                Files::remove(file);
    Files::remove(Paths::resolve(Paths::join(folder, RasterUtil::indexName)));
}
