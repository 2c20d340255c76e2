// The values that a record's bytes are made of. They lie in packed structs: read and write them as values, take no
// references to numbers. Texts are code page 1252 and are converted here and nowhere else.
#pragma once

#include <QDate>
#include <QString>

namespace RecordText {
QString read(QByteArrayView field);                        // up to the first NUL, without trailing blanks
void write(char* field, qsizetype size, QStringView text); // the rest is NUL; a longer text is cut
// Right-adjusted with blanks, keeping the last characters of a longer text. An empty text gives blanks.
void writeRightAdjusted(char* field, qsizetype size, QStringView text);
} // namespace RecordText

template <int N> struct FixedText {
    static constexpr int size = N;
    char bytes[N];
    QString text() const { return RecordText::read({bytes, N}); }
    void set(QStringView text) { RecordText::write(bytes, N, text); }
    bool isEmpty() const { return text().trimmed().isEmpty(); }
};

// Key fields: always right-adjusted with blanks, so that "2" sorts before "10".
template <int N> struct KeyText {
    static constexpr int size = N;
    char bytes[N];
    QString text() const { return RecordText::read({bytes, N}); } // with its leading blanks
    void set(QStringView text) { RecordText::writeRightAdjusted(bytes, N, text); }
    int number() const { return text().trimmed().toInt(); }
};

struct Logical {
    quint8 byte;
    operator bool() const { return byte != 0; }
    Logical& operator=(bool value) {
        byte = value;
        return *this;
    }
};

#pragma pack(push, 1)
struct RecordDate { // all zero: no date
    quint8 day, month;
    quint16 year;
    QDate date() const { return QDate(year, month, day); }
    void set(const QDate& d) {
        day = quint8(d.day()), month = quint8(d.month()), year = quint16(d.isValid() ? d.year() : 0);
    }
};
struct Money { // kronor
    double kronor;
};
#pragma pack(pop)

// A long text inside the record.
template <int N> struct Note {
    static constexpr int size = N;
    char bytes[N];
    QString text() const { return RecordText::read({bytes, N}); }
    void set(QStringView text) { RecordText::write(bytes, N, text); }
};

// Room for fields to come: part of the record, but no field.
template <int N> struct Unused { char bytes[N]; };
