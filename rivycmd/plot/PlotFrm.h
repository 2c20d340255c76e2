// The run of letter P: draws the map, or some of its sheets, into plot files or straight to a printer. See PlotKomm.h
// for its settings file.
#pragma once

#include "maplib/state/RivData.h"
#include "rivycmd/cmd/Run.h"
#include "rivycmd/plot/AnvParaType.h"

namespace PlotFrm {
void RunPlot(const QString& spec, const QStringList& arguments);
}

class PlotRun : public Run {
public:
    PlotRun(const QString& spec, const QStringList& arguments);

    // Finds the map and its definitions; false after a report.
    bool prepare();

    QString caption() const override { return QStringLiteral("Plot"); }
    QString defaultLog() const override { return QStringLiteral("PLOT.LOG"); }
    QStringList description() const override;

    Key startKey(const QString& key) override;
    Value value(const QString& key, const QString& value, int number) override;

protected:
    void work() override;

private:
    QString missing() const;  // what the settings lack, "" when nothing
    bool mapHeldOpen() const; // the selection is the sheet that this program has open
    void loadSheets();
    MapRect plotWindow() const; // map units
    void writeParameters();     // on the page

    AnvParaType para_;
};
