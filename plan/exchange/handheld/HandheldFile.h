// fastighet.xml as it came back from a handheld. The handheld leaves marks in it: which fields, texts and stands a
// person has changed, added or deleted there.
#pragma once

#include "common/StandKey.h"

#include <map>
#include <optional>
#include <vector>

// Values are read out of the file's bytes when they are needed: most have not changed.
struct HandheldValue {
    int field = 0;       // place in the register's fields
    QByteArrayView data; // as the file has it, in the handheld's unit (HandheldFields.h); empty for 0
    QString text() const;
    // Species figures and measures come as wholes: one changed figure brings the others. Marked: by a person.
    enum How : quint8 { Unchanged, WithOthers, Changed, Marked } how = Unchanged;
};

struct PastMeasure {
    std::vector<HandheldValue> values = {}; // with fields of the history register
    QString note = {};
};

struct HandheldStand {
    QString objekt = {}; // what the file calls it
    StandKey key = {};
    bool deleted = false, replaces = false; // replaces: the whole stand that has its number here
    // NumberTaken: deleted here too, and another stand has got its number. NewNumberTaken: made there with a number
    // that an older stand has here.
    enum Origin : quint8 { Sent, MadeThere, DeletedHere, NumberTaken, NewNumberTaken } origin = Sent;
    std::vector<HandheldValue> values = {};
    std::vector<std::pair<int, QString>> texts = {}; // by type; an empty one is to be taken away
    std::vector<PastMeasure> history = {};
    struct Bytes {
        qsizetype from = 0, to = 0;
    };
    Bytes name = {};               // in the file: the value of `objekt`
    std::vector<Bytes> marks = {}; // the whole elements of a deleted stand and its layers
};

struct HandheldFile {
    QByteArray bytes = {};
    bool isPlan = false; // whatever else may be called fastighet.xml
    int year = 0;        // the plan year that it was made from; 0: it tells none
    bool all = false;    // everything counts as changed
    std::vector<HandheldStand> stands = {};
    QStringList properties = {}; // whose stands there are, also unchanged ones: StandKey::propertyHead()
    QString problem = {};        // where the file is damaged; the stands before that place are sound
};

// `changesOnly`: stands without a change are left out, unless the file itself wants all. A deleted stand stands for its
// layers too. Nothing when the file cannot be read at all: `error` has the system's words.
std::optional<HandheldFile> readFastighet(const QString& path, bool changesOnly, QString* error = nullptr);

// The file as it goes back: without the marks of its stands, but for those that `keeps` names, and with new names for
// those in `renamed`. Both have stands by their place in `stands`; `keeps` is ascending.
QByteArray withoutMarks(const HandheldFile& file, const std::vector<size_t>& keeps,
                        const std::map<size_t, StandKey>& renamed = {});
