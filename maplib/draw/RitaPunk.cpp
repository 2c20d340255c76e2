#include "maplib/draw/RitaPunk.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/StateScope.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"

#include <cmath>
#include <cstdlib>

namespace RitaPunk {

State& state() {
    thread_local State only;
    return only;
}

namespace {

constexpr double unitMm = 0.05; // of the drawings at size 1

struct Step {
    int command;
    double x, y; // drawing units
    explicit Step(Node n) : command(std::abs(n.x / 1000)), x(n.x % 1000), y(n.y) {}
};

PointD place(const Step& step, PointD at) {
    const State& s = state();
    const double x = step.x * s.scale, y = step.y * s.scale;
    if (!s.turned)
        return {at.x + x, at.y + y};
    return {at.x + x * s.cosine - y * s.sine, at.y + x * s.sine + y * s.cosine};
}

void setPen(const TManerPen& pen) {
    Grafikli::SetColor(pen.Color, pen.Cmyk);
    Grafikli::SetOverprint(pen.Overprint);
    Grafikli::SetLineWidthMm(pen.Width * RivData::SymbolFactors()[0]);
    Grafikli::SetLineCap(pen.Cap);
    Grafikli::SetLineJoin(pen.Join);
}

void drawChain(const Nodes& drawing, PointD at, Fill fill) {
    Grafikli::Rings rings; // of the open fill
    const bool fills = fill != Fill::OutlinesOnly && Grafikli::GetPenMode() < 2;
    auto close = [&] {
        if (!rings.empty())
            Grafikli::FillFigure(rings);
        rings.clear();
    };
    for (const Node& node : drawing) {
        const Step step(node);
        const PointD p = place(step, at);
        const QPointF point(p.x, p.y);
        switch (step.command) {
        case 0:
            if (!rings.empty())
                rings.back().push_back(point);
            else if (fill != Fill::FillsOnly)
                Grafikli::LineToReal(p.x, p.y);
            break;
        case 1:
            close();
            if (fill != Fill::FillsOnly)
                Grafikli::MoveToReal(p.x, p.y);
            break;
        case 3:
            close();
            if (fill != Fill::FillsOnly)
                Grafikli::DrawDot(p.x, p.y);
            break;
        case 4:
            close();
            [[fallthrough]];
        case 5:
            if (!fills)
                Grafikli::MoveToReal(p.x, p.y);
            else if (step.command == 4 || !rings.empty())
                rings.push_back({point});
            break;
        }
    }
    close();
}

void turn(Node from, Node towards) {
    State& s = state();
    s.turned = false;
    if (towards && towards != from && !(towards.y == from.y && from.x < towards.x))
        SetDirection(PointD(from), PointD(towards));
}

} // namespace

void SetPointStyle(const TManerDef& definition, int part) {
    State& s = state();
    for (int i = 0; i < 3; ++i) {
        s.pen[i] = definition.Pen[i];
        s.drawing[i] = definition.PointDrawing[i];
    }
    s.scale = unitMm / RivData::UnitMm() * definition.PointSize * RivData::SymbolFactors()[0];
    if (part >= 0 && part < 3) {
        s.part = part;
        setPen(s.pen[part]);
    }
}

void SetDirection(PointD from, PointD towards) {
    State& s = state();
    const double length = RivMath::Distance(from, towards);
    s.turned = true;
    s.cosine = length > 0 ? (towards.x - from.x) / length : 1;
    s.sine = length > 0 ? (towards.y - from.y) / length : 0;
}

void SetDirection(const PointObject& point) {
    state().turned = false;
    if (point.towards && point.towards != point.at)
        SetDirection(PointD(point.at), PointD(point.towards));
}

void DrawPointSymbol(PointD at) {
    State& s = state();
    if (s.singlePart) {
        drawChain(s.drawing[s.part], at, Fill::Normal);
    } else {
        for (int i = 0; i < 3; ++i) {
            if (s.drawing[i].empty())
                continue;
            setPen(s.pen[i]);
            drawChain(s.drawing[i], at, Fill::Normal);
        }
    }
    Grafikli::RefreshWindow();
}

void DrawPointSymbolOfCode(int code, PointD at) {
    if (const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Point, code)) {
        SetPointStyle(*definition, 0);
        DrawPointSymbol(at);
    }
}

void DrawPointCode(int code, int part, bool allParts) {
    const auto points = mapStore().points(code);
    if (points.empty())
        return;
    if (allParts) {
        const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Point, code);
        if (!definition)
            return;
        SetPointStyle(*definition, 0);
    } else {
        state().part = part >= 0 && part < 3 ? part : 0;
    }
    const StateScope<RitaPunk::state> keep;
    state().singlePart = !allParts;
    const Grafikli::View& view = Grafikli::state().view;
    for (const PointObject& point : points) {
        SetDirection(point);
        if (!view.clip || SymbolInView(point.at, view.rect))
            DrawPointSymbol(PointD(point.at));
    }
}

void DrawGlyphSymbol(PointD at, Node towards, Fill fill, const Nodes& drawing, double scale) {
    const StateScope<RitaPunk::state> keep;
    state().scale = scale;
    turn(RivMath::RoundCoord(at), towards);
    drawChain(drawing, at, fill);
}

void DrawSymbolScaled(PointD at, Node towards, Fill fill, double size, const TManerDef& definition) {
    const double scale = unitMm / RivData::UnitMm() * definition.PointSize * size;
    for (const Nodes& drawing : definition.PointDrawing)
        DrawGlyphSymbol(at, towards, fill, drawing, scale);
}

void PointSymbolExtent(int code, const PointObject& point, Box& box) {
    box.add(point.at);
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Point, code);
    if (!definition)
        return;
    const StateScope<RitaPunk::state> keep;
    SetPointStyle(*definition, -1);
    SetDirection(point);
    for (const Nodes& drawing : definition->PointDrawing)
        for (const Node& node : drawing)
            if (const Step step(node); step.command != 2)
                box.add(RivMath::RoundCoord(place(step, PointD(point.at))));
}

Size SymbolSize(int code) {
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Point, code);
    if (!definition)
        return {};
    const StateScope<RitaPunk::state> keep;
    SetPointStyle(*definition, -1);
    state().turned = false;
    Box box;
    for (int i = 0; i < 3; ++i) {
        const qint32 pen =
            RivMath::RoundCoord(definition->Pen[i].Width / RivData::UnitMm() * RivData::SymbolFactors()[0]);
        bool filling = false;
        for (const Node& node : definition->PointDrawing[i]) {
            const Step step(node);
            if (step.command == 2)
                continue;
            if (step.command != 0)
                filling = step.command == 4 || step.command == 5;
            const Node p = RivMath::RoundCoord(place(step, {}));
            const qint32 w = filling ? 0 : pen;
            box.add({p.x - w, p.y - w});
            box.add({p.x + w, p.y + w});
        }
    }
    return box.empty() ? Size() : Size{box.x1 - box.x0, box.y1 - box.y0};
}

bool SymbolInView(Node at, const Box& view) {
    if (view.contains(at))
        return true;
    const State& s = state();
    for (int i = 0; i < 3; ++i) {
        if (s.singlePart && i != s.part)
            continue;
        for (const Node& node : s.drawing[i])
            if (view.contains(RivMath::RoundCoord(place(Step(node), PointD(at)))))
                return true;
    }
    return false;
}

} // namespace RitaPunk
