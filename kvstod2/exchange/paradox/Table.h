// A Paradox table with typed, checked fields and one current record. It works on the table in memory: rows that are
// posted stand in the file when whoever owns the table saves it.
#pragma once

#include "kvstod2/exchange/paradox/ParadoxFile.h"

#include <QDateTime>
#include <QHash>
#include <QSet>
#include <stdexcept>

namespace px {

enum FieldType : quint8 {
    Alpha = 1,
    Date = 2, // days, 1 is 1 January of year 1
    Short = 3,
    Long = 4,
    Currency = 5,
    Number = 6,
    Logical = 9,
    MemoBlob = 12,
    Blob = 13,
    FormattedMemo = 14,
    Ole = 15,
    Graphic = 16,
    Time = 20,      // ms since midnight
    Timestamp = 21, // ms, from the day before 1 January of year 1
    AutoInc = 22,
    Bcd = 23,
    Bytes = 24,
    BigInteger = 254 // no field has it; names a 64-bit value in messages
};

// A value that a field cannot take.
class invalid_value : public std::invalid_argument {
public:
    invalid_value(const QString& table, const QString& field, int valueType, int fieldType, const QString& reason,
                  const QString& value);
    const QString table, field, reason, value;
    const int valueType, fieldType;
};
class fieldname_error : public std::invalid_argument {
public:
    fieldname_error(const QString& table, const QString& field);
    const QString table, field;
};
class index_error : public std::out_of_range {
public:
    explicit index_error(const QString& text) : std::out_of_range(text.toStdString()) {}
};

class Table;

// A field of the table's current record. Setters change the record only; Table::Post keeps it. What does not fit throws
// invalid_value, and the record stays as it was.
class TableField {
public:
    const ParadoxFile::Field& definition() const { return field_; }

    // Empty fields give "0" for numbers and dates, else an empty text.
    QString GetText() const;
    int GetInt() const;      // rounded down; a date as yyyymmdd
    qint64 GetInt64() const; // cut towards zero

    void SetText(const QString& text);  // cut to the field; not for numbers
    void SetBytes(QByteArrayView text); // the same for a text in code page 1252
    void SetInt(int value);
    void SetInt64(qint64 value);
    void SetDouble(double value);
    void SetBool(bool value);
    void SetDate(const QDateTime& time);
    void ClearField();

private:
    friend class Table;
    TableField(Table& table, const ParadoxFile::Field& field) : table_(table), field_(field) {}
    char* data();
    const char* at() const;
    QByteArrayView bytes() const { return {at(), field_.length}; }
    [[noreturn]] void refuse(const QString& value, int valueType, const QString& reason = {}) const;
    void putDigits(const QString& number, int valueType);
    template <class T> void putWhole(T value, int valueType);
    double number() const;

    Table& table_;
    const ParadoxFile::Field& field_;
};

class Table {
public:
    explicit Table(const QString& path); // never throws: a table that cannot be read is not open
    ~Table();
    Table(const Table&) = delete;
    Table& operator=(const Table&) = delete;

    bool IsOpen() const { return file_.has_value(); }
    const QString& error() const { return error_; } // why it is not open
    const QString& path() const { return path_; }

    int FieldIndex(const QString& name) const; // trimmed and in any case; -1: none
    bool HasField(const QString& name) const { return FieldIndex(name) >= 0; }
    TableField Field(const QString& name); // throws fieldname_error
    TableField FieldAt(int index) { return {*this, file_->fields()[size_t(index)]}; }
    int FieldCount() const { return file_ ? int(file_->fields().size()) : 0; }
    static QString TypeName(int code);

    int RecordCount() const { return file_ ? int(file_->rows.size()) : 0; }
    int RecordNumber() const { return current_; }
    bool AtEnd() const { return current_ >= RecordCount(); }
    void First();
    bool NextRecord(); // false at the end, and while a record is not posted

    bool NewRecord(); // zeros, to be posted as a new row
    const QByteArray& Record() const { return buffer_; }
    bool SetRecord(const QByteArray& record);
    bool KeyTaken(); // does another row have the new record's key?
    bool Post();

    bool changed() const { return written_; }
    ParadoxFile& file() { return *file_; }

private:
    friend class TableField;
    void read();

    QString path_, error_;
    std::optional<ParadoxFile> file_;
    QHash<QString, int> names_;
    QByteArray buffer_;
    QSet<size_t> keys_; // hashes; filled when first asked
    int current_ = 0;
    bool replaced_ = false, inserting_ = false, written_ = false;
};

} // namespace px
