// GPS receivers: waypoints, tracks and routes from a receiver on a serial line and to it, its position as it moves, and
// the lists as files. One receiver, one line, one thread.
//
// Texts are UTF-8, degrees are positive north and east, altitudes in metres. A `window` is a window handle of the host
// (Qt's WId), 0 for none: with one, a transfer shows its progress there and Escape ends it. Every call waits until it
// is done and lets the host's windows be painted meanwhile; whoever calls for the receiver again from there gets -10.
// What fails is answered with a SatlinkStatus, never with an exception. Works without Qt, display and event loop in the
// host.
//
// Which receiver, port and line speed: ShowSettings, or the host's own settings under SOFTWARE\VINTREL\satlink\PROGRAM,
// section Setting. GPSName is Garmin, Magellan, Navigator, MNS (Nexus), or anything else for NMEA 0183, the default.
//
// Texts come back in the caller's buffers. `text` points to the pointer to the buffer; `length` holds the most bytes to
// copy, and afterwards how many were copied. One more is written, a zero. A cut never splits a letter.
#pragma once

#if defined(_WIN32)
#define SATLINK_CALL __stdcall
#ifdef SATLINK_BUILD
#define SATLINK_API __declspec(dllexport)
#else
#define SATLINK_API __declspec(dllimport)
#endif
#else
#define SATLINK_CALL
#define SATLINK_API __attribute__((visibility("default")))
#endif

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum SatlinkStatus {
    SatlinkOk = 0,
    SatlinkFailed = -1,  // also: the transfer broke off, and the list is not whole
    SatlinkRefused = -2, // by the receiver: a part of the route
    SatlinkUnknownKind = -3,
    SatlinkBusy = -10, // a transfer is running
    SatlinkNoWaypoints = -20,
    SatlinkLastWaypoint = -21, // there is none behind it
    SatlinkNoSuchWaypoint = -22,
    SatlinkNoTracks = -30,
    SatlinkNoSuchTrack = -32,
    SatlinkOtherTrack = -33, // the next point belongs to another track
    SatlinkPointNotAdded = -34,
    SatlinkNoRoutes = -40,
    SatlinkLastRoutePoint = -41,
    SatlinkNoSuchRoute = -42,
    SatlinkEmptyRoute = -43,
    SatlinkPortNotOpened = -50, // missing, taken or forbidden: see GetFailure
    SatlinkPortNotClosed = -51, // the last bytes did not leave it
    SatlinkPortSettings = -52,  // the port of new settings cannot be opened
    SatlinkSettings = -53,      // the settings name no port or line that there is
    SatlinkNoRealTime = -54,    // RealTimeOn comes first
    SatlinkRouteNotCopied = -99,
    SatlinkNoReceiver = -100, // the settings are not in order, or the receiver lacks this
    SatlinkRouteNotPrepared = -200
};

// ---- settings and versions ------------------------------------------------------------------------------------------

// The dialog. After OK the new settings hold, and the lists are empty.
SATLINK_API int SATLINK_CALL ShowSettings(uintptr_t window);
// Reads the settings anew. The lists are emptied; callbacks stay, and so does real time.
SATLINK_API int SATLINK_CALL ReInitGps(void);
// 1 what the receiver says of itself, four texts between ";"; 2 the library's version, 3 the host's; 4 the library's
// file, 5 the host's. Another kind gives the text "-3". A positive `length` is the buffer's size; 0 copies the whole
// text.
SATLINK_API int SATLINK_CALL GetGpsInfo(unsigned char kind, char** text, int* length);
// The host program's file name, cut to the length of the text that the buffer holds. Returns its length.
SATLINK_API int SATLINK_CALL GetCallingExeName(char** text);

// ---- from the receiver ----------------------------------------------------------------------------------------------

// Each replaces its list and tells how many waypoints, track points or routes it has then. A receiver that is off gives
// 0 entries and status 0.
SATLINK_API int SATLINK_CALL GetWaypointListFromGPS(uintptr_t window, int* count);
SATLINK_API int SATLINK_CALL GetTrackListFromGPS(uintptr_t window, int* count);
SATLINK_API int SATLINK_CALL GetRouteListFromGPS(uintptr_t window, int* count);
// Why the last transfer failed or brought nothing, for people; empty when it went well or the user has ended it.
// `length` as in GetGpsInfo.
SATLINK_API int SATLINK_CALL GetFailure(char** text, int* length);
// Ends the transfer or real time, and closes the port.
SATLINK_API void SATLINK_CALL AbortAll(void);

// ---- the lists, entry by entry --------------------------------------------------------------------------------------

SATLINK_API int SATLINK_CALL GetFirstWP(char** name, int* nameLength, char** comment, int* commentLength,
                                        double* latitude, double* longitude, double* altitude);
SATLINK_API int SATLINK_CALL GetNextWP(char** name, int* nameLength, char** comment, int* commentLength,
                                       double* latitude, double* longitude, double* altitude);
// `comment` is the buffer itself. Names are found whatever their case, here and below.
SATLINK_API int SATLINK_CALL GetWpByName(const char* wanted, char** name, int* nameLength, char* comment,
                                         int* commentLength, double* latitude, double* longitude, double* altitude);

// The tracks' names between ";". A name that comes back after another one is told and counted again.
SATLINK_API int SATLINK_CALL GetTrackNames(char** names, int* length, int* count);
SATLINK_API int SATLINK_CALL GetFirstTrackByName(const char* track, double* latitude, double* longitude,
                                                 double* altitude);
SATLINK_API int SATLINK_CALL GetNextTrackByName(const char* track, double* latitude, double* longitude,
                                                double* altitude);

// The routes' names between ";". `length` as in GetGpsInfo.
SATLINK_API int SATLINK_CALL GetRouteNames(char** names, int* length);
SATLINK_API int SATLINK_CALL GetFirstRouteByName(const char* route, char** name, int* nameLength, char** comment,
                                                 int* commentLength, double* latitude, double* longitude,
                                                 double* altitude);
SATLINK_API int SATLINK_CALL GetNextRouteByName(char** name, int* nameLength, char** comment, int* commentLength,
                                                double* latitude, double* longitude, double* altitude);

// ---- to the receiver ------------------------------------------------------------------------------------------------

SATLINK_API int SATLINK_CALL SendWP(const char* name, const char* comment, double latitude, double longitude,
                                    double altitude);
// 1 empties the track list, 2 adds a point to it with the time of now, 3 returns the number of points.
SATLINK_API int SATLINK_CALL BuildTrack(int operation, const char* name, double latitude, double longitude,
                                        double altitude);
SATLINK_API int SATLINK_CALL SendTrack(uintptr_t window); // the whole track list
// 1 begins a route, 2 names it and adds a waypoint.
SATLINK_API int SATLINK_CALL BuildRoute(int operation, const char* route, const char* name, const char* comment,
                                        double latitude, double longitude, double altitude);
// The route that BuildRoute has built. A Navigator holds ten routes, and all ten are replaced: the nine others are
// empty afterwards.
SATLINK_API int SATLINK_CALL SendRoute(uintptr_t window);

// ---- where the receiver is, as it moves -----------------------------------------------------------------------------

// Callbacks come while the host handles events. They may call RealTimeOff and AbortAll, but nothing else that needs the
// line. A null pointer takes one away.
typedef void(SATLINK_CALL* RealTimeCallback)(double latitude, double longitude, double altitude, double course,
                                             double speed);
typedef void(SATLINK_CALL* RealTimeCallbackExt)(double latitude, double longitude, double altitude, double course,
                                                double speed, double verticalSpeed, double positionError,
                                                double horizontalError, double verticalError, double hdop, double vdop,
                                                double pdop, double reserved1, double reserved2, double geoidSeparation,
                                                int satellites, int fixTick, int fixStatus);
SATLINK_API int SATLINK_CALL SetCallback(RealTimeCallback callback);
SATLINK_API int SATLINK_CALL SetCallbackExt(RealTimeCallbackExt callback);
SATLINK_API int SATLINK_CALL RealTimeOn(void);
SATLINK_API int SATLINK_CALL RealTimeOff(void);
// The latest fix, also for a host without an event loop. Speed in km/h, vertical speed in m/s, errors in metres. The
// status is 0 unusable, 1 invalid, 2 without and 3 with a height, 4 and 5 the same with differential corrections.
SATLINK_API int SATLINK_CALL GetRealTime(double* latitude, double* longitude, double* altitude, double* course,
                                         double* speed);
SATLINK_API int SATLINK_CALL GetRealTimeExt(double* latitude, double* longitude, double* altitude, double* course,
                                            double* speed, double* verticalSpeed, double* positionError,
                                            double* horizontalError, double* verticalError, double* hdop, double* vdop,
                                            double* pdop, double* reserved1, double* reserved2, double* geoidSeparation,
                                            int* satellites, int* fixTick, int* fixStatus);

// ---- files ----------------------------------------------------------------------------------------------------------

// Semicolon-separated, code page 1252. Loading adds to the lists.
SATLINK_API int SATLINK_CALL SaveWptToFile(const char* path);
SATLINK_API int SATLINK_CALL LoadWptFromFile(const char* path);
SATLINK_API int SATLINK_CALL SaveTrkToFile(const char* path);
SATLINK_API int SATLINK_CALL LoadTrkFromFile(const char* path);
SATLINK_API int SATLINK_CALL SaveRteToFile(const char* path);
SATLINK_API int SATLINK_CALL LoadRteFromFile(const char* path);
// MapInfo's MIF and MID. Clauses say how objects are drawn, such as "Pen (1,2,0)"; empty or null for the usual look.
// Each returns how many waypoints or points were written, -10 when the files cannot be made, -11 or -12 when they
// cannot be written.
SATLINK_API int SATLINK_CALL ExportWpt2Mif(const char* path, const char* symbol);
SATLINK_API int SATLINK_CALL ExportTrk2Mif(unsigned char kind, const char* path,
                                           const char* clause); // 1 lines, 2 points
SATLINK_API int SATLINK_CALL ExportRte2Mif(const char* path, const char* symbol, const char* pen);
// Adds the lines of a MIF file as tracks. Returns the number of track points, -13 when one of the files is missing, -14
// when it is not in degrees, -16 when a line has no name.
SATLINK_API int SATLINK_CALL ImportMifTracks(const char* path);

#ifdef __cplusplus
}
#endif
