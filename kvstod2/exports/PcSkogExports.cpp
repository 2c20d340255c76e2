#include "kvstod2/exports/Guard.h"

#include "kvstod2/exchange/paradox/Rebuild.h"
#include "kvstod2/exchange/pcskog/MapLink.h"
#include "kvstod2/exchange/pcskog/PcSkogExporter.h"
#include "kvstod2/exchange/pcskog/Places.h"
#include "kvstod2/exchange/pcskog/ViewerFiles.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/Text.h"

#include <cstring>

namespace {

// Export work on pcSKOG's tables. What a program left half done there when it died is taken back first.
template <class Work, class Result> Result onTables(const char* name, Result failure, Work work) noexcept {
    return scoped(QString::fromLatin1(name), failure, [&] {
        if (!PcSkogPlanDataFolder().isEmpty())
            FileSwap::recover(PcSkogPlanDataFolder());
        return work();
    });
}

// The caller asks for the length first and for the text then; `length` counts the end mark.
char* answer(const QStringList& items, char* buffer, unsigned* length) {
    QStringList quoted;
    for (const QString& item : items)
        quoted += Text::quote(item);
    const QByteArray text = quoted.join(u',').toUtf8();
    library().log().writeLine(FormatText(QStringLiteral("*'{0}'"), {quoted.join(u',')}));
    const unsigned room = *length, needed = items.isEmpty() ? 0 : unsigned(text.size()) + 1;
    *length = needed;
    if (!buffer || needed == 0 || room < needed)
        return nullptr;
    memcpy(buffer, text.constData(), needed);
    return buffer;
}

char* const none = nullptr;

} // namespace

int pcSkogIsRunning() {
    return guarded("pcSkogIsRunning", 0, [] { return int(PcSkogIsRunning()); });
}

char* pcSkogQueryProjects(char* buffer, unsigned* length) {
    if (!length)
        return nullptr;
    const unsigned room = std::exchange(*length, 0); // also after a failure
    return onTables("pcSkogQueryProjects", none, [&] {
        *length = room;
        return answer(ListPcSkogProperties(), buffer, length);
    });
}

char* pcSkogQueryParadoxTables(char* buffer, unsigned* length) {
    if (!length)
        return nullptr;
    const unsigned room = std::exchange(*length, 0);
    return onTables("pcSkogQueryParadoxTables", none, [&] {
        *length = room;
        QStringList paths;
        for (const QString& file : PcSkogPlanTables())
            paths += PcSkogPlanTable(file);
        return answer(paths, buffer, length);
    });
}

const char* pcSkogExport(const char* templateProperty) {
    static QByteArray mapFolder; // the caller reads it until the next call
    return onTables("pcSkogExport", static_cast<const char*>(nullptr), [&]() -> const char* {
        PcSkogExporter exporter(text(templateProperty));
        if (!RunPcSkogExport(exporter))
            return nullptr;
        mapFolder = PcSkogMapFolder(pcSkogRun().fastid).chopped(1).toUtf8();
        return mapFolder.constData();
    });
}

int pcSkogCopyFilesToDir(const char* files, const char* folder) {
    return scoped(QStringLiteral("pcSkogCopyFilesToDir"), 0, [&] {
        library().log().writeLine(FormatText(QStringLiteral("pcSkogCopyFilestoDir {0} {1}"), {files, folder}));
        bool copied = files && folder && *folder;
        for (const QString& file : copied ? Text::split(text(files)) : QStringList())
            if (QString error; !file.isEmpty() && !Files::copyInto(file, text(folder), &error).value_or(0)) {
                library().log().writeLine(file + QStringLiteral(": ") + error);
                copied = false;
            }
        return int(copied);
    });
}

void pcSkogCopySkogviewFilesToDir() {
    onTables("pcSkogCopySkogViewFilesToDir", 0, [] {
        CopySkogviewFiles();
        return 0;
    });
}

int pcSkogIdefix() {
    return onTables("pcSkogIdefix", 0, [] { return int(LinkMapToStands()); });
}

int pcDumpLKF(const char* file) {
    return guarded("pcDumpLKF", 0, [&] { return file && *file ? int(DumpPlaceCodes(text(file))) : 0; });
}

int pcSkogRebuildTable(const char* table) {
    return onTables("pcSkogRebuildTable", 0, [&] {
        QString error;
        if (table && RebuildParadoxTable(text(table), &error))
            return 1;
        library().log().writeLine(error);
        return 0;
    });
}
