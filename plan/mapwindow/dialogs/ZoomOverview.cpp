#include "plan/mapwindow/dialogs/ZoomOverview.h"

#include "maplib/geom/RivMath.h"

#include <algorithm>
#include <cmath>

ZoomOverview::ZoomOverview(const Graf& view, const Box& sheet)
    : view_(view), sheet_(sheet),
      pixels_(std::max(std::max(1, view.megapixels()) * 1e6, double(view.window().width()) * view.window().height())) {
    const Box shown = view.rectangle();
    view_.FitRitarea(sheet, sheet);
    inWindow_ = int(view_.FitZoom());
    whole_ = std::min(view_.baseDivisor(), inWindow_);
    divisor_ = view.baseDivisor();
    const bool all = divisor_ >= whole_;
    if (all)
        divisor_ = std::max(1, whole_ / 2);
    const Box& like = all ? sheet : shown;
    const double ratio = (double(like.x1) - like.x0) / std::max(1.0, double(like.y1) - like.y0);
    columns_ = std::sqrt(pixels_ * ratio);
    rows_ = pixels_ / columns_;
    usual_ = columns_;
    place({shown.x0, shown.y0});
}

void ZoomOverview::place(Node corner) {
    if (!isPart())
        return view_.FitRitarea(sheet_, sheet_);
    const auto end = [](qint32 from, double length) { return RivMath::RoundCoord(from + length); };
    view_.FitRitarea({corner.x, corner.y, end(corner.x, columns_ * divisor_), end(corner.y, rows_ * divisor_)}, sheet_);
}

void ZoomOverview::setDivisor(int divisor) {
    divisor_ = std::clamp(divisor, 1, 32000);
    place({rectangle().x0, rectangle().y0});
}

void ZoomOverview::showWhole() {
    setDivisor(whole_);
}

void ZoomOverview::showWholeInWindow() {
    setDivisor(inWindow_);
}

void ZoomOverview::moveTo(Node corner) {
    place(corner);
}

void ZoomOverview::step(int columns, int rows, double overlap) {
    const auto along = [&](qint32 from, int way, double pixels) {
        return RivMath::RoundCoord(from + way * (pixels * divisor_ - overlap));
    };
    place({along(rectangle().x0, columns, columns_), along(rectangle().y0, rows, rows_)});
}

void ZoomOverview::setWidth(qint32 units) {
    columns_ = std::max<double>(view_.window().width(), double(units) / divisor_);
    rows_ = pixels_ / columns_;
    place({rectangle().x0, rectangle().y0});
}

void ZoomOverview::spanTo(Node corner, Node pointer) {
    const double across = std::abs(double(pointer.x) - corner.x) / divisor_,
                 down = std::abs(double(pointer.y) - corner.y) / divisor_;
    columns_ = across > usual_ ? across : down > pixels_ / usual_ ? pixels_ / down : usual_;
    columns_ = std::max<double>(columns_, view_.window().width());
    rows_ = pixels_ / columns_;
    place({pointer.x < corner.x ? RivMath::RoundCoord(corner.x - columns_ * divisor_) : corner.x,
           pointer.y < corner.y ? RivMath::RoundCoord(corner.y - rows_ * divisor_) : corner.y});
}
