// Object types of the map and how many codes each has; a selection of codes that drawing, checks, export and the
// selection forms share.
#pragma once

#include <QtGlobal>
#include <array>

enum class ObjectType : quint8 { Point = 0, Line = 1, Area = 2, Text = 3, Symbol = 4 };

namespace Codes {
constexpr int types = 5;
constexpr std::array<int, types> count{200, 400, 200, 200, 100};
constexpr int of(ObjectType type) {
    return count[int(type)];
}
constexpr bool valid(ObjectType type, int code) {
    return code >= 0 && code < of(type);
}
} // namespace Codes

struct TKodSelektering {
    std::array<std::array<bool, 400>, Codes::types> codes{}; // only the first Codes::count[type] are used
    // Kept with the selection for the user's list of types; whether a code is selected is its own flag alone.
    std::array<bool, Codes::types> types{};

    bool selected(ObjectType type, int code) const { return Codes::valid(type, code) && codes[int(type)][code]; }
    void setAll(bool on) {
        for (auto& type : codes)
            type.fill(on);
        types.fill(on);
    }
    friend bool operator==(const TKodSelektering&, const TKodSelektering&) = default;
};
