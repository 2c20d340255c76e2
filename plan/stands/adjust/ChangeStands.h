// Changes many stands as one: all of them or none.
#pragma once

#include "plan/data/property/Stands.h"

#include <QSet>

// Gives the record of each stand that the register shows (the selected ones while it is filtered) to `change` and
// stores what that makes of it. Keys may change too: a stand then takes its history, free texts, map areas and layers
// along, and its other figures follow what was set. False after a message, or when the user has stopped it: everything
// is as it was.
bool changeStands(const QString& caption, const std::function<void(QByteArray& record)>& change, TDataModule1& plan);

// A stand that gets a new number takes along its layers: those that are not in `chosen`, which change by themselves. A
// new trakt is that of the land, so the stand gets it with its layer, too.
void addLayers(std::vector<KeyChange>& changes, const QSet<StandKey>& chosen, TDataModule1& plan);
