// Map texts: where they stand, how wide they are, and how they are drawn: a filled frame, an outline of the letters,
// the letters and the frame's line, in that order. Symbol strings are measured and drawn by RitaSymb. Letters are
// strokes of the map's own font or letters of a font file. Lengths are map units unless a name says mm.
#pragma once

#include "maplib/draw/MapText.h"
#include "maplib/geom/RivMath.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/symbology/Maner.h"

#include <QString>

namespace RitaText {

struct State {
    enum Frame { None, Rectangle, FilledRectangle, Circle, FilledCircle, Band, FilledBand, Symbol, FilledSymbol };
    Frame frame = None;
    double frameMargin = 0;
    int frameSymbol = 0;      // a point code
    bool outlinePass = false; // the outline of the letters is being drawn
    bool plain = false;       // in the pen that is set, without the symbology's colours and parts
    // SetTextRenderMode: texts too small to read are drawn all the same; letter codes stay as they are written.
    bool smallInFull = false, keepCodes = false;
    // Set by plots and exports for their time: letters always reach the driver as text, one by one, also when rotated.
    bool fontForced = false, letterByLetter = true, rotatedFont = false;
};
State& state();

// ---- layout ----
void SetTextPlacement(MapText& text, Node start, Node end, bool rotated, bool spread, bool bent, int alignment);
void LayoutText(MapText& text);
bool TextInView(const MapText& text);
double TextWidth(const MapText& text, const QString& words); // their first line, in the text's code and style
int LetterCount(const MapText& text, const QString& words);  // 0 for symbol strings
PointD AlignmentOffset(const MapText& text, int alignment);  // from the text's own alignment point to that of another
Node ShiftByAlignment(const MapText& text, Node point);      // from the alignment point to where the base line begins
void SetTextRenderMode(bool smallInFull, bool keepCodes);
// Letters of the older font that files write as codes such as "A_'&".
void ConvertSpecialLetters(QString& text, bool toLetters);

// ---- drawing ----
void DrawText(const MapText& text, Node at);          // with its start point there
void DrawTextPlain(const MapText& text);              // at its start point, letters only, in the pen that is set
void DrawPlacementThroughDriver(const MapText& text); // every letter as a text of its own; for bent texts
void MeasureText(MapText text, Box& box);             // widens it by all that the text covers
void MeasureText(ObjectType type, int code, const TextPlacement& placement, Box& box);
void DrawTextCode(int code, int part, bool inColours);
void DrawSymbolCode(int code, int part, bool allParts);
void SetTextStyle(const TManerDef& definition, int part); // 0 letters, 1 their outline, 2 filled frame, 3 frame line
void SetTextFrame(int kind, int symbolCode, double sizeMm);

// ---- attribute labels ----
MapText LabelText(const QString& text, const AttributeStyle& style);
bool DrawLabel(const QString& text, const AttributeStyle& style, Node at);
void DrawAreaLabels(bool plain);

} // namespace RitaText
