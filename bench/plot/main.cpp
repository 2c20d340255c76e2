// A sheet of a million nodes as plot files, whole programs from start to finished file, beside the time in which
// QPdfWriter writes the same polygons and lines; and what samples of all codes cost beside one redraw.
#include "bench/LargeSheet.h"
#include "bench/Program.h"
#include "bench/Seconds.h"
#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/SheetFile.h"
#include "maplib/symbology/ManerFile.h"
#include "platform/base/Files.h"
#include "platform/base/Text.h"

#include <QApplication>
#include <QDir>
#include <QPainter>
#include <QPainterPath>
#include <QPdfWriter>
#include <QTemporaryDir>
#include <cstdio>

namespace {

const QString installation = QStringLiteral(GRANSYN_HOME_DIR);

QPolygonF polyline(const Nodes& nodes) {
    QPolygonF all;
    for (const Node& node : nodes)
        all << QPointF(node.x, node.y);
    return all;
}

void writePdf(const QString& file) {
    QPdfWriter pdf(file);
    pdf.setPageSize(QPageSize(QSizeF(1200, 1200), QPageSize::Millimeter));
    pdf.setPageMargins({});
    QPainter painter(&pdf);
    painter.scale(double(pdf.width()) / LargeSheet::side, double(pdf.width()) / LargeSheet::side);
    for (int code = 0; code < 10; ++code) {
        painter.setPen(QPen(Qt::darkGray, 20));
        painter.setBrush(QColor::fromHsv(code * 36, 80, 220));
        for (const Area& stand : mapStore().areas(code))
            for (const auto& ring : stand.rings)
                painter.drawPolygon(polyline(ring.nodes));
        painter.setBrush(Qt::NoBrush);
        painter.setPen(QPen(Qt::black, 17));
        for (const Line& line : mapStore().lines(code))
            painter.drawPolyline(polyline(line.nodes));
    }
}

double redraw() {
    constexpr int pixels = 2000;
    Surface surface(pixels, pixels);
    const Grafikli::Scope keep;
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, pixels - 1, pixels - 1, double(LargeSheet::side) / pixels, 0, 0);
    Grafikli::SetSmooth(false);
    return processorSeconds(3, [&] {
        surface.setInk(0xffffffffu);
        surface.fillRect(0, 0, surface.width(), surface.height());
        Uppritni::RedrawMap(true);
    });
}

int samples() {
    int count = 0;
    QPixmap list(300, 20);
    QPainter painter(&list);
    for (int type = 0; type < Codes::types; ++type)
        for (const int code : FrmGetOb::ListCodes(ObjectType(type), FrmGetOb::Defined)) {
            FrmGetOb::DrawCodeItem(painter, ObjectType(type), code, list.rect());
            ++count;
        }
    return count;
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication app(argc, argv);
    const QTemporaryDir home;
    qputenv("GRANSYN_HOME", home.path().toLocal8Bit());
    const auto at = [&home](const QString& name) { return home.filePath(name); };
    for (const QString& folder :
         {QString(), QStringLiteral("RITVY.UBE"), QStringLiteral("Ekbacken"), QStringLiteral("fonts")}) {
        QDir().mkpath(at(folder));
        for (const QFileInfo& file : QDir(installation + u'/' + folder).entryInfoList(QDir::Files))
            if (!file.isExecutable())
                QFile::copy(file.filePath(), at(folder) + u'/' + file.fileName());
    }
    LargeSheet::symbology();
    const int nodes = LargeSheet::sheet();
    RivData::map().wide = true;
    sheetFile().setPath(at(QStringLiteral("Ekbacken/Ekba0101.KAR")));
    const QString maner = at(QStringLiteral("RITVY.UBE/M_SKOG.INS"));
    const QByteArray delivered = Files::readAll(maner).value_or(QByteArray());
    if (!LagraFil::SaveMap() || !Files::writeAll(maner, ManerFile::write(*LagraMan::Set())))
        return 1;

    const QString program = installation + QStringLiteral("/rivycmd");
    const auto job = [&](const char* name, const QString& settings) {
        Text::writeLines(at(QStringLiteral("RITVY.UBE/") + QLatin1String(name) + QStringLiteral(".INS")),
                         settings.split(u'\n'));
        Cost best{1e9, 0, 1e9, 0};
        for (int i = 0; i < 3; ++i)
            if (const Cost cost = run({program, QLatin1String(name)}); cost.processor < best.processor)
                best = cost;
        return best;
    };
    const double pdf = processorSeconds(3, [&] { writePdf(at(QStringLiteral("karta.pdf"))); });
    const Cost counted = job("K_BANK", QStringLiteral("#KARTA ;\nBASKAT: Ekbacken FILVAL: '0101' SELEKT: E -\n"
                                                      "#FUNKTIONER ;\nKOLLAOBJEKT: 'Nej'\nSTARTDIREKT:"));
    std::printf("%d nodes; QPdfWriter %.2f s; KOLLAOBJEKT %.0f MB\n", nodes, pdf, counted.megabytes);
    const struct {
        const char *name, *format;
        int points;
        double limit;
    } plots[]{{"EPS", "PostScript_Farg", 100000, 1},
              {"Illustrator", "AI", 100000, 1},
              {"HP-GL/2", "HPGL/2 MedCmykFarg: J", 100000, 1},
              {"EPS by strokes", "PostScript_Farg", 10, 6}};
    for (const auto& [name, format, points, limit] : plots) {
        const Cost cost = job("P_BANK", QStringLiteral("#FORMAT ;\nUTFORMAT: %1 MaxKoord: %2\n#KARTA ;\n"
                                                       "BASKAT: Ekbacken FILVAL: '0101'\n#UTKORNING ;\n"
                                                       "TillFil: J 'PLOTFILE'\nSTARTDIREKT:")
                                            .arg(QLatin1String(format))
                                            .arg(points));
        std::printf("%-15s %.2f s: %.2f of QPdfWriter (at most %.0f); %.0f MB: %.2f of KOLLAOBJEKT (at most 1.1), "
                    "exit code %d\n",
                    name, cost.processor, cost.processor / pdf, limit, cost.megabytes,
                    cost.megabytes / counted.megabytes, WEXITSTATUS(cost.code));
        std::fflush(stdout);
    }

    const double whole = redraw();
    if (!Files::writeAll(maner, delivered) || !LagraMan::LoadManer(maner))
        return 1;
    int count = 0;
    const double sampled = processorSeconds(1, [&] { count = samples(); }); // they are kept
    std::printf("samples of %d codes %.3f s: %.2f of one redraw (at most 0.1)\n", count, sampled, sampled / whole);
    return 0;
}
