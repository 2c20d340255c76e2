// What lies under the pointer, of the codes that are seen and that the user's search scope allows. A search remembers
// nothing: who wants to go on to the next object at the same place gives it the steps that he has taken.
#pragma once

#include "maplib/store/MapStore.h"

#include <span>

namespace MapSearch {

// The two hits before are passed by; after a second one, or when nothing was left, the first may come again. What lies
// equally near comes in another order each time.
template <class T> struct Steps {
    T first{}, second{};
    int taken = 0;

    bool skips(const T& hit) const { return hit == first || hit == second; }
    void record(const T& hit) {
        ++taken;
        if (first == T{} || hit == T{} || second != T{}) {
            first = hit;
            second = {};
        } else {
            second = hit;
        }
    }
};

// ---- lines and boundaries ----
struct FoundLine {
    int code = -1;
    LineRef line; // or the ring of an area

    explicit operator bool() const { return code >= 0; }
    Ref<Area> area() const { return line.area; }
};
using LineSteps = Steps<LineRef>;
struct NearLine {
    int chosen = 0;                                     // the code that the user works with: it goes first
    int from = 0, to = Codes::of(ObjectType::Line) - 1; // of lines
    int step = 3;                                       // map units: short segments are measured so closely
    LineRef except = {};
};
FoundLine lineAt(Node at, const NearLine& near, LineSteps* steps = nullptr);
FoundLine ringAt(Node at, const NearLine& near, LineSteps* steps = nullptr);
// `chosen` is a line's code, `chosenArea` an area's.
FoundLine lineOrRingAt(Node at, const NearLine& near, int chosenArea, LineSteps* steps = nullptr);

// The line with an end moved to where it meets the line that it nearly reaches. `at` is the end and `node` starts its
// segment. Empty when that is no end, or when no line is near.
Nodes connectedEnd(Ref<Line> line, int code, int node, Node at);

// ---- areas by a place inside ----
struct FoundArea {
    int code = -1;
    Ref<Area> area;

    explicit operator bool() const { return code >= 0; }
};
Ref<Area> areaAround(int code, Node at); // of one code
struct AreaSteps {
    std::array<Ref<Area>, 2> passed;
    Ref<Area> except;
};
FoundArea areaAround(Node at, AreaSteps* steps = nullptr);

// ---- points and texts ----
struct FoundPoint {
    int code = -1;
    Ref<PointObject> point;

    explicit operator bool() const { return code >= 0; }
};
using PointSteps = Steps<Ref<PointObject>>;
FoundPoint pointAt(Node at, int chosen, PointSteps* steps = nullptr);

struct FoundText {
    int code = -1;
    TextRef text;
    Node at; // its nearest place: the beginning, the end or the anchor

    explicit operator bool() const { return code >= 0; }
};
using TextSteps = Steps<TextRef>;
FoundText textAt(Node at, ObjectType type, TextSteps* steps = nullptr);

// ---- how far the pointer reaches ----
void setReach(int unitsPerPixel); // follows the view's scale
int snapDistance();               // 10 pixels in map units
bool close(Node a, Node b);       // they count as one place

} // namespace MapSearch
