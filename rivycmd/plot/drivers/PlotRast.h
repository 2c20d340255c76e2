// Plots as a picture with a world file. The map draws straight onto bitmaps, with its own routines: one band of the
// picture after the other when it is large.
#pragma once

#include "maplib/draw/Surface.h"
#include "rivycmd/plot/TPlotDriver.h"
#include "rivycmd/plot/imagewriters/ImageWriter.h"

#include <memory>
#include <vector>

class PlotRast : public TPlotDriver {
public:
    // Colours for pictures of 8 bits and fewer, white first.
    explicit PlotRast(QList<QRgb> palette) : palette_(std::move(palette)) {}

    void BeginPlot(const QString& name, const PlotSheet& sheet) override;
    void EndPlot() override;
    void PenTo(Step, PointD) override {}
    void StrokePath() override {}
    void ArcTo(PointD, PointD) override {}
    void DrawText(const PlotText&) override {}
    void DrawWideText(const PlotText&) override {}
    void FillPath() override {}
    void BeginLayout() override; // the map ends at its window
    bool NextBand() override;

    static void setBandPixels(qint64 pixels); // how much is drawn at once; for tests

private:
    void startBand();
    void writeBand();
    void writeWorldFile();

    QList<QRgb> palette_;
    QString path_; // without extension
    std::unique_ptr<ImageWriter> writer_;
    std::unique_ptr<Surface> band_;
    PointD corner_;                           // north-west of the picture, map units
    int width_ = 0, height_ = 0, margin_ = 0; // pixels of the picture
    int times_ = 1;                           // drawn pixels a pixel, each way
    int from_ = 0, to_ = 0;                   // rows of the picture in the band
    double unitsPerPixel_ = 1;                // of a drawn one
};
