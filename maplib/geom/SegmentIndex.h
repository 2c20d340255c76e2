// Segments by place, found in the order in which a plain walk over the lines would meet them: a hashed grid with a
// coarser level for each larger size of segment. Whoever numbers nodes leaves gaps, so that a node that is put in
// later gets a number between its neighbours' and the walk keeps its order.
#pragma once

#include "maplib/geom/Node.h"

#include <QVarLengthArray>
#include <array>

class SegmentIndex {
public:
    struct Entry {
        quint64 order = 0; // names the segment, too
        quint32 id = 0;    // the caller's: a line, or the node that starts the segment
        Node a, b;
    };
    SegmentIndex();

    // A segment that has moved or has been split is added once more, with the same order when it is the same. The old
    // entry may still be found where the new one is not: the caller looks at what the segment is now.
    void add(const Entry& segment);
    void clear();

    // Calls `found(entry)` for the segments whose boxes meet the box: in ascending order, each once, none missing.
    // False ends it. Segments may be added meanwhile; they are not found before the next call.
    template <class Found> void near(const Box& box, Found found) const {
        Hits hits;
        collect(box, hits);
        for (const Entry& entry : hits)
            if (!found(entry))
                return;
    }

private:
    using Hits = QVarLengthArray<Entry, 24>;
    static constexpr quint32 none = ~0u;
    static constexpr int levels = 15, firstShift = 5, shiftStep = 2; // cells of 32, 128, 512 ... units

    struct Item {
        quint64 order;
        quint32 id, next; // in the same cell
        Node a, b;
    };
    struct Cell {
        quint64 key = 0; // 0: free
        quint32 first = none;
    };
    // Items never move: while they grow there is no second copy of them.
    static constexpr quint32 blockBits = 14, blockSize = 1u << blockBits;
    const Item& item(quint32 i) const { return blocks_[i >> blockBits][i & (blockSize - 1)]; }

    static quint64 keyOf(int level, qint64 column, qint64 row);
    size_t slotOf(quint64 key) const;
    void growCells();
    void collect(const Box& box, Hits& hits) const;

    std::vector<std::vector<Item>> blocks_;
    quint32 size_ = 0;
    std::vector<Cell> cells_;
    size_t usedCells_ = 0;
    std::array<Box, levels> corners_{}; // the first corners of each level's segments
};
