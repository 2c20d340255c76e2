// What tools show over the map while they work: drawing calls for a Sketch.
//
//     io.show(Sketch([&] { Preview::line(code, line); Preview::mark(found); }));
#pragma once

#include "maplib/store/MapObjects.h"

namespace Preview {

// As the object will stand there.
void line(int code, const Line& line);
void area(int code, const Area& area);

// An object or a place that the tool has found: a signal colour with a light edge, seen on any ground, and as wide at
// every enlargement.
void mark(const Line& line);
void mark(const Area& area);
void mark(Node at);
void handle(Node at, bool large = true); // a place that can be taken hold of
void erased(Node at);                    // what lies there doesn't count any more
void erased(int code, const Line& line); // as wide as it is drawn

} // namespace Preview
