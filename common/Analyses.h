// What the register RESULTAT tells: the analyses (its TYPEs), how their rows are named, and when a measure is due.
#pragma once

#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"

#include <QStringList>
#include <vector>

struct Analysis {
    const char* name; // UTF-8
    int type;         // TYPE in RESULTAT; -1: all of them
    QStringList columns;
};
const std::vector<Analysis>& analyses();
const Analysis* analysisOf(int type); // null when people are not shown it

bool isGrouped(int type); // its rows come once for all species and once for each
QString labelOf(const Resultat& row);

// "Omg.", "Inom 5 år", ... or the year, as the property has chosen, by a measure's priority.
QString measureTiming(int priority, const Fast& property);
