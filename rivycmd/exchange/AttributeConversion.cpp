#include "rivycmd/exchange/AttributeConversion.h"

#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "rivycmd/exchange/MapFormat.h"

namespace {

int kindOf(const QString& name) {
    static const std::pair<const char16_t*, int> exact[]{{u"AltX", ConversionItem::OtherX},
                                                         {u"AltY", ConversionItem::OtherY},
                                                         {u"FilAttri", ConversionItem::Outside},
                                                         {u"TextLage", ConversionItem::Placement}};
    for (const auto& [word, kind] : exact)
        if (name == QStringView(word))
            return kind;
    if (name.startsWith(u"Detalj2"))
        return ConversionItem::SecondName;
    static const std::pair<char16_t, int> letters[]{
        {u'A', ConversionItem::Attribute}, {u'E', ConversionItem::Constant},   {u'F', ConversionItem::Style},
        {u'H', ConversionItem::Height},    {u'I', ConversionItem::Number},     {u'L', ConversionItem::LineWidth},
        {u'P', ConversionItem::Code},      {u'R', ConversionItem::SecondText}, {u'T', ConversionItem::Text},
        {u'V', ConversionItem::Direction}, {u'X', ConversionItem::X},          {u'Y', ConversionItem::Y}};
    for (const auto& [letter, kind] : letters)
        if (name.startsWith(QChar(letter)))
            return kind;
    return ConversionItem::Name;
}

// `parts` from the type letter on.
bool readTypeAndSize(const QStringList& parts, ConversionItem& item) {
    if (parts.value(0).isEmpty())
        return false;
    item.type = parts[0][0].toLatin1();
    item.count = Numbers::parseIntOr(parts.value(1), 1);
    item.number = Numbers::parseIntOr(parts.value(2), 0);
    return true;
}

// The second and fourth byte behind a field: its two decimals.
int decimalPlace(const TRivAttriEditFData& field, int decimal) {
    return field.start + field.length + 1 + 2 * decimal; // from 1
}

} // namespace

AttributeConversion::AttributeConversion(const AttributeDefinition& definition, int number) : definition_(definition) {
    const ExchangeError wrong(QStringLiteral("Fel på attribut initialiseringen"));
    const QString prefix = QStringLiteral("CONV%1F:").arg(number);
    for (const QString& line : definition.conversions) {
        if (!line.startsWith(prefix))
            continue;
        const QStringList parts = LagraKod::PartsOf(line.sliced(prefix.size()));
        ConversionItem item;
        item.target = parts[0].left(25);
        item.kind = kindOf(parts.value(1));
        item.source = parts.value(2).left(25);
        if (!readTypeAndSize(parts.sliced(std::min<qsizetype>(3, parts.size())), item))
            throw wrong;
        if (item.kind == ConversionItem::Name)
            nameItem_ = int(items_.size());
        if (item.kind == ConversionItem::Attribute) {
            QString source = item.source;
            item.twoDecimals = source.contains(u'.');
            source.remove(u'.');
            if (source.startsWith(u'D')) {
                nameItem_ = int(items_.size());
                if (source.size() > 1 && source[1].isDigit())
                    source.remove(0, 1);
            }
            if (source.contains(u'-')) {
                const auto span = LagraKod::ReadSpan(source);
                if (!span)
                    throw wrong;
                std::tie(item.start, item.length) = *span;
            } else if (const auto field = Numbers::parseInt(source)) {
                if (*field < 1 || *field > qint64(definition.fields.size()))
                    throw wrong;
                item.field = int(*field);
            }
        }
        items_.push_back(item);
    }
}

void AttributeConversion::addOutside(int at, QStringList& lines) {
    while (!lines.isEmpty()) {
        const QString line = lines.takeFirst();
        if (line.startsWith(u"DATA:"))
            break;
        const QStringList parts = LagraKod::PartsOf(line);
        ConversionItem item;
        item.target = parts[0].left(25);
        item.kind = ConversionItem::Outside;
        item.source = parts.value(1).left(25);
        if (readTypeAndSize(parts.sliced(std::min<qsizetype>(2, parts.size())), item)) {
            nameItem_ += nameItem_ >= at;
            items_.insert(items_.begin() + at++, item);
        }
    }
}

void AttributeConversion::put(const ConversionItem& item, const QString& text, QByteArray& data) const {
    if (item.field == 0) {
        // The bytes as they stand: a key's leading blanks belong to it. Other programs leave them out, and then its
        // first part, which stands to the right in its field, has moved. A lake's name is shorter, and stays.
        constexpr int shortestKey = 50;
        QByteArray bytes = Text::encode(text);
        const bool isKey = item.length == LagraKod::dataLength && bytes.trimmed().size() >= shortestKey;
        const int first = definition_.fields.empty() || !isKey ? 0 : definition_.fields[0].length;
        if (first > 0 && !definition_.fields[0].format.startsWith(u'-') && !bytes.startsWith(' '))
            while (bytes.size() > first && bytes[first - 1] == ' ')
                bytes.prepend(' ');
        data.replace(item.start - 1, item.length, bytes.leftJustified(item.length, ' ', true));
        return;
    }
    const TRivAttriEditFData& field = definition_.fields[std::size_t(item.field - 1)];
    QString value = text;
    if (const auto point = text.indexOf(u'.'); item.twoDecimals && point >= 0) {
        value = text.left(point);
        const QByteArray decimals = Text::encode(text.sliced(point + 1));
        for (int i = 0; i < 2 && i < decimals.size(); ++i)
            if (const int at = decimalPlace(field, i); at <= LagraKod::dataLength)
                data[at - 1] = decimals[i];
    }
    LagraKod::PutFieldValue(field, data, value);
}

std::optional<TAttriRec> AttributeConversion::record(const QStringList& row) const {
    TAttriRec record;
    record.style = {definition_.flags, definition_.height};
    QByteArray data(LagraKod::dataLength, '\0');
    for (std::size_t i = 0; i < std::min(items_.size(), std::size_t(row.size())); ++i) {
        const ConversionItem& item = items_[i];
        if (item.kind == ConversionItem::Style) {
            const QByteArray style = Text::encode(row[qsizetype(i)]).left(5);
            std::copy(style.begin(), style.end(), record.style.begin() + 2);
        } else if (item.kind == ConversionItem::Attribute && (item.field > 0 || item.length > 0)) {
            put(item, row[qsizetype(i)], data);
        }
    }
    record.setBytes(data.first(std::min(definition_.recordLength, LagraKod::dataLength)));
    const bool empty = record.bytes().toByteArray().replace('\0', ' ').trimmed().isEmpty(); // a lake has a blank key
    return empty ? std::nullopt : std::optional(record);
}

QString AttributeConversion::value(const ConversionItem& item, const TAttriRec* record) const {
    const QByteArray data = record ? record->bytes().toByteArray() : QByteArray();
    if (item.kind == ConversionItem::Style)
        return record ? Text::decodeField({reinterpret_cast<const char*>(record->style.data()) + 2, 5}).trimmed()
                      : QString();
    if (item.kind != ConversionItem::Attribute)
        return {};
    if (item.field == 0) { // a key's blanks belong to it
        const QString text = Text::decodeField(LagraKod::BytesAt(data, item.start, item.length));
        return text.trimmed().isEmpty() ? QString() : text;
    }
    const TRivAttriEditFData& field = definition_.fields[std::size_t(item.field - 1)];
    const QString text = LagraKod::FormatFieldValue(field, data).trimmed();
    QByteArray decimals;
    for (int i = 0; item.twoDecimals && i < 2; ++i)
        decimals += LagraKod::BytesAt(data, decimalPlace(field, i), 1);
    return decimals.size() < 2 || decimals.contains('\0') || decimals == "00" ? text
                                                                              : text + u'.' + Text::decode(decimals);
}
