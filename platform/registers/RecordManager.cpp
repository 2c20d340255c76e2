#include "platform/registers/RecordManager.h"
#include "platform/base/Files.h"
#include "platform/base/Links.h"
#include "platform/base/Paths.h"
#include "platform/registers/Definition.h"
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QtEndian>
#include <chrono>
#include <sqlite3.h>

namespace {

constexpr int applicationId = 0x47535952; // "GSYR"
constexpr int busyMilliseconds = 5000;
const QString inMemory = QStringLiteral(":memory:"); // begins the path of a register without a file
constexpr size_t mostRowsAhead = 32;
// So long may rows that were read ahead be used without asking whether another program has written.
constexpr auto freshness = std::chrono::milliseconds(50);
// Longer than the rest of any key: all keys that begin alike sort before their common start with this behind it.
const QByteArray beyond(200, '\xff');

RegisterStatus statusOf(int sqliteCode) {
    if (sqliteCode == SQLITE_READONLY_DBMOVED)
        return RegisterStatus::Replaced;
    switch (sqliteCode & 0xff) {
    case SQLITE_OK:
    case SQLITE_ROW:
    case SQLITE_DONE:
        return RegisterStatus::Ok;
    case SQLITE_CONSTRAINT:
        return RegisterStatus::DuplicateKey;
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
        return RegisterStatus::Busy;
    case SQLITE_FULL:
        return RegisterStatus::DiskFull;
    case SQLITE_READONLY:
    case SQLITE_PERM:
    case SQLITE_AUTH:
        return RegisterStatus::ReadOnly;
    case SQLITE_NOTADB:
        return RegisterStatus::NotARegister;
    default:
        return RegisterStatus::IoError;
    }
}

// How a file remembers its keys; a definition with others does not fit it.
QString keysText(const RecordDefinition& definition) {
    QStringList keys;
    for (const KeyDefinition& key : definition.keys) {
        QStringList segments;
        for (const KeySegment& segment : key.segments)
            segments << QLatin1String(segment.descending ? "-" : "") + definition.fields[size_t(segment.field)].name;
        keys << segments.join(u'+') + QLatin1String(key.duplicates ? "" : "!");
    }
    return keys.join(u';');
}

// Into the room that `bytes` has already: a walk reads thousands.
void readColumn(sqlite3_stmt* query, int column, QByteArray& bytes) {
    const void* data = sqlite3_column_blob(query, column);
    bytes.resize(sqlite3_column_bytes(query, column));
    if (!bytes.isEmpty())
        memcpy(bytes.data(), data, size_t(bytes.size()));
}

// Gives an empty database what a register has. Answers with SQLite's code, as the next one does.
int makeTables(sqlite3* db, const RecordDefinition& definition) {
    // Big records need big pages to lie close together.
    QByteArray sql = "PRAGMA page_size=" + QByteArray::number(definition.length > 500 ? 16384 : 4096) +
                     ";PRAGMA application_id=" + QByteArray::number(applicationId) +
                     ";BEGIN;CREATE TABLE register(definition TEXT, length INTEGER, keys TEXT);"
                     "CREATE TABLE record(id INTEGER PRIMARY KEY AUTOINCREMENT, version INTEGER NOT NULL";
    QByteArray indexes;
    for (size_t i = 0; i < definition.keys.size(); ++i) {
        const QByteArray key = "key" + QByteArray::number(i);
        sql += ", " + key + " BLOB NOT NULL";
        indexes += QByteArray(definition.keys[i].duplicates ? "CREATE INDEX " : "CREATE UNIQUE INDEX ") + "by" + key +
                   " ON record(" + key + ");";
    }
    sql += ", data BLOB NOT NULL);" + indexes;
    int code = sqlite3_exec(db, sql.constData(), nullptr, nullptr, nullptr);
    sqlite3_stmt* about = nullptr;
    if (code == SQLITE_OK)
        code = sqlite3_prepare_v2(db, "INSERT INTO register VALUES(?1,?2,?3)", -1, &about, nullptr);
    if (code == SQLITE_OK) {
        const QByteArray name = definition.name.toUtf8(), keys = keysText(definition).toUtf8();
        sqlite3_bind_text(about, 1, name.constData(), int(name.size()), SQLITE_TRANSIENT);
        sqlite3_bind_int(about, 2, definition.length);
        sqlite3_bind_text(about, 3, keys.constData(), int(keys.size()), SQLITE_TRANSIENT);
        code = sqlite3_step(about) == SQLITE_DONE ? sqlite3_exec(db, "COMMIT", nullptr, nullptr, nullptr)
                                                  : sqlite3_errcode(db);
    }
    sqlite3_finalize(about);
    return code;
}

// What a killed program leaves beside a register may name a file at its end, and SQLite deletes that once it has taken
// the change back. Its own are called "AV22024.btr-mj0A1B2C9DE"; a journal that came from elsewhere can name any file.
bool wouldDeleteAnother(const QString& path) {
    constexpr qsizetype about = 16, longest = 4096, ownEnd = 12; // bytes: length, sum and mark; more than a name has
    QFile journal(QFileInfo(path).canonicalFilePath() + QStringLiteral("-journal"));
    if (!journal.open(QIODevice::ReadOnly) || !journal.seek(std::max<qint64>(0, journal.size() - longest)))
        return false;
    const QByteArray end = journal.readAll();
    if (end.size() < about || !end.endsWith("\xd9\xd5\x05\xf9\x20\xa1\x63\xd7"))
        return false;
    const qsizetype length = qFromBigEndian<quint32>(end.constData() + end.size() - about);
    const QByteArray name = end.chopped(about).right(length);
    return length > 0 && (name.contains('\0') || !name.right(ownEnd).startsWith("-mj"));
}

// Whether every page can be read, and fits the others.
int readThrough(sqlite3* db) {
    sqlite3_stmt* check = nullptr;
    int code = sqlite3_prepare_v2(db, "PRAGMA quick_check(1)", -1, &check, nullptr);
    if (code == SQLITE_OK && (code = sqlite3_step(check)) == SQLITE_ROW)
        code = qstrcmp(reinterpret_cast<const char*>(sqlite3_column_text(check, 0)), "ok") == 0 ? SQLITE_OK
                                                                                                : SQLITE_CORRUPT;
    sqlite3_finalize(check);
    return code;
}

} // namespace

// The program's one connection to a register file. While a transaction covers several files, one of them leads: the
// others are attached to its connection and their statements run there, so that SQLite writes all of them or none.
class RegisterFile : public std::enable_shared_from_this<RegisterFile> {
public:
    using Files = std::vector<std::shared_ptr<RegisterFile>>;
    static RegisterStatus open(const QString& path, RegisterMode mode, std::shared_ptr<RegisterFile>& file);
    static RegisterStatus openInMemory(const RecordDefinition& definition, std::shared_ptr<RegisterFile>& file);
    const QString& path() const { return path_; }
    ~RegisterFile() {
        for (sqlite3_stmt* statement : std::as_const(statements_))
            sqlite3_finalize(statement);
        sqlite3_close(db_);
        const auto it = openFiles().find(path_);
        if (it != openFiles().end() && it->expired())
            openFiles().erase(it);
    }

    // The table of records as statements name it.
    QByteArray rows() const { return place_ + ".record"; }
    QByteArray about() const { return place_ + ".register"; } // its definition's name, length and keys
    // A statement of its own for each text, ready to be bound. Null when the file cannot be read.
    sqlite3_stmt* statement(const QByteArray& sql) { return leader().prepared(sql); }
    // Runs a statement that gives no rows.
    RegisterStatus run(sqlite3_stmt* statement) {
        if (leader().lost_)
            return leader().lostStatus_;
        if (!statement)
            return failure();
        const int code = sqlite3_step(statement);
        const RegisterStatus status = code == SQLITE_DONE ? RegisterStatus::Ok : failure();
        sqlite3_reset(statement);
        sqlite3_clear_bindings(statement);
        return status;
    }
    RegisterStatus run(const QByteArray& sql) { return run(statement(sql)); }
    // The status of the connection's last error. Some errors take the whole transaction with them.
    RegisterStatus failure() {
        RegisterFile& file = leader();
        RegisterStatus status = statusOf(sqlite3_extended_errcode(file.db_));
        if (status == RegisterStatus::Replaced && !Paths::fileExists(path_))
            status = RegisterStatus::Unreachable;
        if (file.depth_ > 0 && sqlite3_get_autocommit(file.db_)) {
            file.lost_ = true;
            file.lostStatus_ = status;
            file.takenBack();
        }
        return status == RegisterStatus::Ok ? RegisterStatus::IoError : status;
    }

    // Begins a transaction over these files, or a part of the one that is running; that may take in more of them.
    static RegisterStatus begin(Files files) {
        // Programs that take the same files in the same order do not wait for each other in a circle.
        std::sort(files.begin(), files.end(), [](const auto& a, const auto& b) { return a->path_ < b->path_; });
        std::shared_ptr<RegisterFile> leader;
        for (const auto& file : files) {
            RegisterFile& its = file->leader();
            const bool alone = files.size() > 1 && its.mode_ == RegisterMode::Exclusive;
            if (alone || (its.depth_ && leader && leader.get() != &its))
                return RegisterStatus::WrongMode;
            if (its.depth_)
                leader = its.shared_from_this();
        }
        if (!leader)
            leader = files.front();
        const int depth = leader->depth_;
        RegisterStatus status =
            leader->run(depth ? "SAVEPOINT s" + QByteArray::number(depth) : QByteArray("BEGIN IMMEDIATE"));
        if (status != RegisterStatus::Ok)
            return status;
        ++leader->depth_;
        for (const auto& file : files)
            if (&file->leader() != leader.get() && status == RegisterStatus::Ok)
                status = leader->attach(file);
        if (status != RegisterStatus::Ok)
            leader->abort();
        return status;
    }
    RegisterStatus end() {
        RegisterFile& file = leader();
        const RegisterStatus status =
            file.depth_ > 1 ? file.run("RELEASE s" + QByteArray::number(file.depth_ - 1)) : file.run("COMMIT");
        if (status != RegisterStatus::Ok) {
            file.abort();
            return status;
        }
        if (--file.depth_ == 0)
            file.detachAll();
        return status;
    }
    void abort() {
        RegisterFile& file = leader();
        --file.depth_;
        if (!file.lost_) {
            if (file.depth_) {
                file.run("ROLLBACK TO s" + QByteArray::number(file.depth_));
                file.run("RELEASE s" + QByteArray::number(file.depth_));
            } else {
                file.run("ROLLBACK");
            }
        }
        file.takenBack();
        if (!file.depth_) {
            file.lost_ = false;
            file.detachAll();
        }
    }

    // A record's key as it lies beside the record, not in the index.
    QByteArray storedKey(int key, qint64 position) {
        sqlite3_stmt* query = statement("SELECT key" + QByteArray::number(key) + " FROM " + rows() + " WHERE id = ?1");
        QByteArray bytes;
        if (query) {
            sqlite3_bind_int64(query, 1, position);
            if (sqlite3_step(query) == SQLITE_ROW)
                readColumn(query, 0, bytes);
            sqlite3_reset(query);
        }
        return bytes;
    }
    // Counted in the records themselves: a damaged index may leave some out.
    bool holds(qint64 count) {
        sqlite3_stmt* query = statement("SELECT count(*) FROM " + rows() + " NOT INDEXED");
        const bool same = query && sqlite3_step(query) == SQLITE_ROW && sqlite3_column_int64(query, 0) == count;
        sqlite3_reset(query);
        return same;
    }
    bool inTransaction() { return leader().depth_ > 0; }

    void written() { ++state_; }
    // Changes whenever any program has written to the file.
    quint64 state() {
        const auto now = std::chrono::steady_clock::now();
        if (leader().depth_ == 0 && now - asked_ > freshness) {
            if (const int version = dataVersion(); version != dataVersion_) {
                dataVersion_ = version;
                count_ = -1;
                ++state_;
            }
            asked_ = now;
        }
        return state_;
    }

    quint64 stateNow() {
        asked_ = {};
        return state();
    }

    qint64 count() {
        stateNow();
        if (count_ < 0) {
            sqlite3_stmt* query = statement("SELECT count(*) FROM " + rows());
            count_ = query && sqlite3_step(query) == SQLITE_ROW ? sqlite3_column_int64(query, 0) : 0;
            sqlite3_reset(query);
        }
        return count_;
    }
    void counted(int change) {
        if (count_ >= 0)
            count_ += change;
    }
    void recount() { count_ = -1; }

    sqlite3* db() { return leader().db_; }
    bool writesWith(RegisterFile& other) { return leader().depth_ > 0 && &leader() == &other.leader(); }

private:
    static QHash<QString, std::weak_ptr<RegisterFile>>& openFiles() {
        static auto* files = new QHash<QString, std::weak_ptr<RegisterFile>>; // outlives every table
        return *files;
    }
    RegisterFile& leader() { return leader_ ? *leader_ : *this; }
    // Those that name an attached file are prepared anew by SQLite when another one takes its name.
    sqlite3_stmt* prepared(const QByteArray& sql) {
        sqlite3_stmt*& found = statements_[sql];
        if (!found)
            sqlite3_prepare_v3(db_, sql.constData(), int(sql.size()), SQLITE_PREPARE_PERSISTENT, &found, nullptr);
        return found;
    }
    RegisterStatus attach(const std::shared_ptr<RegisterFile>& file) {
        if (Links::leadsOut(file->path_))
            return RegisterStatus::ReadOnly;
        const QByteArray name = "with" + QByteArray::number(followers_.size() + 1), path = file->path_.toUtf8();
        sqlite3_stmt* statement = prepared("ATTACH ?1 AS " + name);
        if (!statement)
            return failure();
        sqlite3_bind_text(statement, 1, path.constData(), int(path.size()), SQLITE_STATIC);
        if (const RegisterStatus status = run(statement); status != RegisterStatus::Ok)
            return status;
        followers_.push_back(file);
        file->leader_ = shared_from_this();
        file->place_ = name;
        return run("UPDATE " + name + ".register SET length = length WHERE 0"); // its lock, now and not halfway
    }
    void detachAll() {
        for (const auto& file : std::exchange(followers_, {})) {
            run("DETACH " + file->place_);
            file->place_ = "main";
            file->asked_ = {};
            file->leader_ = nullptr;
        }
    }
    void takenBack() {
        for (const auto& file : followers_)
            file->written(), file->recount();
        written(), recount();
    }
    int dataVersion() {
        sqlite3_stmt* query = prepared("PRAGMA main.data_version");
        const int version = query && sqlite3_step(query) == SQLITE_ROW ? sqlite3_column_int(query, 0) : -1;
        sqlite3_reset(query);
        return version;
    }

    QString path_;
    sqlite3* db_ = nullptr;
    RegisterMode mode_ = RegisterMode::Normal;
    QHash<QByteArray, sqlite3_stmt*> statements_;
    std::shared_ptr<RegisterFile> leader_; // none: its own connection
    Files followers_;                      // until the outermost transaction has ended
    QByteArray place_ = "main";            // its name in the leader's connection
    int depth_ = 0;                        // of transactions
    bool lost_ = false;
    RegisterStatus lostStatus_ = RegisterStatus::Ok;
    quint64 state_ = 1;
    int dataVersion_ = -1;
    std::chrono::steady_clock::time_point asked_{};
    qint64 count_ = -1;
};

RegisterStatus RegisterFile::open(const QString& path, RegisterMode mode, std::shared_ptr<RegisterFile>& file) {
    file = openFiles().value(path).lock();
    if (file) {
        int moved = 0; // another file may lie there by now
        sqlite3_file_control(file->db_, "main", SQLITE_FCNTL_HAS_MOVED, &moved);
        if (!moved) {
            if (mode == RegisterMode::Exclusive || file->mode_ == RegisterMode::Exclusive) {
                file = nullptr;
                return RegisterStatus::WrongMode;
            }
            return RegisterStatus::Ok;
        }
    }
    file = std::make_shared<RegisterFile>();
    file->path_ = path;
    file->mode_ = mode;
    if (wouldDeleteAnother(path))
        return RegisterStatus::IoError;
    const int code = sqlite3_open_v2(path.toUtf8().constData(), &file->db_,
                                     Links::leadsOut(path) ? SQLITE_OPEN_READONLY : SQLITE_OPEN_READWRITE, nullptr);
    if (code != SQLITE_OK)
        return statusOf(code);
    sqlite3_busy_timeout(file->db_, busyMilliseconds);
    // What a transaction changes stays in memory until its end, and others can read until then.
    sqlite3_exec(file->db_, "PRAGMA cache_spill=OFF", nullptr, nullptr, nullptr);
    sqlite3_stmt* query = file->statement("PRAGMA application_id");
    const bool ours = query && sqlite3_step(query) == SQLITE_ROW && sqlite3_column_int(query, 0) == applicationId;
    const int error = sqlite3_errcode(file->db_) & 0xff;
    sqlite3_reset(query);
    if (!ours) // readable, but made by somebody else
        return error == SQLITE_ROW || error == SQLITE_DONE || error == SQLITE_OK ? RegisterStatus::NotARegister
                                                                                 : statusOf(error);
    if (mode == RegisterMode::Exclusive) {
        sqlite3_busy_timeout(file->db_, 0);
        sqlite3_exec(file->db_, "PRAGMA locking_mode=EXCLUSIVE", nullptr, nullptr, nullptr);
        for (const char* sql : {"BEGIN EXCLUSIVE", "COMMIT"})
            if (const RegisterStatus status = file->run(QByteArray(sql)); status != RegisterStatus::Ok)
                return status;
    }
    openFiles()[path] = file;
    return RegisterStatus::Ok;
}

RegisterStatus RegisterFile::openInMemory(const RecordDefinition& definition, std::shared_ptr<RegisterFile>& file) {
    static int count = 0;
    file = std::make_shared<RegisterFile>();
    file->path_ = inMemory + QString::number(++count);
    int code = sqlite3_open_v2(":memory:", &file->db_, SQLITE_OPEN_READWRITE, nullptr);
    if (code == SQLITE_OK)
        code = makeTables(file->db_, definition);
    if (code != SQLITE_OK)
        return statusOf(code);
    openFiles()[file->path_] = file;
    return RegisterStatus::Ok;
}

Register::Register() = default;
Register::~Register() {
    close();
}

RegisterStatus Register::create(const QString& path, const RecordDefinition& definition, bool replace) {
    const QString native = Paths::resolve(path);
    if (Paths::fileExists(native)) {
        if (!replace)
            return RegisterStatus::FileExists;
        // Emptied in place, so that programs that have it open go on with the new rows. Only a register of another
        // layout or a damaged one gives way to a new file; what is in use or somebody else's stays.
        Register old;
        const RegisterStatus status = old.open(native, definition);
        if (status == RegisterStatus::Ok)
            return old.clear();
        if (status != RegisterStatus::WrongLength && status != RegisterStatus::IoError && QFile(native).size() > 0)
            return status;
    }
    const QString temporary = native + Files::unfinished;
    for (const QString& name : {temporary, temporary + "-journal"})
        if (Paths::fileExists(name) && !Files::remove(name))
            return RegisterStatus::CannotCreate;
    if (QFile empty(temporary); empty.open(QIODevice::WriteOnly))
        Files::share(temporary); // SQLite keeps the rights that a file has, and gives them to its journals
    sqlite3* db = nullptr;
    int code =
        sqlite3_open_v2(temporary.toUtf8().constData(), &db, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    if (code == SQLITE_OK)
        code = makeTables(db, definition);
    sqlite3_close(db);
    RegisterStatus status = code == SQLITE_OK ? RegisterStatus::Ok : statusOf(code);
    // The journal of a file that is replaced would otherwise be played back into the new one.
    if (status == RegisterStatus::Ok &&
        !((!Paths::fileExists(native + "-journal") || Files::remove(native + "-journal")) &&
          Files::rename(temporary, native)))
        status = RegisterStatus::CannotCreate;
    if (status != RegisterStatus::Ok)
        Files::remove(temporary);
    return status == RegisterStatus::IoError ? RegisterStatus::CannotCreate : status;
}

QString Register::definitionName(const QString& path) {
    std::shared_ptr<RegisterFile> file;
    QString name;
    if (!Paths::fileExists(path) ||
        RegisterFile::open(Paths::resolve(path), RegisterMode::ReadOnly, file) != RegisterStatus::Ok)
        return name;
    sqlite3_stmt* query = file->statement("SELECT definition FROM " + file->about());
    if (query && sqlite3_step(query) == SQLITE_ROW)
        name = QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(query, 0)));
    sqlite3_reset(query);
    return name;
}

RegisterStatus Register::open(const QString& path, const RecordDefinition& definition, RegisterMode mode) {
    close();
    const bool hasFile = !path.startsWith(inMemory);
    path_ = hasFile ? Paths::resolve(path) : path;
    definition_ = &definition;
    mode_ = mode;
    if (hasFile && !Paths::fileExists(path_))
        return done(RegisterStatus::FileNotFound);
    std::shared_ptr<RegisterFile> file;
    if (const RegisterStatus status = RegisterFile::open(path_, mode, file); status != RegisterStatus::Ok)
        return done(status);
    sqlite3_stmt* query = file->statement("SELECT length, keys FROM " + file->about());
    RegisterStatus status = RegisterStatus::Ok;
    if (!query || sqlite3_step(query) != SQLITE_ROW)
        status = file->failure();
    else if (sqlite3_column_int(query, 0) != definition.length ||
             QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(query, 1))) != keysText(definition))
        status = RegisterStatus::WrongLength;
    sqlite3_reset(query);
    if (status == RegisterStatus::Ok)
        file_ = std::move(file);
    record_ = definition.emptyRecord();
    return done(status);
}

RegisterStatus Register::openInMemory(const RecordDefinition& definition) {
    std::shared_ptr<RegisterFile> file;
    const RegisterStatus status = RegisterFile::openInMemory(definition, file);
    return status == RegisterStatus::Ok ? open(file->path(), definition) : done(status);
}

void Register::openBeside(const Register& other) {
    close();
    path_ = other.path_;
    definition_ = other.definition_;
    mode_ = RegisterMode::ReadOnly;
    file_ = other.file_;
    record_ = definition_->emptyRecord();
}

void Register::close() {
    while (transactions_ > 0)
        abort();
    file_ = nullptr;
    ahead_.clear();
    position_ = gonePosition_ = 0;
    nextAhead_ = rowsAhead_ = 0;
    rangeKey_ = -1;
    key_ = 0;
}

qint64 Register::count() {
    return file_ ? file_->count() : 0;
}

void Register::take(Row& row) {
    std::swap(record_, row.record);
    std::swap(keyBytes_, row.key);
    position_ = row.position;
    version_ = row.version;
    gonePosition_ = 0;
}

// Reads rows in key order, beginning beside or at a key, and makes the first of them current.
RegisterStatus Register::seek(bool forward, const QByteArray* from, qint64 fromPosition, bool inclusive, int rows) {
    const QByteArray column = key_ < 0 ? QByteArray() : "key" + QByteArray::number(key_);
    const bool ranged = rangeKey_ == key_ && key_ >= 0;
    // The key as the index has it: with what a damaged record says, a walk could go back and never end.
    QByteArray sql = "SELECT " + (key_ < 0 ? "NULL" : column) + ", id, version, data FROM " + file_->rows();
    QByteArray joint = " WHERE ";
    const char* direction = forward ? ">" : "<";
    if (key_ < 0) {
        if (fromPosition)
            sql += joint + "id " + direction + " ?2";
        sql += " ORDER BY id";
    } else {
        if (from && fromPosition) {
            sql += joint + "(" + column + ", id) " + direction + " (?1, ?2)";
            joint = " AND ";
        } else if (from) {
            sql += joint + column + " " + direction + (inclusive ? "=" : "") + " ?1";
            joint = " AND ";
        }
        if (ranged)
            sql += joint + column + " >= ?3 AND " + column + " < ?4";
        sql += " ORDER BY " + column + (forward ? ", id" : " DESC, id");
    }
    sql += forward ? " LIMIT ?5" : " DESC LIMIT ?5";

    sqlite3_stmt* query = file_->statement(sql);
    if (!query)
        return done(file_->failure());
    if (from)
        sqlite3_bind_blob(query, 1, from->constData(), int(from->size()), SQLITE_STATIC);
    if (fromPosition)
        sqlite3_bind_int64(query, 2, fromPosition);
    const QByteArray rangeEnd = range_ + beyond;
    if (ranged) {
        sqlite3_bind_blob(query, 3, range_.constData(), int(range_.size()), SQLITE_STATIC);
        sqlite3_bind_blob(query, 4, rangeEnd.constData(), int(rangeEnd.size()), SQLITE_STATIC);
    }
    sqlite3_bind_int(query, 5, rows);
    const quint64 state = file_->state();
    rowsAhead_ = 0;
    if (ahead_.size() < size_t(rows))
        ahead_.resize(size_t(rows));
    int code = SQLITE_DONE;
    bool damaged = false;
    while (!damaged && (code = sqlite3_step(query)) == SQLITE_ROW) {
        Row& row = ahead_[rowsAhead_++];
        readColumn(query, 0, row.key);
        row.position = sqlite3_column_int64(query, 1);
        row.version = sqlite3_column_int64(query, 2);
        readColumn(query, 3, row.record);
        const Row* before = rowsAhead_ > 1 ? &row - 1 : nullptr;
        const QByteArray* lastKey = before ? &before->key : from;
        const qint64 lastPosition = before ? before->position : fromPosition;
        int order = lastKey && lastPosition ? row.key.compare(*lastKey) : 0;
        if (order == 0 && lastPosition)
            order = row.position < lastPosition ? -1 : 1;
        // Readers rely on the fixed part, and walks on going on and on an index that leads to every record.
        damaged = row.record.size() < definition_->length || (forward ? order < 0 : order > 0) ||
                  (key_ >= 0 && row.key != definition_->keyOf(key_, QByteArrayView(row.record)) &&
                   file_->storedKey(key_, row.position) != row.key);
    }
    const RegisterStatus status = damaged               ? RegisterStatus::IoError
                                  : code == SQLITE_DONE ? RegisterStatus::Ok
                                                        : file_->failure();
    sqlite3_reset(query);
    sqlite3_clear_bindings(query);
    if (status != RegisterStatus::Ok) {
        rowsAhead_ = 0;
        return done(status);
    }
    if (rowsAhead_ == 0)
        return done(RegisterStatus::End);
    aheadForward_ = forward;
    aheadState_ = state;
    nextAhead_ = 1;
    take(ahead_[0]);
    return done(RegisterStatus::Ok);
}

RegisterStatus Register::usable(int key) const {
    return !file_                                             ? RegisterStatus::NotOpen
           : key < -1 || key >= int(definition_->keys.size()) ? RegisterStatus::InvalidKey
                                                              : RegisterStatus::Ok;
}

RegisterStatus Register::edge(int key, bool forward) {
    if (const RegisterStatus status = usable(key); status != RegisterStatus::Ok)
        return done(status);
    const int oldKey = std::exchange(key_, key);
    const RegisterStatus status = seek(forward, nullptr, 0, false, 1);
    if (status != RegisterStatus::Ok)
        key_ = oldKey;
    return status;
}

RegisterStatus Register::first(int key) {
    return edge(key, true);
}
RegisterStatus Register::last(int key) {
    return edge(key, false);
}
RegisterStatus Register::next() {
    return step(true);
}
RegisterStatus Register::previous() {
    return step(false);
}
RegisterStatus Register::stepFirst() {
    return first(-1);
}

RegisterStatus Register::stepNext() {
    if (key_ >= 0)
        rowsAhead_ = 0;
    key_ = -1;
    return step(true);
}

RegisterStatus Register::step(bool forward) {
    if (!file_)
        return done(RegisterStatus::NotOpen);
    const bool holds = aheadForward_ == forward && aheadState_ == file_->state();
    if (holds && nextAhead_ < rowsAhead_) {
        take(ahead_[nextAhead_++]);
        return done(RegisterStatus::Ok);
    }
    // A walk reads more and more rows at a time, a single step one.
    const size_t rows = holds && rowsAhead_ ? std::min(mostRowsAhead, rowsAhead_ * 4) : 1;
    if (position_) {
        const QByteArray key = key_ < 0 ? QByteArray() : keyBytes_; // seek() puts the next one there
        return seek(forward, &key, position_, false, int(rows));
    }
    if (gonePosition_)
        return seek(forward, &goneKey_, gonePosition_, false, int(rows));
    return done(RegisterStatus::NoPosition);
}

RegisterStatus Register::equal(int key, const QVariantList& values) {
    if (const RegisterStatus status = key < 0 ? RegisterStatus::InvalidKey : usable(key); status != RegisterStatus::Ok)
        return done(status);
    std::optional<QByteArray> start = definition_->keyOf(key, values);
    const bool ranged = rangeKey_ == key;
    if (!start || (ranged && !start->startsWith(range_) && !range_.startsWith(*start)))
        return done(RegisterStatus::KeyNotFound);
    // The wanted rows are a range of their own for this one question.
    const int rangeKey = std::exchange(rangeKey_, key), oldKey = std::exchange(key_, key);
    if (ranged && range_.size() > start->size())
        start = range_;
    range_.swap(*start);
    const RegisterStatus status = seek(true, nullptr, 0, false, 1);
    range_.swap(*start);
    rangeKey_ = rangeKey;
    if (status != RegisterStatus::Ok)
        key_ = oldKey;
    return done(status == RegisterStatus::End ? RegisterStatus::KeyNotFound : status);
}

RegisterStatus Register::greater(int key, const QVariantList& values, bool orEqual) {
    return beside(key, values, true, orEqual);
}

RegisterStatus Register::less(int key, const QVariantList& values, bool orEqual) {
    return beside(key, values, false, orEqual);
}

RegisterStatus Register::beside(int key, const QVariantList& values, bool forward, bool orEqual) {
    if (const RegisterStatus status = key < 0 ? RegisterStatus::InvalidKey : usable(key); status != RegisterStatus::Ok)
        return done(status);
    std::optional<QByteArray> from = definition_->keyOf(key, values);
    if (!from)
        return done(RegisterStatus::KeyNotFound);
    if (forward != orEqual) // beyond all keys that begin so
        from->append(beyond);
    const int oldKey = std::exchange(key_, key);
    const RegisterStatus status = seek(forward, &*from, 0, forward, 1);
    if (status != RegisterStatus::Ok)
        key_ = oldKey;
    return status;
}

void Register::setRange(int key, const QVariantList& values) {
    rangeKey_ = values.isEmpty() ? -1 : key;
    rowsAhead_ = 0;
    if (const std::optional<QByteArray> start = definition_->keyOf(key, values))
        range_ = *start;
    else
        setNoRows(key);
}

void Register::setNoRows(int key) {
    rangeKey_ = key;
    range_ = beyond;
    rowsAhead_ = 0;
}

RegisterStatus Register::goTo(qint64 position, int key) {
    if (const RegisterStatus status = usable(key); status != RegisterStatus::Ok)
        return done(status);
    sqlite3_stmt* query = file_->statement("SELECT " + (key < 0 ? "NULL" : "key" + QByteArray::number(key)) +
                                           ", version, data FROM " + file_->rows() + " WHERE id = ?1");
    if (!query)
        return done(file_->failure());
    sqlite3_bind_int64(query, 1, position);
    const int code = sqlite3_step(query);
    RegisterStatus status = RegisterStatus::Ok;
    if (code == SQLITE_ROW && sqlite3_column_bytes(query, 2) >= definition_->length) {
        Row row{position, sqlite3_column_int64(query, 1), {}, {}};
        readColumn(query, 2, row.record);
        readColumn(query, 0, row.key);
        take(row);
        key_ = key;
        rowsAhead_ = 0;
    } else {
        status = code == SQLITE_DONE  ? RegisterStatus::InvalidPosition
                 : code == SQLITE_ROW ? RegisterStatus::IoError
                                      : file_->failure();
    }
    sqlite3_reset(query);
    return done(status);
}

RegisterStatus Register::reread() {
    return position_ ? goTo(position_, key_) : done(RegisterStatus::NoPosition);
}

RegisterStatus Register::writable() {
    return !file_                            ? RegisterStatus::NotOpen
           : mode_ == RegisterMode::ReadOnly ? RegisterStatus::ReadOnly
                                             : RegisterStatus::Ok;
}

static bool fits(const RecordDefinition& definition, QByteArrayView record) {
    return record.size() >= definition.length && record.size() <= definition.length + definition.longestTail;
}

RegisterStatus Register::insert(QByteArrayView record) {
    if (const RegisterStatus status = writable(); status != RegisterStatus::Ok)
        return done(status);
    if (!fits(*definition_, record))
        return done(RegisterStatus::WrongLength);
    const int keys = int(definition_->keys.size());
    QByteArray columns, marks;
    for (int i = 0; i < keys; ++i) {
        columns += ", key" + QByteArray::number(i);
        marks += ", ?" + QByteArray::number(i + 2);
    }
    sqlite3_stmt* statement =
        file_->statement("INSERT INTO " + file_->rows() + "(version, data" + columns + ") VALUES(1, ?1" + marks + ")");
    if (!statement)
        return done(file_->failure());
    sqlite3_bind_blob(statement, 1, record.data(), int(record.size()), SQLITE_STATIC);
    std::vector<QByteArray> bytes(static_cast<size_t>(keys));
    for (int i = 0; i < keys; ++i) {
        QByteArray& key = bytes[size_t(i)] = definition_->keyOf(i, record);
        sqlite3_bind_blob(statement, i + 2, key.constData(), int(key.size()), SQLITE_STATIC);
    }
    const RegisterStatus status = file_->run(statement);
    if (status != RegisterStatus::Ok)
        return done(status);
    file_->written();
    file_->counted(1);
    key_ = std::max(key_, 0);
    Row row{sqlite3_last_insert_rowid(file_->db()), 1, record.toByteArray(), bytes[size_t(key_)]};
    take(row);
    rowsAhead_ = 0;
    return done(status);
}

RegisterStatus Register::update(QByteArrayView record) {
    if (const RegisterStatus status = writable(); status != RegisterStatus::Ok)
        return done(status);
    if (!position_)
        return done(RegisterStatus::NoPosition);
    if (!fits(*definition_, record))
        return done(RegisterStatus::WrongLength);
    // Only keys that change are written: an index entry costs as much as the record.
    QByteArray sql = "UPDATE " + file_->rows() + " SET version = version + 1, data = ?1";
    std::vector<std::pair<int, QByteArray>> changed;
    for (int i = 0; i < int(definition_->keys.size()); ++i) {
        QByteArray key = definition_->keyOf(i, record);
        if (key != (i == key_ ? keyBytes_ : definition_->keyOf(i, QByteArrayView(record_)))) {
            sql += ", key" + QByteArray::number(i) + " = ?" + QByteArray::number(i + 4);
            changed.emplace_back(i + 4, std::move(key));
        }
    }
    sqlite3_stmt* statement = file_->statement(sql + " WHERE id = ?2 AND version = ?3");
    if (!statement)
        return done(file_->failure());
    sqlite3_bind_blob(statement, 1, record.data(), int(record.size()), SQLITE_STATIC);
    sqlite3_bind_int64(statement, 2, position_);
    sqlite3_bind_int64(statement, 3, version_);
    for (const auto& [number, key] : changed)
        sqlite3_bind_blob(statement, number, key.constData(), int(key.size()), SQLITE_STATIC);
    const bool aheadHolds = changed.empty() && aheadState_ == file_->state();
    const RegisterStatus status = file_->run(statement);
    if (status != RegisterStatus::Ok)
        return done(status);
    if (sqlite3_changes(file_->db()) == 0)
        return done(RegisterStatus::Conflict);
    file_->written();
    if (aheadHolds) // a walk that changes its rows goes on with what it has read
        aheadState_ = file_->state();
    ++version_;
    record_ = record.toByteArray();
    if (key_ >= 0)
        keyBytes_ = definition_->keyOf(key_, record);
    return done(status);
}

RegisterStatus Register::remove() {
    if (const RegisterStatus status = writable(); status != RegisterStatus::Ok)
        return done(status);
    if (!position_)
        return done(RegisterStatus::NoPosition);
    sqlite3_stmt* statement = file_->statement("DELETE FROM " + file_->rows() + " WHERE id = ?1 AND version = ?2");
    if (!statement)
        return done(file_->failure());
    sqlite3_bind_int64(statement, 1, position_);
    sqlite3_bind_int64(statement, 2, version_);
    const RegisterStatus status = file_->run(statement);
    if (status != RegisterStatus::Ok)
        return done(status);
    if (sqlite3_changes(file_->db()) == 0)
        return done(RegisterStatus::Conflict);
    file_->written();
    file_->counted(-1);
    goneKey_ = keyBytes_;
    gonePosition_ = std::exchange(position_, 0);
    return done(status);
}

RegisterStatus Register::clear() {
    if (const RegisterStatus status = writable(); status != RegisterStatus::Ok)
        return done(status);
    const RegisterStatus status = file_->run("DELETE FROM " + file_->rows());
    file_->written();
    file_->recount();
    position_ = gonePosition_ = 0;
    return done(status);
}

RegisterStatus Register::begin(const std::vector<Register*>& others) {
    if (const RegisterStatus status = writable(); status != RegisterStatus::Ok)
        return done(status);
    RegisterFile::Files files{file_};
    for (Register* other : others) {
        if (const RegisterStatus status = other->writable(); status != RegisterStatus::Ok)
            return done(other->done(status));
        if (std::find(files.begin(), files.end(), other->file_) == files.end())
            files.push_back(other->file_);
    }
    const RegisterStatus status = RegisterFile::begin(std::move(files));
    if (status == RegisterStatus::Ok)
        ++transactions_;
    return done(status);
}

RegisterStatus Register::end() {
    if (transactions_ == 0)
        return done(RegisterStatus::NoTransaction);
    --transactions_;
    return done(file_->end());
}

RegisterStatus Register::abort() {
    if (transactions_ == 0)
        return done(RegisterStatus::NoTransaction);
    --transactions_;
    file_->abort();
    // The current record may be another one now, or none.
    if (position_ && reread() != RegisterStatus::Ok)
        position_ = 0;
    return done(RegisterStatus::Ok);
}

QString Register::errorText() const {
    return QStringLiteral("%1 (%2, definition %3): %4")
        .arg(Paths::nameOf(path_), path_, definition_ ? definition_->name : QString(), registerStatusText(lastStatus_));
}

quint64 Register::changeCount() const {
    return file_ ? file_->state() : 0;
}

std::vector<qint64> Register::positions(int key) {
    std::vector<qint64> rows;
    if (!file_ || key >= int(definition_->keys.size()))
        return rows;
    const QByteArray column = "key" + QByteArray::number(key);
    const bool ranged = key >= 0 && rangeKey_ == key;
    const QByteArray end = range_ + beyond;
    sqlite3_stmt* query =
        file_->statement("SELECT id FROM " + file_->rows() +
                         (ranged ? " WHERE " + column + " >= ?1 AND " + column + " < ?2" : QByteArray()) +
                         " ORDER BY " + (key < 0 ? QByteArray() : column + ", ") + "id");
    if (query && ranged) {
        sqlite3_bind_blob(query, 1, range_.constData(), int(range_.size()), SQLITE_STATIC);
        sqlite3_bind_blob(query, 2, end.constData(), int(end.size()), SQLITE_STATIC);
    }
    int code = SQLITE_ERROR;
    while (query && (code = sqlite3_step(query)) == SQLITE_ROW)
        rows.push_back(sqlite3_column_int64(query, 0));
    RegisterStatus status = code == SQLITE_DONE ? RegisterStatus::Ok : file_->failure();
    sqlite3_reset(query);
    sqlite3_clear_bindings(query);
    if (status == RegisterStatus::Ok && !ranged && file_->inTransaction() && !file_->holds(qint64(rows.size())))
        status = RegisterStatus::IoError;
    done(status);
    if (status != RegisterStatus::Ok)
        throw RegisterError(status, errorText());
    return rows;
}

RegisterStatus Register::checkSeen(qint64 records, quint64 since) {
    const bool good = !file_ || file_->holds(records) || file_->stateNow() != since;
    return done(good ? RegisterStatus::Ok : RegisterStatus::IoError);
}

RegisterStatus Register::takeRowsOf(const Register& other) {
    if (const RegisterStatus status = clear(); status != RegisterStatus::Ok)
        return status;
    if (!other.file_ || !file_->writesWith(*other.file_))
        return done(RegisterStatus::WrongMode);
    const RegisterStatus status = file_->run("INSERT INTO " + file_->rows() + " SELECT * FROM " + other.file_->rows());
    file_->written();
    file_->recount();
    return done(status);
}

RegisterStatus Register::copyTo(const QString& path) const {
    if (!file_)
        return RegisterStatus::NotOpen;
    const QString target = Paths::resolve(path), temporary = target + Files::unfinished;
    if (Paths::fileExists(temporary) && !Files::remove(temporary))
        return RegisterStatus::CannotCreate;
    // On connections of their own: the program's may be in the middle of a change.
    sqlite3 *from = nullptr, *to = nullptr;
    int code = sqlite3_open_v2(path_.toUtf8().constData(), &from, SQLITE_OPEN_READONLY, nullptr);
    if (code == SQLITE_OK)
        code =
            sqlite3_open_v2(temporary.toUtf8().constData(), &to, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    if (code == SQLITE_OK) {
        sqlite3_busy_timeout(from, busyMilliseconds);
        // A copy that is broken off is thrown away: nothing need be on the disk for it.
        sqlite3_exec(to, "PRAGMA synchronous=OFF; PRAGMA journal_mode=OFF", nullptr, nullptr, nullptr);
        if (sqlite3_backup* copy = sqlite3_backup_init(to, "main", from, "main"))
            sqlite3_backup_step(copy, -1), code = sqlite3_backup_finish(copy);
        else
            code = sqlite3_errcode(to);
        if (code == SQLITE_OK)
            code = readThrough(to);
    }
    sqlite3_close(from);
    sqlite3_close(to);
    if (code == SQLITE_OK && Files::rename(temporary, target))
        return RegisterStatus::Ok;
    Files::remove(temporary);
    return code == SQLITE_OK ? RegisterStatus::CannotCreate : statusOf(code);
}

RegisterStatus Register::inspect(const QString& path) {
    sqlite3* db = nullptr;
    int code = sqlite3_open_v2(Paths::resolve(path).toUtf8().constData(), &db, SQLITE_OPEN_READONLY, nullptr);
    if (code == SQLITE_OK) {
        sqlite3_busy_timeout(db, busyMilliseconds);
        code = readThrough(db);
    }
    sqlite3_close(db);
    return code == SQLITE_OK || Paths::fileExists(path) ? statusOf(code) : RegisterStatus::FileNotFound;
}

void CheckRegister(const Register& reg, RegisterStatus status) {
    if (status != RegisterStatus::Ok)
        throw RegisterError(status, reg.errorText());
}
