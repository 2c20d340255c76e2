#include "maplib/definitions/RivDef.h"

#include "maplib/store/FIOUbe.h"

std::optional<RivDefFile> RivDefFile::read(QByteArrayView bytes) {
    ByteReader file(bytes);
    RivDefFile def;
    file.i16();
    if (file.i16() != names + 3)
        return {};
    for (QString& name : def.settings)
        name = FIOUbe::ReadFixedString(file, 31);
    def.text = FIOUbe::ReadFixedString(file, 9);
    def.fontsLevel = FIOUbe::ReadFixedString(file, 1).leftJustified(1)[0];
    def.secondLevel = FIOUbe::ReadFixedString(file, 1).leftJustified(1)[0];
    for (int left = file.i16(); left > 0 && !file.failed(); --left)
        def.projects += FIOUbe::ReadShortString(file);
    for (int i = 0; i < blocks; ++i)
        def.block[i] = FIOUbe::ReadBlock(file, blockSize[i]);
    for (int left = file.i16(); left > 0 && !file.failed(); --left)
        def.menuLines += FIOUbe::ReadFixedString(file, 99);
    if (file.failed())
        return {};
    return def;
}

QByteArray RivDefFile::write() const {
    ByteWriter file;
    file.i16(0);
    file.i16(names + 3);
    for (const QString& name : settings)
        FIOUbe::WriteFixedString(file, name, 31);
    FIOUbe::WriteFixedString(file, text, 9);
    FIOUbe::WriteFixedString(file, fontsLevel, 1);
    FIOUbe::WriteFixedString(file, secondLevel, 1);
    file.i16(int(projects.size()));
    for (const QString& project : projects)
        FIOUbe::WriteShortString(file, project);
    for (int i = 0; i < blocks; ++i) {
        QByteArray bytes = block[i];
        bytes.resize(blockSize[i], '\0');
        FIOUbe::WriteBlock(file, bytes);
    }
    file.i16(int(menuLines.size()));
    for (const QString& line : menuLines)
        FIOUbe::WriteFixedString(file, line, 99);
    return file.data();
}
