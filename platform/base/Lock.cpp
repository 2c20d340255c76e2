#include "platform/base/Lock.h"

#include "platform/base/Files.h"
#include "platform/base/Links.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QSysInfo>
#include <QThread>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace Files {

namespace {

// Far behind the text, which others may read also on disks where such locks bind.
struct flock place() {
    struct flock range {};
    range.l_type = F_WRLCK;
    range.l_whence = SEEK_SET;
    range.l_start = 1 << 30;
    range.l_len = 1;
    return range;
}

bool hasName(const QFile& file, const QString& path) {
    struct stat ours {
    }, there{};
    return fstat(file.handle(), &ours) == 0 && stat(QFile::encodeName(path).constData(), &there) == 0 &&
           ours.st_ino == there.st_ino;
}

// One write, so that a program that is killed leaves the old text or the new one; what stands behind is not read.
bool sign(QFile& file, bool program) {
    const QString user = qEnvironmentVariable("USER", qEnvironmentVariable("USERNAME"));
    QStringList lines{user, QSysInfo::machineHostName()};
    if (program)
        lines += QString::number(QCoreApplication::applicationPid());
    const QByteArray text = Text::encode(lines.join(QLatin1String("\r\n"))) + "\r\n";
    return pwrite(file.handle(), text.constData(), size_t(text.size()), 0) == text.size() && file.resize(text.size());
}

Lock::Holder read(QFile& file) {
    const QStringList lines = Text::decode(file.readAll()).split(u'\n');
    const auto line = [&](int number) { return lines.value(number).trimmed(); };
    Lock::Holder holder{.user = line(0), .host = line(1)};
    const auto program = pid_t(line(2).toLongLong());
    if (program <= 0 || holder.host != QSysInfo::machineHostName())
        return holder;
    struct flock others = place();
    if (fcntl(file.handle(), F_OFD_GETLK, &others) == 0)
        holder.ended = others.l_type == F_UNLCK;
    else // a disk without such locks, as some shared folders are: its number may be another program's by now
        holder.ended = kill(program, 0) != 0 && errno == ESRCH;
    return holder;
}

} // namespace

bool hold(QFile& file) {
    struct flock ours = place();
    const bool refused = fcntl(file.handle(), F_OFD_SETLK, &ours) != 0 && (errno == EAGAIN || errno == EACCES);
    return !refused && hasName(file, file.fileName());
}

QString Lock::Holder::text() const {
    if (host.isEmpty())
        return user.isEmpty() ? QStringLiteral("någon annan") : user;
    return QStringLiteral("%1 på datorn %2").arg(user.isEmpty() ? QStringLiteral("någon") : user, host);
}

Lock::Lock() = default;

Lock::~Lock() {
    release();
}

Lock::Lock(Lock&& other) noexcept = default;

Lock& Lock::operator=(Lock&& other) noexcept {
    if (this != &other) {
        release();
        path_ = std::move(other.path_);
        file_ = std::move(other.file_);
    }
    return *this;
}

Lock::State Lock::take(const QString& path, const TakeOver& mayTake) {
    release();
    path_ = Paths::resolve(path);
    if (Links::leadsOut(path_)) // the holder's name would be written there
        return State::Failed;
    Links::clear(path_ + unfinished);
    for (int tries = 0; tries < 100; ++tries) { // others may take it and give it back meanwhile
        auto file = std::make_unique<QFile>(path_);
        if (file->open(QIODevice::ReadWrite | QIODevice::ExistingOnly)) {
            if (!hold(*file)) {
                if (hasName(*file, path_))
                    return State::HeldByOther;
                continue;
            }
            if (!mayTake(read(*file)))
                return State::HeldByOther;
            if (!sign(*file, true))
                return State::Failed;
            file_ = std::move(file);
            return State::Taken;
        }
        if (QFileInfo::exists(path_))
            return State::HeldByOther;
        // A new one gets its name when its text is whole. Whoever holds the unfinished one is alone in giving it.
        const QString unnamed = path_ + unfinished;
        file->setFileName(unnamed);
        if (!file->open(QIODevice::ReadWrite)) {
            // A colleague's program may have died before it gave others their right to it.
            QFile left(unnamed);
            struct flock holder = place();
            if (left.open(QIODevice::ReadOnly) && fcntl(left.handle(), F_OFD_GETLK, &holder) == 0 &&
                holder.l_type == F_UNLCK && left.remove())
                continue;
            return State::Failed;
        }
        if (!hold(*file)) {
            QThread::usleep(200);
            continue;
        }
        file->setPermissions(QFile::Permissions::fromInt(0x6666)); // others who share the folder may take over
        const bool free = !QFileInfo::exists(path_);
        if (free && sign(*file, true) &&
            ::rename(QFile::encodeName(unnamed).constData(), QFile::encodeName(path_).constData()) == 0) {
            file_ = std::move(file);
            return State::Taken;
        }
        QFile::remove(unnamed); // while it is still ours
        if (free)
            return State::Failed;
    }
    return State::HeldByOther;
}

Lock::State Lock::await(const QString& path, int patience, const TakeOver& mayTake) {
    const QDeadlineTimer end(patience);
    State state = take(path, mayTake);
    for (; state == State::HeldByOther && !end.hasExpired(); state = take(path, mayTake))
        QThread::msleep(2);
    return state;
}

void Lock::release() {
    if (file_ && hasName(*file_, path_))
        QFile::remove(path_); // while it is still ours
    file_.reset();
}

void Lock::leave() {
    if (file_)
        sign(*file_, false);
    file_.reset();
}

QString Lock::whoHas(const QString& path) {
    QFile file(Paths::resolve(path));
    return file.open(QIODevice::ReadOnly) ? read(file).text() : Holder().text();
}

} // namespace Files
