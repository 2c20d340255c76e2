// A digitizer tablet at the map window, in place of the mouse: its puck points, draws and chooses commands.
#pragma once

#include "maplib/geom/Node.h"

#include <optional>

class TVIEWFORM;
struct TabletInput;

class MapTablet {
public:
    explicit MapTablet(TVIEWFORM& window) : window_(window) {}
    ~MapTablet();
    bool use(bool on); // false after a message when there is none, and when it is left
    const std::optional<Node>& puck() const { return puck_; } // none while no tablet is in use
    bool mouseDraws() const;

private:
    void hear(const TabletInput& said);
    void left();
    bool isAtMap() const;

    TVIEWFORM& window_;
    std::optional<Node> puck_;
};
