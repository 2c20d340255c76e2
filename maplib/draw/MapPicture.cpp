#include "maplib/draw/MapPicture.h"

#include "maplib/definitions/OpenMap.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaYta.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"

#include <QCoreApplication>
#include <QPainter>
#include <QThreadPool>
#include <QTimer>
#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>

namespace {

constexpr int showAfter = 500; // ms

// Its threads stay, since each loads the fonts for itself.
QThreadPool& drawers() {
    static QThreadPool* pool = nullptr;
    if (!pool) {
        pool = new QThreadPool;
        pool->setExpiryTimeout(-1);
        qAddPostRoutine([] {
            delete pool;
            pool = nullptr;
        });
    }
    return *pool;
}

} // namespace

MapLayer MapLayer::current(bool areas) {
    return {session().copy(), areas};
}

bool MapLayer::paint(const std::function<bool()>& goOn) const {
    const SessionScope own(*map);
    MapPicture::UseColourMode();
    if (!draw)
        return Uppritni::DrawObjects(areas, goOn);
    bool whole = true;
    draw([&] { return whole = whole && goOn(); });
    return whole;
}

void MapPicture::UseColourMode() {
    const int mode = RivData::DrawOptions().colourMode;
    Grafikli::state().cmyk = mode == 0;
    RitaYta::state().hatchAsLines = mode != 1;
}

struct MapPicture::Job {
    std::vector<MapLayer> layers;
    View view;
    Paint under;
    QRect place; // what is drawn of the view
    QImage image;
    uchar* pixels = nullptr;
    std::vector<std::atomic<bool>> finished; // by strip
    std::atomic<bool> stopped = false;
    std::mutex mutex;
    std::condition_variable changed;
    int left = 0; // strips
    QStringList missing;
    MapPicture* owner = nullptr; // for the thread that asked; none: it does not wait any more

    explicit Job(int strips) : finished(size_t(strips)), left(strips) {}
    int strips() const { return int(finished.size()); }
    int firstRow(int strip) const { return place.top() + int(qint64(place.height()) * strip / strips()); }

    bool drawStrip(int strip); // true: that was the last one, and the picture is whole
    void drawLayer(const MapLayer& layer, Surface& surface, int top, int bottom);
    QImage readyParts() const;
};

void MapPicture::Job::drawLayer(const MapLayer& layer, Surface& surface, int top, int bottom) {
    const SessionScope own(*layer.map);
    const Grafikli::Scope keep;
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, place.left(), top, place.right(), bottom, view.unitsPerPixel, view.origin.x,
                          view.origin.y);
    Grafikli::SetSmooth(true);
    layer.paint([this] { return !stopped; });
    GrafBuff::FlushJoin();
}

bool MapPicture::Job::drawStrip(int strip) {
    if (!stopped) {
        Surface surface(pixels, view.pixels.width(), view.pixels.height());
        Grafikli::TakeMissing();
        for (const MapLayer& layer : layers)
            if (!stopped)
                drawLayer(layer, surface, firstRow(strip), firstRow(strip + 1) - 1);
    }
    const QStringList without = Grafikli::TakeMissing();
    finished[size_t(strip)] = !stopped;
    std::unique_lock lock(mutex);
    for (const QString& text : without)
        if (!missing.contains(text))
            missing << text;
    if (--left > 0)
        return false;
    layers.clear(); // the copy of the map is not needed any more
    lock.unlock();
    changed.notify_all();
    return !stopped;
}

QImage MapPicture::Job::readyParts() const {
    QImage parts(view.pixels, QImage::Format_ARGB32_Premultiplied);
    parts.fill(Qt::transparent);
    const qsizetype row = qsizetype(view.pixels.width()) * 4;
    for (int strip = 0; strip < strips(); ++strip)
        if (finished[size_t(strip)])
            for (int y = firstRow(strip); y < firstRow(strip + 1); ++y)
                std::copy_n(pixels + y * row, row, parts.scanLine(y));
    return parts;
}

MapPicture::MapPicture() {
    parts_.setInterval(showAfter);
    QObject::connect(&parts_, &QTimer::timeout, &parts_, [this] {
        if (drawing() && ready)
            ready(job_->readyParts(), job_->view, false);
    });
}

void MapPicture::deliver() {
    parts_.stop();
    const auto job = job_;
    job->owner = nullptr; // once
    if (ready)
        ready(job->image, job->view, true);
    if (drawn)
        drawn(job->missing);
}

MapPicture::~MapPicture() {
    stop();
}

bool MapPicture::drawing() const {
    if (!job_ || job_->stopped)
        return false;
    const std::lock_guard lock(job_->mutex);
    return job_->left > 0;
}

void MapPicture::stop() {
    parts_.stop();
    if (job_) {
        job_->stopped = true;
        job_->owner = nullptr;
    }
    job_.reset();
}

void MapPicture::draw(std::vector<MapLayer> layers, const View& view, const Paint& under, const Part& part) {
    stop();
    if (view.pixels.isEmpty())
        return;
    const QRect place = part.picture.isNull() ? QRect({}, view.pixels) : part.place;
    // More strips than cores, since one may hold most of the map.
    const int strips = std::clamp(place.height() / 32, 1, 2 * drawers().maxThreadCount());
    const auto job = std::make_shared<Job>(strips);
    job->layers = std::move(layers);
    job->view = view;
    job->under = under;
    job->place = place;
    job->image = part.picture.isNull() ? QImage(view.pixels, QImage::Format_RGB32) : part.picture;
    if (job->image.isNull())
        return; // no memory for it
    job->pixels = job->image.bits();
    job->owner = this;
    job_ = job;
    parts_.start();
    drawers().start([job] {
        {
            QPainter painter(&job->image);
            painter.setClipRect(job->place);
            painter.fillRect(job->place, Qt::white);
            if (job->under && !job->stopped)
                job->under(painter, job->view);
        }
        for (int strip = 0; strip < job->strips(); ++strip)
            drawers().start([job, strip] {
                if (!job->drawStrip(strip) || !qApp)
                    return;
                QMetaObject::invokeMethod(
                    qApp,
                    [job] {
                        if (job->owner)
                            job->owner->deliver();
                    },
                    Qt::QueuedConnection);
            });
    });
}

QImage MapPicture::wait() {
    const auto job = job_;
    if (!job)
        return {};
    std::unique_lock lock(job->mutex);
    job->changed.wait(lock, [&] { return job->left == 0; });
    lock.unlock();
    if (job->owner)
        deliver();
    return job->image;
}

QImage MapPicture::draw(const Request& request, QString* error) {
    const OpenMap map({request.projectFolder, request.map, QStringLiteral("*")});
    if (!map.error().isEmpty()) {
        *error = request.map + QStringLiteral(": ") + map.error();
        return {};
    }
    const SessionScope scope(map.session());
    Box box = RivData::SheetsExtent();
    if (request.corners) {
        box = {};
        box.add(RivData::ToInternalInt(request.corners->first));
        box.add(RivData::ToInternalInt(request.corners->second));
    }
    if (const Box part = request.part ? request.part() : Box(); !part.empty())
        box = part;
    if (request.size.isEmpty() || box.x1 <= box.x0 || box.y1 <= box.y0) {
        *error = QStringLiteral("fel storlek");
        return {};
    }
    const double scale =
        std::max(double(box.x1 - box.x0) / request.size.width(), double(box.y1 - box.y0) / request.size.height());
    const int width = std::min(int((box.x1 - box.x0) / scale) + 1, request.size.width());
    const int height = std::min(int((box.y1 - box.y0) / scale) + 1, request.size.height());
    Surface surface(width, height);
    const Grafikli::Scope keep;
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, width - 1, height - 1, scale, box.x0, box.y0);
    Grafikli::SetSmooth(request.smooth);
    Uppritni::RedrawMap(true);
    return surface.image().copy();
}
