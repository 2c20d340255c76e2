#include "platform/report/Pages.h"

#include <algorithm>

namespace {
constexpr Hundredths pageShort = 21000, pageLong = 29700, margin = 1200;
}

Hundredths Pages::width(bool landscape) {
    return (landscape ? pageLong : pageShort) - 2 * margin;
}

Hundredths Pages::bottom() const {
    return (landscape_ ? pageShort : pageLong) - margin - footHeight_;
}

void Pages::begin(bool landscape, Frame head, Frame foot) {
    sheets_.clear();
    landscape_ = landscape;
    head_ = std::move(head), foot_ = std::move(foot);
}

void Pages::beginPage(const std::shared_ptr<const Block>& heads) {
    if (!sheets_.empty())
        sheets_.back().pack();
    sheets_.emplace_back();
    if (count() == 1)
        footHeight_ = foot_(1, 1).height;
    at_ = margin;
    const auto putWhole = [this](const Block& part) { putPart(part, 0, part.sheet.marks(), 0, part.height); };
    putWhole(head_(count(), count()));
    headEnd_ = at_;
    if (heads)
        putWhole(*heads);
    top_ = at_;
}

void Pages::putPart(const Block& block, size_t from, size_t to, Hundredths top, Hundredths bottom) {
    sheets_.back().add(block.sheet, margin, at_ - top, from, to);
    at_ += bottom - top;
}

void Pages::put(const Block& block) {
    if (sheets_.empty() || (block.newPage && at_ > top_))
        beginPage(nullptr);
    // What is not long stays whole on the next page; a long part begins here and is parted.
    const Hundredths room = bottom() - headEnd_ - (block.heads ? block.heads->height : 0);
    if (at_ + block.height > bottom() && at_ > top_ && block.height <= room * 2 / 3)
        beginPage(block.heads);
    std::shared_ptr<const Block> heads = block.heads;
    Hundredths from = 0;
    size_t mark = 0, next = 0;
    while (at_ + block.height - from > bottom()) {
        const Block::Break* best = nullptr;
        for (size_t i = next; i < block.breaks.size() && at_ + block.breaks[i].y - from <= bottom(); ++i)
            if (block.breaks[i].y > from && (block.breaks[i].good || !best || !best->good))
                best = &block.breaks[i], next = i + 1;
        if ((!best || !best->good) && at_ > top_) { // perhaps on a page of its own
            next = size_t(std::count_if(block.breaks.begin(), block.breaks.end(),
                                        [&](const Block::Break& each) { return each.y <= from; }));
            beginPage(heads);
            continue;
        }
        if (!best)
            break; // higher than a page
        putPart(block, mark, best->mark, from, best->y);
        from = best->y, mark = best->mark, heads = best->heads;
        beginPage(heads);
    }
    putPart(block, mark, block.sheet.marks(), from, block.height);
}

void Pages::finish() {
    if (sheets_.empty())
        beginPage(nullptr);
    for (int page = 0; page < count(); ++page) {
        const Block foot = foot_(page + 1, count());
        sheets_[size_t(page)].add(foot.sheet, margin, bottom() + footHeight_ - foot.height);
        sheets_[size_t(page)].pack();
    }
}
