// fastighet.xml as it came back from a handheld. The handheld leaves marks in it: which fields, texts and stands a
// person has changed, added or deleted there.
#pragma once

#include "common/StandKey.h"

#include <optional>
#include <vector>

struct HandheldValue {
    int field = 0; // place in the register's fields
    QString text;  // in the handheld's unit (HandheldFields.h); empty for 0
    // Species figures and measures come as wholes: one changed figure brings the others.
    enum How : quint8 { Unchanged, WithOthers, Changed } how = Unchanged;
};

struct HandheldStand {
    QString objekt = {}; // what the file calls it
    StandKey key = {};
    bool deleted = false;
    std::vector<HandheldValue> values = {};
    std::vector<std::pair<int, QString>> texts = {};      // by type; an empty one is to be taken away
    std::vector<std::vector<HandheldValue>> history = {}; // past measures, with fields of the history register
    struct Bytes {
        qsizetype from, to;
    };
    std::vector<Bytes> marks = {}; // in the file; the whole element of a deleted stand
};

struct HandheldFile {
    QByteArray bytes = {};
    bool all = false; // everything counts as changed
    std::vector<HandheldStand> stands = {};
    QString problem = {}; // where the file is damaged; the stands before that place are sound
};

// `changesOnly`: stands without a change are left out, unless the file itself wants all. Nothing when the file cannot
// be read at all: `error` has the system's words.
std::optional<HandheldFile> readFastighet(const QString& path, bool changesOnly, QString* error = nullptr);

// The file without the marks of its stands, but for those that `keeps` names by their place in `stands`, ascending.
QByteArray withoutMarks(const HandheldFile& file, const std::vector<size_t>& keeps);
