#include "plan/mapedit/tools/AreaFill.h"

namespace {

// A stretch of a row that is looked at because the row beside it was painted there.
struct Look {
    int y, x0, x1;
    int way;       // 1 down, -1 up
    bool overhang; // back past the end of the row it came from
};

class Filler {
public:
    Filler(const BoundaryPicture& picture, AreaFill& fill)
        : picture_(picture), fill_(fill), painted_(size_t(picture.width()) * size_t(picture.height())) {}

    void begin(Pixel at) {
        if (atEdge(at.y))
            return leak('G');
        const int x0 = edge(at, -1), x1 = edge(at, 1);
        if (x0 < 0 || x1 < 0) {
            fill_.error = x0 < 0 ? QStringLiteral("Hål till vänster i ytan") : QStringLiteral("Hål till höger i ytan");
            return;
        }
        paint({at.y, x0, x1});
        looks_ = {{at.y - 1, x0, x1, -1, false}, {at.y + 1, x0, x1, 1, false}};
    }
    bool done() const { return looks_.empty(); }
    void step() {
        const Look look = looks_.back();
        looks_.pop_back();
        for (int x = look.x0; x <= look.x1; ++x) {
            const Pixel at{x, look.y};
            if (picture_.isLine(at) || painted_[place(at)])
                continue;
            if (atEdge(look.y))
                return leak('G');
            const int x0 = edge(at, -1), x1 = edge(at, 1);
            if (x0 < 0)
                return leak(look.overhang ? 'A' : 'D');
            if (x1 < 0)
                return leak(look.overhang ? 'B' : 'F');
            paint({look.y, x0, x1});
            looks_.push_back({look.y + look.way, x0, x1, look.way, false});
            if (x0 < look.x0 - 1)
                looks_.push_back({look.y - look.way, x0, look.x0 - 2, -look.way, true});
            if (x1 > look.x1 + 1)
                looks_.push_back({look.y - look.way, look.x1 + 2, x1, -look.way, true});
            x = x1;
        }
    }

private:
    bool atEdge(int y) const { return y == 0 || y + 1 == picture_.height(); }
    size_t place(Pixel at) const { return size_t(at.y) * size_t(picture_.width()) + size_t(at.x); }
    // The last free pixel before a line; -1 when the picture ends first.
    int edge(Pixel at, int way) const {
        while (!picture_.isLine(at + Pixel{way, 0}))
            if ((at.x += way) <= 0 || at.x + 1 >= picture_.width())
                return -1;
        return at.x;
    }
    void leak(char letter) {
        if (!fill_.leak)
            fill_.leak = letter;
    }
    void paint(PixelRow row) {
        std::fill_n(painted_.begin() + qsizetype(place({row.x0, row.y})), row.x1 - row.x0 + 1, true);
        fill_.rows.push_back(row);
    }

    const BoundaryPicture& picture_;
    AreaFill& fill_;
    std::vector<bool> painted_;
    std::vector<Look> looks_;
};

} // namespace

AreaFill fillArea(const BoundaryPicture& picture, Node inside, bool strict, const std::function<bool()>& stop) {
    AreaFill fill;
    const Pixel at = picture.pixelOf(inside);
    if (!picture.inside(at))
        return fill;
    if (picture.isLine(at)) {
        fill.error = QStringLiteral("Cursorn på en gräns.");
        return fill;
    }
    Filler filler(picture, fill);
    filler.begin(at);
    constexpr int often = 11;
    for (int i = 1; !filler.done() && !(strict && fill.leak); ++i) {
        filler.step();
        if (i % often == 0 && stop && stop()) {
            fill.stopped = true;
            break;
        }
    }
    return fill;
}
