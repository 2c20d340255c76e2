// While somebody else changes the sheets' files the map window holds none: it stores what has been changed, gives the
// sheet back, and reads it again at the end of the scope, where it was looked at.
#pragma once

#include "common/Project.h"
#include "maplib/geom/Node.h"

#include <optional>

class SheetsAside {
public:
    enum class Unsaved { Asks, Stores };
    explicit SheetsAside(Unsaved unsaved = Unsaved::Asks);
    ~SheetsAside();
    SheetsAside(const SheetsAside&) = delete;
    SheetsAside& operator=(const SheetsAside&) = delete;
    // False: what has been changed isn't stored, since the user doesn't want it or it has failed. Keep off the files.
    explicit operator bool() const { return free_; }

private:
    struct View {
        TActProjPara property;
        Box rectangle, seen;
        double unitsPerPixel = 1;
    };
    std::optional<View> shown_;
    bool free_ = true;
};
