#include "platform/registers/Db3.h"
#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFile>
#include <QSet>

namespace {

constexpr int headerSize = 32, descriptorSize = 32, longestName = 11;

QString storedName(const QString& name) {
    const QString upper = name.trimmed().toUpper();
    const auto allowed = [](QChar c) { return (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || c == u'_'; };
    QString kept;
    for (QChar c : upper)
        if (allowed(c))
            kept += c;
    return kept.left(longestName);
}

} // namespace

RDb3File::RDb3File() = default;
RDb3File::~RDb3File() {
    close();
}

bool RDb3File::create(const QString& path, const QStringList& definitions, QString* error) {
    const auto refuse = [&](const QString& text) {
        if (error)
            *error = text;
        return false;
    };
    ByteWriter descriptors;
    QSet<QString> taken;
    int length = 1;
    for (const QString& definition : definitions) {
        const QStringList parts = Text::split(definition, u',');
        const int size = parts.size() > 2 ? Numbers::parseIntOr(parts[2], 0) : 0;
        const QString type = parts.size() > 1 ? parts[1].trimmed() : QString();
        QString name = storedName(parts.value(0));
        if (type.isEmpty() || size < 1 || size > 255 || name.isEmpty())
            return refuse(QStringLiteral("\"%1\" är ingen giltig fältdefinition").arg(definition));
        for (int number = 1; taken.contains(name); ++number) {
            const QString digits = QString::number(number);
            name = name.left(longestName - digits.size()) + digits;
        }
        taken.insert(name);
        descriptors.bytes(name.toLatin1().leftJustified(longestName, '\0'));
        descriptors.u8(type[0].toUpper().toLatin1());
        descriptors.i32(length);
        descriptors.u8(size);
        descriptors.u8(Numbers::parseIntOr(parts.value(3), 0));
        descriptors.zeros(14);
        length += size;
    }
    if (length > 0xffff)
        return refuse(QStringLiteral("Posten blir för lång för en dBase-tabell"));
    ByteWriter file;
    file.u8(3);
    file.u8(99), file.u8(12), file.u8(24); // readers of these files have always met this date
    file.i32(0);
    file.u16(int(definitions.size()) * descriptorSize + headerSize + 1);
    file.u16(length);
    file.zeros(20);
    file.bytes(descriptors.data());
    file.u8(0x0d);
    return Files::writeAll(path, file.data(), error);
}

bool RDb3File::open(const QString& path, bool readOnly) {
    close();
    auto file = std::make_unique<QFile>(Paths::resolve(path));
    if (!Paths::fileExists(path) || !file->open(readOnly ? QIODevice::ReadOnly : QIODevice::ReadWrite))
        return false;
    header_ = file->read(headerSize);
    ByteReader reader(header_);
    reader.skip(4);
    const quint32 count = reader.u32();
    const int headerLength = reader.u16(), length = reader.u16();
    const int fieldCount = (headerLength - headerSize - 1) / descriptorSize;
    const QByteArray descriptors = file->read(qint64(std::max(fieldCount, 0)) * descriptorSize + 1);
    if (reader.failed() || fieldCount < 1 || length < 2 || descriptors.size() != fieldCount * descriptorSize + 1)
        return false;
    std::vector<FieldInfo> fields;
    ByteReader each(descriptors);
    int offset = 1;
    for (int i = 0; i < fieldCount; ++i) {
        FieldInfo field;
        const QByteArray name = each.bytes(longestName).toByteArray();
        field.name = QString::fromLatin1(name.constData(), qstrnlen(name.constData(), longestName));
        field.type = char(each.u8());
        each.skip(4); // the offset follows from the lengths, also where a writer left it out
        field.length = each.u8(), field.decimals = each.u8();
        each.skip(14);
        field.offset = offset;
        offset += field.length;
        fields.push_back(field);
    }
    if (offset > length)
        return false;
    fields_ = std::move(fields);
    first_ = at_ = headerSize + descriptors.size();
    count_ = int(std::min<qint64>(count, (file->size() - first_) / length));
    record_ = QByteArray(length, ' ');
    readOnly_ = readOnly, dirty_ = failed_ = changed_ = false, nextField_ = 0;
    file_ = std::move(file);
    return true;
}

bool RDb3File::writeHeader() {
    const quint32 count = quint32((file_->size() - first_) / record_.size());
    ByteWriter number;
    number.i32(count);
    return file_->seek(4) && file_->write(number.data()) == 4 && file_->flush();
}

bool RDb3File::close() {
    if (!file_)
        return true;
    flush();
    if (changed_ && !writeHeader())
        failed_ = true;
    file_.reset();
    fields_.clear();
    record_.clear();
    count_ = 0;
    return !failed_;
}

bool RDb3File::flush() {
    if (!file_ || !dirty_)
        return file_ != nullptr;
    dirty_ = false;
    changed_ = true;
    if (file_->seek(at_) && file_->write(record_) == record_.size())
        return true;
    failed_ = true;
    return false;
}

bool RDb3File::goTo(int record) {
    if (!file_)
        return false;
    flush();
    if (record < 0 || record >= count_)
        return false;
    at_ = first_ + qint64(record) * record_.size();
    const QByteArray read = file_->seek(at_) ? file_->read(record_.size()) : QByteArray();
    if (read.size() != record_.size())
        return false;
    record_ = read;
    return true;
}

bool RDb3File::append() {
    if (!file_ || readOnly_)
        return false;
    flush();
    record_.fill(' ');
    at_ = first_ + (file_->size() - first_) / record_.size() * record_.size(); // an end mark is written over
    return true;
}

int RDb3File::fieldIndex(const QString& name) const {
    const QString wanted = storedName(name);
    for (size_t i = 0; i < fields_.size(); ++i)
        if (fields_[i].name.compare(wanted, Qt::CaseInsensitive) == 0)
            return int(i);
    return -1;
}

bool RDb3File::put(int field, QByteArray bytes, bool right) {
    if (!file_ || readOnly_ || field < 0 || size_t(field) >= fields_.size())
        return false;
    const FieldInfo& info = fields_[size_t(field)];
    bytes =
        right ? bytes.rightJustified(info.length, ' ').left(info.length) : bytes.leftJustified(info.length, ' ', true);
    record_.replace(info.offset, info.length, bytes);
    dirty_ = true;
    return true;
}

bool RDb3File::setText(const QString& field, const QString& text) {
    return put(fieldIndex(field), Text::encode(text), false);
}
bool RDb3File::setInteger(const QString& field, qint64 value) {
    return put(fieldIndex(field), QByteArray::number(value), true);
}
bool RDb3File::setFloat(const QString& field, double value) {
    return putFloat(fieldIndex(field), value);
}

bool RDb3File::writeNextText(const QString& text) {
    return put(nextField_++, Text::encode(text), false);
}
bool RDb3File::writeNextInteger(qint64 value) {
    return put(nextField_++, QByteArray::number(value), true);
}
bool RDb3File::writeNextFloat(double value) {
    return putFloat(nextField_++, value);
}

bool RDb3File::putFloat(int field, double value) {
    if (field < 0 || size_t(field) >= fields_.size())
        return false;
    const FieldInfo& info = fields_[size_t(field)];
    QString text = Numbers::formatFixed(value, info.decimals, std::min(info.length, 15));
    if (text.size() > info.length)
        text = Numbers::formatGeneral(value, std::max(info.length - 6, 1));
    return put(field, text.toLatin1(), true);
}

QVariant RDb3File::value(const QString& name) const {
    const int index = fieldIndex(name);
    if (!file_ || index < 0)
        return {};
    const FieldInfo& field = fields_[size_t(index)];
    const QString text = Text::decode(QByteArrayView(record_).sliced(field.offset, field.length));
    if (field.type != 'N' && field.type != 'F')
        return text;
    const double number = Numbers::parseOr(text, 0);
    return field.decimals ? QVariant(number) : QVariant(qint64(number));
}
