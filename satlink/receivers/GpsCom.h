// The base of the receivers' protocols: bytes in, bytes out, and a clock. A protocol knows no port, so a test can be
// its receiver. It owns the lists that are read from the receiver, and the current fix.
#pragma once

#include "satlink/lists/Lists.h"

#include <QByteArrayView>
#include <functional>

// A protocol's world: a port in TdmCom, a receiver in tests. Times are milliseconds of one running clock.
class GpsLink {
public:
    virtual ~GpsLink() = default;
    virtual bool write(QByteArrayView bytes) = 0; // returns at once; false when the line is gone
    virtual bool setBaud(int baud) = 0;
    virtual qint64 now() const = 0;
    virtual qint64 sentAt() const { return now(); } // when all that was written has left the port
    virtual void wait(qint64 until) = 0;            // until bytes have come, that time, or Abort
};

// Either may be missing. `start` says how many steps are to come.
struct GpsProgress {
    std::function<void(int count)> start;
    std::function<void()> step;
};

struct TGpsFix {
    double latitude = 0, longitude = 0;                               // degrees, positive north and east
    double altitude = 0;                                              // metres above the sea
    double course = 0;                                                // degrees
    double speed = 0;                                                 // km/h
    double verticalSpeed = 0;                                         // m/s, up
    double positionError = 0, horizontalError = 0, verticalError = 0; // metres, estimated
    double hdop = 0, vdop = 0, pdop = 0;
    double geoidSeparation = 0; // metres
    int satellites = 0;
    int tick = 0; // ms, the system's clock when it arrived (Magellan only)
    enum Status { Unusable, Invalid, Plane, Space, PlaneDifferential, SpaceDifferential };
    int status = Unusable;
    double time = 0; // days since 30 December 1899
};

class TGpsCom {
public:
    static constexpr int unsupported = -100; // what a protocol lacks
    static constexpr int silence = 10000;    // ms without a record or an answer end an operation

    explicit TGpsCom(GpsLink& link) : link_(link) {}
    virtual ~TGpsCom() = default;
    TGpsCom(const TGpsCom&) = delete;
    TGpsCom& operator=(const TGpsCom&) = delete;

    virtual void DataReceived(QByteArrayView) {}
    virtual int ReadTime() { return unsupported; }     // into fix.time
    virtual int ReadPosition() { return unsupported; } // into fix
    virtual int ReadWaypoints(const GpsProgress&) { return unsupported; }
    virtual int ReadTracks(const GpsProgress&) { return unsupported; }
    virtual int ReadRoutes(const GpsProgress&) { return unsupported; }
    // A receiver that numbers its places leaves the numbers as display options, where its routes look for them.
    virtual int SendWaypoints(TWptList&, const GpsProgress&) { return unsupported; }
    virtual int SendTracks(const TTrackList&, const GpsProgress&) { return unsupported; }
    virtual int SendRoutes(const TRteList&, const GpsProgress&) { return unsupported; }
    virtual int SendOneRoute(const TRteRec&) { return unsupported; }
    virtual int PowerOff() { return unsupported; }
    virtual int StartRealTime() { return unsupported; }
    virtual int StopRealTime() { return unsupported; }
    virtual QString InfoText1() { return {}; }
    virtual QString InfoText2() { return {}; }
    virtual QString InfoText3() { return {}; }
    virtual QString InfoText4() { return {}; }
    virtual void Abort(); // ends the wait and the operation under way

    // Finds the receiver on the line where that takes more than a wire. False when it isn't there.
    virtual bool findReceiver() { return true; }
    // The last operation began to carry records and did not come to their end, or Abort came. What was read is in the
    // list.
    bool brokenOff() const { return aborted_ || (begun_ && !ended_); }

    // One for each operation, first in it. An operation may be a part of others: only the outermost begins anew.
    class Operation {
    public:
        explicit Operation(TGpsCom& com, const GpsProgress& progress = {});
        ~Operation();

    private:
        TGpsCom& com_;
        const GpsProgress outer_;
    };

    TWptList waypoints;
    TTrackList tracks;
    TRteList routes;
    TGpsFix fix;
    std::function<void(const TGpsFix& fix)> OnNewFix;

protected:
    // Waits until `done`. False after ten seconds without a record, or after Abort.
    bool await(const bool& done, int ms = silence);
    void pause(int ms);
    void heard(); // a record came: the silence begins anew
    void pace();  // after each of many sentences that nobody answers: waits until the line has all but carried them
    // Records have been announced, or one came; and that was the last.
    void begun() {
        begun_ = true;
        ended_ = false;
    }
    void ended() { ended_ = true; }
    bool aborted() const { return aborted_; }
    void expect(int steps) const; // progress
    void step() const;
    void announceFix() const;

    GpsLink& link_;

private:
    GpsProgress progress_;
    int running_ = 0;
    qint64 deadline_ = 0;
    bool aborted_ = false, begun_ = false, ended_ = false;
};
