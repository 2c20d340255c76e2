#include "plan/mapwindow/forest/StandMeasure.h"

#include "maplib/draw/RitaYta.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "maplib/symbology/LagraMan.h"

namespace {

constexpr double nearestStrip = 5;                         // map units from the line
constexpr int forestOnly[] = {12, 55, 110, 111, 112, 113}; // lines that take ground from productive forest only

} // namespace

StandMeasure::StandMeasure() : metres_(RivData::UnitGround()) {
    quint64 order = 0;
    for (int code = 0; code < lineCodes && metres_ > 0; ++code) {
        int known = code;
        const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Line, code);
        if (!LagraMan::HasNamedDefinition(ObjectType::Line, known) || !(definition->GroundWidth > 0))
            continue;
        width_[size_t(code)] = double(definition->GroundWidth);
        const double aside = std::max(width_[size_t(code)] / 4 / metres_, nearestStrip);
        for (const Line& line : mapStore().lines(code))
            if (shown(line))
                addStrip(code, line.nodes, aside, order);
    }
}

void StandMeasure::addStrip(int code, const Nodes& line, double aside, quint64& order) {
    for (const bool first : {true, false}) {
        std::optional<Node> from;
        const auto draw = [&](PointD to) {
            const Node node = RivMath::RoundCoord(to);
            if (from)
                strips_.add({++order, quint32(code), *from, node});
            from = node;
        };
        RivMath::ParallelLine parallel{PointD(line.front())};
        for (size_t i = 1; i < line.size(); ++i)
            if (!line[i].isMarker())
                if (const auto corner = parallel.Step(line[i], first, aside)) {
                    if (corner->starts)
                        from.reset();
                    draw(corner->p);
                }
        if (const auto end = parallel.Result()) {
            draw(end->p);
            if (end->last)
                draw(*end->last);
        }
        order += 2; // the next one does not go on where this one ends
    }
}

double StandMeasure::deduction(const Area& area, Deduct deduct, LineGround& taken) const {
    const AreaShapes::Rings rings = AreaShapes::ringsOf(area);
    double sum = 0;
    Nodes piece;
    quint64 last = 0;
    quint32 code = 0;
    const auto measure = [&] {
        if (piece.size() > 1) {
            double length = 0;
            for (const Nodes& inside : AreaShapes::clipLine(piece, rings).inside)
                length += RivMath::Length(inside);
            const double ground = length * width_[code] / 2 / metres_;
            sum += ground;
            taken[code] += ground * metres_ * metres_;
        }
        piece.clear();
    };
    strips_.near(area.box(), [&](const SegmentIndex::Entry& segment) {
        if (deduct != Deduct::AllLines &&
            std::find(std::begin(forestOnly), std::end(forestOnly), int(segment.id)) != std::end(forestOnly))
            return true;
        if (segment.order != last + 1 || segment.id != code)
            measure();
        if (piece.empty())
            piece.push_back(segment.a);
        piece.push_back(segment.b);
        last = segment.order, code = segment.id;
        return true;
    });
    measure();
    return sum;
}

// Whether two shapes share ground. Of an older layer the boundaries may be others, so each is asked for the other's
// middle.
static bool overlap(const AreaShapes::Rings& a, const AreaShapes::Rings& b) {
    const auto holdsMiddle = [](const AreaShapes::Rings& whole, const AreaShapes::Rings& other) {
        const auto middle = AreaShapes::innerPoint(other);
        return middle && AreaShapes::inside(whole, *middle);
    };
    return holdsMiddle(a, b) || holdsMiddle(b, a);
}

// The same outline in another place.
static bool twins(const AreaShapes::Rings& a, const AreaShapes::Rings& b) {
    constexpr int rounded = 1; // map units
    const Nodes &one = a.front(), &other = b.front();
    const qint32 x = other.front().x - one.front().x, y = other.front().y - one.front().y;
    return std::equal(one.begin(), one.end(), other.begin(), other.end(), [&](Node p, Node q) {
        return std::abs(q.x - p.x - x) <= rounded && std::abs(q.y - p.y - y) <= rounded;
    });
}

double StandMeasure::hectares(QByteArrayView key, Deduct deduct, LineGround& taken, Counted& counted) const {
    double sum = 0;
    for (const KeyedArea& found : mapStore().areasWithKey(key))
        if (const Area* area = mapStore().find(found.area)) {
            AreaShapes::Rings shape = AreaShapes::ringsOf(*area);
            const auto any = [&](bool (*like)(const AreaShapes::Rings&, const AreaShapes::Rings&)) {
                return std::any_of(counted.shapes.begin(), counted.shapes.end(),
                                   [&](const AreaShapes::Rings& other) { return like(shape, other); });
            };
            if (any(overlap))
                continue;
            counted.twins = counted.twins || any(twins);
            counted.shapes.push_back(std::move(shape));
            const double gross = RitaYta::AreaByScanlines(*area);
            sum += std::max(0.0, gross - (deduct == Deduct::Nothing ? 0 : deduction(*area, deduct, taken)));
        }
    return sum * metres_ * metres_ / 10000;
}
