#include "maplib/store/LagraTxt.h"

#include "maplib/MapSession.h"
#include "maplib/state/RivData.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

namespace LagraTxt {

namespace {

struct Letters {
    TextModes modes;
    LetterWidths widths;
};
Letters& letters() {
    return session().part<Letters>();
}

} // namespace

TextModes& Modes() {
    return letters().modes;
}

const std::array<char16_t, 32>& SpecialCharacters() {
    static const std::array<char16_t, 32> table = [] {
        std::array<char16_t, 32> t{};
        for (int i = 0; i < 32; ++i) {
            const char byte = char(128 + i);
            t[size_t(i)] = Text::decode(QByteArrayView(&byte, 1)).at(0).unicode();
        }
        t[152 - 128] = 0x0303;
        return t;
    }();
    return table;
}

// ---- letter widths ----

bool LoadLetterWidths(const QString& folder, const QString& firstFolder) {
    LetterWidths& widths = letters().widths;
    widths.loaded = false;
    const bool oem = RivData::map().oemTexts;
    QString path;
    bool oemOrder = false;
    for (const QString& place : {firstFolder, folder}) {
        if (place.isEmpty() || !path.isEmpty())
            continue;
        for (const bool old : {false, true}) {
            const QString file =
                Paths::join(place, old ? QStringLiteral("BOKSTBRE.TAB") : QStringLiteral("BOKSTBR2.TAB"));
            if ((old || !oem) && path.isEmpty() && Paths::fileExists(file)) {
                path = file;
                oemOrder = old;
            }
        }
    }
    const auto bytes = path.isEmpty() ? std::nullopt : Files::readAll(Paths::resolve(path));
    if (!bytes)
        return false;

    ByteReader file(*bytes);
    LetterWidths read;
    const int version = file.i16();
    for (auto& font : read.fonts) {
        file.skip(16);
        for (LetterStyleWidths& style : font) {
            style.faceName = Text::decodeField(file.bytes(40));
            file.skip(1);
            std::array<qint16, 256> stored;
            for (qint16& width : stored)
                width = file.i16();
            style.widths = stored;
            if (oemOrder && !oem)
                for (int c = 128; c < 256; ++c)
                    style.widths[size_t(c)] = stored[quint8(Text::ansiToOem(char(c)))];
        }
        file.skip(18);
    }
    if (version == 1)
        for (QString& name : read.fontNames) {
            const int length = file.u8();
            name = Text::decode(file.bytes(length));
        }
    if (file.failed())
        return false;
    if (read.fontNames[0].isEmpty())
        read.fontNames[0] = QStringLiteral("Arial");
    read.loaded = true;
    widths = std::move(read);
    return true;
}

const LetterWidths& Widths() {
    return letters().widths;
}

} // namespace LagraTxt
