#include "plan/mapedit/tools/ActionSteps.h"

#include "maplib/draw/Grafikli.h"
#include "maplib/geometry/ActionFile.h"
#include "maplib/state/Meny.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapSearch.h"
#include "maplib/store/SheetFile.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/tools/YtLib.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"

#include <array>

namespace {

using Records = std::vector<ActionRecord>;

struct State {
    QString file;
    int record = 0;
    bool done = false;            // the places that are dealt with are stepped through, not the others
    bool mending = false;         // the user has gone to mend the current one
    std::array<bool, 2> marked{}; // in the map: not done, done
};
State& state() {
    static State only;
    return only;
}

bool within(const ActionRecord& record) {
    return !mapView() || mapView()->drawingArea().contains(record.at);
}

// From the current record on, and with no direction that one first. Nothing beyond the file's ends.
std::optional<int> search(const Records& records, int way) {
    for (int i = state().record + way; i >= 0 && i < int(records.size()); i += way ? way : 1)
        if (records[size_t(i)].done == state().done && within(records[size_t(i)]))
            return i;
    return {};
}

void stepTo(const Records& records, int way) {
    if (const auto found = search(records, way))
        state().record = *found;
    else
        Meny::ShowError(way < 0 ? QStringLiteral("Början på filen") : QStringLiteral("Slutet på filen"));
}

void showMarks(const Records& records) {
    const int reach = std::max(30, MapSearch::snapDistance() / 2); // map units; five pixels at least
    constexpr double pixels = 3;
    if (!mapView())
        return;
    mapView()->showMarks(Sketch([&] {
        Grafikli::SetLineWidth(int(pixels));
        for (const ActionRecord& record : records) {
            if (!state().marked[record.done])
                continue;
            record.done ? Grafikli::SetColor(4, {100, 0, 0, 0}) : Grafikli::SetColor(2, {0, 100, 0, 0});
            const auto [x, y] = record.at;
            Grafikli::MoveTo(x - reach, y - reach);
            for (const Node& corner :
                 Nodes{{x + reach, y - reach}, {x + reach, y + reach}, {x - reach, y + reach}, {x - reach, y - reach}})
                Grafikli::LineTo(corner.x, corner.y);
        }
    }));
}

bool save(const Records& records) {
    if (records.empty() ? Files::remove(Paths::resolve(state().file)) : ActionFile::write(state().file, records))
        return true;
    Meny::ShowError(QStringLiteral("Kan ej skapa Atg-filen"));
    return false;
}

void askWhetherDone(Records& records) {
    State& now = state();
    if (now.record >= int(records.size()) || records[size_t(now.record)].done ||
        !Meny::AskYesNo(QStringLiteral("Är det åtgärdat")))
        return;
    records[size_t(now.record)].done = true;
    if (!save(records))
        return;
    showMarks(records);
    const auto next = search(records, 1), before = search(records, -1);
    if (next || before)
        now.record = next ? *next : *before;
    else
        Meny::ShowError(QStringLiteral("Slut"));
}

// The first place to look at; the user may turn to the other kind of places.
bool find(const Records& records) {
    State& now = state();
    auto found = search(records, 0);
    if (!found) {
        if (!Meny::AskYesNo(now.done ? QStringLiteral("Redan åtgärda saknas inom ritarean. Sök efter ej åtgärda")
                                     : QStringLiteral("Ej åtgärda saknas inom ritarean. Sök efter redan åtgärda")))
            return false;
        now.done = !now.done;
        now.record = 0;
        found = search(records, 0);
    }
    now.record = found.value_or(0);
    if (!found)
        Meny::ShowError(QStringLiteral("Åtgärds filen tom eller ej inom ritarean"));
    return found.has_value();
}

void removeAll(Records& records, bool onlyDone) {
    if (!Meny::AskYesNo(onlyDone ? QStringLiteral("OK att ta bort redan åtgärda")
                                 : QStringLiteral("OK att ta bort alla")))
        return;
    Records left;
    if (onlyDone)
        std::copy_if(records.begin(), records.end(), std::back_inserter(left),
                     [](const ActionRecord& r) { return !r.done; });
    if (!save(left))
        return;
    records = std::move(left);
    state().record = 0;
    state().done = false;
    showMarks(records);
}

void menu(Records& records, const ActionSteps::Choose& choose) {
    State& now = state();
    for (;;) {
        const QStringList items{QStringLiteral("Byt typ   ") +
                                    (now.done ? QStringLiteral("REDAN ÅTGÄRDAT") : QStringLiteral("EJ ÅTGÄRDAT")),
                                QStringLiteral("Ta bort redan åtgärda"),
                                QStringLiteral("Ta bort alla"),
                                QStringLiteral("Rit markeringar - Ej åtgärda"),
                                QStringLiteral("Rit markeringar - Redan åtgärda"),
                                QStringLiteral("Sudda markeringar"),
                                QStringLiteral("Åter")};
        const int chosen = choose(QStringLiteral("Åtgärdsfil"), items);
        switch (chosen) {
        case 0:
            now.done = !now.done;
            now.record = 0;
            break;
        case 1:
        case 2:
            removeAll(records, chosen == 1);
            break;
        case 3:
        case 4:
            now.marked[chosen == 4] = true;
            showMarks(records);
            break;
        case 5:
            now.marked = {};
            showMarks(records);
            break;
        default:
            return;
        }
    }
}

void show(ToolIo& io, const ActionRecord& record) {
    Meny::ShowStatus(record.text);
    if (MapView* view = mapView()) {
        view->setStatus(0, record.done ? QStringLiteral("Åtgärdsfil - Redan åtgärdat")
                                       : QStringLiteral("Åtgärdsfil - Ej åtgärdat"));
        if (!view->visible().contains(record.at))
            view->centre(record.at);
    }
    io.labels({QStringLiteral("Stega bakåt"), QStringLiteral("Meny"), QStringLiteral("Stega framåt"),
               QStringLiteral("Åtgärda")});
    io.rubberBand({RubberBand::Line, record.at});
}

} // namespace

std::optional<ActionSteps::Tool> ActionSteps::step(ToolIo& io, const Choose& choose) {
    State& now = state();
    const QString file = ActionFile::pathOf(sheetFile().path());
    auto records = ActionFile::read(file);
    const bool back = std::exchange(now.mending, false) && file == now.file;
    now.file = file;
    if (!records) {
        Meny::ShowError(QStringLiteral("Åtgärdsfil saknas"));
        return {};
    }
    if (back) {
        askWhetherDone(*records);
    } else {
        now.record = 0;
        now.done = false;
    }
    const auto clear = qScopeGuard([&] { io.rubberBand({}); });
    while (find(*records)) {
        for (;;) {
            const ActionRecord& record = (*records)[size_t(now.record)];
            show(io, record);
            const ToolInput input = YtLib::waitForButton(io);
            if (input.kind == ToolInput::Ended)
                return {};
            if (input.is(ToolInput::Blue)) {
                now.mending = true;
                return Tool{record.command, record.code};
            }
            if (input.is(ToolInput::Red))
                break;
            stepTo(*records, input.is(ToolInput::White) ? -1 : 1);
        }
        io.rubberBand({});
        menu(*records, choose);
        if (records->empty())
            break;
    }
    return {};
}

void ActionSteps::forgetMarks() {
    state().marked = {};
}
