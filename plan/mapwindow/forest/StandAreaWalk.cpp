#include "plan/mapwindow/forest/StandAreaWalk.h"

#include "maplib/state/RivData.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/symbology/LagraMan.h"

namespace StandAreaWalk {

namespace {

constexpr int areaCodes = 200;
constexpr qsizetype layerPlace = 55; // the last character of AVDSKIKT

std::vector<KeyedArea> areasOf(const StandKey& key) {
    return mapStore().areasWithKey({key.bytes(), StandKey::length});
}

std::vector<KeyedArea> standAreas() {
    std::vector<KeyedArea> found;
    for (int code = 1; code < areaCodes; ++code) {
        const auto areas = mapStore().areas(code);
        for (auto area = areas.begin(); area != areas.end(); ++area)
            if (keyOf(area->attributes))
                found.push_back({code, area.ref()});
    }
    return found;
}

} // namespace

std::optional<StandKey> keyOf(const AttributeRecords& attributes) {
    if (attributes.empty() || attributes.front().bytes().contains('\0'))
        return {};
    const StandKey key = StandKey::ofRecord(attributes.front().bytes());
    return key.part(StandKey::AVDNR).isEmpty() ? std::nullopt : std::optional(key);
}

std::optional<StandKey> at(Node place) {
    for (int code = 0; code < areaCodes; ++code)
        if (RivData::IsCodeSelected(ObjectType::Area, code))
            for (const Area& area : mapStore().areas(code))
                if (shown(area) && area.box().contains(place))
                    if (const auto key = keyOf(area.attributes);
                        key && !isThemes(area.attributes.front()) && AreaShapes::inside(area, place))
                        return key; // a pattern over the stand has the number that it was laid with
    return {};
}

std::optional<Node> numberPlace(const StandKey& key) {
    std::optional<Node> place;
    bool number = false; // one of the stand's areas shows it
    for (const KeyedArea& found : areasOf(key)) {
        const Area* area = mapStore().find(found.area);
        const TAttriRec& record = area->attributes.front();
        const Box& box = area->box();
        const bool shown = (record.style[0] & LabelFlag::Shown) && !record.isLabelHidden();
        if (shown || !number)
            place = box.contains(record.anchor) ? record.anchor : Node{(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
        number = number || shown;
    }
    return place;
}

void eachRecord(const std::function<bool(TAttriRec&, int)>& change) {
    MapEdit edit;
    for (const KeyedArea& found : standAreas())
        if (TAttriRec record = edit.find(found.area)->attributes.front(); change(record, found.code))
            edit.change(found.area)->attributes.front() = record;
    edit.commit();
}

bool isThemes(const TAttriRec& record) {
    return record.style == TAttriRec::patternStyle;
}

// Older maps have copies that nothing but their place tells: they cover their whole stand.
static bool isOldCopy(const Area& area) {
    const TAttriRec& record = area.attributes.front();
    const auto stand = areasOf(StandKey::ofRecord(record.bytes()).main());
    return record.isLabelHidden() && std::any_of(stand.begin(), stand.end(), [&](const KeyedArea& found) {
               return mapStore().find(found.area)->box() == area.box();
           });
}

void ResetThemeAreas() {
    MapEdit edit;
    for (const KeyedArea& found : standAreas())
        if (const Area& area = *mapStore().find(found.area);
            area.attributes.front().data[layerPlace] != '0' && (isThemes(area.attributes.front()) || isOldCopy(area)))
            edit.remove(found.area);
    edit.commit();
}

void takeThemeAway() {
    ResetThemeAreas();
    MapEdit edit;
    for (const KeyedArea& found : standAreas())
        if (found.code != StandardYtkod())
            edit.move(found.area, StandardYtkod());
    edit.commit();
}

int StandardYtkod() {
    return LagraMan::Set()->para.themeAreaCode;
}

} // namespace StandAreaWalk

std::vector<KeyedArea>& StandColours::areasOf(const StandKey& key) {
    const auto [known, isNew] = areas_.try_emplace(key);
    if (isNew)
        known->second = StandAreaWalk::areasOf(key);
    return known->second;
}

void StandColours::colour(const StandKey& key, int code) {
    auto& areas = areasOf(key);
    const auto there = std::stable_partition(areas.begin(), areas.end(), [&](const auto& a) { return a.code != code; });
    for (auto area = areas.begin(); area != there; ++area) {
        edit_.move(area->area, code);
        area->code = code;
    }
    std::reverse(areas.begin(), there); // the last one has become the newest
}

void StandColours::label(const StandKey& key, const QString& letters) {
    enum Style { Separator = 2, Letters = 3 };
    const QByteArray text = letters.toLatin1().leftJustified(4, '\0', true);
    const bool none = quint8(text[0]) <= ' ';
    for (const KeyedArea& found : areasOf(key)) {
        auto& style = edit_.change(found.area)->attributes.front().style;
        for (int i = 0; i < 4; ++i)
            style[size_t(Letters + i)] = none ? 0 : quint8(text[i]);
        if (!none && style[Separator] != '_' && style[Separator] != '/')
            style[Separator] = '_';
    }
}

void StandColours::copy(const StandKey& key, const StandKey& newKey, int code) {
    auto& copies = areasOf(newKey);
    for (const KeyedArea& found : areasOf(key)) {
        Area copy = *edit_.find(found.area);
        copy.attributes.resize(1);
        newKey.store(copy.attributes.front().data.data());
        copy.attributes.front().style = TAttriRec::patternStyle;
        copies.insert(copies.begin(), {code, edit_.add(code, std::move(copy))});
    }
}
