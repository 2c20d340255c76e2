// The lines that bound areas as a picture of one bit a pixel. What is closed there is closed for the tools that make
// areas of it (AreaOutline) or paint them (AreaFill), whatever lies between the lines' ends in the map.
#pragma once

#include "maplib/geom/Node.h"

#include <array>
#include <optional>

struct Pixel {
    int x = 0, y = 0;
    friend bool operator==(const Pixel&, const Pixel&) = default;
    friend Pixel operator+(Pixel a, Pixel b) { return {a.x + b.x, a.y + b.y}; }
};

class BoundaryPicture {
public:
    // Of a part of the map, `unitsPerPixel` map units a pixel. Empty to begin with.
    BoundaryPicture(const Box& part, int unitsPerPixel);

    void draw(const Nodes& line); // across its gaps, too
    void erase(Node at);          // a spot of 5 x 5 pixels; nothing at the edge

    int width() const { return width_; }
    int height() const { return height_; }
    int unitsPerPixel() const { return scale_; }
    Pixel pixelOf(Node at) const;
    Node placeOf(Pixel at) const { return {origin_.x + scale_ * at.x, origin_.y + scale_ * at.y}; }

    bool inside(Pixel at) const { return at.x >= 0 && at.x < width_ && at.y >= 0 && at.y < height_; }
    bool isLine(Pixel at) const { return inside(at) && bit(lines_, at); }
    bool isNode(Pixel at) const { return inside(at) && bit(nodes_, at); } // one of a line
    std::optional<Pixel> nodeBeside(Pixel at) const;
    int linesBeside(Pixel at) const; // of the eight pixels round it

private:
    using Bits = std::vector<quint64>;
    size_t word(Pixel at) const { return size_t(at.y) * rowWords_ + size_t(at.x) / 64; }
    bool bit(const Bits& bits, Pixel at) const { return bits[word(at)] >> (at.x % 64) & 1; }
    void set(Bits& bits, Pixel at) {
        if (at.x > 0 && at.y > 0 && at.x < width_ && at.y < height_) // the first row and column stay free
            bits[word(at)] |= quint64(1) << (at.x % 64);
    }
    void segment(Pixel a, Pixel b);

    Node origin_;
    int scale_;
    double perUnit_;
    int width_, height_;
    size_t rowWords_;
    Bits lines_, nodes_;
};
