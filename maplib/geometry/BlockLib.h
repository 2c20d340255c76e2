// Operations on all that a map holds or that lies in a rectangle of it: move, copy, scale, turn, mirror, align, delete,
// recode, cut, measure, transform. Lengths and places are internal units; y grows southward.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/Projection.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/KarFile.h"
#include "maplib/store/SlotList.h"

#include <functional>
#include <optional>

struct MapState;

namespace BlockLib {

// What the map's objects cover, in internal units; empty() for an empty map. `withWidths`: lines as wide as they are
// drawn.
Box MapExtent(bool withWidths);

// ---- objects outside the store: every node to its place, with label anchors; markers keep their values ----
using Place = std::function<Node(Node)>;
void move(Line& line, const Place& place);
void move(Area& area, const Place& place);
void move(PointObject& point, const Place& place);
void move(TextGroup& group, const Place& place); // sizes stay
void move(MapContents& sheet, const Place& place);

// ---- the block: what lies in a rectangle of the open map ----
struct Block {
    enum Kind {
        Move, // by at[0]
        Delete,
        CutOutside, // away goes what lies outside; lines and areas are cut at the edge
        Extent,     // changes nothing
        Scale,      // from the corner (box.x0, box.y0), so that box.x1 becomes at[0].x
        ScaleBoth,  // ... and box.y1 becomes at[0].y
        Rotate,     // about (box.x0, box.y0): east turns to the direction of at[0]
        Copy,       // moved by at[0]; copies carry no attributes
        Recode,     // objects of `code` get `target`
        Factor,     // from the map's origin, then moved by at[0]
        Transform,  // by `place`
        Mirror,     // a copy, across the line from at[0] to at[1]
        Align       // each object to the box's edge or middle, see `alignment`
    };
    Kind kind = Move;
    // None: the whole map. An object counts when it lies wholly inside, off the edges.
    std::optional<Box> box;
    std::optional<Box> view; // what is turned or mirrored must stay within it
    std::array<Node, 2> at{};
    double factor = 1;     // Factor; dash and symbol markers grow with it
    bool allGrows = false; // Factor: letters grow along, and dashes are fitted anew instead
    ObjectType type = ObjectType::Point;
    int code = 0, target = 0;              // Recode; a negative target deletes
    bool symbolNumbers = false;            // Recode: the numbers in symbol strings, not the strings' codes
    std::optional<bool> scaleTexts = true; // Scale; none: asks once, as the editor wants it
    int alignment = 0;                     // 0 west edges, 1 middles, 2 east, 3 northern, 4 middles, 5 southern edges
    Place place;                           // Transform; crossing objects change only inside the box
    bool whole = false;                    // Transform: only objects that lie wholly inside
    std::vector<AreaShapes::Rings> areas;  // the block is what these cover, in place of the box
    Ref<Area> spared;                      // an area that is left alone
    bool allCodes = true;                  // else those that are selected
    bool areasOnly = false;
    bool plainOnly = false; // what carries attributes is left alone
};
// What has changed and must be drawn anew; for Extent what the objects cover (empty() without any). Nothing when the
// block was refused, after a status text; the map is unchanged then.
std::optional<Box> ProcessBlock(const Block& block);

// ---- a transformation of the whole map or of a block ----
// What a check's parameters or the editor's dialog have set.
struct Transformation {
    enum Type { MovedByPoints, FittedToPoints, Affine, Projection } type = MovedByPoints;
    // MovedByPoints: 0 moved and turned, 1 moved, 2 turned. FittedToPoints: 0 Helmert, 1 affine through three pairs,
    // 2 affine over four.
    int mode = 0;
    bool insideOnly = false; // only objects that lie wholly inside a block
    TPassPunkter points;     // metres of the grid; kind and scale are set from the type and the mode
    TTransformPara affinity; // Affine: internal units
    TProjektion target;      // Projection
};
struct Prepared {
    std::function<PointD(PointD)> place; // internal units to internal units; out of range where it has no image
    TTransformPara affinity;             // what `place` does, but for a projection
    RivMath::Residuals residuals;        // mm on the map
    double scaleX = 1, scaleY = 1;       // of the map after it, as denominators
    PointD origin;                       // Projection: the map's new origin
};
// Nothing when it cannot be done or changes nothing.
std::optional<Prepared> PrepareTransformation(const Transformation& wanted, const MapState& map);

} // namespace BlockLib
