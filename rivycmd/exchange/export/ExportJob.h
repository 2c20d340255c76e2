// What an "E_" settings file has set, and all that a writer may ask: a test makes one in three lines. Lengths are
// millimetres on the map, places metres of the grid.
#pragma once

#include "maplib/definitions/Extent.h"
#include "maplib/definitions/SheetSelection.h"
#include "maplib/geom/Projection.h"
#include "maplib/state/RivData.h"
#include "rivycmd/exchange/FormatParameters.h"
#include "rivycmd/exchange/MapFormat.h"
#include "rivycmd/exchange/export/CodeNames.h"

#include <QSet>

// One EXPORT value: "; P L Y T ;" or "0101; Yl A3,5 F2=AB; Ytor".
struct TUtkorPara {
    enum As : quint8 { No, Itself, Lines, Points, Texts };
    enum Attributes : quint8 { Plain, With, Without, Both };

    std::array<As, Codes::types> as{Itself, Itself, Itself, Itself, No}; // by ObjectType
    Attributes attributes = Plain;
    int table = 0, conversion = -1; // of the attribute definitions; -1: none
    QString filter;
    QString name;                        // empty: one file a sheet; "*...": one a code; else one for all sheets
    std::optional<TDelbladUrval> sheets; // its own

    static std::optional<TUtkorPara> parse(const QString& text); // nothing when it names no type
    QString toText() const;

    // The one kind of object that goes out, as what it is drawn; nothing when there are several or none.
    std::optional<ObjectType> oneKind() const;
    bool has(ObjectType type) const { return as[std::size_t(type)] != No; }
    bool filePerCode() const { return name.startsWith(u'*'); }
    bool records() const { return attributes == With || attributes == Both; }
};

// A column of an attribute line.
struct ExportColumn {
    QString name;
    char type = 'S'; // S text, I integer, F real
    int width = 0, decimals = 0;
    bool isName = false;      // of the object's code: the format fills it in
    bool isNumber = false;    // the running number; formats that write an object as several records count these
    bool isPlacement = false; // of a text
};

struct ExportJob {
    ExportJob();

    // ---- settings ----
    QString map = QStringLiteral("%ACTBASKAT%");
    QString logFile; // as an editor has it; runs are told by the interpreter
    TDelbladUrval sheets;
    TUtbredning clip;
    bool alternative = false; // attribute lines also give places within a rectangle of this size
    double alternativeWidth = 0, alternativeHeight = 0;
    bool simpleSelection = true;
    enum Codes { All, AsLeft, File } codes = All; // of the simple one
    QString selection;                            // level spec of an "S_" or "Sd" file
    QString attributeFile;                        // of an "Ia" file
    QString folder;
    QStringList outputs; // EXPORT values
    const MapFormat* format;
    int parameter = 0; // the number of the F_PARA that is being read
    bool splitHyphenated = false, splitBent = false;
    double heightFactor = 1; // of texts and symbols
    double turn = 360;       // angles of attribute lines: one revolution, its direction, and where it begins
    bool clockwise = false;
    int zeroNorth = 0;
    bool keepLock = false;
    int decimals = 2;
    enum Gaps { Ignored = 1, Removed = 2, AsCode = 3 };
    int gaps = Ignored;

    FormatParameters parameters;

    QStringList written;                 // by this run
    bool inside = false, beside = false; // the extent: outputs with objects there, and without

    // ---- the file that is being written ----
    QString mapName;
    TUtkorPara output;
    RivData::WorldRect extent;
    PointD sheetCorner;                // the sheet's lower left one
    QSet<QByteArray> keptNames;        // keys of place names that stay in the map without going out
    std::vector<ExportColumn> columns; // of the attribute conversion; empty: none
    CodeNames names, styles;
    double unitMm = 0.03, unitGround = 0.45; // a map unit
    TProjektion projection;
    std::vector<std::pair<ObjectType, int>> usedCodes; // that have objects: lines, points, areas, texts, symbols

    double ground(double mm) const { return mm / unitMm * unitGround; } // metres
    bool withoutPlacement() const;                      // it has records, and they don't say how a text is placed
    double angleOf(const ExchangeObject& object) const; // counted as VINK_KONV says; 0: not turned
};
