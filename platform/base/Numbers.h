// Numbers as people and files see them. Rounding for print: halves away from zero. Rounding of map coordinates:
// halves to even.
#pragma once

#include <QString>
#include <optional>

namespace Numbers {

// Fixed notation; 0.125 with 2 decimals gives 0.13, 20.5 with 0 gives 21. No more than `significant` digits of the
// value are used, the rest are zeros. Point as separator.
QString formatFixed(double value, int decimals, int significant = 15);
// The same behind what `bytes` holds, for files with many numbers.
void appendFixed(QByteArray& bytes, double value, int decimals);
// The same with a decimal comma, for the screen.
QString formatFixedSv(double value, int decimals, int significant = 15);
// Shortest general notation with at most `significant` digits: 0.1, 1E-5, 123456.
QString formatGeneral(double value, int significant = 15);
// The class library's masks: ",0.00", "#.#", "0%", "0.0;-0.0;", and "%10.2m"-like printf forms. Decimal comma and
// blank as thousands separator, as a Swedish screen shows them.
QString formatMask(const QString& mask, double value);

// Comma or point, blanks around it ignored, and those between thousands: "650 000" as the program itself writes it.
// Nothing for anything that is not a number.
std::optional<double> parse(QStringView text);
std::optional<qint64> parseInt(QStringView text);
double parseOr(QStringView text, double otherwise);
int parseIntOr(QStringView text, int otherwise);
// The leading whole number of a text, 0 when there is none ("12 st" gives 12).
int leadingInt(QStringView text);

double roundHalfEven(double value);
double roundHalfAway(double value);
// Rounded half to even and kept within the type.
qint32 toInt32(double value);

} // namespace Numbers
