// Lists as texts, so that a failed comparison shows which entry differs.
#pragma once

#include "satlink/lists/Lists.h"

#include <QStringList>

inline QString described(const TWptRec& w) {
    return QStringLiteral("%1|%2|%3|%4|%5|%6|%7|%8|%9")
        .arg(w.name, w.comment)
        .arg(w.latitude, 0, 'f', 7)
        .arg(w.longitude, 0, 'f', 7)
        .arg(w.altitude)
        .arg(w.symbol)
        .arg(w.displayOption)
        .arg(w.type)
        .arg(w.distance);
}

inline QString described(const TTrackRec& t) {
    return QStringLiteral("%1%2|%3|%4|%5|%6")
        .arg(t.newTrack ? "* " : "", t.name)
        .arg(t.latitude, 0, 'f', 7)
        .arg(t.longitude, 0, 'f', 7)
        .arg(t.altitude)
        .arg(t.time, 0, 'g', 14);
}

template <class List> QStringList described(const List& list) {
    QStringList lines;
    for (const auto& entry : list)
        lines += described(entry);
    return lines;
}
