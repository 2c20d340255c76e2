// What an "O_" settings file has set, and all that a reader may ask: a test makes one in three lines. Lengths are
// millimetres on the map, places metres of the grid.
#pragma once

#include "maplib/definitions/Extent.h"
#include "rivycmd/exchange/AttributeConversion.h"
#include "rivycmd/exchange/FormatParameters.h"
#include "rivycmd/exchange/MapFormat.h"

// One IMPORT value: "0101; P L Y A0,1; Vägar.shp".
struct TInkorPara {
    QString sheet;                                                       // empty: the run's own
    std::array<bool, Codes::types> types{true, true, true, true, false}; // by ObjectType
    bool attributes = false;                                             // read by the map's attribute definitions
    int table = 0, conversion = 0;
    QString file; // a name or a pattern; with a folder it is taken as it stands, else it lies in the input folder

    static std::optional<TInkorPara> parse(const QString& text); // nothing without a type
    QString toText() const;
    bool reads(ObjectType type) const { return types[std::size_t(type)]; }
    std::optional<ObjectType> oneKind() const;
};

struct ImportJob {
    ImportJob();

    // ---- settings ----
    QString map = QStringLiteral("%ACTBASKAT%");
    QString logFile; // as an editor has it; runs are told by the interpreter
    QString sheet = QStringLiteral("0101");
    bool createMap = false, createSheet = false;
    QString newMap; // the map to create
    bool creates() const { return createMap || createSheet; }
    double printScale = 15000, resolution = 0.03; // of it; millimetres a map unit
    TUtbredning clip;
    bool convert = false; // places: (file - fileOrigin) * factor + gridOriginKm * 1000
    double factor = 1;
    PointD fileOrigin, gridOriginKm{1350, 6200}; // the latter as people are first offered it
    QString codeFile;                            // level spec of an "Sd" file
    QString attributeFile;                       // of an "Ia" file
    QString folder;
    QStringList inputs; // IMPORT values
    const MapFormat* format;
    int parameter = 0; // the number of the F_PARA that is being read
    double heightScale = 1;
    bool dosText = false, codeByFileName = false;
    enum NewCodes { AfterLast, NotStored, Given };
    int newCodes = AfterLast;
    std::array<int, Codes::types> givenCodes{-1, -1, -1, -1, -1}; // -1: automatic, and not stored
    // Where a record holds the code, angle, text, placement, height and letter spacing: a number from 1 or a name.
    std::array<QString, 6> fields{QStringLiteral("1")};
    enum Clear { WholeSheet, CodesOfTable, Nothing };
    int clear = Nothing;
    FormatParameters parameters; // a batch's next import keeps them

    // ---- the file that is being read ----
    TInkorPara input;
    std::optional<AttributeConversion> conversion; // of its columns
    double unitMm = 0.03, unitGround = 0.45;       // a map unit
    double tolerance() const;                      // how far a chord may lie from its curve, in the file's own lengths
};

// How many chords an arc needs to lie so close to it.
int chords(double radius, double sweep, double tolerance);
// The points of an arc from one place to another; the first and the last one included. Equal ends give the whole
// circle.
std::vector<PointD> arcPoints(PointD centre, PointD from, PointD to, bool clockwise, double tolerance);
