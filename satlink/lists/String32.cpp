#include "satlink/lists/String32.h"

#include <QDate>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>

namespace {

constexpr qint64 start = 2415019; // 30 December 1899, as a Julian day

template <class Number> std::optional<Number> number(QByteArrayView text) {
    text = text.trimmed();
    if (text.size() > 1 && text[0] == '+' && text[1] != '-')
        text = text.sliced(1);
    Number value{};
    const auto end = std::from_chars(text.data(), text.data() + text.size(), value);
    if (text.isEmpty() || end.ptr != text.data() + text.size() || end.ec != std::errc())
        return {};
    return value;
}

// Up to three numbers between separators; false when one is missing or there are more.
bool numbers(QByteArrayView text, char separator, int least, int (&values)[3]) {
    const char* at = text.data();
    const char* const end = at + text.size();
    for (int i = 0; i < 3; ++i) {
        const auto read = std::from_chars(at, end, values[i]);
        if (read.ec != std::errc() || values[i] < 0)
            return false;
        if (read.ptr == end)
            return i + 1 >= least;
        if (*read.ptr != separator)
            return false;
        at = read.ptr + 1;
    }
    return false;
}

} // namespace

int SplitText(QByteArrayView text, char separator, TextPieces& pieces) {
    pieces.clear();
    int separators = 0;
    while (const void* found = text.isEmpty() ? nullptr : memchr(text.data(), separator, size_t(text.size()))) {
        const qsizetype length = static_cast<const char*>(found) - text.data();
        pieces.push_back(text.first(length));
        text = text.sliced(length + 1);
        ++separators;
    }
    if (!text.isEmpty() || separators == 0)
        pieces.push_back(text);
    return std::max(separators, 1);
}

bool IsYesText(QByteArrayView text) {
    text = text.trimmed();
    for (const char* const yes : {"YES", "TRUE", "JA", "OK", "SANT"})
        if (text.compare(yes, Qt::CaseInsensitive) == 0)
            return true;
    return wholeNumber(text).value_or(0) != 0;
}

quint8 XorChecksum(QByteArrayView text) {
    quint8 sum = 0;
    for (const char byte : text)
        sum ^= quint8(byte);
    return sum;
}

std::optional<double> realNumber(QByteArrayView text) {
    const std::optional<double> value = number<double>(text);
    return value && std::isfinite(*value) ? value : std::nullopt;
}

std::optional<int> wholeNumber(QByteArrayView text) {
    return number<int>(text);
}

QByteArray momentText(double days) {
    if (!(std::fabs(days) < 3000000))
        return {};
    // The time of day counts forward in negative days, too.
    qint64 day = qint64(days), ms = std::llround(std::fabs(days - double(day)) * 86400000);
    day += ms / 86400000;
    const int second = int(ms % 86400000 / 1000);
    int y = 0, m = 0, d = 0;
    QDate::fromJulianDay(start + day).getDate(&y, &m, &d);
    char text[64];
    return QByteArray(text, std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d:%02d", y, m, d, second / 3600,
                                          second / 60 % 60, second % 60));
}

std::optional<double> parseMoment(QByteArrayView text) {
    text = text.trimmed();
    const qsizetype blank = std::find(text.begin(), text.end(), ' ') - text.begin();
    int date[3] = {}, time[3] = {};
    if (!numbers(text.first(blank), '-', 3, date) || !QDate::isValid(date[0], date[1], date[2]))
        return {};
    const QByteArrayView clock = text.sliced(blank).trimmed();
    if (!clock.isEmpty() && (!numbers(clock, ':', 2, time) || time[0] > 23 || time[1] > 59 || time[2] > 59))
        return {};
    const qint64 day = QDate(date[0], date[1], date[2]).toJulianDay() - start;
    const double part = (time[0] * 3600 + time[1] * 60 + time[2]) / 86400.0;
    return day < 0 ? double(day) - part : double(day) + part;
}
