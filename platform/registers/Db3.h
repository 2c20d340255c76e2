// dBase tables (*.dbf) of levels 3 to 5: texts, numbers and logicals in records of fixed length, no index. Texts are
// code page 1252 unless the caller converts them. A table that could not be opened answers false and null, never fails.
#pragma once

#include <QByteArray>
#include <QDate>
#include <QString>
#include <QStringList>
#include <QVariant>
#include <memory>
#include <vector>

class QFile;

class RDb3File {
public:
    struct FieldInfo {
        QString name; // as stored
        char type = 'C';
        int offset = 0, length = 0, decimals = 0;
    };

    RDb3File();
    ~RDb3File(); // closes
    RDb3File(const RDb3File&) = delete;
    RDb3File& operator=(const RDb3File&) = delete;

    // What a new table's head says beside its fields.
    struct Head {
        QDate date = QDate(1999, 12, 24); // readers of these files have always met this one
        quint8 language = 0;              // 0x57: code page 1252
        bool namesAsGiven = false;        // else capitals, digits and "_" only
    };
    // An empty table in place of an old one. Each definition is "name,type,length,decimals": "X,N,8,0". Names are
    // brought to the form that dBase takes, at most 11 characters, and made different. Only texts (C) may be longer
    // than 255. False when the file cannot be written or a definition makes no sense.
    static bool create(const QString& path, const QStringList& definitions, QString* error = nullptr);
    static bool create(const QString& path, const QStringList& definitions, const Head& head, QString* error = nullptr);
    // The same table as bytes, for files that are written from front to back; empty when it cannot be. The number of
    // records stands in bytes 4 to 7, and the first record follows.
    static QByteArray emptyTable(const QStringList& definitions, const Head& head, QString* error = nullptr);

    bool open(const QString& path, bool readOnly = false);
    bool close(); // writes what is pending; false when the disk refused anything since open()
    bool isOpen() const { return file_ != nullptr; }

    const std::vector<FieldInfo>& fields() const { return fields_; }
    int fieldIndex(const QString& name) const; // in any case; -1: none
    int recordCount() const { return count_; } // without those appended since open()
    bool isWhole() const { return whole_; }    // false: the file ends before the records that it promises
    quint8 language() const;
    void setDate(const QDate& date); // of the last change; written by close()

    bool goTo(int record); // from 0
    bool append();         // a blank record; stored when at least one field is set
    bool isDeleted() const { return !record_.isEmpty() && record_[0] == '*'; }
    bool flush();

    // Into the current record; a longer value is cut, numbers stand to the right with a point.
    bool setText(const QString& field, const QString& text);
    bool setInteger(const QString& field, qint64 value);
    bool setFloat(const QString& field, double value);
    // The same for one field after the other, from setNextField() on.
    void setNextField(int field) { nextField_ = field; }
    bool writeNextText(const QString& text);
    bool writeNextInteger(qint64 value);
    bool writeNextFloat(double value);

    // The bytes of a field as they stand, by its place in fields().
    QByteArrayView raw(int field) const {
        return QByteArrayView(record_).sliced(fields_[size_t(field)].offset, fields_[size_t(field)].length);
    }
    // Null for an unknown field; numbers as int or double (0 when blank), anything else as its text with all blanks.
    QVariant value(const QString& field) const;
    // The same without blanks, a logical as "true" or "false"; and as a whole number, rounded down.
    QString text(const QString& field) const;
    int integer(const QString& field) const;

private:
    bool put(int field, QByteArray bytes, bool right);
    bool putInteger(int field, qint64 value);
    bool putFloat(int field, double value);
    bool writeHeader();
    bool stand(qint64 at);
    std::unique_ptr<QFile> file_;
    QByteArray header_, record_;
    std::vector<FieldInfo> fields_;
    qint64 first_ = 0, at_ = 0, end_ = 0; // file positions of the first, the current and the next new record
    int count_ = 0, nextField_ = 0;
    bool dirty_ = false, readOnly_ = false, failed_ = false, changed_ = false, whole_ = true;
};
