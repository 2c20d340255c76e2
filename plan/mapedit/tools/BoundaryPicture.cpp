#include "plan/mapedit/tools/BoundaryPicture.h"

#include <cstdlib>

namespace {

int pixelsIn(qint64 length, int scale) {
    return int(std::max<qint64>(length / scale + 1, 1));
}

} // namespace

BoundaryPicture::BoundaryPicture(const Box& part, int unitsPerPixel)
    : origin_{part.x0, part.y0}, scale_(std::max(unitsPerPixel, 1)), perUnit_(1.0 / scale_),
      width_(pixelsIn(qint64(part.x1) - part.x0, scale_)), height_(pixelsIn(qint64(part.y1) - part.y0, scale_)),
      rowWords_((size_t(width_) + 63) / 64), lines_(rowWords_ * size_t(height_)), nodes_(lines_.size()) {}

Pixel BoundaryPicture::pixelOf(Node at) const {
    // Rounded down. The guess of the multiplication is at most one off.
    const auto pixel = [this](qint64 way) {
        const qint64 guess = qint64(double(way) * perUnit_), rest = way - guess * scale_;
        return int(guess + (rest >= scale_) - (rest < 0));
    };
    return {pixel(qint64(at.x) - origin_.x), pixel(qint64(at.y) - origin_.y)};
}

void BoundaryPicture::draw(const Nodes& line) {
    std::optional<Pixel> last;
    for (const Node& node : line) {
        if (node.isMarker())
            continue;
        const Pixel at = pixelOf(node);
        if (last == at)
            continue;
        if (last && (std::abs(at.x - last->x) > 1 || std::abs(at.y - last->y) > 1))
            segment(*last, at);
        else
            set(lines_, at);
        set(nodes_, at);
        last = at;
    }
}

// Bresenham's line with both ends. Only the steps that fall into the picture are walked.
void BoundaryPicture::segment(Pixel a, Pixel b) {
    if ((a.x < 0 && b.x < 0) || (a.y < 0 && b.y < 0) || (a.x >= width_ && b.x >= width_) ||
        (a.y >= height_ && b.y >= height_))
        return;
    const qint64 dx = qint64(b.x) - a.x, dy = qint64(b.y) - a.y;
    const bool steep = std::abs(dy) > std::abs(dx);
    const qint64 steps = std::max(std::abs(dx), std::abs(dy)), rise = std::min(std::abs(dx), std::abs(dy));
    const int along = (steep ? dy : dx) < 0 ? -1 : 1, across = (steep ? dx : dy) < 0 ? -1 : 1;
    const qint64 from = steep ? a.y : a.x, room = (steep ? height_ : width_) - 1;
    const qint64 first = std::max<qint64>(0, along > 0 ? -from : from - room);
    const qint64 last = std::min(steps, along > 0 ? room - from : from);
    qint64 aside = (2 * first * rise + steps) / (2 * steps), error = (2 * first * rise + steps) % (2 * steps);
    for (qint64 i = first; i <= last; ++i) {
        const int major = int(from + along * i), minor = int((steep ? a.x : a.y) + across * aside);
        set(lines_, steep ? Pixel{minor, major} : Pixel{major, minor});
        if ((error += 2 * rise) >= 2 * steps) {
            error -= 2 * steps;
            ++aside;
        }
    }
}

void BoundaryPicture::erase(Node at) {
    constexpr int reach = 2;
    const Pixel middle = pixelOf(at);
    if (middle.x <= reach || middle.y <= reach || middle.x > width_ - reach - 1 || middle.y > height_ - reach - 1)
        return;
    for (int y = middle.y - reach; y <= middle.y + reach; ++y)
        for (int x = middle.x - reach; x <= middle.x + reach; ++x)
            for (Bits* bits : {&lines_, &nodes_})
                (*bits)[word({x, y})] &= ~(quint64(1) << (x % 64));
}

std::optional<Pixel> BoundaryPicture::nodeBeside(Pixel at) const {
    for (int y = -1; y <= 1; ++y)
        for (int x = -1; x <= 1; ++x)
            if (const Pixel beside = at + Pixel{x, y}; beside != at && isNode(beside))
                return beside;
    return {};
}

int BoundaryPicture::linesBeside(Pixel at) const {
    int count = 0;
    for (int y = -1; y <= 1; ++y)
        for (int x = -1; x <= 1; ++x)
            count += (x || y) && isLine(at + Pixel{x, y});
    return count;
}
