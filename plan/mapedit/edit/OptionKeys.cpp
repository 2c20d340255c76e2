#include "plan/mapedit/edit/OptionKeys.h"

#include "maplib/state/RivData.h"

bool ToggleOptionKey(TDrawOptions& options, int letter) {
    const auto toggle = [](bool& option) {
        option = !option;
        return true;
    };
    const auto step = [](qint16& option) {
        option = qint16((option + 1) % 3);
        return true;
    };
    switch (letter) {
    case 'B':
        return toggle(options.widthsByMm);
    case 'D':
        return toggle(options.alternativeMenuFit);
    case 'F':
        return step(options.followMode);
    case 'G': { // off, on, on and locked
        const bool locked = options.grid && options.gridLocked;
        options.gridLocked = options.grid && !locked;
        options.grid = !locked;
        return true;
    }
    case 'I':
        return toggle(options.screenFit);
    case 'J':
        return toggle(options.beep);
    case 'K':
        return toggle(options.optionK);
    case 'L':
        return toggle(options.lengthsInKm);
    case 'O':
        return toggle(options.rightAngles);
    case 'R':
        return toggle(options.scrollAtEdge);
    case 'S':
        return step(options.searchScope);
    case 'U':
        return toggle(options.redrawModes);
    default:
        return false;
    }
}
