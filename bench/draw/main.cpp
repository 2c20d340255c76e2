// A sheet of a million nodes redrawn onto four megapixels, exact and smooth, beside what its lines and boundaries alone
// cost as bare QPainter strokes in the same run.
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/symbology/LagraMan.h"

#include <QGuiApplication>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <random>

namespace {

constexpr int side = 40000; // map units of 0.03 mm: a sheet of 1.2 m
constexpr int pixels = 2000;

TManerDef area(int code, qint8 cyan, qint8 yellow) {
    TManerDef d(ObjectType::Area);
    d.Code = code;
    d.Pen[0].Cmyk = {cyan, 10, yellow, 0};
    d.Border = true;
    d.Pen[2].Cmyk = {0, 0, 0, 80};
    d.Pen[2].Width = 0.6f;
    return d;
}

TManerDef line(int code, float width, Cmyk color) {
    TManerDef d(ObjectType::Line);
    d.Code = code;
    d.Pen[0].Width = width;
    d.Pen[0].Cmyk = color;
    return d;
}

void symbology() {
    TManerListor& set = *LagraMan::Set();
    for (int code = 0; code < 10; ++code)
        set.add(area(code, qint8(10 + 5 * code), qint8(60 - 3 * code)));
    set.add(line(1, 0.5f, {10, 40, 60, 20})); // contours
    TManerDef road = line(2, 2.4f, {0, 0, 0, 100});
    road.LineKind = TManerDef::TwoPart;
    road.Pen[1].Width = 1.6f;
    road.Pen[1].Cmyk = {0, 10, 40, 0};
    set.add(road);
    TManerDef ditch = line(3, 0.8f, {90, 40, 0, 20});
    ditch.LineKind = TManerDef::Dashed;
    ditch.DashLength = 6;
    ditch.GapLength = 3;
    set.add(ditch);
    TManerDef text(ObjectType::Text);
    text.Code = 1;
    text.Height = 8;
    text.LetterOutline = true;
    text.Pen[1].Cmyk = {0, 0, 0, 0};
    text.Pen[1].Width = 2;
    set.add(text);
    LagraMan::RebuildLevelTables(set);
    ManerOrder& order = set.order[TManerListor::DrawOrder]; // areas beneath the rest
    std::stable_partition(order.begin(), order.end(),
                          [](const TManerOrderEntry& entry) { return entry.type == ObjectType::Area; });
}

int sheet() {
    std::mt19937 random(1);
    int nodes = 0;
    // 2,000 stands of 200 nodes that share their boundaries, as a grid with wavy sides.
    const int across = 50, down = 40, perSide = 50;
    auto wave = [](double t, int seed) { return 90 * std::sin(t * 12 + seed) + 40 * std::sin(t * 37 + seed * 3); };
    auto at = [&](int c, int r, int edge, double t) {
        const double w = double(side) / across, h = double(side) / down;
        if (edge == 0) // along the top
            return Node{int((c + t) * w), int(r * h + wave(t, r * 61 + c) * t * (1 - t) * 4)};
        return Node{int(c * w + wave(t, c * 67 + r + 9) * t * (1 - t) * 4), int((r + t) * h)};
    };
    for (int r = 0; r < down; ++r) {
        for (int c = 0; c < across; ++c) {
            Nodes ring;
            for (int i = 0; i < perSide; ++i)
                ring.push_back(at(c, r, 0, double(i) / perSide));
            for (int i = 0; i < perSide; ++i)
                ring.push_back(at(c + 1, r, 1, double(i) / perSide));
            for (int i = perSide; i > 0; --i)
                ring.push_back(at(c, r + 1, 0, double(i) / perSide));
            for (int i = perSide; i >= 0; --i)
                ring.push_back(at(c, r, 1, double(i) / perSide));
            nodes += int(ring.size());
            Area stand;
            stand.rings.emplace_back(std::move(ring));
            Lagra::PutArea(int(random() % 10), std::move(stand));
            TextBuffer& text = LagraTxt::Buffer();
            text.code = 1;
            text.newGroup = true;
            text.placement = {};
            text.placement.text = QString::number(r * across + c);
            text.placement.start = {(2 * c + 1) * side / across / 2, (2 * r + 1) * side / down / 2};
            text.placement.end = text.placement.anchor = text.placement.start;
            text.placement.alignment = 5;
            LagraTxt::NewText();
        }
    }
    // Contours, roads and ditches wander over it.
    for (int i = 0; i < 3000; ++i) {
        Nodes wandering;
        double x = random() % side, y = random() % side, angle = random() % 628 / 100.0;
        for (int n = 0; n < 200; ++n) {
            wandering.push_back({int(x), int(y)});
            angle += (int(random() % 100) - 50) / 160.0;
            x = std::clamp(x + 25 * std::cos(angle), 0.0, double(side));
            y = std::clamp(y + 25 * std::sin(angle), 0.0, double(side));
        }
        nodes += int(wandering.size());
        Lagra::PutLine(i % 20 == 0 ? 2 : i % 10 == 1 ? 3 : 1, Line(std::move(wandering)));
    }
    return nodes;
}

template <class Work> double seconds(Work work) {
    double best = 1e9;
    for (int i = 0; i < 3; ++i) {
        const std::clock_t start = std::clock(); // of this program alone, whatever else the machine does
        work();
        best = std::min(best, double(std::clock() - start) / CLOCKS_PER_SEC);
    }
    return best;
}

double redraw(bool smooth) {
    Surface surface(pixels, pixels);
    const Grafikli::Scope keep;
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, pixels - 1, pixels - 1, double(side) / pixels, 0, 0);
    Grafikli::SetSmooth(smooth);
    const double time = seconds([] {
        Grafikli::ClearBitmap();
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
    return seconds([&] {
        for (const QPolygonF& polyline : polylines)
            painter.drawPolyline(polyline);
    });
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    symbology();
    const int nodes = sheet();
    std::printf("%d nodes onto %d x %d pixels, one core\n", nodes, pixels, pixels);
    for (bool smooth : {false, true}) {
        const double map = redraw(smooth), bare = bareStrokes(smooth);
        std::printf("%-7s whole map %.3f s (limit %d s); its polylines as bare QPainter strokes %.3f s; ratio %.2f\n",
                    smooth ? "smooth:" : "exact:", map, smooth ? 2 : 1, bare, map / bare);
    }
    return 0;
}
