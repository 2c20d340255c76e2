// What drawing and editing promise, on a sheet of a million nodes in a window of 1500 x 1000 pixels: objects that
// follow the pointer beside copying the window's picture, an edit shown beside a whole redraw, the picture of the
// boundaries beside QPainter, masking beside cutting the same areas, and what "Ångra" costs each command.
#include "bench/LargeSheet.h"
#include "bench/Seconds.h"
#include "maplib/draw/MapPicture.h"
#include "maplib/draw/Sketch.h"
#include "maplib/state/RivData.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/MapHistory.h"
#include "maplib/store/MapSearch.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/tools/PassScript.h"
#include "plan/mapedit/tools/Pixelri.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/view/Graf.h"
#include "plan/mapwindow/window/MapUser.h"
#include "platform/base/Messages.h"

#include <QGuiApplication>
#include <QPainter>
#include <cstdio>
#include <malloc.h>

namespace {

using LargeSheet::side;
const QSize windowSize(1500, 1000);

class Window : public MapView {
public:
    Window() {
        const Box sheet{0, 0, side, side};
        graf.setWindow(windowSize, 1);
        graf.FitRitarea(sheet, sheet);
        installMapView(this);
    }
    ~Window() override { installMapView(nullptr); }
    void look(double unitsPerPixel, Node corner) {
        graf.ApplyZoom(unitsPerPixel, corner);
        MapSearch::setReach(int(unitsPerPixel));
        view = graf.pictureToDraw(true).value();
        drawing.draw({MapLayer::current()}, view);
        graf.setPicture(drawing.wait(), view, true);
    }
    Box visible() const override { return graf.visible(); }
    double unitsPerPixel() const override { return graf.unitsPerPixel(); }
    Box drawingArea() const override { return graf.rectangle(); }
    void centre(Node, double) override {}
    void redraw() override {}
    void refresh(const Box&) override {}
    void setPointerMode(PointerMode) override {}
    bool run(const QString&, int) override { return false; }

    Graf graf;
    MapPicture drawing;
    MapPicture::View view;
};

void pointerMove(Window& window) {
    QImage screen(windowSize, QImage::Format_RGB32);
    QPainter painter(&screen);
    const QImage picture = screen.copy();
    const double copy = processorSeconds(200, [&] { painter.drawImage(0, 0, picture); });
    // A brook across the window, as it looks, and marked as found.
    const Box seen = window.visible();
    Nodes nodes;
    for (int i = 0; i < 1000; ++i)
        nodes.push_back(
            {seen.x0 + (seen.x1 - seen.x0) / 1000 * i, (seen.y0 + seen.y1) / 2 + int(300 * std::sin(i / 25.0))});
    const auto following = [&](const std::function<void(const Line&)>& draw) {
        int step = 0;
        return processorSeconds(20, [&] {
            Nodes moved = nodes;
            ++step;
            for (Node& node : moved)
                node.x += step;
            paintSketch(painter, Sketch([&] { draw(Line(moved)); }), window.graf);
        });
    };
    const double drawn = following([](const Line&line) { Preview::line(1, line); }),
                 marked = following([](const Line&line) { Preview::mark(line); });
    std::printf("copying the window's picture %.2f ms; a pointer move with 1000 nodes %.1f times, marked %.1f times "
                "(limit 4)\n",
                copy * 1000, drawn / copy, marked / copy);
}

void showEdit(Window& window) {
    const auto draw = [&](const MapPicture::Part& part) {
        window.drawing.draw({MapLayer::current()}, window.view, {}, part);
        window.drawing.wait();
    };
    const double whole = processorSeconds(3, [&] { draw({}); });
    const Box seen = window.visible();
    const Node at{(seen.x0 + seen.x1) / 2, (seen.y0 + seen.y1) / 2};
    const auto part = window.graf.partToDraw({at.x - 400, at.y - 400, at.x + 400, at.y + 400});
    const double edit = part ? processorSeconds(10, [&] { draw(*part); }) : whole;
    std::printf("a redraw %.0f ms; showing an edit of a stand %.3f of it (limit 0.1)\n", whole * 1000, edit / whole);
}

void boundaries(const Window& window) {
    std::vector<QPolygon> polylines;
    const Node corner{window.visible().x0, window.visible().y0};
    const double scale = 1 / window.unitsPerPixel();
    for (int code = 0; code < 10; ++code)
        for (const Line& line : mapStore().lines(code)) {
            QPolygon& polyline = polylines.emplace_back();
            for (const Node& node : line.nodes)
                polyline << QPoint(int((node.x - corner.x) * scale), int((node.y - corner.y) * scale));
        }
    std::optional<BoundaryPicture> picture;
    const double bits = processorSeconds(5, [&] { picture = Pixelri::PrepareBitmaps(); });
    QImage image(picture->width(), picture->height(), QImage::Format_RGB32);
    QPainter painter(&image);
    const double bare = processorSeconds(5, [&] {
        image.fill(Qt::white);
        for (const QPolygon& polyline : polylines)
            painter.drawPolyline(polyline);
    });
    constexpr double mega = 1e6;
    const double bitmaps = picture->width() / 4.0 * picture->height() / mega, // two, of one bit
        preview = 4.0 * windowSize.width() * windowSize.height() / mega,      // the largest
        map = 4.0 * window.view.pixels.width() * window.view.pixels.height() / mega;
    std::printf("the boundaries' picture %.1f ms, bare QPainter lines %.1f ms: ratio %.2f (limit 0.33)\n", bits * 1000,
                bare * 1000, bits / bare);
    std::printf(
        "memory: bitmaps %.1f MB and the largest preview %.1f MB; the map's picture %.1f MB: ratio %.2f (limit 1)\n",
        bitmaps, preview, map, (bitmaps + preview) / map);
}

// A lake over some fifty stands.
void masking() {
    constexpr int code = 9, middle = side / 2 + 137, reach = 2600;
    Nodes shore;
    for (int i = 0; i < 400; ++i)
        shore.push_back(
            {middle + int(reach * std::cos(i * M_PI / 200)), middle + int(reach * std::sin(i * M_PI / 200))});
    shore.push_back(shore.front());
    Area lake;
    lake.rings.emplace_back(shore);
    const Box box = lake.box();
    std::vector<AreaShapes::Rings> touched;
    for (int each = 0; each < 10; ++each)
        for (const Area& area : mapStore().areas(each))
            if (area.box().meets(box))
                touched.push_back(AreaShapes::ringsOf(area));
    const double bare = processorSeconds(3, [&] {
        for (const AreaShapes::Rings& rings : touched)
            AreaShapes::cut(rings, {shore});
    });
    MapEdit edit;
    edit.add(code, lake);
    edit.commit();
    const QString at = QStringLiteral("%1,%1").arg(middle);
    const double tool = processorSeconds(1, [&] {
        runPassScript(QStringLiteral("kör ytor 9 %1; svar ja; gul %2; blå %2; grön 0,0; blå 0,0").arg(code).arg(at),
                      [](const QString& said) {
                          if (qEnvironmentVariableIsSet("BENCH_SAID"))
                              std::printf("  %s\n", qUtf8Printable(said));
                      });
    });
    std::printf("masking under a lake over %zu stands %.1f ms, cutting them alone %.1f ms: ratio %.2f (limit 2)\n",
                touched.size(), tool * 1000, bare * 1000, tool / bare);
}

// A command that draws one line, and what is kept of the map before it.
void wayBack() {
    constexpr int steps = 50;
    mapHistory().begin();
    const size_t before = mallinfo2().uordblks;
    const double kept = processorSeconds(1, [] {
        for (int i = 0; i < steps; ++i) {
            Line line;
            line.nodes.edit() = {{i * 100, 0}, {i * 100, 900}};
            MapEdit edit;
            edit.add(i % 10, std::move(line));
            edit.commit();
            mapHistory().settle();
        }
    });
    const size_t grown = mallinfo2().uordblks - before;
    Nodes nodes; // of the whole map, as a step would hold them that shared nothing
    const double copied = processorSeconds(5, [&] {
        nodes.clear();
        for (int code = 0; code < 10; ++code)
            for (const Line& line : mapStore().lines(code))
                nodes.insert(nodes.end(), line.nodes.begin(), line.nodes.end());
    });
    std::printf("a command that can be taken back %.3f ms, copying the map's nodes %.2f ms: ratio %.3f (limit 0.1); "
                "memory of %d steps %.2f MB, of one copy %.1f MB: ratio %.2f (limit 1)\n",
                kept / steps * 1000, copied * 1000, kept / steps / copied, steps, double(grown) / 1e6,
                double(nodes.size() * sizeof(Node)) / 1e6, double(grown) / double(nodes.size() * sizeof(Node)));
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    LargeSheet::symbology();
    for (int code = 1; code <= 3; ++code)
        LagraMan::GetDefinition(ObjectType::Line, code)->AreaBoundary = 1;
    std::printf("%d nodes\n", LargeSheet::sheet());
    Window window;
    window.look(8, {12000, 12000});
    pointerMove(window);
    showEdit(window);
    window.look(double(side) / windowSize.height(), {0, 0});
    boundaries(window);
    masking();
    wayBack();
    return 0;
}
