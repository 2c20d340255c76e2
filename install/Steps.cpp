#include "install/Builder.h"

const std::vector<Step> steps{
    {"settings, lists and other text files", Steps::files},
    {"stroke font, letter widths, font files", Steps::fonts},
    {"symbol library", Steps::symbols},
    {"symbology", Steps::symbology},
    {"names and styles of the codes in other programs", Steps::exchangeTables},
    {"RIVDEF.DAT", Steps::definitions},
    {"code registers and lists", Steps::registers},
    {"report files and company logos", Steps::reports},
    {"sample property", Steps::property},
    {"valuation templates, the sample valued", Steps::valuation},
    {"sample map and map template", Steps::maps},
};
