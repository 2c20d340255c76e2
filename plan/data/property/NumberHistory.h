// Which stands have got new numbers, one change after another. A handheld goes on calling them what they were called
// when they were sent there, and knows how many changes there had been.
#pragma once

#include "common/Project.h"
#include "common/StandKey.h"
#include "platform/registers/RecordManager.h"

#include <QHash>
#include <vector>

class NumberHistory {
public:
    static int changes(const TActProjPara& property); // so far
    // Today's keys by those of that time, where they differ.
    static QHash<StandKey, StandKey> since(int change, const TActProjPara& property);

    // Notes one more in the transaction of `stands`, and lives until that has ended. A property that has never been
    // sent needs none. Throws RegisterError.
    NumberHistory(const std::vector<KeyChange>& changes, const TActProjPara& property, Register& stands);

private:
    Register rows_;
};
