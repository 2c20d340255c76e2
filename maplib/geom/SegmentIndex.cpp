#include "maplib/geom/SegmentIndex.h"

#include <bit>

SegmentIndex::SegmentIndex() : cells_(64) {}

void SegmentIndex::clear() {
    *this = {};
}

quint64 SegmentIndex::keyOf(int level, qint64 column, qint64 row) {
    constexpr quint64 mask = (1u << 29) - 1;
    return quint64(level + 1) << 58 | (quint64(column) & mask) << 29 | (quint64(row) & mask);
}

size_t SegmentIndex::slotOf(quint64 key) const {
    const size_t mask = cells_.size() - 1;
    size_t slot = (key * 0x9e3779b97f4a7c15u >> 20) & mask;
    while (cells_[slot].key != 0 && cells_[slot].key != key)
        slot = (slot + 1) & mask;
    return slot;
}

void SegmentIndex::growCells() {
    std::vector<Cell> old(cells_.size() * 2);
    old.swap(cells_);
    for (const Cell& cell : old)
        if (cell.key != 0)
            cells_[slotOf(cell.key)] = cell;
}

void SegmentIndex::add(const Entry& segment) {
    const Box box = Box::of(segment.a, segment.b);
    // A segment is kept in one cell, that of its least corner, and reaches into the next one at most.
    const quint32 extent = quint32(std::max(qint64(box.x1) - box.x0, qint64(box.y1) - box.y0));
    const int level = std::max(0, (int(std::bit_width(extent)) - firstShift + shiftStep - 1) / shiftStep);
    const int shift = firstShift + level * shiftStep;
    corners_[size_t(level)].add({box.x0, box.y0});
    if (usedCells_ * 2 > cells_.size())
        growCells();
    const quint64 key = keyOf(level, qint64(box.x0) >> shift, qint64(box.y0) >> shift);
    Cell& cell = cells_[slotOf(key)];
    usedCells_ += cell.key == 0;
    cell.key = key;
    if (size_ % blockSize == 0)
        blocks_.emplace_back().reserve(blockSize);
    blocks_.back().push_back({segment.order, segment.id, cell.first, segment.a, segment.b});
    cell.first = size_++;
}

void SegmentIndex::collect(const Box& box, Hits& hits) const {
    QVarLengthArray<quint32, 24> found;
    const auto offer = [&](quint32 i) {
        const Item& item = this->item(i);
        if (Box::of(item.a, item.b).meets(box))
            found.push_back(i);
    };
    for (int level = 0; level < levels; ++level) {
        const Box& corners = corners_[size_t(level)];
        const int shift = firstShift + level * shiftStep;
        const qint64 reach = (qint64(1) << shift) - 1;
        const qint64 x0 = std::max<qint64>(box.x0 - reach, corners.x0) >> shift,
                     y0 = std::max<qint64>(box.y0 - reach, corners.y0) >> shift,
                     x1 = std::min<qint64>(box.x1, corners.x1) >> shift,
                     y1 = std::min<qint64>(box.y1, corners.y1) >> shift;
        if (x0 > x1 || y0 > y1)
            continue;
        if ((x1 - x0 + 1) > qint64(size_) / (y1 - y0 + 1)) { // most of them would be empty
            found.clear();
            for (quint32 i = 0; i < size_; ++i)
                offer(i);
            break;
        }
        for (qint64 column = x0; column <= x1; ++column)
            for (qint64 row = y0; row <= y1; ++row)
                for (quint32 i = cells_[slotOf(keyOf(level, column, row))].first; i != none; i = item(i).next)
                    offer(i);
    }
    // Of what was added more than once the last counts.
    std::sort(found.begin(), found.end(), [this](quint32 a, quint32 b) {
        return item(a).order != item(b).order ? item(a).order < item(b).order : a > b;
    });
    for (const quint32 i : found)
        if (const Item& item = this->item(i); hits.isEmpty() || hits.back().order != item.order)
            hits.push_back({item.order, item.id, item.a, item.b});
}
