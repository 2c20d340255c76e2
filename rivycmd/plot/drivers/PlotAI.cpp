#include "rivycmd/plot/drivers/PlotAI.h"

#include "maplib/draw/DrawFonts.h"
#include "platform/base/Text.h"
#include "rivycmd/plot/Plotface.h"

#include <charconv>
#include <cmath>

using Plotface::para;
using Plotface::pen;

namespace {

constexpr double pointsOfMm = 2.8346456692913385826;

// In points, with at most four decimals. Most of a file is such numbers.
void append(QByteArray& text, double mm) {
    constexpr int decimals = 4, one = 10000;
    qint64 value = std::llround(mm * pointsOfMm * one);
    char digits[24], *end = digits;
    if (value < 0)
        *end++ = '-';
    value = std::abs(value);
    end = std::to_chars(end, std::end(digits), value / one).ptr;
    if (int rest = int(value % one)) {
        *end++ = '.';
        for (int i = 0, place = one / 10; i < decimals && rest > 0; ++i, place /= 10) {
            *end++ = char('0' + rest / place);
            rest %= place;
        }
    }
    text.append(digits, end - digits);
}
QByteArray number(double mm) {
    QByteArray text;
    append(text, mm);
    return text;
}
QByteArray point(PointD p) {
    QByteArray text;
    text.reserve(24);
    append(text, p.x);
    text += ' ';
    append(text, p.y);
    return text;
}

QByteArray fraction(int percent) {
    if (percent <= 0 || percent > 100)
        return "0 ";
    return percent == 100 ? "1 " : '.' + QByteArray::number(percent).rightJustified(2, '0') + ' ';
}

QByteArray escaped(const QString& text) {
    QByteArray out;
    for (const char c : Text::encode(text))
        out += c == '(' ? "\\050" : c == ')' ? "\\051" : c == '\\' ? "\\134" : QByteArray(1, uchar(c) < 32 ? ' ' : c);
    return out;
}

// The receiver has the font that was asked for, whatever stands in for it on this machine.
QByteArray fontName(const QString& family, bool italic, bool bold) {
    const QByteArray name = PlotAI::FontName(family, italic, bold);
    return name.isEmpty() ? QByteArray(PlotAI::otherFont) : name;
}

} // namespace

QByteArray PlotAI::FontName(const QString& family, bool italic, bool bold) {
    const int style = italic + 2 * bold;
    constexpr const char* known[][5]{
        {"Arial", "ArialMT", "Arial-ItalicMT", "Arial-BoldMT", "Arial-BoldItalicMT"},
        {"Times New Roman", "TimesNewRomanPSMT", "TimesNewRomanPS-ItalicMT", "TimesNewRomanPS-BoldMT",
         "TimesNewRomanPS-BoldItalicMT"},
        {"Courier New", "CourierNewPSMT", "CourierNewPS-ItalicMT", "CourierNewPS-BoldMT", "CourierNewPS-BoldItalicMT"}};
    for (const auto& font : known)
        if (family.compare(QLatin1String(font[0]), Qt::CaseInsensitive) == 0)
            return font[1 + style];
    const QByteArray name =
        DrawFonts::available(family) ? DrawFonts::postScriptName({family, italic, bold}).toLatin1() : QByteArray();
    const bool plain = !name.isEmpty() && std::all_of(name.begin(), name.end(), [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
    });
    return plain ? name : QByteArray();
}

PlotAI::PlotAI() : output_(QStringLiteral(".ai")) {}

void PlotAI::line(const QByteArray& text) {
    if (Plotface::state().filling) {
        area_ += text + "\r\n";
        return;
    }
    output_.WriteText(text + "\r\n");
    output_.SplitHere();
}

// What holds for all that follows stands before an area, not in it.
void PlotAI::setting(const QByteArray& text) {
    output_.WriteText(text + "\r\n");
}

void PlotAI::BeginPlot(const QString& name, const PlotSheet& sheet) {
    output_.OpenOutput(name);
    layerName_ = "Layer 1";
    layerAttributes_ = "1 1 1 1 0 0 0 0 0 0";
    layerPending_ = true;
    const double w = sheet.width / 25.4 * 72 + 1, h = sheet.height / 25.4 * 72 + 1, border = 56.692913385826771654;
    const auto size = [](double a, double b) {
        return QByteArray::number(std::llround(a)) + ' ' + QByteArray::number(std::llround(b));
    };
    line("%!PS-Adobe-3.0");
    line("%%Creator: Adobe Illustrator(TM) 7.0 Exported from RITVY");
    line("%%Title: " + escaped(name));
    line("%%BoundingBox: 0 0 " + size(w, h));
    line("%AI5_ArtSize: " + size(w + border, h + border));
    for (const char* text : {"%%EndComments", "%%BeginProlog", "%%EndProlog", "%%BeginSetup"})
        line(text);
    for (const QByteArray& font : Plotface::state().fonts) {
        line("%%IncludeFont: " + font);
        line("%AI3_BeginEncoding: _" + font + ' ' + font);
        line("[/_" + font + '/' + font + " 0 0 0 TZ");
        line("%AI3_EndEncoding TrueType");
    }
    line("%%EndSetup");
}

void PlotAI::EndPlot() {
    StrokePath();
    if (layerOpen_) {
        line("LB");
        line("%AI5_EndLayer--");
    }
    for (const char* text : {"%%PageTrailer", "%%Trailer", "%%EOF"})
        line(text);
    output_.CloseOutput();
}

// `text` is "name" and perhaps "attributes", each between quotes.
void PlotAI::NewLayer(const QString& text) {
    const QStringList parts = text.trimmed().split(u'"');
    if (parts.size() < 2 || !parts[0].isEmpty() || parts[1].isEmpty())
        return;
    const QByteArray attributes = parts.value(3).trimmed().toLatin1();
    const bool numbers = !attributes.isEmpty() && std::all_of(attributes.begin(), attributes.end(), [](char c) {
        return (c >= '0' && c <= '9') || c == ' ' || c == '-' || c == '.';
    });
    layerName_ = escaped(parts[1]);
    layerAttributes_ = numbers ? attributes : QByteArray("1 1 1 1 0 0 0 0 0 0");
    layerPending_ = true;
}

void PlotAI::openLayer() {
    if (!std::exchange(layerPending_, false))
        return;
    StrokePath();
    if (std::exchange(layerOpen_, true)) {
        setting("LB");
        setting("%AI5_EndLayer--");
    }
    setting("%AI5_BeginLayer");
    setting(layerAttributes_ + " Lb");
    setting('(' + layerName_ + ") Ln");
    setting("1 XR");
}

void PlotAI::tellColour() {
    Plotface::Pen& p = pen();
    if (para().overprint && p.overprint.changed()) {
        StrokePath();
        setting(p.overprint.value ? "1 O" : "0 O");
        setting(p.overprint.value ? "1 R" : "0 R");
    }
    if (!p.cmyk.changed())
        return;
    StrokePath();
    QByteArray colour;
    for (const qint8 percent : p.cmyk.value)
        colour += fraction(percent);
    setting(colour + 'k');
    setting(colour + 'K');
}

void PlotAI::tellPen() {
    openLayer();
    tellColour();
    Plotface::Pen& p = pen();
    const auto tell = [&](bool changed, const QByteArray& text) {
        if (!changed)
            return;
        StrokePath();
        setting(text);
    };
    tell(p.width.changed(), number(p.width.value) + " w");
    tell(p.cap.changed(), QByteArray::number(p.cap.value) + " J");
    tell(p.join.changed(), QByteArray::number(p.join.value) + " j");
}

void PlotAI::PenTo(Step step, PointD p) {
    if (step != Draw)
        StrokePath();
    if (step == Move) {
        last_ = p;
        return;
    }
    tellPen();
    if (step == Draw) {
        if (std::exchange(moved_, false))
            line(point(last_) + " m");
        line(point(p) + " l");
        ++points_;
    } else if (const double half = pen().width.value / 2; pen().cap.value == 1) {
        circle(p, half, true);
    } else if (pen().cap.value == 0) {
        line(point(p + PointD(-half, -half)) + " m");
        for (const PointD corner : {PointD(half, -half), PointD(half, half), PointD(-half, half), PointD(-half, -half)})
            line(point(p + corner) + " l");
        line("F");
    } else {
        line(point(p) + " m");
        line(point(p + PointD(0, 0.0001)) + " l");
        line("S");
    }
    last_ = p;
}

void PlotAI::StrokePath() {
    if (std::exchange(points_, 0) > 0) {
        line(Plotface::state().filling ? "F" : "S");
        rings_ += Plotface::state().filling;
    }
    moved_ = true;
}

void PlotAI::FillPath() {
    StrokePath();
    const QByteArray area = std::exchange(area_, {});
    const bool compound = std::exchange(rings_, 0) > 1;
    output_.WriteText((compound ? "*u\r\n" : "") + area + (compound ? "*U\r\n" : ""));
    output_.SplitHere();
}

void PlotAI::circle(PointD c, double r, bool filled) {
    const double k = 0.55 * r;
    const auto at = [&](double x, double y) { return point(c + PointD(x, y)); };
    const auto curve = [&](const QByteArray& a, const QByteArray& b, const QByteArray& end) {
        line(a + ' ' + b + ' ' + end + " c");
    };
    line(at(0, -r) + " m");
    curve(at(k, -r), at(r, -k), at(r, 0));
    curve(at(r, k), at(k, r), at(0, r));
    curve(at(-k, r), at(-r, k), at(-r, 0));
    curve(at(-r, -k), at(-k, -r), at(0, -r));
    line(filled ? "F" : "S");
}

void PlotAI::ArcTo(PointD end, PointD centre) {
    StrokePath();
    tellPen();
    circle(centre, RivMath::Distance(end, centre), Plotface::state().filling);
    last_ = end;
}

void PlotAI::DrawText(const PlotText& text) {
    const double size = RivMath::Distance(text.topLeft, text.baseLeft) * DrawFonts::emOfHeight;
    if (size <= 0)
        return;
    StrokePath();
    openLayer();
    const bool outline = text.outline > 0;
    if (outline)
        Plotface::SetLineWidth(text.outline);
    outline ? tellPen() : tellColour();
    const PointD along = text.baseRight - text.baseLeft;
    const double length = std::hypot(along.x, along.y);
    const PointD unit = length > 0 ? along * (1 / length) : PointD(1, 0);
    const auto part = [](double value) { return QByteArray::number(value, 'f', 4) + ' '; };
    const QByteArray turn = std::abs(unit.y) < 1e-4 && unit.x > 0
                                ? QByteArray("1 0 0 1 ")
                                : part(unit.x) + part(unit.y) + part(-unit.y) + part(unit.x);
    line("0 To");
    line(turn + point(text.baseLeft) + " 0 Tp");
    line("TP");
    line(outline ? "1 Tr" : "0 Tr");
    const int style = text.styleCode / 1000;
    const QByteArray font = "/_" + fontName(text.fontName, style & 1, style & 2) + ' ' + number(size) + " Tf";
    if (std::exchange(font_, font) != font)
        line(font);
    line('(' + escaped(text.text) + ") Tx 1 0 Tk");
    line("(\\r) TX");
    line("TO");
}
