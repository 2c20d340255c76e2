#include "satlink/receivers/GpsNmea.h"

#include <QDateTime>
#include <cmath>

using namespace Sentences;

namespace {

constexpr const char* triggers[] = {"RMC", "GGA", "GLL"};
constexpr int longestLine = 4096, cycle = 1024;

double today() {
    return double(QDate(1899, 12, 30).daysTo(QDateTime::currentDateTimeUtc().date()));
}

} // namespace

void TGpsNMEACom::DataReceived(QByteArrayView bytes) {
    for (const char byte : bytes) {
        ++bytes_;
        if (byte == '\n') {
            const QByteArray line = std::exchange(line_, {});
            lineReceived(line);
        } else if (line_.size() < longestLine) {
            line_ += byte;
        }
    }
    if (bytes_ > cycle && (untriggered_ || !trigger_.isEmpty()))
        moveTrigger();
}

int TGpsNMEACom::StartRealTime() {
    trigger_ = triggers[0];
    return 0;
}

// Long cycles of many satellites are no reason to move, only a sentence that comes more often than the trigger.
void TGpsNMEACom::moveTrigger() {
    const auto now = std::find(std::begin(triggers), std::end(triggers), trigger_) - std::begin(triggers);
    bool other = false;
    for (int i = 0; i < 3; ++i)
        other = other || (i != now && seen_[size_t(i)] >= 2);
    if (!other)
        return;
    trigger_ = triggers[now >= 2 ? 0 : now + 1];
    bytes_ = 0;
    seen_ = {};
}

void TGpsNMEACom::lineReceived(QByteArrayView line) {
    if (line.startsWith('$'))
        decodePosition(line);
}

void TGpsNMEACom::decodePosition(QByteArrayView line) {
    static constexpr struct {
        const char* name;
        void (TGpsNMEACom::*decode)();
        size_t fields; // more than these make a whole one
    } kinds[] = {{"GGA", &TGpsNMEACom::decodeGga, 13},
                 {"GSA", &TGpsNMEACom::decodeGsa, 18},
                 {"RMC", &TGpsNMEACom::decodeRmc, 12},
                 {"VTG", &TGpsNMEACom::decodeVtg, 5},
                 {"GLL", &TGpsNMEACom::decodeGll, 5}};
    if (!split(line, fields_))
        return;
    const QByteArrayView address = fields_[0];
    const auto kind =
        std::find_if(std::begin(kinds), std::end(kinds), [&](const auto& kind) { return address.contains(kind.name); });
    if (kind == std::end(kinds))
        return UnknownSentence();
    (this->*kind->decode)();
    satellitesGoOn_ = kind->decode == &TGpsNMEACom::decodeGsa;
    if (fields_.size() > kind->fields)
        SentenceDone();
    for (size_t i = 0; i < seen_.size(); ++i)
        seen_[i] += address.contains(triggers[i]);
    if (!trigger_.isEmpty() && address.contains(trigger_)) {
        bytes_ = 0;
        seen_ = {};
        announceFix();
    }
}

// Four satellites give a height, too.
void TGpsNMEACom::promote() {
    if (fix.satellites > 3 && (fix.status == TGpsFix::Plane || fix.status == TGpsFix::PlaneDifferential))
        ++fix.status;
}

void TGpsNMEACom::decodeGga() {
    // The quality first: without a position the reading ends before it, and an old fix must not stay valid.
    Reader quality(fields_);
    const QByteArrayView kind = quality.text(6);
    differential_ = !kind.isEmpty() && kind[0] >= '2' && kind[0] <= '5'; // also precise, RTK, and RTK on its way
    fix.status = differential_ ? TGpsFix::PlaneDifferential : kind.startsWith('1') ? TGpsFix::Plane : TGpsFix::Invalid;

    Reader reader(fields_);
    double time = 0;
    reader.set(time, timeOf(reader.text(1)));
    if (reader.good())
        fix.time = today() + time;
    reader.place(2, fix.latitude);
    reader.place(4, fix.longitude);
    reader.whole(7, fix.satellites);
    if (reader.good())
        promote();
    reader.real(8, fix.hdop);
    reader.real(9, fix.altitude);
    reader.real(11, fix.geoidSeparation);
}

void TGpsNMEACom::decodeGsa() {
    Reader reader(fields_);
    int mode = 0;
    reader.whole(2, mode);
    if (!reader.good())
        return;
    fix.status = mode == 2 ? TGpsFix::Plane : mode == 3 ? TGpsFix::Space : TGpsFix::Invalid;
    if (differential_ && fix.status != TGpsFix::Invalid)
        fix.status += TGpsFix::PlaneDifferential - TGpsFix::Plane;
    // A receiver of several satellite systems sends one sentence for each.
    if (!satellitesGoOn_)
        fix.satellites = 0;
    for (size_t i = 3; i <= 14 && i < fields_.size(); ++i)
        fix.satellites += !fields_[i].isEmpty() && fields_[i] != QByteArrayView("00");
    promote();
    reader.real(15, fix.pdop);
    reader.real(16, fix.hdop);
    reader.real(17, fix.vdop);
}

void TGpsNMEACom::decodeRmc() {
    Reader status(fields_);
    if (!status.text(2).startsWith('A'))
        fix.status = TGpsFix::Invalid;

    Reader reader(fields_);
    double date = 0, time = 0, variation = 0;
    reader.set(date, dateOf(reader.text(9)));
    reader.set(time, timeOf(reader.text(1)));
    if (reader.good())
        fix.time = date + time;
    reader.place(3, fix.latitude);
    reader.place(5, fix.longitude);
    double knots = 0;
    reader.real(7, knots);
    if (reader.good())
        fix.speed = knots * 1.852;
    reader.real(8, fix.course);
    reader.real(10, variation);
    const bool west = reader.text(11).startsWith('W');
    if (reader.good())
        fix.course = std::fmod(fix.course + (west ? variation : -variation) + 360, 360);
}

void TGpsNMEACom::decodeVtg() {
    Reader speed(fields_), course(fields_); // who stands still has no course
    speed.real(7, fix.speed);
    course.real(1, fix.course);
}

void TGpsNMEACom::decodeGll() {
    Reader reader(fields_);
    reader.place(1, fix.latitude);
    reader.place(3, fix.longitude);
    double time = 0;
    reader.set(time, timeOf(reader.text(5)));
    if (reader.good())
        fix.time = today() + time;
}
