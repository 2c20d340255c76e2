// Selections of a property, stored in its folder as "<name>.URV": title, colour, condition and marked stands.
#pragma once

#include "plan/data/property/PlanSession.h"

#include <optional>

struct Urvalsfil {
    QString titel;
    int farg = 0; // the map's area code that the stands are coloured with; 0: none given
    QString villkor;
    QStringList markerade; // stand keys, 64 characters
};

QStringList lagradeUrval(TDataModule1& plan); // their names, sorted
// Empty unless it is a plain file name: names also come from conditions that others have written.
QString urvalsSokvag(const QString& name, TDataModule1& plan);

std::optional<Urvalsfil> LasUrvalsfil(const QString& path, QString* error = nullptr);
// The marked stands of all stored selections stay marked when they get other keys.
void followKeysInFiles(const QHash<StandKey, StandKey>& newKeys, TDataModule1& plan);
bool SparaUrvalsfil(const QString& path, const Urvalsfil& selection, QString* error = nullptr);
