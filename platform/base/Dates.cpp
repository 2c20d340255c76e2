#include "platform/base/Dates.h"

#include <cmath>

namespace Dates {

namespace {

constexpr QDate oleStart = QDate::fromJulianDay(2415019); // 30 December 1899
constexpr double msPerDay = 86400000;

} // namespace

QString isoDate(const QDate& date) {
    return date.isValid() ? date.toString(QStringLiteral("yyyy-MM-dd")) : QString();
}

QString isoDateTime(const QDateTime& time) {
    return time.isValid() ? time.toString(QStringLiteral("yyyy-MM-dd HH:mm:ss")) : QString();
}

QDate parse(QStringView text) {
    text = text.trimmed();
    const bool dashes = text.size() == 10 || (text.size() == 8 && text[2] == u'-');
    QString digits;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const bool dash = dashes && (i == text.size() - 3 || i == text.size() - 6);
        if (dash ? text[i] != u'-' : text[i] < u'0' || text[i] > u'9')
            return {};
        if (!dash)
            digits += text[i];
    }
    if (digits.size() == 6) { // the century that lies within fifty years
        const int from = QDate::currentDate().year() - 50;
        int year = from - from % 100 + digits.left(2).toInt();
        if (year < from)
            year += 100;
        digits = QString::number(year) + digits.mid(2);
    }
    if (digits.size() != 8)
        return {};
    return QDate(digits.left(4).toInt(), digits.mid(4, 2).toInt(), digits.mid(6).toInt());
}

int toYmd(const QDate& date) {
    return date.isValid() ? date.year() * 10000 + date.month() * 100 + date.day() : 0;
}

// Before the start the whole days are negative, the time of day still counts forward.
double toOleDate(const QDateTime& time) {
    if (!time.isValid())
        return 0;
    const double days = double(oleStart.daysTo(time.date())), part = time.time().msecsSinceStartOfDay() / msPerDay;
    return days < 0 ? days - part : days + part;
}

QDateTime fromOleDate(double days) {
    if (!(std::fabs(days) < 3000000))
        return {};
    qint64 whole = qint64(days);
    int ms = int(std::lround(std::fabs(days - double(whole)) * msPerDay));
    if (ms >= int(msPerDay)) {
        ms = 0;
        ++whole;
    }
    return QDateTime(oleStart.addDays(whole), QTime::fromMSecsSinceStartOfDay(ms));
}

QDate addYears(const QDate& date, int years) {
    return date.addYears(years);
}

} // namespace Dates
