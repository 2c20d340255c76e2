// How many stands one core carries forward in a second, beside how many logarithms it takes in the same time.
#include "vaxtmod/vaxtmod.h"

#include <chrono>
#include <cmath>
#include <cstdio>

int main() {
    using Clock = std::chrono::steady_clock;
    const auto seconds = [](Clock::time_point from) {
        return std::chrono::duration<double>(Clock::now() - from).count();
    };
    constexpr int rounds = 300000;

    TPmmTradslag start[VAXTMOD_SPECIES] = {};
    TPmmYta yta = {};
    NOLLAVAR(start, &yta);
    yta.latitud = 57;
    for (auto& si : yta.si)
        si.tal = 260;
    start[0].grundyta = 12, start[0].stamantal = 500, start[0].abrh = 40;
    start[1].grundyta = 14, start[1].stamantal = 800, start[1].abrh = 35;
    start[2].grundyta = 3, start[2].stamantal = 250, start[2].abrh = 30;

    auto from = Clock::now();
    double sum = 0;
    for (int i = 0; i < rounds; ++i) {
        TPmmTradslag species[VAXTMOD_SPECIES];
        for (int s = 0; s < VAXTMOD_SPECIES; ++s)
            species[s] = start[s];
        UPPDATEVAR(species, &yta, 1, 0);
        sum += species[1].volym;
    }
    const double calls = rounds / seconds(from);

    from = Clock::now();
    for (int i = 1; i <= rounds * 10; ++i)
        sum += std::log(double(i));
    const double logs = rounds * 10 / seconds(from);

    std::printf("UPPDATEVAR: %.0f calls a second; one costs as much as %.0f logarithms (checksum %.0f)\n", calls,
                logs / calls, sum);
}
