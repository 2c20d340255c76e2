// The map area of the map window: scroll bars, the visible part of the picture, and over it the layers that marks,
// rectangles, rubber bands and cursors are. Nothing that lies over the map is ever in its picture.
#pragma once

#include "plan/mapedit/view/Graf.h"

#include <QAbstractScrollArea>
#include <QKeyEvent>
#include <QWheelEvent>
#include <functional>

class MapCanvas : public QAbstractScrollArea {
public:
    using Paint = std::function<void(QPainter&)>; // at window points, Graf::WindowToScreen()

    MapCanvas(Graf& graf, QWidget* owner);
    void setOverlay(const QString& name, Paint paint); // {}: nothing any more; later names lie above
    bool hasOverlay(const QString& name) const;
    void setBars(bool shown);
    bool bars() const { return bars_; }
    void refresh();                  // the view has moved or its picture has come
    std::function<void()> viewMoved; // by a scroll bar
    std::function<void()> resized;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void wheelEvent(QWheelEvent* event) override { event->ignore(); } // the window's
    void keyPressEvent(QKeyEvent* event) override { event->ignore(); }

private:
    void paintBeyond(QPainter& painter) const;

    Graf& graf_;
    std::vector<std::pair<QString, Paint>> overlays_;
    bool bars_ = true, setting_ = false;
};
