#include "maplib/geom/RivMath.h"

#include "platform/base/Numbers.h"

#include <algorithm>
#include <numbers>

namespace RivMath {

namespace {

constexpr double reach = 2147483647; // crossings farther out are of no use to a map

double dot(PointD a, PointD b) {
    return a.x * b.x + a.y * b.y;
}

double length(PointD v) {
    return std::sqrt(dot(v, v));
}

std::optional<PointD> crossing(Segment a, Segment b) {
    const PointD da = a.b - a.a, db = b.b - b.a, from = b.a - a.a;
    const double det = da.x * db.y - da.y * db.x;
    if (det == 0)
        return {};
    return b.a + db * ((da.y * from.x - da.x * from.y) / det);
}

bool inReach(PointD p) {
    return std::abs(p.x) <= reach && std::abs(p.y) <= reach;
}

} // namespace

qint32 RoundCoord(double value) {
    if (!(value > -32000))
        return -32000;
    return value > 1e9 ? 1000000000 : qint32(Numbers::roundHalfEven(value));
}

Node RoundCoord(PointD p) {
    return {RoundCoord(p.x), RoundCoord(p.y)};
}

double Distance(PointD a, PointD b) {
    return length(b - a);
}

double Length(const Nodes& line) {
    double sum = 0;
    const Node* last = nullptr;
    for (const Node& node : line) {
        if (node.isMarker())
            continue;
        if (last)
            sum += DistanceInt(*last, node);
        last = &node;
    }
    return sum;
}

quint32 AxisDistance(Node a, Node b) {
    return quint32(std::max(std::abs(qint64(a.x) - b.x), std::abs(qint64(a.y) - b.y)));
}

Foot FootOn(PointD p, PointD a, PointD b) {
    const PointD way = b - a;
    const double square = dot(way, way), along = square > 0 ? std::clamp(dot(p - a, way) / square, 0.0, 1.0) : 0;
    const PointD at = along == 1 ? b : a + along * way;
    return {at, along, Distance(p, at)};
}

bool KeepIfNearer(Node a, Node b, quint32& best) {
    const quint32 d = AxisDistance(a, b);
    if (d >= best)
        return false;
    best = d;
    return true;
}

double Bearing(PointD a, PointD b) {
    // The constants are part of the result: stored figures and comparisons elsewhere rest on them.
    const double dx = b.x - a.x, dy = b.y - a.y;
    double angle = dx == 0 ? (dy >= 0 ? 1.570796327 : -1.570796327) : std::atan(dy / std::abs(dx));
    if (dx < 0)
        angle = 3.14159265359 - angle;
    return angle < 0 ? angle + 6.283185307 : angle;
}

double BearingDegrees(PointD a, PointD b) {
    return Bearing(a, b) * 180 / std::numbers::pi;
}

PointD PointAlong(PointD a, PointD b, double length, double distance) {
    if (length == 0)
        return b;
    return {a.x + (b.x - a.x) / length * distance, a.y + (b.y - a.y) / length * distance};
}

Frame::Frame(PointD from, PointD to) : origin_(from) {
    const double apart = Distance(from, to);
    valid_ = apart != 0;
    if (valid_) {
        c_ = (to.x - from.x) / apart;
        s_ = (to.y - from.y) / apart;
    }
}

PointD Frame::WorldToFrame(PointD p) const {
    const PointD d = p - origin_;
    return {d.x * c_ + d.y * s_, d.x * s_ - d.y * c_};
}

PointD Frame::FrameToWorld(PointD p) const {
    return PointD{p.x * c_ + p.y * s_, p.x * s_ - p.y * c_} + origin_;
}

Offset OffsetSegment(Segment s, double distance) {
    const double apart = Distance(s.a, s.b);
    const PointD u = apart == 0 ? PointD{} : (s.b - s.a) * (distance / apart);
    const PointD side{-u.y, u.x};
    return {{s.a + side, s.b + side}, {s.a - side, s.b - side}};
}

bool ClipSegment(Segment& s, PointD least, PointD greatest) {
    double from = 0, to = 1;
    const PointD d = s.b - s.a;
    const double p[4] = {-d.x, d.x, -d.y, d.y};
    const double q[4] = {s.a.x - least.x, greatest.x - s.a.x, s.a.y - least.y, greatest.y - s.a.y};
    for (int i = 0; i < 4; ++i) {
        if (p[i] == 0) {
            if (q[i] < 0)
                return false;
        } else if (p[i] < 0) {
            from = std::max(from, q[i] / p[i]);
        } else {
            to = std::min(to, q[i] / p[i]);
        }
    }
    if (from > to)
        return false;
    const PointD start = s.a;
    if (to < 1)
        s.b = start + d * to;
    if (from > 0)
        s.a = start + d * from;
    return true;
}

PointD LineIntersection(Segment a, Segment b) {
    const auto found = crossing(a, b);
    if (!found)
        return a.b;
    PointD p = inReach(*found) ? *found : a.b;
    if (Distance(p, a.a) < Distance(p, a.b) && Distance(p, a.b) > Distance(a.a, a.b))
        p = a.a;
    if (Distance(p, b.b) < Distance(p, b.a) && Distance(p, b.a) > Distance(b.a, b.b))
        p = b.b;
    return p;
}

ParallelLine::ParallelLine(PointD start) {
    previous_.line.a = start;
}

void ParallelLine::offset(Slot& slot, bool firstSide, double distance) {
    const Offset sides = OffsetSegment(slot.line, distance);
    slot.copy = firstSide ? sides.first : sides.second;
}

void ParallelLine::join(Slot& before, Slot& after) {
    if (const auto corner = crossing(before.copy, after.copy); corner && inReach(*corner))
        before.copy.b = *corner;
    after.copy.a = before.copy.b;
}

// On the inner side of a sharp bend the copy of a short segment turns round; it is then left out.
bool ParallelLine::runsForward(const Slot& slot) {
    const PointD along = slot.line.b - slot.line.a;
    return dot(slot.copy.b - slot.copy.a, along) > 0;
}

std::optional<ParallelLine::Corner> ParallelLine::Step(PointD vertex, bool firstSide, double distance) {
    if (!started_) {
        if (vertex == previous_.line.a)
            return {};
        previous_.line.b = current_.line.a = vertex;
        started_ = true;
        offset(previous_, firstSide, distance);
        return Corner{previous_.copy.a, true};
    }
    if (!two_) {
        if (vertex == current_.line.a)
            return {};
        current_.line.b = next_.line.a = vertex;
        two_ = true;
        offset(current_, firstSide, distance);
        join(previous_, current_);
        return {};
    }
    next_.line.a = current_.line.b;
    if (vertex == next_.line.a)
        return {};
    next_.line.b = vertex;
    offset(next_, firstSide, distance);
    join(current_, next_);
    if (runsForward(current_)) {
        const Corner corner{current_.copy.a, false};
        previous_ = current_;
        current_ = next_;
        return corner;
    }
    current_ = next_;
    offset(previous_, firstSide, distance);
    offset(current_, firstSide, distance);
    join(previous_, current_);
    return {};
}

std::optional<ParallelLine::End> ParallelLine::Result() const {
    if (!started_)
        return {};
    if (two_)
        return End{current_.copy.a, current_.copy.b};
    return End{previous_.copy.b, {}};
}

namespace {

// Rotation by `angle` and scaling by `k` that takes `from` exactly to `to`.
TTransformPara turned(double cosine, double sine, PointD from, PointD to) {
    return {
        {to.x - cosine * from.x + sine * from.y, cosine, -sine, to.y - sine * from.x - cosine * from.y, sine, cosine}};
}

std::optional<TTransformPara> similarity(const TPassPunkter& points) {
    const PointD d = points.source[0] - points.source[1], D = points.target[0] - points.target[1];
    const double square = dot(d, d);
    if (square == 0)
        return {};
    return turned(dot(D, d) / square, (D.y * d.x - D.x * d.y) / square, points.source[0], points.target[0]);
}

TTransformPara rotation(const TPassPunkter& points) {
    const double k = points.scale;
    const PointD to = points.target[0];
    double given = BearingDegrees(to, to + (points.source[1] - points.source[0]) * k);
    double wanted = BearingDegrees(to, points.target[1]);
    if (given > 270 && wanted < 90)
        given -= 360;
    else if (wanted > 270 && given < 90)
        wanted -= 360;
    const double angle = (wanted - given) * std::numbers::pi / 180;
    return turned(k * std::cos(angle), k * std::sin(angle), points.source[0], to);
}

std::optional<TTransformPara> affine(const TPassPunkter& points, int count) {
    PointD meanSource, meanTarget;
    for (int i = 0; i < count; ++i) {
        meanSource = meanSource + points.source[i] * (1.0 / count);
        meanTarget = meanTarget + points.target[i] * (1.0 / count);
    }
    double xx = 0, xy = 0, yy = 0, xX = 0, yX = 0, xY = 0, yY = 0;
    for (int i = 0; i < count; ++i) {
        const PointD s = points.source[i] - meanSource, t = points.target[i] - meanTarget;
        xx += s.x * s.x;
        xy += s.x * s.y;
        yy += s.y * s.y;
        xX += s.x * t.x;
        yX += s.y * t.x;
        xY += s.x * t.y;
        yY += s.y * t.y;
    }
    const double det = xx * yy - xy * xy;
    if (!(det > 1e-12 * (xx + yy) * (xx + yy))) // on one line but for rounding
        return {};
    const double p1 = (yy * xX - xy * yX) / det, p2 = (xx * yX - xy * xX) / det;
    const double p4 = (yy * xY - xy * yY) / det, p5 = (xx * yY - xy * xY) / det;
    return TTransformPara{{meanTarget.x - p1 * meanSource.x - p2 * meanSource.y, p1, p2,
                           meanTarget.y - p4 * meanSource.x - p5 * meanSource.y, p4, p5}};
}

} // namespace

std::optional<TTransformPara> FitTransformation(const TPassPunkter& points) {
    switch (points.kind) {
    case 0:
        return turned(1, 0, points.source[0], points.target[0]);
    case 1:
        return rotation(points);
    case 2:
        return similarity(points);
    case 3:
    case 4:
        return affine(points, points.kind);
    default:
        return {};
    }
}

Residuals TransformResiduals(const TPassPunkter& points, const TTransformPara& para, double factor) {
    Residuals result;
    if (points.kind != 3 && points.kind != 4)
        return result;
    for (int i = 0; i < points.kind; ++i) {
        result.each[i] = (para(points.source[i]) - points.target[i]) * factor;
        result.mean += length(result.each[i]) / points.kind;
    }
    return result;
}

Node ApplyTransformation(const TTransformPara& para, Node p) {
    return RoundCoord(para(p));
}

} // namespace RivMath
