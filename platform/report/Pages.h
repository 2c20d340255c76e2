// Blocks become a report's pages: whole where that is possible, else parted where they allow it. On every page stand a
// head, the column heads of what goes on there, and a foot.
#pragma once

#include "platform/report/Block.h"

class Pages {
public:
    using Frame =
        std::function<Block(int page, int pages)>; // of a page, from 1; how many there are is known at the end

    static Hundredths width(bool landscape); // between the margins

    void begin(bool landscape, Frame head, Frame foot);
    void put(const Block& block);
    void finish(); // at least one page
    void clear() { sheets_.clear(); }

    int count() const { return int(sheets_.size()); }
    const Sheet& operator[](int page) const { return sheets_[size_t(page)]; } // from 0

private:
    Hundredths bottom() const;
    void beginPage(const std::shared_ptr<const Block>& heads);
    void putPart(const Block& block, size_t from, size_t to, Hundredths top, Hundredths bottom);

    std::vector<Sheet> sheets_;
    Frame head_, foot_;
    bool landscape_ = false;
    Hundredths at_ = 0, footHeight_ = 0;
    Hundredths headEnd_ = 0, top_ = 0; // of this page: below its head, and below the column heads, too
};
