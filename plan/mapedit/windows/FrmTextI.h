// The dialog in which a text is written over several lines, with its name in the register; in a map of place names also
// its record there.
#pragma once

#include "plan/mapedit/edit/PlaceName.h"

class QWidget;

struct TextEntry {
    bool existing = false; // a text of the map is changed; the user may make a new one of it
    QString group, text;   // lines are parted as the text's code wants it
    PlaceName::Record record{};
    int placements = 0; // of the existing text's group
};

namespace FrmTextI {
bool EditTexts(TextEntry& entry, int code, QWidget* parent); // only OK changes the entry
}
