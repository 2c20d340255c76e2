// Finding lines and areas under the pointer, one after the other.
#include "maplib/draw/Sketch.h"
#include "maplib/state/Meny.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraYt.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/tools/Preview.h"
#include "plan/mapedit/tools/YtLib.h"

namespace YtLib {

namespace {

constexpr int step = 10; // map units, of the searches

class SearchSequence { // repeated searches go on to the next object
public:
    SearchSequence() { Lagra::SetSearchMode(true); }
    ~SearchSequence() { Lagra::SetSearchMode(false); }
    SearchSequence(const SearchSequence&) = delete;
    SearchSequence& operator=(const SearchSequence&) = delete;
};

// Has the pointer left the boundary that was found last?
bool isElsewhere(Ref<Area> last, Node at) {
    const Area* area = mapStore().areaSlots().find(last);
    return !area || AreaShapes::distanceToBoundary(AreaShapes::ringsOf(*area), at) > Lagra::NodeSnapDistance();
}

Picked find(const Search& search, Node at, bool again, Ref<Area> last) {
    Picked found;
    switch (search.among) {
    case Search::Lines:
        found.code = Lagra::FindLineAt(at, search.from, step, search.to);
        break;
    case Search::Areas:
        found.code = Lagra::FindAreaRingAt(at);
        if (found.code < 0 && isElsewhere(last, at)) // in the middle of one
            found.code = LagraYt::FindAreaAtPoint(true, at);
        break;
    case Search::AreasAround:
        found.code = LagraYt::FindAreaAtPoint(!again, at);
        break;
    case Search::LinesAndAreas:
        found.code = Lagra::FindObjectAt(0, at);
        if (found.code >= 1000)
            found.code -= 1000;
        break;
    }
    if (found.code < 0 || (search.fits && !search.fits(found.code)))
        return {};
    found.line = Lagra::CurrentLineRef();
    if (!found.line.line)
        found.area = found.line.area;
    return found;
}

QString missing(const Search& search, bool again) {
    if (search.toFollow)
        return QStringLiteral("Går ej att följa");
    switch (search.among) {
    case Search::Lines:
        return again ? QStringLiteral("Inga fler linjer fanns") : QStringLiteral("Linje saknas");
    case Search::Areas:
        return again ? QStringLiteral("Inga fler ytor fanns") : QStringLiteral("Yta saknas");
    case Search::AreasAround:
        return QStringLiteral("Yta saknas");
    case Search::LinesAndAreas:
        break;
    }
    return QStringLiteral("Linje/yta saknas");
}

bool isHole(const Picked& found) {
    const Area* area = mapStore().areaSlots().find(found.area);
    return area && area->rings.front().id != found.line.ring;
}

void choose(const Picked& found) {
    Lagra::SelectCode(found.area ? Lagra::Areas : Lagra::Lines, found.code);
    if (found.area)
        Lagra::SetCurrentArea(found.area);
    Lagra::SetCurrentLine(found.line);
}

} // namespace

bool canBeCurve(const Picked& found) {
    const Line& line = *mapStore().find(found.line);
    if (!found.area && !Lagra::IsLineNearlyClosed())
        return false;
    const Box seen = mapView() ? mapView()->visible() : line.box(), box = line.box();
    return seen.contains({box.x0, box.y0}) && seen.contains({box.x1, box.y1});
}

ToolInput waitForButton(ToolIo& io, const std::function<void(Node)>& moved) {
    ToolInput input = io.next();
    for (; input.kind == ToolInput::Moved || input.kind == ToolInput::Pulse; input = io.next())
        if (moved && input.kind == ToolInput::Moved)
            moved(input.at);
    return input;
}

Picked Pick(ToolIo& io, Node at, const Search& search, const ButtonLabels& labels) {
    const bool aside = search.toFollow || search.aside;
    const std::unique_ptr<CursorScope> keep(aside ? new CursorScope : nullptr);
    const SearchSequence sequence;
    Picked found;
    for (bool again = false;; again = true) {
        Picked next = find(search, at, again, found.area);
        if (again)
            Meny::ShowStatus({});
        const Area* before = mapStore().areaSlots().find(found.area);
        if (!next && search.among == Search::AreasAround && before && AreaShapes::inside(*before, at)) {
            Meny::ShowStatus(QStringLiteral("Inga fler ytor fanns under"));
            next = found;
        }
        if (!next) {
            Meny::ShowStatus(missing(search, again));
            return {};
        }
        found = next;
        choose(found);
        if (search.among == Search::Areas)
            Meny::ShowStatus(isHole(found) ? QStringLiteral("En ö") : QString());
        if (!aside)
            io.codeChosen(found.area ? ObjectType::Area : ObjectType::Line, found.code);
        ButtonLabels shown = labels;
        if (search.closedCurve && canBeCurve(found))
            shown.yellow = QStringLiteral("Drag och båg - sluten");
        io.labels(shown);
        io.show(Sketch([&] { Preview::mark(*mapStore().find(found.line)); }));
        found.input = waitForButton(io);
        io.show({});
        if (!mapStore().find(found.line)) // somebody else has changed the map meanwhile
            return {};
        if (found.input.yellow || !found.input.is(ToolInput::White))
            return found;
        at = found.input.at;
    }
}

} // namespace YtLib
