#include "install/Builder.h"

#include "maplib/definitions/RivDef.h"
#include "maplib/state/RivData.h"
#include "maplib/state/TabletSettings.h"

namespace {

// A settings block as the map library starts with, and what this installation sets otherwise, by offset.
template <class Settings> QByteArray block(std::initializer_list<std::pair<int, int>> changes) {
    const Settings settings;
    QByteArray bytes(settings.bytes.data(), qsizetype(settings.bytes.size()));
    for (const auto& [offset, value] : changes)
        bytes[offset] = char(value);
    return bytes;
}

// A common tablet of 610 x 457 mm with four buttons, which the hardware settings can put in place of the mouse. The
// printed menu lies right of the map, at the bottom.
TDigbordPara tablet() {
    TDigbordPara tablet;
    tablet.type = 1;
    tablet.maxX = 24000;
    tablet.maxY = 18000;
    tablet.menuY = 7800;
    return tablet;
}

// What a button of its puck does, by the bits that it sends: the coloured buttons in the map, keys in other windows.
struct Button {
    int bits;
    const char* meaning;
    char character;
    int key;
};
constexpr int enter = 13, escape = 27, down = 40, up = 38;
constexpr Button buttons[] = {
    {1, "1", 0, enter}, {2, "2", 0, escape}, {4, "3", 0, down}, {8, "4", 0, up}, {3, "5", 0, 0}};

QByteArray buttonMeanings() {
    constexpr int size = 21, count = 16;
    QByteArray block(size * count, '\0');
    for (const Button& button : buttons)
        block[button.bits * size] = button.meaning[0];
    return block;
}

QByteArray buttonKeys() {
    QByteArray block(RivDefFile::blockSize[RivDefFile::Sixth], '\0');
    for (const Button& button : buttons) {
        block[2 * button.bits] = button.character;
        block[2 * button.bits + 1] = char(button.key);
    }
    return block;
}

// The map window's tools by key: a letter each ("2"), and function keys ("3").
const QStringList keyWords{
    QStringLiteral("2 A LANGDAREA"),      QStringLiteral("2 B BYTUT"),        QStringLiteral("2 C SLUTENLIN"),
    QStringLiteral("2 D PARA0"),          QStringLiteral("2 E SELEKTERA"),    QStringLiteral("2 F FYLLAI"),
    QStringLiteral("2 G YTORLINJER"),     QStringLiteral("2 H HAMTABUFFERT"), QStringLiteral("2 K KODSATT"),
    QStringLiteral("2 L RITLINJE"),       QStringLiteral("2 M MANERANDRA"),   QStringLiteral("2 N SKRIVNR"),
    QStringLiteral("2 P RITPUNKT"),       QStringLiteral("2 R RITALLT"),      QStringLiteral("2 S SYMBHANT"),
    QStringLiteral("2 T TEXTHANT"),       QStringLiteral("2 V VINKSTRECK"),   QStringLiteral("2 Y RITYT"),
    QStringLiteral("2 Z MJUKZOOM"),       QStringLiteral("3 2 MENY0"),        QStringLiteral("3 3 MENY1"),
    QStringLiteral("3 4 MENY2"),          QStringLiteral("3 5 MENY3"),        QStringLiteral("3 8 GETATGFIL"),
    QStringLiteral("3 9 UPPDATERA_SKARM")};

} // namespace

// RIVDEF.DAT: which symbology and attribute definitions maps use, and how the map programs begin.
void Steps::definitions(const Place& place) {
    RivDefFile def;
    def.settings[RivDefFile::Maner] = QStringLiteral("R SKOG");
    def.settings[RivDefFile::Attribut] = QStringLiteral("R SKOG");
    def.projects = {QStringLiteral(".")}; // the folder that the file lies in
    def.block[RivDefFile::Program] = block<ProgramSettings>({
        {0, 1},  // maps have attributes
        {2, 1},  // map files are saved beside the old ones
        {77, 1}, // and locked while they are worked on
    });
    def.block[RivDefFile::Drawing] = block<TDrawOptions>({
        {0, 0},   // colours by their CMYK values
        {12, 40}, // lines that begin within 0.4 mm of another one begin on it
        {35, 1},  // line widths by their millimetres
        {37, 0},  // the positions of texts are not marked
    });
    def.block[RivDefFile::Display] = block<DisplaySettings>({
        {0, 1},  // stands show their numbers
        {44, 4}, // large pictures
    });
    def.block[RivDefFile::Second] = WindowSettings().write();
    def.block[RivDefFile::Tablet] = tablet().write();
    def.block[RivDefFile::Sixth] = buttonKeys();
    def.block[RivDefFile::Keys] = buttonMeanings();
    def.menuLines = keyWords;
    place.save(QStringLiteral("RIVDEF.DAT"), def.write());
}
