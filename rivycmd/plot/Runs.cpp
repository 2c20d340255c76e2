#include "rivycmd/cmd/RunTable.h"
#include "rivycmd/cmd/window/RunPage.h"
#include "rivycmd/plot/PlotFrm.h"
#include "rivycmd/plot/windows/PlotFIns.h"
#include "rivycmd/plot/windows/PlotPage.h"

void add_plot_runs() {
    Runs::add({'P', QStringLiteral("PLOT"), PlotFrm::RunPlot});
    addRunWindows(
        {'P',
         [](Run& run) -> std::unique_ptr<RunPage> { return std::make_unique<PlotPage>(static_cast<PlotRun&>(run)); },
         PlotFIns::EditSettingsFile});
}
