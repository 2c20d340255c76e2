#include "rivycmd/check/CheckMap.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/LongRun.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "rivycmd/check/CheckSheet.h"
#include "rivycmd/cmd/SheetsBefore.h"

namespace {
const QString behind = QStringLiteral("~NY"); // the name of a file that is to take its place
}

CheckMap::CheckMap(const CheckParameters& para) : para(para), folder_(ProjUtil::MapFolder()), index_(RivData::map()) {
    for (int row = 1; row <= MapState::rows; ++row)
        for (int column = 1; column <= MapState::columns; ++column)
            if (const QString file = Paths::resolve(ProjUtil::SheetFileName(row, column));
                index_.sheet(row, column).exists && Paths::fileExists(file))
                sheets_ << file;
    if (auto extracts = FrmUtsni::ReadList(folder_)) {
        extracts_ = std::move(*extracts);
        hasExtracts_ = true;
    }
}

CheckMap::~CheckMap() {
    for (const QString& path : unfinished_)
        Files::remove(path + behind);
}

bool CheckMap::lock() {
    for (const QString& sheet : sheets_)
        if (!locks_.take(sheet)) {
            error = QStringLiteral("%1 är låst, och kartan har inte ändrats").arg(Paths::nameOf(sheet));
            return false;
        }
    return true;
}

void CheckMap::add(const QString& path, QByteArrayView bytes) {
    QString error;
    if (!Files::writeAll(path + behind, bytes, &error))
        throw FileError(QStringLiteral("%1 gick EJ att lagra\n").arg(path) + error);
    unfinished_ << path;
}

void CheckMap::eachSheet(const std::function<void(MapContents&)>& change) {
    LongRun run(QStringLiteral("Kartan räknas om.."), sheets_.size());
    for (const QString& sheet : sheets_) {
        QString error;
        const auto bytes = Files::readAll(sheet, &error);
        MapContents contents;
        ByteReader reader(bytes.value_or(QByteArray()));
        if (!bytes || !KarFile::read(reader, contents, error))
            throw FileError(QStringLiteral("Kunde ej läsa in: %1\n").arg(sheet) + error);
        change(contents);
        ByteWriter file;
        KarFile::write(file, contents);
        add(sheet, file.data());
        if (!run.step())
            throw CheckStopped();
    }
}

void CheckMap::commit() {
    const auto& project = ProjUtil::ActiveProject();
    const QByteArray index = SheetIndex::write(index_);
    if (index.isEmpty())
        throw FileError(QStringLiteral("Kartan hamnar utanför tillåtna gränser"));
    if (hasExtracts_) {
        const QString list = Paths::resolve(Paths::join(folder_, FrmUtsni::listName));
        if (!Text::writeLines(list + behind, FrmUtsni::Lines(extracts_)))
            throw FileError(QStringLiteral("%1 gick EJ att lagra").arg(list));
        unfinished_ << list;
    }
    add(Paths::resolve(DefFiler::SheetIndexPath(project.projectFolder, project.mapName)), index);
    FileSwap swap(Paths::folderOf(unfinished_.back()));
    for (const QString& path : unfinished_)
        if (!SheetsBefore::keep(path))
            throw FileError(QStringLiteral("%1 gick EJ att lagra").arg(path));
    for (const QString& path : unfinished_)
        swap.replace(path, path + behind);
    swap.commit();
    written_ = std::exchange(unfinished_, {});
    for (const QString& path : written_)
        SheetsBefore::left(path);
    RivData::map() = index_;
}
