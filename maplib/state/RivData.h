// The state of the open map: its sheets, scale and origin, projection, visible codes and the settings blocks of the
// definitions file. Internal map units are whole numbers with y downward; world coordinates are metres of the map's
// grid with x east and y north. The folder and name of the map are ProjUtil's.
#pragma once

#include "maplib/Codes.h"
#include "maplib/MapSession.h"
#include "maplib/geom/Projection.h"

#include <QByteArrayView>
#include <QString>

// One of the map's 10 x 10 sheets. It covers x0..x0 + m*w and y0..y0 + m*h in internal units.
struct TDelbladRec {
    bool exists = false;
    qint32 x0 = Node::none, y0 = Node::none;
    qint32 w = 1023, h = 1023; // steps
    qint32 m = 2;              // internal units a step
    qint32 count = 4;
    PointD corner1, corner2; // north-west and south-east of the fitting rectangle, world; corner1.x 0: not set
    qint16 layer = 0;        // positive: marked; the size is its place in the drawing order

    Box extent() const; // edges included
    friend bool operator==(const TDelbladRec&, const TDelbladRec&) = default;
};

struct TKartPara {
    qint16 setting = 20;
    double unitMm = 0.03;      // millimetres on the map an internal unit
    double scale = 15000;      // the map's scale denominator
    double inputScale = 10000; // that of the paper map it is digitised from
    PointD origin;             // world place of internal (0, 0)
};

// Settings blocks of RIVDEF.DAT. Each is made with its start values; read() takes the block's bytes as they lie in the
// file (a short block leaves the rest as it was), bytes without a name here stay in `bytes`.
struct ProgramSettings {
    static constexpr int size = 110;
    bool attributes = false; // objects carry attributes
    qint16 safeSaving = 0;
    bool fileLocking = false; // map files are locked while they are worked on
    std::array<char, size> bytes{};
    ProgramSettings();
    void read(QByteArrayView block);
};

struct TDrawOptions {
    static constexpr int size = 64;
    quint8 colourMode = 1;           // 0 CMYK, 1 transparent areas, 2 transparent with plot patterns
    bool rightAngles = false;        // O: rubber bands held level or upright
    bool optionK = false;            // K
    bool lengthsInKm = false;        // L
    bool scrollAtEdge = true;        // R
    bool beep = false;               // J
    bool screenFit = false;          // I: tablet points use the screen fit
    bool alternativeMenuFit = false; // D
    qint16 followMode = 0;           // F: 0 follow, 1 point, 2 point at once
    qint16 searchScope = 1;          // S: 0 all codes, 1 the same level, 2 the same number
    qint16 snapDistance = 2;         // internal units
    bool grid = false;               // G
    bool gridLocked = false;
    bool gridInKm = true; // else millimetres on the map
    double gridWidth = 1, gridHeight = 1;
    bool widthsByMm = true;     // B: line widths are not thinned at coarse scales
    bool redrawModes = false;   // U
    quint8 textPointColour = 0; // 0 unseen .. 7 black
    bool textToolsExtended = false;
    std::array<char, size> bytes{};
    TDrawOptions();
    void read(QByteArrayView block);
    QByteArray write() const;
};

struct DisplaySettings {
    static constexpr int size = 57;
    qint16 attributeLabels = 0; // 1: drawn
    quint16 sheetMemory = 1;    // 1, 2 or 4: how large pictures and sheets may be; never 0
    std::array<char, size> bytes{};
    DisplaySettings();
    void read(QByteArrayView block);
};

// How the map window begins, and what it does by itself.
struct WindowSettings {
    static constexpr int size = 66;
    enum StartView : quint8 { NominalScale, WholeSheet, WholeInWindow };
    StartView startView = WholeInWindow;
    quint8 redrawMode = 0; // 0 the open sheet, 1 several, 2 by a plot log, 3 by a draw list
    bool filledAreas = true;
    bool automaticSave = false;      // about once a minute
    quint8 pointingDevice = 0;       // 0 mouse with two buttons, 1 with three, 2 tablet
    qint16 traceLineCode = 90;       // of the line that follows a GPS receiver
    void read(QByteArrayView block); // nothing changes when nobody has written it
    QByteArray write() const;
};

// The rectangle last given in the drawing program; it counts only in the map whose folder it names.
struct StoredClip {
    QString folder;
    qint32 x0 = 0, y0 = 0, x1 = 0, y1 = 0; // internal units
};

struct MapState {
    static constexpr int rows = 10, columns = 10;

    bool wide = false; // 32-bit coordinates (up to 1e9), else within +-32000
    std::array<TDelbladRec, rows * columns> sheets{};
    int row = 1, column = 1; // the current sheet
    TKartPara para;
    double unitMm = 0.03;                            // copy of para.unitMm, which plot runs change
    double unitGround = 0.45;                        // metres on the ground an internal unit
    std::array<double, 4> symbolFactors{1, 1, 1, 1}; // sizes of points, line patterns, areas, line widths
    quint8 symbolFactorsFlag = 1;
    TProjektion projection;
    bool oldIndex = false; // the sheet index has a foreign header: defaults are in use and it must not be written

    TKodSelektering selection;  // codes that are seen
    TKodSelektering inputLocks; // codes that the current sheet takes no new objects of
    StoredClip clip;
    ProgramSettings program;
    TDrawOptions draw;
    DisplaySettings display;
    WindowSettings window;
    QString fontsFolder, secondFolder; // the second holds the picture archives
    std::array<TTransformPara, 3> fits;
    bool fileActive = true; // this program may write the open map
    bool oemTexts = false;  // texts of the map's files are in code page 850

    MapState();

    // Rows and columns are 1..10; anything else is a sheet that does not exist, and what is written to it is lost.
    const TDelbladRec& sheet(int row, int column) const;
    TDelbladRec& sheet(int row, int column);
    const TDelbladRec& currentSheet() const { return sheet(row, column); }

    PointD toWorld(PointD internal) const {
        return {para.origin.x + internal.x * unitGround, para.origin.y - internal.y * unitGround};
    }
    // A map without scale (unitGround 0) puts everything at (0, 0).
    PointD toInternal(PointD world) const;
    void updateResolution();

private:
    TDelbladRec beyond_;
};

namespace RivData {

inline MapState& map() {
    return session().part<MapState>();
}
inline void UpdateResolution() {
    map().updateResolution();
}

inline double UnitMm() {
    return map().unitMm;
} // millimetres on the map an internal unit
inline double UnitGround() {
    return map().unitGround;
} // metres on the ground an internal unit
inline double MapScale() {
    return map().para.scale;
}
inline double InputScale() {
    return map().para.inputScale;
}
inline TDrawOptions& DrawOptions() {
    return map().draw;
}
inline std::array<double, 4>& SymbolFactors() {
    return map().symbolFactors;
}

inline PointD ToWorld(PointD internal) {
    return map().toWorld(internal);
}
inline PointD ToInternal(PointD world) {
    return map().toInternal(world);
}
inline Node ToInternalInt(PointD world) {
    return RivMath::RoundCoord(ToInternal(world));
}

bool SheetExists(int row, int column);
bool SheetOverlaps(int row, int column, const Box& box); // touching is enough
bool InsideCurrentSheet(PointD world);                   // its edges are outside
bool PointInDelblad(Node p);                             // the same in internal units
// North-west and south-east corner of the current sheet's fitting rectangle; nothing when it is not set or not inside
// the sheet.
std::optional<Segment> SheetCorners(bool world);
Box SheetsExtent(); // of all sheets, internal units; empty() when there is none
struct WorldRect {
    double west = 0, south = 0, east = 0, north = 0;
};
WorldRect SheetsExtentWorld();
bool OutOfRange(PointD internal);

// The code's own flag; the type flags are not looked at.
bool IsCodeSelected(int type, int code);
inline bool IsCodeSelected(ObjectType type, int code) {
    return IsCodeSelected(int(type), code);
}
void InvertSelection();
void SelectAll();

} // namespace RivData

// Puts the code selection back at the end of the scope.
class CodeSelectionScope {
public:
    CodeSelectionScope() : state_(RivData::map()), before_(state_.selection) {}
    ~CodeSelectionScope() { state_.selection = before_; }
    CodeSelectionScope(const CodeSelectionScope&) = delete;
    CodeSelectionScope& operator=(const CodeSelectionScope&) = delete;

private:
    MapState& state_;
    TKodSelektering before_;
};
