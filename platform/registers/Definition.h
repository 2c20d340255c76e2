// What a register's record looks like: its fields, where they lie in the bytes, and its keys. common/records derives
// these from the packed structs; everything here works on any of them.
#pragma once

#include <QByteArray>
#include <QDate>
#include <QString>
#include <QVariant>
#include <optional>
#include <vector>

// The class library's numbers, which exports write.
enum class FieldType : quint8 {
    Unknown = 0,
    String = 1,
    Smallint = 2, // 8 or 16 bits
    Integer = 3,  // 32 bits
    Word = 4,
    Boolean = 5,
    Float = 6, // 32 or 64 bits
    Currency = 7,
    Date = 9,
    Memo = 16, // a long text, inside the record or as its variable tail
};
QString fieldTypeName(FieldType type); // "String", "Smallint", ...

struct FieldDefinition {
    QString name;
    FieldType type = FieldType::Unknown;
    int offset = 0;
    int size = 0;               // bytes; 0 for a memo that is the record's variable tail
    int longest = 0;            // of a variable tail
    bool rightAdjusted = false; // key texts
    int decimals = 0;           // shown and edited, for floats; stored values keep more
    int width = 0;              // characters on screen
    QString label;

    bool isNumber() const;
    bool isText() const { return type == FieldType::String || type == FieldType::Memo; }

    // Values out of a record's bytes. A text or date that is blank is null; a number never is.
    bool isNull(QByteArrayView record) const;
    double number(QByteArrayView record) const;  // 0 for a text that is no number
    qint64 integer(QByteArrayView record) const; // floats rounded, halves to even
    QDate date(QByteArrayView record) const;
    // Numbers with point as shortest text, logicals 1 or 0, dates yyyy-MM-dd.
    QString text(QByteArrayView record) const;
    QVariant value(QByteArrayView record) const;

    // Into a record's bytes. False when the value does not fit the field; the record is then unchanged.
    bool setNumber(QByteArray& record, double value) const;
    bool setDate(QByteArray& record, const QDate& date) const;
    bool setText(QByteArray& record, QStringView text) const; // takes comma or point; an empty text is 0
    bool setValue(QByteArray& record, const QVariant& value) const;
};

struct KeySegment {
    int field = 0; // number in RecordDefinition::fields
    bool descending = false;
};

struct KeyDefinition {
    QString name; // "0 - SI+AGE"; may be empty
    std::vector<KeySegment> segments;
    bool duplicates = true; // rows with equal keys come in the order they were added
};

struct RecordDefinition {
    QString name;   // "AVD"
    int length = 0; // bytes of the fixed part
    int longestTail = 0;
    std::vector<FieldDefinition> fields;
    std::vector<KeyDefinition> keys;

    int indexOf(QStringView fieldName) const; // in any case; -1: none
    const FieldDefinition* find(QStringView fieldName) const;
    QByteArray emptyRecord() const; // zeros, key texts blank

    // Bytes that sort as the key does. With fewer `values` than segments: the start that all such keys share; nothing
    // when no record can have these values.
    QByteArray keyOf(int key, QByteArrayView record) const;
    std::optional<QByteArray> keyOf(int key, const QVariantList& values) const;
};

// The packed struct over a record's bytes.
template <class Row> const Row& rowOf(QByteArrayView record) {
    Q_ASSERT(record.size() >= qsizetype(sizeof(Row)));
    return *reinterpret_cast<const Row*>(record.data());
}
