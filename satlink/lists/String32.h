// Small helpers on the texts of files and receivers, as bytes: a track of 200,000 points has two million fields.
#pragma once

#include <QByteArray>
#include <optional>
#include <vector>

using TextPieces = std::vector<QByteArrayView>;

// The pieces between separators, good as long as `text` is. An empty one at the end is left out. Returns the number of
// separators, 1 when there is none.
int SplitText(QByteArrayView text, char separator, TextPieces& pieces);
// YES, TRUE, JA, OK, SANT in any case, or a whole number other than 0.
bool IsYesText(QByteArrayView text);
quint8 XorChecksum(QByteArrayView text);

// With a point, whatever the locale; nothing for anything that is no finite number.
std::optional<double> realNumber(QByteArrayView text);
std::optional<int> wholeNumber(QByteArrayView text);

// A moment in days since 30 December 1899 as "yyyy-MM-dd HH:mm:ss", and back. Read, the time of day may be missing.
QByteArray momentText(double days);
std::optional<double> parseMoment(QByteArrayView text);
