#include "maplib/draw/Sketch.h"

#include "maplib/draw/DrawingScope.h"

Sketch::Sketch(const std::function<void()>& draw) {
    const DrawingScope keep;
    shows_.finest = Grafikli::Shows().finest; // the view may move while the sketch stands: no window
    Grafikli::SetDriver(this);
    Grafikli::state().penMode = 1;
    constexpr qint32 far = 1'000'000'000;
    Grafikli::state().view.rect = {-far, -far, far, far};
    draw();
}

void Sketch::replay(OutputDriver& to) const {
    for (const auto& call : calls_)
        call(to);
}

void Sketch::MoveTo(double x, double y) {
    calls_.push_back([=](OutputDriver& to) { to.MoveTo(x, y); });
}

void Sketch::LineTo(double x, double y) {
    calls_.push_back([=](OutputDriver& to) { to.LineTo(x, y); });
}

void Sketch::Dot(double x, double y) {
    calls_.push_back([=](OutputDriver& to) { to.Dot(x, y); });
}

void Sketch::LineWidth(double mm) {
    calls_.push_back([=](OutputDriver& to) { to.LineWidth(mm); });
}

void Sketch::Color(const Cmyk& cmyk) {
    calls_.push_back([=](OutputDriver& to) { to.Color(cmyk); });
}

void Sketch::Overprint(bool on) {
    calls_.push_back([=](OutputDriver& to) { to.Overprint(on); });
}

void Sketch::LineCap(int cap) {
    calls_.push_back([=](OutputDriver& to) { to.LineCap(cap); });
}

void Sketch::LineJoin(int join) {
    calls_.push_back([=](OutputDriver& to) { to.LineJoin(join); });
}

void Sketch::Text(const TextRun& run) {
    calls_.push_back([=](OutputDriver& to) { to.Text(run); });
}

void Sketch::WideText(const TextRun& run) {
    calls_.push_back([=](OutputDriver& to) { to.WideText(run); });
}

void Sketch::Glyph(const GlyphRun& run) {
    calls_.push_back([=](OutputDriver& to) { to.Glyph(run); });
}

void Sketch::Polygon(PolygonOp op, double x, double y) {
    calls_.push_back([=](OutputDriver& to) { to.Polygon(op, x, y); });
}

void Sketch::Circle(bool filled, double x, double y, double radius) {
    calls_.push_back([=](OutputDriver& to) { to.Circle(filled, x, y, radius); });
}

void Sketch::Quad(bool filled, const std::array<QPointF, 4>& corners) {
    calls_.push_back([=](OutputDriver& to) { to.Quad(filled, corners); });
}
