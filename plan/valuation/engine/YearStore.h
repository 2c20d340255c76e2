// What a run gathers by year and code, and the intervals that it is told of in. What a stand adds counts when it is
// kept. Money is ten-thousandths of a krona, incomes positive, costs negative; years count from the plan year.
#pragma once

#include "common/records/ValuationRecords.h"
#include "plan/valuation/data/ValuationSettings.h"

#include <cmath>
#include <stdexcept>
#include <vector>

constexpr int runYears = 512; // no stand is carried further than age 500

inline qint64 toAmount(double kronor) {
    return std::llrint(kronor * 10000);
}
inline float toKronor(qint64 amount) {
    return float(double(amount) / 10000);
}

template <class Entry> class YearStore {
public:
    explicit YearStore(int codes) : codes_(codes), entries_(size_t(runYears) * size_t(codes)) {}
    void add(int year, int code, const Entry& entry) {
        if (year < 0 || year >= runYears || code < 0 || code >= codes_)
            throw std::runtime_error("Koden " + std::to_string(code) + " är för stor för att redovisas.");
        added_.push_back({placeOf(year, code), entry});
    }
    void keep() {
        for (const auto& [place, entry] : added_)
            entries_[place] += entry;
        added_.clear();
    }
    void forget() { added_.clear(); }
    const Entry& at(int year, int code) const { return entries_[placeOf(year, code)]; }
    // Codes with anything in the years 0 to `last`, ascending.
    std::vector<int> usedCodes(int last) const {
        std::vector<int> used;
        for (int code = 0; code < codes_; ++code)
            for (int year = 0; year <= std::min(last, runYears - 1); ++year)
                if (at(year, code).used) {
                    used.push_back(code);
                    break;
                }
        return used;
    }
    Entry sum(int from, int years, int code) const {
        Entry total;
        for (int year = from; year < std::min(from + years, runYears); ++year)
            total += at(year, code);
        return total;
    }

private:
    size_t placeOf(int year, int code) const { return size_t(year) * size_t(codes_) + size_t(code); }
    int codes_;
    std::vector<Entry> entries_;
    std::vector<std::pair<size_t, Entry>> added_; // by the stand that is being valued
};

struct Interval {
    int start, years;
};
// Short ones for ten years, then longer ones; the last one begins after the time that is told of.
std::vector<Interval> intervalsOf(const ValuationSettings& settings);

using ResultRows = std::vector<Resvarde>;
// A row with its key and texts; all figures 0.
Resvarde resultRow(int type, int group, int number, int option, const QString& label1, const QString& label2 = {});
