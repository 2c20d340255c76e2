// The check functions that cut lines where they lie on others, and those that make new lines from objects.
#include "maplib/geom/LinePieces.h"
#include "maplib/geometry/Kontr1.h"
#include "maplib/geometry/Kontr2.h"
#include "maplib/store/AreaShapes.h"
#include "rivycmd/check/functions/StoredLines.h"
#include "rivycmd/check/functions/Walks.h"

#include <map>
#include <numeric>

namespace {

double unitsOf(double mm) {
    return RivData::UnitMm() > 0 ? mm / RivData::UnitMm() : 0;
}

// The codes of a type as the selection file lists them.
std::vector<int> codesInOrder(const CheckSheet& sheet, ObjectType type) {
    std::vector<int> codes(size_t(Codes::of(type)));
    std::iota(codes.begin(), codes.end(), 0);
    std::stable_sort(codes.begin(), codes.end(),
                     [&](int a, int b) { return sheet.orders.of(type, a).order < sheet.orders.of(type, b).order; });
    return codes;
}

CheckedLine lineOf(Nodes nodes, int code) {
    CheckedLine line;
    line.nodes = std::move(nodes);
    line.code = code;
    line.refit = true;
    return line;
}

} // namespace

void CheckFunctions::cutOverlaps(CheckSheet& sheet) {
    const double tolerance = unitsOf(sheet.para.overlapTolerance);
    Kontr2::Neighbours lines;
    std::array<quint32, Codes::of(ObjectType::Line)> first{}; // the number of each code's first line
    forCodes(ObjectType::Line, true, [&](int code) {
        bool any = false;
        for (const Line& line : mapStore().lines(code)) {
            const quint32 number = lines.add(line.nodes, &line.attributes);
            if (!std::exchange(any, true))
                first[size_t(code)] = number;
        }
    });
    std::vector<std::pair<int, std::vector<CheckedLine>>> results;
    for (const int code : codesInOrder(sheet, ObjectType::Line)) {
        if (!RivData::IsCodeSelected(ObjectType::Line, code) || !sheet.orders.of(ObjectType::Line, code).takesPart)
            continue;
        std::vector<CheckedLine> now;
        bool changed = false;
        quint32 number = first[size_t(code)];
        for (const Line& line : mapStore().lines(code)) {
            sheet.watch(u"Rensar överlapp..", code);
            const quint32 own = number++;
            auto pieces = Kontr2::CutOverlaps(line.nodes, tolerance, lines, own);
            if (pieces && pieces->empty()) // what only this line says would be gone with it
                pieces = Kontr2::CutOverlaps(line.nodes, tolerance, lines, own, line.attributes);
            if (!pieces) {
                now.emplace_back(line).code = code;
                continue;
            }
            changed = true;
            ++sheet.count(ObjectType::Line, code).count;
            lines.remove(own);
            for (Nodes& piece : *pieces) {
                lines.add(piece, &line.attributes);
                now.push_back(lineOf(std::move(piece), code));
                now.back().attributes = line.attributes;
            }
        }
        if (changed)
            results.emplace_back(code, std::move(now));
    }
    for (auto& [code, now] : results)
        StoredLines::replace(code, std::move(now));
}

void CheckFunctions::areasToLines(CheckSheet& sheet) {
    const auto& para = sheet.para.outlines;
    std::map<int, std::vector<CheckedLine>> made; // by their code
    const auto targetOf = [&](int area) {
        const int target = sheet.orders.of(ObjectType::Area, area).target;
        return Codes::valid(ObjectType::Line, target) ? target : -1;
    };
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code)
        if (targetOf(code) >= 0)
            made[targetOf(code)];
    // What the function's own selection leaves out is there already.
    Kontr2::Neighbours lines;
    forCodes(ObjectType::Line, false, [&](int code) {
        if (!para.clearFirst || !made.contains(code))
            for (const Line& line : mapStore().lines(code))
                lines.add(line.nodes);
    });
    for (const int code : codesInOrder(sheet, ObjectType::Area)) {
        const int target = targetOf(code);
        if (target < 0)
            continue;
        for (const Area& area : mapStore().areas(code))
            for (const Ring& ring : area.rings) {
                sheet.watch(u"Ytor till linjer..", code);
                auto pieces = Kontr2::CutOverlaps(ring.nodes, unitsOf(para.distance), lines);
                if (!pieces)
                    pieces = {ring.nodes};
                for (Nodes& piece : *pieces) {
                    ++sheet.count(ObjectType::Area, code).count;
                    if (!RivData::IsCodeSelected(ObjectType::Line, target))
                        lines.add(piece);
                    made[target].push_back(lineOf(std::move(piece), target));
                }
            }
    }
    for (auto& [code, now] : made)
        if (!now.empty() || (para.clearFirst && !mapStore().lines(code).empty()))
            para.clearFirst ? StoredLines::replace(code, std::move(now)) : StoredLines::add(code, std::move(now));
}

void CheckFunctions::parallelLines(CheckSheet& sheet) {
    const auto& para = sheet.para.parallel;
    if (!RivData::IsCodeSelected(ObjectType::Line, para.from))
        return;
    const double distance = unitsOf(para.distance);
    const Box& view = sheet.view;
    const auto inView = [view](Node at) { return view.contains(at); };
    const AreaShapes::Rings edge{
        {{view.x0, view.y0}, {view.x1, view.y0}, {view.x1, view.y1}, {view.x0, view.y1}, {view.x0, view.y0}}};
    std::vector<CheckedLine> made, left;
    const auto add = [&](Nodes side) {
        if (std::all_of(side.begin(), side.end(), inView)) {
            made.push_back(lineOf(std::move(side), para.to));
            return;
        }
        ++sheet.remarks[QStringLiteral("OBS!! Linjer som går utanför delbladet och är kapade där: %1")];
        for (Nodes& piece : AreaShapes::clipLine(side, edge, AreaShapes::Side::Inside).inside)
            made.push_back(lineOf(std::move(piece), para.to));
    };
    for (const Line& line : mapStore().lines(para.from)) {
        sheet.watch(u"Parallella linjer..", para.from);
        auto sides = Kontr1::OffsetLine(line.nodes, distance, inView);
        const size_t before = made.size();
        if (sides)
            add(std::move(sides->first));
        if (sides && para.bothSides)
            add(std::move(sides->second));
        if (para.deleteSource) // they say what the line between them said
            for (size_t side = before; side < made.size(); ++side)
                made[side].attributes = line.attributes;
        if (!para.deleteSource || made.size() == before)
            left.emplace_back(line).code = para.from;
    }
    if (made.empty())
        return;
    sheet.count(ObjectType::Line, para.to).count += int(made.size());
    if (para.deleteSource)
        StoredLines::replace(para.from, std::move(left));
    StoredLines::add(para.to, std::move(made));
}

void CheckFunctions::crossStrokes(CheckSheet& sheet) {
    const auto& para = sheet.para.ticks;
    if (!RivData::IsCodeSelected(ObjectType::Line, para.from))
        return;
    const double half = unitsOf(para.length) / 2;
    std::vector<CheckedLine> made;
    const auto stroke = [&](PointD from, PointD to) {
        const Node a = RivMath::RoundCoord(from), b = RivMath::RoundCoord(to);
        if (a != b)
            made.push_back(lineOf({a, b}, para.to));
    };
    for (const Line& line : mapStore().lines(para.from)) {
        sheet.watch(u"Tvärstreck..", para.from);
        std::optional<RivMath::Offset> before;
        NodeEdit::eachSegment(line.nodes, [&](Node a, Node b, bool) {
            if (a == b)
                return;
            const RivMath::Offset sides = RivMath::OffsetSegment({a, b}, half);
            if (!before) {
                stroke(sides.first.a, sides.second.a);
            } else { // on the line that halves the corner
                const PointD corner = a, middle = 0.5 * (before->first.b + sides.first.a);
                const double length = RivMath::Distance(corner, middle);
                const PointD way = length > 0 ? (half / length) * (middle - corner) : sides.first.a - corner;
                stroke(corner + way, corner - way);
            }
            before = sides;
        });
        if (before && para.last)
            stroke(before->first.b, before->second.b);
    }
    if (made.empty())
        return;
    sheet.count(ObjectType::Line, para.to).count += int(made.size());
    StoredLines::add(para.to, std::move(made));
}
