#include "plan/mapedit/tools/PunYtLib.h"

#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/Sketch.h"
#include "maplib/state/Meny.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/MapHistory.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/NewAttributes.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/tools/Pixelri.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace {

using YtLib::waitForButton;

const QString cancel = QStringLiteral("Återställ");

void refresh(const Box& box) {
    if (MapView* view = mapView())
        view->refresh(box);
}

// Repeated searches step through the points at one place. White searches again.
struct PickedPoint {
    MapSearch::FoundPoint found;
    ToolInput input; // red when there was none
};
PickedPoint pickPoint(ToolIo& io, Node at, const ButtonLabels& labels) {
    MapSearch::PointSteps steps;
    const auto stop = qScopeGuard([&] { io.show({}); });
    for (;;) {
        const auto found = MapSearch::pointAt(at, toolState().code(ObjectType::Point), &steps);
        if (!found) {
            Meny::ShowStatus(QStringLiteral("Punkter saknas"));
            return {found, {}};
        }
        io.labels(labels);
        io.show(Sketch([&, point = *mapStore().find(found.point)] {
            RitaPunk::SetDirection(point);
            RitaPunk::DrawPointSymbolOfCode(found.code, PointD(point.at));
            Preview::mark(point.at);
        }));
        const ToolInput input = waitForButton(io);
        if (!input.is(ToolInput::White))
            return {found, input};
        at = input.at;
    }
}

// ---- "Skapa och kodsätt" ----

// The label of an area follows the pointer, or isn't shown any more.
void placeLabel(ToolIo& io, int code, Ref<Area> labelled) {
    const Area* area = mapStore().find(labelled);
    const auto label = area ? LagraKod::LabelOf(area->attributes, ObjectType::Area, code) : std::nullopt;
    if (!label)
        return;
    AttributeStyle shown = label->style;
    shown[0] &= quint8(~LabelFlag::Hidden);
    const auto show = [&](Node at) { io.show(Sketch([&] { RitaText::DrawLabel(label->text, shown, at); })); };
    io.labels({QStringLiteral("Rita ej"), cancel, QStringLiteral("Flytta")});
    show(label->at);
    const ToolInput input = waitForButton(io, show);
    io.show({});
    if (input.is(ToolInput::Red) || !mapMayChange())
        return;
    MapEdit edit;
    Area* with = edit.change(labelled);
    if (!with || with->attributes.empty()) // somebody else has deleted it
        return;
    TAttriRec& record = with->attributes.front();
    if (input.is(ToolInput::White)) {
        record.style[0] |= LabelFlag::Hidden;
    } else {
        record.style = shown;
        record.anchor = input.at;
    }
    carryOut(edit);
}

void moveLabel(ToolIo& io, Node at) {
    const auto found = LagraKod::FindNearestAnchor(at, true);
    if (!found)
        return Meny::ShowStatus(QStringLiteral("Utritade nycklar saknas"));
    toolState().current.area = found->area;
    io.codeChosen(ObjectType::Area, found->code); // the attribute window shows it
    placeLabel(io, found->code, found->area);
}

// Areas that come one after the other get colours of their own, by the last digit of what they are counted by.
int codeOfNext(const QString& counter) {
    constexpr int first = 10, other = 12;
    return !counter.isEmpty() && counter.back().isDigit() ? first + counter.back().digitValue() : other;
}

// The code for a new area at the place; nothing when the user would rather not have it there.
std::optional<int> codeAt(Node at) {
    const auto [there, area] = MapSearch::areaAround(at);
    const bool coded = there >= 0 && LagraKod::DefinitionOfCode(ObjectType::Area, there) >= 0;
    if (coded &&
        LagraKod::StartsWith(mapStore().find(area)->attributes, ObjectType::Area, there, newAttributes->data()))
        return there;
    if (!newAttributes->numberAgreed())
        return {};
    const int code = codeOfNext(newAttributes->counter());
    if (!coded)
        return code;
    if (!Meny::AskYesNo(QStringLiteral("Ska ny yta ritas ovanpå skapas. (N=Återställ)")))
        return {};
    return code == there ? code - 1 : code;
}

// The new area is the current one. False: there is none, or a hole has come or gone.
bool create(ToolIo& io, int code, Node at) {
    BoundaryPicture picture = Pixelri::PrepareBitmaps();
    const Pixelri::Generated made = Pixelri::GenerateArea(io, picture, code, at);
    const Area* around = mapStore().find(made.around);
    MapChange change;
    if (made.unwanted && around) {
        if (around->rings.front().id == made.unwanted.ring) {
            change.remove(made.around);
        } else {
            Area with = *around;
            std::erase_if(with.rings, [&](const Ring& ring) { return ring.id == made.unwanted.ring; });
            change.replace(made.around, std::move(with));
        }
        change.commit();
        return false;
    }
    if (made.ring.empty())
        return false;
    YtLib::ShareNodes(change, made.ring, made.around);
    if (!around) {
        Area area;
        area.rings.emplace_back(made.ring);
        change.add(code, std::move(area));
        return change.commit();
    }
    const AreaShapes::Rings outer{AreaShapes::ringsOf(*around).front()};
    if (!std::all_of(made.ring.begin(), made.ring.end(), [&](Node at) { return AreaShapes::inside(outer, at); })) {
        Meny::ShowError(QStringLiteral("Hålet utanför yttre begränsningslinjen."));
        return false;
    }
    Area with = *around;
    with.rings.insert(with.rings.begin() + 1, Ring(made.ring));
    change.replace(made.around, std::move(with));
    change.commit();
    return false;
}

} // namespace

void PunYtLib::ChangePointCode(ToolIo& io, int code) {
    const QString none = ButtonLabels::none;
    io.labels({QStringLiteral("Byt ut"), cancel, QStringLiteral("Byt ut"), QStringLiteral("Byt ut")});
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.is(ToolInput::Red) || Meny::IsCodeBlocked(ObjectType::Point, code))
        return;
    const auto [found, input] =
        pickPoint(io, first.at,
                  {QStringLiteral("Sök efter en annan"), cancel, askCode ? QStringLiteral("Byt till annan symb") : none,
                   QStringLiteral("Byt")});
    if (input.is(ToolInput::Green)) {
        const auto chosen = askCode ? askCode(ObjectType::Point, found.code, code) : std::nullopt;
        if (!chosen)
            return;
        code = *chosen;
    }
    if (input.is(ToolInput::Red) || code == found.code || !mapMayChange())
        return;
    MapEdit edit;
    if (!edit.find(found.point)) // somebody else has deleted it
        return;
    if (code < 0) {
        deletedObjects().keep(ObjectType::Point, *edit.find(found.point));
        edit.remove(found.point);
    } else {
        edit.move(found.point, code);
    }
    carryOut(edit);
    if (code >= 0)
        io.codeChosen(ObjectType::Point, code);
}

void PunYtLib::DrawAgain(ToolIo& io, int) {
    const ButtonLabels idle{QStringLiteral("Punkt"), ButtonLabels::none, QStringLiteral("Yta"),
                            QStringLiteral("Linje")};
    const ButtonLabels again{QStringLiteral("Rita"), cancel, QStringLiteral("Rita")};
    io.labels(idle);
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.is(ToolInput::Red))
        return;
    if (first.is(ToolInput::White)) {
        Box place;
        if (const auto found = MapSearch::pointAt(first.at, toolState().code(ObjectType::Point)))
            place.add(mapStore().find(found.point)->at);
        refresh(place);
    } else {
        const bool areas = first.is(ToolInput::Green);
        const YtLib::Picked found = YtLib::Pick(
            io, first.at, {.among = areas ? YtLib::Search::Areas : YtLib::Search::Lines, .aside = true}, again);
        if (found && !found.input.is(ToolInput::Red))
            refresh(mapStore().find(found.line)->box());
    }
    io.labels(idle);
}

void PunYtLib::CodeAreas(ToolIo& io, int) {
    const QString none = ButtonLabels::none;
    const ButtonLabels idle = newAttributes && newAttributes->prepare()
                                  ? ButtonLabels{QStringLiteral("Minska kod"), QStringLiteral("Öka kod"),
                                                 QStringLiteral("Flytta kod"), QStringLiteral("Skapa")}
                                  : ButtonLabels{none, none, none, none};
    io.labels(idle);
    if (idle.white == none)
        return;
    const ToolInput first = waitForButton(io);
    if (first.kind != ToolInput::Pressed || first.yellow)
        return;
    if (first.is(ToolInput::White) || first.is(ToolInput::Red)) {
        newAttributes->step(first.is(ToolInput::Red));
    } else if (first.is(ToolInput::Green)) {
        moveLabel(io, first.at);
    } else if (const auto code = codeAt(first.at); code && !Meny::IsCodeBlocked(ObjectType::Area, *code)) {
        const MapStep step; // with its number, wherever that is put
        if (create(io, *code, first.at)) {
            io.objectMade(ObjectType::Area);
            const Area* made = mapStore().find(toolState().current.area);
            if (made && !made->attributes.empty()) {
                placeLabel(io, *code, toolState().current.area);
                newAttributes->step(true);
            }
        }
    }
    io.labels(idle);
}
