#include "maplib/definitions/VisitedMap.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"

namespace {

// The session as a program's start leaves it, with the other map as the active one.
MapSession& prepare(MapSession& session, const QString& projectFolder, const QString& map) {
    auto& project = session.part<ProjectState>() = ProjUtil::state();
    project.active.projectFolder = projectFolder;
    project.active.mapName = map;
    session.part<MapState>() = RivData::map();
    return session;
}

} // namespace

VisitedMap::VisitedMap(const QString& projectFolder, const QString& map)
    : scope_(prepare(session_, projectFolder, map)) {
    const MapState user = RivData::map();
    if (DefFiler::LoadRivDef())
        error_ = DefFiler::LoadActiveMap();
    else
        error_ = QStringLiteral("Fel vid inläsning av filen \"rivdef.dat\".");
    MapState& visited = RivData::map();
    visited.draw = user.draw;
    visited.selection = user.selection;
    visited.symbolFactors = user.symbolFactors;
}
