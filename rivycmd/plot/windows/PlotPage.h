// What a person chooses for a plot: sheets, extent, symbology and scale, the settings of format, layout and fonts, and
// where it goes. The sizes on paper follow every choice.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "rivycmd/cmd/window/RunPage.h"
#include "rivycmd/cmd/window/SectionLists.h"
#include "rivycmd/plot/PlotFrm.h"

namespace Ui {
class PlotFrm;
}

class PlotPage : public RunPage {
public:
    explicit PlotPage(PlotRun& run);
    ~PlotPage() override;
    QString missing() const override { return missing_; }
    bool confirmStart(const QString& caption) override;
    void take() override;
    QStringList settings() const override;
    QString helpTopic() const override { return QStringLiteral("Plot_meny"); }

private:
    void ShowSettings();
    void FillPlotLogList();
    void UpdateControls();
    QString showSizes(); // what is wrong

    std::unique_ptr<Ui::PlotFrm> ui_;
    PlotRun& run_;
    AnvParaType para_;
    std::unique_ptr<SectionLists> lists_; // format, layout and fonts
    QString missing_, plotLogKind_;
    Faults faults_;
    bool filling_ = false;
};
