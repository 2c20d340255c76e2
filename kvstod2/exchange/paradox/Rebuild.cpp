#include "kvstod2/exchange/paradox/Rebuild.h"

#include "kvstod2/exchange/paradox/ParadoxFile.h"
#include "platform/base/FileError.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Paths.h"

#include <utility>

namespace {

// Rows come sorted; of those with the same key the first stays.
std::vector<QByteArray> takeDoubles(ParadoxFile& table) {
    std::vector<QByteArray> kept, doubles;
    for (QByteArray& row : table.rows) {
        const bool taken = table.isKeyed() && !kept.empty() && table.keyOf(kept.back()) == table.keyOf(row);
        (taken ? doubles : kept).push_back(std::move(row));
    }
    table.rows = std::move(kept);
    return doubles;
}

} // namespace

bool RebuildParadoxTable(const QString& path, QString* error) {
    const QString folder = Paths::folderOf(Paths::resolve(path));
    const QStringList others = Paths::find(folder, Paths::stemOf(path) + QStringLiteral(".X??;") + Paths::stemOf(path) +
                                                       QStringLiteral(".Y??"));
    if (!others.isEmpty()) {
        *error = QStringLiteral("%1 har index som bara pcSKOG kan göra om (%2). Indexera om tabellen i pcSKOG.")
                     .arg(path, Paths::nameOf(others.first()));
        return false;
    }
    try {
        FileSwap::recover(folder);
        auto table = ParadoxFile::load(path, error);
        if (!table)
            return false;
        table->sort();
        const std::vector<QByteArray> doubles = takeDoubles(*table);
        FileSwap swap(folder);
        if (!doubles.empty() &&
            !table->withoutKey(Paths::join(folder, QStringLiteral("KEYVIOL.DB")), doubles).save(swap, error))
            return false;
        table->renewMemos();
        if (!table->save(swap, error, Paths::join(folder, QStringLiteral("Backup.Db"))))
            return false;
        swap.commit();
        return true;
    } catch (const FileError& e) {
        *error = e.text();
        return false;
    }
}
