// Waypoints, track points and routes as receivers and files have them. Degrees are positive north and east, altitudes
// and distances in metres. A list owns its entries; references to them are good until it grows.
#pragma once

#include <QString>
#include <vector>

struct TWptRec {
    int type = 0; // the record format that the receiver sent it in: for Garmin the data type's number
    double altitude = 0, latitude = 0, longitude = 0;
    QString name, comment;
    int symbol = 0, displayOption = 0, colour = 0; // the receiver's own numbers, -1 when the host gave none
    double distance = 0;                           // at which the receiver warns
};

struct TTrackRec {
    double altitude = 0, latitude = 0, longitude = 0;
    double time = 0; // days since 30 December 1899
    QString name;    // of the track that it belongs to
    int colour = 0;
    bool newTrack = false; // it begins a track
};

// What counts as the same entry when a list is added to with a check.
bool sameEntry(const TWptRec& a, const TWptRec& b);     // name and place
bool sameEntry(const TTrackRec& a, const TTrackRec& b); // place, altitude and time
size_t entryHash(const TWptRec& waypoint);
size_t entryHash(const TTrackRec& point);

template <class Record> class GpsList {
public:
    int size() const { return int(entries_.size()); }
    bool isEmpty() const { return entries_.empty(); }
    const Record& operator[](int at) const { return entries_[size_t(at)]; }
    Record& operator[](int at) { return entries_[size_t(at)]; }
    const Record& last() const { return entries_.back(); }
    Record& last() { return entries_.back(); }
    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }

    void append(Record record) { entries_.push_back(std::move(record)); }
    void clear() { *this = {}; }
    void reserve(int more) { // room for so many behind what it has
        entries_.reserve(entries_.size() + size_t(more));
    }
    // The first entry that is the same, or -1.
    int find(const Record& record) const {
        for (; indexed_ < entries_.size(); ++indexed_)
            enter(indexed_);
        return slots_.empty() ? -1 : int(slots_[slotOf(record)]) - 1;
    }

private:
    size_t slotOf(const Record& record) const {
        const size_t mask = slots_.size() - 1;
        size_t slot = entryHash(record) & mask;
        while (slots_[slot] && !sameEntry(entries_[slots_[slot] - 1], record))
            slot = (slot + 1) & mask;
        return slot;
    }
    void enter(size_t entry) const {
        if (2 * entry >= slots_.size()) {
            slots_.assign(std::max<size_t>(16, 2 * slots_.size()), 0);
            for (size_t before = 0; before < entry; ++before)
                enter(before);
        }
        quint32& slot = slots_[slotOf(entries_[entry])];
        if (!slot)
            slot = quint32(entry + 1);
    }

    std::vector<Record> entries_;
    // Places of entries by their hash, 0 where there is none; kept up when somebody asks.
    mutable std::vector<quint32> slots_;
    mutable size_t indexed_ = 0;
};

class TWptList : public GpsList<TWptRec> {
public:
    int add(const TWptRec& waypoint); // its place, or -1 when the list has it
};

class TTrackList : public GpsList<TTrackRec> {
public:
    int add(const TTrackRec& point); // its place, or -1 when it begins no track and the list has it
};

struct TRteRec {
    int number = 0;
    QString name;
    TWptList waypoints;
};

class TRteList : public std::vector<TRteRec> {
public:
    // A copy for a receiver, numbered by its place; -1 when the list has a route of that name.
    int add(TRteRec route);
};
