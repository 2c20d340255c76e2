// What a digitizer tablet sends, in each of the five layouts.
#pragma once

#include <QByteArray>

struct PlayedTablet {
    int type = 0, maxY = 0; // it counts y upward from its lower edge

    // Counts as the driver tells them, y downward; `buttons`: bits of those that are down.
    QByteArray packet(int x, int y, int buttons = 0) const {
        const int up = maxY - y;
        const auto bytes = [](std::initializer_list<int> values) {
            QByteArray all;
            for (const int value : values)
                all += char(value);
            return all;
        };
        switch (type) {
        case 0:
            return bytes({0x40 | buttons << 2, x % 64, x / 64, up % 64, up / 64});
        case 1:
            return bytes({0x80 | buttons << 2 | x >> 14, x / 128 % 128, x % 128, up >> 14, up / 128 % 128, up % 128});
        case 2: {
            const int x2 = x % 8192 * 2, y2 = up % 8192 * 2;
            return bytes({0x80 | buttons << 2 | x / 8192, x2 / 128, x2 % 128, up / 8192, y2 / 128, y2 % 128});
        }
        case 3:
            return bytes({0x40, buttons, x % 64, x / 64 % 64, x / 4096, up % 64, up / 64 % 64, up / 4096});
        default:
            return bytes({0x80 | buttons, x % 128, x / 128, up % 128, up / 128});
        }
    }
    // A button goes down there and up again.
    QByteArray press(int x, int y, int buttons) const {
        return packet(x, y) + packet(x, y, buttons) + packet(x + 3, y + 3, buttons) + packet(x + 3, y + 3);
    }
};
