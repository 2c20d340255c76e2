#include "platform/registers/Db3.h"
#include "platform/base/Files.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFile>
#include <QSet>
#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int headerSize = 32, descriptorSize = 32, longestName = 11;

// Where a level keeps its descriptors, and what lies where in one.
struct Level {
    int start, size, type, length;
};
const Level* levelOf(quint8 version) {
    static constexpr Level old{headerSize, descriptorSize, 11, 16}, five{68, 48, 32, 33};
    static constexpr quint8 known[] = {3, 0x83, 4, 0x7B, 0x8B, 0x8E};
    return version == 5 ? &five : std::ranges::find(known, version) != std::end(known) ? &old : nullptr;
}

QByteArray dateBytes(const QDate& date) {
    const char bytes[] = {char(date.year() - 1900), char(date.month()), char(date.day())};
    return QByteArray(bytes, sizeof bytes);
}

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
    return create(path, definitions, Head(), error);
}

bool RDb3File::create(const QString& path, const QStringList& definitions, const Head& head, QString* error) {
    const QByteArray table = emptyTable(definitions, head, error);
    return !table.isEmpty() && Files::writeAll(path, table, error);
}

QByteArray RDb3File::emptyTable(const QStringList& definitions, const Head& head, QString* error) {
    const auto refuse = [&](const QString& text) {
        if (error)
            *error = text;
        return QByteArray();
    };
    ByteWriter descriptors;
    QSet<QString> taken;
    int length = 1;
    for (const QString& definition : definitions) {
        const QStringList parts = Text::split(definition, u',');
        const int size = parts.size() > 2 ? Numbers::parseIntOr(parts[2], 0) : 0;
        const QString type = parts.size() > 1 ? parts[1].trimmed().toUpper() : QString();
        QString name = head.namesAsGiven ? parts.value(0).trimmed().left(longestName) : storedName(parts.value(0));
        const int widest = type.startsWith(u'C') ? 0xfff0 : 255;
        if (type.isEmpty() || size < 1 || size > widest || name.isEmpty())
            return refuse(QStringLiteral("\"%1\" är ingen giltig fältdefinition").arg(definition));
        for (int number = 1; taken.contains(name); ++number) {
            const QString digits = QString::number(number);
            name = name.left(longestName - digits.size()) + digits;
        }
        taken.insert(name);
        descriptors.bytes(Text::encode(name).leftJustified(longestName, '\0'));
        descriptors.u8(type[0].toLatin1());
        descriptors.i32(length);
        descriptors.u8(size & 0xff);
        descriptors.u8(type.startsWith(u'C') ? size >> 8 : Numbers::parseIntOr(parts.value(3), 0));
        descriptors.zeros(14);
        length += size;
    }
    if (length > 0xffff)
        return refuse(QStringLiteral("Posten blir för lång för en dBase-tabell"));
    ByteWriter file;
    file.u8(3);
    file.bytes(dateBytes(head.date));
    file.i32(0);
    file.u16(int(definitions.size()) * descriptorSize + headerSize + 1);
    file.u16(length);
    file.zeros(17);
    file.u8(head.language);
    file.zeros(2);
    file.bytes(descriptors.data());
    file.u8(0x0d);
    return file.data();
}

bool RDb3File::open(const QString& path, bool readOnly) {
    close();
    auto file = std::make_unique<QFile>(Paths::resolve(path));
    if (!Paths::fileExists(path) || !file->open(readOnly ? QIODevice::ReadOnly : QIODevice::ReadWrite))
        return false;
    header_ = file->read(headerSize);
    ByteReader reader(header_);
    const Level* level = levelOf(reader.u8());
    reader.skip(3);
    const quint32 count = reader.u32();
    const int headerLength = reader.u16(), length = reader.u16();
    if (reader.failed() || !level || length < 2 || !file->seek(level->start))
        return false;
    const int fieldCount = (headerLength - level->start - 1) / level->size;
    const QByteArray descriptors = file->read(qint64(std::max(fieldCount, 0)) * level->size + 1);
    if (fieldCount < 1 || descriptors.size() != fieldCount * level->size + 1)
        return false;
    std::vector<FieldInfo> fields;
    int offset = 1;
    for (int i = 0; i < fieldCount; ++i) {
        const char* at = descriptors.constData() + i * level->size;
        FieldInfo field;
        field.name = Text::decodeField({at, longestName});
        field.type = at[level->type];
        field.length = quint8(at[level->length]);
        field.decimals = quint8(at[level->length + 1]);
        if (field.type == 'C') // a long text has its length in both
            field.length += std::exchange(field.decimals, 0) * 256;
        field.offset = offset; // it follows from the lengths, also where a writer left it out
        offset += field.length;
        fields.push_back(field);
    }
    if (offset > length)
        return false;
    fields_ = std::move(fields);
    first_ = at_ = level->start + descriptors.size();
    count_ = int(std::min<qint64>(count, (file->size() - first_) / length));
    whole_ = quint32(count_) == count;
    end_ = first_ + (file->size() - first_) / length * length; // an end mark is written over
    record_ = QByteArray(length, ' ');
    readOnly_ = readOnly, dirty_ = failed_ = changed_ = false, nextField_ = 0;
    file_ = std::move(file);
    return true;
}

bool RDb3File::writeHeader() {
    const quint32 count = quint32((file_->size() - first_) / record_.size());
    ByteWriter number;
    number.i32(count);
    return file_->seek(1) && file_->write(header_.mid(1, 3) + number.data()) == 7 && file_->flush();
}

quint8 RDb3File::language() const {
    return header_.size() > 29 ? quint8(header_[29]) : 0;
}

void RDb3File::setDate(const QDate& date) {
    header_.replace(1, 3, dateBytes(date));
    changed_ = isOpen() && !readOnly_;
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

// A seek would empty the file's buffer, also to the place where it stands.
bool RDb3File::stand(qint64 at) {
    return file_->pos() == at || file_->seek(at);
}

bool RDb3File::flush() {
    if (!file_ || !dirty_)
        return file_ != nullptr;
    dirty_ = false;
    changed_ = true;
    if (stand(at_) && file_->write(record_) == record_.size()) {
        end_ = std::max(end_, at_ + record_.size());
        return true;
    }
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
    const QByteArray read = stand(at_) ? file_->read(record_.size()) : QByteArray();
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
    at_ = end_;
    return true;
}

int RDb3File::fieldIndex(const QString& name) const {
    for (const QString& wanted : {name.trimmed().left(longestName), storedName(name)})
        for (size_t i = 0; i < fields_.size(); ++i)
            if (Text::sameText(fields_[i].name, wanted))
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
    return putInteger(fieldIndex(field), value);
}
bool RDb3File::setFloat(const QString& field, double value) {
    return putFloat(fieldIndex(field), value);
}

bool RDb3File::writeNextText(const QString& text) {
    return put(nextField_++, Text::encode(text), false);
}
bool RDb3File::writeNextInteger(qint64 value) {
    return putInteger(nextField_++, value);
}
bool RDb3File::writeNextFloat(double value) {
    return putFloat(nextField_++, value);
}

bool RDb3File::putInteger(int field, qint64 value) {
    if (field < 0 || size_t(field) >= fields_.size())
        return false;
    const char type = fields_[size_t(field)].type;
    return type == 'I' || type == 'O' ? putFloat(field, double(value)) : put(field, QByteArray::number(value), true);
}

bool RDb3File::putFloat(int field, double value) {
    if (field < 0 || size_t(field) >= fields_.size())
        return false;
    const FieldInfo& info = fields_[size_t(field)];
    if (info.type == 'I' || info.type == 'O') {
        ByteWriter binary;
        info.type == 'I' ? binary.i32(Numbers::toInt32(value)) : binary.f64(value);
        return put(field, binary.data(), false);
    }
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
    const QByteArrayView stored = QByteArrayView(record_).sliced(field.offset, field.length);
    if (field.type == 'I' && field.length == 4)
        return ByteReader(stored).i32();
    if (field.type == 'O' && field.length == 8)
        return ByteReader(stored).f64();
    const QString text = Text::decode(stored);
    if (field.type != 'N' && field.type != 'F')
        return text;
    const double number = Numbers::parseOr(text, 0);
    return field.decimals ? QVariant(number) : QVariant(qint64(number));
}

QString RDb3File::text(const QString& name) const {
    const int index = fieldIndex(name);
    const QVariant stored = value(name);
    if (index < 0 || !stored.isValid())
        return {};
    if (fields_[size_t(index)].type == 'L')
        return QStringLiteral("TtYyJj").contains(stored.toString().left(1)) ? QStringLiteral("true")
                                                                            : QStringLiteral("false");
    return stored.typeId() == QMetaType::Double ? Numbers::formatGeneral(stored.toDouble())
                                                : stored.toString().trimmed();
}

int RDb3File::integer(const QString& name) const {
    return Numbers::toInt32(std::floor(Numbers::parseOr(text(name), 0)));
}
