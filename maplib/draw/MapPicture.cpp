#include "maplib/draw/MapPicture.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraFil.h"
#include "platform/base/Paths.h"

#include <algorithm>

static bool load(const MapPicture::Request& request, QString* error) {
    ProjUtil::ActiveProject().startFolder = ProjUtil::ActiveProject().projectFolder = request.projectFolder;
    ProjUtil::ActiveProject().mapName = request.map;
    ProjUtil::ProjectLevels() = {request.projectFolder};
    *error = QStringLiteral("%1 går inte att öppna").arg(request.map);
    if (!Paths::fileExists(Paths::join(ProjUtil::MapFolder(), QStringLiteral("KART.INI"))) ||
        !DefFiler::LoadSheetIndex() || !DefFiler::LoadDefinitions())
        return false;
    DefFiler::LoadAttributeDefsForMap();
    LagraKod::SetupAttributeCodes(' ', QStringLiteral("*"));
    for (int row = 1; row <= MapState::rows; ++row)
        for (int column = 1; column <= MapState::columns; ++column) {
            if (!RivData::SheetExists(row, column))
                continue;
            LagraFil::SetSheetFile(row, column);
            *error = LagraFil::MapFileName();
            if (LagraFil::LoadMap() == LagraFil::LoadResult::Failed)
                return false;
        }
    return true;
}

QImage MapPicture::draw(const Request& request, QString* error) {
    MapSession own;
    const SessionScope scope(own);
    if (!load(request, error))
        return {};
    Box box = RivData::SheetsExtent();
    if (request.corners) {
        box = {};
        box.add(RivData::ToInternalInt(request.corners->first));
        box.add(RivData::ToInternalInt(request.corners->second));
    }
    *error = QStringLiteral("fel storlek");
    if (request.size.isEmpty() || box.x1 <= box.x0 || box.y1 <= box.y0)
        return {};
    const double scale =
        std::max(double(box.x1 - box.x0) / request.size.width(), double(box.y1 - box.y0) / request.size.height());
    const int width = std::min(int((box.x1 - box.x0) / scale) + 1, request.size.width());
    const int height = std::min(int((box.y1 - box.y0) / scale) + 1, request.size.height());
    Surface surface(width, height);
    const Grafikli::Scope keep;
    Grafikli::SetCanvas(&surface);
    Grafikli::SetViewReal(true, 0, 0, width - 1, height - 1, scale, box.x0, box.y0);
    Grafikli::SetSmooth(request.smooth);
    Uppritni::RedrawMap(true);
    return surface.image().copy();
}
