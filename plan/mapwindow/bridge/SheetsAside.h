// While somebody else changes the sheets' files the map window holds none: it stores what has been changed, gives the
// sheet back, and reads it again at the end of the scope, where it was looked at. What they do to it is one step to
// take back.
#pragma once

#include "maplib/store/MapHistory.h"
#include "plan/mapwindow/window/ViewMain.h"

class SheetsAside {
public:
    enum class Unsaved { Asks, Stores }; // `Stores` is for what changes the stands' keys, too
    explicit SheetsAside(Unsaved unsaved = Unsaved::Asks);
    ~SheetsAside();
    SheetsAside(const SheetsAside&) = delete;
    SheetsAside& operator=(const SheetsAside&) = delete;
    // False: what has been changed isn't stored, since the user doesn't want it or it has failed. Keep off the files.
    explicit operator bool() const { return free_; }

private:
    std::optional<std::pair<TActProjPara, TVIEWFORM::Place>> shown_;
    std::shared_ptr<const MapHistory::Aside> steps_; // none: stands get new keys, and nothing before can be taken back
    bool free_ = true;
};
