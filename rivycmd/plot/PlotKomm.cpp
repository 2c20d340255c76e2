#include "rivycmd/plot/PlotKomm.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/state/RivData.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/project/CmdUtils.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/Run.h"
#include "rivycmd/cmd/SectionLines.h"

namespace PlotKomm {
namespace {

using P = AnvParaType;
using Value = SettingsHooks::Value;

#define AT(field) [](P& p) -> PlotValue::Place { return &p.field; }
#define ON(field) [](P& p) -> bool* { return &p.field; }

constexpr unsigned postScript = 1u << P::PostScript, hpGl = 1u << P::HpGl, raster = 1u << P::Raster, any = 0xff;
const Value wrong{.ok = false}, more{.ok = true, .wantsMore = true};

constexpr const char* imageNames[]{"BMP", "JPG", "GIF", "TIF"};
constexpr const char* colourNames[]{"", "_Farg", "_4Farg", "_FlerFarg"};
constexpr const char* styleLetters[]{"", "K", "F", "FK"}; // of a font number: plain, italic, bold, both

// ---- keys that follow no rule ----

Value readOutputFormat(P& p, const QString& value, int) {
    const QString word = value.toUpper();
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
        KommTolk::ReportError(QStringLiteral("Utformatet"));
        return wrong;
    }
    return {};
}

QString writeOutputFormat(const P& p) {
    QString name = QStringLiteral("UTFORMAT: ");
    switch (p.format) {
    case P::HpGl:
        return name + (p.hpgl2 ? QStringLiteral("HPGL/2") : QStringLiteral("HPGL"));
    case P::PostScript:
        return name + QStringLiteral("PostScript") + QLatin1String(colourNames[p.colours]);
    case P::Raster:
        return name + QStringLiteral("RASTER_") + QLatin1String(imageNames[p.image]);
    case P::Illustrator:
        return name + QStringLiteral("AI");
    default:
        return name + QStringLiteral("METAFILE");
    }
}

Value readColours(P& p, const QString& value, int) {
    if (value == QLatin1String("J"))
        p.colours = P::Colour;
    else if (value != QLatin1String("N"))
        return wrong;
    else if (p.colours == P::Colour)
        p.colours = p.format == P::HpGl ? P::GroupFilms : P::BlackAndWhite;
    return {};
}

QString writeColours(const P& p) {
    return QStringLiteral("MedCmykFarg: ") + (p.colours == P::Colour ? u'J' : u'N');
}

Value readOffset(P& p, const QString& value, int number) {
    if (number == 1 && value == QLatin1String("M")) {
        p.centred = true;
        return {};
    }
    const auto offset = UbeUtils::StrToFloatRange(value, -999, 999);
    if (offset)
        (number == 1 ? p.offsetX : p.offsetY) = *offset;
    return {.ok = offset.has_value(), .wantsMore = number == 1};
}

QString writeOffset(const P& p) {
    if (p.format == P::HpGl)
        return p.centred ? QStringLiteral("Offset: M") : QString();
    return QStringLiteral("Offset: %1 %2").arg(Numbers::formatGeneral(p.offsetX), Numbers::formatGeneral(p.offsetY));
}

int font = 0, fontStyle = 0; // that the next FONTNAMN value names

Value readFontName(P& p, const QString& value, int number) {
    if (number == 2) {
        p.fonts[font][fontStyle] = value;
        return {};
    }
    if (value.isEmpty() || value[0] < u'0' || value[0] > u'9')
        return wrong;
    font = value[0].digitValue();
    const QString style = value.mid(1);
    fontStyle = style.isEmpty()               ? 0
                : style.size() > 1            ? 3
                : style == QLatin1String("K") ? 1
                : style == QLatin1String("F") ? 2
                                              : -1;
    return fontStyle < 0 ? wrong : more;
}

QString writeFontNames(const P& p) {
    QStringList items;
    for (int number = 0; number < int(p.fonts.size()); ++number)
        for (int style = 0; style < 4; ++style)
            if (const QString& name = p.fonts[number][style]; !name.isEmpty())
                items += QStringLiteral("FontNamn: %1%2 '%3'")
                             .arg(number)
                             .arg(QLatin1String(styleLetters[style]), -3)
                             .arg(name);
    return items.join(u'\n');
}

Value readMap(P& p, const QString&, int) {
    if (std::exchange(runState().para.baskatChanged, false))
        p.maner = p.name = QString();
    LoadMapSettings(p);
    return {};
}

Value readSheets(P& p, const QString& value, int) {
    return {.ok = Run::readSheets(value, p.sheets)};
}

QString writeScale(const P& p) {
    return p.scale == RivData::MapScale() ? QString() : QStringLiteral("Skala: ") + Numbers::formatFixed(p.scale, 0);
}

QString writeSymbolScales(const P& p) {
    const auto& factors = RivData::SymbolFactors();
    if (p.symbolScales == std::array{factors[0], factors[3], factors[2]})
        return {};
    QString text = QStringLiteral("ManerSkala:");
    for (const double scale : p.symbolScales)
        text += u' ' + Numbers::formatFixed(scale, 2);
    return text;
}

Value readManer(P& p, const QString& value, int) {
    p.maner = value == QLatin1String("-") ? QString() : KommTolk::SpecInTree(value);
    return {};
}

QString writeManer(const P& p) {
    const bool own = p.maner.isEmpty() || p.maner == DefFiler::ManerPath(false);
    return QStringLiteral("ManerFil: ") + (own ? QStringLiteral("-") : CmdUtils::QuoteValue(p.maner));
}

Value readExtent(P& p, const QString& value, int number) {
    const Value result = FrmUtbre::ParseKapRekt(value, number, p.extent);
    if (p.extent.kind == 'B')
        p.extent.kind = 'M';
    return result;
}

Value readPlotLog(P& p, const QString& value, int number) {
    if (number == 2) {
        p.plotLog = value == QLatin1String("-") ? QString() : KommTolk::SpecInTree(value);
        return {};
    }
    p.viaPlotLog = value == QLatin1String("J");
    return p.viaPlotLog || value == QLatin1String("N") ? more : wrong;
}

QString writePlotLog(const P& p) {
    return QStringLiteral("ViaPlotlog: ") +
           (p.viaPlotLog ? QStringLiteral("J ") + CmdUtils::QuoteValue(p.plotLog) : QStringLiteral("N -"));
}

Value readOutput(P& p, const QString& value, int number) {
    if (number == 2) {
        (p.toFile ? p.folder : p.printer) = value;
        return {};
    }
    p.toFile = value == QLatin1String("J");
    return p.toFile || value == QLatin1String("N") ? more : wrong;
}

QString writeOutput(const P& p) {
    if (!p.toFile)
        return QStringLiteral("TillFil: N '%1'").arg(p.printer);
    // Where the file may be used, the folder may be another one.
    const auto& project = ProjUtil::ActiveProject();
    QString folder = p.folder;
    const QString parent = Paths::folderOf(folder);
    if (!parent.isEmpty() && ProjUtil::SameFolder(parent, project.projectFolder))
        folder = QStringLiteral("%ACTPROJKAT%\\") + Paths::nameOf(folder);
    else if (!parent.isEmpty() && ProjUtil::SameFolder(parent, project.startFolder))
        folder = QStringLiteral("%STARTKAT%\\") + Paths::nameOf(folder);
    return QStringLiteral("TillFil: J '%1'").arg(folder);
}

// ---- one value ----

void readColour(const QString& text, Cmyk& colour) {
    if (text.size() <= 3)
        return;
    if (!text.left(4).contains(u':')) {
        for (int i = 0; i < 4; ++i) {
            const QChar c = text[i].toUpper();
            if (c >= u'0' && c <= u'9')
                colour[i] = qint8(c.digitValue() * 10);
            else if (c == u'A' || c == u'B')
                colour[i] = c == u'A' ? 100 : -10;
        }
        return;
    }
    const QStringList parts = text.split(u':');
    for (int i = 0; i < 4; ++i)
        if (const auto percent = Numbers::parseInt(parts.value(i)); percent && *percent >= 0 && *percent <= 100)
            colour[i] = qint8(*percent);
}

bool readValue(const PlotValue& kind, P& para, const QString& text) {
    const auto place = kind.place(para);
    if (bool* const* flag = std::get_if<bool*>(&place)) {
        **flag = text == QLatin1String("J");
        return **flag || text == QLatin1String("N");
    }
    if (Cmyk* const* colour = std::get_if<Cmyk*>(&place)) {
        readColour(text, **colour);
        return true;
    }
    if (QString* const* name = std::get_if<QString*>(&place)) {
        **name = text == QLatin1String("-") ? QString() : text;
        return true;
    }
    int* const* whole = std::get_if<int*>(&place);
    if (whole && !kind.words.isEmpty()) {
        for (int i = 0; i < kind.words.size(); ++i)
            if (text.startsWith(kind.words[i][0], Qt::CaseInsensitive)) {
                **whole = i;
                return true;
            }
        return false;
    }
    const auto number = UbeUtils::StrToFloatRange(text, kind.min, kind.max);
    if (number && whole)
        **whole = int(Numbers::roundHalfEven(*number));
    else if (number)
        *std::get<double*>(place) = *number;
    return number.has_value();
}

QString writeValue(const PlotValue& kind, const P& para) {
    struct Text {
        const QStringList& words;
        QString operator()(const bool* flag) const { return QString(*flag ? u'J' : u'N'); }
        QString operator()(const double* number) const { return Numbers::formatGeneral(*number); }
        QString operator()(const int* whole) const { return words.value(*whole, QString::number(*whole)); }
        QString operator()(const QString* name) const {
            return name->isEmpty() ? QStringLiteral("-") : u'\'' + *name + u'\'';
        }
        QString operator()(const Cmyk* c) const {
            QString text;
            for (const qint8 percent : *c)
                text += (text.isEmpty() ? QString() : QStringLiteral(":")) + QString::number(std::max<int>(percent, 0));
            return text;
        }
    };
    return std::visit(Text{kind.words}, kind.place(const_cast<P&>(para))); // only looked at
}

QString writeKey(const PlotKey& key, const P& para) {
    if (key.write)
        return key.write(para);
    const bool off = key.on && !*key.on(const_cast<P&>(para));
    QStringList values;
    for (const PlotValue& value : key.values)
        values += writeValue(value, para);
    return key.name + QStringLiteral(": ") + (off ? QStringLiteral("N") : QString()) + values.join(u' ');
}

} // namespace

const std::vector<PlotKey>& Keys() {
    static const std::vector<PlotKey> keys{
        {.name = "UTFORMAT", .section = 'f', .formats = any, .read = readOutputFormat, .write = writeOutputFormat},
        {"Negativt", 'f', postScript, {{AT(negative)}}},
        {"Overprint", 'f', postScript, {{AT(overprint)}}},
        {"Preview", 'f', postScript, {{AT(preview)}}},
        {"MedSetScreen", 'f', postScript, {{AT(setScreen)}}},
        {"RasterTathet", 'f', postScript, {{AT(screenFrequency), 0, 99999}}},
        {.name = "RasterVinkel",
         .section = 'f',
         .formats = postScript,
         .values = {{AT(screenAngles[0]), -360, 360},
                    {AT(screenAngles[1]), -360, 360},
                    {AT(screenAngles[2]), -360, 360},
                    {AT(screenAngles[3]), -360, 360}},
         .fewer = true},
        {"RasterTyp", 'f', postScript, {{AT(screenSpot), 0, 0, {"P", "E", "L"}}}},
        {"SetPageParams", 'f', postScript, {{AT(pageSize), 0, 0, {"N", "J", "Xerox", "Page"}}}},
        {.name = "MedCmykFarg", .section = 'f', .formats = hpGl, .read = readColours, .write = writeColours},
        {"TvarLinje", 'f', hpGl, {{AT(crossStrokes)}}},
        {"FetaBestandNummer", 'f', hpGl, {{AT(boldStandNumbers)}}},
        {.name = "Offset", .section = 'f', .formats = postScript | hpGl, .read = readOffset, .write = writeOffset},
        {"RasterFil_Upplos", 'f', raster, {{AT(pixelMm), 0.00001, 99}}},
        {"BitPerPixel", 'f', raster, {{AT(bitsPerPixel), 1, 32}}},
        {"RasterFil_KantUtjamn", 'f', raster, {{AT(smoothing), 0, 32}}},
        {"JpegQuality", 'f', raster, {{AT(jpegQuality), 1, 100}}},
        {"JpegProgEncoding", 'f', raster, {{AT(jpegProgressive)}}},
        {"PlotBredd", 'f', any, {{AT(maxWidth), 0, 9999}}},
        {"PlotHojd", 'f', any, {{AT(maxHeight), 0, 9999}}},
        {"Marginal", 'f', any, {{AT(margin), 0, 999}}},
        {"ManyPage", 'f', any, {{AT(pages)}, {AT(overlap), 0, 999}}},
        {"Staende", 'f', any, {{AT(upright), 0, 0, {"N", "J", "S", "L"}}}},
        {"MaxKoord", 'f', any, {{AT(maxPoints), 10, 999999999}}},
        {"StartInitFil", 'f', any, {{AT(startInitFile)}}},
        {"SlutInitFil", 'f', any, {{AT(endInitFile)}}},

        {"Rubrik", 'l', any, {{AT(title)}}},
        {"Passmarke", 'l', any, {{AT(registrationMarks)}}},
        // Read back, these three end at their "N": each has a line of its own.
        {.name = "Ram",
         .section = 'l',
         .formats = any,
         .values = {{AT(frameOffset), -999, 999},
                    {AT(frameWidth), 0.01, 999},
                    {AT(framePen), 0.01, 999},
                    {AT(frameColour)},
                    {AT(frameCornersOnly)},
                    {AT(frameCorner), 0.1, 999}},
         .on = ON(frame)},
        {.name = "RamKoord",
         .section = 'l',
         .formats = any,
         .values = {{AT(tickPen), 0.01, 999}, {AT(tickColour)}},
         .on = ON(ticks)},
        {.name = "Kryss",
         .section = 'l',
         .formats = any,
         .values = {{AT(crossSize), 0.01, 100}, {AT(crossSpacing), 0.01, 1000000}, {AT(crossLabels)}},
         .on = ON(crosses)},

        {.name = "FontNamn", .section = 'o', .formats = any, .read = readFontName, .write = writeFontNames},
        {"Bokstav", 'o', any, {{AT(letterByLetter)}}},

        {.name = "BASKAT",
         .section = 'k',
         .formats = any,
         .read = readMap,
         .write = [](const P&) { return QStringLiteral("BASKAT: %ACTBASKAT%"); }},
        {.name = "FILVAL",
         .section = 'k',
         .formats = any,
         .read = readSheets,
         .write = [](const P& p) { return RivUrval::SelectionText(p.sheets); }},
        {.name = "URVAL",
         .section = 'k',
         .formats = 0,
         .read = [](P&, const QString&, int) { return Value{}; }}, // of older files, without effect
        {.name = "Skala", .section = 'k', .formats = any, .values = {{AT(scale), 1, 999999999}}, .write = writeScale},
        {.name = "ManerSkala",
         .section = 'k',
         .formats = any,
         .values = {{AT(symbolScales[0]), 0.01, 999},
                    {AT(symbolScales[1]), 0.01, 999},
                    {AT(symbolScales[2]), 0.01, 999}},
         .write = writeSymbolScales},
        {.name = "ManerFil", .section = 'k', .formats = any, .read = readManer, .write = writeManer},

        {.name = "KapRekt",
         .section = 'u',
         .formats = any,
         .read = readExtent,
         .write = [](const P& p) { return FrmUtbre::KapRektText(p.extent); }},
        {"FilbytGrans", 'u', 0, {{AT(splitMegabytes), 0, 99999999}}},
        {.name = "ViaPlotlog", .section = 'u', .formats = any, .read = readPlotLog, .write = writePlotLog},
        {.name = "TillFil", .section = 'u', .formats = any, .read = readOutput, .write = writeOutput},
        {"FilRubrikNamn", 'u', 0, {{AT(name)}}},
        {"Copies", 'u', 0, {{AT(copies), 0.99, 99999}}},
    };
    return keys;
}

const PlotKey* FindKey(const QString& name) {
    for (const PlotKey& key : Keys())
        if (key.name.compare(name, Qt::CaseInsensitive) == 0)
            return &key;
    return nullptr;
}

Value HandlePlotKey(P& para, const QString& name, const QString& value, int number) {
    const PlotKey* key = FindKey(name);
    if (!key)
        return wrong;
    if (key->read)
        return key->read(para, value, number);
    if (key->on && number == 1) {
        *key->on(para) = !value.startsWith(u'N', Qt::CaseInsensitive);
        if (!*key->on(para))
            return {};
    }
    const int count = int(key->values.size());
    if (number > count || !readValue(key->values[number - 1], para, value))
        return wrong;
    // A "J" for corners only brings their length.
    const bool ends = number == count || (name == QLatin1String("RAM") && number == 5 && !para.frameCornersOnly);
    return {.ok = true, .wantsMore = !ends, .mayEnd = key->fewer};
}

QStringList WritePlotSection(const P& para, char section) {
    const char* name = section == 'f'   ? "#FORMAT ;"
                       : section == 'l' ? "#LAYOUT ;"
                       : section == 'o' ? "#FONTER ;"
                       : section == 'k' ? "#KARTA ;"
                                        : "#UTKORNING ;";
    SectionLines lines{QString::fromLatin1(name)};
    for (const PlotKey& key : Keys()) {
        if (key.section != section || !(key.formats >> para.format & 1))
            continue;
        const QString text = writeKey(key, para);
        for (const QString& item : text.split(u'\n', Qt::SkipEmptyParts))
            key.on ? lines.addAlone(item) : lines.add(item);
    }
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
