// The files of the exchange formats: read and written through one block, so that a million places cost a few calls.
// What goes wrong is thrown as ExchangeError.
#pragma once

#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "rivycmd/exchange/ExchangeObject.h"

#include <initializer_list>

class QFile;

// Reads lines or bytes.
class TFIOUbe {
public:
    static constexpr qsizetype longestLine = 10200; // a longer one comes in pieces

    explicit TFIOUbe(const QString& path); // "Fil kunde ej öppnas."
    ~TFIOUbe();
    TFIOUbe(const TFIOUbe&) = delete;
    TFIOUbe& operator=(const TFIOUbe&) = delete;

    // The next line without its end; false when there is none. The bytes stay until the next call.
    bool ReadLine(QByteArrayView& line);
    bool lineEnded() const { return lineEnded_; } // the last one had a line end: else it may have been cut
    // So many bytes, up to the size of a block; empty when the file ends before.
    QByteArrayView Read(qsizetype count);
    bool Read(void* into, qsizetype count); // any number; false when the file ends before
    qint64 Position() const { return start_ + at_; }
    void Seek(qint64 position); // beyond the end there is nothing to read
    qint64 size() const { return size_; }

private:
    bool fill(); // more bytes behind those not yet read; false at the end
    std::unique_ptr<QFile> file_;
    QByteArray block_;
    QByteArray line_; // of a line with a carriage return inside
    bool lineEnded_ = true;
    qint64 start_ = 0, size_ = 0;   // file position of the block
    qsizetype at_ = 0, filled_ = 0; // in the block
};

// A number of at most 15 digits with a point at most, and nothing else; several times as quick as std::from_chars,
// which reads the rest.
std::optional<double> plainNumber(QByteArrayView text);

// Numbers in a line, wherever they stand: what is neither digit, point nor "-" is skipped before each.
class NumbersIn {
public:
    explicit NumbersIn(QByteArrayView line) : at_(line.begin()), end_(line.end()) {}
    std::optional<double> next(); // nothing when there is none or the run of such letters is no finite number
    QByteArrayView rest() const { return {at_, end_}; }
    bool place(double& x, double& y);

private:
    const char *at_, *end_;
};

// Writes a file that gets its name when it is whole.
class ExchangeFile {
public:
    explicit ExchangeFile(const QString& path); // "Kunde ej skapafilen: "

    void put(QByteArrayView bytes) {
        block_.append(bytes);
        if (block_.size() >= blockSize)
            flush();
    }
    void text(QStringView text) { put(Text::encode(text)); }
    void line(QStringView text) {
        put(Text::encode(text));
        line();
    }
    void line() { put("\r\n"); }
    void number(double value, int decimals); // fixed notation with a point
    void place(PointD at, int decimals);     // "1450000.25 6344000.00"
    qint64 position() const { return start_ + block_.size(); }
    void patch(qint64 position, QByteArrayView bytes); // over what has been written

    // All get their names, or none when the disk refuses anything.
    static void finish(std::initializer_list<ExchangeFile*> files); // null: not in use

private:
    static constexpr qsizetype blockSize = 1 << 16;
    void flush();
    void check(bool good) const;
    QString path_;
    Files::AtomicWriter file_;
    QByteArray block_;
    qint64 start_ = 0;
};

// The text of files in code page 1252, or UTF-8 when they say so.
class FileLetters {
public:
    void setUtf8(QByteArrayView said); // "UTF-8", "utf8", "65001": a charset's name among other words
    void setUtf8(bool on) { utf8_ = on; }
    QString operator()(QByteArrayView bytes) const { return utf8_ ? QString::fromUtf8(bytes) : Text::decode(bytes); }

private:
    bool utf8_ = false;
};

// A text as one line of a file: control characters, which would begin another record, become blanks.
QString oneLine(QString text);
