// pcSKOG's tables while a run has them open: each is read once, changed in memory, and written at the end with all
// others, or not at all.
#pragma once

#include "kvstod2/exchange/paradox/Table.h"

#include <map>
#include <memory>

class PcSkogTables {
public:
    // At its first record. One that cannot be read is not open; `Table::error` says why.
    px::Table& plan(const QString& file); // "avd.db"
    px::Table& system(const QString& file);

    // All that were changed. False when the user has stopped, throws FileError: nothing has changed then.
    bool commit();

private:
    px::Table& at(const QString& path);
    std::map<QString, std::unique_ptr<px::Table>> tables_; // by path
};

// Moves the table to its first record with this value; false when there is none or the table is not open.
bool FindRowByText(px::Table& table, const QString& field, const QString& text); // in any case
bool FindRowByInt(int value, px::Table& table, const QString& field);

// The names under which pcSKOG lists its properties, sorted by their bytes.
QStringList PropertyNames(px::Table& fastigh);
// The same from pcSKOG's table; when it cannot be read the user is told, and the list is empty.
QStringList ListPcSkogProperties();
