#include "plan/mapedit/devices/TabletMenu.h"

static int columnsFor(double length) {
    return length > 360 ? 51 : length > 304 ? 42 : 28;
}

TabletMenu::TabletMenu(double length) : columns_(columnsFor(length)) {
    const int n = columns_, b = n == 42 ? 8 : 10, e = b + n + (n == 42 ? 0 : 2);
    blocks_ = {{{0, 8, 0, across, 4, 2},
                {b, b + n, 0, 2, n, n == 51 ? 1 : 2},
                {b, b + n, 2, 4, n, 1},
                {b, b + n, 4, across, n, 1},
                {e, e + 12, 0, across, 6, 2}}};
}

std::optional<int> TabletMenu::Block::field(int p, int q) const {
    if (q < along0 || q >= along1 || p < across0 || p >= across1)
        return {};
    const int column = (q - along0) / ((along1 - along0) / columns), row = (p - across0) / ((across1 - across0) / rows);
    return column + (rows > 1 ? row * columns : 0);
}

std::optional<TabletMenu::Field> TabletMenu::at(double x, double y) const {
    const double across = x / cellWidth, down = y / cellHeight;
    if (!(across > 0 && across < TabletMenu::across && down > 0 && down < along()))
        return {};
    const int p = int(across), q = int(down);
    // The commands of blocks B, C and D stand for codes.
    constexpr int first = 8, last = 11;
    if (const auto field = blocks_[0].field(p, q))
        return Field{*field, -1};
    if (const auto field = blocks_[4].field(p, q))
        return Field{last + *field, -1};
    for (int block = 1; block < 4; ++block) {
        const auto field = blocks_[size_t(block)].field(p, q);
        if (!field)
            continue;
        const int number = *field, count = blocks_[size_t(block)].columns * blocks_[size_t(block)].rows;
        const bool asks = number + 1 == count;
        if (columns_ == 28 && block == 2)
            return Field{first + 1, number};
        if (columns_ == 28 && block == 3) { // goes on where the row above ends
            constexpr int own = 23, shift = 6;
            if (number > own)
                return Field{first + 1, asks ? -(number + shift) : number + shift};
            return Field{first + 2, number == own ? -number : number};
        }
        return Field{first + block - 1, asks ? -number : number};
    }
    return {};
}
