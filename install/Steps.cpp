#include "install/Builder.h"

const std::vector<Step> steps{
    {"filer", "settings, lists and other text files", Steps::files},
    {"typsnitt", "stroke font, letter widths, font files", Steps::fonts},
    {"symboler", "symbol library", Steps::symbols},
    {"manér", "symbology", Steps::symbology},
    {"definitioner", "RIVDEF.DAT", Steps::definitions},
    {"register", "code registers and lists", Steps::registers},
    {"fastighet", "sample property", Steps::property},
    {"kartor", "sample map and map template", Steps::maps},
};
