#include "platform/base/Log.h"

#include "platform/base/Files.h"
#include "platform/base/Format.h"
#include "platform/base/Ini.h"
#include "platform/base/Paths.h"

#include <QFile>
#include <QMutex>
#include <QThread>
#include <atomic>
#include <chrono>

struct LogFile::Data {
    QFile file;
    QMutex lock; // not first: GCC 12 would see a null pointer in its address, and warn
    QByteArray buffer;
    qsizetype bufferSize = 0;
    bool autoFlush = true, threadId = false;
    std::atomic<bool> active = false;
    QStringList kept;
    std::function<void(const QString&)> sink;

    void flush() {
        // A full disk silences the log; the program goes on.
        if (!buffer.isEmpty() && file.write(buffer) != buffer.size())
            active = false;
        buffer.clear();
    }
};

LogFile::LogFile() : d_(std::make_unique<Data>()) {}

LogFile::~LogFile() {
    close();
}

void LogFile::open(const QString& path, const QString& iniPath) {
    close();
    const QMutexLocker guard(&d_->lock);
    const CIni ini(iniPath);
    const QString section = QStringLiteral("development");
    if (!ini.boolValue(section, QStringLiteral("logging"), true))
        return;
    d_->bufferSize = qsizetype(qBound(0, ini.intValue(section, QStringLiteral("logging buffer"), 0), 1 << 16)) * 1024;
    d_->autoFlush = ini.boolValue(section, QStringLiteral("auto flush"), d_->bufferSize == 0);
    d_->threadId = ini.boolValue(section, QStringLiteral("display thread id"), false);
    d_->file.setFileName(Paths::resolve(path));
    d_->active = d_->file.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered);
    Files::share(d_->file.fileName());
}

void LogFile::close() {
    const QMutexLocker guard(&d_->lock);
    if (d_->active)
        d_->flush();
    d_->file.close();
    d_->active = false;
}

bool LogFile::active() const {
    return d_->active;
}

void LogFile::forward(std::function<void(const QString&)> sink) {
    const QMutexLocker guard(&d_->lock);
    d_->sink = std::move(sink);
    if (d_->sink)
        for (const QString& line : std::exchange(d_->kept, {}))
            d_->sink(line);
}

void LogFile::writeLine(const QString& text) {
    const QMutexLocker guard(&d_->lock);
    if (d_->sink)
        return d_->sink(text);
    if (!d_->active) {
        if (d_->file.fileName().isEmpty()) {
            if (d_->kept.size() >= 1000)
                d_->kept.removeFirst();
            d_->kept += text;
        }
        return;
    }
    if (d_->threadId)
        d_->buffer += '[' + QByteArray::number(quint64(QThread::currentThreadId()), 16) + "] ";
    d_->buffer += text.toUtf8() + '\n';
    if (d_->autoFlush || d_->buffer.size() > d_->bufferSize)
        d_->flush();
}

void LogFile::flush() {
    const QMutexLocker guard(&d_->lock);
    if (d_->active)
        d_->flush();
}

QStringList LogFile::takeLines() {
    const QMutexLocker guard(&d_->lock);
    return std::exchange(d_->kept, {});
}

LogFile& traceLog() {
    static LogFile log;
    return log;
}

void Log(const QString& text) {
    traceLog().writeLine(text);
}

static qint64 ticks() {
    return std::chrono::steady_clock::now().time_since_epoch() / std::chrono::nanoseconds(1);
}

LogScope::LogScope(LogFile& log, const QString& name) : log_(log), name_(name), start_(ticks()) {
    log_.writeLine(QStringLiteral(">>") + name_);
}

LogScope::~LogScope() {
    const qint64 taken = ticks() - start_;
    log_.writeLine(FormatText(QStringLiteral("<<{0}. {1} {2:.6f}"), {name_, taken, double(taken) / 1e9}));
}
