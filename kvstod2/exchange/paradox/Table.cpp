#include "kvstod2/exchange/paradox/Table.h"

#include "kvstod2/exchange/paradox/PxLib.h"
#include "kvstod2/session/Library.h"
#include "platform/base/Dates.h"
#include "platform/base/Format.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QtEndian>
#include <cmath>
#include <limits>

namespace px {

namespace {

constexpr int julianBeforeFirstDay = 1721425;
constexpr qint64 msPerDay = 86400000;
constexpr int longestDecimal = 30;

void log(const QString& format, std::initializer_list<FormatArg> arguments) {
    Library::instance().log().writeLine(FormatText(format, arguments));
}

// Whole numbers stand with the highest byte first and their sign bit turned, so that bytes sort as numbers do; all
// zeros mean nothing.
template <class T> bool isNull(const char* at) {
    return std::all_of(at, at + sizeof(T), [](char c) { return c == 0; });
}
template <class T> constexpr T signBit = std::numeric_limits<T>::min();

template <class T> T whole(const char* at) {
    return isNull<T>(at) ? 0 : T(qFromBigEndian<T>(at) ^ signBit<T>);
}
template <class T> void putWholeAt(char* at, T value) {
    qToBigEndian(T(value ^ signBit<T>), at);
}

// Doubles likewise; of negative ones every bit is turned.
double real(const char* at) {
    if (isNull<qint64>(at))
        return 0;
    const quint64 stored = qFromBigEndian<quint64>(at), sign = quint64(1) << 63;
    return std::bit_cast<double>(stored & sign ? stored ^ sign : ~stored);
}
void putReal(char* at, double value) {
    const quint64 bits = std::bit_cast<quint64>(value == 0 ? 0.0 : value), sign = quint64(1) << 63;
    qToBigEndian(bits & sign ? ~bits : bits | sign, at);
}

QDate dateOf(qint64 day) {
    return QDate::fromJulianDay(day + julianBeforeFirstDay);
}

qint64 clamped(double value) {
    constexpr double most = 9.2e18;
    return std::isnan(value) ? 0 : qint64(std::clamp(value, -most, most));
}

} // namespace

invalid_value::invalid_value(const QString& table, const QString& field, int valueType, int fieldType,
                             const QString& reason, const QString& value)
    : std::invalid_argument(FormatText(QStringLiteral("could not store {2} into {3} in [{0}].[{1}] {4}"),
                                       {table, field, valueType, fieldType, reason})
                                .toStdString()),
      table(table), field(field), reason(reason), value(value), valueType(valueType), fieldType(fieldType) {}

fieldname_error::fieldname_error(const QString& table, const QString& field)
    : std::invalid_argument(
          FormatText(QStringLiteral("unknown fieldname \"{1}\" for table \"{0}\""), {table, field}).toStdString()),
      table(table), field(field) {}

// ---- fields -------------------------------------------------------------------------------------------------------

char* TableField::data() {
    return table_.buffer_.data() + field_.offset;
}

void TableField::refuse(const QString& value, int valueType, const QString& reason) const {
    throw invalid_value(Paths::nameOf(table_.path_), field_.name, valueType, field_.type, reason, value);
}

const char* TableField::at() const {
    return table_.buffer_.constData() + field_.offset;
}

double TableField::number() const {
    return real(at());
}

QString TableField::GetText() const {
    const char* at = this->at();
    switch (field_.type) {
    case Alpha:
        return Text::decodeField(bytes());
    case Short:
        return QString::number(whole<qint16>(at));
    case Long:
    case AutoInc:
        return QString::number(whole<qint32>(at));
    case Date:
        return isNull<qint32>(at) ? QStringLiteral("0") : Dates::isoDate(dateOf(whole<qint32>(at)));
    case Time: {
        if (isNull<qint32>(at))
            return QStringLiteral("0");
        const int ms = whole<qint32>(at), s = ms / 1000;
        return FormatText(QStringLiteral("{0:2d}.{1:02d}.{2:02d},{3:03d}"), {s / 3600, s / 60 % 60, s % 60, ms % 1000});
    }
    case Timestamp: {
        if (isNull<qint64>(at))
            return QStringLiteral("0");
        const qint64 ms = clamped(number());
        const QTime time = QTime::fromMSecsSinceStartOfDay(int(ms % msPerDay));
        return Dates::isoDate(dateOf(ms / msPerDay)) + time.toString(QStringLiteral(" HH:mm:ss"));
    }
    case Currency:
    case Number:
        return Numbers::formatGeneral(number());
    case Logical:
        return *at == char(0x81) ? QStringLiteral("true") : QStringLiteral("false");
    case Bcd:
        return isNull<qint64>(at) ? QStringLiteral("0") : PxLib::unpackDecimal(bytes(), field_.decimals);
    case Bytes:
        return Text::decode(bytes());
    default:
        return field_.isMemo() ? Text::decode(table_.file_->memo(bytes(), field_.type).value_or(QByteArray()))
                               : QString();
    }
}

int TableField::GetInt() const {
    switch (field_.type) {
    case Currency:
    case Number:
    case Timestamp:
        return int(std::clamp<qint64>(clamped(std::floor(number())), INT_MIN, INT_MAX));
    default:
        return int(GetInt64());
    }
}

qint64 TableField::GetInt64() const {
    const char* at = this->at();
    switch (field_.type) {
    case Alpha:
    case Bcd: {
        const QString digits = GetText().trimmed();
        qsizetype end = digits.startsWith(u'-') || digits.startsWith(u'+') ? 1 : 0;
        while (end < digits.size() && digits[end].isDigit())
            ++end;
        return digits.first(end).toLongLong();
    }
    case Short:
        return whole<qint16>(at);
    case Long:
    case Time:
    case AutoInc:
        return whole<qint32>(at);
    case Date:
        return isNull<qint32>(at) ? 0 : Dates::toYmd(dateOf(whole<qint32>(at)));
    case Currency:
    case Number:
    case Timestamp:
        return clamped(std::trunc(number()));
    case Logical:
        return *at == char(0x81);
    default:
        return 0;
    }
}

void TableField::putDigits(const QString& number, int valueType) {
    if (field_.type == Bcd) {
        if (number.size() > longestDecimal)
            refuse(number, valueType, QStringLiteral("Number didn't fit in field, too many digits"));
        memcpy(data(), PxLib::packDecimal(number, field_.decimals).constData(), PxLib::decimalBytes);
        return;
    }
    if (number.size() > field_.length)
        refuse(number, valueType, QStringLiteral("Number didn't fit in field"));
    memset(data(), 0, field_.length);
    memcpy(data(), number.toLatin1().constData(), number.size());
}

// The limits hold for the value itself: 32767.5 is too much.
template <class T> void TableField::putWhole(T value, int valueType) {
    const auto within = [&](T least, T most, const char* under, const char* over) {
        if (!(value >= least && value <= most))
            refuse(QString::number(value), valueType, QString::fromLatin1(value < least ? under : over));
    };
    if (field_.type == Short) {
        within(SHRT_MIN, SHRT_MAX, "value didn't fit in a short, underflow", "value didn't fit in a short, overflow");
        putWholeAt<qint16>(data(), qint16(value));
    } else {
        within(INT_MIN, INT_MAX, "value didn't fit in a long, underflow", "value didn't fit in a long, overflow");
        putWholeAt<qint32>(data(), qint32(value));
    }
}

void TableField::SetText(const QString& text) {
    SetBytes(Text::encode(text));
}

void TableField::SetBytes(QByteArrayView text) {
    if (field_.type == Alpha || field_.type == Bytes) {
        memset(data(), 0, field_.length);
        memcpy(data(), text.data(), std::min<qsizetype>(text.size(), field_.length));
    } else if (field_.isMemo()) {
        table_.file_->setMemo(data(), field_.length, text);
    } else {
        refuse(Text::decode(text), Alpha);
    }
}

void TableField::SetInt(int value) {
    switch (field_.type) {
    case Currency:
    case Number:
    case Timestamp:
        return putReal(data(), value);
    case Alpha:
    case Short:
    case Long:
    case Time:
    case Logical:
    case Bcd:
        break;
    default:
        refuse(QString::number(value), Long);
    }
    try {
        SetInt64(value);
    } catch (const invalid_value& e) {
        refuse(e.value, Long, e.reason);
    }
}

void TableField::SetInt64(qint64 value) {
    switch (field_.type) {
    case Alpha:
    case Bcd:
        return putDigits(QString::number(value), BigInteger);
    case Short:
    case Long:
    case Time:
        return putWhole(value, BigInteger);
    case Logical:
        *data() = char(value ? 0x81 : 0x80);
        return;
    default:
        refuse(QString::number(value), BigInteger);
    }
}

void TableField::SetDouble(double value) {
    switch (field_.type) {
    case Alpha:
    case Bcd:
        return putDigits(Numbers::formatGeneral(value), Number);
    case Short:
    case Long:
    case Time:
        return putWhole(value, Number);
    case Currency:
    case Number:
    case Timestamp:
        return putReal(data(), value);
    case Logical:
        *data() = char(value != 0 ? 0x81 : 0x80);
        return;
    default:
        refuse(QString::number(value), Number);
    }
}

void TableField::SetBool(bool value) {
    if (field_.type != Short && field_.type != Long && field_.type != Logical)
        refuse(QString::number(value), Logical);
    SetInt64(value);
}

void TableField::SetDate(const QDateTime& time) {
    const qint64 day = time.date().toJulianDay() - julianBeforeFirstDay;
    if (field_.type == Date)
        putWholeAt<qint32>(data(), qint32(day));
    else if (field_.type == Timestamp)
        putReal(data(), double(day * msPerDay + time.time().msecsSinceStartOfDay()));
    else
        refuse(Dates::isoDate(time.date()), Timestamp);
}

void TableField::ClearField() {
    if (field_.type == Date || field_.type == AutoInc || field_.type == Bytes || field_.isMemo())
        refuse(QString(), Alpha);
    memset(data(), 0, field_.length);
}

// ---- the table ----------------------------------------------------------------------------------------------------

QString Table::TypeName(int code) {
    static const QHash<int, QString> names{
        {Alpha, "pxfAlpha"},     {Date, "pxfDate"},           {Short, "pxfShort"},
        {Long, "pxfLong"},       {Currency, "pxfCurrency"},   {Number, "pxfNumber"},
        {Logical, "pxfLogical"}, {MemoBlob, "pxfMemoBLOb"},   {Blob, "pxfBLOb"},
        {Ole, "pxfOLE"},         {Graphic, "pxfGraphic"},     {FormattedMemo, "pxfFmtMemoBLOb"},
        {Time, "pxfTime"},       {Timestamp, "pxfTimestamp"}, {AutoInc, "pxfAutoInc"},
        {Bcd, "pxfBCD"},         {Bytes, "pxfBytes"},         {BigInteger, "pxfBigInteger"}};
    if (code >= 0 && code <= Bytes)
        return names.value(code);
    return names.value(code, FormatText(QStringLiteral("Unknown fieldtype {0}"), {code}));
}

Table::Table(const QString& path) : path_(path), file_(ParadoxFile::load(path, &error_)) {
    log(QStringLiteral("Öppnar \"{0}\" Gick {1}"), {path, int(IsOpen())});
    if (!IsOpen()) {
        log(QStringLiteral("Kunde inte öppna \"{0}\""), {path});
        Library::instance().log().writeLine(error_);
        return;
    }
    for (int i = 0; i < FieldCount(); ++i) {
        const ParadoxFile::Field& field = file_->fields()[size_t(i)];
        log(QStringLiteral("#{0}[{5:05d}]: \"{1}\" {2} {3}/{4}"),
            {i, field.name, TypeName(field.type), field.length, field.decimals, field.offset});
        const QString name = Text::lower(field.name.trimmed());
        if (!names_.contains(name))
            names_.insert(name, i);
    }
    buffer_ = QByteArray(file_->recordSize(), '\0');
    log(QStringLiteral("Recordlängd {0}, offset {1}"), {int(buffer_.size()), int(buffer_.size())});
    read();
}

Table::~Table() {
    log(QStringLiteral("Stänger {0}"), {path_});
}

int Table::FieldIndex(const QString& name) const {
    return names_.value(Text::lower(name.trimmed()), -1);
}

TableField Table::Field(const QString& name) {
    const int index = FieldIndex(name);
    if (index < 0)
        throw fieldname_error(path_, name);
    return FieldAt(index);
}

void Table::read() {
    replaced_ = false;
    if (!AtEnd())
        buffer_ = file_->rows[size_t(current_)];
}

void Table::First() {
    current_ = 0;
    inserting_ = false;
    read();
}

bool Table::NextRecord() {
    if (replaced_)
        return false;
    current_ = std::min(current_ + 1, RecordCount());
    if (AtEnd() || inserting_)
        return false;
    read();
    return true;
}

bool Table::NewRecord() {
    if (replaced_ || !IsOpen())
        return false;
    inserting_ = true;
    buffer_ = QByteArray(file_->recordSize(), '\0');
    return true;
}

bool Table::SetRecord(const QByteArray& record) {
    if (!IsOpen() || record.size() < buffer_.size())
        return false;
    buffer_ = QByteArray(record.constData(), buffer_.size());
    replaced_ = true;
    return true;
}

bool Table::KeyTaken() {
    if (!IsOpen() || !file_->isKeyed())
        return false;
    if (keys_.isEmpty())
        for (const QByteArray& row : file_->rows)
            keys_.insert(qHash(file_->keyOf(row)));
    const QByteArray key = file_->keyOf(buffer_);
    return keys_.contains(qHash(key)) &&
           std::any_of(file_->rows.begin(), file_->rows.end(), [&](const QByteArray& row) {
               return memcmp(row.constData(), key.constData(), size_t(key.size())) == 0;
           });
}

bool Table::Post() {
    if (!IsOpen() || (AtEnd() && !inserting_))
        return false;
    written_ = true;
    if (!inserting_) {
        keys_.clear();
        file_->rows[size_t(current_)] = buffer_;
    } else {
        for (const ParadoxFile::Field& field : file_->fields())
            if (field.type == AutoInc) {
                putWholeAt<qint32>(buffer_.data() + field.offset, file_->nextNumber());
                break;
            }
        if (!keys_.isEmpty())
            keys_.insert(qHash(file_->keyOf(buffer_)));
        current_ = RecordCount();
        file_->rows.push_back(buffer_);
    }
    replaced_ = inserting_ = false;
    return true;
}

} // namespace px
