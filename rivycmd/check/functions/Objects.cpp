// The check functions that work on whole objects: counting, removing, recoding, filtering, duplicates.
#include "maplib/draw/RitaYta.h"
#include "maplib/geom/NodeHash.h"
#include "maplib/geometry/Cirkel.h"
#include "maplib/state/RivData.h"
#include "maplib/store/Filtrera.h"
#include "maplib/store/MapEdit.h"
#include "rivycmd/check/functions/Walks.h"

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
    MapEdit edit;
    forCodes(ObjectType::Point, false, [&](int code) {
        for (const Ref<PointObject> point : edit.points(code)) {
            edit.remove(point);
            ++sheet.count(ObjectType::Point, code).count;
        }
    });
    forCodes(ObjectType::Line, false, [&](int code) {
        for (const Ref<Line> line : edit.lines(code))
            if (smallLine(sheet, *edit.find(line))) {
                edit.remove(line);
                ++sheet.count(ObjectType::Line, code).count;
            }
    });
    forCodes(ObjectType::Area, false, [&](int code) {
        for (const Ref<Area> area : edit.areas(code))
            if (smallArea(sheet, *edit.find(area))) {
                edit.remove(area);
                ++sheet.count(ObjectType::Area, code).count;
            }
    });
    forTextTypes([&](ObjectType type) {
        forCodes(type, false, [&](int code) {
            for (const Ref<TextGroup> group : edit.objects<TextGroup>(type, code)) {
                sheet.count(type, code).count += int(edit.find(group)->placements.size());
                edit.remove(group);
            }
        });
    });
    edit.commit();
}

namespace {

// Every object is looked at in its old code before any is moved, so that none is moved twice.
template <class T, class Fits> void recodeType(ObjectType type, const CheckSheet& sheet, MapEdit& edit, Fits fits) {
    struct Move {
        Ref<T> object;
        int target;
    };
    std::vector<Move> moves;
    for (int code = 0; code < Codes::of(type); ++code) {
        const int target = sheet.orders.of(type, code).target;
        if (target == code || (target >= 0 && !Codes::valid(type, target)))
            continue;
        for (const Ref<T> object : edit.objects<T>(type, code))
            if (target < 0 || fits(*edit.find(object)))
                moves.push_back({object, target});
    }
    for (auto move = moves.rbegin(); move != moves.rend(); ++move)
        if (move->target < 0)
            edit.remove(move->object);
        else
            edit.move(move->object, move->target);
}

} // namespace

void CheckFunctions::recode(CheckSheet& sheet) {
    MapEdit edit;
    const auto any = [](const auto&) { return true; };
    recodeType<PointObject>(ObjectType::Point, sheet, edit, any);
    recodeType<Line>(ObjectType::Line, sheet, edit, [&](const Line& line) { return smallLine(sheet, line); });
    recodeType<Area>(ObjectType::Area, sheet, edit, [&](const Area& area) { return smallArea(sheet, area); });
    forTextTypes([&](ObjectType type) { recodeType<TextGroup>(type, sheet, edit, any); });
    edit.commit();
}

void CheckFunctions::filterLines(CheckSheet& sheet) {
    const int smoothing = sheet.para.filter.smoothing;
    const auto filtered = [&](const Line& line, bool ring, CodeCount& count) {
        Nodes nodes = line.nodes;
        count.count += int(nodes.size());
        Filtrera::filter(nodes, sheet.para.filter.filter, ring);
        return smoothing == 0 ? nodes : Cirkel::Smooth(nodes, Cirkel::Curve(smoothing));
    };
    MapEdit edit;
    forCodes(ObjectType::Line, true, [&](int code) {
        CodeCount& count = sheet.count(ObjectType::Line, code);
        for (const Ref<Line> line : edit.lines(code)) {
            Nodes nodes = filtered(*edit.find(line), false, count);
            if (nodes.size() == 2 && nodes.front() == nodes.back()) // of a small closed line nothing would be left
                nodes = edit.find(line)->nodes;
            count.second += int(nodes.size());
            if (nodes != edit.find(line)->nodes.all())
                edit.change(line)->nodes = std::move(nodes);
        }
    });
    constexpr size_t fewest = 4; // a triangle, closed
    forCodes(ObjectType::Area, true, [&](int code) {
        CodeCount& count = sheet.count(ObjectType::Area, code);
        for (const Ref<Area> ref : edit.areas(code)) {
            const Area& before = *edit.find(ref);
            const bool keeps = !saysNothing(before.attributes);
            Area area;
            area.attributes = before.attributes;
            for (const Ring& ring : before.rings) {
                const bool outer = area.rings.empty();
                Nodes nodes = filtered(ring, true, count);
                if (nodes.size() < fewest && outer && keeps) // a small stand is one all the same
                    nodes = ring.nodes;
                if (nodes.size() >= fewest) {
                    count.second += int(nodes.size());
                    area.rings.emplace_back(std::move(nodes));
                } else if (outer) {
                    break;
                }
            }
            if (area.rings.empty())
                edit.remove(ref);
            else if (!(area == before))
                edit.replace(ref, std::move(area));
        }
    });
    edit.commit();
}

void CheckFunctions::removeGaps(CheckSheet& sheet) {
    MapEdit edit;
    forCodes(ObjectType::Line, true, [&](int code) {
        for (const Ref<Line> line : edit.lines(code)) {
            const Nodes& before = edit.find(line)->nodes;
            if (NodeEdit::gapMarkers(before, int(before.size())) == 0)
                continue;
            NodeList nodes(edit.change(line)->nodes.edit());
            while (NodeEdit::removeGap(nodes, 1))
                ++sheet.count(ObjectType::Line, code).count;
        }
    });
    edit.commit();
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

using PlacedText = std::pair<QString, Node>;

const NodeHash hashOf;
struct Hash {
    size_t operator()(Node n) const { return hashOf(n); }
    size_t operator()(const Segment& s) const { return hashOf(s.a) * 31 + hashOf(s.b); }
    size_t operator()(const PlacedText& text) const { return qHash(text.first) * 31 + hashOf(text.second); }
    size_t operator()(const Nodes& nodes) const {
        size_t hash = nodes.size();
        for (Node n : nodes)
            hash = hash * 31 + hashOf(n);
        return hash;
    }
};

// Equal objects of a code. One stays, and one for everything that only it says.
template <class Key> class Equals {
public:
    // Those that should rather stay come last.
    void add(const Key& key, const AttributeRecords& says) {
        places_[key].push_back(says_.size());
        says_.push_back(&says);
    }
    // For each object whether it goes. `differ(object)`: it is one more that stays.
    template <class Differ> std::vector<bool> superfluous(Differ differ) const {
        std::vector<bool> goes(says_.size(), false);
        for (const auto& [key, equal] : places_) {
            size_t left = equal.size();
            for (const size_t own : equal) {
                goes[own] = std::any_of(equal.begin(), equal.end(), [&](size_t other) {
                    return other != own && !goes[other] && saysAll(*says_[other], *says_[own]);
                });
                left -= goes[own];
            }
            for (; left > 1; --left)
                differ(key);
        }
        return goes;
    }

private:
    std::unordered_map<Key, std::vector<size_t>, Hash> places_;
    std::vector<const AttributeRecords*> says_;
};

// One of two equal objects that say different things is wrong: a person must tell which.
void noteDiffering(CheckSheet& sheet, int code, Node at, const QString& command) {
    ++sheet.remarks[QStringLiteral("OBS!! Dubbletter som är kvar, för de har olika uppgifter: %1")];
    sheet.actions.add({code, false, QStringLiteral("DUBBLETT: Olika uppgifter"), command, at});
}

// Lines that lie on others from end to end. A segment knows the lines that have it, so that only neighbours in place
// are compared. One that says what the other does not is never covered.
class CoveredLines {
public:
    void add(int code, Ref<Line> ref, const Line& line) {
        Entry entry{code, ref, &line.attributes, {}, false};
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
    // `differ(code, place)`: two lines are equal and both stay.
    template <class Found, class Differ> void find(bool amongAll, Found found, Differ differ) {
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
                        if (comparable(i, other) && lines_[size_t(other)].segments.front() == segment) {
                            lines_[size_t(other)].covered = covers(i, lines_[size_t(other)]);
                            if (!sameOrNone(*line.says, *lines_[size_t(other)].says) &&
                                liesOn(i, lines_[size_t(other)]) && liesOn(other, line))
                                differ(line.code, line.segments.front().a);
                        }
        }
        for (const Entry& line : lines_)
            if (line.covered)
                found(line.code, line.ref);
    }

private:
    struct Entry {
        int code;
        Ref<Line> ref;
        const AttributeRecords* says;
        std::vector<Segment> segments;
        bool covered;
    };
    bool covers(int line, const Entry& other) const {
        return saysAll(*lines_[size_t(line)].says, *other.says) && liesOn(line, other);
    }
    bool liesOn(int line, const Entry& other) const {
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
    MapEdit edit;
    const QString atPoint = QStringLiteral("#RITPUNKT");
    std::vector<std::pair<int, Ref<Line>>> covered;
    {
        CoveredLines lines;
        forCodes(ObjectType::Line, true, [&](int code) {
            const auto range = store.lines(code);
            for (auto line = range.begin(); line != range.end(); ++line)
                lines.add(code, line.ref(), *line);
        });
        lines.find(
            sheet.para.duplicatesAmongAll, [&](int code, Ref<Line> line) { covered.emplace_back(code, line); },
            [&](int code, Node at) { noteDiffering(sheet, code, at, QStringLiteral("#RITLINJE")); });
    }
    for (const auto& [code, line] : covered) {
        edit.remove(line);
        ++sheet.count(ObjectType::Line, code).count;
    }

    // Of equal areas and points the last of the code stays.
    forCodes(ObjectType::Area, true, [&](int code) {
        Equals<Nodes> areas;
        for (const Area& area : store.areas(code))
            areas.add(area.rings.front().nodes, area.attributes);
        const auto goes = areas.superfluous(
            [&](const Nodes& ring) { noteDiffering(sheet, code, ring.front(), QStringLiteral("#RITYT")); });
        size_t number = 0;
        for (const Ref<Area> area : edit.areas(code))
            if (goes[number++]) {
                edit.remove(area);
                ++sheet.count(ObjectType::Area, code).count;
            }
    });
    forCodes(ObjectType::Point, true, [&](int code) {
        Equals<Node> points;
        for (const PointObject& point : store.points(code))
            points.add(point.at, point.attributes);
        const auto goes = points.superfluous([&](Node at) { noteDiffering(sheet, code, at, atPoint); });
        size_t number = 0;
        for (const Ref<PointObject> point : edit.points(code))
            if (goes[number++]) {
                edit.remove(point);
                ++sheet.count(ObjectType::Point, code).count;
            }
    });
    // Of equal texts the first.
    forTextTypes([&](ObjectType type) {
        forCodes(type, true, [&](int code) {
            std::vector<std::pair<PlacedText, const AttributeRecords*>> placed;
            for (const TextGroup& group : type == ObjectType::Symbol ? store.symbols(code) : store.texts(code))
                for (const TextPlacement& text : group.placements)
                    placed.emplace_back(PlacedText(text.text, text.start), &group.attributes);
            Equals<PlacedText> texts;
            for (auto text = placed.rbegin(); text != placed.rend(); ++text)
                texts.add(text->first, *text->second);
            std::vector<bool> goes =
                texts.superfluous([&](const PlacedText& text) { noteDiffering(sheet, code, text.second, atPoint); });
            for (const Ref<TextGroup> group : edit.objects<TextGroup>(type, code)) {
                const size_t before = edit.find(group)->placements.size();
                std::vector<TextPlacement> left;
                for (const TextPlacement& text : edit.find(group)->placements) {
                    if (!goes.back())
                        left.push_back(text);
                    goes.pop_back();
                }
                sheet.count(type, code).count += int(before - left.size());
                if (left.empty() && before > 0)
                    edit.remove(group);
                else if (left.size() < before)
                    edit.change(group)->placements = std::move(left);
            }
        });
    });
    edit.commit();
}
