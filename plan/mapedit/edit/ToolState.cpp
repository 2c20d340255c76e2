#include "plan/mapedit/edit/ToolState.h"

ToolState& toolState() {
    static ToolState only;
    return only;
}

const AttributeRecords* ToolState::Current::attributes(ObjectType type) const {
    return visit(type, [](auto ref) {
        const auto* object = mapStore().find(ref);
        return object ? &object->attributes : nullptr;
    });
}

LetterStyle ToolState::Lettering::style() const {
    constexpr double rounding = 0.001; // 2.3 mm are 23 tenths
    return {quint8(2 + italic + 4 * bold + 8 * underline), quint8(height * 10 + rounding)};
}
