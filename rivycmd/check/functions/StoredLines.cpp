#include "rivycmd/check/functions/StoredLines.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/StateScope.h"
#include "maplib/draw/StreckAn.h"
#include "maplib/store/Lagra.h"

void StoredLines::add(int code, std::vector<CheckedLine> lines) {
    const Grafikli::Scope pen;
    const StateScope<RitaLinj::state> keep;
    const CursorScope cursors;
    RitaLinj::SelectLineCode(code);
    const RitaLinj::Kind kind = RitaLinj::DashKind();
    Lagra::SelectCode(Lagra::Lines, code);
    MapStore& store = mapStore();
    const quint32 list = store.lineList(code, store.activeSet());
    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        const bool refit = line->refit;
        const Ref<Line> ref = store.lineSlots().put(list, std::move(static_cast<Line&>(*line)));
        if (!refit)
            continue;
        Lagra::SetCurrentLine({ref, {}, 0});
        Lagra::StripMarkers();
        if (kind.dashed || kind.symbols)
            StreckAn::FitDashLine();
    }
    store.touch();
    Lagra::SetChanged(true);
}

void StoredLines::replace(int code, std::vector<CheckedLine> lines) {
    MapStore& store = mapStore();
    const quint32 list = store.lineList(code, store.activeSet());
    while (const Ref<Line> first = store.lineSlots().first(list))
        store.lineSlots().take(first);
    add(code, std::move(lines));
}
