#include "platform/base/Files.h"

#include "platform/base/Links.h"
#include "platform/base/Lock.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <cerrno>
#include <filesystem>
#include <tuple>

#include <sys/stat.h>
#include <unistd.h>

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

// A disk that has taken only a part of it gives no reason.
QString whyNotWritten(const QFile& file) {
    const QString reason = file.errorString();
    const bool none = file.error() == QFileDevice::NoError || reason == QLatin1String("Unknown error");
    return inSwedish(none ? qt_error_string(ENOSPC) : reason);
}

} // namespace

AtomicWriter::AtomicWriter(const QString& path, const QString& temporaryName) : path_(Paths::resolve(path)) {
    const QFileInfo old(path_);
    if (Links::leadsOut(path_)) {
        error_ = QStringLiteral("Den är en länk som leder ut ur mappen");
        return;
    }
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
    const auto open = [&](const QString& name, QIODevice::OpenModeFlag mode) {
        temporary_ = name;
        Links::clear(name);
        file_ = std::make_unique<QFile>(name);
        return file_->open(QIODevice::WriteOnly | mode);
    };
    if (!temporaryName.isEmpty()) {
        open(Paths::resolve(temporaryName), QIODevice::Truncate);
    } else {
        const QString name = path_ + unfinished;
        const bool there =
            open(name, QIODevice::NewOnly) || file_->open(QIODevice::ReadWrite | QIODevice::ExistingOnly);
        // What nobody holds was left by a program that died. Else another one writes it, or has just finished.
        if (!there || !hold(*file_) || !file_->resize(0))
            open(name + QString::number(QCoreApplication::applicationPid()), QIODevice::Truncate);
    }
    if (!file_->isOpen()) {
        error_ = inSwedish(file_->errorString());
        file_.reset();
    } else if (struct stat was{}; stat(QFile::encodeName(path_).constData(), &was) == 0) {
        // Who is not in its group has his own, and network disks may keep no rights at all.
        std::ignore = fchown(file_->handle(), uid_t(-1), was.st_gid);
        fchmod(file_->handle(), was.st_mode & 07777);
    } else {
        share(temporary_);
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
    synced_ = false;
    if (error_.isEmpty() && file_ && file_->write(bytes.data(), bytes.size()) != bytes.size())
        error_ = whyNotWritten(*file_);
    return error_.isEmpty() && file_;
}

bool AtomicWriter::writeAt(qint64 position, QByteArrayView bytes) {
    if (error_.isEmpty() && file_ && file_->pos() != position && !file_->seek(position))
        error_ = inSwedish(file_->errorString());
    return write(bytes);
}

bool AtomicWriter::sync() {
    if (!write({}))
        return false;
    if (!file_->flush() || file_->error() != QFileDevice::NoError)
        error_ = whyNotWritten(*file_);
    else if (fsync(file_->handle()) != 0 && errno != EINVAL)
        error_ = inSwedish(qt_error_string(errno));
    return synced_ = error_.isEmpty();
}

bool AtomicWriter::commit() {
    // The bytes before the name: otherwise a power cut could leave the new name on an empty file.
    if (done_ || (!synced_ && !sync()))
        return done_;
    if (!renameOver(temporary_, path_, &error_))
        return false;
    file_.reset();
    done_ = true;
    return true;
}

Stamp Stamp::of(const QString& path) {
    struct stat file {};
    if (stat(QFile::encodeName(Paths::resolve(path)).constData(), &file) != 0)
        return {};
    return {qint64(file.st_mtim.tv_sec) * 1'000'000'000 + file.st_mtim.tv_nsec, qint64(file.st_size)};
}

std::optional<QByteArray> readAll(const QString& path, QString* error) {
    QFile file(Paths::resolve(path));
    if (const QFileInfo info(file); info.exists() && !info.isFile() && !info.isDir()) { // it may have no end
        report(error, QStringLiteral("Det är ingen vanlig fil"));
        return {};
    }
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
    const QString folder = QDir::cleanPath(Paths::resolve(path)), above = QFileInfo(folder).path();
    if (path.isEmpty() || QFileInfo(folder).isDir())
        return !path.isEmpty();
    if (above == folder || !makeFolder(above))
        return false;
    if (QDir().mkdir(folder))
        share(folder);
    return QFileInfo(folder).isDir(); // another program may have made it
}

void share(const QString& path) {
    struct stat folder {
    }, own{};
    const QByteArray name = QFile::encodeName(path);
    if (stat(QFile::encodeName(QFileInfo(path).path()).constData(), &folder) == 0 &&
        stat(name.constData(), &own) == 0 && (folder.st_mode & S_IWGRP) && !(folder.st_mode & S_ISVTX) &&
        (folder.st_gid == own.st_gid || chown(name.constData(), uid_t(-1), folder.st_gid) == 0))
        chmod(name.constData(), (own.st_mode | (own.st_mode & S_IRWXU) >> 3) & 07777);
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
    Links::clear(path); // what it names is another folder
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
