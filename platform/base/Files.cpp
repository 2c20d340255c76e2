#include "platform/base/Files.h"

#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QLockFile>
#include <QSysInfo>
#include <filesystem>

#ifdef Q_OS_UNIX
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#endif

namespace Files {

namespace {

std::filesystem::path native(const QString& path) {
    return std::filesystem::path(path.toStdU16String());
}

// What the system says of a file that cannot be used. Rare reasons stay in its own words.
QString inSwedish(const QString& reason) {
    static const QHash<QString, QString> texts{
        {QStringLiteral("No such file or directory"), QStringLiteral("Filen eller mappen finns inte")},
        {QStringLiteral("Permission denied"), QStringLiteral("Du har inte rätt att läsa eller ändra den")},
        {QStringLiteral("Operation not permitted"), QStringLiteral("Du har inte rätt att ändra den")},
        {QStringLiteral("Read-only file system"), QStringLiteral("Disken är skrivskyddad")},
        {QStringLiteral("No space left on device"), QStringLiteral("Disken är full")},
        {QStringLiteral("Disk quota exceeded"), QStringLiteral("Ditt utrymme på disken är slut")},
        {QStringLiteral("File too large"), QStringLiteral("Filen är för stor för disken")},
        {QStringLiteral("File name too long"), QStringLiteral("Namnet är för långt")},
        {QStringLiteral("Is a directory"), QStringLiteral("Det är en mapp")},
        {QStringLiteral("Not a directory"), QStringLiteral("En del av sökvägen är ingen mapp")},
        {QStringLiteral("Input/output error"), QStringLiteral("Disken eller enheten svarar inte som den ska")},
        {QStringLiteral("No such device"), QStringLiteral("Enheten är inte ansluten")},
        {QStringLiteral("Transport endpoint is not connected"), QStringLiteral("Enheten är inte ansluten")},
        {QStringLiteral("Device or resource busy"), QStringLiteral("Ett annat program använder den")},
        {QStringLiteral("Text file busy"), QStringLiteral("Ett annat program använder den")},
        {QStringLiteral("Too many open files"), QStringLiteral("För många filer är öppna")}};
    return texts.value(reason, reason);
}

bool renameOver(const QString& from, const QString& to, QString* error) {
    std::error_code failure;
    std::filesystem::rename(native(from), native(to), failure);
    if (failure && error)
        *error = inSwedish(QString::fromLocal8Bit(failure.message().c_str()));
    return !failure;
}

void report(QString* error, const QString& text) {
    if (error)
        *error = inSwedish(text);
}

// Whoever writes a temporary file holds its lock until it has its final name: what nobody holds was left by a program
// that died. False: another one writes it, or has just finished.
bool claim([[maybe_unused]] QFile& file) {
#ifdef Q_OS_UNIX
    struct stat ours {
    }, there{};
    return flock(file.handle(), LOCK_EX | LOCK_NB) == 0 && fstat(file.handle(), &ours) == 0 &&
           stat(QFile::encodeName(file.fileName()).constData(), &there) == 0 && ours.st_ino == there.st_ino &&
           file.resize(0);
#else
    return file.size() == 0;
#endif
}

QString userName() {
    const QString user = qEnvironmentVariable("USER");
    return user.isEmpty() ? qEnvironmentVariable("USERNAME") : user;
}

} // namespace

AtomicWriter::AtomicWriter(const QString& path, const QString& temporaryName) : path_(Paths::resolve(path)) {
    const QFileInfo old(path_);
    if (old.isSymLink()) // the file it names is replaced, not the link
        path_ = old.canonicalFilePath().isEmpty() ? old.symLinkTarget() : old.canonicalFilePath();
    if (path_.isEmpty() || old.isDir()) {
        error_ = path_.isEmpty() ? QStringLiteral("Filen har inget namn") : inSwedish(QStringLiteral("Is a directory"));
        return;
    }
    if (old.exists() && !old.isWritable()) {
        error_ = inSwedish(QStringLiteral("Permission denied"));
        return;
    }
    const QIODevice::OpenMode write = QIODevice::WriteOnly;
    if (temporaryName.isEmpty()) {
        temporary_ = path_ + u'~';
        file_ = std::make_unique<QFile>(temporary_);
        const bool there =
            file_->open(write | QIODevice::NewOnly) || file_->open(QIODevice::ReadWrite | QIODevice::ExistingOnly);
        if (!there || !claim(*file_)) {
            temporary_ += QString::number(QCoreApplication::applicationPid());
            file_ = std::make_unique<QFile>(temporary_);
            file_->open(write | QIODevice::Truncate);
        }
    } else {
        temporary_ = Paths::resolve(temporaryName);
        file_ = std::make_unique<QFile>(temporary_);
        file_->open(write | QIODevice::Truncate);
    }
    if (!file_->isOpen()) {
        error_ = inSwedish(file_->errorString());
        file_.reset();
    } else if (old.exists()) {
        file_->setPermissions(old.permissions());
    }
}

AtomicWriter::~AtomicWriter() {
    if (!file_)
        return;
    const bool removed = QFile::remove(temporary_); // while it is still ours
    file_->close();
    if (!removed)
        QFile::remove(temporary_);
}

bool AtomicWriter::write(QByteArrayView bytes) {
    if (error_.isEmpty() && file_ && file_->write(bytes.data(), bytes.size()) != bytes.size())
        error_ = inSwedish(file_->error() == QFileDevice::NoError ? qt_error_string(ENOSPC) // part of it went in
                                                                  : file_->errorString());
    return error_.isEmpty() && file_;
}

bool AtomicWriter::writeAt(qint64 position, QByteArrayView bytes) {
    if (error_.isEmpty() && file_ && file_->pos() != position && !file_->seek(position))
        error_ = inSwedish(file_->errorString());
    return write(bytes);
}

bool AtomicWriter::commit() {
    if (done_ || !write({}))
        return done_;
    bool good = file_->flush();
#ifdef Q_OS_UNIX
    // The bytes before the name: otherwise a power cut could leave the new name on an empty file.
    if (good && fsync(file_->handle()) != 0 && errno != EINVAL) {
        error_ = inSwedish(qt_error_string(errno));
        return false;
    }
#endif
    if (!good || file_->error() != QFileDevice::NoError) {
        error_ = inSwedish(file_->errorString());
        return false;
    }
#ifdef Q_OS_WIN
    file_->close();
#endif
    if (!renameOver(temporary_, path_, &error_))
        return false;
    file_.reset();
    done_ = true;
    return true;
}

Lock::~Lock() {
    release();
}

Lock::Lock(Lock&& other) noexcept : path_(std::exchange(other.path_, {})) {}

Lock& Lock::operator=(Lock&& other) noexcept {
    if (this != &other) {
        release();
        path_ = std::exchange(other.path_, {});
    }
    return *this;
}

// A lock gets its name when its text is whole: one that is empty, since its program was killed in between, would name
// nobody who could be dead. False where the disk knows no files without a name.
static bool createWhole([[maybe_unused]] const QString& path, [[maybe_unused]] const QByteArray& text) {
#ifdef Q_OS_LINUX
    const int file =
        ::open(QFile::encodeName(QFileInfo(path).path()).constData(), O_TMPFILE | O_WRONLY | O_CLOEXEC, 0666);
    if (file < 0)
        return false;
    const bool made = ::write(file, text.constData(), size_t(text.size())) == text.size() &&
                      ::linkat(AT_FDCWD, QByteArray("/proc/self/fd/" + QByteArray::number(file)).constData(), AT_FDCWD,
                               QFile::encodeName(path).constData(), AT_SYMLINK_FOLLOW) == 0;
    ::close(file);
    return made;
#else
    return false;
#endif
}

Lock::State Lock::take(const QString& path) {
    release();
    const QString place = Paths::resolve(path);
    const QStringList lines{userName(), QSysInfo::machineHostName(),
                            QString::number(QCoreApplication::applicationPid())};
    const QByteArray text = Text::encode(lines.join(QLatin1String("\r\n"))) + "\r\n";
    if (!createWhole(place, text)) {
        QFile file(place);
        if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly))
            return QFileInfo::exists(place) ? State::HeldByOther : State::Failed;
        if (file.write(text) != text.size() || !file.flush()) {
            file.close();
            file.remove();
            return State::Failed;
        }
    }
    path_ = place;
    return State::Taken;
}

void Lock::release() {
    if (!path_.isEmpty())
        QFile::remove(std::exchange(path_, {}));
}

void Lock::leave() {
    QFile file(std::exchange(path_, {}));
    if (!file.fileName().isEmpty() && file.open(QIODevice::WriteOnly))
        file.write(Text::encode(userName() + QStringLiteral("\r\n") + QSysInfo::machineHostName()) + "\r\n");
}

std::optional<Lock::Holder> Lock::holder(const QString& path) {
    const Text::Lines text = Text::readLines(path);
    if (!text.ok)
        return {};
    Holder holder;
    holder.user = text.lines.value(0);
    holder.host = text.lines.value(1);
    holder.process = text.lines.value(2).toLongLong();
#ifdef Q_OS_UNIX
    holder.dead = holder.process > 0 && holder.host == QSysInfo::machineHostName() &&
                  kill(pid_t(holder.process), 0) != 0 && errno == ESRCH;
#endif
    return holder;
}

bool Lock::removeDead(const QString& path) {
    const QString place = Paths::resolve(path);
    QLockFile turn(place + u'~');
    if (!turn.tryLock(1000))
        return false;
    const auto found = holder(place);
    return found && found->dead && QFile::remove(place);
}

Stamp Stamp::of(const QString& path) {
    const QFileInfo info(Paths::resolve(path));
    return info.exists() ? Stamp{info.lastModified(), info.size()} : Stamp{};
}

std::optional<QByteArray> readAll(const QString& path, QString* error) {
    QFile file(Paths::resolve(path));
    if (!file.open(QIODevice::ReadOnly)) {
        report(error, file.errorString());
        return {};
    }
    QByteArray bytes = file.readAll();
    if (file.error() != QFileDevice::NoError) {
        report(error, file.errorString());
        return {};
    }
    return bytes;
}

bool writeAll(const QString& path, QByteArrayView bytes, QString* error) {
    AtomicWriter writer(path);
    writer.write(bytes);
    const bool good = writer.commit();
    if (!good)
        report(error, writer.error());
    return good;
}

bool copy(const QString& from, const QString& to, QString* error) {
    if (Paths::samePath(from, to))
        return Paths::fileExists(from);
    QFile source(Paths::resolve(from));
    if (!source.open(QIODevice::ReadOnly)) {
        report(error, source.errorString());
        return false;
    }
    AtomicWriter writer(to);
    QByteArray part;
    while (!(part = source.read(1 << 20)).isEmpty())
        if (!writer.write(part))
            break;
    if (source.error() != QFileDevice::NoError) {
        report(error, source.errorString());
        return false;
    }
    if (writer.commit())
        return true;
    report(error, writer.error());
    return false;
}

bool remove(const QString& path) {
    const QString place = Paths::resolve(path);
    if (QFile::remove(place))
        return true;
    const QFileInfo file(place);
    if (!file.exists() && !file.isSymLink())
        return true;
    return !file.isDir() && QFile::setPermissions(place, file.permissions() | QFile::WriteOwner) &&
           QFile::remove(place);
}

bool rename(const QString& from, const QString& to) {
    const QString source = Paths::resolve(from);
    const QString target = Paths::resolve(to);
    if (Paths::samePath(from, to)) { // only the case changes
        const QString name = Paths::nameOf(to);
        return QFileInfo::exists(source) &&
               (name.isEmpty() || renameOver(source, Paths::join(Paths::folderOf(source), name), nullptr));
    }
    return renameOver(source, target, nullptr) || (Paths::fileExists(source) && copy(source, target) && remove(source));
}

bool setTime(const QString& path, const QDateTime& time) {
    QFile file(Paths::resolve(path));
    return file.open(QIODevice::ReadWrite) && file.setFileTime(time, QFileDevice::FileModificationTime);
}

bool makeFolder(const QString& path) {
#ifndef Q_OS_WIN
    if (Paths::hasDrive(path))
        return false;
#endif
    return !path.isEmpty() && QDir().mkpath(Paths::resolve(path));
}

bool emptyFolder(const QString& path) {
    if (!makeFolder(path))
        return false;
    bool good = true;
    const QFileInfoList files = QDir(Paths::resolve(path)).entryInfoList(QDir::Files | QDir::Hidden | QDir::System);
    for (const QFileInfo& file : files)
        good = remove(file.filePath()) && good;
    return good;
}

bool removeFolder(const QString& path) {
    return !Paths::folderExists(path) || (emptyFolder(path) && QDir().rmdir(Paths::resolve(path)));
}

std::optional<int> copyInto(const QString& source, const QString& folder, QString* error) {
    QStringList files;
    if (Paths::folderExists(source))
        files = Paths::find(source, QStringLiteral("*"));
    else if (source.contains(u'*') || source.contains(u'?'))
        files = Paths::find(Paths::folderOf(source), Paths::nameOf(source));
    else
        files += source;
    if (!makeFolder(folder)) {
        report(error, QStringLiteral("%1 kan inte skapas").arg(folder));
        return {};
    }
    LongRun run(QStringLiteral("Kopierar filer"), files.size());
    for (const QString& file : files) {
        run.setText(Paths::nameOf(file));
        if (!copy(file, Paths::join(folder, Paths::nameOf(file)), error))
            return {};
        if (!run.step()) {
            report(error, QStringLiteral("Kopieringen avbröts"));
            return {};
        }
    }
    return int(files.size());
}

} // namespace Files

QByteArrayView ByteReader::bytes(qsizetype count) {
    if (failed_ || count < 0 || count > left()) {
        failed_ = true;
        return {};
    }
    const QByteArrayView part = data_.sliced(at_, count);
    at_ += count;
    return part;
}

void ByteReader::seek(qsizetype position) {
    if (position < 0 || position > data_.size())
        failed_ = true;
    else
        at_ = position;
}
