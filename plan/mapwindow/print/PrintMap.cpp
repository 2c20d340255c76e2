// The map on paper.
#include "maplib/draw/DrawingScope.h"
#include "maplib/draw/MapPicture.h"
#include "maplib/draw/PainterDriver.h"
#include "maplib/state/RivData.h"
#include "plan/mapwindow/print/FrmPrint.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/WholeFile.h"

#include <QPainter>
#include <QPdfWriter>
#include <optional>

namespace {

// On paper colours are those of the symbology, whatever the screen shows.
class PaperColours {
public:
    PaperColours() : before_(RivData::DrawOptions().colourMode) { RivData::DrawOptions().colourMode = 0; }
    ~PaperColours() { RivData::DrawOptions().colourMode = before_; }
    PaperColours(const PaperColours&) = delete;
    PaperColours& operator=(const PaperColours&) = delete;

private:
    const quint8 before_;
};

// What the window shows. A sheet that was kept as it was has the screen's colours.
std::vector<MapLayer> layersForPaper(const TVIEWFORM& window) {
    const PaperColours colours;
    std::vector<MapLayer> layers = window.layers(window.filledAreas());
    for (MapLayer& layer : layers) {
        layer.map = layer.map->copy();
        const SessionScope scope(*layer.map);
        RivData::DrawOptions().colourMode = 0;
    }
    return layers;
}

bool drawPage(QPainter& painter, const PrintPlan& plan, const PrintPlan::Page& page,
              const std::vector<MapLayer>& layers, LongRun& run) {
    painter.save();
    painter.setClipRect(page.place);
    const double units = plan.unitsPerPixel;
    const auto map = [&](int x, int y) {
        return Node{qint32(std::lround(page.origin.x() + x * units)), qint32(std::lround(page.origin.y() + y * units))};
    };
    const Box seen =
        Box::of(map(page.place.left(), page.place.top()), map(page.place.right() + 1, page.place.bottom() + 1));
    if (const auto& under = ViewMain::drawing().under)
        if (const MapPicture::Paint paint = under())
            paint(painter, {plan.page, units, map(0, 0), true});
    const DrawingScope keep;
    RitaText::state().fontForced = RitaText::state().rotatedFont = true; // as on the screen, outlines too
    const Node corner = map(0, 0);                                       // texts are asked whether they lie in the view
    Grafikli::SetViewReal(false, page.place.left(), page.place.top(), page.place.right(), page.place.bottom(), units,
                          corner.x, corner.y);
    bool whole = true;
    {
        PainterDriver driver(painter, {units, page.origin, seen}); // its last line comes with its end
        Grafikli::SetDriver(&driver);
        for (const MapLayer& layer : layers)
            whole = whole && layer.paint([&run] { return run.step(); });
        Grafikli::SetDriver(nullptr);
    }
    painter.restore();
    return whole;
}

} // namespace

bool FrmPrint::print(QPrinter& printer, const PrintPlan& plan, const TVIEWFORM& window) {
    const std::vector<MapLayer> layers = layersForPaper(window);
    const QString title = QStringLiteral("Ritvy");
    printer.setDocName(title);
    // A printer that writes a PDF says nothing of a full disk, and has the old file destroyed by then.
    std::optional<WholeFile> file;
    std::optional<QPdfWriter> pdf;
    if (printer.outputFormat() == QPrinter::PdfFormat) {
        pdf.emplace(&file.emplace(printer.outputFileName()));
        pdf->setTitle(title);
        pdf->setResolution(printer.resolution());
        pdf->setPageLayout(printer.pageLayout());
    }
    QPagedPaintDevice& paper = pdf ? static_cast<QPagedPaintDevice&>(*pdf) : printer;
    QPainter painter;
    if (!painter.begin(&paper)) {
        ShowError(QStringLiteral("Skrivaren tar inte emot utskriften."));
        return false;
    }
    LongRun run(QStringLiteral("Skriver ut"));
    for (int row = 0; row < plan.rows; ++row)
        for (int column = 0; column < plan.columns; ++column) {
            if (plan.columns * plan.rows > 1)
                run.setText(QStringLiteral("Skiver ut %1,%2  (%3,%4)")
                                .arg(column + 1)
                                .arg(row + 1)
                                .arg(plan.columns)
                                .arg(plan.rows));
            if ((row > 0 || column > 0) && !paper.newPage()) {
                ShowError(QStringLiteral("Skrivaren tar inte emot utskriften."));
                return false;
            }
            if (!drawPage(painter, plan, plan.pageAt(column, row), layers, run)) {
                if (!pdf)
                    printer.abort();
                return false;
            }
        }
    if (!painter.end())
        return false;
    pdf.reset();
    if (!file || file->commit())
        return true;
    ShowError(QStringLiteral("%1 kan inte sparas. %2").arg(printer.outputFileName(), file->error()));
    return false;
}
