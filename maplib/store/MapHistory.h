// The way back: what the open map was before each of its last steps. A step is whatever has changed between two moments
// of rest, whoever has changed it, so no command needs to know of it. The steps share with the map all that they have
// in common. Copies of the session have none.
#pragma once

#include "maplib/geom/RivMath.h"
#include "maplib/store/MapStore.h"
#include "platform/base/Files.h"

#include <deque>

class MapHistory {
public:
    MapHistory() = default;
    MapHistory(const MapHistory&) = delete;
    MapHistory& operator=(const MapHistory&) = delete;

    // Another map, another program's file, or one that was changed together with the registers: from here on only.
    void begin();
    // What has changed since the last call is a step. Joined: a part of the step before, since nobody would want to
    // take it back alone. False: nothing has changed, or a MapStep is not over yet.
    bool settle(bool joined = false);
    quint32 lastStep() const { return undo_.empty() ? 0 : undo_.back().number; } // names it; 0: there is none

    std::optional<Box> undo(); // where to draw anew; none: no step is left
    std::optional<Box> redo();

    // The sheet, which is stored, is given away for a while ...
    struct Aside;
    std::shared_ptr<const Aside> aside();
    // ... and has been read again: the steps go on. What somebody has done to its file meanwhile is one of them,
    // unless he has given the map other units.
    void back(const Aside& aside);

private:
    friend class MapStep;
    struct State {
        StoredObjects objects;
        int textMode = 0;
    };
    struct Step {
        State before;
        quint32 number;
    };
    using Steps = std::deque<Step>;
    static constexpr size_t most = 50;

    static State current();
    bool note(bool joined);
    std::optional<Box> go(Steps& from, Steps& to);

    Steps undo_, redo_;
    State now_;
    quint64 revision_ = 0; // of the store, at the last look
    quint32 lastNumber_ = 0;
    int open_ = 0; // MapSteps
};

struct MapHistory::Aside {
    Steps undo, redo;
    State now;
    quint32 lastNumber;
    QString file;
    Files::Stamp stamp;
    PointD origin; // what its units mean
    double unitGround;
};

inline MapHistory& mapHistory() {
    return session().part<MapHistory>();
}

// What happens inside is one step, however often the map is at rest meanwhile. They nest.
class MapStep {
public:
    enum Begins { Now, WithLastChange }; // WithLastChange: what has changed since the program last waited belongs to it
    explicit MapStep(Begins begins = Now);
    ~MapStep();
    MapStep(const MapStep&) = delete;
    MapStep& operator=(const MapStep&) = delete;

private:
    MapHistory& history_;
};
