// What a person chooses for a plot: sheets, extent, symbology and scale, the settings of format, layout and fonts, and
// where it goes. The sizes on paper follow every choice.
#pragma once

#include "maplib/dialogs/Faults.h"
#include "rivycmd/cmd/window/RunPage.h"
#include "rivycmd/plot/PlotFrm.h"

class QComboBox;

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
    void FillSettingsList(char letter); // its own settings first, then the files that have others
    void FillPlotLogList();
    void ComboBoxSettingsChange(char letter, int item);
    void ButtonInstallningarClick(char letter);
    void UpdateControls();
    QString showSizes(); // what is wrong
    QComboBox* combo(char letter) const;
    QStringList section(char letter) const;

    std::unique_ptr<Ui::PlotFrm> ui_;
    PlotRun& run_;
    PlotSettings settings_;
    QString missing_, plotLogKind_;
    Faults faults_;
    bool filling_ = false;
};
