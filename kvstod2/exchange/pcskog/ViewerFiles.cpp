#include "kvstod2/exchange/pcskog/ViewerFiles.h"

#include "kvstod2/exchange/pcskog/PcSkogExporter.h"
#include "kvstod2/exchange/pcskog/Places.h"
#include "kvstod2/session/Library.h"
#include "platform/devices/Unpack.h"

namespace {

void log(const QString& format, std::initializer_list<FormatArg> arguments) {
    Library::instance().log().writeLine(FormatText(format, arguments));
}

} // namespace

void CopySkogviewFiles() {
    if (!PcSkogMapFolderIsWhole())
        return;
    const PcSkogRun& run = pcSkogRun();
    const QString folder = PcSkogMapFolder(run.fastid);
    log(QStringLiteral("Unzip till {0}"), {folder});
    int number = 0;
    const std::optional<int> items = Unpack::zip(SkogviewZipPath(), folder, [&](const Unpack::Item& item) {
        log(QStringLiteral("#{0}: \"{1}\", {2} bytes uncomp, {3} bytes comp"),
            {number++, item.name, item.size, item.packed});
        if (!item.error.isEmpty())
            log(QStringLiteral("zr.unzipitem: {0}"), {item.error});
    });
    if (!items) {
        log(QStringLiteral("{0} kan inte öppnas"), {SkogviewZipPath()});
        return;
    }
    log(QStringLiteral("{0} filer i zipfilen {1}"), {*items, SkogviewZipPath()});
    CIni property(folder + QStringLiteral("fast.dat"));
    log(QStringLiteral("Uppdaterar {0}"), {property.path()});
    const QString section = QStringLiteral("FastInfo");
    property.setValue(section, QStringLiteral("FastId"), QString::number(run.fastid));
    property.setValue(section, QStringLiteral("FastNamn"), run.name);
}

bool DumpPlaceCodes(const QString& path) {
    PcSkogTables tables;
    QMap<QString, QString> names;
    // A place's key has the codes of those above it before its own.
    const auto read = [&](const char* file, const QStringList& codes) {
        for (px::Table& table = tables.system(QString::fromLatin1(file)); !table.AtEnd(); table.NextRecord()) {
            QString key;
            for (const QString& code : codes)
                key += FormatText(QStringLiteral("{0:02d}"), {table.Field(code).GetInt()});
            if (!names.contains(key))
                names.insert(key, table.Field("namn").GetText());
        }
    };
    read("lank.db", {"lank"});
    read("kommunk.db", {"lank", "kommunk"});
    read("sockenk.db", {"lank", "kommunk", "sockenk"});
    CIni ini(path);
    ini.clear();
    for (auto name = names.begin(); name != names.end(); ++name)
        ini.setValue(QStringLiteral("lkf"), name.key(), *name);
    return !names.isEmpty() && ini.save();
}
