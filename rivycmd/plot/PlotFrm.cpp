#include "rivycmd/plot/PlotFrm.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/LongRun.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/PlotHant.h"
#include "rivycmd/plot/PlotKomm.h"
#include "rivycmd/plot/PlotUt.h"
#include "rivycmd/plot/Plotface.h"
#include "rivycmd/plot/SheetMerge.h"

using P = AnvParaType;

namespace {

QString mm(double value) {
    return Numbers::formatFixed(value, 0);
}

} // namespace

void PlotFrm::RunPlot(const QString& spec, const QStringList& arguments) {
    PlotRun run(spec, arguments);
    if (run.prepare())
        run.execute();
}

PlotRun::PlotRun(const QString& spec, const QStringList& arguments) : Run('P', spec, arguments) {}

bool PlotRun::prepare() {
    if (!findMap(para_.sheets))
        return false;
    PlotKomm::LoadMapSettings(para_);
    return true;
}

// ---- the settings file ----

SettingsHooks::Key PlotRun::startKey(const QString& key) {
    return SettingsKeys::complete(PlotKomm::Keys(), para_, key) ? Key::Complete : Key::TakesValues;
}

SettingsHooks::Value PlotRun::value(const QString& key, const QString& value, int number) {
    if (key == QLatin1String("BASKAT") && !KommTolk::LoadBaseMap())
        return {.ok = false};
    if (SheetMerge::IsKey(key)) {
        keepOpen({});
        return {.ok = SheetMerge::Merge(key, value)};
    }
    return PlotKomm::HandlePlotKey(para_, key, value, number);
}

bool PlotRun::read(P& into, const QStringList& lines) {
    std::swap(para_, into);
    const auto end = KommTolk::InterpretCommandFile(letter(), {}, {}, *this, &lines);
    std::swap(para_, into);
    return end == KommTolk::End::Done;
}

QStringList PlotRun::description() const {
    const P& para = para_;
    return {QStringLiteral("Karta:      ") + ProjUtil::ActiveProject().mapName,
            QStringLiteral("Delblad:    ") + sheetsText(para.sheets),
            QStringLiteral("Utbredning: ") + FrmUtbre::KapRektName(para.extent).trimmed(),
            QStringLiteral("Format:     ") + PlotKomm::DescribePlotSettings(para, 'f')};
}

QString PlotRun::missing(const P& para) {
    QString text;
    if (para.toFile && para.folder.isEmpty())
        text += QStringLiteral(" Utkatalog");
    if (para.viaPlotLog && PlotKomm::PlotLog(para).isEmpty())
        text += QStringLiteral(" Plotlogfil");
    if (para.maner.isEmpty() && DefFiler::ManerPath(false).isEmpty())
        text += QStringLiteral(" Manerfil");
    if (text.isEmpty() && !para.toFile && para.format != P::HpGl && para.format != P::PostScript)
        text = QStringLiteral("Parametrar");
    return text;
}

// ---- the map of a plot ----

// Its symbology, its scales and its sheets, until the scope ends. They are in a copy of the map, which a batch goes on
// with.
class PlotRun::LoadedMap {
public:
    LoadedMap(PlotRun& run, P& para) {
        const QString maner =
            para.maner.isEmpty() ? DefFiler::ManerPath() : ProjUtil::SettingsFilePath(QStringLiteral("M_"), para.maner);
        if (!LagraMan::LoadManer(maner))
            throw PlotError(QStringLiteral("Kunde ej läsa in manerfil: ") +
                            (para.maner.isEmpty() ? DefFiler::ManerPath(false) : para.maner));
        auto& factors = RivData::SymbolFactors();
        factors[0] = para.symbolScales[0];
        factors[3] = para.symbolScales[1];
        factors[2] = para.symbolScales[2];
        const MapState& map = RivData::map();
        const bool current = para.sheets.kind == TDelbladUrval::Current || para.sheets.kind == TDelbladUrval::None;
        {
            const SessionScope outside(batch_);
            if (run.keepOpen(current ? ProjUtil::SheetFileName(map.row, map.column) : QString()))
                return;
        }
        if (!RivUrval::LoadSelectedSheets(true, para.sheets))
            throw PlotError(LongRun::stopAsked() ? QStringLiteral("Plottningen avbröts")
                                                 : QStringLiteral("Delblad kunde ej läsas in"));
        if (para.sheets.count == 0)
            throw PlotError(QStringLiteral("Inga delblad hittades."));
    }

private:
    MapSession& batch_ = session();
    const std::shared_ptr<MapSession> own_ = session().copy();
    const SessionScope here_{*own_};
};

MapRect PlotRun::windowOfLoaded(const P& para) const {
    if (para.extent.kind == 'M' || para.extent.kind == 'U') {
        const Box box = BlockLib::MapExtent(para.extent.kind == 'M');
        return box.empty() ? MapRect{} : MapRect{double(box.x0), double(box.y0), double(box.x1), double(box.y1)};
    }
    const auto [rect, error] = FrmUtbre::ComputeKapRect(para.extent);
    if (!error.isEmpty())
        throw PlotError(error);
    return rect;
}

MapRect PlotRun::plotWindow(P& para) {
    if (para.extent.kind != 'M' && para.extent.kind != 'U')
        return windowOfLoaded(para);
    QStringList dependsOn{ProjUtil::MapFolder(), RivUrval::SelectionValueText(para.sheets), QChar(para.extent.kind)};
    if (para.extent.kind == 'M') {
        dependsOn += para.maner;
        for (const double scale : para.symbolScales)
            dependsOn += Numbers::formatGeneral(scale);
    }
    const QString key = dependsOn.join(u'\n');
    if (!measured_.contains(key)) {
        LongRun run(QStringLiteral("Kartan mäts"));
        const LoadedMap map(*this, para);
        measured_[key] = windowOfLoaded(para);
    }
    return measured_[key];
}

// ---- the run ----

PlotRun::Sizes PlotRun::sizes(const P& para, const MapRect& window) {
    Plotface::state().para = para;
    PlotHant::ComputeTransform(window, window);
    const double unit = RivData::UnitMm() * RivData::MapScale() / para.scale;
    const PlotHant::Size size = PlotHant::OutputSize();
    const bool raster = para.format == P::Raster;
    const auto out = [&](double length, double most) {
        if (!raster)
            return mm(length);
        return mm((most > 0 && most < length ? most : length) / para.pixelMm);
    };
    return {QStringLiteral("%1 * %2 mm").arg(mm((window.x1 - window.x0) * unit), mm((window.y1 - window.y0) * unit)),
            QStringLiteral("%1 * %2%3%4")
                .arg(out(size.width, para.maxWidth), out(size.height, para.maxHeight),
                     raster ? QStringLiteral(" pixlar") : QStringLiteral(" mm"),
                     Plotface::state().upright ? QString() : QStringLiteral(" Liggande"))};
}

void PlotRun::writeParameters(const MapRect& window) {
    RunReport& page = report();
    const P& para = para_;
    QStringList scales;
    for (const double scale : para.symbolScales)
        scales += Numbers::formatFixed(scale, 2);
    const QStringList head = description();
    for (const QString& line : head.first(3))
        page.add(line);
    const Sizes sizes = PlotRun::sizes(para, window);
    page.add(QStringLiteral("    Kartan: ") + sizes.map);
    page.add(QStringLiteral("        Ut: ") + sizes.output);
    page.add(QStringLiteral("     Skala: 1:%1 (%2)").arg(mm(para.scale), scales.join(u' ')));
    page.add(head[3]);
    page.add(para.toFile ? QStringLiteral("Utkatalog:  ") + PlotUt::placeOf(para.folder)
                         : QStringLiteral("Skrivare:  ") + para.printer);
    page.add(QStringLiteral("Skapade filer via ") +
             (para.viaPlotLog
                  ? QStringLiteral("plotlog: ") + PlotKomm::PlotLog(para)
                  : QStringLiteral("manér: ") + (para.maner.isEmpty() ? DefFiler::ManerPath(false) : para.maner)));
}

void PlotRun::work() {
    P& para = para_;
    if (const QString text = missing(para); !text.isEmpty())
        throw PlotError(text);
    // What this program cannot plot is said before anything is made.
    if (para.format == P::Metafile)
        throw PlotError(PlotKomm::DescribePlotSettings(para, 'f') + QStringLiteral(" finns inte i det här programmet"));

    const LoadedMap loaded(*this, para);
    const MapRect window = windowOfLoaded(para);
    if (!(window.x0 + 2 < window.x1 && window.y0 < window.y1))
        throw PlotError(QStringLiteral(" utbredning"));
    const Box map = BlockLib::MapExtent(true);
    if (window.x0 > map.x1 || window.x1 < map.x0 || window.y0 > map.y1 || window.y1 < map.y0)
        report().add(QStringLiteral("OBS!! Kartan har inget att rita i utbredningen."));

    writeParameters(window);
    const auto pages = PlotHant::PreparePages(window);
    PlotHant::PreparePlot();
    LagraKod::SetupAttributeCodes(RivUrval::FirstSheetNumber(RivUrval::SelectionValueText(para.sheets)));
    for (const PlotHant::Page& page : pages) {
        PlotHant::ComputeTransform(page.window, window);
        para.viaPlotLog ? PlotHant::PlotViaLog(page) : PlotHant::PlotFilms(page, allFilms);
    }
}
