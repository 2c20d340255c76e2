// How each object code is drawn: pens, dashes, patterns, symbols, text styles. One TManerDef per code and level; a
// TManerListor is a whole symbology set as its file gives it. Lengths are millimetres on the printed map unless a
// comment says otherwise; colours are percent of cyan, magenta, yellow and black beside a colour number for the screen.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/Node.h"

#include <QString>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

// A pen. A part of a definition that has no colour of its own on a separation or film carries -10 there.
struct TManerPen {
    static constexpr int notOnFilm = -10;

    // A screen of the pen's own for PostScript plots.
    struct Screen {
        int frequency = 0; // lines per inch
        int angle = 0;     // degrees
        int spot = 0;      // 0 dot, 1 ellipse, 2 line
    };
    // Which layer of which outside symbol the pen was made from.
    struct Source {
        int symbol = 0, layer = 0;
    };

    quint8 Color = 7; // colour number: 0 white ... 7 black
    bool Overprint = false;
    qint8 Tone = 100;
    std::array<qint8, 4> Cmyk{notOnFilm, notOnFilm, notOnFilm, 100};
    std::array<qint8, 20> Film; // one value per film of the set
    float Width = 0.125f;       // mm
    quint8 PixelWidth = 1;      // on the screen, without exact widths
    quint8 Flag2 = 1;           // kept as read
    quint8 Cap = 0;             // 0 butt, 1 round, 2 square
    quint8 Join = 1;            // 0 mitre, 1 round, 2 bevel
    // Screen and source share three bytes of the file; the last one tells which of them it is.
    std::array<quint8, 3> Tag{};

    TManerPen() { Film.fill(notOnFilm); }
    static TManerPen cleared(); // as an area's second pen begins: no colour at all

    bool hasScreen() const { return Tag[0] > 0 && Tag[2] < 0x80; }
    Screen screen() const { return {Tag[0], qint8(Tag[1]), Tag[2]}; }
    Source source() const { return {Tag[0] << 8 | Tag[1], Tag[2] & 0x7f}; }
    void setSource(Source source);

    friend bool operator==(const TManerPen&, const TManerPen&) = default;
};

// One code at one level. All types share one record; a type reads only its own fields and pens:
//   pen    points   lines         areas           texts           symbols
//   0      part 0   main line     fill            letters         the symbols
//   1      part 1   second part   second colour   letter outline  background
//   2      part 2   centre line   border          frame fill      -
//   3      -        -             -               frame outline   -
struct TManerDef {
    // Where the definition comes from when files inherit from each other.
    enum class Origin : quint8 { Inherited = 0, Own = 1, OwnReplacing = 2 };

    explicit TManerDef(ObjectType type = ObjectType::Point); // the type's defaults

    ObjectType Type;
    int Code = 0;
    int Level = 0;               // -9..9; 0 is the one drawn, plot logs address the others
    quint8 LayerClass = 0;       // the line search can be kept to codes of one class
    quint8 DefaultAlignment = 0; // 1..9 for new texts and symbol strings, 0: none given
    QString Name;                // up to 25 characters
    QString Description;         // up to 50 characters
    Origin Own = Origin::Own;
    std::array<TManerPen, 4> Pen;

    // Points: three drawings, drawn with pens 0, 1 and 2. A node's x is command * 1000 + x (with the sign of x), in
    // 0.05 mm at size 1; y grows downward. Commands: 0 line, 1 move, 3 dot, 4 fill begins, 5 hole begins.
    std::array<Nodes, 3> PointDrawing;
    float PointSize = 1;
    Nodes Glyph; // a letter of a font in place of the drawings; see LagraMan::DecodeTrueTypeSymbol

    // Lines
    enum Kind : quint8 { Solid, Dashed, TwoDashes, SymbolLine, TwoPart, Double };
    enum FirstPart : quint8 { FirstSolid, FirstDashed, FirstTwoDashes, SymbolsOnly };
    enum Shape : quint8 {
        Dot,
        Along,
        Across,
        Beside, // from the line to one side
        Slanted,
        HalfArrow,
        Arrow,
        Cross,
        SlantedCross,
        Ellipse,
        HalfEllipse,
        Triangle,
        PointSymbol // of PointCode
    };
    quint8 LineKind = Solid;
    quint8 AreaBoundary = 0; // not 0: the line bounds areas; the number is its polygon group
    float GroundWidth = 0;   // metres of ground that the line takes from the areas it crosses; 0 none
    float DashLength = 2, GapLength = 0.5f, Dash2Length = 1, Gap2Length = 1;
    quint8 SymbLinTy = FirstSolid; // FirstPart of symbol lines and lines of several parts
    quint8 SymbolShape = Dot;
    float SymbolSpacing = 2; // from one symbol group to the next
    float GroupStep = 0.5f;  // between the symbols of a group
    float SideOffset = 0, SymbolWidth = -1, SymbolLength = -1;
    std::array<float, 2> Spare{-1, -1}; // kept as read
    quint8 GroupCount = 1;              // symbols in a group
    qint8 StartPercent = 50;            // first group, in percent of the spacing
    qint8 DashPercent = 50;             // symbols on each dash, in percent of its length; negative: none
    qint8 GapPercent = -10;             // the same on each gap
    bool AlternateSides = false;
    int PointCode = 0;
    int SpareCode = -1;             // kept as read
    float Offset1 = 0, Offset2 = 0; // a double line's two sides; both 0: half the widths of pens 0 and 1
    bool CentreLine = false;
    // A pattern of more than two dashes, as imports of outside symbols make it: lengths in pattern units, dash first.
    std::vector<quint8> DashList;
    bool StartsWithGap = false;

    // Areas
    bool HatchLines = false; // for print the fill may be drawn as lines
    bool Underlay = false;   // a solid fill in pen 1 beneath the hatch
    bool Border = false;
    int PatternKind = 0; // side of the screen pattern: 0 solid, 8 eight rows of eight pixels
    int HatchCount = 0;  // side of the hatch mask
    float HatchSpacing = 0.05f;
    bool HatchDots = false;
    quint8 HatchKind = 0;          // 0 horizontal, 1 vertical, 2 both, 3 diagonal, 4 the other diagonal, 5 both
    std::vector<quint8> Pattern;   // rows of whole bytes, bit 0 leftmost
    std::vector<quint8> HatchMask; // HatchCount rows of whole bytes

    // Texts and symbol strings
    float Height = 2;         // mm; for symbols the symbol size
    float Spacing = 1;        // between lines of a text (0 or less: 0.2 of the height) or between symbols
    bool StylePrefix = false; // objects of the code carry a style of their own
    quint8 FrameShape = 0;    // texts: 0 rectangle, 1 circle, 2 band, 3 point symbol; symbols: 0..5

    // Texts
    float FrameSize = 1;
    bool LetterOutline = false, FrameFill = false, FrameOutline = false; // pens 1, 2 and 3 in use
    bool PlaceName = false;
    quint8 Justification = 0; // of several lines: 1 left, 2 right, else centred
    char LineBreak = '|';
    bool Italic = false, Bold = false, Underline = false;
    int FrameSymbolCode = 0;            // point code for frame shape 3
    QString Font = QStringLiteral("0"); // its first character, '0'..'9', is the font number

    // Symbols
    bool Background = false;                 // pen 1 in use
    bool Frame = false;                      // drawn with pen 0
    quint8 SpareFlag = 0;                    // kept as read
    std::array<int, 2> SpareValues{0, 1000}; // kept as read
    bool TrueType = false;                   // the symbols are letters of FontName
    QString FontName;                        // up to 125 characters
    std::array<TManerPen, 6> PartPen;        // kept as read; drawing uses pen 0 for all parts

    // Bytes in one pattern of the given side: a row takes whole bytes.
    static int patternBytes(int side) { return side <= 0 ? 0 : side * ((side + 7) / 8); }
};

// What a letter used as a point symbol is made of.
struct TTrueTypeSymbInfo {
    QString fontName;
    int character = 0;
    std::array<qint32, 5> values{}; // placement and size of the letter, as the drawing layer reads them
};

// One step of a drawing order: a pen of a code's definition.
struct TManerOrderEntry {
    ObjectType type = ObjectType::Point;
    int pen = 0;
    int code = 0; // negative: a separator that keeps its place
    int level = 0;
    bool visible = true;
    int definition = -1; // index in the type's list of definitions, -1 none
};
using ManerOrder = std::vector<TManerOrderEntry>;

struct TManerSetPara {
    TManerDef::Origin presence = TManerDef::Origin::Inherited; // Inherited: the file has no block of its own
    std::array<double, 4> reals{0.5, 0.7, 1.0, 2.0};           // kept as read, as are codes and real
    std::array<int, 4> codes{-1, -1, -1, -1};
    double real = 0.7;
    int transferLineCode = -1; // lines of this code are not written to map files; -1 none
    int themeAreaCode = 42;    // where theme maps put stands without a theme colour
};

class TManerListor {
public:
    static constexpr int maxFiles = 10, films = 20, maxLevel = 9;
    enum Order { PlotOrder = 0, DrawOrder = 1, ProcessOrder = 2, FilmOrder = 6, orders = 26 };
    // The definitions of one level by code; nullptr where there is none.
    using LevelTable = std::array<std::array<TManerDef*, 400>, Codes::types>;

    TManerListor() = default;
    TManerListor(const TManerListor&) = delete;
    TManerListor& operator=(const TManerListor&) = delete;

    std::array<QString, maxFiles> inherits; // level spec of the file that file i inherits from, empty: none
    int orderMode = 1;                      // 0 none stored, 1 this file's, 2 merged with the inherited files'
    std::array<std::vector<std::unique_ptr<TManerDef>>, Codes::types> definitions;
    TManerSetPara para;
    std::array<ManerOrder, orders> order; // two general ones (the screen follows DrawOrder), cyan to black, films
    std::array<QString, films> filmNames; // up to 7 characters

    // nullptr for a level that holds nothing.
    const LevelTable* level(int level) const;
    TManerDef* find(ObjectType type, int code, int level = 0) const;
    // Adds a definition and enters it in its level's table; nullptr (and nothing added) when its code or level is out
    // of range.
    TManerDef* add(TManerDef definition);

    void rebuildTables(); // after definitions were changed or added by hand
    void sort();          // definitions by code, then level
    void refreshOrder();  // drops and adds entries so that every pen in use stands in its orders
    bool orderChanged = false;

private:
    std::array<std::unique_ptr<LevelTable>, 2 * maxLevel + 1> levels_;
    LevelTable& makeLevel(int level);
};
