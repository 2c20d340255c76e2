// Segments by place, sorted once into a hashed grid: for many that stay, where it is several times as fast as a
// SegmentIndex. Those of a larger size lie in a coarser level.
#pragma once

#include "maplib/geom/Node.h"

#include <QVarLengthArray>
#include <array>
#include <bit>

class SegmentGrid {
public:
    using Ids = QVarLengthArray<quint32, 64>;

    // `cell`: the size of the smallest ones, a power of two.
    explicit SegmentGrid(int cell) : firstShift_(std::bit_width(quint32(cell)) - 1) {}

    // `walk(add)` calls add(id, box) for each segment, in ascending order of the numbers. It is called twice.
    // `count`: about how many there are.
    template <class Walk> void build(size_t count, Walk walk) {
        start(count);
        walk([&](quint32, const Box& box) { eachCell(box, [&](quint32& end) { ++end; }); });
        makeRoom();
        walk([&](quint32 id, const Box& box) { eachCell(box, [&](quint32& end) { entries_[end++] = {box, id}; }); });
    }

    // The segments from `first` on whose boxes meet the box, ascending, each once.
    void find(const Box& box, quint32 first, Ids& found) const;

private:
    static constexpr int shiftStep = 2; // cells of a level are four times as large as those before
    static constexpr int levels = 17;
    struct Entry {
        Box box;
        quint32 id;
    };
    struct Range {
        qint64 x0, y0, x1, y1;
        Range(const Box& box, int shift)
            : x0(box.x0 >> shift), y0(box.y0 >> shift), x1(box.x1 >> shift), y1(box.y1 >> shift) {}
    };
    int shiftOf(int level) const { return std::min(firstShift_ + level * shiftStep, 31); }
    // Neighbouring cells lie together; far ones may share a place.
    size_t placeOf(int level, qint64 column, qint64 row) const {
        constexpr int bits = 3, mask = (1 << bits) - 1;
        const quint64 block = (quint64(column >> bits) * 0x9e3779b97f4a7c15u) ^
                              (quint64(row >> bits) * 0xc2b2ae3d27d4eb4fu) ^ (quint64(level) << 59);
        return ((block ^ block >> 29) * 0xbf58476d1ce4e5b9u >> 32 << 2 * bits |
                quint64((row & mask) << bits | (column & mask))) &
               (ends_.size() - 1);
    }
    template <class Work> void eachCell(const Box& box, Work work) {
        const quint32 extent = quint32(std::max(qint64(box.x1) - box.x0, qint64(box.y1) - box.y0));
        const int level = std::max(0, (int(std::bit_width(extent)) - firstShift_ + shiftStep - 1) / shiftStep);
        used_[size_t(level)] = true;
        const Range cells(box, shiftOf(level));
        for (qint64 row = cells.y0; row <= cells.y1; ++row)
            for (qint64 column = cells.x0; column <= cells.x1; ++column)
                work(ends_[placeOf(level, column, row)]);
    }
    void start(size_t count);
    void makeRoom();

    int firstShift_;
    std::vector<quint32> ends_; // of each cell's entries; they begin where those of the cell before end
    std::vector<Entry> entries_;
    std::array<bool, levels> used_{};
};
