// Map texts: where they stand, how wide they are, and how they are drawn: a filled frame, an outline of the letters,
// the letters and the frame's line, in that order. The current text is the store's text buffer (LagraTxt::Buffer);
// while it is in symbol mode, measuring and drawing go to RitaSymb. Letters are strokes of the map's own font or
// letters of a font file. Lengths are map units unless a name says mm.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/RivMath.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/symbology/Maner.h"

#include <QString>

using AttributeStyle = std::array<quint8, 7>;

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

// ---- layout of the current text ----
void SetTextPlacement(Node start, Node end, bool rotated, bool spread, bool bent, int alignment);
void LayoutText();
bool TextInView();
double TextWidth(const QString& text); // its first line, in the current text's code and style
double TextWidthOf(const QString& text);
int LetterCount(const QString& text);  // 0 in symbol mode
PointD AlignmentOffset(int alignment); // from the current text's own alignment point to that of another
Node ShiftByAlignment(Node point);     // from the alignment point to where the base line begins
void SetTextRenderMode(bool smallInFull, bool keepCodes);
// Letters of the older font that files write as codes such as "A_'&".
void ConvertSpecialLetters(QString& text, bool toLetters);

// ---- drawing ----
void DrawText(Node at); // the current text with its start point there
void DrawTextBody(Node at);
void DrawTextPlain();              // at its start point, letters only, in the pen that is set
void DrawPlacementThroughDriver(); // every letter as a text of its own; for bent texts
void MeasureText(Box& box);        // widens it by all that the text covers
void DrawTextCode(int code, int part, bool inColours);
void DrawSymbolCode(int code, int part, bool allParts);
void SetTextStyle(const TManerDef& definition, int part); // 0 letters, 1 their outline, 2 filled frame, 3 frame line
void SetTextFrame(int kind, int symbolCode, double sizeMm);

// ---- attribute labels ----
void SetLabelText(const QString& text, const AttributeStyle& style);
bool DrawLabel(const QString& text, const AttributeStyle& style, Node at);
void DrawAreaLabels(bool plain);

// ---- edits that redraw what they change ----
void ChangeTextCode(int code, bool redraw, bool ask);
// Texts: `second` is the new text. Symbol strings: the symbol number `first` becomes `second`. True when the placement
// went away with its last letter.
bool ReplaceCurrentText(const QString& first, const QString& second, bool redraw);
struct NewTextStyle {
    int tenthsOfMm = 20;
    bool italic = false, bold = false, underline = false;
};
void AddText(int code, const NewTextStyle& style, Node start, Node end, bool draw, const QString& text);

} // namespace RitaText
