#include "rivycmd/plot/PlotKomm.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"

namespace PlotKomm {
namespace {

using P = AnvParaType;
using F = Fields;

constexpr const char* imageNames[]{"BMP", "JPG", "GIF", "TIF"};
constexpr const char* colourNames[]{"", "_Farg", "_4Farg", "_FlerFarg"};
constexpr const char* styleLetters[]{"", "K", "F", "FK"}; // of a font number: plain, italic, bold, both

// ---- when a key is written ----

template <int... formats> bool only(const P& p) {
    return ((p.format == formats) || ...);
}
constexpr auto postScript = only<P::PostScript>, hpGl = only<P::HpGl>, raster = only<P::Raster>,
               withOffset = only<P::PostScript, P::HpGl>;
bool never(const P&) { // is only read
    return false;
}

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

void outputFormat(F& f, P& p) {
    QString word = formatWord(p);
    if (!f.raw(word, QStringLiteral("Typ:")) || setFormat(p, word.toUpper()))
        return;
    KommTolk::ReportError(QStringLiteral("Utformatet"));
    f.refuse();
}

void colours(F& f, P& p) {
    bool colour = p.colours == P::Colour;
    if (!f.yesNo(colour, QStringLiteral("Färg enligt CMYK")))
        return;
    if (colour)
        p.colours = P::Colour;
    else if (p.colours == P::Colour)
        p.colours = p.format == P::HpGl ? P::GroupFilms : P::BlackAndWhite;
}

void offset(F& f, P& p) {
    const bool writesOrigin = f.writing() && p.format == P::HpGl; // and no numbers
    if ((!f.writing() || writesOrigin) &&
        f.instead(p.centred, QStringLiteral("M"), QStringLiteral("Har origo mitt på pappret")))
        return;
    if (writesOrigin)
        return;
    f.number(p.offsetX, {-999, 999, 0, 999}, QStringLiteral("Offset i mm X:"));
    f.number(p.offsetY, {-999, 999, 0, 999}, QStringLiteral("Y:"));
}

void screenAngles(F& f, P& p) {
    static const QStringList films{QStringLiteral("Cyan"), QStringLiteral("Magenta"), QStringLiteral("Gul"),
                                   QStringLiteral("Svart")};
    for (int i = 0; i < 4; ++i) {
        f.integer(p.screenAngles[std::size_t(i)], -360, 360, films[i]);
        f.mayEnd();
    }
}

void spot(F& f, P& p) {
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
    f.word(p.upright,
           {{QStringLiteral("N"), QStringLiteral("Alltid liggande")},
            {QStringLiteral("J"), QStringLiteral("Alltid stående")},
            {QStringLiteral("S"), QStringLiteral("Största sidan upp")},
            {QStringLiteral("L"), QStringLiteral("Minsta sidan upp")}},
           -1, QStringLiteral("Orientering"));
}

void pages(F& f, P& p) {
    f.yesNo(p.pages, QStringLiteral("Flera sidor"));
    f.number(p.overlap, {0, 999}, QStringLiteral("Överlappning:"));
}

// ---- #LAYOUT ----

void frame(F& f, P& p) {
    if (!f.on(p.frame, QStringLiteral("Med ram")))
        return;
    f.number(p.frameOffset, {-999, 999, 0, 999}, QStringLiteral("Placering"));
    f.number(p.frameWidth, {0.01, 999, 0.1, 100}, QStringLiteral("Linjebredd"));
    f.integer(p.framePen, {0.01, 999, 1, 20}, QStringLiteral("Plotgrupp"));
    f.colour(p.frameColour, QStringLiteral("CMYK"));
    f.yesNo(p.frameCornersOnly, QStringLiteral("Som klammrar"));
    if (p.frameCornersOnly || f.writing())
        f.number(p.frameCorner, {0.1, 999}, QStringLiteral("Storlek"));
}

void ticks(F& f, P& p) {
    if (!f.on(p.ticks, QStringLiteral("Med koordinater")))
        return;
    f.integer(p.tickPen, {0.01, 999, 1, 20}, QStringLiteral("Plotgrupp"));
    f.colour(p.tickColour, QStringLiteral("CMYK"));
}

void crosses(F& f, P& p) {
    if (!f.on(p.crosses, QStringLiteral("Med kryss")))
        return;
    f.number(p.crossSize, {0.01, 100}, QStringLiteral("Storlek"));
    f.number(p.crossSpacing, {0.01, 1000000}, QStringLiteral("Avstånd"));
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
    QString name = QStringLiteral("%ACTBASKAT%");
    if (!f.raw(name, QStringLiteral("Karta")))
        return;
    if (std::exchange(runState().para.baskatChanged, false))
        p.maner = p.name = QString();
    LoadMapSettings(p);
}

// As many decimals as people gave it.
void scaleOf(F& f, double& value, F::Range range, int decimals, const F::Name& name) {
    QString text = Numbers::formatFixed(value, decimals);
    f.writing() ? f.raw(text, name) : f.number(value, range, name, decimals);
}

void scale(F& f, P& p) {
    if (!f.writing() || p.scale != RivData::MapScale())
        scaleOf(f, p.scale, {1, 999999999}, 0, QStringLiteral("1:"));
}

void symbolScales(F& f, P& p) {
    static const QStringList names{QStringLiteral("Punkt:"), QStringLiteral("Linbredd:"), QStringLiteral("Yt:")};
    const auto& factors = RivData::SymbolFactors();
    if (f.writing() && p.symbolScales == std::array{factors[0], factors[3], factors[2]})
        return;
    for (int i = 0; i < 3; ++i)
        scaleOf(f, p.symbolScales[std::size_t(i)], {0.01, 999}, 2, names[i]);
}

void maner(F& f, P& p) {
    QString spec = f.writing() && p.maner == DefFiler::ManerPath(false) ? QString() : p.maner;
    if (f.spec(spec, QStringLiteral("Annan fil än karta/projekt")))
        p.maner = spec;
}

// ---- #UTKORNING ----

void extent(F& f, P& p) {
    if (f.extent(p.extent, QStringLiteral("Kapning - Utbredning")) && p.extent.kind == 'B')
        p.extent.kind = 'M';
}

void plotLog(F& f, P& p) {
    f.yesNo(p.viaPlotLog, QStringLiteral("Via Plotlogfil"));
    QString spec = f.writing() && !p.viaPlotLog ? QString() : p.plotLog;
    if (f.spec(spec, QStringLiteral("Annan fil än karta/projekt")))
        p.plotLog = spec;
}

// Where the file may be used, the project's folder may be another one.
QString portable(const QString& folder) {
    const auto& project = ProjUtil::ActiveProject();
    const QString parent = Paths::folderOf(folder);
    if (!parent.isEmpty() && ProjUtil::SameFolder(parent, project.projectFolder))
        return QStringLiteral("%ACTPROJKAT%\\") + Paths::nameOf(folder);
    if (!parent.isEmpty() && ProjUtil::SameFolder(parent, project.startFolder))
        return QStringLiteral("%STARTKAT%\\") + Paths::nameOf(folder);
    return folder;
}

void output(F& f, P& p) {
    f.yesNo(p.toFile, QStringLiteral("Till fil"));
    QString& place = p.toFile ? p.folder : p.printer;
    QString text = f.writing() ? u'\'' + (p.toFile ? portable(place) : place) + u'\'' : place;
    if (f.raw(text,
              p.toFile ? QStringLiteral("Mapp (alt skriv LPT1: ):") : QStringLiteral("Annan skrivare än aktuella")))
        place = text;
}

// A key with one value.
#define YES_NO(field, caption) [](F& f, P& p) { f.yesNo(p.field, QStringLiteral(caption)); }
#define TEXT(field, caption) [](F& f, P& p) { f.text(p.field, QStringLiteral(caption)); }
#define NUMBER(field, caption, ...) [](F& f, P& p) { f.number(p.field, {__VA_ARGS__}, QStringLiteral(caption)); }
#define INTEGER(field, caption, ...)                                                                                   \
    [](F& f, P& p) { f.integer(p.field, F::Range{__VA_ARGS__}, QStringLiteral(caption)); }

} // namespace

const std::vector<SettingsKey<AnvParaType>>& Keys() {
    // clang-format off
    static const std::vector<SettingsKey<AnvParaType>> keys{
        {u"UTFORMAT", 'f', outputFormat},
        {u"Negativt", 'f', YES_NO(negative, "Negativt"), postScript},
        {u"Overprint", 'f', YES_NO(overprint, "Med överskriv"), postScript},
        {u"Preview", 'f', YES_NO(preview, "Med preview"), postScript},
        {u"MedSetScreen", 'f', [](F& f, P& p) { f.yesNo(p.setScreen, {QStringLiteral("Med \"setscreen\""), "CheckBoxMedSetScreen"}); }, postScript},
        {u"RasterTathet", 'f', INTEGER(screenFrequency, "Rastertäthet:", 0, 99999, 1, 9999), postScript},
        {u"RasterVinkel", 'f', screenAngles, postScript},
        {u"RasterTyp", 'f', spot, postScript},
        {u"SetPageParams", 'f', pageSize, postScript},
        {u"MedCmykFarg", 'f', colours, hpGl},
        {u"TvarLinje", 'f', YES_NO(crossStrokes, "Rita tvärstreck vid bredalinjer"), hpGl},
        {u"FetaBestandNummer", 'f', YES_NO(boldStandNumbers, "Feta bestånds nummer"), hpGl},
        {u"Offset", 'f', offset, withOffset},
        {u"RasterFil_Upplos", 'f', NUMBER(pixelMm, "Upplosning (mm/pixlar)", 0.00001, 99), raster},
        {u"BitPerPixel", 'f', INTEGER(bitsPerPixel, "Bitar per pixel:", 1, 32), raster},
        {u"RasterFil_KantUtjamn", 'f', INTEGER(smoothing, "Kant utjämning", 0, 32), raster},
        {u"JpegQuality", 'f', INTEGER(jpegQuality, "Kvalite:", 1, 100), raster},
        {u"JpegProgEncoding", 'f', YES_NO(jpegProgressive, "Progresiv kodning"), raster},
        {u"PlotBredd", 'f', NUMBER(maxWidth, "Bredd:", 0, 9999)},
        {u"PlotHojd", 'f', NUMBER(maxHeight, "Höjd:", 0, 9999)},
        {u"Marginal", 'f', NUMBER(margin, "Marginal:", 0, 999)},
        {u"ManyPage", 'f', pages},
        {u"Staende", 'f', upright},
        {u"MaxKoord", 'f', INTEGER(maxPoints, "Max koordinater:", 10, 999999999, 10, 999999)},
        {u"StartInitFil", 'f', TEXT(startInitFile, "Startfil:")},
        {u"SlutInitFil", 'f', TEXT(endInitFile, "Slutfil:")},

        {u"Rubrik", 'l', TEXT(title, "Med rubrik")},
        {u"Passmarke", 'l', YES_NO(registrationMarks, "Med passmärke")},
        {u"Ram", 'l', frame},
        {u"RamKoord", 'l', ticks},
        {u"Kryss", 'l', crosses},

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
        {u"FilRubrikNamn", 'u', TEXT(name, "Ev. eget fil- och rubriknamn"), never},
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
