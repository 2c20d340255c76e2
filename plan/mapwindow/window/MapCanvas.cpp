#include "plan/mapwindow/window/MapCanvas.h"

#include <QPaintEvent>
#include <QPainter>
#include <QPainterPath>
#include <QScrollBar>
#include <algorithm>

MapCanvas::MapCanvas(Graf& graf, QWidget* owner) : QAbstractScrollArea(owner), graf_(graf) {
    setObjectName(QStringLiteral("Karta"));
    setFrameShape(QFrame::NoFrame);
    setFocusPolicy(Qt::StrongFocus);
    viewport()->setObjectName(QStringLiteral("KartYta"));
    viewport()->setMouseTracking(true);
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    horizontalScrollBar()->setObjectName(QStringLiteral("ScrollBarH"));
    verticalScrollBar()->setObjectName(QStringLiteral("ScrollBarV"));
    setBars(true);
}

void MapCanvas::setOverlay(const QString& name, Paint paint) {
    const auto known =
        std::find_if(overlays_.begin(), overlays_.end(), [&](const auto& one) { return one.first == name; });
    if (known != overlays_.end())
        known->second = std::move(paint);
    else if (paint)
        overlays_.emplace_back(name, std::move(paint));
    viewport()->update();
}

bool MapCanvas::hasOverlay(const QString& name) const {
    return std::any_of(overlays_.begin(), overlays_.end(),
                       [&](const auto& one) { return one.first == name && one.second; });
}

// Always there or never: a bar that comes and goes would change the map's size.
void MapCanvas::setBars(bool shown) {
    bars_ = shown;
    setHorizontalScrollBarPolicy(shown ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(shown ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
}

void MapCanvas::refresh() {
    setting_ = true;
    for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()}) {
        const Graf::Range range = graf_.range(bar->orientation());
        bar->setRange(0, std::max(0, range.whole - range.visible));
        bar->setPageStep(std::max(10, range.visible - 10));
        bar->setSingleStep(10);
        bar->setValue(range.position);
    }
    setting_ = false;
    viewport()->update();
}

// Where no map can lie the window shows its own ground.
void MapCanvas::paintBeyond(QPainter& painter) const {
    if (!graf_.hasPicture())
        return;
    QPainterPath beyond;
    beyond.addRect(viewport()->rect());
    beyond.addRect(graf_.onScreen(graf_.rectangle()) & QRectF(viewport()->rect()));
    painter.fillPath(beyond, palette().window());
}

void MapCanvas::paintEvent(QPaintEvent*) {
    QPainter painter(viewport());
    graf_.paint(painter);
    paintBeyond(painter);
    for (const auto& [name, paint] : overlays_)
        if (paint) {
            painter.save();
            painter.setRenderHint(QPainter::Antialiasing);
            paint(painter);
            painter.restore();
        }
}

void MapCanvas::resizeEvent(QResizeEvent* event) {
    QAbstractScrollArea::resizeEvent(event);
    graf_.setWindow(viewport()->size(), viewport()->devicePixelRatioF());
    refresh();
    if (resized)
        resized();
}

void MapCanvas::scrollContentsBy(int, int) {
    if (setting_)
        return;
    graf_.scrollTo(Qt::Horizontal, horizontalScrollBar()->value());
    graf_.scrollTo(Qt::Vertical, verticalScrollBar()->value());
    viewport()->update();
    if (viewMoved)
        viewMoved();
}
