#include "rivycmd/exchange/formats/Formats.h"

#include "maplib/definitions/LagraKod.h"

namespace {

using F = Fields;
using E = ExportJob;
using I = ImportJob;
namespace V = FormatFields;

template <char16_t... letters> QStringList one(const ExportJob&) {
    static constexpr char16_t name[]{letters..., 0};
    return {QString::fromUtf16(name)};
}

// Points, lines, areas, texts and symbols lie in files of their own kind: ".poi" and its records ".atp".
QStringList genExtensions(const ExportJob& job) {
    static const QStringList main{QStringLiteral(".poi"), QStringLiteral(".lin"), QStringLiteral(".pol"),
                                  QStringLiteral(".txt"), QStringLiteral(".sym")};
    const ObjectType kind = job.output.oneKind().value_or(ObjectType::Line);
    const QString letter(u"plats"[int(kind)]);
    const bool records = job.genPlus || job.output.conversion >= 0;
    return {job.genPlus && kind == ObjectType::Area ? QStringLiteral(".are") : main[int(kind)],
            records ? QStringLiteral(".at") + letter : QString(),
            job.genPlus && kind == ObjectType::Text ? QStringLiteral(".txk") : QString(),
            job.genPlus ? QStringLiteral(".ad") + letter : QString()};
}

QStringList mifExtensions(const ExportJob&) {
    return {QStringLiteral(".mif"), QStringLiteral(".mid")};
}

QStringList shapeExtensions(const ExportJob&) {
    return {QStringLiteral(".shp"), QStringLiteral(".dbf"), QStringLiteral(".shx")};
}

bool always(const ExportJob&) {
    return true;
}

// A table that says where a text is placed needs no moving.
bool withoutAlignment(const ExportJob& job) {
    return !job.columns.empty() && std::none_of(job.columns.begin(), job.columns.end(),
                                                [](const ExportColumn& column) { return column.isPlacement; });
}

// Without a record a text is a line of its place, angle, height and letters.
bool plainTexts(const ExportJob& job) {
    return job.columns.empty() ? !job.genPlus : withoutAlignment(job);
}

// A text of several lines, each a parameter; the editor has a field of its own for it.
void firstLine(F& f, QStringList& lines) {
    QString text = lines.value(0);
    if (!f.forming() && V::text(f, text, {}))
        lines = text.isEmpty() ? QStringList() : QStringList{text};
}

void furtherLines(F& f, QStringList& lines, int number) {
    if (f.forming())
        return;
    QString text;
    if (!f.writing()) {
        if (V::text(f, text, {}) && !text.isEmpty())
            lines += text;
        return;
    }
    text = lines.value(1);
    V::text(f, text, {});
    for (qsizetype i = 2; i < lines.size(); ++i) {
        f.again();
        text = QString::number(number);
        f.raw(text, {});
        V::text(f, lines[i], {});
    }
}

void delimiter(F& f, E& j) {
    QString text = j.mif.delimiter == u' ' ? QString() : QString(j.mif.delimiter);
    if (V::text(f, text, QStringLiteral("Delimeter:")))
        j.mif.delimiter = text.isEmpty() ? u' ' : text[0];
}

// The first letter is enough.
void codeFieldType(F& f, E& j) {
    static const QStringList types{QStringLiteral("Character"), QStringLiteral("Float"), QStringLiteral("Number")};
    const QString caption = QStringLiteral("Typ");
    if (f.forming()) {
        int type = std::max<int>(0, int(QStringView(u"CFN").indexOf(j.shape.type)));
        f.choice(type, types, caption);
        j.shape.type = types[type][0];
        return;
    }
    QString text = j.shape.type;
    if (V::text(f, text, caption) && !text.isEmpty())
        j.shape.type = text[0];
}

void dbaseLanguage(F& f, E& j) {
    const QString caption = QStringLiteral("dBase språkkod (dlft=21)");
    if (f.forming() || f.writing()) {
        V::integer(f, j.shape.language, 1, 255, caption);
        return;
    }
    int code = j.shape.language; // others are passed over
    if (V::integer(f, code, -999999, 999999, caption) && code >= 1 && code <= 255)
        j.shape.language = code;
}

} // namespace

const std::vector<MapFormat>& mapFormats() {
    // clang-format off
    static const std::vector<MapFormat> formats{
        {.word = QStringLiteral("DXF"), .caption = QStringLiteral("DXF"), .importCaption = QStringLiteral("DXF"),
         .extensions = one<u'.', u'd', u'x', u'f'>, .writer = ExImDxf::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::oneOf(f, j.dxf.byColour, {QStringLiteral("Layer"), QStringLiteral("Color nr")}, QStringLiteral("Kodning sätt")); }},
            {2, [](F& f, E& j) { bool shape = !j.dxf.insert; V::oneOf(f, shape, {QStringLiteral("Insert"), QStringLiteral("Shape")}, QStringLiteral("Punkter som")); j.dxf.insert = !shape; }}},
         .read = ExImDxf::ReadDxf,
         .importParameters = {
            {1, [](F& f, I& j) { bool name = !j.parameters.dxfCodeFromLayer; V::oneOf(f, name, {QStringLiteral("Layer"), QStringLiteral("INSERT/SHAPE namn")}, QStringLiteral("Vid INSERT/SHAPE detalj-kod från:")); j.parameters.dxfCodeFromLayer = !name; }},
            {2, [](F& f, I& j) { V::yesNo(f, j.parameters.dxfTextsAsCodes, QStringLiteral("Koll om text sträng är en punktkod")); }}},
         .lowerLeft = always},
        {.word = QStringLiteral("FF"), .caption = QStringLiteral("FlyttFil"), .importCaption = QStringLiteral("FlyttFil"),
         .extensions = one<u'.', u'f', u'f'>, .writer = ExImFlyt::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::text(f, j.ff.title, QStringLiteral("Rubrik:")); }},
            {2, [](F& f, E& j) { V::text(f, j.ff.signature, QStringLiteral("SkapSign:")); }},
            {3, [](F& f, E& j) { V::text(f, j.ff.system, QStringLiteral("Plan system:")); }},
            {4, [](F& f, E& j) { V::integer(f, j.ff.scale, 0, 999999999, QStringLiteral("Orginalskala:")); }},
            {5, [](F& f, E& j) { V::oneOf(f, j.ff.precision, {QStringLiteral("0"), QStringLiteral("-3")}, QStringLiteral("BasXYPrec")); }},
            {6, [](F& f, E& j) { V::oneOf(f, j.ff.origin, {QStringLiteral("Plan"), QStringLiteral("Höjd")}, QStringLiteral("Ursprungs typ")); }},
            {7, [](F& f, E& j) { V::oneOf(f, j.ff.checkIn, {QStringLiteral("Ospecificerad"), QStringLiteral("Till geodatabanken")}, QStringLiteral("Check in mark")); }},
            {8, [](F& f, E& j) { V::oneOf(f, j.ff.technique, {QStringLiteral("Ospecificerad"), QStringLiteral("Bordsdigitaliserning"), QStringLiteral("Skärmdigitaliserning"), QStringLiteral("Scanning")}, QStringLiteral("Teknik")); }},
            {9, [](F& f, E& j) { V::oneOf(f, j.ff.underlay, {QStringLiteral("Ospecificerat"), QStringLiteral("Äldre geodetiskt"), QStringLiteral("Moderernt geodetiskt"), QStringLiteral("Fotogrammetriskt"), QStringLiteral("Ortofoto")}, QStringLiteral("Underlag")); }}},
         .read = ExImFlyt::ReadFlyttFil},
        {.word = QStringLiteral("KF"), .caption = QStringLiteral("KF-85"), .importCaption = QStringLiteral("KF-85"),
         .extensions = one<u'.', u'k', u'f'>, .writer = Kf::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::text(f, j.kf.officer, QStringLiteral("Handläggare:")); }},
            {2, [](F& f, E& j) { V::text(f, j.kf.message, QStringLiteral("Övriga meddelande:")); }},
            {3, [](F& f, E& j) { V::text(f, j.kf.system, QStringLiteral("Koordinatsystem:")); }}},
         .read = Kf::ReadKf},
        {.word = QStringLiteral("GEN"), .caption = QStringLiteral("Ungenerate (Arcinfo)"), .importCaption = QStringLiteral("Ungenerate (ArcInfo)"),
         .extensions = genExtensions, .writer = Gen::writer,
         .exportParameters = {{1, [](F& f, E& j) { V::yesNo(f, j.genPlus, QStringLiteral("Med attributfiler enligt LMV:s GenPlus")); }}},
         .read = Gen::ReadGen,
         .importParameters = {{1, [](F& f, I& j) { V::yesNo(f, j.parameters.genPlus, QStringLiteral("Med attributfiler enligt LMV:s GenPlus")); }}},
         .oneKind = true, .lowerLeft = plainTexts},
        {.word = QStringLiteral("V/G-KART"), .caption = QStringLiteral("V/G-KART"), .importCaption = QStringLiteral("V/G-KART"),
         .extensions = one<u'.', u'r', u'i', u'v'>, .writer = VgKart::writer,
         .read = VgKart::ReadVgKart,
         .importParameters = {{1, [](F& f, I& j) { V::yesNo(f, j.parameters.vgNamed, QStringLiteral("Med detaljtabell")); }}},
         .openEnd = true, .lowerLeft = always},
        {.word = QStringLiteral("MIF"), .caption = QStringLiteral("MIF (MapInfo interchanged format)"), .importCaption = QStringLiteral("MIF (MapInfo)"),
         .extensions = mifExtensions, .writer = MapInfo::writer,
         .exportParameters = {
            {1, delimiter},
            {2, [](F& f, E& j) { V::text(f, j.mif.clause, QStringLiteral("Koordinat systen:")); }},
            {3, [](F& f, E& j) { if (!f.forming()) V::text(f, j.mif.proposed, {}); }},
            {4, [](F& f, E& j) { firstLine(f, j.mif.columns); }},
            {5, [](F& f, E& j) { furtherLines(f, j.mif.columns, 5); }},
            {6, [](F& f, E& j) { f.spec(j.mif.styles, QStringLiteral("Manér uppgifter:"), QStringLiteral("Sm")); }}},
         .read = MapInfo::ReadMif,
         .importParameters = {{1, [](F& f, I& j) { bool style = !j.parameters.mifCodeFromField; V::oneOf(f, style, {QStringLiteral("Fält i MID filen. (se fliken Parameter)"), QStringLiteral("Manéret")}, QStringLiteral("Detalj-kod från:")); j.parameters.mifCodeFromField = !style; }}},
         .lowerLeft = always},
        {.word = QStringLiteral("ORTNAMN"), .caption = QStringLiteral("ORTNAMN"), .importCaption = QStringLiteral("ORTNAMN"),
         .extensions = one<u'.', u't', u'o', u'r'>, .writer = ExImOrtN::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::text(f, j.placeNames.oldFile, QStringLiteral("Den gamla filens namn:")); }},
            {2, [](F& f, E& j) { V::text(f, j.placeNames.user, QStringLiteral("Användar ID:")); }}},
         .read = ExImOrtN::ReadOrtnamn, .openEnd = true},
        {.word = QStringLiteral("OCAD"), .caption = QStringLiteral("OCAD"), .importCaption = QStringLiteral("OCAD"),
         .extensions = one<u'.', u'o', u'c', u'd'>, .writer = ExImOcad::writer, .read = ExImOcad::ReadOcad, .lowerLeft = always},
        {.word = QStringLiteral("SHAPE"), .caption = QStringLiteral("Shape"), .importCaption = QStringLiteral("Shape (ArcView)"),
         .extensions = shapeExtensions, .writer = ExImShap::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::yesNo(f, j.shape.directionLines, QStringLiteral("Punkter och texter som 2 koordinats linje")); }},
            {2, [](F& f, E& j) { V::text(f, j.shape.field, QStringLiteral("Fältnamn")); }},
            {3, codeFieldType},
            {4, [](F& f, E& j) { V::integer(f, j.shape.length, 1, 254, {QStringLiteral("Längd"), "EditKodFaltLangd"}); }},
            {5, dbaseLanguage}},
         .read = ExImShap::ReadShape,
         .importParameters = {{1, [](F& f, I& j) { V::yesNo(f, j.parameters.shapeDirectedPoints, QStringLiteral("Punkter och texter som 2 koordinats linje")); }}},
         .oneKind = true, .lowerLeft = withoutAlignment},
        {.word = QStringLiteral("POLISH"), .caption = QStringLiteral("Polish"),
         .extensions = one<u'.', u'm', u'p'>, .writer = ExImPolish::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::text(f, j.polish.id, QStringLiteral("Img ID")); }},
            {2, [](F& f, E& j) { firstLine(f, j.polish.header); }},
            {3, [](F& f, E& j) { furtherLines(f, j.polish.header, 3); }}}},
        {.word = QStringLiteral("TX-FILER"), .importCaption = QStringLiteral("Tx-filer (inmatningstexter)"),
         .read = TxFiler::ReadTxFiler,
         .importParameters = {
            {1, [](F& f, I& j) { V::yesNo(f, j.parameters.txNamed, QStringLiteral("Med detaljtabell")); }},
            {2, [](F& f, I& j) { V::yesNo(f, j.parameters.txSearchCode, QStringLiteral("Med sök kod i registertexten")); }}}},
        {.word = QStringLiteral("SOS-MAP"), .importCaption = QStringLiteral("SOS-MAP"),
         .read = ExImSos::ReadSos, .openEnd = true},
    };
    // clang-format on
    return formats;
}

const MapFormat* mapFormat(QStringView word) {
    for (const MapFormat& format : mapFormats())
        if (word.compare(format.word, Qt::CaseInsensitive) == 0)
            return &format;
    return nullptr;
}
