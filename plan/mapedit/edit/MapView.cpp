#include "plan/mapedit/edit/MapView.h"

static MapView* installed = nullptr;

MapView* mapView() {
    return installed;
}

void installMapView(MapView* view) {
    installed = view;
}
