#include "plan/stands/StandMap.h"

#include "plan/data/property/MapKeys.h"
#include "plan/data/property/PlanSession.h"
#include "platform/base/Messages.h"

#include <QComboBox>
#include <QPainter>
#include <algorithm>

static std::unique_ptr<StandMap>& installed() {
    static std::unique_ptr<StandMap> map = std::make_unique<StandMap>();
    return map;
}

StandMap& standMap() {
    return *installed();
}

void installStandMap(std::unique_ptr<StandMap> map) {
    installed() = map ? std::move(map) : std::make_unique<StandMap>();
    MapKeys::setWindow({[] { return standMap().releaseSheets(false); }, [] { standMap().reloadSheets(); }});
}

bool StandMap::hasMap() const {
    return DataModule1().isOpen() && MapKeys::hasMap(DataModule1().project());
}

bool StandMap::standAreas(std::vector<Area>& areas) {
    if (!close())
        return false;
    try {
        for (const MapKeys::Area& area : MapKeys::areas(DataModule1().project()))
            areas.push_back({area.key.text(), area.sheetRow, area.sheetColumn, area.areaCode});
        return true;
    } catch (const RegisterError& error) {
        ShowError(error.text());
        return false;
    }
}

void StandMap::paintAreaCode(QPainter& painter, int, const QRect& place) const {
    painter.fillRect(place, Qt::white);
}

void showAreaCodes(QComboBox& box, int chosen) {
    std::vector<int> codes = standMap().areaCodes();
    const bool drawn = !codes.empty();
    if (std::find(codes.begin(), codes.end(), chosen) == codes.end())
        codes.push_back(chosen);
    box.clear();
    box.setIconSize({36, 14});
    for (const int code : codes) {
        if (!drawn) {
            box.addItem(QString::number(code), code);
            continue;
        }
        QPixmap sample(box.iconSize());
        QPainter painter(&sample);
        standMap().paintAreaCode(painter, code, sample.rect());
        painter.drawRect(sample.rect().adjusted(0, 0, -1, -1));
        painter.end();
        box.addItem(sample, QString::number(code), code);
    }
    box.setCurrentIndex(box.findData(chosen));
}
