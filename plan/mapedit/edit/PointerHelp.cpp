#include "plan/mapedit/edit/PointerHelp.h"

#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapSearch.h"
#include "plan/mapedit/edit/MapView.h"

#include <cmath>

namespace {

bool seen(Node at) {
    return !mapView() || mapView()->visible().contains(at);
}

} // namespace

bool confirmFarObject(Node object, Node pointer) {
    constexpr double far = 150; // pixels
    if (!seen(object))
        return Meny::AskYesNo(QStringLiteral("Objektet utanför skärmen. Ta bort ändå"));
    const double scale = mapView() ? mapView()->unitsPerPixel() : 1;
    return RivMath::Distance(object, pointer) / scale <= far ||
           Meny::AskYesNo(QStringLiteral("Cursorn ej i närheten. Ta bort ändå"));
}

// What is near, and how wide marks are, follows at once.
static void look(MapView& view, Node centre, double unitsPerPixel) {
    view.centre(centre, unitsPerPixel);
    MapSearch::setReach(std::max(1, int(std::lround(view.unitsPerPixel()))));
}

EnlargedScope::EnlargedScope(const Box& object) {
    constexpr int most = 4, wide = 140, high = 130; // pixels that the object may come to
    MapView* view = mapView();
    if (!view || object.empty())
        return;
    const double units = view->unitsPerPixel(), width = (object.x1 - object.x0) / units,
                 height = (object.y1 - object.y0) / units;
    int times = 1;
    while (times < most && width * times < wide && height * times < high)
        ++times;
    if (--times < 2)
        return;
    const Box seen = view->visible();
    before_ = units;
    centre_ = {seen.x0 + (seen.x1 - seen.x0) / 2, seen.y0 + (seen.y1 - seen.y0) / 2};
    look(*view, {object.x0 + (object.x1 - object.x0) / 2, object.y0 + (object.y1 - object.y0) / 2}, units / times);
}

EnlargedScope::~EnlargedScope() {
    if (before_ > 0 && mapView())
        look(*mapView(), centre_, before_);
}
