#include "maplib/geometry/ActionFile.h"

#include "maplib/state/Meny.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace {

constexpr qsizetype recordSize = 124, textSize = 80, commandSize = 21;
constexpr int wide = -32767; // in place of 16-bit coordinates: the place follows in 32 bits

void fixed(ByteWriter& file, const QString& text, qsizetype size) {
    const QByteArray bytes = Text::encode(text).left(size);
    file.bytes(bytes);
    file.zeros(size - bytes.size());
}

void append(ByteWriter& file, const std::vector<ActionRecord>& records) {
    for (const ActionRecord& record : records) {
        file.i16(wide);
        file.i16(wide);
        file.i16(record.code);
        file.u8(record.done);
        fixed(file, record.text, textSize);
        fixed(file, record.command, commandSize);
        file.i32(record.at.x);
        file.i32(record.at.y);
        file.zeros(8);
    }
}

} // namespace

QString ActionFile::pathOf(const QString& sheetFile) {
    return sheetFile.size() < 4 ? sheetFile : sheetFile.chopped(3) + QStringLiteral("ATG");
}

std::optional<std::vector<ActionRecord>> ActionFile::read(const QString& path) {
    const auto bytes = Files::readAll(Paths::resolve(path));
    if (!bytes)
        return std::nullopt;
    std::vector<ActionRecord> records;
    ByteReader file(*bytes);
    while (file.left() >= recordSize) {
        ActionRecord record;
        const Node narrow{file.i16(), file.i16()};
        record.code = file.i16();
        record.done = file.u8() == 1;
        record.text = Text::decodeField(file.bytes(textSize));
        record.command = Text::decodeField(file.bytes(commandSize));
        record.at = {file.i32(), file.i32()};
        if (narrow.x != wide)
            record.at = narrow;
        file.skip(8);
        records.push_back(std::move(record));
    }
    return records;
}

bool ActionFile::write(const QString& path, const std::vector<ActionRecord>& records) {
    ByteWriter file;
    append(file, records);
    return Files::writeAll(Paths::resolve(path), file.data());
}

bool ActionFile::save() {
    if (added_.empty())
        return true;
    const QString path = Paths::resolve(path_);
    const bool exists = Paths::fileExists(path);
    const auto before = exists ? Files::readAll(path) : QByteArray();
    ByteWriter file;
    if (before)
        file.bytes(before->first(before->size() / recordSize * recordSize));
    append(file, added_);
    if (!before || !Files::writeAll(path, file.data())) {
        Meny::ShowError(exists ? QStringLiteral("Kan ej öppna Atg-filen") : QStringLiteral("Kan ej skapa Atg-filen"));
        return false;
    }
    added_.clear();
    return true;
}
