// Segments by place, found in the order in which a plain walk over the lines would meet them: a hashed grid with a
// coarser level for each larger size of segment. Whoever numbers nodes leaves gaps, so that a node that is put in
// later gets a number between its neighbours' and the walk keeps its order.
#pragma once

#include "maplib/geom/GrowingList.h"
#include "maplib/geom/Node.h"

#include <QVarLengthArray>
#include <array>

class SegmentIndex {
public:
    struct Entry {
        quint64 order = 0;
        quint32 id =
            0; // the caller's: a line, or the node that starts the segment. With the order it names the segment
        Node a, b;
    };

    // `cell`: the size of the smallest ones, a power of two; about as large as the boxes that are asked for.
    explicit SegmentIndex(int cell = 64);

    // A segment that has moved or has been split is added once more, under the same name when it is the same. It is
    // found where it was as well: the caller looks at what the segment is now.
    void add(const Entry& segment);

    // Calls `found(entry)` for the segments whose boxes meet the box: in ascending order, each once, none missing.
    // False ends it. Segments may be added meanwhile; they are not found before the next call. Those before `from` are
    // left out.
    template <class Found> void near(const Box& box, Found found, quint64 from = 0) const {
        const Hits hits = entriesIn(box, from);
        for (const Entry& entry : hits)
            if (!found(entry))
                return;
    }

private:
    using Hits = QVarLengthArray<Entry, 64>;
    static constexpr int shiftStep = 2; // cells of a level are four times as large as those before
    static constexpr size_t levels = 17;
    static constexpr int blockBits = 3, blockSide = 1 << blockBits;

    static constexpr quint32 none = ~0u;

    // Of one cell. A segment lies in every cell that it may touch, four at most.
    struct Chunk {
        std::array<Entry, 4> entries;
        quint32 count, next;
    };
    // Neighbouring cells are kept together: the last chunk of each.
    using Block = std::array<quint32, blockSide * blockSide>;
    struct Slot {
        quint64 key = none; // `none`: free
        quint32 block = none;
    };
    struct Range {
        qint64 x0, y0, x1, y1;
        Range(const Box& box, int shift)
            : x0(box.x0 >> shift), y0(box.y0 >> shift), x1(box.x1 >> shift), y1(box.y1 >> shift) {}
    };

    static quint64 keyOf(size_t level, qint64 column, qint64 row); // of the block that holds the cell
    static size_t inBlock(qint64 column, qint64 row) {
        return size_t((row & (blockSide - 1)) << blockBits | (column & (blockSide - 1)));
    }
    size_t slotOf(quint64 key) const;
    quint32& cell(size_t level, qint64 column, qint64 row);
    const Hits& entriesIn(const Box& box, quint64 from) const;
    void collect(const Box& box, quint64 from, Hits& hits) const;
    int shiftOf(size_t level) const { return std::min(firstShift_ + int(level) * shiftStep, 31); }

    int firstShift_;
    GrowingList<Chunk> chunks_;
    GrowingList<Block> blocks_;
    std::vector<Slot> slots_{16}; // of the blocks
    std::array<bool, levels> used_{};
    // The last answer: where a line ends another begins, and the question is the same.
    struct Answer {
        Box box;
        quint64 from = 0;
        Hits hits;
    };
    mutable Answer last_;
};
