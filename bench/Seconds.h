// How long a piece of work takes. The clock is for what waits for other programs: a busy machine makes it longer.
#pragma once

#include <algorithm>
#include <chrono>
#include <ctime>

inline double seconds(const auto& work) {
    const auto from = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - from).count();
}

// The fastest of several times.
inline double seconds(int times, const auto& work) {
    double best = 1e9;
    for (int i = 0; i < times; ++i)
        best = std::min(best, seconds(work));
    return best;
}

// The fastest too, on all cores together, and of this program alone, whatever else the machine does.
inline double processorSeconds(int times, const auto& work) {
    double best = 1e9;
    for (int i = 0; i < times; ++i) {
        const std::clock_t start = std::clock();
        work();
        best = std::min(best, double(std::clock() - start) / CLOCKS_PER_SEC);
    }
    return best;
}

inline double processorSeconds(const auto& work) {
    return processorSeconds(1, work);
}
