#include "maplib/geometry/BlockLib.h"

#include "maplib/state/RivData.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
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
    const StateScope<LagraTxt::Buffer> keep;
    TextBuffer& text = LagraTxt::Buffer();
    text.symbols = symbols;
    Box texts;
    for (int code = 0; code < Codes::of(symbols ? ObjectType::Symbol : ObjectType::Text); ++code) {
        text.code = code;
        for (const TextGroup& group : symbols ? mapStore().symbols(code) : mapStore().texts(code))
            for (const TextPlacement& placement : group.placements) {
                text.placement = placement;
                RitaText::MeasureText(texts);
            }
    }
    addWidened(box, texts, 1); // rounded; a plot leaves out a text that reaches beyond its edge
}

} // namespace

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
