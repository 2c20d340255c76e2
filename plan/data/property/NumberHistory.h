// Which stands have got new numbers or been deleted, one change after another. Whoever was not there when it happened
// follows by it: a handheld, which goes on calling stands what they were called when they were sent there, and the
// property's other plan years, each in a transaction of its own.
#pragma once

#include "common/Project.h"
#include "common/StandKey.h"
#include "platform/registers/RecordManager.h"

#include <QDateTime>
#include <QHash>
#include <QStringList>
#include <functional>
#include <vector>

// Records of new numbers (Omnumrering) begin with both keys.
KeyChange keyChangeOf(QByteArrayView record);
QByteArray recordOf(const KeyChange& change, const QString& note = {});

namespace NumberHistory {

int changes(const TActProjPara& property);          // so far
QDateTime lastChange(const TActProjPara& property); // invalid: there is none
// Today's keys by those of that time, where they differ; a blank one for a stand that has been deleted in the open plan
// year.
QHash<StandKey, StandKey> since(int change, const TActProjPara& property);

// One more change, in a transaction of registers that it joins: a deleted stand gets a blank key. `years` are to
// follow.
class Note {
public:
    Note(const std::vector<KeyChange>& changes, const QStringList& years, const TActProjPara& property,
         Register& stands); // throws RegisterError

private:
    Register rows_; // open until the transaction has ended
};

// Calls `follow(stands, newKeys)` within a transaction of each plan year that a change was noted for and that has not
// followed yet. All are tried; then the first failure is thrown.
void catchUp(const TActProjPara& property,
             const std::function<void(Register& stands, const std::vector<KeyChange>& newKeys)>& follow);

} // namespace NumberHistory
