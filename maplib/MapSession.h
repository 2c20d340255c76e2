// What belongs to one open map: its projects and paths, map state, symbology, attribute definitions and the object
// store with its cursors. The map units (Lagra::..., DefFiler::... and the others) work on the current session. Another
// map is visited by making another session current for a scope; nothing is parked in files for that.
#pragma once

#include <cstddef>
#include <memory>
#include <vector>

class MapSession {
public:
    MapSession() = default;
    MapSession(const MapSession&) = delete;
    MapSession& operator=(const MapSession&) = delete;

    // The unit's own state in this session, made when it is first asked for: session().part<StoreState>().
    template <class Part> Part& part() {
        static const std::size_t slot = nextSlot();
        if (slot >= parts_.size())
            parts_.resize(slot + 1);
        if (!parts_[slot])
            parts_[slot] = std::make_shared<Part>();
        return *static_cast<Part*>(parts_[slot].get());
    }

private:
    static std::size_t nextSlot() {
        static std::size_t next = 0;
        return next++;
    }
    std::vector<std::shared_ptr<void>> parts_;
};

namespace MapSessions {
inline MapSession*& currentPointer() {
    static MapSession first;
    static MapSession* current = &first;
    return current;
}
} // namespace MapSessions

inline MapSession& session() {
    return *MapSessions::currentPointer();
}

// Makes another session current until the end of the scope.
class SessionScope {
public:
    explicit SessionScope(MapSession& other) : before_(MapSessions::currentPointer()) {
        MapSessions::currentPointer() = &other;
    }
    ~SessionScope() { MapSessions::currentPointer() = before_; }
    SessionScope(const SessionScope&) = delete;
    SessionScope& operator=(const SessionScope&) = delete;

private:
    MapSession* before_;
};
