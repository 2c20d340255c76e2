#include "maplib/geom/SegmentGrid.h"

void SegmentGrid::start(size_t count) {
    ends_.assign(std::bit_ceil(std::max<size_t>(count, 64)), 0);
    entries_.clear();
    used_ = {};
}

// From how many entries a cell has to where they begin; filling them in moves that to their end.
void SegmentGrid::makeRoom() {
    quint32 sum = 0;
    for (quint32& end : ends_)
        sum += std::exchange(end, sum);
    entries_.resize(sum);
}

void SegmentGrid::find(const Box& box, quint32 first, Ids& found) const {
    if (box.x0 > box.x1 || box.y0 > box.y1)
        return;
    // Without a branch: which of them meet the box cannot be foretold.
    const auto offer = [&](quint32 from, quint32 to) {
        qsizetype count = found.size();
        found.resize(count + to - from);
        for (; from < to; ++from) {
            const Entry& entry = entries_[from];
            found[count] = entry.id;
            count += (entry.box.x0 <= box.x1) & (entry.box.x1 >= box.x0) & (entry.box.y0 <= box.y1) &
                     (entry.box.y1 >= box.y0) & (entry.id >= first);
        }
        found.resize(count);
    };
    for (int level = 0; level < levels; ++level) {
        if (!used_[size_t(level)])
            continue;
        const Range cells(box, shiftOf(level));
        if (cells.x1 - cells.x0 + 1 > qint64(ends_.size()) / (cells.y1 - cells.y0 + 1)) { // most would be empty
            found.clear();
            offer(0, quint32(entries_.size()));
            break;
        }
        for (qint64 row = cells.y0; row <= cells.y1; ++row)
            for (qint64 column = cells.x0; column <= cells.x1; ++column) {
                const size_t place = placeOf(level, column, row);
                offer(place == 0 ? 0 : ends_[place - 1], ends_[place]);
            }
    }
    // Each cell's are in order already.
    constexpr int few = 64;
    if (found.size() > few)
        std::sort(found.begin(), found.end());
    else
        for (qsizetype i = 1; i < found.size(); ++i)
            for (qsizetype at = i; at > 0 && found[at] < found[at - 1]; --at)
                std::swap(found[at], found[at - 1]);
    found.erase(std::unique(found.begin(), found.end()), found.end());
}
