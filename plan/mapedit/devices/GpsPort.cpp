#include "plan/mapedit/devices/GpsPort.h"

#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/state/TabletSettings.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <QList>

namespace {

// "5714.02566" is 57 degrees and 14.02566 minutes.
std::optional<double> degrees(const QByteArray& text, const QByteArray& side, char negative) {
    const auto value = Numbers::parse(QString::fromLatin1(text));
    if (!value)
        return {};
    const double whole = std::floor(*value / 100), angle = whole + (*value - 100 * whole) / 60;
    return side.startsWith(negative) ? -angle : angle;
}

bool undamaged(QByteArrayView sentence) {
    const qsizetype star = sentence.indexOf('*');
    if (star < 0)
        return true;
    int sum = 0;
    for (const char c : sentence.sliced(1, star - 1))
        sum ^= quint8(c);
    return sum == sentence.sliced(star + 1).toByteArray().left(2).toInt(nullptr, 16);
}

std::optional<PointD> toMap(const GpsFix& fix) {
    const TProjektion& map = RivData::map().projection;
    TProjektion receiver;
    receiver.ellipsoid = TProjektion::Wgs84;
    constexpr double radians = M_PI / 180;
    const PointD place = RivMath::GeodeticToTarget(RivMath::SetupTargetProjection(receiver, map),
                                                   {fix.latitude * radians, fix.longitude * radians});
    return std::isfinite(place.x) && std::isfinite(place.y) ? std::optional(place) : std::nullopt;
}

} // namespace

std::optional<GpsFix> parseGga(QByteArrayView sentence) {
    constexpr qsizetype talker = 3; // "$GP", "$GN": whose satellites it sees
    if (!sentence.startsWith('$') || sentence.size() <= talker || !sentence.sliced(talker).startsWith("GGA,") ||
        !undamaged(sentence))
        return {};
    const QList<QByteArray> fields = sentence.toByteArray().split(',');
    if (fields.size() < 9 || fields[6] == "0")
        return {};
    const auto latitude = degrees(fields[2], fields[3], 'S'), longitude = degrees(fields[4], fields[5], 'W');
    const auto satellites = Numbers::parse(QString::fromLatin1(fields[7])),
               hdop = Numbers::parse(QString::fromLatin1(fields[8]));
    if (!latitude || !longitude || !satellites || !hdop)
        return {};
    return GpsFix{*latitude, *longitude, int(std::lround(*satellites)), *hdop};
}

// "RS232=2,1,0,2": rate, data bits, stop bits and parity as numbers of a list.
std::optional<LineSettings> GpsPort::settings() {
    const QString file =
        Paths::join(ProjUtil::LastProjectFolder(), ProjUtil::settingsFolder, QStringLiteral("IdGps-Nmea.INS"));
    for (const QString& line : Text::readLines(file).lines) {
        const QString value = line.section(u'=', 1);
        if (line.section(u'=', 0, 0).trimmed() != u"RS232" || value.size() < 7)
            continue;
        const int rate = value[0].digitValue(), data = value[2].digitValue(), stop = value[4].digitValue(),
                  parity = value[6].digitValue();
        if (rate < 0 || rate > 5 || data < 0 || data > 1 || stop < 0 || stop > 1 || parity < 0 || parity > 2)
            return {};
        LineSettings settings;
        settings.port = QStringLiteral("COM%1").arg(tabletSettings().tablet.port); // one of the two at a time
        settings.baud = 1200 << rate;
        settings.dataBits = 7 + data;
        settings.stopBits = 1 + stop;
        settings.parity = parity == 0 ? LineSettings::Odd : parity == 1 ? LineSettings::Even : LineSettings::None;
        return settings;
    }
    return {};
}

bool GpsPort::open() {
    const auto found = settings();
    return found && open(*found);
}

bool GpsPort::open(const LineSettings& settings) {
    sentence_.clear();
    line_ = SerialLine::open(settings);
    if (!line_)
        return false;
    line_->received = [this](QByteArrayView bytes) { take(bytes); };
    line_->lost = [this](const QString&) { close(); };
    return true;
}

void GpsPort::take(QByteArrayView bytes) {
    constexpr qsizetype longest = 200; // a sentence has 82 characters at most
    for (const char c : bytes) {
        if (c == '$' || sentence_.size() > longest)
            sentence_.clear();
        if (c != '\r' && c != '\n') {
            sentence_ += c;
            continue;
        }
        const auto fix = parseGga(std::exchange(sentence_, {}));
        if (const auto place = fix ? toMap(*fix) : std::nullopt; place && position)
            position(*place, *fix);
    }
}

GpsPort& gpsPort() {
    static GpsPort port;
    return port;
}
