#include "install/Builder.h"

#include "maplib/definitions/RivDef.h"
#include "maplib/state/RivData.h"

namespace {

// A settings block as the map library starts with, and what this installation sets otherwise, by offset.
template <class Settings> QByteArray block(std::initializer_list<std::pair<int, int>> changes) {
    const Settings settings;
    QByteArray bytes(settings.bytes.data(), qsizetype(settings.bytes.size()));
    for (const auto& [offset, value] : changes)
        bytes[offset] = char(value);
    return bytes;
}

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
        {0, 0},  // colours by their CMYK values
        {35, 1}, // line widths by their millimetres
        {37, 0}, // the positions of texts are not marked
    });
    def.block[RivDefFile::Display] = block<DisplaySettings>({
        {0, 1},  // stands show their numbers
        {44, 4}, // large pictures
    });
    def.block[RivDefFile::Second] = WindowSettings().write();
    place.save(QStringLiteral("RIVDEF.DAT"), def.write());
}
