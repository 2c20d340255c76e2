// Plots as Encapsulated PostScript, in colour or as one film: hundredths of a millimetre at the map's scale, the page
// scaled to the plot's.
#pragma once

#include "rivycmd/plot/PlotUt.h"
#include "rivycmd/plot/TPlotDriver.h"

#include <array>

class PlotPost : public TPlotDriver {
public:
    PlotPost();

    void BeginPlot(const QString& name, const PlotSheet& sheet) override;
    void EndPlot() override;
    void PenTo(Step step, PointD p) override;
    void StrokePath() override;
    void ArcTo(PointD end, PointD centre) override;
    void DrawText(const PlotText& text) override;
    void DrawWideText(const PlotText& text) override;
    void FillPath() override;
    bool CutsTexts() const override { return true; }

private:
    struct Point {
        qint64 x = 0, y = 0;
    };

    void put(const QByteArray& text) { line_ += text; }
    void endLine();
    void line(const QByteArray& text);
    void point(Point p);
    void startPath(); // at the place of the last move
    void tellPen(bool forText);
    void prolog();
    void fontProlog();
    void text(const PlotText& text, const QByteArray& show);

    PlotUt output_;
    QByteArray line_;
    int points_ = 0; // in the open path
    bool moved_ = false;
    Point last_;
    int font_ = -1; // style code in force
    double size_ = -1;
    std::array<bool, 10> fonts_{}; // that the prolog has defined
};
