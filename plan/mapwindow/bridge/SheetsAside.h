// While somebody else changes the sheets' files the map window holds none: it stores what has been changed, gives the
// sheet back, and reads it again at the end of the scope, where it was looked at.
#pragma once

#include "plan/mapwindow/window/ViewMain.h"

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
    std::optional<std::pair<TActProjPara, TVIEWFORM::Place>> shown_;
    bool free_ = true;
};
