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

    // What the window changes.
    AnvParaType& settings() { return para_; }
    bool read(AnvParaType& into, const QStringList& lines); // of a settings file; false after a report
    static QString missing(const AnvParaType& para);        // what keeps a plot from starting, "" when nothing
    // What is plotted, in map units. Reads the sheets where the extent is theirs, once for each choice of them. Throws
    // a PlotError when there is nothing or the user stops it.
    MapRect plotWindow(AnvParaType& para);
    struct Sizes {
        QString map, output; // "412 * 530 mm"
    };
    static Sizes sizes(const AnvParaType& para, const MapRect& window);
    bool allFilms = true; // else a person is asked for each

protected:
    void work() override;

private:
    class LoadedMap;
    MapRect windowOfLoaded(const AnvParaType& para) const;
    void writeParameters(const MapRect& window); // on the page

    AnvParaType para_;
    QHash<QString, MapRect> measured_; // by what they depend on
};
