#pragma once

#include "common/StandKey.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/registers/Table.h"

// A stand's rows in a register that begins with the stand's key, in its order. Stands that come in key order cost one
// pass over it. A closed table has none.
//
//     for (bool more = rows.begin(key); more; more = rows.next())
//         use(rows.record());
class RowsOfStand {
public:
    explicit RowsOfStand(const Table& table) {
        if (table.isOpen()) {
            walk_.emplace(table.path(), table.definition());
            found_ = walk_->next();
        }
    }
    bool begin(const StandKey& stand) {
        inOrder_ = inOrder_ && last_ < stand;
        last_ = stand;
        if (walk_ && !inOrder_)
            found_ = walk_->find(stand.values());
        while (found_ && inOrder_ && StandKey::ofRecord(walk_->record()) < stand)
            found_ = walk_->next();
        return isStands();
    }
    bool next() {
        found_ = walk_->next();
        return isStands();
    }
    QByteArrayView record() const { return walk_->record(); }

private:
    bool isStands() const { return found_ && StandKey::ofRecord(walk_->record()) == last_; }
    std::optional<RegisterWalk> walk_;
    StandKey last_;
    bool found_ = false, inOrder_ = true;
};
