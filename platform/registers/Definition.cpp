#include "platform/registers/Definition.h"
#include "platform/base/Dates.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/registers/RecordTypes.h"
#include <QtEndian>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

namespace {

template <class T> T load(QByteArrayView record, int offset) {
    T value{};
    if (offset + qsizetype(sizeof(T)) <= record.size())
        memcpy(&value, record.data() + offset, sizeof(T));
    return value;
}
template <class T> void store(QByteArray& record, int offset, T value) {
    Q_ASSERT(offset + qsizetype(sizeof(T)) <= record.size());
    memcpy(record.data() + offset, &value, sizeof(T));
}

// Shortest text that reads back as the same value of the type: 3.2 for a float, not 3.20000005.
template <class T> QString shortest(T value) {
    if (!std::isfinite(value))
        return QStringLiteral("0");
    char buffer[400];
    const auto end = std::to_chars(buffer, buffer + sizeof(buffer), value, std::chars_format::fixed).ptr;
    return QString::fromLatin1(buffer, end - buffer);
}

// Whole numbers so that bytes sort as the numbers do.
template <class T> void appendOrdered(QByteArray& key, T value) {
    using Unsigned = std::make_unsigned_t<T>;
    Unsigned bits = Unsigned(value);
    if (std::is_signed_v<T>)
        bits ^= Unsigned(Unsigned(1) << (sizeof(T) * 8 - 1));
    bits = qToBigEndian(bits);
    key.append(reinterpret_cast<const char*>(&bits), sizeof(bits));
}

void appendOrdered(QByteArray& key, double value) {
    quint64 bits = std::bit_cast<quint64>(value + 0.0); // -0 is 0
    bits = (bits >> 63) ? ~bits : bits | quint64(1) << 63;
    appendOrdered(key, bits);
}

void appendSegment(QByteArray& key, const FieldDefinition& field, QByteArrayView record) {
    switch (field.type) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
        appendOrdered(key, qint32(field.integer(record)));
        break;
    case FieldType::Boolean:
        key.append(field.number(record) != 0 ? '\1' : '\0');
        break;
    case FieldType::Float:
    case FieldType::Currency:
        appendOrdered(key, field.number(record));
        break;
    case FieldType::Date:
        appendOrdered(key, load<quint16>(record, field.offset + 2));
        key.append(record[field.offset + 1]).append(record[field.offset]);
        break;
    default: { // texts by their bytes; what fills them up does not count
        const QByteArrayView text = record.sliced(field.offset, field.size);
        qsizetype end = text.indexOf('\0');
        end = end < 0 ? text.size() : end;
        while (end > 0 && text[end - 1] == ' ')
            --end;
        key.append(text.data(), end).append(field.size - end, field.rightAdjusted ? ' ' : '\0');
    }
    }
}

} // namespace

QString RecordText::read(QByteArrayView field) {
    const void* nul = memchr(field.data(), 0, size_t(field.size()));
    qsizetype end = nul ? static_cast<const char*>(nul) - field.data() : field.size();
    while (end > 0 && field[end - 1] == ' ')
        --end;
    return Text::decode(field.first(end));
}

void RecordText::write(char* field, qsizetype size, QStringView text) {
    const QByteArray bytes = Text::encode(text);
    const qsizetype used = std::min(size, bytes.size());
    memcpy(field, bytes.constData(), size_t(used));
    memset(field + used, 0, size_t(size - used));
}

void RecordText::writeRightAdjusted(char* field, qsizetype size, QStringView text) {
    const QByteArray bytes = Text::encode(text.trimmed());
    const qsizetype used = std::min(size, bytes.size());
    memset(field, ' ', size_t(size - used));
    memcpy(field + size - used, bytes.constData() + bytes.size() - used, size_t(used));
}

QString fieldTypeName(FieldType type) {
    switch (type) {
    case FieldType::String:
        return QStringLiteral("String");
    case FieldType::Smallint:
        return QStringLiteral("Smallint");
    case FieldType::Integer:
        return QStringLiteral("Integer");
    case FieldType::Word:
        return QStringLiteral("Word");
    case FieldType::Boolean:
        return QStringLiteral("Boolean");
    case FieldType::Float:
        return QStringLiteral("Float");
    case FieldType::Currency:
        return QStringLiteral("Currency");
    case FieldType::Date:
        return QStringLiteral("Date");
    case FieldType::Memo:
        return QStringLiteral("Memo");
    case FieldType::Unknown:
        break;
    }
    return QStringLiteral("Unknown");
}

bool FieldDefinition::isNumber() const {
    switch (type) {
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
    case FieldType::Boolean:
    case FieldType::Float:
    case FieldType::Currency:
        return true;
    default:
        return false;
    }
}

bool FieldDefinition::isNull(QByteArrayView record) const {
    if (type == FieldType::Date)
        return !date(record).isValid();
    return isText() && text(record).trimmed().isEmpty();
}

double FieldDefinition::number(QByteArrayView record) const {
    switch (type) {
    case FieldType::Smallint:
        return size == 1 ? load<quint8>(record, offset) : load<qint16>(record, offset);
    case FieldType::Word:
        return load<quint16>(record, offset);
    case FieldType::Integer:
        return load<qint32>(record, offset);
    case FieldType::Boolean:
        return load<quint8>(record, offset) != 0;
    case FieldType::Float:
    case FieldType::Currency:
        return size == 4 ? load<float>(record, offset) : load<double>(record, offset);
    case FieldType::Date:
        return date(record).isValid() ? Dates::toOleDate(date(record).startOfDay()) : 0;
    default:
        return Numbers::parseOr(text(record), 0);
    }
}

qint64 FieldDefinition::integer(QByteArrayView record) const {
    const double value = Numbers::roundHalfEven(number(record));
    return std::abs(value) < 9e18 ? qint64(value) : 0;
}

QDate FieldDefinition::date(QByteArrayView record) const {
    if (type != FieldType::Date)
        return Dates::parse(text(record));
    return load<RecordDate>(record, offset).date();
}

QString FieldDefinition::text(QByteArrayView record) const {
    switch (type) {
    case FieldType::Float:
    case FieldType::Currency:
        return size == 4 ? shortest(load<float>(record, offset)) : shortest(load<double>(record, offset));
    case FieldType::Date:
        return Dates::isoDate(date(record));
    case FieldType::String:
    case FieldType::Memo:
        if (offset >= record.size())
            return {};
        return RecordText::read(size ? record.sliced(offset, size) : record.sliced(offset));
    default:
        return QString::number(integer(record));
    }
}

QVariant FieldDefinition::value(QByteArrayView record) const {
    switch (type) {
    case FieldType::Boolean:
        return number(record) != 0;
    case FieldType::Smallint:
    case FieldType::Integer:
    case FieldType::Word:
        return int(integer(record));
    case FieldType::Float:
    case FieldType::Currency:
        return number(record);
    case FieldType::Date:
        return date(record);
    default:
        return text(record);
    }
}

bool FieldDefinition::setNumber(QByteArray& record, double value) const {
    if (!std::isfinite(value))
        return false;
    const double whole = Numbers::roundHalfEven(value);
    const auto fits = [&](auto least, auto greatest) { return whole >= double(least) && whole <= double(greatest); };
    switch (type) {
    case FieldType::Smallint:
        if (size == 1 ? !fits(0, 255) : !fits(-32768, 32767))
            return false;
        if (size == 1)
            store(record, offset, quint8(whole));
        else
            store(record, offset, qint16(whole));
        return true;
    case FieldType::Word:
        if (!fits(0, 65535))
            return false;
        store(record, offset, quint16(whole));
        return true;
    case FieldType::Integer:
        if (!fits(std::numeric_limits<qint32>::min(), std::numeric_limits<qint32>::max()))
            return false;
        store(record, offset, qint32(whole));
        return true;
    case FieldType::Boolean:
        store(record, offset, quint8(value != 0));
        return true;
    case FieldType::Float:
    case FieldType::Currency:
        if (size == 8)
            store(record, offset, value);
        else if (std::abs(value) <= double(std::numeric_limits<float>::max()))
            store(record, offset, float(value));
        else
            return false;
        return true;
    case FieldType::Date:
        return setDate(record, value == 0 ? QDate() : Dates::fromOleDate(value).date());
    default:
        return setText(record, shortest(value));
    }
}

bool FieldDefinition::setDate(QByteArray& record, const QDate& date) const {
    if (isText())
        return setText(record, Dates::isoDate(date));
    if (type != FieldType::Date || (date.isValid() && (date.year() < 1 || date.year() > 65535)))
        return false;
    RecordDate stored{};
    if (date.isValid())
        stored.set(date);
    store(record, offset, stored);
    return true;
}

bool FieldDefinition::setText(QByteArray& record, QStringView text) const {
    if (isText()) {
        if (size == 0) {
            record.truncate(offset);
            record.append(Text::encode(text).left(longest));
        } else if (rightAdjusted) {
            RecordText::writeRightAdjusted(record.data() + offset, size, text);
        } else {
            RecordText::write(record.data() + offset, size, text);
        }
        return true;
    }
    const QString trimmed = text.trimmed().toString();
    if (type == FieldType::Date) {
        const QDate date = Dates::parse(trimmed);
        return (date.isValid() || trimmed.isEmpty()) && setDate(record, date);
    }
    if (trimmed.isEmpty())
        return setNumber(record, 0);
    if (type == FieldType::Boolean) {
        for (const char* yes : {"true", "sant", "ja", "yes"})
            if (trimmed.compare(QLatin1String(yes), Qt::CaseInsensitive) == 0)
                return setNumber(record, 1);
        for (const char* no : {"false", "falskt", "nej", "no"})
            if (trimmed.compare(QLatin1String(no), Qt::CaseInsensitive) == 0)
                return setNumber(record, 0);
    }
    const std::optional<double> number = Numbers::parse(trimmed);
    return number && setNumber(record, *number);
}

bool FieldDefinition::setValue(QByteArray& record, const QVariant& value) const {
    switch (value.typeId()) {
    case QMetaType::QString:
        return setText(record, value.toString());
    case QMetaType::QDate:
        return setDate(record, value.toDate());
    case QMetaType::QDateTime:
        return setDate(record, value.toDateTime().date());
    case QMetaType::UnknownType:
        return setText(record, {});
    default:
        return value.canConvert<double>() && setNumber(record, value.toDouble());
    }
}

int RecordDefinition::indexOf(QStringView fieldName) const {
    for (size_t i = 0; i < fields.size(); ++i)
        if (fieldName.compare(fields[i].name, Qt::CaseInsensitive) == 0)
            return int(i);
    return -1;
}

const FieldDefinition* RecordDefinition::find(QStringView fieldName) const {
    const int i = indexOf(fieldName);
    return i < 0 ? nullptr : &fields[size_t(i)];
}

QByteArray RecordDefinition::emptyRecord() const {
    QByteArray record(length, '\0');
    for (const FieldDefinition& field : fields)
        if (field.rightAdjusted)
            memset(record.data() + field.offset, ' ', size_t(field.size));
    return record;
}

QByteArray RecordDefinition::keyOf(int key, QByteArrayView record) const {
    QByteArray bytes;
    bytes.reserve(96);
    for (const KeySegment& segment : keys[size_t(key)].segments) {
        const qsizetype start = bytes.size();
        appendSegment(bytes, fields[size_t(segment.field)], record);
        if (segment.descending)
            for (qsizetype i = start; i < bytes.size(); ++i)
                bytes[i] = char(~bytes[i]);
    }
    return bytes;
}

std::optional<QByteArray> RecordDefinition::keyOf(int key, const QVariantList& values) const {
    const std::vector<KeySegment>& segments = keys[size_t(key)].segments;
    QByteArray record = emptyRecord();
    qsizetype length = 0;
    for (qsizetype i = 0; i < values.size() && i < qsizetype(segments.size()); ++i) {
        const FieldDefinition& field = fields[size_t(segments[size_t(i)].field)];
        const bool tooLong = field.isText() && values[i].toString().trimmed().size() > field.size;
        if (tooLong || !field.setValue(record, values[i]))
            return std::nullopt;
        QByteArray one;
        appendSegment(one, field, record);
        length += one.size();
    }
    return keyOf(key, QByteArrayView(record)).first(length);
}
