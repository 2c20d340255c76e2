// The check functions that make and join areas.
#include "maplib/geom/SegmentIndex.h"
#include "maplib/store/MapEdit.h"
#include "rivycmd/check/functions/Walks.h"

namespace {

// The areas of a code, each joined with the next one that it can be joined with until there is none. Stands with keys
// of their own stay apart.
class AreaMerger {
public:
    explicit AreaMerger(std::vector<Area> areas) : areas_(std::move(areas)) {
        for (quint32 i = 0; i < areas_.size(); ++i)
            index(i);
    }

    // Gives the number of merges.
    int run(const std::function<void()>& watch) {
        int count = 0;
        for (quint32 own = 0; own < areas_.size(); ++own) {
            watch();
            while (!areas_[own].rings.empty() && joinNext(own))
                ++count;
        }
        std::erase_if(areas_, [](const Area& area) { return area.rings.empty(); });
        return count;
    }
    std::vector<Area>& areas() { return areas_; }

private:
    void index(quint32 area) {
        const Box& box = areas_[area].box();
        boxes_.add({area, area, {box.x0, box.y0}, {box.x1, box.y1}});
    }

    bool joinNext(quint32 own) {
        const AreaShapes::Rings rings = AreaShapes::ringsOf(areas_[own]);
        bool joined = false;
        const auto join = [&](const SegmentIndex::Entry& entry) {
            Area& other = areas_[entry.id];
            if (entry.id == own || other.rings.empty() || !sameOrNone(areas_[own].attributes, other.attributes))
                return true;
            const auto merged = AreaShapes::merge(rings, AreaShapes::ringsOf(other));
            if (!merged || merged->front().size() < 4)
                return true;
            Area& area = areas_[own];
            area = AreaShapes::areasOf({*merged}, saysNothing(area.attributes) ? other.attributes : area.attributes)
                       .front();
            other = {};
            index(own);
            joined = true;
            return false;
        };
        boxes_.near(areas_[own].box(), join, own);
        return joined;
    }

    std::vector<Area> areas_;
    SegmentIndex boxes_{256};
};

} // namespace

void CheckFunctions::mergeAreas(CheckSheet& sheet) {
    MapEdit edit;
    forCodes(ObjectType::Area, true, [&](int code) {
        const auto stored = mapStore().areas(code);
        AreaMerger merger({stored.begin(), stored.end()});
        const int count = merger.run([&] { sheet.watch(u"Slår samman ytor..", code); });
        if (count == 0)
            return;
        sheet.count(ObjectType::Area, code).count += count;
        for (const Ref<Area> area : edit.areas(code))
            edit.remove(area);
        for (auto area = merger.areas().rbegin(); area != merger.areas().rend(); ++area)
            edit.add(code, std::move(*area));
    });
    edit.commit();
}

// ---- areas from points ----

namespace {

class AreaMaker {
public:
    explicit AreaMaker(CheckSheet& sheet)
        : sheet_(sheet), para_(sheet.para.areaFromPoint), network_(YtPunkt::boundaries(para_)) {}

    void run() {
        forCodes(ObjectType::Point, true, [&](int code) {
            const auto stored = mapStore().points(code);
            std::vector<Ref<PointObject>> done; // of areas that were there already
            for (auto point = stored.begin(); point != stored.end(); ++point) {
                sheet_.watch(u"Punkter till ytor..", code);
                ++count(code).count;
                if (make(code, point->at) && saysNothing(point->attributes)) // the area has no name
                    done.push_back(point.ref());
            }
            MapEdit edit;
            for (const Ref<PointObject> point : done)
                edit.remove(point);
            edit.commit();
        });
    }

private:
    CodeCount& count(int code) { return sheet_.count(ObjectType::Area, code); }

    void report(int code, const QString& error, Node at, bool point = false) {
        constexpr int longest = 79;
        sheet_.actions.add({code, false, (QStringLiteral("YTATILLPUNKT:") + error).left(longest),
                            point ? QStringLiteral("#RITPUNKT") : QStringLiteral("#RITLINJE"), at});
    }

    // True: the same area is there already.
    bool make(int code, Node at) {
        const auto west = network_.lineWestOf(at);
        const int there = west ? YtPunkt::standingAt(para_, code, at, *west).code : -1;
        if (there == code)
            return true;
        YtPunkt::Face face;
        if (there >= 0)
            face = {{}, QStringLiteral("En annan typ av yta fanns redan"), at};
        else
            face = network_.face(at);
        if (face.ring.empty()) {
            ++count(code).second;
            ++sheet_.remarks[QStringLiteral("OBS!! Punkter som inte blev ytor: %1")];
            report(code, face.error, face.at, !west || there >= 0);
            return false;
        }
        Area area;
        addIslands(code, area, face.ring);
        area.rings.emplace(area.rings.begin(), std::move(face.ring));
        MapEdit edit; // the next point may lie in it
        edit.add(code, std::move(area));
        edit.commit();
        return false;
    }

    // An island that cannot be followed round is reported; the area stays without it.
    void addIslands(int code, Area& area, const Nodes& ring) {
        for (YtPunkt::Face& island : YtPunkt::islandsWithin(para_, network_, ring))
            if (island.ring.empty()) {
                ++sheet_.remarks[QStringLiteral("OBS!! Öar som saknas i sina ytor, som därför är för stora: %1")];
                report(code, island.error, island.at);
            } else {
                area.rings.emplace_back(std::move(island.ring));
            }
    }

    CheckSheet& sheet_;
    const YtPunkt::Parameters& para_;
    YtPunkt::Network network_;
};

} // namespace

void CheckFunctions::areasFromPoints(CheckSheet& sheet) {
    AreaMaker(sheet).run();
}

// ---- areas that lie within others ----

void CheckFunctions::areasToHoles(CheckSheet& sheet) {
    MapEdit edit;
    std::vector<std::pair<int, Ref<Area>>> areas;
    SegmentIndex boxes{256};
    forCodes(ObjectType::Area, true, [&](int code) {
        for (const Ref<Area> area : edit.areas(code)) {
            const quint32 number = quint32(areas.size());
            const Box box = edit.find(area)->box();
            boxes.add({number, number, {box.x0, box.y0}, {box.x1, box.y1}});
            areas.emplace_back(code, area);
        }
    });
    const auto within = [](const Nodes& ring, const auto& shape) {
        return std::all_of(ring.begin(), ring.end(),
                           [&](Node node) { return node.isMarker() || AreaShapes::inside(shape, node); });
    };
    for (const auto& [code, ref] : areas) {
        sheet.watch(u"Maskar ut öar..", code);
        Area container = *edit.find(ref);
        const Box box = container.box();
        bool holed = false;
        boxes.near(box, [&](const SegmentIndex::Entry& entry) {
            const Area& inner = *edit.find(areas[entry.id].second);
            const Box& own = inner.box();
            if (areas[entry.id].second == ref || !box.contains({own.x0, own.y0}) || !box.contains({own.x1, own.y1}) ||
                !within(inner.rings.front().nodes, container))
                return true;
            const AreaShapes::Rings outline{AreaShapes::ringsOf(inner).front()};
            const auto covered = [&](const Ring& hole) { return within(hole.nodes, outline); };
            container.rings.erase(std::remove_if(container.rings.begin() + 1, container.rings.end(), covered),
                                  container.rings.end());
            container.rings.emplace_back(outline.front());
            ++sheet.count(ObjectType::Area, code).count;
            return holed = true;
        });
        if (holed)
            edit.replace(ref, std::move(container));
    }
    edit.commit();
}
