// dBase III tables (*.dbf): texts, numbers and logicals in records of fixed length, no index. Texts are code page 1252
// unless the caller converts them. A table that could not be opened answers false and null, never fails.
#pragma once

#include <QByteArray>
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

    // An empty table in place of an old one. Each definition is "name,type,length,decimals": "X,N,8,0". Names are
    // brought to the form that dBase takes, in capitals and at most 11 characters, and made different. False when the
    // file cannot be written or a definition makes no sense.
    static bool create(const QString& path, const QStringList& definitions, QString* error = nullptr);

    bool open(const QString& path, bool readOnly = false);
    bool close(); // writes what is pending; false when the disk refused anything since open()
    bool isOpen() const { return file_ != nullptr; }

    const std::vector<FieldInfo>& fields() const { return fields_; }
    int fieldIndex(const QString& name) const; // in any case; -1: none
    int recordCount() const { return count_; } // without those appended since open()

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

    // Null for an unknown field; numbers as int or double (0 when blank), anything else as its text with all blanks.
    QVariant value(const QString& field) const;

private:
    bool put(int field, QByteArray bytes, bool right);
    bool putFloat(int field, double value);
    bool writeHeader();
    std::unique_ptr<QFile> file_;
    QByteArray header_, record_;
    std::vector<FieldInfo> fields_;
    qint64 first_ = 0, at_ = 0; // file positions of the first and the current record
    int count_ = 0, nextField_ = 0;
    bool dirty_ = false, readOnly_ = false, failed_ = false, changed_ = false;
};
