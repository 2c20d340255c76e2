// The texts that NMEA 0183 receivers and their kin speak: "$GPGLL,5907.40736,N,01804.5,E*5C" and a line end.
#pragma once

#include "satlink/lists/String32.h"

#include <QString>

namespace Sentences {

QByteArray sentence(QByteArrayView body); // with "$", checksum and line end
// The fields of a line without its checksum, the address first; good as long as `line` is. False for a line whose
// checksum is wrong; one without any is taken as it is.
bool split(QByteArrayView line, TextPieces& fields);
// A text as a field in capitals: what has a meaning between fields becomes blanks.
QByteArray fieldOf(const QString& text);

// "5907.40736" and "05907.40736": all digits before the last two ahead of the point are degrees, the rest are minutes.
std::optional<double> degreesOf(QByteArrayView text);
// The same for a place, in degrees: the least digits that tell its minutes, and at least two for the degrees.
QByteArray minutesText(double degrees);
// "hhmmss.ss" as a part of a day, whole seconds; "ddmmyy" in days since 30 December 1899.
std::optional<double> timeOf(QByteArrayView text);
std::optional<double> dateOf(QByteArrayView text);

// Reads fields into values. The first one that is missing, empty or wrong ends the reading; what was read before stays.
class Reader {
public:
    explicit Reader(const TextPieces& fields) : fields_(fields) {}
    bool good() const { return good_; }
    QByteArrayView text(size_t field);
    void real(size_t field, double& value) { set(value, realNumber(text(field))); }
    void whole(size_t field, int& value) { set(value, wholeNumber(text(field))); }
    void place(size_t field, double& degrees); // and the hemisphere behind it
    template <class Value> void set(Value& value, const std::optional<Value>& read) {
        good_ = good_ && read;
        if (good_)
            value = *read;
    }

private:
    const TextPieces& fields_;
    bool good_ = true;
};

} // namespace Sentences
