#include "plan/stands/StandMap.h"

#include <QPainter>

static std::unique_ptr<StandMap>& installed() {
    static std::unique_ptr<StandMap> map = std::make_unique<StandMap>();
    return map;
}

StandMap& standMap() {
    return *installed();
}

void installStandMap(std::unique_ptr<StandMap> map) {
    installed() = map ? std::move(map) : std::make_unique<StandMap>();
}

void StandMap::paintAreaCode(QPainter& painter, int, const QRect& place) const {
    painter.fillRect(place, Qt::white);
}
