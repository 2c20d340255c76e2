#include "rivycmd/plot/drivers/PlotPost.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/draw/DrawFonts.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "rivycmd/plot/Plotface.h"
#include "rivycmd/plot/drivers/GlyphNames.h"

#include <QSet>
#include <cmath>

using Plotface::para;
using Plotface::pen;

namespace {

constexpr double hundredths = 100;       // of a millimetre
constexpr double pointsOfUnit = 0.02835; // PostScript points a hundredth of a millimetre

QByteArray number(double value, int decimals = 0) {
    return Numbers::formatFixed(value, decimals).toLatin1();
}

bool inColour() {
    return para().colours == AnvParaType::Colour;
}
bool negative() {
    return para().negative && !inColour();
}

QByteArray fraction(int percent) {
    if (percent <= 0 || percent > 100)
        return "0 ";
    return percent == 100 ? "1 " : '.' + QByteArray::number(percent).rightJustified(2, '0') + ' ';
}

// A name that stands in the program as it is: a settings file may bring any text.
bool isPostScriptName(const QString& name) {
    return !name.isEmpty() && std::all_of(name.begin(), name.end(), [](QChar c) {
        return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') ||
               QStringView(u"-_.+").contains(c);
    });
}

constexpr const char* standardFonts[]{"Helvetica", "Helvetica-Oblique", "Helvetica-Bold", "Helvetica-BoldOblique"};
constexpr const char* fontCommands[]{"fo", "fok", "fof", "fofk"}; // plain, italic, bold, both

QByteArray fontName(int font, int style) {
    const QString& own = para().fonts[font][style];
    const QString& ofMap = LagraTxt::Widths().fonts[font][style].faceName;
    for (const QString& name : {own, font > 0 ? ofMap : QString()})
        if (isPostScriptName(name))
            return name.toLatin1();
    return standardFonts[style];
}

// With the older letter font the vector names other codes, and the letters are sent by them.
constexpr std::pair<int, const char*> oldLetters[]{
    {170, "\\323"}, {172, "\\344"}, {176, "\\312"}, {180, "\\302"}, {186, "\\325"}, {188, "\\364"},
    {193, "\\340"}, {196, "\\311"}, {197, "\\342"}, {198, "\\341"}, {201, "\\347"}, {214, "\\333"},
    {216, "\\351"}, {220, "\\300"}, {225, "\\360"}, {228, "\\331"}, {229, "\\362"}, {230, "\\361"},
    {233, "\\367"}, {246, "\\334"}, {248, "\\371"}, {252, "\\321"}};

QByteArray escaped(char c) {
    switch (c) {
    case '(':
        return "\\050";
    case ')':
        return "\\051";
    case '\\':
        return "\\134";
    }
    return uchar(c) < 32 ? QByteArray(" ") : QByteArray(1, c);
}

QByteArray letters(const QString& text) {
    const bool old = !DefFiler::LetterFont().ansi;
    QByteArray out;
    for (const char c : Text::encode(text)) {
        const auto found = std::find_if(std::begin(oldLetters), std::end(oldLetters),
                                        [&](const auto& letter) { return letter.first == uchar(c); });
        out += old && found != std::end(oldLetters) ? QByteArray(found->second) : escaped(c);
    }
    return out;
}

// The angle of a vector, in degrees from -90 to 270.
double angleOf(PointD v) {
    const double up = v.x == 0 ? std::copysign(90, v.y) : std::atan(v.y / std::abs(v.x)) * 180 / M_PI;
    return v.x < 0 ? 180 - up : up;
}

} // namespace

PlotPost::PlotPost() : output_(QStringLiteral(".EPS")) {}

void PlotPost::endLine() {
    output_.WriteText(line_ + "\r\n");
    line_.clear();
    output_.SplitHere();
}

void PlotPost::line(const QByteArray& text) {
    put(text);
    endLine();
}

void PlotPost::point(Point p) {
    put(QByteArray::number(p.x) + ' ' + QByteArray::number(p.y));
}

void PlotPost::startPath() {
    if (std::exchange(moved_, false)) {
        point(last_);
        line(" m");
    }
}

// ---- the file ----

void PlotPost::BeginPlot(const QString& name, const PlotSheet& sheet) {
    font_ = -1;
    size_ = -1;
    points_ = 0;
    moved_ = false;
    line_.clear();
    output_.OpenOutput(name);

    const double ratio = Plotface::state().postScriptRatio;
    const double width = sheet.width * ratio, height = sheet.height * ratio;
    const QByteArray w = number(width / 25.4 * 72 + 1), h = number(height / 25.4 * 72 + 1);
    QByteArray title = Text::encode(name);
    title.removeIf([](char c) { return uchar(c) < 32; });
    line("%!PS-Adobe-2.0 EPSF-2.0");
    line("%%Creator: RITVY");
    line("%%Title: " + title);
    line("%%BoundingBox: 0 0 " + w + ' ' + h);
    line("%%EndComments");
    const int page = para().pageSize;
    if (page == AnvParaType::PageDevice)
        line("<</PageSize[" + w + ' ' + h + "]>>setpagedevice");
    else
        line((page == AnvParaType::Xerox   ? "%%"
              : page == AnvParaType::Unset ? "%"
                                           : "") +
             ("statusdict begin " + w + ' ' + h + " 0 1 setpageparams end"));
    if (page == AnvParaType::Xerox && (width > 210 || height > 297))
        line("a3");
    const QByteArray scale = number(ratio * pointsOfUnit, 8);
    line(scale + ' ' + scale + " scale");
    prolog();
    if (negative()) {
        const QByteArray x0 = number(sheet.offsetX * hundredths), y0 = number(sheet.offsetY * hundredths),
                         x1 = number(sheet.width * hundredths), y1 = number(sheet.height * hundredths);
        line("0 setgray " + x0 + ' ' + y0 + " m " + x1 + ' ' + y0 + " l " + x1 + ' ' + y1 + " l " + x0 + ' ' + y1 +
             " l " + x0 + ' ' + y0 + " l f n");
    }
}

void PlotPost::prolog() {
    for (const char* procedure :
         {"/l { lineto } def", "/m { moveto } def", "/c { closepath } def", "/f { eofill } def", "/n { newpath } def",
          "/s { stroke } def", "/w { setlinewidth } def", "/lc { setlinecap } def", "/gs { gsave } def",
          "/gr { grestore } def", "/tr { translate } def", "/ro { rotate 0 0 moveto } def",
          "/p { moveto 1 0 rlineto } def"})
        line(procedure);
    if (inColour())
        line("/cmyk { setcmykcolor } def");
    if (inColour() && para().overprint)
        line("/O {0 ne setoverprint} bind def");
    fontProlog();
}

void PlotPost::fontProlog() {
    // "/Font /New vector ReEncodeSmall": Font again as New, where the vector's codes have the vector's letters.
    for (const char* procedure :
         {"/reencsmalldict 12 dict def", "/ReEncodeSmall {", "  reencsmalldict begin",
          "  /vector exch def /newname exch def /base exch findfont def", "  /newfont base length dict def",
          "  base { 1 index /FID eq { pop pop } { newfont 3 1 roll put } ifelse } forall",
          "  /letters base /Encoding get 256 array copy def",
          "  0 2 vector length 2 sub { dup vector exch get exch 1 add vector exch get letters 3 1 roll put } for",
          "  newfont /Encoding letters put newfont /FontName newname put", "  newname newfont definefont pop",
          "  end } def"})
        line(procedure);
    line("/scandvec[");
    if (!DefFiler::LetterFont().ansi) {
        for (const char* codes : {"8#300/Udieresis  8#311/Adieresis 8#321/udieresis 8#322/Ograve",
                                  "8#323/Scaron     8#324/ograve    8#325/scaron    8#330/Edieresis",
                                  "8#331/adieresis  8#332/edieresis 8#333/Odieresis 8#334/odieresis",
                                  "8#340/Aacute     8#342/Aring     8#344/Zcaron    8#347/Eacute",
                                  "8#360/aacute     8#362/aring     8#364/zcaron    8#367/eacute"})
            line(codes);
    } else {
        QByteArrayList codes;
        const auto write = [&] {
            line(codes.join("  "));
            codes.clear();
        };
        for (int code = firstGlyphName; code < 256; ++code) {
            if (const QByteArray name = glyphName(code); !name.isEmpty())
                codes += QByteArray::number(code) + '/' + name;
            if (codes.size() == 4)
                write();
        }
        if (!codes.isEmpty())
            write();
    }
    line("]def");

    fonts_ = {true};
    for (int code = 0; code < Codes::of(ObjectType::Text); ++code)
        if (const TManerDef* text = LagraMan::GetDefinition(ObjectType::Text, code); text && !text->Font.isEmpty())
            if (const int font = text->Font[0].digitValue(); font > 0)
                fonts_[font] = true;
    QSet<QByteArray> encoded;
    for (int font = 0; font < int(fonts_.size()); ++font) {
        for (int style = 0; fonts_[font] && style < 4; ++style) {
            const QByteArray name = fontName(font, style);
            if (!encoded.contains(name))
                line('/' + name + " /" + name + "-S scandvec ReEncodeSmall");
            encoded += name;
            line('/' + QByteArray(fontCommands[style]) + (font ? QByteArray::number(font) : QByteArray()) + " { /" +
                 name + "-S findfont } def");
        }
    }
    line("/sfo { scalefont setfont } def");
}

void PlotPost::EndPlot() {
    if (points_ > 0)
        line("s");
    points_ = 0;
    for (int copy = 1; copy < para().copies; ++copy)
        line("copypage");
    line("showpage");
    line("%%Trailer");
    output_.CloseOutput();
}

// ---- drawing ----

void PlotPost::tellPen(bool forText) {
    const auto tell = [&](bool changed, const auto& text) {
        if (!changed)
            return;
        StrokePath();
        line(text());
    };
    Plotface::Pen& p = pen();
    tell(para().setScreen && p.screen.changed(), [&] {
        const Plotface::Screen& screen = p.screen.value;
        const char* spot = screen.spot == 1   ? "{dup 5 mul 8 div mul exch dup mul add sqrt 1 exch sub}"
                           : screen.spot == 2 ? "{pop}"
                           : negative()       ? "{abs 1 sub dup mul exch abs 1 sub dup mul add 1 sub}"
                                              : "{dup mul exch dup mul add 1 exch sub}";
        return QByteArray::number(screen.frequency) + ' ' + QByteArray::number(screen.angle) + ' ' + spot +
               " setscreen";
    });
    tell(inColour() && para().overprint && p.overprint.changed(),
         [&] { return QByteArray(p.overprint.value ? "1 O" : "0 O"); });
    tell(inColour() && p.cmyk.changed(), [&] {
        QByteArray text;
        for (const qint8 percent : p.cmyk.value)
            text += fraction(percent);
        return text + "cmyk";
    });
    tell(!inColour() && p.grey.changed(), [&] {
        const int grey = std::clamp(p.grey.value, 0, 100);
        return fraction(negative() ? grey : 100 - grey) + "setgray";
    });
    if (forText)
        return;
    tell(p.width.changed(), [&] { return number(p.width.value * hundredths) + " w"; });
    tell(p.cap.changed(), [&] { return QByteArray::number(p.cap.value) + " lc"; });
    tell(p.join.changed(), [&] { return QByteArray::number(p.join.value) + " setlinejoin"; });
}

void PlotPost::PenTo(Step step, PointD at) {
    const Point p{qint64(std::nearbyint(at.x * hundredths)), qint64(std::nearbyint(at.y * hundredths))};
    if (step == Move) {
        moved_ = true;
        last_ = p;
        return;
    }
    tellPen(false);
    if (step == Draw) {
        startPath();
        point(p);
        line(" l");
    } else {
        point(p);
        line(" p");
        moved_ = true;
    }
    ++points_;
    last_ = p;
    if (points_ > para().maxPoints && !Plotface::state().filling)
        StrokePath();
}

void PlotPost::StrokePath() {
    if (points_ > 0)
        line("s n");
    points_ = 0;
    moved_ = true;
}

void PlotPost::FillPath() {
    line("f n");
    points_ = 0;
    moved_ = true;
}

void PlotPost::ArcTo(PointD end, PointD centre) {
    tellPen(false);
    startPath();
    const PointD radius = end - centre, start = PointD(double(last_.x), double(last_.y)) * (1 / hundredths) - centre;
    const QByteArray from = number(angleOf(start), 2);
    const Point at{qint64(std::nearbyint(end.x * hundredths)), qint64(std::nearbyint(end.y * hundredths))};
    const bool round = at.x == last_.x && at.y == last_.y; // the whole way
    const QByteArray to = number(round ? angleOf(start) - 360 : angleOf(radius), 2);
    line(number(centre.x * hundredths) + ' ' + number(centre.y * hundredths) + ' ' +
         number(std::hypot(radius.x, radius.y) * hundredths) + ' ' + from + ' ' + to + " arcn");
    last_ = at;
    points_ += 3;
}

// ---- texts ----

void PlotPost::text(const PlotText& text, const QByteArray& show) {
    StrokePath();
    const bool outline = text.outline > 0;
    if (outline) {
        Plotface::SetLineWidth(text.outline);
        Plotface::SetLineJoin(1);
    }
    tellPen(!outline);
    const double size = RivMath::Distance(text.topLeft, text.baseLeft) * hundredths * DrawFonts::emOfHeight;
    if (text.styleCode != font_ || std::abs(size - size_) > 2) {
        const int style = std::clamp(text.styleCode / 1000, 0, 3), font = text.styleCode % 1000;
        put(fontCommands[style]);
        if (font > 0 && font < int(fonts_.size()) && fonts_[font])
            put(QByteArray::number(font));
        line(' ' + number(size) + " sfo");
        font_ = text.styleCode;
        size_ = size;
    }
    const PointD along = text.baseRight - text.baseLeft;
    const QByteArray start = number(text.baseLeft.x * hundredths) + ' ' + number(text.baseLeft.y * hundredths);
    const double angle = angleOf(along);
    const bool turned = number(angle) != "0" && !(along == PointD());
    if (text.window) {
        const auto& [a, b] = *text.window;
        const QByteArray x0 = number(a.x * hundredths) + ' ', y0 = number(a.y * hundredths),
                         x1 = number(b.x * hundredths) + ' ', y1 = number(b.y * hundredths);
        line("gs n " + x0 + y0 + " m " + x1 + y0 + " l " + x1 + y1 + " l " + x0 + y1 + " l c clip n");
    }
    put(turned ? "gs " + start + " tr " + number(angle) + " ro" : start + " m");
    put(show);
    line(turned ? " gr" : "");
    if (text.window)
        line("gr");
}

void PlotPost::DrawText(const PlotText& run) {
    text(run, " (" + letters(run.text) + (run.outline > 0 ? ") false charpath s n" : ") show"));
}

void PlotPost::DrawWideText(const PlotText& run) {
    const auto& special = LagraTxt::SpecialCharacters();
    QByteArray show;
    bool open = false;
    const auto string = [&](bool wanted) {
        if (wanted != open)
            show += wanted ? " (" : run.outline > 0 ? ") false charpath s n" : ") show";
        open = wanted;
    };
    for (const QChar c : run.text) {
        const int code = c.unicode();
        const auto found = std::find(special.begin(), special.end(), char16_t(code));
        if (code < 256 || found != special.end()) {
            string(true);
            show += escaped(code < 256 ? char(code) : char(128 + (found - special.begin())));
        } else if (const QByteArray name = glyphName(code); code <= lastGlyphName && !name.isEmpty()) {
            if (run.outline > 0)
                return; // a letter shown by its name has no path
            string(false);
            show += " /" + name + " glyphshow";
        }
    }
    string(false);
    text(run, show);
}
