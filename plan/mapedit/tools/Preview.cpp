#include "plan/mapedit/tools/Preview.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaYta.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapSearch.h"

namespace {

double pixel() {
    return MapSearch::snapDistance() / 10.0; // map units
}

void stroke(const Nodes& nodes) {
    bool first = true, up = false;
    for (const Node& node : nodes) {
        if (node.isMarker()) {
            up ^= node.y == Node::gapMarker;
            continue;
        }
        if (first || up)
            Grafikli::MoveTo(node.x, node.y);
        else
            Grafikli::LineTo(node.x, node.y);
        first = false;
    }
}

// The light edge first, the colour over it.
template <class Draw> void twice(Draw draw) {
    constexpr Cmyk light{0, 0, 0, 0}, signal{0, 90, 0, 0};
    for (const bool edge : {true, false}) {
        Grafikli::SetColor(edge ? 15 : 13, edge ? light : signal);
        Grafikli::SetLineWidthMm((edge ? 4 : 2) * pixel() * RivData::UnitMm());
        draw();
    }
}

} // namespace

void Preview::line(int code, const Line& line) {
    RitaLinj::SelectLineCode(code);
    RitaLinj::DrawLine(line);
}

void Preview::area(int code, const Area& area) {
    RitaYta::SelectAreaCode(code);
    RitaYta::DrawArea(area);
}

void Preview::mark(const Line& line) {
    twice([&] { stroke(line.nodes); });
}

void Preview::mark(const Area& area) {
    twice([&] {
        for (const Ring& ring : area.rings)
            stroke(ring.nodes);
    });
}

void Preview::mark(Node at) {
    const int arm = int(5 * pixel());
    twice([&] {
        stroke({{at.x - arm, at.y}, {at.x + arm, at.y}});
        stroke({{at.x, at.y - arm}, {at.x, at.y + arm}});
    });
}

void Preview::handle(Node at, bool large) {
    const int side = int((large ? 4 : 2) * pixel());
    twice([&] {
        stroke({{at.x - side, at.y - side},
                {at.x + side, at.y - side},
                {at.x + side, at.y + side},
                {at.x - side, at.y + side},
                {at.x - side, at.y - side}});
    });
}

void Preview::erased(Node at) {
    const double reach = 2.5 * pixel();
    Grafikli::SetColor(15, {0, 0, 0, 0});
    Grafikli::DrawQuad(true, {QPointF(at.x - reach, at.y - reach), QPointF(at.x + reach, at.y - reach),
                              QPointF(at.x + reach, at.y + reach), QPointF(at.x - reach, at.y + reach)});
}

void Preview::erased(int code, const Line& line) {
    RitaLinj::SelectLineCode(code);
    const double width = 2 * (RitaLinj::state().style.reach + pixel());
    Grafikli::SetColor(15, {0, 0, 0, 0});
    Grafikli::SetLineWidthMm(width * RivData::UnitMm());
    stroke(line.nodes);
}
