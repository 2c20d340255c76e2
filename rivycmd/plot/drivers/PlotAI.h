// Plots as Illustrator 7 documents: layers, painted paths, compound paths for areas with holes, and texts that stay
// texts. Written in points.
#pragma once

#include "rivycmd/plot/PlotUt.h"
#include "rivycmd/plot/TPlotDriver.h"

class PlotAI : public TPlotDriver {
public:
    PlotAI();
    // The PostScript name of the font that the receiver is to use; empty when this machine does not know it.
    static QByteArray FontName(const QString& family, bool italic, bool bold);
    static constexpr char otherFont[] = "ArialMT"; // in place of such a one

    void BeginPlot(const QString& name, const PlotSheet& sheet) override;
    void EndPlot() override;
    void PenTo(Step step, PointD p) override;
    void StrokePath() override;
    void ArcTo(PointD end, PointD centre) override;
    void DrawText(const PlotText& text) override;
    void DrawWideText(const PlotText& text) override { DrawText(text); }
    void FillPath() override;
    void NewLayer(const QString& line) override;

private:
    void line(const QByteArray& text);
    void setting(const QByteArray& text);
    void openLayer();
    void tellColour();
    void tellPen();
    void circle(PointD centre, double radius, bool filled);

    PlotUt output_;
    QByteArray layerName_, layerAttributes_;
    bool layerPending_ = false, layerOpen_ = false;
    int points_ = 0, rings_ = 0; // of the open path; painted ones of the area
    bool moved_ = true;
    PointD last_;
    QByteArray area_; // of several rings, until all are known
    QByteArray font_; // in force, with its size
};
