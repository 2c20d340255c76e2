#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/draw/TextLook.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>

namespace RitaText {
namespace {

using Frame = State::Frame;

struct Extent { // of what a text covers, in reals
    double x0 = 1e18, y0 = 1e18, x1 = -1e18, y1 = -1e18;
    bool empty() const { return x0 > x1; }
    void add(PointD p) {
        x0 = std::min(x0, p.x);
        y0 = std::min(y0, p.y);
        x1 = std::max(x1, p.x);
        y1 = std::max(y1, p.y);
    }
};

double penMm(const Look& look) {
    return look.heightMm / (look.bold ? 6.7 : 10);
}

// One run over the text: the letters, their outline, a frame, or only a measuring.
class Pass {
public:
    Pass(const MapText& text, const Look& look, const Letters& letters, PointD start, Extent* measure)
        : text_(text), look_(look), letters_(letters), start_(start), measure_(measure) {
        turned_ = text.placement.rotated;
        along_ = turned_ ? PointD(text.cosine, text.sine) : PointD(1, 0);
        spacing_ = text.letterSpacing;
        chooseOutput();
    }
    void measureFrameUnturned() { // the pre-measure of a frame
        turned_ = false;
        along_ = {1, 0};
        frameMeasure_ = true;
    }
    void setFrameBox(const Extent& box) { frameBox_ = box; }

    void run() {
        pen_ = lineStart_ = start_;
        const Frame frame = state().frame;
        if (text_.placement.bent && drawBent())
            return;
        if (frameBox_ && (frame == Frame::Rectangle || frame == Frame::FilledRectangle || frame == Frame::Band ||
                          frame == Frame::FilledBand)) {
            drawFrame(*frameBox_, start_);
            return;
        }
        for (at_ = 0; at_ < letters_.text.size(); ++at_) {
            if (look_.ends(letters_.text[at_]))
                newLine();
            else
                drawLetter(letters_.text[at_]);
        }
        flush();
        underline();
    }

private:
    // Letters go out as runs of a font, or as strokes. On the bitmap their outline follows the letters that it borders.
    void chooseOutput() {
        const State& s = state();
        const bool bitmap = !Grafikli::DriverMode();
        runs_ = true;
        if (measure_ || s.frame != Frame::None)
            return;
        if (s.outlinePass && !bitmap)
            runs_ = s.fontForced;
        else if (s.smallInFull || s.keepCodes)
            runs_ = s.fontForced;
        else if (!letters_.byCode && (turned_ || text_.placement.bent))
            runs_ = s.rotatedFont || (bitmap && GrafBuff::state().smooth);
        else
            runs_ = s.fontForced || Grafikli::GetPenMode() < 2;
        if (look_.fontName.isEmpty())
            runs_ = false;
    }

    PointD turn(double x, double y) const { return {x * along_.x - y * along_.y, x * along_.y + y * along_.x}; }
    double advance(char32_t letter) const { return look_.advance(letter, letters_.byCode); }

    void drawLetter(char32_t letter) {
        const double width = advance(letter);
        const Frame frame = state().frame;
        const bool special =
            runs_ && !measure_ && frame == Frame::None && !state().keepCodes && isSpecialLetter(letter);
        const bool noStrokes = strokesOf(letter).empty() && !look_.fontName.isEmpty();
        const bool asStrokes = (!runs_ || special) && !noStrokes;
        if (special)
            flush();
        if (asStrokes) {
            drawStrokes(letter, width);
        } else {
            if (run_.isEmpty())
                runStart_ = pen_;
            run_ += QString::fromUcs4(&letter, 1);
        }
        pen_ = pen_ + along_ * width;
        runEnd_ = pen_;
        const bool single = (runs_ || noStrokes) && frame == Frame::None && state().letterByLetter;
        if (spacing_ > 0 || single || special) {
            if (frame == Frame::None || measure_)
                flush();
            pen_ = pen_ + along_ * spacing_;
        }
    }

    void drawStrokes(char32_t letter, double width) {
        const Nodes& glyph = strokesOf(letter);
        if (glyph.empty())
            return;
        const double glyphAdvance = std::max(glyph.back().x % 1000, 1);
        // The outline of a plotted letter is drawn a little inside, so that the letter covers its ends.
        const bool inside = state().outlinePass && Grafikli::DriverMode();
        for (size_t i = 0; i < glyph.size(); ++i) {
            const Node& node = glyph[i];
            const double shrink = inside && i + 1 < glyph.size() ? 0.95 : 1;
            double x = node.x % 1000 * width / glyphAdvance * shrink;
            const double y = node.y * look_.unit * shrink;
            if (look_.italic)
                x -= y * lean;
            const PointD p = pen_ + turn(x, y);
            switch (std::abs(node.x) / 1000) {
            case 0:
                Grafikli::LineToReal(p.x, p.y);
                break;
            case 1:
                Grafikli::MoveToReal(p.x, p.y);
                break;
            case 2:
                break;
            default:
                Grafikli::DrawDot(p.x, p.y);
            }
        }
    }

    void flush() {
        if (run_.isEmpty())
            return;
        const QString run = std::exchange(run_, {});
        const PointD from = runStart_;
        Extent box{0, -look_.height, RivMath::Distance(from, runEnd_), 0};
        const double margin = state().frameMargin;
        switch (state().frame) {
        case Frame::Rectangle:
        case Frame::FilledRectangle:
            box = {box.x0 - margin, box.y0 - margin, box.x1 + margin, box.y1 + margin};
            break;
        case Frame::Band:
        case Frame::FilledBand:
            box.y0 -= margin;
            box.y1 += margin;
            if (measure_ && !frameMeasure_) {
                const double end = (box.y1 - box.y0) / 2;
                box.x0 -= end;
                box.x1 += end;
            }
            break;
        default:
            break;
        }
        if (measure_) {
            for (PointD corner :
                 {PointD(box.x0, box.y0), PointD(box.x1, box.y0), PointD(box.x1, box.y1), PointD(box.x0, box.y1)})
                measure_->add(from + turn(corner.x, corner.y));
            return;
        }
        if (state().frame != Frame::None) {
            drawFrame(box, from);
            return;
        }
        auto point = [&](double x, double y) {
            const PointD p = from + turn(x, y);
            return QPointF(p.x, p.y);
        };
        TextRun out{run,           look_.italic,     look_.bold,     point(0, box.y0),
                    point(0, 0),   point(box.x1, 0), look_.heightMm, look_.font,
                    look_.fontName};
        if (state().outlinePass) {
            // As wide around the letters as around letters made of strokes, which are a tenth of their height thick.
            const double pen = look_.definition->Pen[1].Width;
            out.outlineMm = std::max(pen - look_.heightMm / 10, pen / 3);
        }
        if (state().outlinePass && !Grafikli::DriverMode())
            Grafikli::TextOutline(out);
        else if (letters_.byCode)
            Grafikli::WideTextOut(out);
        else
            Grafikli::TextOut(out);
    }

    // `box` lies unturned around `origin`.
    void drawFrame(const Extent& box, PointD origin) {
        const Frame frame = state().frame;
        const double xc = (box.x0 + box.x1) / 2, yc = (box.y0 + box.y1) / 2;
        const PointD centre = origin + turn(xc, yc);
        switch (frame) {
        case Frame::None:
            return;
        case Frame::Rectangle:
        case Frame::FilledRectangle:
            return quad(frame == Frame::FilledRectangle, box, origin);
        case Frame::Circle:
        case Frame::FilledCircle:
            return Grafikli::DrawCircle(frame == Frame::FilledCircle, centre.x, centre.y, state().frameMargin / 2);
        case Frame::Band:
        case Frame::FilledBand:
            return band(frame == Frame::FilledBand, box, origin);
        case Frame::Symbol:
        case Frame::FilledSymbol:
            if (const TManerDef* symbol = LagraMan::GetDefinition(ObjectType::Point, state().frameSymbol)) {
                const Node towards = RivMath::RoundCoord(centre + along_ * 1000);
                RitaPunk::DrawSymbolScaled(
                    centre, towards, frame == Frame::Symbol ? RitaPunk::Fill::OutlinesOnly : RitaPunk::Fill::FillsOnly,
                    look_.heightMm, *symbol);
            }
        }
    }

    void quad(bool filled, const Extent& box, PointD origin) {
        std::array<QPointF, 4> corners;
        const PointD unturned[4] = {{box.x0, box.y0}, {box.x1, box.y0}, {box.x1, box.y1}, {box.x0, box.y1}};
        for (int i = 0; i < 4; ++i) {
            const PointD p = origin + turn(unturned[i].x, unturned[i].y);
            corners[size_t(i)] = QPointF(p.x, p.y);
        }
        Grafikli::DrawQuad(filled, corners);
    }

    void band(bool filled, const Extent& box, PointD origin) {
        const double r = (box.y1 - box.y0) / 2, yc = (box.y0 + box.y1) / 2;
        auto place = [&](double x, double y) { return origin + turn(x, y); };
        if (filled) {
            quad(true, box, origin);
            for (double x : {box.x0, box.x1})
                Grafikli::DrawCircle(true, place(x, yc).x, place(x, yc).y, r);
            return;
        }
        const int steps = std::clamp(int(4 * std::sqrt(std::max(r, 0.0))), 1, 60);
        auto halfCircle = [&](double x, double side) { // from the top down on the right, from the bottom up on the left
            for (int k = 1; k * 360.0 / steps < 180; ++k) {
                const double angle = (-90 + k * 360.0 / steps) * M_PI / 180;
                const PointD p = place(x + side * r * std::cos(angle), yc + side * r * std::sin(angle));
                Grafikli::LineToReal(p.x, p.y);
            }
        };
        auto lineTo = [&](double x, double y) { Grafikli::LineToReal(place(x, y).x, place(x, y).y); };
        Grafikli::MoveToReal(place(box.x0, box.y0).x, place(box.x0, box.y0).y);
        lineTo(box.x1, box.y0);
        halfCircle(box.x1, 1);
        lineTo(box.x1, box.y1);
        lineTo(box.x0, box.y1);
        halfCircle(box.x0, -1);
        lineTo(box.x0, box.y0);
    }

    void newLine() {
        underline();
        flush();
        ++line_;
        const double first = look_.firstLineWidth(letters_);
        double next = 0;
        for (size_t i = at_ + 1; i < letters_.text.size() && !look_.ends(letters_.text[i]); ++i)
            next += advance(letters_.text[i]);
        const quint8 justification = look_.definition->Justification;
        const double x = justification == 1 ? 0 : justification == 2 ? first - next : (first - next) / 2;
        const double spacing = look_.definition->Spacing * LagraTxt::Modes().heightFactor / RivData::UnitMm();
        const double pitch = spacing > 0 ? look_.height + spacing : 1.2 * look_.height;
        pen_ = lineStart_ = start_ + turn(x, line_ * pitch);
    }

    void underline() {
        if (!look_.underline || state().frame != Frame::None || measure_ || text_.placement.bent || pen_ == lineStart_)
            return;
        flush();
        const PointD below = turn(0, look_.height * 0.12);
        const PointD a = lineStart_ + below, b = pen_ + below;
        Grafikli::MoveToReal(a.x, a.y);
        Grafikli::LineToReal(b.x, b.y);
    }

    // ---- letters along a curve ----

    // Letters lean together where the curve bends toward their tops and apart where it bends the other way.
    double cornerCorrection(double distance, double sideways, bool shorten) const {
        if (sideways == 0 || sideways > distance || distance <= 0)
            return 0;
        const double c = strokeHeight() * sideways / distance;
        return (c <= 7 ? c : shorten ? c - 7 : 7) * look_.unit;
    }

    bool drawBent() {
        const TextPlacement& placement = text_.placement;
        const Nodes& bend = placement.bend;
        size_t node = 0;
        if (!placement.spread)
            while (node < bend.size() && bend[node] != placement.anchor)
                ++node;
        if (bend.size() < 2 || node + 1 >= bend.size()) {
            Grafikli::Missing(QStringLiteral("Fel böjd text"));
            return false;
        }
        turned_ = true;
        pen_ = PointD(bend[node]);
        PointD next(bend[++node]);
        double rest = aim(next);
        bool drawn = false; // a letter on this segment
        for (size_t i = 0; i < letters_.text.size() && !look_.ends(letters_.text[i]); ++i) {
            const double width = advance(letters_.text[i]);
            while (width >= rest && node + 1 < bend.size()) {
                flush();
                if (placement.spread) {
                    // On along the next segment, as far before (or behind) its first node as the letters are.
                    const PointD corner = next;
                    next = PointD(bend[++node]);
                    const double length = RivMath::Distance(corner, next);
                    if (length + rest <= 0) {
                        rest += length;
                        continue;
                    }
                    pen_ = corner;
                    aim(next);
                    pen_ = corner - along_ * rest;
                    rest += length;
                } else {
                    const RivMath::Frame old(pen_, pen_ + along_);
                    const PointD from = pen_;
                    double usable = 0;
                    do {
                        next = PointD(bend[++node]);
                        usable = RivMath::Distance(from, next);
                        if (drawn) {
                            const double side = old.WorldToFrame(next).y; // positive toward the tops
                            const double correction = cornerCorrection(usable, std::abs(side), side > 0);
                            usable += side > 0 ? -correction : correction;
                        }
                    } while (usable <= width && node + 1 < bend.size());
                    const double whole = aim(next);
                    if (usable <= width) // the end of the curve: straight on
                        usable = whole;
                    pen_ = next - along_ * usable;
                    rest = usable;
                }
                drawn = false;
                if (width >= rest && !placement.spread)
                    break; // the curve is at its end
            }
            drawLetter(letters_.text[i]);
            rest -= width + spacing_;
            drawn = true;
        }
        flush();
        return true;
    }

    double aim(PointD at) { // turns the text from the pen to a point, gives their distance
        const double length = RivMath::Distance(pen_, at);
        along_ = (at - pen_) * (1 / (length > 0 ? length : 1));
        if (length == 0)
            along_ = {1, 0};
        return length;
    }

    const MapText& text_;
    const Look& look_;
    const Letters& letters_;
    PointD start_;
    Extent* measure_;
    std::optional<Extent> frameBox_;
    bool frameMeasure_ = false, turned_ = false, runs_ = false;
    PointD along_, pen_, lineStart_, runStart_, runEnd_;
    double spacing_ = 0;
    size_t at_ = 0;
    int line_ = 0;
    QString run_;
};

void markAnchor(const Look& look, Node at) {
    const int color = RivData::DrawOptions().textPointColour;
    if (color == 0)
        return;
    const Grafikli::Scope keep;
    Grafikli::SetColorNumber(color);
    const double diameter = look.heightMm / 10 / RivData::UnitMm() / Grafikli::GetScale();
    Grafikli::DrawDiscThinned(at.x, at.y, int(std::nearbyint(diameter)) + 5);
}

void drawBody(const MapText& text, Node at, Extent* measure) {
    const Look look(text);
    const TManerDef& style = *look.definition;
    const StateScope<RitaText::state> keep;
    State& s = state();
    const Letters letters = look.letters(text.placement.text);
    const PointD start(ShiftByAlignment(text, at));
    if (letters.byCode)
        Grafikli::SetTextFont(look.italic, look.bold, look.fontName, look.height);

    const bool tiny =
        !measure && !s.smallInFull && !s.keepCodes && !Grafikli::DriverMode() && look.height / Grafikli::GetScale() < 4;
    if (tiny) {
        if (!s.plain)
            SetTextStyle(style, 0);
        else if (s.outlinePass || s.frame != Frame::None)
            return; // one box a text is enough
        Grafikli::SetLineWidth(1);
        s.frame = Frame::Rectangle;
        s.frameMargin = 0;
        Pass(text, look, letters, start, nullptr).run();
        return;
    }

    // A frame stands once around all lines: it is measured before anything is drawn.
    std::optional<Extent> frameBox;
    const int mode = Grafikli::GetPenMode();
    const bool boxFrame = s.frame == Frame::Rectangle || s.frame == Frame::FilledRectangle || s.frame == Frame::Band ||
                          s.frame == Frame::FilledBand;
    if (!measure && mode < 2 && !text.placement.bent &&
        (s.plain ? boxFrame : (style.FrameFill || style.FrameOutline)) && style.FrameShape != 1) {
        const StateScope<RitaText::state> keepFrame;
        if (!s.plain)
            chooseFrame(style, false);
        Extent box;
        Pass pass(text, look, letters, {0, 0}, &box);
        pass.measureFrameUnturned();
        pass.run();
        if (!box.empty())
            frameBox = box;
    }
    auto pass = [&] {
        Pass one(text, look, letters, start, measure);
        if (frameBox)
            one.setFrameBox(*frameBox);
        one.run();
    };

    if (measure || s.plain) {
        if (!s.outlinePass && s.frame == Frame::None && !s.smallInFull && !measure)
            Grafikli::SetLineWidthMm(penMm(look));
        pass();
    } else {
        if (mode < 2 && style.FrameFill) {
            SetTextStyle(style, 2);
            pass();
        }
        if (mode < 2 && style.LetterOutline) {
            SetTextStyle(style, 1);
            pass();
        }
        SetTextStyle(style, 0);
        Grafikli::SetLineWidthMm(penMm(look));
        pass();
        if (style.FrameOutline) {
            SetTextStyle(style, 3);
            pass();
        }
    }
    if (!measure)
        markAnchor(look, at);
}

void drawGroups(ObjectType type, int code) {
    MapText text{code, type == ObjectType::Symbol, {}};
    for (const TextGroup& group : mapStore().objects<TextGroup>(type, code))
        for (const TextPlacement& placement : group.placements) {
            text.placement = placement;
            LayoutText(text);
            if (TextInView(text))
                DrawText(text, text.placement.start);
        }
}

} // namespace

void chooseFrame(const TManerDef& definition, bool filled) {
    static constexpr Frame shapes[] = {Frame::Rectangle, Frame::Circle, Frame::Band, Frame::Symbol};
    State& s = state();
    s.frame = Frame(shapes[std::min<int>(definition.FrameShape, 3)] + (filled ? 1 : 0));
    s.frameMargin = definition.FrameSize / RivData::UnitMm();
    s.frameSymbol = definition.FrameSymbolCode;
}

void DrawText(const MapText& text, Node at) {
    if (text.symbols)
        RitaSymb::DrawSymbolString(text, at);
    else
        drawBody(text, at, nullptr);
    Grafikli::RefreshWindow();
}

void DrawTextPlain(const MapText& text) {
    const StateScope<RitaText::state> keep;
    state().plain = true;
    state().frame = Frame::None;
    state().outlinePass = false;
    DrawText(text, text.placement.start);
}

void DrawPlacementThroughDriver(const MapText& text) {
    const StateScope<RitaText::state> keep;
    state().fontForced = state().letterByLetter = state().rotatedFont = true;
    DrawTextPlain(text);
}

void MeasureText(ObjectType type, int code, const TextPlacement& placement, Box& box) {
    MeasureText({code, type == ObjectType::Symbol, placement}, box);
}

void MeasureText(MapText text, Box& box) {
    LayoutText(text);
    if (text.symbols)
        return RitaSymb::MeasureSymbolString(text, box);
    Extent extent;
    drawBody(text, text.placement.start, &extent);
    if (extent.empty())
        return;
    box.add(RivMath::RoundCoord(PointD(extent.x0, extent.y0)));
    box.add(RivMath::RoundCoord(PointD(extent.x1, extent.y1)));
}

void DrawTextCode(int code, int, bool inColours) {
    const StateScope<RitaText::state> keep;
    state().plain = !inColours;
    drawGroups(ObjectType::Text, code);
}

void DrawSymbolCode(int code, int part, bool allParts) {
    const StateScope<RitaSymb::state> keep;
    QString& selection = RitaSymb::state().selection;
    if (allParts)
        selection.clear();
    else if (selection.isEmpty())
        selection = part == 1 ? QStringLiteral("M") : QStringLiteral(" ");
    drawGroups(ObjectType::Symbol, code);
}

void SetTextStyle(const TManerDef& definition, int part) {
    State& s = state();
    s.outlinePass = part == 1;
    if (part == 2 || part == 3)
        chooseFrame(definition, part == 2);
    else
        s.frame = Frame::None;
    if (part < 0 || part > 3)
        return;
    const TManerPen& pen = definition.Pen[size_t(part)];
    if (part == 1 || part == 3)
        Grafikli::SetLineWidthMm(pen.Width);
    Grafikli::SetOverprint(pen.Overprint);
    Grafikli::SetColor(pen.Color, pen.Cmyk);
}

void SetTextFrame(int kind, int symbolCode, double sizeMm) {
    state().frame = kind >= 0 && kind <= 8 ? Frame(kind) : Frame::None;
    state().frameMargin = sizeMm / RivData::UnitMm();
    state().frameSymbol = symbolCode;
}

} // namespace RitaText
