#include "maplib/dialogs/extents/ExtractPicture.h"

#include <QMouseEvent>
#include <QPainter>

ExtractPicture::ExtractPicture(QWidget* parent) : QWidget(parent) {
    setMinimumSize(240, 240);
}

QRectF ExtractPicture::place(const Box& box) const {
    constexpr double margin = 6;
    const double across = std::max(1.0, double(extent.x1) - extent.x0),
                 down = std::max(1.0, double(extent.y1) - extent.y0),
                 scale = std::min((width() - 2 * margin) / across, (height() - 2 * margin) / down);
    return {margin + (double(box.x0) - extent.x0) * scale, margin + (double(box.y0) - extent.y0) * scale,
            (double(box.x1) - box.x0) * scale, (double(box.y1) - box.y0) * scale};
}

void ExtractPicture::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Qt::white);
    if (extent.empty())
        return;
    painter.setPen(QPen(Qt::lightGray, 1, Qt::DashLine));
    painter.drawRect(place(extent));
    if (chosen >= 0 && std::size_t(chosen) < extracts.size() && extracts[std::size_t(chosen)])
        painter.fillRect(place(*extracts[std::size_t(chosen)]), Qt::cyan);
    painter.setPen(QPen(Qt::black, 1));
    for (const auto& extract : extracts)
        if (extract)
            painter.drawRect(place(*extract));
    painter.setPen(QPen(Qt::black, 3));
    if (given)
        painter.drawRect(place(*given));
}

void ExtractPicture::mousePressEvent(QMouseEvent* event) {
    int found = -1;
    double smallest = 0;
    for (std::size_t i = 0; i < extracts.size(); ++i)
        if (const QRectF place = extracts[i] ? this->place(*extracts[i]) : QRectF(); place.contains(event->position()))
            if (const double size = place.width() * place.height(); found < 0 || size < smallest) {
                found = int(i);
                smallest = size;
            }
    if (found >= 0 && clicked)
        clicked(found);
}
