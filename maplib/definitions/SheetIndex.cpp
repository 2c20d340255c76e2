#include "maplib/definitions/SheetIndex.h"

#include "maplib/state/RivData.h"
#include "maplib/store/FIOUbe.h"
#include "platform/base/Text.h"

namespace {

constexpr char magic[] = "RIV0000";
constexpr int wideRecord = 59, narrowRecord = 47, paraLength = 42, factorsLength = 32, projectionLength = 58,
              meridianLength = 16;

TDelbladRec readSheet(QByteArrayView record, bool wide) {
    // A shorter record of the file leaves the rest at zero; a longer one is cut.
    QByteArray bytes(record.data(), std::min<qsizetype>(record.size(), wide ? wideRecord : narrowRecord));
    bytes.resize(wide ? wideRecord : narrowRecord, '\0');
    ByteReader in(bytes);
    TDelbladRec sheet;
    sheet.exists = in.u8() != 0;
    for (qint32* value : {&sheet.x0, &sheet.y0, &sheet.w, &sheet.h, &sheet.m, &sheet.count})
        *value = FIOUbe::ReadCoord(in, wide);
    for (double* value : {&sheet.corner1.x, &sheet.corner1.y, &sheet.corner2.x, &sheet.corner2.y})
        *value = in.f64();
    sheet.layer = in.i16();
    return sheet;
}

void writeSheet(ByteWriter& out, const TDelbladRec& sheet, bool wide) {
    out.u8(sheet.exists);
    for (const qint32 value : {sheet.x0, sheet.y0, sheet.w, sheet.h, sheet.m, sheet.count})
        FIOUbe::WriteCoord(out, wide, value);
    for (const double value : {sheet.corner1.x, sheet.corner1.y, sheet.corner2.x, sheet.corner2.y})
        out.f64(value);
    out.i16(sheet.layer);
}

bool fits(const TDelbladRec& sheet) {
    for (const qint32 value : {sheet.x0, sheet.y0, sheet.w, sheet.h, sheet.m, sheet.count})
        if (value != qint16(value))
            return false;
    return true;
}

// Random bytes make numbers that no drawing loop would come to an end with.
bool isFinite(const MapState& map) {
    const auto all = [](std::initializer_list<double> values) {
        return std::all_of(values.begin(), values.end(), [](double value) { return std::isfinite(value); });
    };
    const TKartPara& k = map.para;
    const TProjektion& p = map.projection;
    return all({k.unitMm, k.scale, k.inputScale, k.origin.x, k.origin.y, map.unitGround}) &&
           all({p.axis, p.inverseFlattening, p.scale, p.falseNorthing, p.falseEasting}) &&
           std::all_of(map.symbolFactors.begin(), map.symbolFactors.end(), [](double f) { return std::isfinite(f); }) &&
           std::all_of(map.sheets.begin(), map.sheets.end(), [&](const TDelbladRec& sheet) {
               return all({sheet.corner1.x, sheet.corner1.y, sheet.corner2.x, sheet.corner2.y});
           });
}

} // namespace

void SheetIndex::setDefaults(MapState& map) {
    const bool attributes = map.program.attributes;
    map.wide = false;
    map.sheets.fill({});
    TDelbladRec& first = map.sheet(1, 1);
    first.exists = true;
    first.x0 = first.y0 = 100;
    first.w = 2447;
    first.h = 3424;
    map.para = {};
    map.para.setting = attributes ? 12 : 20;
    map.para.unitMm = attributes ? 0.0635 : 0.03;
    map.para.scale = attributes ? 10000 : 15000;
    map.symbolFactors.fill(1);
    map.symbolFactorsFlag = 1;
    map.updateResolution();
}

bool SheetIndex::read(QByteArrayView bytes, MapState& map) {
    MapState read = map;
    setDefaults(read);
    read.oldIndex = !bytes.startsWith(QByteArrayView(magic, 7));
    if (!read.oldIndex) {
        ByteReader in(bytes);
        in.skip(7);
        read.wide = in.u8() != 0;
        in.skip(4);
        const int length = in.i16();
        for (TDelbladRec& sheet : read.sheets)
            sheet = in.u8() != 0 ? TDelbladRec() : readSheet(in.bytes(length), read.wide);

        const QByteArray paraBytes = FIOUbe::ReadBlock(in, paraLength);
        const QByteArray factorBytes = FIOUbe::ReadBlock(in, factorsLength);
        const QByteArray flagBytes = FIOUbe::ReadBlock(in, 1);
        const QByteArray projectionBytes = FIOUbe::ReadBlock(in, projectionLength);
        if (in.failed())
            return false;
        if (ByteReader block(paraBytes); paraBytes.size() == paraLength) {
            TKartPara& p = read.para;
            p.setting = block.i16();
            for (double* value : {&p.unitMm, &p.scale, &p.inputScale, &p.origin.x, &p.origin.y})
                *value = block.f64();
        }
        if (ByteReader block(factorBytes); factorBytes.size() == factorsLength)
            for (double& factor : read.symbolFactors)
                factor = block.f64();
        if (!flagBytes.isEmpty())
            read.symbolFactorsFlag = quint8(flagBytes[0]);
        if (ByteReader block(projectionBytes); projectionBytes.size() == projectionLength) {
            TProjektion& p = read.projection;
            p.formula = block.u8();
            p.ellipsoid = block.u8();
            p.axis = block.f64();
            p.inverseFlattening = block.f64();
            p.meridian = Text::decodeField(block.bytes(meridianLength));
            for (double* value : {&p.scale, &p.falseNorthing, &p.falseEasting})
                *value = block.f64();
        }
    }
    read.updateResolution();
    if (!isFinite(read))
        return false;
    map = read;
    return true;
}

QByteArray SheetIndex::write(const MapState& map) {
    ByteWriter out;
    out.bytes(QByteArrayView(magic, 7));
    out.u8(map.wide);
    out.i16(MapState::rows);
    out.i16(MapState::columns);
    out.i16(map.wide ? wideRecord : narrowRecord);
    for (const TDelbladRec& sheet : map.sheets) {
        const bool empty = !sheet.exists && sheet.x0 == Node::none;
        if (!empty && !map.wide && !fits(sheet))
            return {};
        out.u8(empty);
        if (!empty)
            writeSheet(out, sheet, map.wide);
    }
    out.i16(paraLength);
    out.i16(map.para.setting);
    for (const double value :
         {map.para.unitMm, map.para.scale, map.para.inputScale, map.para.origin.x, map.para.origin.y})
        out.f64(value);
    out.i16(factorsLength);
    for (const double factor : map.symbolFactors)
        out.f64(factor);
    out.i16(1);
    out.u8(map.symbolFactorsFlag);
    out.i16(projectionLength);
    const TProjektion& p = map.projection;
    out.u8(p.formula);
    out.u8(p.ellipsoid);
    out.f64(p.axis);
    out.f64(p.inverseFlattening);
    QByteArray meridian = p.meridian.toLatin1();
    meridian.resize(meridianLength, '\0');
    out.bytes(meridian);
    out.f64(p.scale);
    out.f64(p.falseNorthing);
    out.f64(p.falseEasting);
    out.i16(0);
    return out.data();
}
