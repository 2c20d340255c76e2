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
    for (int i = 0; const auto item = LagraKod::GetConversionData(i); ++i)
        if (item->kind == ConversionItem::Placement)
            return false;
    return !job.columns.empty();
}

void firstLine(F& f, QStringList& lines, const F::Name& name) {
    QString text = lines.value(0);
    if (V::text(f, text, name))
        lines = text.isEmpty() ? QStringList() : QStringList{text};
}

// Each line is a parameter of its own, with the same number.
void furtherLines(F& f, QStringList& lines, int number) {
    if (f.forming()) // there is no control for a list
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

} // namespace

const std::vector<MapFormat>& mapFormats() {
    // clang-format off
    static const std::vector<MapFormat> formats{
        {.word = QStringLiteral("DXF"), .caption = QStringLiteral("DXF"), .importCaption = QStringLiteral("DXF"),
         .extensions = one<u'.', u'd', u'x', u'f'>, .writer = ExImDxf::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::zeroOne(f, j.dxf.byColour, QStringLiteral("Koden som färgnummer")); }},
            {2, [](F& f, E& j) { bool shape = !j.dxf.insert; V::zeroOne(f, shape, QStringLiteral("Punkter som SHAPE")); j.dxf.insert = !shape; }}},
         .read = ExImDxf::ReadDxf,
         .importParameters = {
            {1, [](F& f, I& j) { bool name = !j.parameters.dxfCodeFromLayer; V::zeroOne(f, name, QStringLiteral("Koden ur INSERT och SHAPE")); j.parameters.dxfCodeFromLayer = !name; }},
            {2, [](F& f, I& j) { V::yesNo(f, j.parameters.dxfTextsAsCodes, QStringLiteral("Texter kan vara punktkoder")); }}},
         .lowerLeft = always},
        {.word = QStringLiteral("FF"), .caption = QStringLiteral("FlyttFil"), .importCaption = QStringLiteral("FlyttFil"),
         .extensions = one<u'.', u'f', u'f'>, .writer = ExImFlyt::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::text(f, j.ff.title, QStringLiteral("Rubrik")); }},
            {2, [](F& f, E& j) { V::text(f, j.ff.signature, QStringLiteral("SkapSign")); }},
            {3, [](F& f, E& j) { V::text(f, j.ff.system, QStringLiteral("Plan system")); }},
            {4, [](F& f, E& j) { V::integer(f, j.ff.scale, 0, 999999999, QStringLiteral("Orginalskala")); }},
            {5, [](F& f, E& j) { V::integer(f, j.ff.precision, 0, 1, QStringLiteral("Bas XY precision")); }},
            {6, [](F& f, E& j) { V::integer(f, j.ff.origin, 0, 1, QStringLiteral("Ursprung")); }},
            {7, [](F& f, E& j) { V::integer(f, j.ff.checkIn, 0, 1, QStringLiteral("Incheckning")); }},
            {8, [](F& f, E& j) { V::integer(f, j.ff.technique, 0, 3, QStringLiteral("Teknik")); }},
            {9, [](F& f, E& j) { V::integer(f, j.ff.underlay, 0, 4, QStringLiteral("Underlag")); }}},
         .read = ExImFlyt::ReadFlyttFil},
        {.word = QStringLiteral("KF"), .caption = QStringLiteral("KF-85"), .importCaption = QStringLiteral("KF-85"),
         .extensions = one<u'.', u'k', u'f'>, .writer = Kf::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::text(f, j.kf.officer, QStringLiteral("Handläggare")); }},
            {2, [](F& f, E& j) { V::text(f, j.kf.message, QStringLiteral("Meddelande")); }},
            {3, [](F& f, E& j) { V::text(f, j.kf.system, QStringLiteral("Koordinatsystem")); }}},
         .read = Kf::ReadKf},
        {.word = QStringLiteral("GEN"), .caption = QStringLiteral("Ungenerate (Arcinfo)"), .importCaption = QStringLiteral("Ungenerate (ArcInfo)"),
         .extensions = genExtensions, .writer = Gen::writer,
         .exportParameters = {{1, [](F& f, E& j) { V::yesNo(f, j.genPlus, QStringLiteral("Med attributfiler enligt LMV:s GenPlus")); }}},
         .read = Gen::ReadGen,
         .importParameters = {{1, [](F& f, I& j) { V::yesNo(f, j.parameters.genPlus, QStringLiteral("Med attributfiler enligt LMV:s GenPlus")); }}},
         .oneKind = true},
        {.word = QStringLiteral("V/G-KART"), .caption = QStringLiteral("V/G-KART"), .importCaption = QStringLiteral("V/G-KART"),
         .extensions = one<u'.', u'r', u'i', u'v'>, .writer = VgKart::writer,
         .read = VgKart::ReadVgKart,
         .importParameters = {{1, [](F& f, I& j) { V::yesNo(f, j.parameters.vgNamed, QStringLiteral("Med detaljtabell")); }}}},
        {.word = QStringLiteral("MIF"), .caption = QStringLiteral("MIF (MapInfo interchanged format)"), .importCaption = QStringLiteral("MIF (MapInfo)"),
         .extensions = mifExtensions, .writer = MapInfo::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { QString text = j.mif.delimiter; if (V::text(f, text, QStringLiteral("Skiljetecken"))) j.mif.delimiter = text.isEmpty() ? u' ' : text[0]; }},
            {2, [](F& f, E& j) { V::text(f, j.mif.clause, QStringLiteral("Koordinatsystem utan projektion")); }},
            {3, [](F& f, E&) { QString text = QStringLiteral(" "); if (!f.forming()) V::text(f, text, {}); }}, // an editor's own
            {4, [](F& f, E& j) { firstLine(f, j.mif.columns, QStringLiteral("Kolumner")); }},
            {5, [](F& f, E& j) { furtherLines(f, j.mif.columns, 5); }},
            {6, [](F& f, E& j) { f.spec(j.mif.styles, QStringLiteral("Manerfil")); }}},
         .read = MapInfo::ReadMif,
         .importParameters = {{1, [](F& f, I& j) { bool style = !j.parameters.mifCodeFromField; V::zeroOne(f, style, QStringLiteral("Koden ur maneret")); j.parameters.mifCodeFromField = !style; }}},
         .lowerLeft = always},
        {.word = QStringLiteral("ORTNAMN"), .caption = QStringLiteral("ORTNAMN"), .importCaption = QStringLiteral("ORTNAMN"),
         .extensions = one<u'.', u't', u'o', u'r'>, .writer = ExImOrtN::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::text(f, j.placeNames.oldFile, QStringLiteral("Gammal fil")); }},
            {2, [](F& f, E& j) { V::text(f, j.placeNames.user, QStringLiteral("Användare")); }}},
         .read = ExImOrtN::ReadOrtnamn},
        {.word = QStringLiteral("OCAD"), .caption = QStringLiteral("OCAD"), .importCaption = QStringLiteral("OCAD"),
         .extensions = one<u'.', u'o', u'c', u'd'>, .writer = ExImOcad::writer, .read = ExImOcad::ReadOcad, .lowerLeft = always},
        {.word = QStringLiteral("SHAPE"), .caption = QStringLiteral("Shape"), .importCaption = QStringLiteral("Shape (ArcView)"),
         .extensions = shapeExtensions, .writer = ExImShap::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::yesNo(f, j.shape.directionLines, QStringLiteral("Punkter och texter som linjer")); }},
            {2, [](F& f, E& j) { V::text(f, j.shape.field, QStringLiteral("Kodfältets namn")); }},
            {3, [](F& f, E& j) { QString text = j.shape.type; if (V::text(f, text, QStringLiteral("Kodfältets typ")) && !text.isEmpty()) j.shape.type = text[0]; }},
            {4, [](F& f, E& j) { V::integer(f, j.shape.length, 1, 254, QStringLiteral("Kodfältets längd")); }},
            {5, [](F& f, E& j) { int code = j.shape.language; if (V::integer(f, code, -999999, 999999, QStringLiteral("Språkkod")) && code >= 1 && code <= 255) j.shape.language = code; }}},
         .read = ExImShap::ReadShape,
         .importParameters = {{1, [](F& f, I& j) { V::yesNo(f, j.parameters.shapeDirectedPoints, QStringLiteral("Punkter och texter som linjer")); }}},
         .oneKind = true, .lowerLeft = withoutAlignment},
        {.word = QStringLiteral("POLISH"), .caption = QStringLiteral("Polish"),
         .extensions = one<u'.', u'm', u'p'>, .writer = ExImPolish::writer,
         .exportParameters = {
            {1, [](F& f, E& j) { V::text(f, j.polish.id, QStringLiteral("ID")); }},
            {2, [](F& f, E& j) { firstLine(f, j.polish.header, QStringLiteral("Huvud")); }},
            {3, [](F& f, E& j) { furtherLines(f, j.polish.header, 3); }}}},
        {.word = QStringLiteral("TX-FILER"), .importCaption = QStringLiteral("Tx-filer (inmatningstexter)"),
         .read = TxFiler::ReadTxFiler,
         .importParameters = {
            {1, [](F& f, I& j) { V::yesNo(f, j.parameters.txNamed, QStringLiteral("Med detaljtabell")); }},
            {2, [](F& f, I& j) { V::yesNo(f, j.parameters.txSearchCode, QStringLiteral("Med sök kod i registertexten")); }}}},
        {.word = QStringLiteral("SOS-MAP"), .importCaption = QStringLiteral("SOS-MAP"),
         .read = ExImSos::ReadSos},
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
