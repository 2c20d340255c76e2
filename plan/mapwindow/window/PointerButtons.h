// What a press of the mouse means to a tool: the colours of a digitizer puck's buttons. A gesture is judged at its
// first release, by all buttons that went down in it.
#pragma once

#include "maplib/draw/ToolIo.h"

#include <Qt>
#include <optional>

struct PointerButton {
    ToolInput::Button button = ToolInput::White;
    bool yellow = false; // the end
    friend bool operator==(const PointerButton&, const PointerButton&) = default;
};

inline std::optional<PointerButton> twoButtonMouse(Qt::MouseButton released, Qt::KeyboardModifiers keys) {
    constexpr PointerButton end{ToolInput::Red, true};
    switch (released) {
    case Qt::LeftButton:
        return keys & Qt::ControlModifier ? PointerButton{ToolInput::Red}
               : keys & Qt::ShiftModifier ? end
                                          : PointerButton{};
    case Qt::MiddleButton:
        return PointerButton{ToolInput::Red};
    case Qt::RightButton:
        return PointerButton{keys & Qt::ControlModifier ? ToolInput::Green : ToolInput::Blue};
    default:
        return {};
    }
}

inline std::optional<PointerButton> threeButtonMouse(Qt::MouseButton released, Qt::MouseButtons held) {
    constexpr PointerButton end{ToolInput::Red, true}, blue{ToolInput::Blue};
    const bool left = held & Qt::LeftButton, middle = held & Qt::MiddleButton, right = held & Qt::RightButton;
    switch (released) {
    case Qt::LeftButton:
        return middle ? std::optional(blue) : right ? std::nullopt : std::optional(PointerButton{});
    case Qt::MiddleButton:
        return left ? blue : right ? end : PointerButton{ToolInput::Red};
    case Qt::RightButton:
        return middle ? std::optional(end) : left ? std::nullopt : std::optional(PointerButton{ToolInput::Green});
    default:
        return {};
    }
}
