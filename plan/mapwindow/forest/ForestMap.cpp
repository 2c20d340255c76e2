#include "plan/mapwindow/forest/ForestMap.h"

#include "maplib/definitions/OpenMap.h"
#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/store/MapStore.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/PlanSession.h"
#include "plan/mapwindow/forest/SkogInfo.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "plan/mapwindow/forest/viewsko.h"
#include "plan/mapwindow/theme/FplDefTe.h"
#include "plan/mapwindow/theme/FrmTemaK.h"
#include "platform/base/Messages.h"

#include <QPainter>

ForestMap::ForestMap() = default;
ForestMap::~ForestMap() = default;

// ---- the window -----------------------------------------------------------------------------------------------------

bool ForestMap::open(bool show) {
    return show ? viewsko::OpenSkogKarta() : !areaCodes().empty();
}

bool ForestMap::exists() const {
    return viewsko::window();
}

bool ForestMap::isShown() const {
    return exists() && viewsko::window()->isVisible() && viewsko::window()->mapPresent();
}

bool ForestMap::shows(const TActProjPara& property) const {
    return isShown() && viewsko::sameProperty(viewsko::window()->property(), property);
}

bool ForestMap::close() {
    return ViewMain::CloseMapWindow();
}

void ForestMap::standWindowActivated() {
    if (exists())
        viewsko::window()->StandWindowActivated();
}

// ---- marking --------------------------------------------------------------------------------------------------------

bool ForestMap::followsStands() const {
    return isShown() && viewsko::window()->forestMode() == TViewFormSkog::ForestMode::Stand;
}

void ForestMap::markStand(const QString& key, bool centre) {
    if (key.size() < StandKey::length)
        ShowError(QStringLiteral("Nyckel fel <64\n\"%1\"").arg(key));
    else if (isShown())
        viewsko::window()->info().KartMarkeraAVD(StandKey(key), centre);
}

void ForestMap::clearMarkedStand() {
    if (exists())
        viewsko::window()->info().ClearMarkedStand();
}

// ---- colours --------------------------------------------------------------------------------------------------------

MapSession& ForestMap::symbology() const {
    if (exists() && viewsko::window()->mapPresent())
        return session();
    const TActProjPara& property = PlanApp::current().project;
    const QString map = MapKeys::hasMap(property) ? FastighetsFil({}, property) : QString(); // it may get one
    if (!samples_ || samplesOf_ != map) {
        samples_ = std::make_unique<OpenMap>(MapPlace{property.projectFolder, property.property, {}});
        samplesOf_ = map;
    }
    return samples_->session();
}

std::vector<int> ForestMap::areaCodes() const {
    const SessionScope scope(symbology());
    std::vector<int> codes = FrmGetOb::ListCodes(ObjectType::Area, FrmGetOb::Defined);
    std::erase_if(codes, [](int code) { return code < 1 || code > 199; });
    return codes;
}

int ForestMap::plainAreaCode() const {
    const SessionScope scope(symbology());
    const int code = StandAreaWalk::StandardYtkod();
    return code > 0 ? code : StandMap::plainAreaCode();
}

void ForestMap::paintAreaCode(QPainter& painter, int code, const QRect& place) const {
    const SessionScope scope(symbology());
    if (code < 1 || code > 199)
        painter.fillRect(place, Qt::white);
    else
        painter.drawImage(place, FrmGetOb::Sample(ObjectType::Area, code, place.size()));
}

void ForestMap::colourStands(const std::vector<StandKey>& stands, int areaCode) {
    if (!isShown())
        return;
    viewsko::window()->colour([&] {
        StandColours map;
        for (const StandKey& stand : stands)
            map.colour(stand, areaCode);
        map.commit();
    });
    viewsko::window()->tellGoneColours();
}

void ForestMap::blank() {
    if (!isShown())
        return;
    viewsko::window()->colour([] {
        if (PlanSession* plan = viewsko::window()->plan())
            FrmTemaK::ShowLegend({}, plan->data);
        StandAreaWalk::takeThemeAway();
    });
}

void ForestMap::showFilledAreas() {
    if (!isShown())
        return;
    viewsko::window()->setFilledAreas(true);
    viewsko::window()->redraw();
    viewsko::window()->showChanged();
}

void ForestMap::defineTheme() {
    FplDefTe::ShowDefineThemeMap();
}

// ---- the sheets' files ----------------------------------------------------------------------------------------------

// What is on the screen counts, so it is stored first; the window stays as it is.
bool ForestMap::standAreas(std::vector<Area>& areas) {
    if (isShown() && mapStore().changed && !viewsko::window()->askToSave())
        return false;
    try {
        for (const MapKeys::Area& area : MapKeys::areas(PlanApp::current().project))
            areas.push_back({area.key.text(), area.sheetRow, area.sheetColumn, area.areaCode});
        return true;
    } catch (const RegisterError& error) {
        ShowError(error.text());
        return false;
    }
}

void ForestMap::areasGetStands() {
    if (isShown())
        mapHistory().begin();
}

bool ForestMap::releaseSheets(bool ask) {
    aside_.reset();
    aside_ = std::make_unique<SheetsAside>(ask ? SheetsAside::Unsaved::Asks : SheetsAside::Unsaved::Stores);
    if (*aside_)
        return true;
    aside_.reset();
    return false;
}

void ForestMap::reloadSheets() {
    aside_.reset();
}
