// Magellan receivers: sentences of their own for lists and version, NMEA 0183 for positions.
#pragma once

#include "satlink/receivers/GpsNmea.h"

class TGpsMagellanCom : public TGpsNMEACom {
public:
    explicit TGpsMagellanCom(GpsLink& link);

    int ReadWaypoints(const GpsProgress& progress) override; // 0, or -1 without an answer; so the next two
    int ReadTracks(const GpsProgress& progress) override;
    int ReadRoutes(const GpsProgress& progress) override; // reads the waypoints, too: routes only name them
    int SendWaypoints(TWptList& list, const GpsProgress& progress) override;      // 0, or -1 when nobody is there
    int SendTracks(const TTrackList& list, const GpsProgress& progress) override; // the same
    // The first route alone. -1001 when it has no waypoints, -1000 after another failure.
    int SendRoutes(const TRteList& list, const GpsProgress& progress) override;
    int StartRealTime() override;
    int StopRealTime() override;
    QString InfoText1() override; // version
    QString InfoText2() override; // "Magellan" once it has answered
    QString InfoText3() override;
    QString InfoText4() override;
    void Abort() override;

private:
    void lineReceived(QByteArrayView line) override;
    void decodeProprietary(QByteArrayView line);
    void readWaypoint();
    void readRoute();
    void readTrackPoint();
    QByteArray field(size_t at) const;
    double place(size_t at) const;
    double altitude() const;

    bool say(QByteArrayView body);
    bool ask(QByteArrayView body); // false without an answer
    int readList(QByteArrayView kind);
    bool requestVersion();
    template <class List, class Body> int sendEach(const List& list, const GpsProgress& progress, Body body);

    bool answered_ = false, atEnd_ = false;
    QString name_, version_, secondVersion_;
    int number_ = 0; // of its version, 0 while unknown
};
