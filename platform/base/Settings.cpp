#include "platform/base/Settings.h"

#include "platform/base/Ini.h"
#include "platform/base/Lock.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"

#include <QDir>
#include <QFileInfo>
#include <QMutex>
#include <QStandardPaths>
#include <functional>
#include <memory>

#ifdef Q_OS_UNIX
#include <sys/stat.h>
#endif

namespace Settings {

namespace {

// What a file looked like when it was read. Every write makes a new file, so another program's write always shows.
struct Stamp {
    qint64 node = -1, seconds = 0, part = 0, size = 0;
    bool operator==(const Stamp&) const = default;
};

Stamp stampOf(const QString& path) {
#ifdef Q_OS_UNIX
    struct stat s;
    if (stat(QFile::encodeName(path).constData(), &s) != 0)
        return {};
    return {qint64(s.st_ino), qint64(s.st_mtim.tv_sec), qint64(s.st_mtim.tv_nsec), qint64(s.st_size)};
#else
    const QFileInfo file(path);
    return file.exists() ? Stamp{0, file.lastModified().toMSecsSinceEpoch(), 0, file.size()} : Stamp();
#endif
}

struct Store {
    QMutex lock;
    QString path;
    std::unique_ptr<CIni> ini; // as last read; never changed itself
    Stamp stamp;
    bool written = true;
};

Store& store() {
    static Store one;
    return one;
}

QString defaultFile() {
    const QString named = qEnvironmentVariable("GRANSYN_SETTINGS");
    if (!named.isEmpty())
        return QFileInfo(named).absoluteFilePath();
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
           QStringLiteral("/gransyn/settings.ini");
}

const CIni& current(Store& s) {
    if (s.path.isEmpty())
        s.path = defaultFile();
    const Stamp now = stampOf(s.path);
    if (!s.ini || !(now == s.stamp)) {
        s.ini = std::make_unique<CIni>(s.path, CIni::Utf8);
        s.stamp = now;
    }
    return *s.ini;
}

// Any text fits a line: what an ini file would lose or take for its own signs is written as % and four hex digits.
QString escaped(const QString& text, const char* signs) {
    QString result;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char16_t c = text[i].unicode();
        const bool edge = c == u' ' && (i == 0 || i == text.size() - 1);
        if (edge || c < 32 || (c > 126 && c < 161) || c > 255 || c == u'%' || (c < 128 && strchr(signs, int(c))))
            result += u'%' + QString::number(c, 16).rightJustified(4, u'0');
        else
            result += text[i];
    }
    return result;
}

QString unescaped(const QString& text) {
    QString result;
    for (qsizetype i = 0; i < text.size(); ++i) {
        bool good = false;
        const uint c = text[i] == u'%' && i + 4 < text.size() ? text.mid(i + 1, 4).toUInt(&good, 16) : 0;
        result += good ? QChar(char16_t(c)) : text[i];
        if (good)
            i += 4;
    }
    return result;
}

QString section(const QString& key) {
    QStringList parts;
    for (const QString& part : Text::split(key, u'\\'))
        if (!part.isEmpty())
            parts += part;
    return escaped(parts.join(u'\\'), "[]");
}

QString valueName(const QString& name) {
    return name.isEmpty() ? QStringLiteral("@") : escaped(name, "=[;");
}

// Reads the file anew under a lock that all programs take, so that nobody's values are lost.
void change(const std::function<void(CIni&)>& edit) {
    Store& s = store();
    const QMutexLocker guard(&s.lock);
    if (s.path.isEmpty())
        s.path = defaultFile();
    QDir().mkpath(QFileInfo(s.path).path());
    Files::Lock alone;
    s.written =
        alone.await(s.path + QStringLiteral(".lock"), 5000, Files::Lock::fromAnybody) == Files::Lock::State::Taken;
    if (!s.written)
        return;
    const QString linked = QFileInfo(s.path).canonicalFilePath(); // by the user himself
    CIni ini(linked.isEmpty() ? s.path : linked, CIni::Utf8);
    edit(ini);
    s.written = ini.save();
    if (!s.written)
        ini.clear(); // its end would try again
}

} // namespace

QString text(const QString& key, const QString& name, const QString& otherwise) {
    Store& s = store();
    const QMutexLocker guard(&s.lock);
    const CIni& ini = current(s);
    const QString place = section(key), value = valueName(name);
    return ini.hasKey(place, value) ? unescaped(ini.value(place, value)) : otherwise;
}

int integer(const QString& key, const QString& name, int otherwise) {
    return Numbers::parseIntOr(text(key, name), otherwise);
}

bool boolean(const QString& key, const QString& name, bool otherwise) {
    Store& s = store();
    const QMutexLocker guard(&s.lock);
    return current(s).boolValue(section(key), valueName(name), otherwise);
}

bool exists(const QString& key, const QString& name) {
    Store& s = store();
    const QMutexLocker guard(&s.lock);
    return current(s).hasKey(section(key), valueName(name));
}

QStringList names(const QString& key) {
    Store& s = store();
    const QMutexLocker guard(&s.lock);
    QStringList found = current(s).keys(section(key));
    for (QString& name : found)
        name = name == QLatin1String("@") ? QString() : unescaped(name);
    return found;
}

void setText(const QString& key, const QString& name, const QString& value) {
    change([&](CIni& ini) { ini.setValue(section(key), valueName(name), escaped(value, "")); });
}

void setInteger(const QString& key, const QString& name, int value) {
    setText(key, name, QString::number(value));
}

void setBoolean(const QString& key, const QString& name, bool value) {
    setText(key, name, value ? QStringLiteral("1") : QStringLiteral("0"));
}

void removeKey(const QString& key) {
    change([&](CIni& ini) {
        const QString place = section(key);
        const QStringList all = ini.sections();
        for (const QString& one : all)
            if (Text::sameText(one, place) || Text::startsWithText(one, place + u'\\'))
                ini.removeSection(one);
    });
}

bool writable() {
    Store& s = store();
    const QMutexLocker guard(&s.lock);
    return s.written;
}

void reload() {
    Store& s = store();
    const QMutexLocker guard(&s.lock);
    s.ini.reset();
}

void setFile(const QString& path) {
    Store& s = store();
    const QMutexLocker guard(&s.lock);
    s.path = path;
    s.ini.reset();
    s.written = true;
}

} // namespace Settings
