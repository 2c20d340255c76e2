// The menu that is printed on a tablet's edge: cells that stand for commands, some of them with a number of their own.
#pragma once

#include <array>
#include <optional>

class TabletMenu {
public:
    static constexpr int across = 6;                                   // cells
    static constexpr double cellWidth = 7.4506667, cellHeight = 4.953; // mm

    explicit TabletMenu(double length = 0); // mm of the tablet that it may take
    int along() const { return blocks_.back().along1; }
    int columns() const { return columns_; }

    struct Field {
        int command = 0; // as the definitions number the menu's commands
        int number = -1; // negative, below -1: the last field of its row, which asks for a number
    };
    // The field at a place in mm from the menu's corner; nothing beside the menu and between its blocks.
    std::optional<Field> at(double x, double y) const;

private:
    struct Block {
        int along0, along1, across0, across1, columns, rows;
        std::optional<int> field(int p, int q) const;
    };
    int columns_;
    std::array<Block, 5> blocks_;
};
