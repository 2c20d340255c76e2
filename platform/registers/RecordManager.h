// A register: one SQLite file with fixed-length records, an optional variable tail, and keys that sort as their
// definition says. A Register is one cursor on it; any number may be open on the same file, in this program and in
// others, and all see each other's changes at once. Cursors of one program share one connection, so a walk meets what
// a running transaction has written. One thread.
#pragma once

#include "platform/registers/Status.h"
#include <QByteArray>
#include <QVariant>
#include <memory>
#include <vector>

struct RecordDefinition;
class RegisterFile;

enum class RegisterMode { Normal, ReadOnly, Exclusive };

class Register {
public:
    Register();
    ~Register();
    Register(const Register&) = delete;
    Register& operator=(const Register&) = delete;

    // An empty register. An existing file is only replaced when told so, and then at once and whole.
    [[nodiscard]] static RegisterStatus create(const QString& path, const RecordDefinition& definition,
                                               bool replace = false);
    // The definition's name that a file was created with; empty when it is no register.
    static QString definitionName(const QString& path);

    // Refuses a file whose records have another length than the definition.
    [[nodiscard]] RegisterStatus open(const QString& path, const RecordDefinition& definition,
                                      RegisterMode mode = RegisterMode::Normal);
    // A new one without a file. Others open it by its path(), and it lasts as long as any of them.
    [[nodiscard]] RegisterStatus openInMemory(const RecordDefinition& definition);
    void openBeside(const Register& other); // another cursor on its file, for reading
    void close();                           // ends a transaction that this cursor began without keeping its changes
    bool isOpen() const { return file_ != nullptr; }
    const QString& path() const { return path_; }
    const RecordDefinition& definition() const { return *definition_; }
    qint64 count();              // kept, not counted by walking
    quint64 changeCount() const; // another number whenever any program has written to the file

    // By key. On success the record is the current one; otherwise position and record stay as they were.
    RegisterStatus first(int key = 0);
    RegisterStatus last(int key = 0);
    RegisterStatus next(); // by the key used last
    RegisterStatus previous();
    // `values` for all segments of the key or its first ones; finds the first (less: the last) record that fits.
    RegisterStatus equal(int key, const QVariantList& values);
    RegisterStatus greater(int key, const QVariantList& values, bool orEqual = false);
    RegisterStatus less(int key, const QVariantList& values, bool orEqual = false);
    // Keeps walks by `key` within the rows whose key begins with these values; none lifts it.
    void setRange(int key, const QVariantList& values);
    void setNoRows(int key); // a range that no record lies in
    int key() const { return key_; }

    // In the order of the file, without a key.
    RegisterStatus stepFirst();
    RegisterStatus stepNext();

    // A position names a record for as long as it exists; a deleted record's position is never used again.
    qint64 position() const { return position_; }      // 0: none
    RegisterStatus goTo(qint64 position, int key = 0); // walks go on from there by `key`
    RegisterStatus reread();

    // All positions in the order of a key, within its range. Throws RegisterError when they cannot all be read; within
    // a transaction, whose writer relies on them, also when the index of a damaged file leaves any out.
    std::vector<qint64> positions(int key = 0);
    // After a walk that began at this changeCount(): IoError when the file has another number of records.
    RegisterStatus checkSeen(qint64 records, quint64 since);

    // The current record as it was read; without one still as long as a record.
    const QByteArray& record() const { return record_; }
    template <class Row> const Row& row() const { return *reinterpret_cast<const Row*>(record_.constData()); }

    [[nodiscard]] RegisterStatus insert(QByteArrayView record); // becomes the current one
    // Conflict when another has changed or deleted the current record since it was read.
    [[nodiscard]] RegisterStatus update(QByteArrayView record);
    [[nodiscard]] RegisterStatus remove(); // next() and previous() go on from where it was
    [[nodiscard]] RegisterStatus clear();  // all records

    // Every record of another register with the same definition in place of its own. Both in one transaction.
    [[nodiscard]] RegisterStatus takeRowsOf(const Register& other);
    // The file as it is stored now, whole also while programs write to it; replaces another one at `path`, unless a
    // page of it is damaged.
    [[nodiscard]] RegisterStatus copyTo(const QString& path) const;
    // Reads a whole file: IoError when a page of it is damaged. On any thread.
    [[nodiscard]] static RegisterStatus inspect(const QString& path);

    // Transactions of cursors on the same file nest; the outermost end writes. The files of `others` are written with
    // this one: all of them or none, also when the program or the machine stops. Up to eleven files; one more may join
    // a running transaction through an inner one.
    [[nodiscard]] RegisterStatus begin(const std::vector<Register*>& others = {});
    [[nodiscard]] RegisterStatus end();
    RegisterStatus abort();

    QString errorText() const; // the last failure with file and definition, for people

private:
    struct Row {
        qint64 position = 0, version = 0;
        QByteArray record, key;
    };
    RegisterStatus done(RegisterStatus status) { return lastStatus_ = status; }
    RegisterStatus usable(int key) const;
    RegisterStatus writable();
    RegisterStatus edge(int key, bool forward);
    RegisterStatus step(bool forward);
    RegisterStatus beside(int key, const QVariantList& values, bool forward, bool orEqual);
    RegisterStatus seek(bool forward, const QByteArray* from, qint64 fromPosition, bool inclusive, int rows);
    void take(Row& row);

    std::shared_ptr<RegisterFile> file_;
    const RecordDefinition* definition_ = nullptr;
    QString path_;
    RegisterMode mode_ = RegisterMode::Normal;
    QByteArray record_;
    qint64 position_ = 0, version_ = 0;
    int key_ = 0;         // -1: the order of the file
    QByteArray keyBytes_; // of the current record by this key
    // Where a removed record was, for next() and previous().
    QByteArray goneKey_;
    qint64 gonePosition_ = 0;
    int rangeKey_ = -1;
    QByteArray range_;
    // Rows read ahead on a walk; used up before long, dropped when anything was written.
    std::vector<Row> ahead_;
    size_t nextAhead_ = 0, rowsAhead_ = 0;
    bool aheadForward_ = true;
    quint64 aheadState_ = 0;
    int transactions_ = 0;
    RegisterStatus lastStatus_ = RegisterStatus::Ok; // of the last operation
};

// Throws RegisterError with the register's own words unless the status is Ok.
void CheckRegister(const Register& reg, RegisterStatus status);

// Many changes as one: written at commit(), forgotten when the scope is left without it. Where another program holds
// a file for long it does not begin; ask status() before writing what must be whole.
//
//     RegisterTransaction all(stands, {&history, &texts}); // three files, written as one
//
// Others can read the files meanwhile, but not write: ask a person nothing before it has ended.
class RegisterTransaction {
public:
    explicit RegisterTransaction(Register& reg, const std::vector<Register*>& others = {})
        : register_(reg), status_(reg.begin(others)) {
        open_ = status_ == RegisterStatus::Ok;
    }
    ~RegisterTransaction() {
        if (open_)
            register_.abort();
    }
    RegisterTransaction(const RegisterTransaction&) = delete;
    RegisterTransaction& operator=(const RegisterTransaction&) = delete;
    RegisterStatus status() const { return status_; }
    [[nodiscard]] RegisterStatus commit() {
        if (open_) {
            open_ = false;
            status_ = register_.end();
        }
        return status_;
    }

private:
    Register& register_;
    RegisterStatus status_;
    bool open_ = false;
};
