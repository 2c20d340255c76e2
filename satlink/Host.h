// The receivers' library for C++ hosts: texts as QString, windows as QWidget. The other functions are called as
// satlink.h has them.
#pragma once

#include "satlink/satlink.h"

#include <QByteArray>
#include <QString>
#include <QWidget>

namespace ReceiverLibrary {

inline uintptr_t handle(const QWidget* window) {
    return window ? uintptr_t(window->window()->winId()) : 0;
}

inline int showSettings(const QWidget* window) {
    return ShowSettings(handle(window));
}
template <class Call> QString textOf(Call call) {
    QByteArray buffer(4096, '\0');
    char* text = buffer.data();
    int length = int(buffer.size());
    return call(&text, &length) == SatlinkOk ? QString::fromUtf8(text, length) : QString();
}
// Kinds as in GetGpsInfo; empty after a failure.
inline QString info(int kind) {
    return textOf([&](char** text, int* length) { return GetGpsInfo(static_cast<unsigned char>(kind), text, length); });
}
inline QString failure() {
    return textOf(GetFailure);
}

// Both return a SatlinkStatus.
enum List { Waypoints, Tracks, Routes };
inline int read(List list, const QWidget* window, int* count) {
    static constexpr decltype(&GetTrackListFromGPS) calls[]{GetWaypointListFromGPS, GetTrackListFromGPS,
                                                            GetRouteListFromGPS};
    return calls[list](handle(window), count);
}
inline int save(List list, const QString& path) {
    static constexpr decltype(&SaveTrkToFile) calls[]{SaveWptToFile, SaveTrkToFile, SaveRteToFile};
    return calls[list](path.toUtf8().constData());
}

} // namespace ReceiverLibrary
