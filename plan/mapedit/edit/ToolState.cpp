#include "plan/mapedit/edit/ToolState.h"

ToolState& toolState() {
    static ToolState only;
    return only;
}

LetterStyle ToolState::Lettering::style() const {
    constexpr double rounding = 0.001; // 2.3 mm are 23 tenths
    return {quint8(2 + italic + 4 * bold + 8 * underline), quint8(height * 10 + rounding)};
}
