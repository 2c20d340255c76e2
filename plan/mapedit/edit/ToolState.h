// What the drawing-tool window and the tools have chosen together: one for the program, kept while it runs.
#pragma once

#include "maplib/Codes.h"

#include <array>

struct ToolState {
    ObjectType kind = ObjectType::Line;    // of the objects that are worked on
    std::array<int, Codes::types> codes{}; // of new objects, a kind each

    struct Parallel {
        double width = 1; // mm on the map, from side to side
        int centre = -1;  // line code that the middle line gets; -1: there is none
    };
    std::array<Parallel, 4> parallels;
    double strokeLength = 1; // mm on the map, of perpendicular strokes

    int& code(ObjectType type) { return codes[size_t(type)]; }
    bool areas() const { return kind == ObjectType::Area; }
};

ToolState& toolState();
