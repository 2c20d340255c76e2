// Lines as their symbology wants them: up to three pens, dashes with one or two lengths, symbols along the line in
// groups or on the dashes, two-part and double lines. A pattern runs on across the nodes of a line and starts anew with
// the next one. Marker nodes in a line change it on the way: see Node.h for their kinds.
//
// Lengths are map units, angles follow y downward: the positive side of a line is to its right as one walks along it on
// the printed map.
#pragma once

#include "maplib/geom/Node.h"
#include "maplib/geom/RivMath.h"
#include "maplib/store/MapObjects.h"
#include "maplib/symbology/Maner.h"

#include <array>
#include <optional>

namespace RitaLinj {

// The definition in map units, checked so that no pattern can stand still.
struct Style {
    std::array<TManerPen, 3> pen;
    std::array<double, 3> pixels{1, 1, 1}; // pen widths, unrounded
    int kind = 0, first = 0;               // TManerDef::Kind and FirstPart
    int shape = 0;
    double dash = 0, gap = 0, dash2 = -1, gap2 = -1;
    double spacing = 0, step = 0, halfGroup = 0;
    int count = 1;
    int startPercent = 0, dashPercent = 0, gapPercent = 0;
    double side = 0, width = 0, length = 0; // of the symbols
    bool alternate = false;
    double offset1 = 0, offset2 = 0;
    bool centre = false;
    double reach = 0;         // how far from the line all this goes
    bool secondFirst = false; // the second part is the wider one and goes beneath

    bool dashedFirst() const { return first == TManerDef::FirstDashed || first == TManerDef::FirstTwoDashes; }
    bool dashed() const {
        return kind == TManerDef::Dashed || kind == TManerDef::TwoDashes ||
               (kind >= TManerDef::SymbolLine && dashedFirst());
    }
};

// Where the pattern stands on the line being drawn.
struct Pattern {
    Node at;
    bool inDash = true, secondDash = false, secondGap = false;
    double remaining = 0;      // of the current dash or gap
    double symbolDistance = 0; // to the next symbol, 0 none
    int group = 0;             // symbols left in the group
    bool otherSide = false, symbolAtStart = false;
    bool penUp = false;
    bool lastSegment = false;
    std::optional<PointD> corner; // a piece of dash before a corner that is not drawn yet
    bool restart = false;         // ... and the pen has to go back to it
};

// The pattern of every line starts in a gap or a dash that is partly behind; the batch run's dash splitting sets it.
struct StartPhase {
    bool on = false, inDash = false;
    double percent = 0;
};

struct State {
    Style style;
    Pattern pattern;
    StartPhase phase;
    int pass = 0; // 0 all parts at once, 1 first part, 2 second part and symbols, 3 centre line
    int activePen = 0;
    bool joins = false; // dashes have flat ends, so corners within them need care
    bool tracing = false;
    bool ownPen = false; // the pen that the caller has set draws the first part
    int node = 0;        // index of the node that the current segment leads to
};
State& state();

void SetLineStyle(const TManerDef& definition, int part); // part 0..2: whose pen is set
void SelectLineCode(int code);
inline void OwnPen(bool keep) {
    state().ownPen = keep;
}

Node GetLinePoint();

void DrawLine(const Line& line); // with all its parts, in the style set before
void DrawLineCode(int code, int part, bool allParts);
void DrawLinesWithStyle(const TManerDef& definition, int code, int part);

// The line's dashes as MoveTo and LineTo, or its symbols as dots, to the driver in force; no pen is set.
void TraceLine(const Line& line);

struct Kind {
    bool dashed = false, symbols = false;
};
Kind DashKind();
bool AtGroupEnd(); // asked while a symbol is drawn: is it the last of its group?

struct DashPattern {
    double dash = -1, gap = -1, secondDash = -1; // -1: the style has none
    double halfGroup = 0;
    double percent = -1; // of the dash or the spacing, as a fraction
    double spacing = -1;
    bool notOnBoth = false;
};
DashPattern GetDashPattern();

// After TraceLine: how the end of the line must change so that its pattern ends whole.
struct Correction {
    int which = 0; // 1 the element before the last one, 2 the last one
    double amount = 0;
};
std::optional<Correction> DashEndCorrection(bool shorten, bool closed);

} // namespace RitaLinj
