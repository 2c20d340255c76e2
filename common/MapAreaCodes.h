// The map's area codes that carry a meaning for a plan: the stand calculation writes them into stands, the forest map
// moves stand areas to them, and the symbology gives each its colour or pattern. One list for all three.
#pragma once

namespace MapAreaCodes {

// Patterns laid over a stand's colour.
constexpr int broadleafDominance = 40;
constexpr int nobleBroadleaves = 41; // "ädellöv enl. lag"
constexpr int noPattern = 42;
constexpr int careProduction = 43; // PF: production with more consideration
constexpr int careManaged = 44;    // NS: conservation with care
constexpr int careUntouched = 45;  // NO: left untouched
constexpr int keyHabitat = 46;
constexpr int layerOver = 47;  // seed trees, "ÖF"
constexpr int layerUnder = 48; // undergrowth, "UB"

constexpr int selection = 91; // what a selection is coloured with unless another colour is chosen

// Land-use theme. Forest by species group (0 pine, 1 spruce, 2 other broadleaves, 3 lodgepole pine, 4 oak, 5 beech,
// 6 birch) and stage (0 younger, 1 middle, 2 older); bare land; other land by its land-use code 1 to 14.
constexpr int forest = 100; // where species have no colours of their own
constexpr int species(int group, int stage) {
    return 101 + group * 3 + stage;
} // 101 to 121
constexpr int bareLand = 122;
constexpr int landUse(int code) {
    return 130 + code;
} // 131 to 144

// Measure theme. A budget colours a measure by when it is due: its code + 1 first, the code, and its code - 1 last; so
// every third code is a measure and its neighbours belong to it.
constexpr int measure(int kind) {
    return 151 + kind * 3;
} // kind 0 to 14: 151 to 193, neighbours 150 to 194
constexpr int measureKinds = 15;
// What each kind holds, by the measure class (ATGKLASS, 0 to 30).
constexpr int measureKind(int measureClass) {
    constexpr int kinds[31] = {-1, 0,  1,  2,  3, 4,  5,  6,  6,  6,  6,  7,  8,  8,  8, 9,
                               9,  10, 11, 11, 6, 12, 13, 13, 13, 14, 13, 14, 13, 14, 14};
    return measureClass >= 0 && measureClass < 31 ? kinds[measureClass] : -1;
}
// The legend's and the symbology's names for the kinds.
constexpr const char* measureKindName[measureKinds] = {"Första gallring",
                                                       "Gallring",
                                                       "Föryngringsavverkning",
                                                       "Avverkning överståndare",
                                                       "Hyggesrensning",
                                                       "Markberedning",
                                                       "Föryngring",
                                                       "Plantskydd",
                                                       "Röjning",
                                                       "Gödsling",
                                                       "Dikning",
                                                       "Stamkvistning",
                                                       "Hyggesfri avverkning",
                                                       "Naturvård",
                                                       "Övrig åtgärd"};

} // namespace MapAreaCodes
