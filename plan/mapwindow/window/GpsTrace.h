// "Spåra med linje": the way of a GPS receiver becomes a line of the map while it is walked.
#pragma once

#include "maplib/store/MapStore.h"

class GpsTrace {
public:
    bool on() const { return on_; }
    void start() { on_ = true; }
    void finish(); // smooths the line; the next place begins another one
    // Places outside the sheet are passed over, and those that are less than two metres from the last.
    void add(Node at);

private:
    bool on_ = false;
    Ref<Line> line_;
    Node last_;
    quint64 step_ = 0; // in the map's history
};
