#include "plan/mapedit/view/Graf.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

namespace {

constexpr double finest = 1.0 / 16; // map units a pixel
constexpr int patternStep = 8;      // pixels: area patterns keep their place in the next picture

double width(const Box& box) {
    return double(box.x1) - box.x0;
}
double height(const Box& box) {
    return double(box.y1) - box.y0;
}

// One axis of FitRitarea: shifted into the sheet, then cut.
void fit(qint32& from, qint32& to, qint32 first, qint32 last) {
    const qint64 length = qint64(to) - from;
    if (from < first)
        from = first, to = qint32(std::min<qint64>(first + length, last));
    if (to > last)
        to = last, from = qint32(std::max<qint64>(last - length, first));
}

} // namespace

void Graf::setWindow(QSize size, double pixelRatio) {
    if (size.width() < 2 || size.height() < 2)
        return;
    window_ = size;
    ratio_ = pixelRatio;
    keepInside();
}

void Graf::FitRitarea(const Box& rectangle, const Box& sheet) {
    rectangle_ = rectangle;
    fit(rectangle_.x0, rectangle_.x1, sheet.x0, sheet.x1);
    fit(rectangle_.y0, rectangle_.y1, sheet.y0, sheet.y1);
}

int Graf::baseDivisor() const {
    const double pixels = std::max(1, megapixels_) * 1e6;
    int divisor = std::max(1, int(std::sqrt(width(rectangle_) * height(rectangle_) / pixels)) - 1);
    while (std::floor(width(rectangle_) / divisor) * std::floor(height(rectangle_) / divisor) >= pixels)
        ++divisor;
    return divisor;
}

double Graf::FitZoom() const {
    return std::floor(std::max(width(rectangle_) / window_.width(), height(rectangle_) / window_.height())) + 1;
}

double Graf::unitsPerPixel() const {
    return zoom_ > 0 ? divisor_ * zoom_ : divisor_ / -zoom_;
}

void Graf::ApplyZoom(double unitsPerPixel, Node corner) {
    divisor_ = std::max(unitsPerPixel, finest);
    zoom_ = 1;
    corner_ = QPointF(corner.x, corner.y);
    keepInside();
}

void Graf::SetMagnification(double unitsPerPixel, Node centre) {
    divisor_ = std::max(unitsPerPixel, finest);
    zoom_ = 1;
    CenterOn(centre);
}

bool Graf::ZoomStep(bool in, std::optional<QPointF> about) {
    const QPointF at = about.value_or(QPointF(window_.width(), window_.height()) / 2), held = toMap(at);
    const int next = in ? (zoom_ == 1 ? -2 : zoom_ - 1) : (zoom_ == -2 ? 1 : zoom_ + 1);
    if (in ? (next > 0 ? divisor_ * next : divisor_ / -next) < finest : FitZoom() <= unitsPerPixel())
        return false;
    zoom_ = next;
    corner_ = held - at * unitsPerPixel();
    keepInside();
    return true;
}

void Graf::RedrawAtZoom() {
    divisor_ = unitsPerPixel();
    zoom_ = 1;
}

void Graf::CenterOn(Node at) {
    corner_ = QPointF(at.x, at.y) - QPointF(window_.width(), window_.height()) / 2 * unitsPerPixel();
    keepInside();
}

// What is smaller than the window stands in its middle.
void Graf::keepInside() {
    const double units = unitsPerPixel();
    const auto keep = [units](double at, double from, double to, int pixels) {
        const double room = to - from - pixels * units;
        return room <= 0 ? from + room / 2 : std::clamp(at, from, from + room);
    };
    corner_ = {keep(corner_.x(), rectangle_.x0, rectangle_.x1, window_.width()),
               keep(corner_.y(), rectangle_.y0, rectangle_.y1, window_.height())};
}

bool Graf::ScrollWindow(double dx, double dy) {
    const QPointF before = corner_;
    corner_ += QPointF(dx, dy) * unitsPerPixel();
    keepInside();
    return corner_ != before;
}

QPointF Graf::EdgeScrollStep(QPointF at) const {
    constexpr int edge = 20, step = 8;
    const Range across = range(Qt::Horizontal), down = range(Qt::Vertical);
    const auto along = [](double place, int length, const Range& range) {
        return place < edge && range.position > 0                                      ? -step
               : place > length - edge && range.position + range.visible < range.whole ? step
                                                                                       : 0;
    };
    return QPointF(along(at.x(), window_.width(), across), along(at.y(), window_.height(), down));
}

Graf::Range Graf::range(Qt::Orientation way) const {
    const bool across = way == Qt::Horizontal;
    const double from = across ? rectangle_.x0 : rectangle_.y0, at = across ? corner_.x() : corner_.y();
    const auto pixels = [units = unitsPerPixel()](double length) { return int(std::min(length / units, 1e9)); };
    const int visible = across ? window_.width() : window_.height();
    const int whole = pixels(across ? width(rectangle_) : height(rectangle_));
    return {std::max(0, pixels(at - from)), visible, whole};
}

void Graf::scrollTo(Qt::Orientation way, int position) {
    const int by = position - range(way).position;
    way == Qt::Horizontal ? ScrollWindow(by, 0) : ScrollWindow(0, by);
}

QPointF Graf::toMap(QPointF window) const {
    return corner_ + window * unitsPerPixel();
}

Node Graf::ScreenToMap(QPointF window) const {
    const QPointF at = toMap(window);
    return {qint32(std::lround(std::clamp<double>(at.x(), rectangle_.x0, rectangle_.x1))),
            qint32(std::lround(std::clamp<double>(at.y(), rectangle_.y0, rectangle_.y1)))};
}

QPointF Graf::WindowToScreen(QPointF map) const {
    return (map - corner_) / unitsPerPixel();
}

Box Graf::visible() const {
    const QPointF end = toMap({double(window_.width()), double(window_.height())});
    return {qint32(std::floor(corner_.x())), qint32(std::floor(corner_.y())), qint32(std::ceil(end.x())),
            qint32(std::ceil(end.y()))};
}

int Graf::RoundScale(double unitsPerPixel, double groundMetres, double pixelsPerInch) {
    const double exact = unitsPerPixel * groundMetres / (0.0254 / pixelsPerInch);
    constexpr int coarse = 1000;
    const int step = exact < 100 ? 1 : exact < 1000 ? 10 : exact < 10000 ? 100 : exact < 50000 ? coarse : 10 * coarse;
    int rounded = int(std::lround(std::min(exact / step, 1e5)));
    if (step < coarse)
        return step * std::max(rounded, 1);
    if (rounded % 10 == 9)
        ++rounded;
    else if (rounded % 10 == 1)
        --rounded;
    return step * std::max(rounded, 1);
}

// ---- the picture ----

std::optional<MapPicture::View> Graf::pictureToDraw(bool again) {
    const double units = unitsPerPixel() / ratio_;
    const Box seen = visible();
    // Beyond the window on every side, so that the next steps find their map there.
    const double room = std::sqrt(megapixels_ * 1e6 / (window_.width() * ratio_ * window_.height() * ratio_));
    const double margin = std::clamp((room - 1) / 2, 0.15, 0.4);
    const QPointF extra(window_.width() * unitsPerPixel() * margin, window_.height() * unitsPerPixel() * margin);
    if (asked_ && !again && asked_->unitsPerPixel == units) {
        const double right = asked_->origin.x + asked_->pixels.width() * units,
                     bottom = asked_->origin.y + asked_->pixels.height() * units;
        // A third of the margin is left, or the rectangle ends there.
        const auto reaches = [](double edge, double view, double spare, double end) {
            return edge <= std::max(view - spare, std::min(view, end));
        };
        if (reaches(asked_->origin.x, seen.x0, extra.x() / 3, rectangle_.x0) &&
            reaches(asked_->origin.y, seen.y0, extra.y() / 3, rectangle_.y0) &&
            reaches(-right, -double(seen.x1), extra.x() / 3, -double(rectangle_.x1)) &&
            reaches(-bottom, -double(seen.y1), extra.y() / 3, -double(rectangle_.y1)))
            return {};
    }
    const double grid = patternStep * units;
    const auto origin = [grid](double at) { return qint32(std::lround(std::floor(at / grid) * grid)); };
    MapPicture::View view;
    view.unitsPerPixel = units;
    view.origin = {origin(corner_.x() - extra.x()), origin(corner_.y() - extra.y())};
    view.pixels = {int(std::ceil((seen.x1 + extra.x() - view.origin.x) / units)),
                   int(std::ceil((seen.y1 + extra.y() - view.origin.y) / units))};
    asked_ = view;
    return view;
}

std::optional<MapPicture::Part> Graf::partToDraw(const Box& changed) const {
    if (picture_.image.isNull() || !asked_ || picture_.view != *asked_)
        return {};
    const MapPicture::View& view = picture_.view;
    const auto pixel = [&](qint32 at, qint32 origin) {
        return int(std::clamp(std::floor((double(at) - origin) / view.unitsPerPixel), -1e6, 1e6));
    };
    const QRect place = QRect(QPoint(pixel(changed.x0, view.origin.x), pixel(changed.y0, view.origin.y)),
                              QPoint(pixel(changed.x1, view.origin.x) + 1, pixel(changed.y1, view.origin.y) + 1)) &
                        QRect({}, view.pixels);
    const auto size = [](QSize pixels) { return qint64(pixels.width()) * pixels.height(); };
    if (!place.isEmpty() && 2 * size(place.size()) > size(view.pixels))
        return {};
    return MapPicture::Part{picture_.image, place};
}

void Graf::setPicture(const QImage& picture, const MapPicture::View& view, bool whole) {
    (whole ? picture_ : parts_) = {picture, view};
    if (whole)
        parts_ = {};
}

void Graf::clearPicture() {
    picture_ = parts_ = {};
}

void Graf::forgetPicture() {
    clearPicture();
    asked_.reset();
}

QRectF Graf::placeOf(const Shown& shown) const {
    const double units = unitsPerPixel() / ratio_;
    return {WindowToScreen(shown.view.origin) * ratio_,
            QSizeF(shown.image.size()) * (shown.view.unitsPerPixel / units)};
}

void Graf::paint(QPainter& painter) const {
    const QRectF window({}, QSizeF(window_) * ratio_);
    if (!placeOf(picture_).adjusted(1, 1, -1, -1).contains(window)) // it may lie half a pixel aside
        painter.fillRect(QRect({}, window_), Qt::white);
    paint(painter, picture_);
    paint(painter, parts_);
}

void Graf::paintUnder(QPainter& painter, const MapPicture::View& view) const {
    const double stretch = picture_.view.unitsPerPixel / view.unitsPerPixel;
    const QPointF at(double(picture_.view.origin.x) - view.origin.x, double(picture_.view.origin.y) - view.origin.y);
    painter.drawImage(QRectF(at / view.unitsPerPixel, QSizeF(picture_.image.size()) * stretch), picture_.image);
}

void Graf::paint(QPainter& painter, const Shown& shown) const {
    if (shown.image.isNull())
        return;
    const double stretch = shown.view.unitsPerPixel / (unitsPerPixel() / ratio_);
    const QRectF place = placeOf(shown);
    const QPointF at = place.topLeft();
    painter.save();
    painter.scale(1 / ratio_, 1 / ratio_);
    if (stretch == 1)
        painter.drawImage(QPoint(int(std::lround(at.x())), int(std::lround(at.y()))), shown.image);
    else {
        // Only what is seen, or a close view would stretch the whole picture.
        const QRectF seen = place & QRectF(0, 0, window_.width() * ratio_, window_.height() * ratio_);
        if (!seen.isEmpty())
            painter.drawImage(seen, shown.image, QRectF((seen.topLeft() - at) / stretch, seen.size() / stretch));
    }
    painter.restore();
}
