// The view of the map window: which part of the map is seen and how large, and the picture it is seen in. Knows no
// widget. Window points are logical pixels from the map area's upper left corner; map points are internal units. The
// old picture moves and stretches at once; whoever owns the view asks pictureToDraw() after each change, has it drawn
// behind, and hands it over with setPicture().
#pragma once

#include "maplib/draw/MapPicture.h"

#include <QPointF>
#include <QRectF>

class Graf {
public:
    // ---- what may be seen ----
    void setWindow(QSize size, double pixelRatio); // a minimised window keeps the last size
    QSize window() const { return window_; }
    // The rectangle that the user has chosen, shifted and trimmed into the sheet. Scrolling ends at its edges.
    void FitRitarea(const Box& rectangle, const Box& sheet);
    const Box& rectangle() const { return rectangle_; }
    void setMegapixels(int most) { megapixels_ = most; } // 1 to 8: how fine the whole rectangle is drawn
    int megapixels() const { return megapixels_; }

    // ---- scale: map units a window pixel ----
    int baseDivisor() const;                           // at which the rectangle has no more than the megapixels
    double FitZoom() const;                            // at which the whole rectangle is seen
    double unitsPerPixel() const;                      // now
    int zoom() const { return zoom_; }                 // 2: half as large as the picture was drawn, -2: twice
    bool IsZoomed() const { return zoom_ != 1; }       // a new picture would be better
    void ApplyZoom(double unitsPerPixel, Node corner); // `corner` comes to the upper left, as far as the edges let it
    void SetMagnification(double unitsPerPixel, Node centre);
    // About a window point, the middle without one. False: there is no further step.
    bool ZoomStep(bool in, std::optional<QPointF> about = {});
    void RedrawAtZoom(); // the scale of the moment becomes that of the next picture

    // ---- place ----
    void CenterOn(Node at);
    bool ScrollWindow(double dx, double dy);  // window pixels; false at the edge
    QPointF EdgeScrollStep(QPointF at) const; // how far to scroll for a pointer near an edge
    struct Range {                            // window pixels
        int position = 0, visible = 0, whole = 0;
    };
    Range range(Qt::Orientation way) const;
    void scrollTo(Qt::Orientation way, int position);

    QPointF toMap(QPointF window) const;
    Node ScreenToMap(QPointF window) const; // the nearest map point within the rectangle
    QPointF WindowToScreen(QPointF map) const;
    QPointF WindowToScreen(Node map) const { return WindowToScreen(QPointF(map.x, map.y)); }
    QRectF onScreen(const Box& map) const {
        return {WindowToScreen(Node{map.x0, map.y0}), WindowToScreen(Node{map.x1, map.y1})};
    }
    Box visible() const;
    bool MapPointVisible(Node at) const { return visible().contains(at); }

    // "1:5000": rounded as people say scales. `groundMetres` of a map unit.
    static int RoundScale(double unitsPerPixel, double groundMetres, double pixelsPerInch);

    // ---- the picture ----
    // What to draw next; nothing while the picture that is there or under way will do. `again`: the map has changed.
    std::optional<MapPicture::View> pictureToDraw(bool again = false);
    // Of the picture that is there, what shows the box. Nothing: the whole is to be drawn.
    std::optional<MapPicture::Part> partToDraw(const Box& changed) const;
    const MapPicture::View& pictureView() const { return picture_.view; }
    void setPicture(const QImage& picture, const MapPicture::View& view, bool whole);
    void forgetPicture(); // and what was asked for
    void clearPicture();  // white until the next one
    bool hasPicture() const { return !picture_.image.isNull(); }
    void paint(QPainter& painter) const;                                    // white where there is no picture yet
    void paintUnder(QPainter& painter, const MapPicture::View& view) const; // the same beneath another picture

private:
    struct Shown {
        QImage image;
        MapPicture::View view;
    };
    void keepInside();
    QRectF placeOf(const Shown& shown) const; // in the screen's own pixels, from the window's corner
    void paint(QPainter& painter, const Shown& shown) const;

    QSize window_{800, 600};
    double ratio_ = 1;
    Box rectangle_{0, 0, 4096, 4096};
    int megapixels_ = 4;
    double divisor_ = 4; // of the picture asked for last
    int zoom_ = 1;
    QPointF corner_; // the map point in the window's upper left corner
    std::optional<MapPicture::View> asked_;
    Shown picture_, parts_;
};
