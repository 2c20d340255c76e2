#include "rivycmd/plot/PlotFrm.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/store/Lagra.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/OpenSheet.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/PlotHant.h"
#include "rivycmd/plot/PlotKomm.h"
#include "rivycmd/plot/Plotface.h"

using P = AnvParaType;

namespace {

QString mm(double value) {
    return Numbers::formatFixed(value, 0);
}

// The map's own scales again, also after an error.
class SymbolScaleScope {
public:
    explicit SymbolScaleScope(const std::array<double, 3>& scales) : before_(RivData::SymbolFactors()) {
        auto& factors = RivData::SymbolFactors();
        factors[0] = scales[0];
        factors[3] = scales[1];
        factors[2] = scales[2];
    }
    ~SymbolScaleScope() { RivData::SymbolFactors() = before_; }
    SymbolScaleScope(const SymbolScaleScope&) = delete;
    SymbolScaleScope& operator=(const SymbolScaleScope&) = delete;

private:
    std::array<double, 4> before_;
};

// A batch goes on after the plot: with the map's own symbology, and without the plot's sheets in the store.
class OwnSymbologyScope {
public:
    explicit OwnSymbologyScope(bool changed) : changed_(changed) {}
    ~OwnSymbologyScope() {
        if (changed_)
            DefFiler::LoadManerForMap();
    }
    OwnSymbologyScope(const OwnSymbologyScope&) = delete;
    OwnSymbologyScope& operator=(const OwnSymbologyScope&) = delete;

private:
    bool changed_;
};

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
    if (key != QLatin1String("RENSA_FONTNAMN"))
        return Key::TakesValues;
    para_.fonts = {};
    return Key::Complete;
}

SettingsHooks::Value PlotRun::value(const QString& key, const QString& value, int number) {
    if (key == QLatin1String("BASKAT") && !KommTolk::LoadBaseMap())
        return {.ok = false};
    return PlotKomm::HandlePlotKey(para_, key, value, number);
}

QStringList PlotRun::description() const {
    return {QStringLiteral("Karta:      ") + ProjUtil::ActiveProject().mapName,
            QStringLiteral("Delblad:    ") + sheetsText(para_.sheets),
            QStringLiteral("Utbredning: ") + FrmUtbre::KapRektName(para_.extent).trimmed(),
            QStringLiteral("Format:     ") + PlotKomm::DescribePlotSettings(para_, 'f')};
}

// ---- the run ----

QString PlotRun::missing() const {
    QString text;
    if (para_.toFile && para_.folder.isEmpty())
        text += QStringLiteral(" Utkatalog");
    if (para_.viaPlotLog && para_.plotLog.isEmpty())
        text += QStringLiteral(" Plotlogfil");
    if (para_.maner.isEmpty() && DefFiler::ManerPath(false).isEmpty())
        text += QStringLiteral(" Manerfil");
    if (text.isEmpty() && !para_.toFile && para_.format != P::HpGl && para_.format != P::PostScript)
        text = QStringLiteral("Parametrar");
    return text;
}

bool PlotRun::mapHeldOpen() const {
    const MapState& map = RivData::map();
    return (para_.sheets.kind == TDelbladUrval::Current || para_.sheets.kind == TDelbladUrval::None) &&
           RivWUtil::IsOpenMap(ProjUtil::SheetFileName(map.row, map.column));
}

void PlotRun::loadSheets() {
    if (!RivUrval::LoadSelectedSheets(true, para_.sheets))
        throw PlotError(QStringLiteral("Delblad kunde ej läsas in"));
    Lagra::SetChanged(false);
    if (para_.sheets.count == 0)
        throw PlotError(QStringLiteral("Inga delblad hittades."));
}

MapRect PlotRun::plotWindow() const {
    if (para_.extent.kind == 'M' || para_.extent.kind == 'U') {
        const Box box = BlockLib::MapExtent(para_.extent.kind == 'M');
        return box.empty() ? MapRect{} : MapRect{double(box.x0), double(box.y0), double(box.x1), double(box.y1)};
    }
    const auto [rect, error] = FrmUtbre::ComputeKapRect(para_.extent);
    if (!error.isEmpty())
        throw PlotError(error);
    return rect;
}

void PlotRun::writeParameters() {
    RunReport& page = report();
    const MapRect& window = Plotface::state().window;
    const double unit = RivData::UnitMm() * RivData::MapScale() / para_.scale;
    const PlotHant::Size size = PlotHant::OutputSize();
    const bool raster = para_.format == P::Raster;
    const auto out = [&](double length, double most) {
        if (!raster)
            return mm(length);
        return mm((most > 0 && most < length ? most : length) / para_.pixelMm);
    };
    QStringList scales;
    for (const double scale : para_.symbolScales)
        scales += Numbers::formatFixed(scale, 2);
    const QStringList head = description();
    for (const QString& line : head.first(3))
        page.add(line);
    page.add(QStringLiteral("    Kartan: %1 * %2 mm")
                 .arg(mm((window.x1 - window.x0) * unit), mm((window.y1 - window.y0) * unit)));
    page.add(QStringLiteral("        Ut: %1 * %2%3%4")
                 .arg(out(size.width, para_.maxWidth), out(size.height, para_.maxHeight),
                      raster ? QStringLiteral(" pixlar") : QStringLiteral(" mm"),
                      Plotface::state().upright ? QString() : QStringLiteral(" Liggande")));
    page.add(QStringLiteral("     Skala: 1:%1 (%2)").arg(mm(para_.scale), scales.join(u' ')));
    page.add(head[3]);
    page.add(para_.toFile ? QStringLiteral("Utkatalog:  ") + para_.folder
                          : QStringLiteral("Skrivare:  ") + para_.printer);
    page.add(QStringLiteral("Skapade filer via ") +
             (para_.viaPlotLog
                  ? QStringLiteral("plotlog: ") + para_.plotLog
                  : QStringLiteral("manér: ") + (para_.maner.isEmpty() ? DefFiler::ManerPath(false) : para_.maner)));
}

void PlotRun::work() {
    if (const QString text = missing(); !text.isEmpty())
        throw PlotError(text);
    // What this program cannot plot yet is said before anything is made.
    if (para_.format == P::Metafile)
        throw PlotError(PlotKomm::DescribePlotSettings(para_, 'f') +
                        QStringLiteral(" finns inte i det här programmet ännu"));

    const QString maner =
        para_.maner.isEmpty() ? DefFiler::ManerPath() : ProjUtil::SettingsFilePath(QStringLiteral("M_"), para_.maner);
    const OwnSymbologyScope symbology(!para_.maner.isEmpty());
    if (!LagraMan::LoadManer(maner))
        throw PlotError(QStringLiteral("Kunde ej läsa in manerfil: ") +
                        (para_.maner.isEmpty() ? DefFiler::ManerPath(false) : para_.maner));
    const SymbolScaleScope scales(para_.symbolScales);
    std::optional<StoreScope> sheets;
    if (!mapHeldOpen()) {
        if (!closeOpenMap())
            throw PlotError(QStringLiteral("Kartan är öppen"));
        sheets.emplace();
        loadSheets();
    }
    const MapRect window = plotWindow();
    if (!(window.x0 + 2 < window.x1 && window.y0 < window.y1))
        throw PlotError(QStringLiteral(" utbredning"));
    const Box map = BlockLib::MapExtent(true);
    if (window.x0 > map.x1 || window.x1 < map.x0 || window.y0 > map.y1 || window.y1 < map.y0)
        report().add(QStringLiteral("OBS!! Kartan har inget att rita i utbredningen."));

    Plotface::state().para = para_;
    const auto pages = PlotHant::PreparePages(window);
    writeParameters();
    PlotHant::PreparePlot();
    LagraKod::SetupAttributeCodes('P', RivUrval::FirstSheetNumber(RivUrval::SelectionValueText(para_.sheets)));
    for (const PlotHant::Page& page : pages) {
        PlotHant::ComputeTransform(page.window, window);
        para_.viaPlotLog ? PlotHant::PlotViaLog(page) : PlotHant::PlotFilms(page, true);
    }
}
