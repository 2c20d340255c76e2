#include "maplib/geom/SegmentIndex.h"

#include <bit>

namespace {

// Lines are added in their order: what lies in one cell is sorted already.
void sortNearlySorted(auto& entries) {
    const auto before = [](const SegmentIndex::Entry& p, const SegmentIndex::Entry& q) {
        return p.order != q.order ? p.order < q.order : p.id < q.id;
    };
    constexpr int few = 64;
    if (entries.size() > few)
        return std::sort(entries.begin(), entries.end(), before);
    for (qsizetype i = 1; i < entries.size(); ++i)
        if (before(entries[i], entries[i - 1])) {
            const SegmentIndex::Entry entry = entries[i];
            qsizetype at = i;
            for (; at > 0 && before(entry, entries[at - 1]); --at)
                entries[at] = entries[at - 1];
            entries[at] = entry;
        }
}

} // namespace

SegmentIndex::SegmentIndex(int cell) : firstShift_(std::bit_width(quint32(cell)) - 1) {}

quint64 SegmentIndex::keyOf(size_t level, qint64 column, qint64 row) {
    constexpr quint64 mask = (1u << 29) - 1;
    return quint64(level + 1) << 58 | (quint64(column >> blockBits) & mask) << 29 | (quint64(row >> blockBits) & mask);
}

size_t SegmentIndex::slotOf(quint64 key) const {
    const size_t mask = slots_.size() - 1;
    size_t slot = (key * 0x9e3779b97f4a7c15u >> 32) & mask;
    while (slots_[slot].key != none && slots_[slot].key != key)
        slot = (slot + 1) & mask;
    return slot;
}

quint32& SegmentIndex::cell(size_t level, qint64 column, qint64 row) {
    const quint64 key = keyOf(level, column, row);
    size_t slot = slotOf(key);
    if (slots_[slot].key == none) {
        if (blocks_.size() * 2 >= slots_.size()) {
            std::vector<Slot> old(slots_.size() * 2);
            old.swap(slots_);
            for (const Slot& used : old)
                if (used.key != none)
                    slots_[slotOf(used.key)] = used;
            slot = slotOf(key);
        }
        Block empty;
        empty.fill(none);
        slots_[slot] = {key, blocks_.push(empty)};
    }
    return blocks_[slots_[slot].block][inBlock(column, row)];
}

const SegmentIndex::Hits& SegmentIndex::entriesIn(const Box& box, quint64 from) const {
    if (last_.box != box || last_.from != from) {
        last_ = {box, from, {}};
        collect(box, from, last_.hits);
    }
    return last_.hits;
}

void SegmentIndex::add(const Entry& segment) {
    const Box box = Box::of(segment.a, segment.b);
    if (box.meets(last_.box))
        last_.box = {};
    const quint32 extent = quint32(std::max(qint64(box.x1) - box.x0, qint64(box.y1) - box.y0));
    const size_t level = size_t(std::max(0, (int(std::bit_width(extent)) - firstShift_ + shiftStep - 1) / shiftStep));
    const Range cells(box, shiftOf(level));
    used_[level] = true;
    for (qint64 row = cells.y0; row <= cells.y1; ++row)
        for (qint64 column = cells.x0; column <= cells.x1; ++column) {
            quint32& last = cell(level, column, row);
            if (last == none || chunks_[last].count == chunks_[last].entries.size())
                last = chunks_.push({{}, 0, last});
            Chunk& chunk = chunks_[last];
            chunk.entries[chunk.count++] = segment;
        }
}

void SegmentIndex::collect(const Box& box, quint64 from, Hits& hits) const {
    if (box.x0 > box.x1 || box.y0 > box.y1)
        return;
    const auto offer = [&](const Chunk& chunk) {
        for (quint32 i = chunk.count; i-- > 0;) // the newest first, as the chunks are
            if (const Entry& entry = chunk.entries[i];
                (std::min(entry.a.x, entry.b.x) <= box.x1) & (std::max(entry.a.x, entry.b.x) >= box.x0) &
                (std::min(entry.a.y, entry.b.y) <= box.y1) & (std::max(entry.a.y, entry.b.y) >= box.y0) &
                (entry.order >= from))
                hits.push_back(entry);
    };
    for (size_t level = 0; level < levels; ++level) {
        if (!used_[level])
            continue;
        const Range cells(box, shiftOf(level));
        const qint64 columns = cells.x1 - cells.x0 + 1, rows = cells.y1 - cells.y0 + 1;
        if (columns > qint64(chunks_.size()) / rows + 4) { // most of them would be empty
            hits.clear();
            for (quint32 i = 0; i < chunks_.size(); ++i)
                offer(chunks_[i]);
            break;
        }
        Slot block;
        for (qint64 row = cells.y0; row <= cells.y1; ++row)
            for (qint64 column = cells.x0; column <= cells.x1; ++column) {
                if (const quint64 key = keyOf(level, column, row); key != block.key)
                    block = {key, slots_[slotOf(key)].block};
                if (block.block != none)
                    for (quint32 i = blocks_[block.block][inBlock(column, row)]; i != none; i = chunks_[i].next)
                        offer(chunks_[i]);
            }
    }
    std::reverse(hits.begin(), hits.end());
    sortNearlySorted(hits);
    const auto same = [](const Entry& p, const Entry& q) { return p.order == q.order && p.id == q.id; };
    hits.erase(std::unique(hits.begin(), hits.end(), same), hits.end());
}
