// What belongs to one open map: its projects and paths, map state, symbology, attribute definitions and the object
// store. The map units (mapStore(), DefFiler::... and the others) work on the current session. Another map is visited
// by making another session current for a scope; nothing is parked in files for that.
//
// Each thread has a current session of its own. Several threads may draw one session while none changes it.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <type_traits>
#include <vector>

class MapSession {
public:
    MapSession() = default;
    MapSession(const MapSession&) = delete;
    MapSession& operator=(const MapSession&) = delete;

    // The unit's own state in this session, made when it is first asked for: session().part<StoreState>().
    template <class Part> Part& part() {
        static const std::size_t slot = nextSlot();
        void* made = parts_.at(slot).load(std::memory_order_acquire);
        return *static_cast<Part*>(made ? made : make<Part>(slot));
    }

    // The map as it is now, to be drawn while this one goes on changing. Parts that can be copied are; the others (the
    // lock of its file, indexes) begin anew.
    std::shared_ptr<MapSession> copy() {
        auto other = std::make_shared<MapSession>();
        const std::lock_guard lock(making_);
        for (std::size_t slot = 0; slot < parts_.size(); ++slot)
            if (const void* part = parts_[slot].load(std::memory_order_relaxed); part && copies_[slot]) {
                other->owned_.push_back(copies_[slot](part));
                other->copies_[slot] = copies_[slot];
                other->parts_[slot].store(other->owned_.back().get(), std::memory_order_release);
            }
        return other;
    }

private:
    using Copy = std::shared_ptr<void> (*)(const void* part);
    static std::size_t nextSlot() {
        static std::atomic<std::size_t> next = 0;
        return next++;
    }
    template <class Part> void* make(std::size_t slot) {
        const std::lock_guard lock(making_);
        if (void* made = parts_[slot].load(std::memory_order_relaxed))
            return made;
        auto part = std::make_shared<Part>();
        if constexpr (std::is_copy_constructible_v<Part>)
            copies_[slot] = [](const void* made) -> std::shared_ptr<void> {
                return std::make_shared<Part>(*static_cast<const Part*>(made));
            };
        parts_[slot].store(part.get(), std::memory_order_release);
        owned_.push_back(std::move(part));
        return owned_.back().get();
    }

    std::array<std::atomic<void*>, 64> parts_{};
    std::array<Copy, 64> copies_{};
    std::recursive_mutex making_; // a part may ask for another while it is made
    std::vector<std::shared_ptr<void>> owned_;
};

namespace MapSessions {
inline MapSession*& currentPointer() {
    static MapSession first;
    thread_local MapSession* current = &first;
    return current;
}
} // namespace MapSessions

inline MapSession& session() {
    return *MapSessions::currentPointer();
}

// Makes another session current for this thread until the end of the scope.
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
