#include "plan/mapedit/edit/ToolState.h"

ToolState& toolState() {
    static ToolState only;
    return only;
}

const AttributeRecords* ToolState::Current::attributes(ObjectType type) const {
    const auto of = [](auto ref) {
        const auto* object = mapStore().find(ref);
        return object ? &object->attributes : nullptr;
    };
    switch (type) {
    case ObjectType::Point:
        return of(point);
    case ObjectType::Line:
        return of(line);
    case ObjectType::Area:
        return of(area);
    case ObjectType::Text:
    case ObjectType::Symbol:
        break;
    }
    return of(text.group);
}

LetterStyle ToolState::Lettering::style() const {
    constexpr double rounding = 0.001; // 2.3 mm are 23 tenths
    return {quint8(2 + italic + 4 * bold + 8 * underline), quint8(height * 10 + rounding)};
}
