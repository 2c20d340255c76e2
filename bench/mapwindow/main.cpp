// What the map window promises, on a sheet of a million nodes and 2000 x 2000 smooth pixels: a redraw on all cores
// beside Mapnik's on one, steps of panning and zooming beside copying the window's picture once. Panning copies from a
// picture that reaches beyond the window, whose rows lie apart: up to three times as long, a millisecond.
#include "bench/LargeSheet.h"
#include "bench/Seconds.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/MapPicture.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/state/RivData.h"
#include "plan/mapedit/view/Graf.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"

#include <QGuiApplication>
#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <cstdio>
#include <ctime>
#include <malloc.h>

namespace {

constexpr int pixels = 2000;

void append(QByteArray& out, const Nodes& nodes) {
    out += '(';
    for (const Node& node : nodes)
        out += QByteArray::number(node.x) + ' ' + QByteArray::number(-node.y) + ',';
    out.back() = ')';
}

// Without labels, as the file for Mapnik has none.
double mapnik() {
    const QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("sheet.txt")));
    QByteArray text;
    for (int code = 0; code < 10; ++code) {
        for (const Area& area : mapStore().areas(code)) {
            text += "area;" + QByteArray::number(code) + ";POLYGON(";
            append(text, area.rings.front().nodes);
            text += ")\n";
        }
        for (const Line& line : mapStore().lines(code)) {
            text += "line;" + QByteArray::number(code) + ";LINESTRING";
            append(text, line.nodes);
            text += '\n';
        }
    }
    if (!file.open(QIODevice::WriteOnly) || file.write(text) != text.size())
        return 0;
    file.close();
    QStringList arguments{QStringLiteral(MAPNIK_SCRIPT), file.fileName(), QString::number(LargeSheet::side),
                          QString::number(pixels)};
    if (const QString path = qEnvironmentVariable("BENCH_PICTURE"); !path.isEmpty())
        arguments << path + QStringLiteral("-mapnik.png");
    QProcess python;
    python.start(QStringLiteral("/usr/bin/python3"), arguments);
    python.waitForFinished(-1);
    return python.readAllStandardOutput().trimmed().toDouble();
}

// Ten thousand stands of a hundred nodes each, with their keys.
void stands() {
    constexpr int across = 100, wide = LargeSheet::side / across, steps = 25;
    MapEdit edit;
    for (int number = 0; number < across * across; ++number) {
        const int x = number % across * wide, y = number / across * wide;
        Nodes ring;
        for (int i = 0; i < steps; ++i)
            ring.push_back({x + i * wide / steps, y});
        for (int i = 0; i < steps; ++i)
            ring.push_back({x + wide, y + i * wide / steps});
        for (int i = steps; i > 0; --i)
            ring.push_back({x + i * wide / steps, y + wide});
        for (int i = steps; i >= 0; --i)
            ring.push_back({x, y + i * wide / steps});
        Area stand;
        stand.rings.emplace_back(std::move(ring));
        TAttriRec record;
        StandKey().with(StandKey::AVDNR, QString::number(number)).store(record.data.data());
        stand.attributes.push_back(record);
        edit.add(number % 10, std::move(stand));
    }
    edit.commit();
}

void click() {
    mapStore().clear();
    stands();
    Surface surface(pixels, pixels);
    const Grafikli::Scope keep;
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, pixels - 1, pixels - 1, double(LargeSheet::side) / pixels, 0, 0);
    Grafikli::SetSmooth(true);
    const double redraw = processorSeconds(3, [] { Uppritni::DrawObjects(true, [] { return true; }); });
    std::mt19937 random(3);
    size_t found = 0;
    const double clicks = processorSeconds(20, [&] {
        const Node at{int(random() % LargeSheet::side), int(random() % LargeSheet::side)};
        if (const auto key = StandAreaWalk::at(at))
            found += StandAreaWalk::numberPlace(*key).has_value();
    });
    std::printf(
        "a click among 10000 stands %.3f ms, a redraw on one core %.0f ms: ratio %.4f (limit 0.01); %zu found\n",
        clicks * 1000, redraw * 1000, clicks / redraw, found);
}

double megabytes(const char* field) {
    QFile status(QStringLiteral("/proc/self/status"));
    if (!status.open(QIODevice::ReadOnly))
        return 0;
    for (const QByteArray& line : status.readAll().split('\n'))
        if (line.startsWith(field))
            return line.sliced(line.indexOf(':') + 1).trimmed().split(' ').front().toDouble() / 1024;
    return 0;
}

// Beside the map: the picture; while another one is drawn, that one and a copy of the map's objects.
void memory() {
    const auto held = [] {
        const auto heap = mallinfo2();
        return double(heap.uordblks + heap.hblkhd) / 1048576;
    };
    const double before = held();
    const auto copy = MapLayer::current();
    const double objects = held() - before, picture = pixels * pixels * 4 / 1048576.0;
    QFile peak(QStringLiteral("/proc/self/clear_refs"));
    if (peak.open(QIODevice::WriteOnly))
        peak.write("5"); // the highest value begins anew
    peak.close();
    const double start = megabytes("VmRSS");
    MapPicture drawing;
    drawing.draw({copy}, {{pixels, pixels}, double(LargeSheet::side) / pixels, {0, 0}});
    drawing.wait();
    const double highest = megabytes("VmHWM") - start;
    std::printf("a picture has %.0f MB, a copy of the map %.0f MB; drawing needs %.0f MB more: ratio to a picture %.1f "
                "(limit 1.5)\n",
                picture, objects, highest, highest / picture);
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    LargeSheet::symbology();
    const int nodes = LargeSheet::sheet();
    std::printf("%d nodes onto %d x %d pixels, smooth\n", nodes, pixels, pixels);

    const double units = double(LargeSheet::side) / pixels;
    MapPicture drawing;
    QImage picture;
    const double copy = processorSeconds(5, [] { MapLayer::current(); });
    // Processor time spread over the cores: what it takes when nobody else works on the machine.
    double map = 1e9;
    for (int i = 0; i < 5; ++i) {
        const std::clock_t start = std::clock();
        drawing.draw({MapLayer::current()}, {{pixels, pixels}, units, {0, 0}});
        picture = drawing.wait();
        map = std::min(map, double(std::clock() - start) / CLOCKS_PER_SEC / QThread::idealThreadCount());
    }
    if (const QString path = qEnvironmentVariable("BENCH_PICTURE"); !path.isEmpty())
        picture.save(path + QStringLiteral("-map.png"));
    memory();
    std::printf("redraw on %d cores %.3f s, of which copying the map %.4f s; ", QThread::idealThreadCount(), map, copy);
    if (const double other = mapnik(); other > 0)
        std::printf("Mapnik on one %.3f s: ratio %.2f (limit 0.33)\n", other, map / other);
    else
        std::printf("python3-mapnik is not here to compare with\n");

    Graf graf;
    graf.setWindow({pixels, pixels}, 1);
    const Box sheet{0, 0, LargeSheet::side, LargeSheet::side};
    graf.FitRitarea(sheet, sheet);
    graf.ApplyZoom(4, {10000, 10000});
    const MapPicture::View view = graf.pictureToDraw().value();
    drawing.draw({MapLayer::current()}, view);
    graf.setPicture(drawing.wait(), view, true);
    QImage window(pixels, pixels, QImage::Format_RGB32);
    QPainter painter(&window);
    double plain = 1e9, pan = 1e9;
    for (int i = 0; i < 100; ++i) { // by turns, since others use the memory too
        plain = std::min(plain, processorSeconds([&] { painter.drawImage(0, 0, picture); }));
        pan = std::min(pan, processorSeconds([&] {
                           graf.ScrollWindow(3, 1);
                           graf.paint(painter);
                       }));
    }
    graf.ZoomStep(true);
    const double in = processorSeconds(20, [&] { graf.paint(painter); });
    graf.ZoomStep(false);
    graf.ZoomStep(false);
    const double out = processorSeconds(20, [&] { graf.paint(painter); });
    std::printf(
        "copying the window's picture %.2f ms; a step of panning %.1f times (limit 3), zooming in %.1f, out %.1f times "
        "(limit 10)\n",
        plain * 1000, pan / plain, in / plain, out / plain);
    click();
    return 0;
}
