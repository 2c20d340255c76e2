#include "rivycmd/cmd/RunTable.h"
#include "rivycmd/plot/PlotFrm.h"

void add_plot_runs() {
    Runs::add({'P', QStringLiteral("PLOT"), PlotFrm::RunPlot});
}
