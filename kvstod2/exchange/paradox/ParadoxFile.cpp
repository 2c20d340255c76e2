#include "kvstod2/exchange/paradox/ParadoxFile.h"

#include "kvstod2/exchange/paradox/PxLib.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QFile>
#include <QFileInfo>
#include <QtEndian>
#include <algorithm>

namespace {

// Places in the head.
enum Head {
    RowCount = 0x06,
    Blocks = 0x0A,
    UsedBlocks = 0x0C,
    FirstBlock = 0x0E,
    LastBlock = 0x10,
    SortOrder = 0x29,
    LastNumber = 0x49,
    SortNameEnd = 0x51, // where 9 bytes before the sort order's name is
};
constexpr int blockHead = 6;
constexpr quint8 alpha = 1, graphic = 16, automatic = 22, bcd = 23;

// Memo files: blocks of 4 KB; a small memo shares its block with up to 63 others, in pieces of 16 bytes.
constexpr int memoBlock = 4096, memoPiece = 16, memosInBlock = 64, smallMemosFrom = 0x150, longestSmallMemo = 2048;
constexpr int memoReference = 10;

template <class T> void put(QByteArray& bytes, qsizetype at, T value) {
    memcpy(bytes.data() + at, &value, sizeof value);
}
template <class T> T get(QByteArrayView bytes, qsizetype at) {
    T value{};
    if (at >= 0 && at + qsizetype(sizeof value) <= bytes.size())
        memcpy(&value, bytes.data() + at, sizeof value);
    return value;
}

qint64 roundUp(qint64 size, qint64 to) {
    return (size + to - 1) / to * to;
}

// What a field of this type takes in a row; -1 for a length it cannot have.
int storedLength(quint8 type, int length) {
    switch (type) {
    case alpha:
    case 24:
        return length > 0 ? length : -1;
    case 3:
        return length == 2 ? 2 : -1;
    case 2:
    case 4:
    case 20:
    case 22:
        return length == 4 ? 4 : -1;
    case 5:
    case 6:
    case 21:
        return length == 8 ? 8 : -1;
    case 9:
        return length == 1 ? 1 : -1;
    case bcd:
        return length <= 32 ? 17 : -1; // the head holds the number of decimals
    default:
        return type >= 12 && type <= graphic && length >= memoReference ? length : -1;
    }
}

// The first block describes the others.
QByteArray emptyMemoFile() {
    return QByteArray("\0\1\0\1\0\x82\x73\2\0\x29\0\0\x10\0\x10\0\x10\x40\0\0\x08", 21).leftJustified(memoBlock, '\0');
}

bool isReadOnly(const QString& path) {
    const QFileInfo file(path);
    const auto writable = QFile::WriteOwner | QFile::WriteGroup | QFile::WriteOther;
    return file.exists() && (!file.isWritable() || !(file.permissions() & writable));
}

} // namespace

// ---- reading ------------------------------------------------------------------------------------------------------

std::optional<ParadoxFile> ParadoxFile::load(const QString& path, QString* error) {
    ParadoxFile table;
    QString fault;
    table.path_ = Paths::resolve(path);
    table.stamp_ = Files::Stamp::of(table.path_);
    if (auto bytes = Files::readAll(table.path_, &fault)) {
        table.bytes_ = std::move(*bytes);
        fault = table.parse();
    } else if (fault.isEmpty()) {
        fault = QStringLiteral("filen kan inte läsas");
    }
    if (fault.isEmpty())
        return table;
    if (error)
        *error = path + QStringLiteral(": ") + fault;
    return std::nullopt;
}

QString ParadoxFile::beside(const char* extension) const {
    const QString ending = QString::fromLatin1(extension);
    const bool capitals = Paths::extensionOf(path_) == Paths::extensionOf(path_).toUpper();
    return Paths::resolve(Paths::withExtension(path_, capitals ? ending.toUpper() : ending));
}

QString ParadoxFile::parse() {
    const QString fault = parseFields();
    if (!fault.isEmpty())
        return fault;
    const QString badRows = parseRows();
    return badRows.isEmpty() ? readMemos() : badRows;
}

QString ParadoxFile::parseFields() {
    const QString damaged = QStringLiteral("tabellens huvud är skadat");
    if (bytes_.size() < 0x80)
        return QStringLiteral("filen är för kort för en Paradox-tabell");
    recordSize_ = get<quint16>(bytes_, 0);
    headSize_ = get<quint16>(bytes_, 2);
    const quint8 type = quint8(bytes_[4]), kilobytes = quint8(bytes_[5]), version = quint8(bytes_[0x39]);
    if (type != 0 && type != 2)
        return QStringLiteral("filen är ingen Paradox-tabell");
    const bool modern = version >= 5; // the head has a second part
    const quint32 key = get<quint32>(bytes_, 0x25);
    if ((key != 0 && key != 0xFF00FF00) || (modern && get<quint32>(bytes_, 0x5C) != 0))
        return QStringLiteral("tabellen är krypterad");
    blockSize_ = kilobytes * 1024;
    const int count = get<quint16>(bytes_, 0x21);
    keyFields_ = type == 0 ? get<quint16>(bytes_, 0x23) : 0;
    lastNumber_ = get<qint32>(bytes_, LastNumber);
    // Type and length of each field, an address for the table's name and each field's, the table's name, the names.
    const int start = modern ? 0x78 : 0x58, nameLength = version >= 12 ? 261 : 79;
    qsizetype name = start + count * 2 + 4 + count * 4 + nameLength;
    if (kilobytes < 1 || kilobytes > 32 || count < 1 || count > 255 || keyFields_ > count || recordSize_ < 1 ||
        recordSize_ + blockHead > blockSize_ || name >= headSize_ || headSize_ > bytes_.size())
        return damaged;
    int offset = 0;
    for (int i = 0; i < count; ++i) {
        Field field;
        field.type = quint8(bytes_[start + i * 2]);
        const int stated = quint8(bytes_[start + i * 2 + 1]);
        field.length = storedLength(field.type, stated);
        field.decimals = field.type == bcd ? stated : 0;
        field.offset = offset;
        const qsizetype end = bytes_.indexOf('\0', name);
        if (field.length < 0 || end <= name || end >= headSize_)
            return damaged;
        field.name = Text::decode(QByteArrayView(bytes_).sliced(name, end - name));
        name = end + 1;
        offset += field.length;
        if (i < keyFields_)
            keyLength_ = offset;
        fields_.push_back(field);
    }
    return offset == recordSize_ ? QString() : damaged;
}

// Blocks form a chain: the next one's number, the one's before, where the last row begins, 2 bytes each.
QString ParadoxFile::parseRows() {
    const quint32 count = get<quint32>(bytes_, RowCount);
    const qint64 blocks = roundUp(bytes_.size() - headSize_, blockSize_) / blockSize_;
    qint64 visited = 0;
    if (count > quint32(bytes_.size() / recordSize_))
        return QStringLiteral("tabellen är kortare än den säger");
    rows.reserve(count);
    for (int block = count ? get<quint16>(bytes_, FirstBlock) : 0; block != 0;) {
        const qint64 at = headSize_ + qint64(block - 1) * blockSize_;
        const int last = get<qint16>(bytes_, at + 4);
        const int here = last < 0 ? 0 : last / recordSize_ + 1;
        const qint64 end = at + blockHead + qint64(here) * recordSize_;
        if (++visited > blocks || end > bytes_.size() || end > at + blockSize_ || rows.size() + here > count)
            return QStringLiteral("tabellens block hänger inte ihop");
        for (int row = 0; row < here; ++row)
            rows.push_back(
                QByteArray::fromRawData(bytes_.constData() + at + blockHead + row * recordSize_, recordSize_));
        block = get<quint16>(bytes_, at);
    }
    // The last number in the head may lag behind the rows.
    const auto number =
        std::find_if(fields_.begin(), fields_.end(), [](const Field& f) { return f.type == automatic; });
    if (number != fields_.end())
        for (const QByteArray& row : rows)
            lastNumber_ = std::max(lastNumber_, qFromBigEndian<qint32>(row.constData() + number->offset) ^ INT_MIN);
    return rows.size() == count ? QString() : QStringLiteral("tabellen har färre rader än den säger");
}

// ---- memos --------------------------------------------------------------------------------------------------------

QString ParadoxFile::readMemos() {
    const auto hasMemos = [](const Field& field) { return field.isMemo(); };
    if (std::none_of(fields_.begin(), fields_.end(), hasMemos))
        return {};
    memoPath_ = beside(".mb");
    memoStamp_ = Files::Stamp::of(memoPath_);
    if (Paths::fileExists(memoPath_)) {
        QString error;
        auto bytes = Files::readAll(memoPath_, &error);
        if (!bytes)
            return QStringLiteral("memofilen kan inte läsas. ") + error;
        memos_ = std::move(*bytes);
    }
    newMemosAt_ = roundUp(memos_.size(), memoBlock);
    memoNumber_ = get<quint16>(memos_, 3);
    for (size_t row = 0; row < rows.size(); ++row)
        for (const Field& field : fields_)
            if (field.isMemo() && !memo(QByteArrayView(rows[row]).sliced(field.offset, field.length), field.type))
                return (memos_.isEmpty() ? QStringLiteral("memofilen %1 saknas")
                                         : QStringLiteral("memofilen %1 är skadad"))
                           .arg(Paths::nameOf(memoPath_)) +
                       QStringLiteral(" (rad %1, %2)").arg(row + 1).arg(field.name);
    return {};
}

std::optional<QByteArray> ParadoxFile::memo(QByteArrayView stored, quint8 type) const {
    const qsizetype leader = stored.size() - memoReference;
    const quint32 place = get<quint32>(stored, leader), size = get<quint32>(stored, leader + 4);
    if (size == 0)
        return QByteArray();
    if (place == 0)
        return size <= quint32(leader) ? std::optional(stored.first(size).toByteArray()) : std::nullopt;

    const bool isNew = qint64(place) >= newMemosAt_;
    const QByteArrayView file = isNew ? newMemos_ : memos_;
    const qint64 block = qint64(place & ~0xFFu) - (isNew ? newMemosAt_ : 0);
    const int number = place & 0xFF;
    qint64 from;
    if (number == 0xFF) { // alone in its blocks
        if (get<quint8>(file, block) != 2 || (type != graphic && get<quint32>(file, block + 3) != size))
            return std::nullopt;
        from = block + (type == graphic ? 17 : 9);
    } else {
        const qint64 entry = block + 12 + number * 5;
        const int pieces = get<quint8>(file, entry + 1), rest = get<quint8>(file, entry + 4);
        if (get<quint8>(file, block) != 3 || number >= memosInBlock || pieces == 0 ||
            (pieces - 1) * memoPiece + rest != int(size))
            return std::nullopt;
        from = block + get<quint8>(file, entry) * memoPiece;
    }
    if (from + qint64(size) > file.size())
        return std::nullopt;
    return file.sliced(from, size).toByteArray();
}

void ParadoxFile::setMemo(char* stored, int length, QByteArrayView text) {
    const int leader = length - memoReference;
    memset(stored, 0, length);
    if (!text.isEmpty())
        memcpy(stored, text.data(), std::min<qsizetype>(text.size(), leader));
    quint32 place = 0;
    quint16 number = 0;
    if (text.size() > leader) {
        if (newMemosAt_ == 0 && newMemos_.isEmpty())
            newMemos_ = emptyMemoFile();
        number = ++memoNumber_;
        if (text.size() > longestSmallMemo) {
            const qint64 at = newMemos_.size(), size = roundUp(text.size() + 9, memoBlock);
            newMemos_.resize(at + size, '\0');
            newMemos_[at] = 2;
            put(newMemos_, at + 1, quint16(size / memoBlock));
            put(newMemos_, at + 3, quint32(text.size()));
            put(newMemos_, at + 7, number);
            memcpy(newMemos_.data() + at + 9, text.data(), text.size());
            place = quint32(newMemosAt_ + at) | 0xFF;
        } else {
            const int pieces = int(roundUp(text.size(), memoPiece) / memoPiece);
            if (smallMemosAt_ < 0 || smallMemos_ == memosInBlock || smallMemosUsed_ + pieces * memoPiece > memoBlock) {
                smallMemosAt_ = newMemos_.size();
                smallMemos_ = 0;
                smallMemosUsed_ = smallMemosFrom;
                newMemos_.resize(smallMemosAt_ + memoBlock, '\0');
                newMemos_[smallMemosAt_] = 3;
                newMemos_[smallMemosAt_ + 1] = 1;
            }
            const int entry = memosInBlock - ++smallMemos_;
            const qint64 at = smallMemosAt_ + 12 + entry * 5;
            newMemos_[at] = char(smallMemosUsed_ / memoPiece);
            newMemos_[at + 1] = char(pieces);
            put(newMemos_, at + 2, number);
            newMemos_[at + 4] = char(text.size() - (pieces - 1) * memoPiece);
            memcpy(newMemos_.data() + smallMemosAt_ + smallMemosUsed_, text.data(), text.size());
            smallMemosUsed_ += pieces * memoPiece;
            place = quint32(newMemosAt_ + smallMemosAt_) | quint32(entry);
        }
    }
    const quint32 size = quint32(text.size());
    memcpy(stored + leader, &place, 4);
    memcpy(stored + leader + 4, &size, 4);
    memcpy(stored + leader + 8, &number, 2);
}

void ParadoxFile::renewMemos() {
    const auto isGraphic = [](const Field& field) { return field.type == graphic; };
    if (memoPath_.isEmpty() || std::any_of(fields_.begin(), fields_.end(), isGraphic))
        return; // pictures have a head of their own, which stays with them
    ParadoxFile old = *this;
    memos_.clear();
    newMemos_ = emptyMemoFile();
    newMemosAt_ = 0;
    smallMemosAt_ = -1;
    memoNumber_ = 0;
    for (QByteArray& row : rows)
        for (const Field& field : fields_)
            if (field.isMemo()) {
                const auto text = old.memo(QByteArrayView(row).sliced(field.offset, field.length), field.type);
                setMemo(row.data() + field.offset, field.length, text.value_or(QByteArray()));
            }
}

// ---- writing ------------------------------------------------------------------------------------------------------

// Numbers, dates and logicals are stored so that their bytes sort.
bool ParadoxFile::less(const QByteArray& a, const QByteArray& b) const {
    for (int i = 0; i < keyFields_; ++i) {
        const Field& field = fields_[i];
        const QByteArrayView x = QByteArrayView(a).sliced(field.offset, field.length),
                             y = QByteArrayView(b).sliced(field.offset, field.length);
        const int order = memcmp(x.data(), y.data(), field.length);
        if (order == 0)
            continue;
        const int texts = field.type == alpha ? Text::compare(Text::decodeField(x), Text::decodeField(y)) : 0;
        return texts ? texts < 0 : order < 0;
    }
    return false;
}

void ParadoxFile::sort() {
    const auto order = [this](const QByteArray& a, const QByteArray& b) { return less(a, b); };
    if (isKeyed() && !std::is_sorted(rows.begin(), rows.end(), order))
        std::stable_sort(rows.begin(), rows.end(), order);
}

// A key with texts sorts the Swedish way, and the head says so; any other table keeps its own.
void ParadoxFile::nameSortOrder(QByteArray& head) const {
    const char swedish[] = "ANSISWFN";
    const auto nameAt = [](QByteArrayView bytes) { return get<quint16>(bytes, SortNameEnd) - 9; };
    const auto fits = [&](QByteArrayView bytes, int at) { return at > 0x58 && at + 8 <= get<quint16>(bytes, 2); };
    const int from = nameAt(bytes_), to = nameAt(head);
    QByteArray name = fits(bytes_, from) ? bytes_.mid(from, 8) : QByteArray();
    char order = bytes_[SortOrder];
    const bool texts = std::any_of(fields_.begin(), fields_.begin() + keyFields_,
                                   [](const Field& field) { return field.type == alpha; });
    if (texts && name != swedish) {
        name = swedish;
        order = 0x69;
    }
    head[SortOrder] = order;
    if (!name.isEmpty() && fits(head, to))
        memcpy(head.data() + to, name.constData(), 8);
}

QByteArray ParadoxFile::tableBytes(QString* error) {
    sort();
    const int inBlock = (blockSize_ - blockHead) / recordSize_;
    const qint64 blocks = (qint64(rows.size()) + inBlock - 1) / inBlock;
    if (blocks > 0xFFFF) {
        *error = path_ + QStringLiteral(": tabellen är full");
        return {};
    }
    QByteArray table;
    table.reserve(headSize_ + blocks * blockSize_);
    table += QByteArrayView(bytes_).first(headSize_);
    put(table, RowCount, quint32(rows.size()));
    put(table, Blocks, quint16(blocks));
    put(table, UsedBlocks, quint16(blocks));
    put(table, FirstBlock, quint16(blocks ? 1 : 0));
    put(table, LastBlock, quint16(blocks));
    put(table, LastNumber, lastNumber_);
    nameSortOrder(table);
    for (qint64 block = 0; block < blocks; ++block) {
        const size_t from = size_t(block) * inBlock, to = std::min(from + inBlock, rows.size());
        const quint16 links[3] = {quint16(block + 1 < blocks ? block + 2 : 0), quint16(block),
                                  quint16((to - from - 1) * recordSize_)};
        table.append(reinterpret_cast<const char*>(links), sizeof links);
        for (size_t row = from; row < to; ++row)
            table += rows[row];
        table.resize(headSize_ + (block + 1) * blockSize_, '\0');
    }
    return table;
}

ParadoxFile ParadoxFile::withoutKey(const QString& path, const std::vector<QByteArray>& someRows) const {
    ParadoxFile table = *this;
    table.rows = someRows;
    table.renewMemos();
    table.path_ = Paths::resolve(path);
    table.stamp_ = Files::Stamp::of(table.path_);
    if (!memoPath_.isEmpty())
        table.memoPath_ = table.beside(".mb");
    table.memoStamp_ = Files::Stamp::of(table.memoPath_);
    table.bytes_[4] = 2;
    put(table.bytes_, 0x23, quint16(0));
    table.keyFields_ = table.keyLength_ = 0;
    return table;
}

bool ParadoxFile::save(FileSwap& swap, QString* error, const QString& keepAs) {
    QString fault;
    for (const QString& file : {path_, memoPath_})
        if (!file.isEmpty() && isReadOnly(file))
            fault = QStringLiteral("%1 är skrivskyddad").arg(file);
    if (Files::Stamp::of(path_) != stamp_ || (!memoPath_.isEmpty() && Files::Stamp::of(memoPath_) != memoStamp_))
        fault = QStringLiteral("%1 har ändrats av ett annat program").arg(path_);
    const QByteArray table = fault.isEmpty() ? tableBytes(&fault) : QByteArray();
    QByteArray index;
    if (fault.isEmpty() && isKeyed()) {
        index = PxLib::primaryIndex(table, keyFields_);
        if (index.isEmpty())
            fault = QStringLiteral("%1 kan inte indexeras").arg(path_);
        else
            nameSortOrder(index);
    }

    const auto replace = [&](const QString& path, std::initializer_list<QByteArrayView> parts, const QString& keep) {
        const QString finished = path + unfinished;
        Files::AtomicWriter writer(finished);
        for (const QByteArrayView part : parts)
            writer.write(part);
        if (!writer.commit()) {
            fault = finished + QStringLiteral(": ") + writer.error();
            return;
        }
        if (Paths::fileExists(path))
            QFile::setPermissions(finished, QFile::permissions(path));
        swap.replace(path, finished, keep);
    };
    if (fault.isEmpty())
        replace(path_, {table}, keepAs);
    if (fault.isEmpty() && !index.isEmpty())
        replace(beside(".px"), {index}, {});
    if (fault.isEmpty() && !newMemos_.isEmpty()) {
        const QByteArray gap(newMemosAt_ - memos_.size(), '\0');
        if (!memos_.isEmpty())
            put(memos_, 3, memoNumber_);
        replace(memoPath_, {memos_, gap, newMemos_},
                keepAs.isEmpty() ? QString() : Paths::withExtension(keepAs, Paths::extensionOf(memoPath_)));
    }
    if (error && !fault.isEmpty())
        *error = fault;
    return fault.isEmpty();
}
