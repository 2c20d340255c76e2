// What the stand windows get of the forest map. Keys and areas come from the sheets' files, whether a map is open or
// not; colours and samples need the property's symbology only.
#pragma once

#include "plan/mapwindow/bridge/SheetsAside.h"
#include "plan/stands/StandMap.h"

#include <memory>

class MapSession;
class OpenMap;

class ForestMap : public StandMap {
public:
    ForestMap();
    ~ForestMap() override;

    bool open(bool show) override;
    bool exists() const override;
    bool isShown() const override;
    bool shows(const TActProjPara& property) const override;
    bool close() override;
    void standWindowActivated() override;

    bool followsStands() const override;
    void markStand(const QString& key, bool centre) override;
    void clearMarkedStand() override;

    std::vector<int> areaCodes() const override;
    int plainAreaCode() const override;
    void paintAreaCode(QPainter& painter, int code, const QRect& place) const override;
    void colourStands(const std::vector<StandKey>& stands, int areaCode) override;
    void blank() override;
    void showFilledAreas() override;
    void defineTheme() override;

    bool standAreas(std::vector<Area>& areas) override;
    void areasGetStands() override;
    bool releaseSheets(bool ask) override;
    void reloadSheets() override;

private:
    MapSession& symbology() const; // the open map's, or that of the open property's map
    mutable std::unique_ptr<OpenMap> samples_;
    mutable QString samplesOf_;
    std::unique_ptr<SheetsAside> aside_;
};
