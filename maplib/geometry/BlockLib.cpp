#include "maplib/geometry/BlockLib.h"

#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"

namespace {

void addWidened(Box& box, const Box& by, qint32 margin) {
    if (by.empty())
        return;
    const PointD wider(margin, margin); // reals: the map may end where the numbers do
    box.add(RivMath::RoundCoord(PointD(by.x0, by.y0) - wider));
    box.add(RivMath::RoundCoord(PointD(by.x1, by.y1) + wider));
}

qint32 halfWidth(int lineCode) {
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Line, lineCode);
    return definition
               ? RivMath::RoundCoord(definition->Pen[0].Width * RivData::SymbolFactors()[3] / RivData::UnitMm() / 2)
               : 0;
}

void addTexts(Box& box, bool symbols) {
    const ObjectType type = symbols ? ObjectType::Symbol : ObjectType::Text;
    Box texts;
    for (int code = 0; code < Codes::of(type); ++code)
        for (const TextGroup& group : mapStore().objects<TextGroup>(type, code))
            for (const TextPlacement& placement : group.placements)
                RitaText::MeasureText(type, code, placement, texts);
    addWidened(box, texts, 1); // rounded; a plot leaves out a text that reaches beyond its edge
}

} // namespace

namespace BlockLib {

namespace {

void move(AttributeRecords& records, const Place& place) {
    for (TAttriRec& record : records) {
        if (record.anchor != Node{0, 0}) // has been set
            record.anchor = place(record.anchor);
        for (Node& node : record.chain)
            node = place(node);
    }
}

void move(Nodes& nodes, const Place& place) {
    for (Node& node : nodes)
        if (!node.isMarker())
            node = place(node);
}

} // namespace

void move(Line& line, const Place& place) {
    move(line.nodes.edit(), place);
    line.changed();
    move(line.attributes, place);
}

void move(Area& area, const Place& place) {
    for (Ring& ring : area.rings) {
        move(ring.nodes.edit(), place);
        ring.changed();
    }
    move(area.attributes, place);
}

void move(PointObject& point, const Place& place) {
    point.at = place(point.at);
    if (point.towards)
        point.towards = place(point.towards);
    move(point.attributes, place);
}

void move(TextGroup& group, const Place& place) {
    for (TextPlacement& p : group.placements) {
        for (Node* node : {&p.start, &p.end, &p.anchor})
            *node = place(*node);
        move(p.bend, place);
    }
    move(group.attributes, place);
}

void move(MapContents& sheet, const Place& place) {
    const auto all = [&](auto& lists) {
        for (auto& list : lists)
            for (auto& object : list)
                move(object, place);
    };
    all(sheet.lines);
    all(sheet.areas);
    all(sheet.points);
    all(sheet.groups[0]);
    all(sheet.groups[1]);
}

} // namespace BlockLib

Box BlockLib::MapExtent(bool withWidths) {
    Box box;
    const MapStore& store = mapStore();
    for (int code = 0; code < Codes::of(ObjectType::Point); ++code)
        for (const PointObject& point : store.points(code))
            RitaPunk::PointSymbolExtent(code, point, box);
    for (int code = 0; code < Codes::of(ObjectType::Line); ++code) {
        const qint32 margin = withWidths ? halfWidth(code) : 0;
        for (const Line& line : store.lines(code))
            addWidened(box, line.box(), margin);
    }
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code)
        for (const Area& area : store.areas(code))
            addWidened(box, area.box(), 0);
    addTexts(box, false);
    addTexts(box, true);
    return box;
}
