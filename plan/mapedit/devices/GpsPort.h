// The GPS receiver that the map window follows: sentences of NMEA 0183 on a serial line become places in the open map's
// grid. One for the program.
#pragma once

#include "maplib/geom/Projection.h"
#include "platform/devices/SerialLine.h"

#include <QByteArray>

struct GpsFix {
    double latitude = 0, longitude = 0; // degrees, WGS 84
    int satellites = 0;
    double hdop = 0;
};
// Of a "$GPGGA" or "$GNGGA" sentence; nothing for other sentences, damaged ones and those without a position.
std::optional<GpsFix> parseGga(QByteArrayView sentence);

class GpsPort {
public:
    // By the settings file IdGps-Nmea.INS of the base folder. False when it is missing or the port can't be opened.
    bool open();
    bool open(const LineSettings& settings);
    void close() { line_.reset(); }
    bool isOpen() const { return bool(line_); }
    static std::optional<LineSettings> settings();

    std::function<void(PointD world, const GpsFix& fix)> position; // metres of the map's grid

private:
    void take(QByteArrayView bytes);

    std::unique_ptr<SerialLine> line_;
    QByteArray sentence_;
};

GpsPort& gpsPort();
