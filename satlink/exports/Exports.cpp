#include "satlink/satlink.h"

#include "platform/base/Dates.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/WindowHost.h"
#include "satlink/TdmCom.h"
#include "satlink/lists/ListFiles.h"
#include "satlink/lists/MifFiles.h"
#include "satlink/windows/GpsSettings.h"
#include "satlink/windows/rsFileVersion.h"

#include <QApplication>
#include <QDateTime>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace {

// Made at the first call: when the library is loaded, the host may have no application object yet.
TdmCom& com() {
    static bool windows = false;
    if (!windows && qobject_cast<QApplication*>(QCoreApplication::instance())) {
        installWindowHost();
        windows = true;
    }
    static TdmCom one;
    return one;
}

// What is thrown ends here.
template <class Work> int guarded(Work work, int failure = SatlinkFailed) noexcept {
    try {
        return work();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "satlink: %s\n", error.what());
    } catch (...) {
    }
    return failure;
}

// The same for what needs the receiver's lists.
template <class Work> int withReceiver(Work work, int failure = SatlinkFailed) noexcept {
    return guarded(
        [&] {
            TGpsCom* receiver = com().receiver();
            return receiver ? int(work(*receiver)) : int(SatlinkNoReceiver);
        },
        failure);
}

QString text(const char* utf8) {
    return QString::fromUtf8(utf8);
}

// ---- where hosts keep their walks -----------------------------------------------------------------------------------

int waypointCursor = 0, trackCursor = 0, routeCursor = 0, routePointCursor = 0;
TRteRec builtRoute;

// ---- what goes to the caller ----------------------------------------------------------------------------------------

template <class Value> void give(Value* out, Value value) {
    if (out)
        *out = value;
}

// At most `most` bytes and a zero, never a part of a letter.
int copy(char* buffer, const QString& text, qsizetype most) {
    const QByteArray bytes = text.toUtf8();
    qsizetype length = std::clamp<qsizetype>(most, 0, bytes.size());
    while (length > 0 && length < bytes.size() && (bytes[length] & 0xC0) == 0x80)
        --length;
    if (buffer) {
        memcpy(buffer, bytes.constData(), size_t(length));
        buffer[length] = 0;
    }
    return int(length);
}

// `length`: the most bytes on entry, the copied ones on return.
void giveText(char* buffer, int* length, const QString& text) {
    if (length)
        *length = copy(buffer, text, *length);
}
void giveText(char** buffer, int* length, const QString& text) {
    giveText(buffer ? *buffer : nullptr, length, text);
}

// `length`: the buffer's size on entry, or 0 for a caller who knows that the text fits.
void giveWhole(char** buffer, int* length, const QString& text) {
    const int size = length ? *length : 0;
    const int copied = copy(buffer ? *buffer : nullptr, text, size > 0 ? size - 1 : 0x7FFFFFFF);
    give(length, copied);
}

template <class Record> void givePlace(const Record& record, double* latitude, double* longitude, double* altitude) {
    give(latitude, record.latitude);
    give(longitude, record.longitude);
    give(altitude, record.altitude);
}

int giveWaypoint(const TWptRec& waypoint, char** name, int* nameLength, char* comment, int* commentLength,
                 double* latitude, double* longitude, double* altitude) {
    giveText(name, nameLength, waypoint.name);
    giveText(comment, commentLength, waypoint.comment);
    givePlace(waypoint, latitude, longitude, altitude);
    return SatlinkOk;
}

char* bufferOf(char** text) {
    return text ? *text : nullptr;
}

// ---- what comes from the caller -------------------------------------------------------------------------------------

// The host gives no symbol, way to show it and colour.
TWptRec waypointOf(const char* name, const char* comment, double latitude, double longitude, double altitude) {
    if (!std::isfinite(latitude) || !std::isfinite(longitude) || !std::isfinite(altitude))
        throw std::invalid_argument("a position is no number");
    TWptRec waypoint;
    waypoint.name = text(name);
    waypoint.comment = text(comment);
    waypoint.latitude = latitude;
    waypoint.longitude = longitude;
    waypoint.altitude = altitude;
    waypoint.symbol = waypoint.displayOption = waypoint.colour = -1;
    return waypoint;
}

template <class Read, class Size>
int readList(uintptr_t window, int* count, const char* caption, const char* usualCaption, Read read, Size size) {
    return withReceiver([&](TGpsCom&) {
        const int status = com().run({.owner = WId(window),
                                      .caption = caption,
                                      .usualCaption = usualCaption,
                                      .portFailure = SatlinkFailed,
                                      .work = [&](TGpsCom& receiver, const GpsProgress& progress) {
                                          if (read(receiver, progress) == TGpsCom::unsupported)
                                              com().failure = QStringLiteral("Ingen mottagare är vald, eller så "
                                                                             "lämnar den valda sorten inga listor.");
                                          return receiver.brokenOff() ? SatlinkFailed : SatlinkOk;
                                      }});
        if (status != SatlinkBusy)
            give(count, int(size(*com().receiver())));
        return status;
    });
}

template <class Save> int saveList(Save save) {
    return withReceiver([&](TGpsCom& receiver) { return save(receiver) == 0 ? SatlinkOk : SatlinkFailed; });
}

// The track's point at the cursor, when it has that name.
int giveTrackPoint(TGpsCom& receiver, const char* track, double* latitude, double* longitude, double* altitude) {
    const TTrackRec& point = receiver.tracks[trackCursor];
    const bool same = Text::sameText(point.name, text(track));
    givePlace(same ? point : TTrackRec(), latitude, longitude, altitude);
    return same ? SatlinkOk : SatlinkOtherTrack;
}

} // namespace

// ---- settings and versions ------------------------------------------------------------------------------------------

int SATLINK_CALL ShowSettings(uintptr_t window) {
    return guarded([&]() -> int {
        if (com().busy())
            return SatlinkBusy;
        if (!qobject_cast<QApplication*>(QCoreApplication::instance()))
            return SatlinkFailed;
        TfrmGpsSettings dialog(QWidget::find(WId(window)));
        if (dialog.exec() != QDialog::Accepted)
            return SatlinkOk;
        return com().busy() ? int(SatlinkBusy) : com().ApplySettings();
    });
}

int SATLINK_CALL ReInitGps(void) {
    return guarded([] { return com().busy() ? int(SatlinkBusy) : com().ApplySettings(); });
}

namespace {

int versionOf(const QString& file, QString& text) {
    TrsFileVersion version;
    if (!version.read(file))
        return SatlinkFailed;
    text = version.full();
    return SatlinkOk;
}

int infoText(int kind, QString& text) {
    switch (kind) {
    case 1:
        return com().run({.closeFailure = SatlinkPortNotClosed, .work = [&](TGpsCom& receiver, const GpsProgress&) {
                              // One after the other: the first asks the receiver.
                              text = receiver.InfoText1();
                              text += u';' + receiver.InfoText2();
                              text += u';' + receiver.InfoText3();
                              text += u';' + receiver.InfoText4();
                              return int(SatlinkOk);
                          }});
    case 2:
        return versionOf(libraryFile(), text);
    case 3:
        return versionOf(Paths::hostProgram(), text);
    case 4:
        text = libraryFile();
        return SatlinkOk;
    case 5:
        text = Paths::hostProgram();
        return SatlinkOk;
    default:
        text = QString::number(SatlinkUnknownKind);
        return SatlinkOk;
    }
}

} // namespace

int SATLINK_CALL GetGpsInfo(unsigned char kind, char** out, int* length) {
    return guarded([&] {
        QString text;
        const int status = infoText(kind, text);
        if (status == SatlinkOk)
            giveWhole(out, length, text);
        return status;
    });
}

int SATLINK_CALL GetCallingExeName(char** out) {
    return guarded([&] {
        char* buffer = bufferOf(out);
        return buffer ? copy(buffer, Paths::nameOf(Paths::hostProgram()), qsizetype(strlen(buffer)))
                      : int(SatlinkFailed);
    });
}

// ---- from the receiver ----------------------------------------------------------------------------------------------

int SATLINK_CALL GetFailure(char** out, int* length) {
    return guarded([&] {
        giveWhole(out, length, com().failure);
        return SatlinkOk;
    });
}

int SATLINK_CALL GetWaypointListFromGPS(uintptr_t window, int* count) {
    return readList(
        window, count, "ReadWp", "Reading waypoints",
        [](TGpsCom& receiver, const GpsProgress& progress) { return receiver.ReadWaypoints(progress); },
        [](TGpsCom& receiver) { return receiver.waypoints.size(); });
}

int SATLINK_CALL GetTrackListFromGPS(uintptr_t window, int* count) {
    return readList(
        window, count, "ReadTr", "Reading tracks",
        [](TGpsCom& receiver, const GpsProgress& progress) { return receiver.ReadTracks(progress); },
        [](TGpsCom& receiver) { return receiver.tracks.size(); });
}

int SATLINK_CALL GetRouteListFromGPS(uintptr_t window, int* count) {
    return readList(
        window, count, "ReadRte", "Reading routes",
        [](TGpsCom& receiver, const GpsProgress& progress) { return receiver.ReadRoutes(progress); },
        [](TGpsCom& receiver) { return receiver.routes.size(); });
}

void SATLINK_CALL AbortAll(void) {
    guarded([] {
        com().abortAll();
        return 0;
    });
}

// ---- the lists, entry by entry --------------------------------------------------------------------------------------

namespace {

int giveWaypointAtCursor(TGpsCom& receiver, char** name, int* nameLength, char** comment, int* commentLength,
                         double* latitude, double* longitude, double* altitude) {
    if (receiver.waypoints.isEmpty())
        return SatlinkNoWaypoints;
    if (waypointCursor >= receiver.waypoints.size())
        return SatlinkLastWaypoint;
    return giveWaypoint(receiver.waypoints[waypointCursor], name, nameLength, bufferOf(comment), commentLength,
                        latitude, longitude, altitude);
}

int giveRoutePoint(TGpsCom& receiver, char** name, int* nameLength, char** comment, int* commentLength,
                   double* latitude, double* longitude, double* altitude) {
    if (receiver.routes.empty())
        return SatlinkNoRoutes;
    if (routeCursor >= int(receiver.routes.size()))
        return SatlinkNoSuchRoute;
    const TWptList& points = receiver.routes[size_t(routeCursor)].waypoints;
    if (routePointCursor >= points.size())
        return routePointCursor == 0 ? SatlinkEmptyRoute : SatlinkLastRoutePoint;
    return giveWaypoint(points[routePointCursor], name, nameLength, bufferOf(comment), commentLength, latitude,
                        longitude, altitude);
}

} // namespace

int SATLINK_CALL GetFirstWP(char** name, int* nameLength, char** comment, int* commentLength, double* latitude,
                            double* longitude, double* altitude) {
    return withReceiver([&](TGpsCom& receiver) {
        waypointCursor = 0;
        return giveWaypointAtCursor(receiver, name, nameLength, comment, commentLength, latitude, longitude, altitude);
    });
}

int SATLINK_CALL GetNextWP(char** name, int* nameLength, char** comment, int* commentLength, double* latitude,
                           double* longitude, double* altitude) {
    return withReceiver([&](TGpsCom& receiver) {
        waypointCursor = std::min(waypointCursor + 1, receiver.waypoints.size());
        return giveWaypointAtCursor(receiver, name, nameLength, comment, commentLength, latitude, longitude, altitude);
    });
}

int SATLINK_CALL GetWpByName(const char* wanted, char** name, int* nameLength, char* comment, int* commentLength,
                             double* latitude, double* longitude, double* altitude) {
    return withReceiver([&](TGpsCom& receiver) -> int {
        if (receiver.waypoints.isEmpty())
            return SatlinkNoWaypoints;
        for (const TWptRec& waypoint : receiver.waypoints)
            if (Text::sameText(waypoint.name, text(wanted)))
                return giveWaypoint(waypoint, name, nameLength, comment, commentLength, latitude, longitude, altitude);
        return SatlinkNoSuchWaypoint;
    });
}

int SATLINK_CALL GetTrackNames(char** names, int* length, int* count) {
    return withReceiver([&](TGpsCom& receiver) {
        if (receiver.tracks.isEmpty())
            return SatlinkNoTracks;
        QStringList found;
        for (const TTrackRec& point : receiver.tracks)
            if (found.isEmpty() || !Text::sameText(found.last(), point.name))
                found += point.name;
        giveText(names, length, found.join(u';'));
        give(count, int(found.size()));
        return SatlinkOk;
    });
}

int SATLINK_CALL GetFirstTrackByName(const char* track, double* latitude, double* longitude, double* altitude) {
    return withReceiver([&](TGpsCom& receiver) -> int {
        if (receiver.tracks.isEmpty())
            return SatlinkNoTracks;
        const QString name = text(track);
        for (int at = 0; at < receiver.tracks.size(); ++at)
            if (Text::sameText(receiver.tracks[at].name, name)) {
                trackCursor = at;
                return giveTrackPoint(receiver, track, latitude, longitude, altitude);
            }
        return SatlinkNoSuchTrack;
    });
}

int SATLINK_CALL GetNextTrackByName(const char* track, double* latitude, double* longitude, double* altitude) {
    return withReceiver([&](TGpsCom& receiver) -> int {
        if (receiver.tracks.isEmpty())
            return SatlinkNoTracks;
        trackCursor = std::min(trackCursor + 1, receiver.tracks.size());
        if (trackCursor == receiver.tracks.size())
            return SatlinkNoSuchTrack;
        return giveTrackPoint(receiver, track, latitude, longitude, altitude);
    });
}

int SATLINK_CALL GetRouteNames(char** names, int* length) {
    return withReceiver([&](TGpsCom& receiver) {
        if (receiver.routes.empty())
            return SatlinkNoRoutes;
        QStringList found;
        for (const TRteRec& route : receiver.routes)
            found += route.name;
        giveWhole(names, length, found.join(u';'));
        return SatlinkOk;
    });
}

int SATLINK_CALL GetFirstRouteByName(const char* route, char** name, int* nameLength, char** comment,
                                     int* commentLength, double* latitude, double* longitude, double* altitude) {
    const auto first = [&](TGpsCom& receiver) {
        routePointCursor = 0;
        const auto found = std::find_if(receiver.routes.begin(), receiver.routes.end(),
                                        [&](const TRteRec& each) { return Text::sameText(each.name, text(route)); });
        routeCursor = int(found - receiver.routes.begin());
        return giveRoutePoint(receiver, name, nameLength, comment, commentLength, latitude, longitude, altitude);
    };
    return withReceiver(first, SatlinkRouteNotCopied);
}

int SATLINK_CALL GetNextRouteByName(char** name, int* nameLength, char** comment, int* commentLength, double* latitude,
                                    double* longitude, double* altitude) {
    return withReceiver([&](TGpsCom& receiver) {
        ++routePointCursor;
        return giveRoutePoint(receiver, name, nameLength, comment, commentLength, latitude, longitude, altitude);
    });
}

// ---- to the receiver ------------------------------------------------------------------------------------------------

int SATLINK_CALL SendWP(const char* name, const char* comment, double latitude, double longitude, double altitude) {
    return withReceiver([&](TGpsCom&) {
        TWptList list;
        list.append(waypointOf(name, comment, latitude, longitude, altitude));
        return com().run({.closeFailure = SatlinkFailed, .work = [&](TGpsCom& receiver, const GpsProgress& progress) {
                              const bool sent = receiver.SendWaypoints(list, progress) >= 0 && !receiver.brokenOff();
                              return sent ? SatlinkOk : SatlinkFailed;
                          }});
    });
}

int SATLINK_CALL BuildTrack(int operation, const char* name, double latitude, double longitude, double altitude) {
    return withReceiver([&](TGpsCom& receiver) -> int {
        TTrackList& tracks = receiver.tracks;
        switch (operation) {
        case 1:
            tracks.clear();
            return SatlinkOk;
        case 2: {
            if (!std::isfinite(latitude) || !std::isfinite(longitude) || !std::isfinite(altitude))
                return SatlinkPointNotAdded;
            TTrackRec point;
            point.name = text(name);
            point.latitude = latitude;
            point.longitude = longitude;
            point.altitude = altitude;
            point.time = Dates::toOleDate(QDateTime::currentDateTime());
            point.newTrack = tracks.isEmpty() || !Text::sameText(tracks.last().name, point.name);
            tracks.add(point);
            return SatlinkOk;
        }
        case 3:
            return tracks.size();
        default:
            return SatlinkUnknownKind;
        }
    });
}

int SATLINK_CALL SendTrack(uintptr_t window) {
    return withReceiver([&](TGpsCom&) {
        return com().run({.owner = WId(window),
                          .caption = "SendTrk",
                          .usualCaption = "Sending tracks..",
                          .portFailure = SatlinkFailed,
                          .closeFailure = SatlinkPortNotClosed,
                          .work = [](TGpsCom& receiver, const GpsProgress& progress) {
                              const TTrackList tracks = receiver.tracks; // the host may build on meanwhile
                              const bool sent = receiver.SendTracks(tracks, progress) >= 0 && !receiver.brokenOff();
                              return sent ? SatlinkOk : SatlinkFailed;
                          }});
    });
}

int SATLINK_CALL BuildRoute(int operation, const char* route, const char* name, const char* comment, double latitude,
                            double longitude, double altitude) {
    return guarded([&] {
        if (operation == 1) {
            builtRoute = {};
        } else if (operation == 2) {
            const TWptRec waypoint = waypointOf(name, comment, latitude, longitude, altitude);
            builtRoute.name = text(route);
            builtRoute.waypoints.add(waypoint);
        }
        return SatlinkOk;
    });
}

int SATLINK_CALL SendRoute(uintptr_t window) {
    return withReceiver([&](TGpsCom&) {
        return com().run({.owner = WId(window),
                          .caption = "SendRte",
                          .usualCaption = "Sending routes",
                          .closeFailure = SatlinkPortNotClosed,
                          .work = [](TGpsCom& receiver, const GpsProgress& progress) {
                              TRteList routes;
                              if (routes.add(builtRoute) < 0)
                                  return int(SatlinkRouteNotPrepared);
                              const int status = receiver.SendRoutes(routes, progress);
                              return status > 0 || (status == 0 && receiver.brokenOff()) ? int(SatlinkFailed) : status;
                          }});
    });
}

// ---- real time ------------------------------------------------------------------------------------------------------

int SATLINK_CALL SetCallback(RealTimeCallback callback) {
    return guarded([&] {
        com().callback = callback;
        return SatlinkOk;
    });
}

int SATLINK_CALL SetCallbackExt(RealTimeCallbackExt callback) {
    return guarded([&] {
        com().callbackExt = callback;
        return SatlinkOk;
    });
}

int SATLINK_CALL RealTimeOn(void) {
    return guarded([] { return com().realTimeOn(); });
}

int SATLINK_CALL RealTimeOff(void) {
    return guarded([] { return com().realTimeOff(); });
}

int SATLINK_CALL GetRealTime(double* latitude, double* longitude, double* altitude, double* course, double* speed) {
    return GetRealTimeExt(latitude, longitude, altitude, course, speed, nullptr, nullptr, nullptr, nullptr, nullptr,
                          nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
}

int SATLINK_CALL GetRealTimeExt(double* latitude, double* longitude, double* altitude, double* course, double* speed,
                                double* verticalSpeed, double* positionError, double* horizontalError,
                                double* verticalError, double* hdop, double* vdop, double* pdop, double* reserved1,
                                double* reserved2, double* geoidSeparation, int* satellites, int* fixTick,
                                int* fixStatus) {
    return withReceiver([&](TGpsCom& receiver) {
        com().poll();
        if (!com().portOpen())
            return SatlinkNoRealTime;
        const TGpsFix& fix = receiver.fix;
        givePlace(fix, latitude, longitude, altitude);
        give(course, fix.course);
        give(speed, fix.speed);
        give(verticalSpeed, fix.verticalSpeed);
        give(positionError, fix.positionError);
        give(horizontalError, fix.horizontalError);
        give(verticalError, fix.verticalError);
        give(hdop, fix.hdop);
        give(vdop, fix.vdop);
        give(pdop, fix.pdop);
        give(reserved1, 0.0);
        give(reserved2, 0.0);
        give(geoidSeparation, fix.geoidSeparation);
        give(satellites, fix.satellites);
        give(fixTick, fix.tick);
        give(fixStatus, fix.status);
        return SatlinkOk;
    });
}

// ---- files ----------------------------------------------------------------------------------------------------------

int SATLINK_CALL SaveWptToFile(const char* path) {
    return saveList([&](TGpsCom& receiver) { return ListFiles::save(receiver.waypoints, text(path)); });
}
int SATLINK_CALL LoadWptFromFile(const char* path) {
    return saveList([&](TGpsCom& receiver) { return ListFiles::load(receiver.waypoints, text(path)); });
}
int SATLINK_CALL SaveTrkToFile(const char* path) {
    return saveList([&](TGpsCom& receiver) { return ListFiles::save(receiver.tracks, text(path)); });
}
int SATLINK_CALL LoadTrkFromFile(const char* path) {
    return saveList([&](TGpsCom& receiver) { return ListFiles::load(receiver.tracks, text(path)); });
}
int SATLINK_CALL SaveRteToFile(const char* path) {
    return saveList([&](TGpsCom& receiver) { return ListFiles::save(receiver.routes, text(path)); });
}
int SATLINK_CALL LoadRteFromFile(const char* path) {
    return saveList([&](TGpsCom& receiver) { return ListFiles::load(receiver.routes, text(path)); });
}

int SATLINK_CALL ExportWpt2Mif(const char* path, const char* symbol) {
    return withReceiver(
        [&](TGpsCom& receiver) { return MifFiles::exportWaypoints(receiver.waypoints, text(path), text(symbol)); });
}

int SATLINK_CALL ExportTrk2Mif(unsigned char kind, const char* path, const char* clause) {
    return withReceiver([&](TGpsCom& receiver) -> int {
        if (kind == 1)
            return MifFiles::exportTrackLines(receiver.tracks, text(path), text(clause));
        if (kind == 2)
            return MifFiles::exportTrackPoints(receiver.tracks, text(path), text(clause));
        return SatlinkUnknownKind;
    });
}

int SATLINK_CALL ExportRte2Mif(const char* path, const char* symbol, const char* pen) {
    return withReceiver([&](TGpsCom& receiver) {
        return MifFiles::exportRoutes(receiver.routes, text(path), text(symbol), text(pen));
    });
}

int SATLINK_CALL ImportMifTracks(const char* path) {
    return withReceiver([&](TGpsCom& receiver) { return MifFiles::importTracks(receiver.tracks, text(path)); });
}
