// Plots for pen plotters (HP-GL: pens and strokes) and for devices that know HP-GL/2, with pen widths, colours, arcs
// and filled polygons. Device units are 0.025 mm. Texts come as strokes.
#pragma once

#include "rivycmd/plot/PlotUt.h"
#include "rivycmd/plot/TPlotDriver.h"

class PlotHpgl : public TPlotDriver {
public:
    PlotHpgl();

    void BeginPlot(const QString& name, const PlotSheet& sheet) override;
    void EndPlot() override;
    void PenTo(Step step, PointD p) override;
    void StrokePath() override;
    void ArcTo(PointD end, PointD centre) override;
    void DrawText(const PlotText&) override {}
    void DrawWideText(const PlotText&) override {}
    void FillPath() override;

private:
    struct Point {
        qint64 x = 0, y = 0;
        friend bool operator==(Point, Point) = default;
    };
    static Point rounded(PointD p);
    static QByteArray text(Point p);

    void command(const QByteArray& text); // after the end of an open list
    void tellPen();
    void start(Point at); // of a stroke or a polygon's ring

    PlotUt output_;
    bool open_ = false;    // a PD list that may go on
    bool moved_ = true;    // the pen is not at last_ yet
    bool polygon_ = false; // has its first ring
    int points_ = 0;       // in the open list
    Point last_;
};
