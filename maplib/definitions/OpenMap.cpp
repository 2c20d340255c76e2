#include "maplib/definitions/OpenMap.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapStore.h"
#include "maplib/store/SheetFile.h"

OpenMap::OpenMap(const MapPlace& place)
    : place_(place), own_(std::make_unique<MapSession>()), session_(*own_), error_(setUp()) {}

OpenMap::OpenMap(const MapPlace& place, MapSession& lasting) : place_(place), session_(lasting), error_(setUp()) {}

OpenMap::~OpenMap() {
    const SessionScope here(session_);
    sheetFile().giveBack();
    mapStore().clear();
    mapStore().changed = false;
}

QString OpenMap::setUp() {
    const SessionScope here(session_);
    auto& active = ProjUtil::ActiveProject();
    active.startFolder = active.projectFolder = place_.project;
    active.mapName = place_.map;
    if (!DefFiler::LoadProject(place_.project))
        return QStringLiteral("Fel vid inläsning av filen \"rivdef.dat\".");
    switch (DefFiler::LoadActiveMap(true)) {
    case DefFiler::Lack::Index:
        return QStringLiteral("Fel vid inläsning av \"0000\" filen.");
    case DefFiler::Lack::OldIndex:
        return QStringLiteral("Gammal version av \"0000\" filen.");
    case DefFiler::Lack::Symbology:
        return QStringLiteral("Fel vid inläsning av manérfilen.");
    case DefFiler::Lack::Nothing:
        break;
    }
    LagraKod::SetupAttributeCodes(place_.sheet.isEmpty() ? QStringLiteral("*") : place_.sheet);
    return readSheets();
}

QString OpenMap::readSheets() {
    mapStore().clear();
    MapState& map = RivData::map();
    const auto read = [&](int row, int column) {
        QString error;
        sheetFile().setPath(ProjUtil::SheetFileName(row, column));
        LagraFil::LoadMap(&error);
        return error;
    };
    if (place_.sheet == u'*') {
        for (int row = 1; row <= MapState::rows; ++row)
            for (int column = 1; column <= MapState::columns; ++column)
                if (RivData::SheetExists(row, column))
                    if (const QString error = read(row, column); !error.isEmpty())
                        return error;
    } else if (!place_.sheet.isEmpty()) {
        const auto sheet = ProjUtil::ParseSheetNumber(place_.sheet);
        if (!sheet || !RivData::SheetExists(sheet->row, sheet->column))
            return QStringLiteral("Kartbladet %1 saknas.").arg(place_.sheet);
        ProjUtil::ActiveProject().sheet = place_.sheet;
        map.row = sheet->row;
        map.column = sheet->column;
        DefFiler::ApplySheetLocks(sheet->row, sheet->column);
        if (const QString error = read(sheet->row, sheet->column); !error.isEmpty())
            return error;
    }
    mapStore().changed = false;
    return {};
}

bool OpenMap::take() {
    const SessionScope here(session_);
    return sheetFile().mayChange(true);
}

bool OpenMap::changedByOthers() const {
    const SessionScope here(session_);
    return sheetFile().changedByOthers();
}

bool OpenMap::readAgain() {
    const SessionScope here(session_);
    error_ = readSheets();
    return error_.isEmpty();
}

void OpenMap::keepOwn() {
    const SessionScope here(session_);
    sheetFile().remember();
}

bool OpenMap::save() {
    const SessionScope here(session_);
    sheetFile().setPath(ProjUtil::SheetFileName(RivData::map().row, RivData::map().column));
    return LagraFil::SaveMap();
}
