#include "maplib/draw/RitaSymb.h"

#include "maplib/draw/DrawFonts.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/TextLook.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"

#include <algorithm>
#include <cmath>

namespace RitaSymb {

State& state() {
    thread_local State only;
    return only;
}

namespace {

constexpr int fullSize = 500;

// ---- the current string ----

const TManerDef& definitionOf(int code) {
    static const TManerDef plain(ObjectType::Symbol);
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Symbol, code);
    return definition ? *definition : plain;
}

struct Look {
    const TManerDef& definition;
    double factor = LagraTxt::Modes().heightFactor;
    double sizeMm, size, scale; // scale: map units a symbol unit
    double spacing;             // map units
    bool slanted = false;

    explicit Look(const MapText& text) : definition(definitionOf(text.code)) {
        const auto& own = text.placement.style;
        sizeMm = (own ? own->height / 10.0 : definition.Height) * factor;
        slanted = own && (own->flags & 1);
        size = sizeMm / RivData::UnitMm();
        scale = size / fullSize;
        spacing = definition.Spacing * factor / RivData::UnitMm();
    }
    // Width and height in symbol units; nothing for a symbol that does not exist.
    std::optional<std::pair<double, double>> extent(const SymbolRef& ref) const {
        if (definition.TrueType) {
            const QString letter(QChar(char16_t(ref.number)));
            return std::pair(DrawFonts::width({definition.FontName}, letter) * DrawFonts::emOfHeight * fullSize,
                             double(fullSize));
        }
        if (!ref.record)
            return {};
        return std::pair<double, double>(ref.record->width, ref.record->height);
    }
    // With what stands raised above it.
    double lineHeight(const QString& line) const {
        double tallest = 0;
        int position = 0;
        while (const auto ref = ParseSymbolNumber(line, position))
            if (const auto e = extent(*ref); e && ref->raised)
                tallest = std::max(tallest, e->second);
        return size + size * tallest / fullSize;
    }
};

class StringDrawer {
public:
    StringDrawer(const MapText& text, Box* measure) : text_(text), look_(text), measure_(measure) {
        if (text.placement.rotated)
            along_ = {text.cosine, text.sine};
    }

    PointD firstStart(Node at) const {
        const QString& symbols = text_.placement.text;
        const double up = SymbolStringHeight(text_, symbols) - look_.lineHeight(symbols.section(u'|', 0, 0));
        return PointD(RitaText::ShiftByAlignment(text_, at)) + turn(0, -up);
    }

    void draw(Node at) {
        const QStringList lines = text_.placement.text.split(u'|');
        const PointD start = firstStart(at);
        double down = 0;
        for (qsizetype i = 0; i < lines.size(); ++i) {
            if (i > 0)
                down += look_.lineHeight(lines[i]) + look_.spacing;
            pen_ = start + turn(0, down);
            int position = 0;
            while (const auto ref = ParseSymbolNumber(lines[i], position)) {
                const auto extent = look_.extent(*ref);
                if (!extent) {
                    Grafikli::Missing(QStringLiteral("Symbol %1 saknas.").arg(ref->number));
                    continue;
                }
                width_ = extent->first;
                height_ = extent->second;
                raise_ = ref->raised ? fullSize : 0;
                drawSymbol(*ref);
                if (!ref->raised)
                    pen_ = pen_ + along_ * ((width_ + std::nearbyint(look_.spacing / look_.scale)) * look_.scale);
            }
        }
    }

private:
    PointD turn(double x, double y) const { return {x * along_.x - y * along_.y, x * along_.y + y * along_.x}; }
    PointD place(double u, double v) const {
        const double y = (v - raise_) * look_.scale;
        return pen_ + turn(u * look_.scale - (look_.slanted ? y * RitaText::lean : 0), y);
    }
    QPointF point(double u, double v) const {
        const PointD p = place(u, v);
        return {p.x, p.y};
    }
    void moveTo(double u, double v) const { Grafikli::MoveToReal(place(u, v).x, place(u, v).y); }
    void lineTo(double u, double v) const { Grafikli::LineToReal(place(u, v).x, place(u, v).y); }
    void polyline(const Nodes& nodes) const {
        for (size_t i = 0; i < nodes.size(); ++i)
            i ? lineTo(nodes[i].x, nodes[i].y) : moveTo(nodes[i].x, nodes[i].y);
    }
    void color(int part) const { // with a selection the caller has set it
        if (state().selection.isEmpty())
            SetSymbolStyle(look_.definition, part);
    }

    void drawSymbol(const SymbolRef& ref) {
        if (measure_) {
            for (const auto& [u, v] : {std::pair(0.0, 0.0), {width_, 0.0}, {width_, -height_}, {0.0, -height_}})
                measure_->add(RivMath::RoundCoord(place(u, v)));
            return;
        }
        const QString& selection = state().selection;
        const QChar chosen = selection.isEmpty() ? QChar() : selection[0];
        if (selection.isEmpty() ? Grafikli::GetPenMode() != 2 : chosen == u'M')
            background();
        if (selection.isEmpty() || chosen == u' ')
            for (int part : {2, 1, 0})
                drawPart(ref, part, false);
        else if (chosen >= u'A' && chosen <= u'C')
            drawPart(ref, chosen.unicode() - u'A', selection.size() > 1);
        if (selection.isEmpty() || chosen == u' ' || chosen == u'R')
            frame();
    }

    void drawPart(const SymbolRef& ref, int number, bool outlinesOnly) {
        color(0);
        if (look_.definition.TrueType) {
            if (number == 0)
                Grafikli::GlyphOut({char32_t(ref.number), look_.definition.FontName, point(0, 0), point(width_, 0),
                                    point(width_ / 2, -height_ / 2), look_.size});
            return;
        }
        const SymbolPart& part = ref.record->part[size_t(number)];
        Grafikli::SetLineWidthMm(part.penWidth * look_.sizeMm);
        const bool fills = !outlinesOnly && Grafikli::GetPenMode() < 2;
        for (const auto& area : part.areas) {
            if (fills) {
                Grafikli::Rings rings;
                for (const Nodes& ring : area) {
                    auto& nodes = rings.emplace_back();
                    for (const Node& node : ring)
                        nodes.push_back(point(node.x, node.y));
                }
                Grafikli::FillFigure(rings);
            }
            for (const Nodes& ring : area)
                polyline(ring);
        }
        if (outlinesOnly)
            return;
        for (const Nodes& line : part.lines)
            polyline(line);
        if (!part.dots.empty())
            for (const Node& dot : part.dots.front())
                Grafikli::DrawDot(place(dot.x, dot.y).x, place(dot.x, dot.y).y);
    }

    void shape(int shape, bool filled) {
        if (shape == 0 || shape == 3) {
            Grafikli::DrawQuad(filled, {point(0, 0), point(width_, 0), point(width_, -height_), point(0, -height_)});
        } else if (shape == 1 || shape == 4) {
            const PointD centre = place(std::trunc(width_ / 2), -std::trunc(height_ / 2));
            Grafikli::DrawCircle(filled, centre.x, centre.y, std::trunc(height_ / 2) * look_.scale);
        }
    }

    void background() {
        if (!look_.definition.Background)
            return;
        color(1);
        shape(look_.definition.FrameShape, true);
    }

    void frame() {
        const int frameShape = look_.definition.FrameShape;
        const bool highlight = Grafikli::GetPenMode() > 1;
        if (!look_.definition.Frame && !highlight)
            return;
        color(0);
        Grafikli::SetLineWidthMm(look_.sizeMm / 25);
        if (!look_.definition.Frame)
            return shape(0, false);
        shape(!highlight ? frameShape : frameShape == 2 ? 0 : frameShape == 5 ? 3 : frameShape, false);
        if (frameShape == 3 || frameShape == 5) {
            moveTo(width_, 0);
            lineTo(0, -height_);
        } else if (frameShape == 4) {
            const double c = std::nearbyint(M_SQRT1_2 * std::trunc(height_ / 2));
            moveTo(width_ / 2 - c, -height_ / 2 - c);
            lineTo(width_ / 2 + c, -height_ / 2 + c);
        }
    }

    const MapText& text_;
    const Look look_;
    Box* measure_;
    PointD along_{1, 0}, pen_;
    double width_ = 0, height_ = 0, raise_ = 0;
};

} // namespace

std::optional<SymbolRef> ParseSymbolNumber(const QString& text, int& position) {
    auto inRun = [&](int i) { return text[i] == u'-' || (text[i] >= u'0' && text[i] <= u'9'); };
    while (position < text.size() && !inRun(position))
        ++position;
    const int from = position;
    while (position < text.size() && inRun(position))
        ++position;
    if (from == position)
        return {};
    SymbolRef ref;
    ref.raised = text[from] == u'-';
    bool valid = false;
    const QString digits = text.mid(from + ref.raised, position - from - ref.raised);
    ref.number = digits.startsWith(u'-') ? 0 : digits.toInt(&valid);
    if (!valid) {
        position = int(text.size());
        return {};
    }
    ref.record = GetSymbol(ref.number);
    return ref;
}

double SymbolStringWidth(const MapText& text, const QString& symbols) {
    const Look look(text);
    const QString line = symbols.section(u'|', 0, 0);
    double sum = 0;
    int count = 0, position = 0;
    while (const auto ref = ParseSymbolNumber(line, position)) {
        const auto extent = look.extent(*ref);
        if (ref->raised || !extent)
            continue;
        sum += extent->first;
        ++count;
    }
    return std::max(sum * look.scale + std::max(count - 1, 0) * look.spacing, RitaText::leastWidth);
}

double SymbolStringHeight(const MapText& text, const QString& symbols) {
    const Look look(text);
    const QStringList lines = symbols.split(u'|');
    double height = double(lines.size() - 1) * look.spacing;
    for (const QString& line : lines)
        height += look.lineHeight(line);
    return height;
}

void DrawSymbolString(const MapText& text, Node at) {
    StringDrawer(text, nullptr).draw(at);
}

void MeasureSymbolString(const MapText& text, Box& box) {
    StringDrawer(text, &box).draw(text.placement.start);
}

Node FirstSymbolOffset(const MapText& text, Node at) {
    return RivMath::RoundCoord(StringDrawer(text, nullptr).firstStart(at));
}

void SetSymbolStyle(const TManerDef& definition, int part) {
    const TManerPen& pen = definition.Pen[part == 1 ? 1 : 0];
    Grafikli::SetColor(pen.Color, pen.Cmyk);
    Grafikli::SetOverprint(pen.Overprint);
}

int LastSymbolNumber(int code) {
    const TManerDef& definition = definitionOf(code);
    if (definition.TrueType)
        return DrawFonts::characters(definition.FontName).last;
    return SymbolLibrary::last();
}

QString SymbolName(int code, int number) {
    const TManerDef& definition = definitionOf(code);
    if (definition.TrueType) {
        const auto range = DrawFonts::characters(definition.FontName);
        return number >= range.first && number <= range.last ? QStringLiteral("-") : QString();
    }
    const SymbolRecord* symbol = GetSymbol(number);
    return symbol ? symbol->name : QString();
}

bool CheckSymbolString(int code, const QString& text) {
    bool any = false;
    int position = 0;
    while (const auto ref = ParseSymbolNumber(text, position)) {
        any = true;
        if (ref->record || definitionOf(code).TrueType)
            continue;
        Meny::ShowError(QStringLiteral("Symbolen %1 finns ej").arg(ref->number));
        return false;
    }
    if (!any)
        Meny::ShowError(QStringLiteral("Symbolen %1 finns ej").arg(text));
    return any;
}

bool ReplaceSymbolNumber(int code, QString& text, int before, int after) {
    if (after == before)
        return false;
    const int last = SymbolLibrary::last();
    if (!definitionOf(code).TrueType && (before < 0 || before > last || after > last))
        return false;
    bool found = false;
    int position = 0;
    while (const auto ref = ParseSymbolNumber(text, position)) {
        if (ref->number != before)
            continue;
        found = true;
        int from = position;
        while (from > 0 && (text[from - 1] == u'-' || text[from - 1].isDigit()))
            --from;
        if (after >= 0) {
            const QString number = (ref->raised ? QStringLiteral("-") : QString()) + QString::number(after);
            text.replace(from, position - from, number);
            position = from + int(number.size());
            continue;
        }
        // With the separator that followed it; before a new line the one in front goes.
        const bool lineEnd = position >= text.size() || text[position] == u'|';
        if (!lineEnd)
            ++position;
        else if (from > 0 && text[from - 1] == u' ')
            --from;
        text.remove(from, position - from);
        position = from;
    }
    while (!text.isEmpty() && text[0] != u'|' && text[0] != u'-' && !text[0].isDigit())
        text.remove(0, 1);
    return found;
}

} // namespace RitaSymb
