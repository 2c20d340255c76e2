// How a section of the map comes onto paper: one page, or up to 100 x 100 that overlap. Lengths on paper are the
// printer's pixels within its printable area, places in the map are internal units.
#pragma once

#include <QPointF>
#include <QRect>
#include <QRectF>
#include <QSizeF>

struct PrintPlan {
    static constexpr int mostPages = 100; // along each side

    // What is asked for.
    QRectF section; // map units
    QSize page;     // printable area
    double dpi = 600;
    double scale = 10000; // denominator
    bool severalPages = false;
    double overlapMm = 10;
    // The map's own.
    double unitMm = 0.01, mapScale = 10000;

    // What comes of it.
    bool possible = false;
    double unitsPerPixel = 1; // map units a printer pixel
    QSizeF size;              // the section on paper
    double fitScale = 0;      // at which it just fills the page
    int columns = 1, rows = 1;

    struct Page {
        QRect place;    // what is drawn of the page
        QPointF origin; // the map point on the page's corner (0, 0)
    };
    void plan();
    Page pageAt(int column, int row) const; // from 0
    bool smallerThanPage() const { return size.width() < page.width() - 1 && size.height() < page.height() - 1; }
    bool largerThanPage() const { return size.width() > page.width() + 1 || size.height() > page.height() + 1; }
    double millimetres(double pixels) const { return pixels / dpi * 25.4; }
    QSizeF paper() const;   // all pages laid side by side
    QPointF margin() const; // of the section on them; nothing below 0
    double overlap() const { return severalPages && largerThanPage() ? overlapMm * dpi / 25.4 : 0; }
};
