// The GPS receiver at the map window: a mark where it is, how many satellites it sees, and its way as a line.
#pragma once

#include "plan/mapwindow/window/GpsTrace.h"

class QLabel;
class TVIEWFORM;

class MapGps {
public:
    MapGps(TVIEWFORM& window, QLabel& satellites);
    ~MapGps();
    void follow(bool on); // says so when there is none
    void trace(bool on);
    bool tracing() const { return trace_.on(); }

private:
    TVIEWFORM& window_;
    QLabel& satellites_;
    GpsTrace trace_;
};
