// Puts a drawing unit's state back at the end of a block: `const StateScope<RitaText::state> keep;`
#pragma once

#include <type_traits>
#include <utility>

template <auto unit> class StateScope {
public:
    StateScope() : kept_(unit()) {}
    ~StateScope() { unit() = std::move(kept_); }
    StateScope(const StateScope&) = delete;
    StateScope& operator=(const StateScope&) = delete;

private:
    std::remove_reference_t<decltype(unit())> kept_;
};
