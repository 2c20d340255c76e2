#include "rivycmd/exchange/export/ExportJob.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/project/UbeUtils.h"
#include "rivycmd/exchange/Angles.h"

namespace {

constexpr QStringView letters = u"PLYTS"; // by ObjectType

// The small letter behind a type's own: what it goes out as.
struct Variant {
    ObjectType type;
    char16_t letter;
    TUtkorPara::As as;
};
constexpr Variant variants[]{
    {ObjectType::Point, u'l', TUtkorPara::Lines}, {ObjectType::Point, u't', TUtkorPara::Texts},
    {ObjectType::Area, u'l', TUtkorPara::Lines},  {ObjectType::Area, u'p', TUtkorPara::Points},
    {ObjectType::Text, u'l', TUtkorPara::Lines},  {ObjectType::Symbol, u't', TUtkorPara::Texts}};

} // namespace

ExportJob::ExportJob() : format(&mapFormats().front()) {
    sheets.kind = TDelbladUrval::Current;
    clip.runLetter = 'E';
}

bool ExportJob::withoutPlacement() const {
    return !columns.empty() &&
           std::none_of(columns.begin(), columns.end(), [](const ExportColumn& column) { return column.isPlacement; });
}

double ExportJob::angleOf(const ExchangeObject& object) const {
    if (!object.towards)
        return 0;
    double gon = Angles::gonOf(object) + (zeroNorth ? 100 : 0);
    gon = gon >= 400 ? gon - 400 : gon;
    gon = clockwise ? gon : 400 - gon;
    return gon == 400 ? 0 : turn * gon / 400;
}

std::optional<TUtkorPara> TUtkorPara::parse(const QString& text) {
    TUtkorPara result;
    const auto [where, rest] = UbeUtils::SplitValueComment(text);
    const auto [all, name] = UbeUtils::SplitValueComment(rest);
    const qsizetype filter = all.indexOf(u'F'); // its text may hold any letter
    const QString types = filter < 0 ? all : all.left(filter);
    if (filter >= 0)
        result.filter = all.sliced(filter + 1).trimmed();
    if (!where.isEmpty()) {
        bool ok = false;
        const TDelbladUrval sheets = RivUrval::ParseSelection(where, &ok);
        if (ok)
            result.sheets = sheets;
    }
    result.name = name;

    bool any = false;
    for (std::size_t type = 0; type < letters.size(); ++type) {
        const qsizetype at = types.indexOf(letters[qsizetype(type)]);
        result.as[type] = at < 0 ? No : Itself;
        any |= at >= 0;
        for (const Variant& variant : variants)
            if (at >= 0 && std::size_t(variant.type) == type && types.mid(at + 1, 1) == QChar(variant.letter))
                result.as[type] = variant.as;
    }
    if (!any)
        return {};

    qsizetype at = types.indexOf(u'A');
    if (at >= 0) {
        const QString mode = types.mid(at + 1, 1);
        result.attributes = mode == u'n' ? Without : mode == u'b' ? Both : With;
    }
    for (at = std::max<qsizetype>(at, 0); at < types.size() && !types[at].isDigit(); ++at) {
    }
    if (at < types.size()) {
        result.table = types[at].digitValue();
        if (at + 2 < types.size() && types[at + 2].isDigit())
            result.conversion = types[at + 2].digitValue();
    }
    return result;
}

QString TUtkorPara::toText() const {
    QString text = sheets ? RivUrval::SelectionValueText(*sheets) : QString();
    text += u';';
    for (std::size_t type = 0; type < letters.size(); ++type) {
        if (as[type] == No)
            continue;
        text += letters[qsizetype(type)];
        for (const Variant& variant : variants)
            if (std::size_t(variant.type) == type && variant.as == as[type])
                text += QChar(variant.letter);
        text += u' ';
    }
    static const QStringList modes{QString(), QStringLiteral("A"), QStringLiteral("An"), QStringLiteral("Ab")};
    text += modes[attributes];
    if (table >= 0 && conversion >= 0)
        text += QStringLiteral("%1,%2").arg(table).arg(conversion);
    if (!filter.isEmpty() && records())
        text += QStringLiteral(" F") + filter;
    return (text + u';' + name).trimmed();
}

std::optional<ObjectType> TUtkorPara::oneKind() const {
    std::optional<ObjectType> found;
    for (std::size_t type = 0; type < as.size(); ++type) {
        if (as[type] == No)
            continue;
        const ObjectType kind = as[type] == Lines    ? ObjectType::Line
                                : as[type] == Points ? ObjectType::Point
                                : as[type] == Texts  ? ObjectType::Text
                                                     : ObjectType(type);
        if (found && *found != kind)
            return {};
        found = kind;
    }
    return found;
}
