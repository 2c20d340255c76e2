// The growth model as the valuation uses it: guards around vaxtmod's two functions, and the logs for those who look for
// a fault in it.
#pragma once

#include "vaxtmod/PMMDef.h"
#include "vaxtmod/vaxtmod.h"

#include <QString>
#include <array>

namespace PMMDef {

// What the species register calls the model's species (SUMMA).
inline constexpr std::array<int, VAXTMOD_SPECIES> speciesGroups{0, 1, 6, 5, 4, 2};

using Records = std::array<TPmmTradslag, VAXTMOD_SPECIES>;

// A stand's ground, and what is known of its trees before they are measured.
struct Ground {
    TPmmYta site{};
    QString h100;
    double idealYield = 0;       // BONITET
    int yearsToBreastHeight = 0; // by TabellBrosthojd
};

// A run over many stands begins: the data of its first fault will lie in pmmdef.log in the program folder.
void beginRun();
void Nollstall(Records& species, Ground& ground);
// The stand as it is, or five years on. Trees that reached breast height less than twelve years ago are beneath the
// model: they only grow older, and get their basal area from their stems when they have come so far. Throws
// std::runtime_error with the model's words.
void Berakna(Records& species, Ground& ground);
void BeraknaVolym(Records& species, Ground& ground); // volumes only, four times as fast
void Vaxa(Records& species, Ground& ground);
constexpr double youngestAge = 12; // years since breast height

// Everything that goes into the model and comes out of it, in vaxtmod.log in the program folder.
void Starta();
void Stoppa();
bool isLogging();
void Logga(const QString& text);

} // namespace PMMDef
