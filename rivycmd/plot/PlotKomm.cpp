#include "rivycmd/plot/PlotKomm.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/plot/PlotUt.h"

namespace PlotKomm {
namespace {

using P = AnvParaType;
using F = Fields;

constexpr int styles[]{0, 2, 1, 3}; // as people are shown them: plain, bold, italic, both
constexpr const char* imageNames[]{"BMP", "JPG", "GIF", "TIF"};
constexpr const char* colourNames[]{"", "_Farg", "_4Farg", "_FlerFarg"};
constexpr const char* styleLetters[]{"", "K", "F", "FK"}; // of a font number: plain, italic, bold, both

// ---- when a key is written ----

template <int... formats> bool only(const P& p) {
    return ((p.format == formats) || ...);
}
constexpr auto postScript = only<P::PostScript>, hpGl = only<P::HpGl>, raster = only<P::Raster>,
               withOffset = only<P::PostScript, P::HpGl>;
constexpr auto never = SettingsKeys::never<P>;

// ---- #FORMAT ----

bool setFormat(P& p, const QString& word) {
    p.hpgl2 = word == QLatin1String("HPGL/2");
    p.colours = P::BlackAndWhite;
    if (word.startsWith(u"HPGL")) {
        p.format = P::HpGl;
        p.colours = P::GroupFilms;
    } else if (word.startsWith(u"POSTSCRIPT")) {
        p.format = P::PostScript;
        for (int i = 1; i < int(std::size(colourNames)); ++i)
            if (word.mid(10) == QString::fromLatin1(colourNames[i]).toUpper())
                p.colours = i;
    } else if (word == QLatin1String("METAFILE")) {
        p.format = P::Metafile;
    } else if (word.startsWith(u"RASTER")) {
        p.format = P::Raster;
        p.colours = P::Colour;
        p.image = P::Bmp;
        for (int i = 0; i < int(std::size(imageNames)); ++i)
            if (word.mid(7, 3) == QLatin1String(imageNames[i]))
                p.image = i;
    } else if (word.startsWith(u"AI")) {
        p.format = P::Illustrator;
        p.colours = P::Colour;
    } else {
        return false;
    }
    return true;
}

QString formatWord(const P& p) {
    switch (p.format) {
    case P::HpGl:
        return p.hpgl2 ? QStringLiteral("HPGL/2") : QStringLiteral("HPGL");
    case P::PostScript:
        return QStringLiteral("PostScript") + QLatin1String(colourNames[p.colours]);
    case P::Raster:
        return QStringLiteral("RASTER_") + QLatin1String(imageNames[p.image]);
    case P::Illustrator:
        return QStringLiteral("AI");
    default:
        return QStringLiteral("METAFILE");
    }
}

void chooseFormat(F& f, P& p) {
    std::vector<F::Word> formats{
        {QStringLiteral("PostScript"), QStringLiteral("PostScript - Svartvit")},
        {QStringLiteral("PostScript_Farg"), QStringLiteral("PostScript - Färg")},
        {QStringLiteral("PostScript_4Farg"), QStringLiteral("PostScript - 4-färgsfilmer")},
        {QStringLiteral("PostScript_FlerFarg"), QStringLiteral("PostScript - Fler färgsfilmer")},
        {QStringLiteral("HPGL"), QStringLiteral("HPGL")},
        {QStringLiteral("HPGL/2"), QStringLiteral("HPGL / 2")},
        {QStringLiteral("RASTER_BMP"), QStringLiteral("Raster - Bmp")},
        {QStringLiteral("RASTER_JPG"), QStringLiteral("Raster - Jpeg")},
        {QStringLiteral("RASTER_GIF"), QStringLiteral("Raster - Gif")},
        {QStringLiteral("RASTER_TIF"), QStringLiteral("Raster - Tiff")},
        {QStringLiteral("AI"), QStringLiteral("AI (Adobe)")}};
    if (p.format == P::Metafile)
        formats.push_back({QStringLiteral("METAFILE"), QStringLiteral("METAFILE")});
    const QString before = formatWord(p);
    int chosen = 0;
    while (formats[std::size_t(chosen)].written != before)
        ++chosen;
    f.word(chosen, formats, -1, QStringLiteral("Typ:"));
    const QString word = formats[std::size_t(chosen)].written;
    if (word == before)
        return;
    setFormat(p, word.toUpper());
    if (p.format == P::HpGl && p.hpgl2) // such a plotter has all colours at once
        p.colours = P::Colour;
}

void outputFormat(F& f, P& p) {
    QString word = formatWord(p);
    if (f.forming())
        chooseFormat(f, p);
    else if (f.raw(word, QStringLiteral("Typ:")) && !setFormat(p, word.toUpper()))
        f.refuse(QStringLiteral("Utformatet"));
}

// What has a fixed depth is said so; the others may be any that people use.
void bitsPerPixel(F& f, P& p) {
    static const QStringList depths{QStringLiteral("4"),  QStringLiteral("8"),  QStringLiteral("15"),
                                    QStringLiteral("16"), QStringLiteral("24"), QStringLiteral("32")};
    const QString caption = QStringLiteral("Bitar per pixel:");
    if (!f.forming()) {
        f.integer(p.bitsPerPixel, 1, 32, caption);
        return;
    }
    if (p.image == P::Jpeg || p.image == P::Gif)
        p.bitsPerPixel = p.image == P::Jpeg ? 24 : 8;
    QStringList choices =
        p.image == P::Jpeg || p.image == P::Gif ? QStringList{QString::number(p.bitsPerPixel)} : depths;
    if (const QString own = QString::number(p.bitsPerPixel); !choices.contains(own))
        choices += own;
    int chosen = int(choices.indexOf(QString::number(p.bitsPerPixel)));
    f.choice(chosen, choices, caption);
    p.bitsPerPixel = choices[chosen].toInt();
}

void smoothing(F& f, P& p) {
    const QString caption = QStringLiteral("Kant utjämning");
    if (!f.forming() || p.smoothing > 4) {
        f.integer(p.smoothing, 0, 32, caption);
        return;
    }
    f.choice(p.smoothing,
             {QStringLiteral("Nej"), QStringLiteral("Ja, 2"), QStringLiteral("Ja, 3"), QStringLiteral("Ja, 4"),
              QStringLiteral("Ja, 5")},
             caption);
}

void setScreen(F& f, P& p) {
    f.yesNo(p.setScreen, {QStringLiteral("Med \"setscreen\""), "CheckBoxMedSetScreen"});
}

void colours(F& f, P& p) {
    f.follows(p.hpgl2);
    bool colour = p.colours == P::Colour;
    if (!f.yesNo(colour, QStringLiteral("Färg enligt CMYK")))
        return;
    if (colour)
        p.colours = P::Colour;
    else if (p.colours == P::Colour)
        p.colours = p.format == P::HpGl ? P::GroupFilms : P::BlackAndWhite;
}

void offset(F& f, P& p) {
    const bool hpGl = p.format == P::HpGl, shown = f.writing() || f.forming();
    if ((hpGl || !shown) && f.instead(p.centred, QStringLiteral("M"), QStringLiteral("Har origo mitt på pappret")))
        return;
    if (hpGl && shown) // it has no numbers
        return;
    f.number(p.offsetX, {-999, 999, 0, 999}, QStringLiteral("Offset i mm X:"));
    f.number(p.offsetY, {-999, 999, 0, 999}, QStringLiteral("Y:"));
}

void screenFrequency(F& f, P& p) {
    f.follows(p.setScreen);
    f.integer(p.screenFrequency, F::Range{0, 99999, 1, 9999}, QStringLiteral("Rastertäthet:"));
}

void screenAngles(F& f, P& p) {
    f.follows(p.setScreen);
    static const QStringList films{QStringLiteral("Cyan"), QStringLiteral("Magenta"), QStringLiteral("Gul"),
                                   QStringLiteral("Svart")};
    for (int i = 0; i < 4; ++i) {
        f.integer(p.screenAngles[std::size_t(i)], -360, 360, films[i]);
        f.mayEnd();
    }
}

void spot(F& f, P& p) {
    f.follows(p.setScreen);
    f.word(p.screenSpot,
           {{QStringLiteral("P"), QStringLiteral("Punkt")},
            {QStringLiteral("E"), QStringLiteral("Ellips")},
            {QStringLiteral("L"), QStringLiteral("Linje")}},
           -1, QStringLiteral("Raster"));
}

void pageSize(F& f, P& p) {
    f.word(p.pageSize,
           {{QStringLiteral("N"), QStringLiteral("Nej")},
            {QStringLiteral("J"), QStringLiteral("Ja")},
            {QStringLiteral("Xerox"), QStringLiteral("Ja,RankXerox")},
            {QStringLiteral("Page"), QStringLiteral("Ja,Page Size")}},
           -1, {QStringLiteral("Med \"pageparams\""), "RadioGroupMedPageParams"});
}

void upright(F& f, P& p) {
    f.follows(p.format != P::Raster);
    f.word(p.upright,
           {{QStringLiteral("N"), QStringLiteral("Alltid liggande")},
            {QStringLiteral("J"), QStringLiteral("Alltid stående")},
            {QStringLiteral("S"), QStringLiteral("Största sidan upp")},
            {QStringLiteral("L"), QStringLiteral("Minsta sidan upp")}},
           -1, QStringLiteral("Orientering"));
}

void pixelSize(F& f, P& p) {
    f.number(p.pixelMm, {0.00001, 99}, QStringLiteral("Upplosning (mm/pixlar)"));
    if (!f.forming())
        return;
    const auto pixels = [&](double length) { return Numbers::formatFixed(length / p.pixelMm, 0); };
    f.note(p.maxWidth >= 1 && p.maxHeight >= 1
               ? QStringLiteral("%1*%2 pixlar").arg(pixels(p.maxWidth), pixels(p.maxHeight))
               : QStringLiteral("?*? pixlar"));
}

void pages(F& f, P& p) {
    f.yesNo(p.pages, QStringLiteral("Flera sidor"));
    f.follows(p.pages);
    f.number(p.overlap, {0, 999}, QStringLiteral("Överlappning:"), 3, F::Millimetres);
    if (f.forming() && p.pages && !(p.maxWidth > 0 && p.maxHeight > 0))
        f.refuse(QStringLiteral("Flera sidor behöver bredd och höjd"));
}

// ---- #LAYOUT ----

void frame(F& f, P& p) {
    if (!f.on(p.frame, QStringLiteral("Med ram")))
        return;
    f.number(p.frameOffset, {-999, 999, 0, 999}, QStringLiteral("Placering"), 3, F::Millimetres);
    f.number(p.frameWidth, {0.01, 999, 0.1, 100}, QStringLiteral("Linjebredd"), 3, F::Millimetres);
    f.integer(p.framePen, {0.01, 999, 1, 20}, QStringLiteral("Plotgrupp"));
    f.colour(p.frameColour, QStringLiteral("CMYK"));
    f.yesNo(p.frameCornersOnly, QStringLiteral("Som klammrar"));
    if (f.follows(p.frameCornersOnly))
        f.number(p.frameCorner, {0.1, 999}, QStringLiteral("Storlek"), 3, F::Millimetres);
}

void ticks(F& f, P& p) {
    f.follows(p.frame);
    if (!f.on(p.ticks, QStringLiteral("Med koordinater")))
        return;
    f.integer(p.tickPen, {0.01, 999, 1, 20}, QStringLiteral("Plotgrupp"));
    f.colour(p.tickColour, QStringLiteral("CMYK"));
}

void crosses(F& f, P& p) {
    if (!f.on(p.crosses, QStringLiteral("Med kryss")))
        return;
    f.number(p.crossSize, {0.01, 100}, QStringLiteral("Storlek"), 3, F::Millimetres);
    f.number(p.crossSpacing, {0.01, 1000000}, QStringLiteral("Avstånd"), 3, F::Metres);
    f.yesNo(p.crossLabels, QStringLiteral("Med koordinater"));
}

// ---- #FONTER ----

bool chooseFont(P& p, const QString& text) {
    if (text.isEmpty() || text[0] < u'0' || text[0] > u'9')
        return false;
    p.namedFont = text[0].digitValue();
    const QString style = text.mid(1);
    p.namedStyle = style.isEmpty() ? 0 : style.size() > 1 ? 3 : style == QLatin1String("K") ? 1 : 2;
    return p.namedStyle != 2 || style == QLatin1String("F");
}

void fontNames(F& f, P& p) {
    static const std::array<QString, 4> captions{QStringLiteral("Normal"), QStringLiteral("Kursiv"),
                                                 QStringLiteral("Fet"), QStringLiteral("Fet-Kursiv")};
    if (f.forming()) {
        for (std::size_t number = 1; number < p.fonts.size(); ++number) {
            f.line(number > 1 ? QString::number(number) : QStringLiteral("PostScript fonter:   1"));
            for (const int style : styles)
                f.text(p.fonts[number][std::size_t(style)], {captions[std::size_t(style)], nullptr, true});
            f.again();
        }
        return;
    }
    if (!f.writing()) {
        QString which;
        if (f.raw(which, QStringLiteral("Font")) && !chooseFont(p, which))
            f.refuse();
        f.text(p.fonts[std::size_t(p.namedFont)][std::size_t(p.namedStyle)], QStringLiteral("PostScript fonter:"));
        return;
    }
    for (std::size_t number = 0; number < p.fonts.size(); ++number)
        for (std::size_t style = 0; style < 4; ++style)
            if (QString& name = p.fonts[number][style]; !name.isEmpty()) {
                QString which = QString::number(number) + QString::fromLatin1(styleLetters[style]).leftJustified(3);
                f.again();
                f.raw(which, {});
                f.text(name, {});
            }
}

// ---- #KARTA ----

void map(F& f, P& p) {
    if (!f.map(p.map, QStringLiteral("Karta")))
        return;
    if (std::exchange(runState().para.baskatChanged, false))
        p.maner = p.name = QString();
    LoadMapSettings(p);
}

void scale(F& f, P& p) {
    if (f.own(p.scale != RivData::MapScale(), QStringLiteral("Skala: annan än kartan")))
        f.number(p.scale, {.min = 1, .max = 999999999, .written = 0}, QStringLiteral("1:"), 0);
}

void symbolScales(F& f, P& p) {
    static const QStringList names{QStringLiteral("Punkt:"), QStringLiteral("Linbredd:"), QStringLiteral("Yt:")};
    const auto& factors = RivData::SymbolFactors();
    if (!f.own(p.symbolScales != std::array{factors[0], factors[3], factors[2]},
               QStringLiteral("Andra manérskalor än kartan")))
        return;
    for (int i = 0; i < 3; ++i)
        f.number(p.symbolScales[std::size_t(i)], {.min = 0.01, .max = 999, .written = 2}, names[i], 2);
}

void maner(F& f, P& p) {
    QString spec = f.writing() && p.maner == DefFiler::ManerPath(false) ? QString() : p.maner;
    if (f.spec(spec, QStringLiteral("Manér, annan fil än karta/projekt"), QStringLiteral("M_")))
        p.maner = spec;
}

// ---- #UTKORNING ----

void extent(F& f, P& p) {
    if (f.extent(p.extent, QStringLiteral("Kapning - Utbredning")) && p.extent.kind == 'B')
        p.extent.kind = 'M';
}

void plotLog(F& f, P& p) {
    f.yesNo(p.viaPlotLog, QStringLiteral("Via Plotlogfil"));
    f.follows(p.viaPlotLog);
    QString spec = f.writing() && !p.viaPlotLog ? QString() : p.plotLog;
    if (f.spec(spec, QStringLiteral("Annan fil än karta/projekt"), PlotKomm::PlotLogKind(p)))
        p.plotLog = spec;
}

void output(F& f, P& p) {
    f.yesNo(p.toFile, QStringLiteral("Till fil"));
    QString& place = p.toFile ? p.folder : p.printer;
    QString text = f.writing() ? u'\'' + (p.toFile ? KommTolk::PortableFolder(place) : place) + u'\'' : place;
    const QStringList places =
        !f.forming() ? QStringList()
        : p.toFile   ? QStringList{QStringLiteral("%ACTPROJKAT%\\PLOTFILE"), QStringLiteral("%ACTPROJKAT%\\%BASKAT%"),
                                 QStringLiteral("%STARTKAT%\\PLOTFILE")}
                     : PlotUt::printers();
    if (!f.oneOf(text, places,
                 p.toFile ? QStringLiteral("Mapp (alt skriv LPT1: ):") : QStringLiteral("Annan skrivare än aktuella")))
        return;
    place = text;
    if (f.forming() && p.toFile && place.isEmpty())
        f.refuse();
}

void fileName(F& f, P& p) {
    if (!f.writing() || !p.name.isEmpty())
        f.text(p.name, QStringLiteral("Ev. eget fil- och rubriknamn"));
    if (f.forming() && !p.name.isEmpty() && !Paths::isPlainName(p.name))
        f.refuse(QStringLiteral("Så kan ingen fil heta"));
}

// A key with one value.
#define YES_NO(field, caption) [](F& f, P& p) { f.yesNo(p.field, QStringLiteral(caption)); }
#define TEXT(field, caption) [](F& f, P& p) { f.text(p.field, QStringLiteral(caption)); }
#define NUMBER(field, caption, ...) [](F& f, P& p) { f.number(p.field, {__VA_ARGS__}, QStringLiteral(caption)); }
#define MILLIMETRES(field, caption, most)                                                                              \
    [](F& f, P& p) { f.number(p.field, {0, most}, QStringLiteral(caption), 3, F::Millimetres); }
#define INTEGER(field, caption, ...)                                                                                   \
    [](F& f, P& p) { f.integer(p.field, F::Range{__VA_ARGS__}, QStringLiteral(caption)); }

} // namespace

const std::vector<SettingsKey<AnvParaType>>& Keys() {
    // clang-format off
    static const std::vector<SettingsKey<AnvParaType>> keys{
        {u"UTFORMAT", 'f', outputFormat},
        {u"Negativt", 'f', [](F& f, P& p) { f.follows(p.colours != P::Colour); f.yesNo(p.negative, QStringLiteral("Negativt")); }, postScript},
        {u"Overprint", 'f', [](F& f, P& p) { f.follows(p.colours == P::Colour); f.yesNo(p.overprint, QStringLiteral("Med överskriv")); }, postScript},
        {u"Preview", 'f', [](F& f, P& p) { f.follows(p.colours == P::Colour); f.yesNo(p.preview, QStringLiteral("Med preview")); }, postScript},
        {u"MedSetScreen", 'f', setScreen, postScript},
        {u"RasterTathet", 'f', screenFrequency, postScript},
        {u"RasterVinkel", 'f', screenAngles, postScript},
        {u"RasterTyp", 'f', spot, postScript},
        {u"SetPageParams", 'f', pageSize, postScript},
        {u"MedCmykFarg", 'f', colours, hpGl},
        {u"TvarLinje", 'f', [](F& f, P& p) { f.follows(!p.hpgl2); f.yesNo(p.crossStrokes, QStringLiteral("Rita tvärstreck vid bredalinjer")); }, hpGl},
        {u"FetaBestandNummer", 'f', YES_NO(boldStandNumbers, "Feta bestånds nummer"), hpGl},
        {u"Offset", 'f', offset, withOffset},
        {u"RasterFil_Upplos", 'f', pixelSize, raster},
        {u"BitPerPixel", 'f', bitsPerPixel, raster},
        {u"RasterFil_KantUtjamn", 'f', smoothing, raster},
        {u"JpegQuality", 'f', [](F& f, P& p) { f.follows(p.image == P::Jpeg); f.integer(p.jpegQuality, 1, 100, QStringLiteral("Kvalite:")); }, raster},
        {u"JpegProgEncoding", 'f', [](F& f, P& p) { f.follows(p.image == P::Jpeg); f.yesNo(p.jpegProgressive, QStringLiteral("Progresiv kodning")); }, raster},
        {u"PlotBredd", 'f', MILLIMETRES(maxWidth, "Bredd:", 9999)},
        {u"PlotHojd", 'f', MILLIMETRES(maxHeight, "Höjd:", 9999)},
        {u"Marginal", 'f', MILLIMETRES(margin, "Marginal:", 999)},
        {u"ManyPage", 'f', pages},
        {u"Staende", 'f', upright},
        {u"MaxKoord", 'f', [](F& f, P& p) { f.follows(p.format != P::Raster); f.integer(p.maxPoints, F::Range{10, 999999999, 10, 999999}, QStringLiteral("Max koordinater:")); }},
        {u"StartInitFil", 'f', [](F& f, P& p) { f.follows(p.format != P::Raster); f.file(p.startInitFile, QStringLiteral("Startfil:")); }},
        {u"SlutInitFil", 'f', [](F& f, P& p) { f.follows(p.format != P::Raster); f.file(p.endInitFile, QStringLiteral("Slutfil:")); }},

        {u"Rubrik", 'l', TEXT(title, "Med rubrik")},
        {u"Passmarke", 'l', YES_NO(registrationMarks, "Med passmärke")},
        {u"Ram", 'l', frame},
        {u"RamKoord", 'l', ticks},
        {u"Kryss", 'l', crosses},

        {u"RENSA_FONTNAMN", 'o', [](F& f, P& p) { if (f.bare()) p.fonts = {}; }},
        {u"FontNamn", 'o', fontNames},
        {u"Bokstav", 'o', YES_NO(letterByLetter, "Utkörning bokstav för bokstav")},

        {u"BASKAT", 'k', map},
        {u"FILVAL", 'k', [](F& f, P& p) { f.sheets(p.sheets, QStringLiteral("Delblad / skikt:")); }},
        {u"URVAL", 'k', [](F& f, P&) { QString text; f.raw(text, {}); }, never}, // of older files, without effect
        {u"Skala", 'k', scale},
        {u"ManerSkala", 'k', symbolScales},
        {u"ManerFil", 'k', maner},

        {u"KapRekt", 'u', extent},
        {u"FilbytGrans", 'u', NUMBER(splitMegabytes, "", 0, 99999999), never},
        {u"ViaPlotlog", 'u', plotLog},
        {u"TillFil", 'u', output},
        {u"FilRubrikNamn", 'u', fileName},
        {u"Copies", 'u', INTEGER(copies, "", 0.99, 99999), never},
    };
    // clang-format on
    return keys;
}

SettingsHooks::Value HandlePlotKey(P& para, const QString& key, const QString& value, int number) {
    return SettingsKeys::read(Keys(), para, key, value, number);
}

QStringList WritePlotSection(const P& para, char section) {
    const char* name = section == 'f'   ? "#FORMAT ;"
                       : section == 'l' ? "#LAYOUT ;"
                       : section == 'o' ? "#FONTER ;"
                       : section == 'k' ? "#KARTA ;"
                                        : "#UTKORNING ;";
    SectionLines lines{QString::fromLatin1(name)};
    SettingsKeys::write(Keys(), para, section, lines);
    if (section == 'u')
        lines.add(QStringLiteral("STARTMENY: "));
    return lines.lines();
}

QString PlotLogKind(const P& p) {
    constexpr const char* kinds[]{"Ms", "Mf", "M4", "Mm"}; // by AnvParaType::Colours
    return QString::fromLatin1(kinds[p.colours]);
}

QString PlotLog(const P& p) {
    using S = DefFiler::Setting;
    constexpr S settings[]{S::PlotlogSvartVit, S::PlotlogFarg, S::Plotlog4Film, S::PlotlogFlerFilm};
    return p.plotLog.isEmpty() ? DefFiler::MapSettingPath(settings[p.colours], false, true) : p.plotLog;
}

QString DescribePlotSettings(const P& p, char section) {
    QString text;
    if (section == 'f') {
        static const QStringList colours{QStringLiteral("Svart-Vit"), QStringLiteral("Färg"),
                                         QStringLiteral("4 färgfilmer"), QStringLiteral("Fler färgfilmer")};
        static const QStringList images{QStringLiteral("BMP"), QStringLiteral("JPEG"), QStringLiteral("GIF"),
                                        QStringLiteral("TIF")};
        text = p.format == P::PostScript    ? QStringLiteral("PostScript ") + colours[p.colours]
               : p.format == P::HpGl        ? (p.hpgl2 ? QStringLiteral("HPGL/2") : QStringLiteral("HPGL"))
               : p.format == P::Raster      ? QStringLiteral("Raster - ") + images[p.image]
               : p.format == P::Illustrator ? QStringLiteral("AI")
                                            : QStringLiteral("METAFILE");
    } else if (section == 'l') {
        const std::pair<bool, QString> parts[]{{!p.title.isEmpty(), QStringLiteral("Rubrik ")},
                                               {p.registrationMarks, QStringLiteral("Passmärke ")},
                                               {p.frame, QStringLiteral("Ram ")},
                                               {p.crosses, QStringLiteral("Kryss")}};
        for (const auto& [on, name] : parts)
            text += on ? name : QString();
    } else {
        int names = 0;
        for (const auto& styles : p.fonts)
            for (const QString& name : styles)
                names += !name.isEmpty();
        text = (p.letterByLetter ? QStringLiteral("Bokstav  ") : QString()) +
               (names ? QStringLiteral("%1 nya fonter").arg(names) : QString());
    }
    return text.isEmpty() ? QStringLiteral("-") : text;
}

void LoadMapSettings(P& para) {
    const auto& factors = RivData::SymbolFactors();
    para.scale = RivData::MapScale();
    para.symbolScales = {factors[0], factors[3], factors[2]};
}

} // namespace PlotKomm
