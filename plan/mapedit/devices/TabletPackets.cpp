#include "plan/mapedit/devices/TabletPackets.h"

#include <algorithm>
#include <array>

namespace {

struct Layout {
    int length;
    quint8 first;   // the bit that only the first byte has
    quint8 buttons; // the bits of the buttons
    int shift;      // to the lowest of them
    int buttonByte;
};
constexpr std::array<Layout, 5> layouts{
    {{5, 0x40, 60, 2, 0}, {6, 0x80, 124, 2, 0}, {6, 0x80, 124, 2, 0}, {8, 0x40, 31, 0, 1}, {5, 0x80, 7, 0, 0}}};

} // namespace

TabletPackets::TabletPackets(int type, int maxY) : type_(std::clamp(type, 0, int(layouts.size()) - 1)), maxY_(maxY) {}

int TabletPackets::length() const {
    return layouts[size_t(type_)].length;
}

void TabletPackets::take(QByteArrayView bytes, const std::function<void(const TabletReading&)>& each) {
    const Layout& layout = layouts[size_t(type_)];
    for (const char byte : bytes) {
        if (quint8(byte) & layout.first)
            packet_.clear(); // what was there is half a packet
        else if (packet_.isEmpty())
            continue;
        packet_ += byte;
        if (packet_.size() == layout.length) {
            each(decode());
            packet_.clear();
        }
    }
}

TabletReading TabletPackets::decode() {
    const Layout& layout = layouts[size_t(type_)];
    const auto at = [this](int number) { return int(quint8(packet_[number - 1])); };
    const auto low6 = [&](int number) { return at(number) % 64; };
    const auto low7 = [&](int number) { return at(number) % 128; };
    const int bits = at(layout.buttonByte + 1) & layout.buttons;
    if (!held_) {
        switch (type_) {
        case 0:
            x_ = low6(2) + 64 * low6(3);
            y_ = low6(4) + 64 * low6(5);
            break;
        case 1:
            x_ = low7(3) + 128 * low7(2) + 16384 * (at(1) & 3);
            y_ = low7(6) + 128 * low7(5) + 16384 * (at(4) & 3);
            break;
        case 2:
            x_ = (low7(3) + 128 * low7(2)) / 2 + 8192 * (at(1) & 3);
            y_ = (low7(6) + 128 * low7(5)) / 2 + 8192 * (at(4) & 3);
            break;
        case 3:
            x_ = low6(3) + 64 * low6(4) + 4096 * (at(5) & 15);
            y_ = low6(6) + 64 * low6(7) + 4096 * (at(8) & 15);
            break;
        default:
            x_ = low7(2) + 128 * low7(3);
            y_ = low7(4) + 128 * low7(5);
        }
        if (maxY_ != 0)
            y_ = std::max(0, maxY_ - y_);
    }
    TabletReading reading{x_, y_, -1};
    if (bits)
        held_ |= bits;
    else if (held_)
        reading.button = (std::exchange(held_, 0) >> layout.shift) & 15;
    return reading;
}
