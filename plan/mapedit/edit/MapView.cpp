#include "plan/mapedit/edit/MapView.h"

#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"

#include "maplib/draw/ToolIo.h"
#include "maplib/store/SheetFile.h"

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

MapView::Right MapView::rightByLock() {
    if (RivData::map().fileActive || (RivData::map().program.fileLocking && sheetFile().mayChange(true)))
        return Right::Ours;
    if (!RivData::map().program.fileLocking)
        Meny::ShowError(QStringLiteral("Kartan är låst av ett annat program och kan inte ändras."));
    return Right::Refused;
}
