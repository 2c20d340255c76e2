// New identities for a property's stands, by nine methods. Works on a list alone; Renumbering.h carries it out.
#pragma once

#include "common/StandKey.h"

#include <vector>

enum class Numbering {
    ByHand,          // unchanged, to be edited
    FinalNumbers,    // without a stand number, to be filled in
    StandPlus,       // stand number plus a number
    ParcelPlus,      // parcel plus a number
    Coordinate10,    // stand number from its place, in squares of 10 m
    Coordinate100,   // the same, 100 m
    ParcelAndSquare, // parcel and stand number from its place, 100 m
    FromNorthWest,   // running numbers in strips from north to south, the first one eastwards, the next one back
    FromNorthEast    // the same, the first one westwards
};

struct NumberedStand {
    StandKey from, to;
    int x = 0, y = 0; // easting and northing in metres; both 0: unknown
    bool water = false;
};

struct NumberingChoice {
    Numbering method = Numbering::ByHand;
    int plus = 0;
    int stripWidth = 1000; // metres, above 0
    int first = 1;         // of the running numbers
};

// Sets `to` of every stand; they come in register order, `to` holds what the stand begins with. Layers and deviating
// parts follow their stand. What has no place is numbered last, or from 99999... downwards.
void numberStands(std::vector<NumberedStand>& stands, const NumberingChoice& choice);

// The key as it is stored: no part is empty, too long ones keep their last characters.
StandKey completeKey(const StandKey& key);
