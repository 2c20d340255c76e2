// Plane geometry on map places: rounding, distances, directions, offset lines and fitted transformations. Plain
// functions and small objects; nothing is remembered between calls. Projections are in Projection.h.
#pragma once

#include "maplib/geom/Node.h"

#include <array>
#include <cmath>
#include <optional>

// A place between the nodes, in internal units (y downward) or in metres of the grid (x east, y north): the caller
// knows.
struct PointD {
    double x = 0, y = 0;

    constexpr PointD() = default;
    constexpr PointD(double px, double py) : x(px), y(py) {}
    constexpr PointD(Node n) : x(n.x), y(n.y) {}
    friend constexpr PointD operator+(PointD a, PointD b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr PointD operator-(PointD a, PointD b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr PointD operator*(PointD a, double k) { return {a.x * k, a.y * k}; }
    friend constexpr PointD operator*(double k, PointD a) { return a * k; }
    friend constexpr bool operator==(PointD, PointD) = default;
};

struct Segment {
    PointD a, b;
    friend constexpr bool operator==(Segment, Segment) = default;
};

// X = p0 + p1*x + p2*y, Y = p3 + p4*x + p5*y
struct TTransformPara {
    std::array<double, 6> p{0, 1, 0, 0, 0, 1};
    PointD operator()(PointD q) const { return {p[0] + p[1] * q.x + p[2] * q.y, p[3] + p[4] * q.x + p[5] * q.y}; }
    friend bool operator==(const TTransformPara&, const TTransformPara&) = default;
};

// Control points: where `source` lies now and where it belongs.
struct TPassPunkter {
    // 0 shift by pair 1; 1 rotation from pairs 1 and 2 with `scale` kept; 2 similarity through pairs 1 and 2;
    // 3 affine through three pairs; 4 least-squares affine over four.
    int kind = 0;
    double scale = 1;
    std::array<PointD, 4> source{}, target{};
};

namespace RivMath {

// To the nearest whole unit, halves to even, kept within -32000..1 000 000 000.
qint32 RoundCoord(double value);
Node RoundCoord(PointD p);

double Distance(PointD a, PointD b);
inline double DistanceInt(Node a, Node b) {
    return Distance(a, b);
}
double Length(const Nodes& line); // markers stepped over
// The larger of the two axis differences, and keeping it in `best` when it is smaller.
quint32 AxisDistance(Node a, Node b);
bool KeepIfNearer(Node a, Node b, quint32& best);

// The place of the segment from a to b that lies nearest to p.
struct Foot {
    PointD at;
    double along = 0; // 0 at a, 1 at b
    double distance = 0;
};
Foot FootOn(PointD p, PointD a, PointD b);

// The direction from a to b, counter-clockwise from +x, 0 up to a whole turn. Equal points give a quarter turn.
double Bearing(PointD a, PointD b); // radians
double BearingDegrees(PointD a, PointD b);

// `distance` from a toward b, which lie `length` apart; b when length is 0.
PointD PointAlong(PointD a, PointD b, double length, double distance);
inline Node PointAlongInt(Node a, Node b, double length, double distance) {
    return RoundCoord(PointAlong(a, b, length, distance));
}

// A frame with its origin in `from` and its first axis toward `to`; the second points to the right of it as seen with
// y upward. The same matrix maps both ways.
class Frame {
public:
    Frame() = default;             // along +x from (0, 0)
    Frame(PointD from, PointD to); // equal points: along +x, and the frame tests false
    explicit operator bool() const { return valid_; }
    PointD WorldToFrame(PointD p) const;
    PointD FrameToWorld(PointD p) const;

private:
    PointD origin_;
    double c_ = 1, s_ = 0;
    bool valid_ = true;
};
inline Frame SetFrame(PointD from, PointD to) {
    return {from, to};
}

// The segment's two copies `distance` to its sides.
struct Offset {
    Segment first;  // on the side of (-dy, dx)
    Segment second; // on the side of (dy, -dx)
};
Offset OffsetSegment(Segment s, double distance);

// Cuts the segment at a rectangle; false, and nothing changed, when no part of it lies inside.
bool ClipSegment(Segment& s, PointD least, PointD greatest);

// Where the lines through a and b cross, a drawn on past its end and b back past its start. A crossing that lies before
// a or after b gives that end point; the end of a when the lines are parallel or cross out of reach.
PointD LineIntersection(Segment a, Segment b);

// A line `distance` beside another, with mitred corners, built vertex by vertex.
class ParallelLine {
public:
    explicit ParallelLine(PointD start);
    struct Corner {
        PointD p;
        bool starts = false; // true: move there; false: draw there
    };
    // The next vertex of the line. `firstSide` as in Offset. Gives a corner of the parallel line when one is settled.
    std::optional<Corner> Step(PointD vertex, bool firstSide, double distance);
    struct End {
        PointD p;
        std::optional<PointD> last; // draw to p and then here
    };
    std::optional<End> Result() const; // nothing for a line of one place

private:
    struct Slot {
        Segment line, copy;
    };
    static void offset(Slot& slot, bool firstSide, double distance);
    static void join(Slot& before, Slot& after);
    static bool runsForward(const Slot& slot);
    Slot previous_, current_, next_;
    bool started_ = false, two_ = false;
};

// Nothing when the control points do not settle it (equal or collinear sources) or the kind is unknown.
std::optional<TTransformPara> FitTransformation(const TPassPunkter& points);
struct Residuals {
    std::array<PointD, 4> each{}; // transformed source minus target, times the factor
    double mean = 0;              // mean distance, times the factor
};
Residuals TransformResiduals(const TPassPunkter& points, const TTransformPara& para, double factor); // kinds 3 and 4
Node ApplyTransformation(const TTransformPara& para, Node p);

} // namespace RivMath
