// A Paradox table whole in memory: its head, rows and memos as they are stored. What the bytes of a field mean is for
// Table to say. Old rows and memos keep their bytes; new memos come behind the old ones.
#pragma once

#include "platform/base/Files.h"
#include <QByteArray>
#include <QString>
#include <optional>
#include <vector>

class FileSwap;

class ParadoxFile {
public:
    struct Field {
        QString name;
        quint8 type = 0; // Paradox's number, see Table.h
        int length = 0, decimals = 0, offset = 0;
        bool isMemo() const { return type >= 12 && type <= 16; }
    };

    // Nothing, with the reason in `error`, for a table that is damaged or encrypted, or whose memos cannot be read.
    static std::optional<ParadoxFile> load(const QString& path, QString* error);

    const QString& path() const { return path_; }
    const std::vector<Field>& fields() const { return fields_; }
    int recordSize() const { return recordSize_; }
    bool isKeyed() const { return keyLength_ > 0; }
    QByteArray keyOf(const QByteArray& row) const { return row.left(keyLength_); }
    qint32 nextNumber() { return ++lastNumber_; } // of automatic fields

    std::vector<QByteArray> rows; // as stored; good as long as this table

    // The text that a memo field's bytes in a row stand for; nothing when it cannot be read.
    std::optional<QByteArray> memo(QByteArrayView stored, quint8 type) const;
    void setMemo(char* stored, int length, QByteArrayView text);

    // By key, as pcSKOG sorts; rows with equal keys stay in their order.
    void sort();
    // Memos are written anew, without what no row needs any more.
    void renewMemos();

    // Behind the names of files that are being written.
    static inline const QString unfinished = QStringLiteral("~NY");
    // Table, memos and index, ready to take the old ones' places when `swap` is committed. False, with the reason, when
    // they cannot be written or somebody has changed the table since load(). The old table gets the name `keepAs`.
    bool save(FileSwap& swap, QString* error, const QString& keepAs = {});
    // A table of the same form beside this one, without a key, for some of its rows.
    ParadoxFile withoutKey(const QString& path, const std::vector<QByteArray>& someRows) const;

private:
    QString parse();
    QString parseFields();
    QString parseRows();
    QString readMemos();
    QByteArray tableBytes(QString* error);
    void nameSortOrder(QByteArray& head) const;
    bool less(const QByteArray& a, const QByteArray& b) const;
    QString beside(const char* extension) const;

    QString path_, memoPath_;
    Files::Stamp stamp_, memoStamp_;
    QByteArray bytes_, memos_, newMemos_;
    qint64 newMemosAt_ = 0;                   // where newMemos_ begins in the memo file
    qint64 smallMemosAt_ = -1;                // the block in newMemos_ that small memos go into
    int smallMemos_ = 0, smallMemosUsed_ = 0; // its number of memos, its bytes in use
    quint16 memoNumber_ = 0;
    std::vector<Field> fields_;
    int headSize_ = 0, recordSize_ = 0, blockSize_ = 0, keyFields_ = 0, keyLength_ = 0;
    qint32 lastNumber_ = 0;
};
