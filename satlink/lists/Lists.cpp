#include "satlink/lists/Lists.h"

#include <QHash>

bool sameEntry(const TWptRec& a, const TWptRec& b) {
    return a.latitude == b.latitude && a.longitude == b.longitude && a.name == b.name;
}

bool sameEntry(const TTrackRec& a, const TTrackRec& b) {
    return a.longitude == b.longitude && a.latitude == b.latitude && a.time == b.time && a.altitude == b.altitude;
}

size_t entryHash(const TWptRec& waypoint) {
    return qHashMulti(0, waypoint.latitude, waypoint.longitude, waypoint.name);
}

size_t entryHash(const TTrackRec& point) {
    return qHashMulti(0, point.longitude, point.latitude, point.time, point.altitude);
}

int TWptList::add(const TWptRec& waypoint) {
    if (find(waypoint) >= 0)
        return -1;
    append(waypoint);
    return size() - 1;
}

int TTrackList::add(const TTrackRec& point) {
    if (!point.newTrack && find(point) >= 0)
        return -1;
    append(point);
    return size() - 1;
}

int TRteList::add(TRteRec route) {
    for (const TRteRec& other : *this)
        if (other.name == route.name)
            return -1;
    route.number = int(size());
    push_back(std::move(route));
    return int(size()) - 1;
}
