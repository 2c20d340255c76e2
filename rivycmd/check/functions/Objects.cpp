// The check functions that work on whole objects: counting, removing, recoding, filtering, duplicates.
#include "maplib/draw/RitaYta.h"
#include "maplib/geom/NodeHash.h"
#include "maplib/geometry/Cirkel.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Filtrera.h"
#include "maplib/store/Lagra.h"
#include "maplib/store/LagraPun.h"
#include "maplib/store/LagraTxt.h"
#include "rivycmd/check/functions/Walks.h"

#include <QSet>
#include <algorithm>
#include <unordered_map>

namespace {

// Sizes are measured only where a limit asks for them.
bool small(double limit, double unit, const auto& size) {
    return limit <= 0 || size() * unit <= limit;
}

bool smallLine(const CheckSheet& sheet, const Line& line) {
    return small(sheet.para.limits.length, RivData::UnitMm(), [&] { return RivMath::Length(line.nodes); });
}

bool smallArea(const CheckSheet& sheet, const Area& area) {
    const double unit = RivData::UnitMm();
    return small(sheet.para.limits.area, unit * unit, [&] { return RitaYta::AreaByScanlines(area); });
}

} // namespace

void CheckFunctions::countObjects(CheckSheet& sheet) {
    const MapStore& store = mapStore();
    const double unit = RivData::UnitGround();
    forCodes(ObjectType::Point, true, [&](int code) {
        for ([[maybe_unused]] const PointObject& point : store.points(code))
            ++sheet.count(ObjectType::Point, code).count;
    });
    forCodes(ObjectType::Line, true, [&](int code) {
        for (const Line& line : store.lines(code)) {
            CodeCount& count = sheet.count(ObjectType::Line, code);
            ++count.count;
            if (sheet.para.lengths)
                count.size += RivMath::Length(line.nodes) * unit;
        }
    });
    forCodes(ObjectType::Area, true, [&](int code) {
        for (const Area& area : store.areas(code)) {
            CodeCount& count = sheet.count(ObjectType::Area, code);
            ++count.count;
            if (sheet.para.lengths)
                count.size += RitaYta::AreaByScanlines(area) * unit * unit / 10000;
        }
    });
    forTextTypes([&](ObjectType type) {
        forCodes(type, true, [&](int code) {
            const auto groups = type == ObjectType::Symbol ? store.symbols(code) : store.texts(code);
            for (const TextGroup& group : groups)
                sheet.count(type, code).count += int(group.placements.size());
        });
    });
}

void CheckFunctions::removeUnselected(CheckSheet& sheet) {
    forCodes(ObjectType::Point, false, [&](int code) {
        LagraPun::SelectCode(code);
        for (auto point = LagraPun::FirstPoint(); point; point = LagraPun::ResumeAfterDeletedPoint()) {
            LagraPun::DeletePoint();
            ++sheet.count(ObjectType::Point, code).count;
        }
    });
    forCodes(ObjectType::Line, false, [&](int code) {
        Lagra::SelectCode(Lagra::Lines, code);
        for (Node at = Lagra::FirstLine(); at;) {
            const bool goes = smallLine(sheet, *Lagra::CurrentLine());
            if (goes) {
                Lagra::DeleteLine();
                ++sheet.count(ObjectType::Line, code).count;
            }
            at = goes ? Lagra::ResumeAfterDeletedLine() : Lagra::NextLine();
        }
    });
    forCodes(ObjectType::Area, false, [&](int code) {
        Lagra::SelectCode(Lagra::Areas, code);
        for (Node at = Lagra::FirstArea(); at;) {
            const bool goes = smallArea(sheet, *Lagra::CurrentArea());
            if (goes) {
                Lagra::DeleteRing();
                ++sheet.count(ObjectType::Area, code).count;
            }
            at = goes ? Lagra::ResumeAfterDeletedArea() : Lagra::NextArea();
        }
    });
    forTextTypes([&](ObjectType type) {
        forCodes(type, false, [&](int code) {
            LagraTxt::Buffer().code = code;
            while (LagraTxt::FirstGroup()) {
                LagraTxt::DeletePlacement();
                ++sheet.count(type, code).count;
            }
        });
    });
}

namespace {

// Every object is looked at in its old code before any is moved, so that none is moved twice.
template <class T, class List, class Fits>
void recodeType(ObjectType type, const CheckSheet& sheet, SlotLists<T>& slots, List list, Fits fits) {
    struct Move {
        Ref<T> object;
        int target;
    };
    std::vector<Move> moves;
    for (int code = 0; code < Codes::of(type); ++code) {
        const int target = sheet.orders.of(type, code).target;
        if (target == code || (target >= 0 && !Codes::valid(type, target)))
            continue;
        for (Ref<T> at = slots.first(list(code)); at; at = slots.next(at))
            if (target < 0 || fits(*slots.find(at)))
                moves.push_back({at, target});
    }
    for (auto move = moves.rbegin(); move != moves.rend(); ++move)
        if (move->target < 0)
            slots.take(move->object);
        else
            slots.moveToHead(move->object, list(move->target));
}

} // namespace

void CheckFunctions::recode(CheckSheet& sheet) {
    MapStore& store = mapStore();
    const auto set = store.activeSet();
    const auto any = [](const auto&) { return true; };
    recodeType(
        ObjectType::Point, sheet, store.pointSlots(), [&](int code) { return store.pointList(code, set); }, any);
    recodeType(
        ObjectType::Line, sheet, store.lineSlots(), [&](int code) { return store.lineList(code, set); },
        [&](const Line& line) { return smallLine(sheet, line); });
    recodeType(
        ObjectType::Area, sheet, store.areaSlots(), [&](int code) { return store.areaList(code, set); },
        [&](const Area& area) { return smallArea(sheet, area); });
    forTextTypes([&](ObjectType type) {
        const bool symbols = type == ObjectType::Symbol;
        recodeType(
            type, sheet, store.groupSlots(), [&](int code) { return store.groupList(symbols, code, set); }, any);
    });
    store.touch();
    Lagra::SetChanged(true);
}

void CheckFunctions::filterLines(CheckSheet& sheet) {
    const int smoothing = sheet.para.filter.smoothing;
    const auto filter = [&](CodeCount& count) {
        const auto [before, after] = Filtrera::FilterCurrentLine(sheet.para.filter.filter);
        count.count += before;
        if (smoothing == 0)
            return after;
        NodeList nodes = mapStore().edit(Lagra::CurrentLineRef());
        nodes.assign(Cirkel::Smooth(nodes.nodes(), Cirkel::Curve(smoothing)));
        Lagra::SetChanged(true);
        return nodes.size();
    };
    forCodes(ObjectType::Line, true, [&](int code) {
        CodeCount& count = sheet.count(ObjectType::Line, code);
        Lagra::SelectCode(Lagra::Lines, code);
        for (Node at = Lagra::FirstLine(); at; at = Lagra::NextLine())
            count.second += filter(count);
    });
    constexpr int fewest = 4; // a triangle, closed
    forCodes(ObjectType::Area, true, [&](int code) {
        CodeCount& count = sheet.count(ObjectType::Area, code);
        Lagra::SelectCode(Lagra::Areas, code);
        for (Node at = Lagra::FirstArea(); at;) {
            bool gone = false;
            std::vector<LineRef> holes; // deleting one would disturb the walk over them
            for (Node ring = Lagra::FirstRing(); ring && !gone; ring = gone ? Node{} : Lagra::NextLine()) {
                const int after = filter(count);
                if (after >= fewest)
                    count.second += after;
                else if (Lagra::IsOuterRing())
                    gone = true;
                else
                    holes.push_back(Lagra::CurrentLineRef());
            }
            if (gone)
                Lagra::DeleteRing();
            for (const LineRef& hole : holes) {
                Lagra::SetCurrentLine(hole);
                Lagra::DeleteRing();
            }
            at = gone ? Lagra::ResumeAfterDeletedArea() : Lagra::NextArea();
        }
    });
}

void CheckFunctions::removeGaps(CheckSheet& sheet) {
    forCodes(ObjectType::Line, true, [&](int code) {
        Lagra::SelectCode(Lagra::Lines, code);
        for (Node at = Lagra::FirstLine(); at; at = Lagra::NextLine()) {
            // Lines without any are left alone: the sheet is saved only when something has changed.
            const Nodes& nodes = Lagra::CurrentLine()->nodes;
            if (NodeEdit::gapMarkers(nodes, int(nodes.size())) > 0)
                while (Lagra::RemoveGap(1))
                    ++sheet.count(ObjectType::Line, code).count;
        }
    });
}

namespace {

struct Segment {
    Node a, b; // a is the lesser, so that the direction does not matter
    Segment(Node from, Node to) : a(from), b(to) {
        if (std::pair(b.x, b.y) < std::pair(a.x, a.y))
            std::swap(a, b);
    }
    friend bool operator==(const Segment&, const Segment&) = default;
};

const NodeHash hashOf;
struct Hash {
    size_t operator()(const Segment& s) const { return hashOf(s.a) * 31 + hashOf(s.b); }
    size_t operator()(const Nodes& nodes) const {
        size_t hash = nodes.size();
        for (Node n : nodes)
            hash = hash * 31 + hashOf(n);
        return hash;
    }
};

// Lines that lie on others from end to end. A segment knows the lines that have it, so that only neighbours in place
// are compared.
class CoveredLines {
public:
    void add(int code, Ref<Line> ref, const Line& line) {
        Entry entry{code, ref, {}, false};
        Node before;
        for (Node node : line.nodes) {
            if (node.isMarker())
                continue;
            if (before && !(before == node))
                entry.segments.emplace_back(before, node);
            before = node;
        }
        for (const Segment& segment : entry.segments) {
            auto& owners = owners_[segment];
            if (owners.empty() || owners.back() != int(lines_.size()))
                owners.push_back(int(lines_.size()));
        }
        lines_.push_back(std::move(entry));
    }
    template <class Found> void find(bool amongAll, Found found) {
        const auto comparable = [&](int line, int other) {
            return other > line && !lines_[size_t(other)].covered &&
                   (amongAll || lines_[size_t(line)].code == lines_[size_t(other)].code);
        };
        for (int i = 0; i < int(lines_.size()); ++i) {
            Entry& line = lines_[size_t(i)];
            if (line.covered || line.segments.empty())
                continue;
            for (int other : owners_[line.segments.front()])
                line.covered |= comparable(i, other) && covers(other, line);
            if (!line.covered)
                for (const Segment& segment : line.segments)
                    for (int other : owners_[segment])
                        if (comparable(i, other) && lines_[size_t(other)].segments.front() == segment)
                            lines_[size_t(other)].covered = covers(i, lines_[size_t(other)]);
        }
        for (const Entry& line : lines_)
            if (line.covered)
                found(line.code, line.ref);
    }

private:
    struct Entry {
        int code;
        Ref<Line> ref;
        std::vector<Segment> segments;
        bool covered;
    };
    bool covers(int line, const Entry& other) const {
        return std::all_of(other.segments.begin(), other.segments.end(), [&](const Segment& segment) {
            const auto& owners = owners_.at(segment);
            return std::binary_search(owners.begin(), owners.end(), line);
        });
    }
    std::vector<Entry> lines_;
    std::unordered_map<Segment, std::vector<int>, Hash> owners_; // ascending
};

} // namespace

void CheckFunctions::removeDuplicates(CheckSheet& sheet) {
    const MapStore& store = mapStore();
    CoveredLines lines;
    forCodes(ObjectType::Line, true, [&](int code) {
        const auto range = store.lines(code);
        for (auto line = range.begin(); line != range.end(); ++line)
            lines.add(code, line.ref(), *line);
    });
    lines.find(sheet.para.duplicatesAmongAll, [&](int code, Ref<Line> line) {
        Lagra::SelectCode(Lagra::Lines, code);
        Lagra::SetCurrentLine({line, {}, 0, false});
        Lagra::DeleteLineNoUndo();
        ++sheet.count(ObjectType::Line, code).count;
    });

    // Of equal areas and points the last of the code stays.
    forCodes(ObjectType::Area, true, [&](int code) {
        std::unordered_map<Nodes, int, Hash> left;
        for (const Area& area : store.areas(code))
            ++left[area.rings.front().nodes];
        Lagra::SelectCode(Lagra::Areas, code);
        for (Node at = Lagra::FirstArea(); at;) {
            const bool again = --left[Lagra::CurrentArea()->rings.front().nodes] > 0;
            if (again) {
                Lagra::DeleteRing();
                ++sheet.count(ObjectType::Area, code).count;
            }
            at = again ? Lagra::ResumeAfterDeletedArea() : Lagra::NextArea();
        }
    });
    forCodes(ObjectType::Point, true, [&](int code) {
        std::unordered_map<Node, int, NodeHash> left;
        for (const PointObject& point : store.points(code))
            ++left[point.at];
        LagraPun::SelectCode(code);
        for (auto point = LagraPun::FirstPoint(); point;) {
            const bool again = --left[point.at] > 0;
            if (again) {
                LagraPun::DeletePoint();
                ++sheet.count(ObjectType::Point, code).count;
            }
            point = again ? LagraPun::ResumeAfterDeletedPoint() : LagraPun::NextPoint();
        }
    });
    // Of equal texts the first.
    forTextTypes([&](ObjectType type) {
        forCodes(type, true, [&](int code) {
            QSet<std::pair<QString, std::pair<qint32, qint32>>> seen;
            LagraTxt::Buffer().code = code;
            for (bool group = LagraTxt::FirstGroup(); group;) {
                bool groupGone = false;
                for (bool placement = LagraTxt::FirstPlacement(); placement && !groupGone;) {
                    const TextPlacement& text = *LagraTxt::CurrentPlacement();
                    const std::pair key(text.text, std::pair(text.start.x, text.start.y));
                    if (!seen.contains(key)) {
                        seen.insert(key);
                        placement = LagraTxt::NextPlacement();
                        continue;
                    }
                    groupGone = LagraTxt::CountPlacements() == 1;
                    LagraTxt::DeletePlacement();
                    ++sheet.count(type, code).count;
                    placement = !groupGone && LagraTxt::ResumeAfterDeletedPlacement();
                }
                group = groupGone ? LagraTxt::ResumeAfterDeletedGroup() : LagraTxt::NextGroup();
            }
        });
    });
}
