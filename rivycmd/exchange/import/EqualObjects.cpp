#include "rivycmd/exchange/import/EqualObjects.h"

#include "maplib/store/MapStore.h"

#include <QHashFunctions>

namespace {

quint64 mixed(quint64 value) {
    value = (value ^ (value >> 30)) * 0xbf58476d1ce4e5b9U;
    value = (value ^ (value >> 27)) * 0x94d049bb133111ebU;
    return value ^ (value >> 31);
}
quint64 hash(Node node) {
    return mixed(quint64(quint32(node.x)) << 32 | quint32(node.y));
}
// The same whichever way they run and wherever a ring begins.
quint64 hash(const Nodes& nodes, bool ring = false) {
    quint64 sum = nodes.size();
    for (std::size_t i = ring ? 1 : 0; i < nodes.size(); ++i)
        sum += hash(nodes[i]);
    return mixed(sum);
}

quint64 hash(const Line& line) {
    return hash(line.nodes);
}
quint64 hash(const Area& area) {
    quint64 sum = 0;
    for (const Ring& ring : area.rings)
        sum += hash(ring.nodes, true);
    return sum;
}
quint64 hash(const PointObject& point) {
    return hash(point.at);
}
quint64 hash(const TextGroup& group) {
    quint64 sum = 0;
    for (const TextPlacement& placement : group.placements)
        sum += mixed(hash(placement.start) ^ quint64(qHash(placement.text)));
    return sum;
}

} // namespace

qint64 EqualObjects::count() {
    std::vector<quint64> seen;
    const auto add = [&](ObjectType type, const auto& objects) {
        for (const auto& object : objects)
            seen.push_back(mixed(hash(object) + quint64(type)));
    };
    const MapStore& store = mapStore();
    for (int code = 0; code < Codes::of(ObjectType::Point); ++code)
        add(ObjectType::Point, store.points(code));
    for (int code = 0; code < Codes::of(ObjectType::Line); ++code)
        add(ObjectType::Line, store.lines(code));
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code)
        add(ObjectType::Area, store.areas(code));
    for (int code = 0; code < Codes::of(ObjectType::Text); ++code)
        add(ObjectType::Text, store.texts(code));
    for (int code = 0; code < Codes::of(ObjectType::Symbol); ++code)
        add(ObjectType::Symbol, store.symbols(code));
    std::sort(seen.begin(), seen.end());
    qint64 equal = 0;
    for (std::size_t i = 1; i < seen.size(); ++i)
        equal += seen[i] == seen[i - 1];
    return equal;
}
