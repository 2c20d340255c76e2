// What an export calls the map's codes, and which of them go out: the code translation files "Sd" and, for the styles
// of MapInfo, "Sm".
#pragma once

#include "rivycmd/exchange/ExchangeObject.h"

#include <array>

class CodeNames {
public:
    struct Entry {
        QString name, second; // empty: none
        bool selected = true;
    };
    // Points are moved and turned on their way out.
    struct PointExtra {
        double east = 0, north = 0; // millimetres on the map
        double size = 0;            // in place of that in attribute lines, when positive
        double angle = 0;           // degrees
    };

    bool read(const QString& path); // false when the file cannot be read; everything is without a name before it

    const Entry& of(ObjectType type, int code) const { return entries_[std::size_t(type)][std::size_t(code)]; }
    const Entry& ofGap(int code) const { return entries_[gaps][std::size_t(code)]; }
    const Entry& of(const ExchangeObject& object) const {
        return object.gap ? ofGap(object.code) : of(object.source, object.code);
    }
    const PointExtra& extra(int pointCode) const { return extras_[std::size_t(pointCode)]; }

private:
    static constexpr std::size_t gaps = 5;
    void readLine(const QString& line, const QString& second, bool splitNames);
    std::array<std::array<Entry, 400>, 6> entries_;
    std::array<PointExtra, 200> extras_{};
};
