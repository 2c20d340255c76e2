// From a stand's record to the growth model's: ground, trees and ages, fitted to the volume that was measured.
#pragma once

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/valuation/data/ValuationSettings.h"
#include "plan/valuation/engine/PMMDef.h"

#include <QHash>
#include <functional>
#include <vector>

namespace MVSupp {

// What every stand's calculation looks up.
struct Lists {
    std::vector<QString> speciesNames;       // by code
    std::vector<int> speciesGroups;          // by code; -1: no such species
    QHash<QString, int> yearsToBreastHeight; // by site index
    int groupOf(int species) const {
        return species > 0 && size_t(species) < speciesGroups.size() ? speciesGroups[size_t(species)] : -1;
    }
};

// ---- site index: a letter and metres, "G28" ----
bool isSiteIndex(const QString& h100);
int TabellBrosthojd(const QString& h100); // years to breast height by the built-in table; 0 for a letter without one
// In dm for pine and for spruce; `site` gives latitude, altitude and ground.
double pineIndex(const QString& h100, const TPmmYta& site);
double spruceIndex(const QString& h100, const TPmmYta& site);
int groupOfLetter(QChar letter); // species group; -1 when none begins so

// ---- a stand's trees ----
struct Trees {
    Avd stand; // a copy: species that are planted later enter it
    double productiveArea = 0;
    int yearsToBreastHeight = 0; // by the register, else by the table
    PMMDef::Ground ground;
    PMMDef::Records records{};
    std::array<int, VAXTMOD_SPECIES> positions{};          // as GetTsl() takes them
    std::array<double, VAXTMOD_SPECIES> shares{}, areas{}; // 0 to 1; hectares

    int breastHeightAge(int age) const { return age - yearsToBreastHeight; }
    int firstSpecies() const; // of the growth model; -1: none
    bool hasSpecies() const { return firstSpecies() >= 0; }
    // How much of a growth-model species each species row is; they sum to 1.
    std::array<double, 6> parts(int species) const;
    void bareLand(); // every species begins anew
};

// Which rows are which growth-model species; after TSL or TSLKOD have changed.
void findSpecies(Trees& trees, const Lists& lists);
// Shares of the stand that no growth-model species stands for, by name; empty when there are none.
QStringList notSimulated(const Trees& trees, const Lists& lists);
// Row 1 to 6 of the first species that fits; 0 (by letter: 1) when none does.
int PositionForKod(const Avd& stand, int species, const Lists& lists);
int PositionForBokstav(const Avd& stand, QChar letter, const Lists& lists);

void FyllYta(Trees& trees, const Fast& property, const ValuationSettings& settings);
void FyllTradslagen(Trees& trees, const Fast& property, const Lists& lists);
// Changes basal areas until the model's volumes are those of the stand; then all by `factor`.
void JusteraGrundyta(Trees& trees, double factor, const std::function<bool()>& stopped);

} // namespace MVSupp
