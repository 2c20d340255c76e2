#include "maplib/state/RivData.h"

#include <cstring>

namespace {

// What the library gives names to in a settings block, at its place in the file.
template <std::size_t size> class Fields {
public:
    explicit Fields(const std::array<char, size>& bytes) : bytes_(bytes) {}
    template <class T> T at(std::size_t offset) const {
        T value;
        memcpy(&value, bytes_.data() + offset, sizeof(T));
        return value;
    }
    bool flag(std::size_t offset) const { return bytes_[offset] != 0; }

private:
    const std::array<char, size>& bytes_;
};

template <std::size_t size> void take(std::array<char, size>& bytes, QByteArrayView block) {
    std::copy_n(block.begin(), std::min<qsizetype>(block.size(), size), bytes.begin());
}

template <std::size_t size, class T> void put(std::array<char, size>& bytes, std::size_t offset, T value) {
    memcpy(bytes.data() + offset, &value, sizeof(T));
}

const TDelbladRec noSheet;

qint32 far(qint32 from, qint32 steps, qint32 step) {
    return qint32(std::clamp<qint64>(from + qint64(steps) * step, std::numeric_limits<qint32>::min(),
                                     std::numeric_limits<qint32>::max()));
}

} // namespace

Box TDelbladRec::extent() const {
    return {x0, y0, far(x0, w, m), far(y0, h, m)};
}

ProgramSettings::ProgramSettings() {
    put(bytes, 5, quint8(1));
}

void ProgramSettings::read(QByteArrayView block) {
    take(bytes, block);
    const Fields in(bytes);
    attributes = in.at<qint16>(0) == 1;
    safeSaving = in.at<qint16>(2);
    fileLocking = in.flag(77);
}

TDrawOptions::TDrawOptions() {
    put(bytes, 0, quint8(1));
    put(bytes, 4, quint8(1));
    put(bytes, 10, qint16(1));
    put(bytes, 12, qint16(2));
    put(bytes, 14, qint16(1));
    put(bytes, 18, quint8(1));
    put(bytes, 19, 1.0);
    put(bytes, 27, 1.0);
    put(bytes, 35, quint8(1));
}

void TDrawOptions::read(QByteArrayView block) {
    take(bytes, block);
    const Fields in(bytes);
    colourMode = in.at<quint8>(0);
    rightAngles = in.flag(1);
    optionK = in.flag(2);
    lengthsInKm = in.flag(3);
    scrollAtEdge = in.flag(4);
    beep = in.flag(5);
    screenFit = in.flag(6);
    alternativeMenuFit = in.flag(7);
    followMode = in.at<qint16>(8);
    searchScope = in.at<qint16>(10);
    snapDistance = in.at<qint16>(12);
    grid = in.flag(16);
    gridLocked = in.flag(17);
    gridInKm = in.flag(18);
    gridWidth = in.at<double>(19);
    gridHeight = in.at<double>(27);
    widthsByMm = in.flag(35);
    redrawModes = in.flag(36);
    textPointColour = in.at<quint8>(37);
    textToolsExtended = in.flag(38);
}

QByteArray TDrawOptions::write() const {
    std::array<char, size> block = bytes;
    const bool flags[] = {rightAngles, optionK, lengthsInKm, scrollAtEdge, beep, screenFit, alternativeMenuFit};
    put(block, 0, colourMode);
    for (std::size_t i = 0; i < std::size(flags); ++i)
        put(block, i + 1, quint8(flags[i]));
    put(block, 8, followMode);
    put(block, 10, searchScope);
    put(block, 12, snapDistance);
    put(block, 16, quint8(grid));
    put(block, 17, quint8(gridLocked));
    put(block, 18, quint8(gridInKm));
    put(block, 19, gridWidth);
    put(block, 27, gridHeight);
    put(block, 35, quint8(widthsByMm));
    put(block, 36, quint8(redrawModes));
    put(block, 37, textPointColour);
    put(block, 38, quint8(textToolsExtended));
    return QByteArray(block.data(), size);
}

DisplaySettings::DisplaySettings() {
    put(bytes, 2, qint16(768));
    put(bytes, 4, quint8(68));
    for (int i = 5; i <= 8; ++i)
        put(bytes, i, quint8(1));
    put(bytes, 42, quint8(68));
    put(bytes, 43, quint8(1));
    put(bytes, 44, quint16(1));
}

void DisplaySettings::read(QByteArrayView block) {
    take(bytes, block);
    const Fields in(bytes);
    attributeLabels = in.at<qint16>(0);
    sheetMemory = std::max<quint16>(1, in.at<quint16>(44));
}

// A mark, then the fields in their order.
constexpr char windowMark = 'K';

void WindowSettings::read(QByteArrayView block) {
    if (block.size() < 8 || block[0] != windowMark)
        return;
    startView = StartView(std::min<quint8>(quint8(block[1]), WholeInWindow));
    redrawMode = std::min<quint8>(quint8(block[2]), 3);
    filledAreas = block[3] != 0;
    automaticSave = block[4] != 0;
    memcpy(&traceLineCode, block.data() + 6, sizeof traceLineCode);
    if (!Codes::valid(ObjectType::Line, traceLineCode))
        traceLineCode = 90;
}

QByteArray WindowSettings::write() const {
    QByteArray block(size, 0);
    block[0] = windowMark;
    block[1] = char(startView);
    block[2] = char(redrawMode);
    block[3] = char(filledAreas);
    block[4] = char(automaticSave);
    memcpy(block.data() + 6, &traceLineCode, sizeof traceLineCode);
    return block;
}

MapState::MapState() {
    selection.setAll(true);
}

const TDelbladRec& MapState::sheet(int r, int c) const {
    return r >= 1 && r <= rows && c >= 1 && c <= columns ? sheets[(r - 1) * columns + c - 1] : noSheet;
}

TDelbladRec& MapState::sheet(int r, int c) {
    if (r >= 1 && r <= rows && c >= 1 && c <= columns)
        return sheets[std::size_t((r - 1) * columns + c - 1)];
    return beyond_ = noSheet;
}

PointD MapState::toInternal(PointD world) const {
    if (unitGround == 0)
        return {};
    return {(world.x - para.origin.x) / unitGround, -(world.y - para.origin.y) / unitGround};
}

void MapState::updateResolution() {
    unitMm = para.unitMm;
    unitGround = unitMm * para.scale / 1000;
}

namespace RivData {

bool SheetExists(int row, int column) {
    return std::as_const(map()).sheet(row, column).exists;
}

bool SheetOverlaps(int row, int column, const Box& box) {
    return std::as_const(map()).sheet(row, column).extent().meets(box);
}

bool PointInDelblad(Node p) {
    const Box sheet = std::as_const(map()).currentSheet().extent();
    return p.x > sheet.x0 && p.x < sheet.x1 && p.y > sheet.y0 && p.y < sheet.y1;
}

bool InsideCurrentSheet(PointD world) {
    return PointInDelblad(ToInternalInt(world));
}

std::optional<Segment> SheetCorners(bool world) {
    const TDelbladRec& sheet = std::as_const(map()).currentSheet();
    if (sheet.corner1.x == 0 || !InsideCurrentSheet(sheet.corner1) || !InsideCurrentSheet(sheet.corner2))
        return {};
    if (world)
        return Segment{sheet.corner1, sheet.corner2};
    return Segment{ToInternal(sheet.corner1), ToInternal(sheet.corner2)};
}

Box SheetsExtent() {
    Box all;
    for (const TDelbladRec& sheet : map().sheets) {
        if (!sheet.exists)
            continue;
        const Box box = sheet.extent();
        all.add({box.x0, box.y0});
        all.add({box.x1, box.y1});
    }
    return all;
}

WorldRect SheetsExtentWorld() {
    const Box box = SheetsExtent();
    const PointD northWest = ToWorld(Node{box.x0, box.y0}), southEast = ToWorld(Node{box.x1, box.y1});
    return {northWest.x, southEast.y, southEast.x, northWest.y};
}

bool OutOfRange(PointD p) {
    constexpr double low = -32000.001;
    const double high = map().wide ? 1e9 : 32000.001;
    return !(p.x >= low && p.y >= low && p.x <= high && p.y <= high);
}

bool IsCodeSelected(int type, int code) {
    return type >= 0 && type < Codes::types && map().selection.selected(ObjectType(type), code);
}

void InvertSelection() {
    TKodSelektering& selection = map().selection;
    for (auto& type : selection.codes)
        for (bool& code : type)
            code = !code;
    for (bool& type : selection.types)
        type = !type;
}

void SelectAll() {
    map().selection.setAll(true);
}

} // namespace RivData
