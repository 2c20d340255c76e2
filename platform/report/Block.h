// Parts of a report on their way to a page: as high as they are, with the places where they may be parted.
#pragma once

#include "platform/report/Sheet.h"

#include <memory>

struct Block {
    struct Break {
        Hundredths y;
        size_t mark;                        // the first one below
        bool good;                          // false: only where nothing else helps
        std::shared_ptr<const Block> heads; // printed again above what follows on the next page
    };
    Sheet sheet;
    Hundredths height = 0;
    std::vector<Break> breaks;
    std::shared_ptr<const Block> heads; // the same for the block as a whole
    bool newPage = false;

    bool isEmpty() const { return height == 0 && sheet.marks() == 0; }
    // `below` comes under this one; `good`: they may be parted there.
    void append(const Block& below, bool good);
};

// What belongs together stays on one page: a heading with the row below it, a sum with the row above.
class Stack {
public:
    enum Glue { Free, WithNext, WithPrevious };
    explicit Stack(std::function<void(Block&&)> out) : out_(std::move(out)) {}
    ~Stack() = default;
    void add(Block&& block, Glue glue);
    void finish(); // hands over the last one

private:
    std::function<void(Block&&)> out_;
    Block waiting_;
    bool any_ = false, open_ = false; // open: the next one belongs to it
};

// Formatted text (RTF) or plain, broken into lines. `style` is for what the text leaves open.
Block richText(const QString& text, Letters& letters, const Letters::Style& style, Hundredths width);
