#include "plan/mapwindow/print/PrintPlan.h"

#include <cmath>

namespace {

// Pages along one side; 0 when they are too many.
int pagesFor(double length, double page, double overlap) {
    int pages = 1;
    for (double rest = length - page; rest > 0; rest -= page - overlap)
        if (++pages > PrintPlan::mostPages)
            return 0;
    return pages;
}

} // namespace

void PrintPlan::plan() {
    possible = false;
    columns = rows = 1;
    if (page.isEmpty() || section.isEmpty() || !(scale > 0))
        return;
    unitsPerPixel = scale * (25.4 / dpi) / (unitMm * mapScale);
    size = section.size() / unitsPerPixel;
    fitScale =
        mapScale * unitMm * std::max(section.width() / page.width(), section.height() / page.height()) / (25.4 / dpi);
    if (severalPages && largerThanPage()) {
        const double both = overlap();
        if (!(both >= 0) || both > page.width() / 2.0 || both > page.height() / 2.0)
            return;
        columns = pagesFor(size.width(), page.width(), both);
        rows = pagesFor(size.height(), page.height(), both);
    }
    possible = columns > 0 && rows > 0;
}

QSizeF PrintPlan::paper() const {
    return {page.width() + (page.width() - overlap()) * (columns - 1),
            page.height() + (page.height() - overlap()) * (rows - 1)};
}

// One page that is too small is cut on the right and below.
QPointF PrintPlan::margin() const {
    const QSizeF paper = this->paper();
    return {std::max(0.0, (paper.width() - size.width()) / 2), std::max(0.0, (paper.height() - size.height()) / 2)};
}

PrintPlan::Page PrintPlan::pageAt(int column, int row) const {
    const QPointF before = margin(), step(page.width() - overlap(), page.height() - overlap());
    const QPointF corner(column * step.x(), row * step.y()); // of this page, on all of them
    const QRectF drawn = QRectF(before, size) & QRectF(corner, QSizeF(page));
    return {drawn.translated(-corner).toRect() & QRect({}, page),
            section.topLeft() + (corner - before) * unitsPerPixel};
}
