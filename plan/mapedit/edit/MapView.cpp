#include "plan/mapedit/edit/MapView.h"

#include "maplib/draw/ToolIo.h"

static MapView* installed = nullptr;

MapView* mapView() {
    return installed;
}

void installMapView(MapView* view) {
    installed = view;
}

std::unique_ptr<ToolIo> MapView::toolIo(TFormGrundKnappMeny&) {
    return std::make_unique<ToolIo>();
}
