#include "tests/satlink/receivers/MagellanReceiver.h"

#include "platform/base/Text.h"

#include <QDate>
#include <cmath>

namespace {

QByteArray checksum(const QByteArray& body) {
    int sum = 0;
    for (const char byte : body)
        sum ^= quint8(byte);
    return QByteArray::number(sum, 16).toUpper().rightJustified(2, '0');
}

QByteArray place(double degrees, int digits, const char* hemispheres) {
    const double size = std::fabs(degrees);
    const double minutes = std::round((size - std::trunc(size)) * 6000000) / 100000;
    char text[40];
    std::snprintf(text, sizeof text, "%0*d%08.5f,%c", digits, int(size), minutes, hemispheres[degrees < 0]);
    return text;
}

QByteArray place(double latitude, double longitude) {
    return place(latitude, 2, "NS") + ',' + place(longitude, 3, "EW");
}

} // namespace

void MagellanReceiver::put(const TWptList& list) {
    for (const TWptRec& waypoint : list)
        waypoints.push_back("PMGNWPL," + place(waypoint.latitude, waypoint.longitude) + ',' +
                            QByteArray::number(std::round(waypoint.altitude), 'f', 0).rightJustified(7, '0') + ",M," +
                            Text::encode(waypoint.name) + ',' + Text::encode(waypoint.comment) + ",a");
}

void MagellanReceiver::put(const TTrackList& list) {
    for (const TTrackRec& point : list) {
        const int seconds = int(std::lround((point.time - std::floor(point.time)) * 86400));
        char time[64];
        std::snprintf(time, sizeof time, "%02d%02d%02d.00", seconds / 3600, seconds / 60 % 60, seconds % 60);
        tracks.push_back("PMGNTRK," + place(point.latitude, point.longitude) + ',' +
                         QByteArray::number(std::round(point.altitude), 'f', 0).rightJustified(5, '0') + ",M," + time +
                         ",A,," +
                         QDate(1899, 12, 30).addDays(qint64(point.time)).toString(QStringLiteral("ddMMyy")).toLatin1());
    }
}

void MagellanReceiver::put(const TRteList& list) {
    for (const TRteRec& route : list) {
        const int sentences = (route.waypoints.size() + 1) / 2;
        for (int i = 0; i < sentences; ++i) {
            QByteArray body = "PMGNRTE," + QByteArray::number(sentences) + ',' + QByteArray::number(i + 1) + ",c," +
                              QByteArray::number(route.number);
            for (int at = 2 * i; at < std::min(2 * i + 2, route.waypoints.size()); ++at)
                body += ',' + Text::encode(route.waypoints[at].name) + ",a";
            routes.push_back(body);
        }
    }
}

void MagellanReceiver::hear(QByteArrayView bytes) {
    for (const char byte : bytes) {
        if (byte != '\n') {
            line_ += byte;
            continue;
        }
        const QByteArray line = std::exchange(line_, {}).trimmed();
        const qsizetype star = line.lastIndexOf('*');
        const QByteArray body = line.mid(1, star - 1);
        if (!line.startsWith('$') || star < 0 || line.mid(star + 1) != checksum(body))
            continue;
        if (body.startsWith("PMGNCSM") || body.startsWith("PGMNCSM")) {
            if (acknowledges_)
                next();
            continue;
        }
        if (acknowledges_)
            send("PMGNCSM," + checksum(body));
        answer(body);
    }
}

void MagellanReceiver::send(const QByteArray& body) {
    speak('$' + body + '*' + checksum(body) + "\r\n");
}

void MagellanReceiver::next() {
    if (queue_.empty())
        return;
    const QByteArray body = queue_.front();
    queue_.pop_front();
    send(body);
}

void MagellanReceiver::answer(const QByteArray& body) {
    const QByteArrayList fields = body.split(',');
    const QByteArray what = fields.value(1);
    if (fields[0] == "PMGNWPL")
        waypoints.push_back(body);
    if (fields[0] == "PMGNTRK")
        tracks.push_back(body);
    if (fields[0] == "PMGNRTE")
        routes.push_back(body);
    if (fields[0] != "PMGNCMD")
        return;
    const auto list = [&](const std::vector<QByteArray>& bodies) {
        queue_.assign(bodies.begin(), bodies.end());
        queue_.push_back("PMGNCMD,END");
    };
    if (what == "HANDON" || what == "HANDOFF") {
        acknowledges_ = what == "HANDON";
        live_ = !acknowledges_;
    } else if (what == "VERSION") {
        queue_ = {"PMGNVER,37,5.36,Provmottagare"};
    } else if (what == "WAYPOINT") {
        list(waypoints);
    } else if (what == "TRACK") {
        list(tracks);
    } else if (what == "ROUTE") {
        list(routes);
    } else if (what == "STOP") {
        queue_.clear();
    }
    next();
    while (!acknowledges_ && !queue_.empty())
        next();
}

void MagellanReceiver::second() {
    if (!live_ || !queue_.empty())
        return;
    send("GPGGA,131415.00,5930.0000,N,01815.0000,E,1,07,1.2,45.0,M,25.0,M,,");
    send("GPRMC,131415.00,A,5930.0000,N,01815.0000,E,2.0,90.0,251226,,,A");
}
