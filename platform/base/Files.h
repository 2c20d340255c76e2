// Files that matter are written beside the old one and renamed; binary files are read within their bounds.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <bit>
#include <cstring>
#include <memory>
#include <optional>

class QFile;

namespace Files {

// Stands behind the name of a file that is not whole yet. What people have beside it under other names, such as the
// "<name>~" that editors leave, is theirs.
inline constexpr QLatin1String unfinished("~TMP");

// Writes a file under a temporary name in the same folder and renames it over the old one at commit(). Without a
// commit, or after a failed write, the old file stays as it was and the temporary one is removed.
class AtomicWriter {
public:
    // `temporaryName` is the whole path for formats that fix it ("ABCD0101.KA$"); by default the path with
    // `unfinished` (and the process number when another program is writing the same file; what a dead one left is taken
    // over).
    explicit AtomicWriter(const QString& path, const QString& temporaryName = {});
    ~AtomicWriter();
    AtomicWriter(const AtomicWriter&) = delete;
    AtomicWriter& operator=(const AtomicWriter&) = delete;

    bool write(QByteArrayView bytes);                    // false for good after the first failure
    bool writeAt(qint64 position, QByteArrayView bytes); // for formats that are not written from front to back
    bool
    sync(); // all that was written is on the disk; only names are missing. Of several files, before the first commit()
    bool commit(); // false when any write, the flush or the rename failed
    const QString& error() const { return error_; }

private:
    QString path_, temporary_, error_;
    std::unique_ptr<QFile> file_;
    bool synced_ = false, done_ = false;
};

// A file at one moment, to see later whether anybody has changed it since:
//     known = Files::Stamp::of(path);              // before it is read, and after it is written
//     if (Files::Stamp::of(path) != known) ...     // with the file's lock in hand
struct Stamp {
    qint64 time = 0;  // of the last change, in nanoseconds
    qint64 size = -1; // no file
    static Stamp of(const QString& path);
    friend bool operator==(const Stamp&, const Stamp&) = default;
};

std::optional<QByteArray> readAll(const QString& path, QString* error = nullptr);
bool writeAll(const QString& path, QByteArrayView bytes, QString* error = nullptr); // atomic
bool copy(const QString& from, const QString& to, QString* error = nullptr);        // replaces, atomic
bool remove(const QString& path);                         // true when it is gone; takes read-only files too
bool rename(const QString& from, const QString& to);      // replaces
bool setTime(const QString& path, const QDateTime& time); // of its last change
bool makeFolder(const QString& path);                     // with its parents
// For whoever makes a file or folder otherwise than with these functions: where a group shares the folder that it lies
// in, it becomes that group's, with its maker's rights. The system would let colleagues read it only.
void share(const QString& path);

// Deletes every file in the folder, read-only ones too, and leaves its subfolders; makes the folder when it is missing.
bool emptyFolder(const QString& path);
bool removeFolder(const QString& path); // emptied and removed; false when something in it stays
// Copies a file, every file that fits a mask ("C:\a\*.btr") or every file of a folder into `folder`, which is made when
// missing; files of the same name are replaced. Shows its progress when it takes long. The number of files copied, or
// nothing after a failure or when the user has stopped it.
std::optional<int> copyInto(const QString& source, const QString& folder, QString* error = nullptr);

} // namespace Files

// Little-endian values out of bytes that may be cut or nonsense. Reading past the end gives zeros and sets failed()
// for good; callers test once, at the end or before they trust a count.
class ByteReader {
public:
    explicit ByteReader(QByteArrayView bytes) : data_(bytes) {}

    quint8 u8() { return take<quint8>(); }
    qint8 i8() { return take<qint8>(); }
    quint16 u16() { return take<quint16>(); }
    qint16 i16() { return take<qint16>(); }
    quint32 u32() { return take<quint32>(); }
    qint32 i32() { return take<qint32>(); }
    float f32() { return take<float>(); }
    double f64() { return take<double>(); }
    QByteArrayView bytes(qsizetype count);
    void skip(qsizetype count) { bytes(count); }

    bool failed() const { return failed_; }
    void fail() { failed_ = true; }
    bool atEnd() const { return at_ >= data_.size(); }
    qsizetype position() const { return at_; }
    qsizetype left() const { return data_.size() - at_; }
    void seek(qsizetype position);

private:
    template <class T> T take() {
        T value{};
        if (failed_ || left() < qsizetype(sizeof(T))) {
            failed_ = true;
            return value;
        }
        memcpy(&value, data_.data() + at_, sizeof(T));
        at_ += sizeof(T);
        return value;
    }
    QByteArrayView data_;
    qsizetype at_ = 0;
    bool failed_ = false;
};

class ByteWriter {
public:
    void u8(int value) { put(quint8(value)); }
    void i16(int value) { put(qint16(value)); }
    void u16(int value) { put(quint16(value)); }
    void i32(qint64 value) { put(qint32(value)); }
    void f32(double value) { put(float(value)); }
    void f64(double value) { put(value); }
    void bytes(QByteArrayView view) { data_.append(view.data(), view.size()); }
    void zeros(qsizetype count) { data_.append(count, '\0'); }

    const QByteArray& data() const { return data_; }
    QByteArray& data() { return data_; }

private:
    template <class T> void put(T value) { data_.append(reinterpret_cast<const char*>(&value), sizeof(T)); }
    QByteArray data_;
};

static_assert(std::endian::native == std::endian::little, "the formats are little-endian and copied as they are");
