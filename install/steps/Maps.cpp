#include "install/Builder.h"

#include "maplib/definitions/SheetIndex.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"
#include "maplib/store/KarText.h"

#include <QFile>

namespace {

// One sheet, 0101, whose north-west corner is internal (0, 0). Internal units are 0.1 m on the ground, so that
// coordinates surveyed to the decimetre keep their value.
void saveIndex(const Place& place, const QString& map, PointD northWest, int width, int height) {
    MapState state;
    SheetIndex::setDefaults(state);
    state.wide = true;
    state.para.setting = 12;
    state.para.unitMm = 0.01;
    state.para.scale = state.para.inputScale = 10000;
    state.para.origin = northWest;
    state.updateResolution();
    TDelbladRec& sheet = state.sheet(1, 1);
    sheet.x0 = sheet.y0 = 0;
    sheet.m = 1;
    sheet.w = int(width / state.unitGround);
    sheet.h = int(height / state.unitGround);
    sheet.layer = 1;
    sheet.corner1 = northWest;
    sheet.corner2 = {northWest.x + width, northWest.y - height};
    place.save(map + u'/' + map.left(4) + QStringLiteral("0000"), SheetIndex::write(state));
}

} // namespace

// The sample map lies here as kardump writes it. New maps take their settings from KV_MALL.
void Steps::maps(const Place& place) {
    const QString property = place.property();
    QFile file(place.from(QStringLiteral("sample/%1.txt").arg(property)));
    MapContents map;
    QString error = file.errorString();
    if (!file.open(QIODevice::ReadOnly) || !KarText::toMap(QString::fromUtf8(file.readAll()), map, error))
        throw BuildError(file.fileName() + QStringLiteral(": ") + error);
    ByteWriter bytes;
    KarFile::write(bytes, map);
    place.save(property + u'/' + property.left(4) + QStringLiteral("0101.KAR"), bytes.data());
    // Beside what is surveyed lies a strip for title and legends.
    saveIndex(place, property, {1450000, 6346900}, 3050, 1900);
    saveIndex(place, QStringLiteral("KV_MALL"), {1450000, 6346900}, 2000, 2000);
}
