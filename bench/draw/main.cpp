// A sheet of a million nodes redrawn onto four megapixels, exact and smooth, beside what its lines and boundaries alone
// cost as bare QPainter strokes in the same run.
#include "bench/LargeSheet.h"
#include "bench/Seconds.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/state/RivData.h"

#include <QGuiApplication>
#include <QPainter>
#include <algorithm>
#include <cstdio>

namespace {

using LargeSheet::side;
constexpr int pixels = 2000;

double redraw(bool smooth) {
    Surface surface(pixels, pixels);
    const Grafikli::Scope keep;
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, pixels - 1, pixels - 1, double(side) / pixels, 0, 0);
    Grafikli::SetSmooth(smooth);
    const double time = processorSeconds(3, [&] {
        surface.setInk(0xffffffffu);
        surface.fillRect(0, 0, surface.width(), surface.height());
        Uppritni::RedrawMap(true);
    });
    if (const QString path = qEnvironmentVariable("BENCH_PICTURE"); !path.isEmpty())
        surface.image().save(path + (smooth ? "-smooth.png" : "-exact.png"));
    return time;
}

double bareStrokes(bool smooth) {
    std::vector<QPolygonF> polylines;
    const double scale = double(pixels) / side;
    auto take = [&](const Line& line) {
        QPolygonF polyline;
        for (const Node& node : line.nodes)
            polyline << QPointF(node.x * scale, node.y * scale);
        polylines.push_back(polyline);
    };
    for (int code = 0; code < 10; ++code) {
        for (const Line& line : mapStore().lines(code))
            take(line);
        for (const Area& stand : mapStore().areas(code))
            take(stand.rings.front());
    }
    QImage image(pixels, pixels, QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::Antialiasing, smooth);
    painter.setPen(QPen(Qt::black, 1));
    return processorSeconds(3, [&] {
        for (const QPolygonF& polyline : polylines)
            painter.drawPolyline(polyline);
    });
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    LargeSheet::symbology();
    const int nodes = LargeSheet::sheet();
    std::printf("%d nodes onto %d x %d pixels, one core\n", nodes, pixels, pixels);
    for (bool smooth : {false, true}) {
        const double map = redraw(smooth), bare = bareStrokes(smooth);
        std::printf("%-7s whole map %.3f s (limit %d s); its polylines as bare QPainter strokes %.3f s; ratio %.2f\n",
                    smooth ? "smooth:" : "exact:", map, smooth ? 2 : 1, bare, map / bare);
    }
    return 0;
}
