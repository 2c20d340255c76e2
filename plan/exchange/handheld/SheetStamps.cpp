#include "plan/exchange/handheld/SheetStamps.h"

#include "platform/base/Files.h"
#include "platform/base/Text.h"

#include <QCryptographicHash>
#include <QTemporaryDir>

QString SheetStamps::of(const QString& file) {
    const auto bytes = Files::readAll(file);
    return bytes ? QString::fromLatin1(QCryptographicHash::hash(*bytes, QCryptographicHash::Sha1).toHex()) : QString();
}

SheetStamps SheetStamps::on(Handheld& device, const QString& property) {
    SheetStamps known;
    const QTemporaryDir scratch;
    const QString list = scratch.filePath(fileName);
    if (device.hasFile(property, fileName) && device.fetch(property, fileName, list))
        for (const QString& line : Text::readLines(list).lines)
            known.set(line.section(u';', 0, 0), line.section(u';', 1, 1));
    return known;
}

QString SheetStamps::stamp(const QString& name) const {
    const auto known = stamps_.find(name.toLower());
    return known == stamps_.end() ? QString() : known->second;
}

void SheetStamps::set(const QString& name, const QString& stamp) {
    stamps_[name.toLower()] = stamp;
}

bool SheetStamps::write(const QString& path) const {
    QStringList lines;
    for (const auto& [name, stamp] : stamps_)
        lines += name + u';' + stamp;
    return Text::writeLines(path, lines);
}
