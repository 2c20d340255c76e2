// Dates as registers and files hold them. In files and logs yyyy-MM-dd and HH:mm:ss on every machine.
#pragma once

#include <QDate>
#include <QDateTime>

namespace Dates {

QString isoDate(const QDate& date);         // "" for no date
QString isoDateTime(const QDateTime& time); // yyyy-MM-dd HH:mm:ss
QDate parse(QStringView text);              // yyyy-MM-dd, yyyyMMdd or yy-MM-dd; no date when it is none
int toYmd(const QDate& date);               // yyyymmdd, 0 for no date
// Whole and fractional days since 30 December 1899.
double toOleDate(const QDateTime& time);
QDateTime fromOleDate(double days);
// The same day `years` later; 29 February becomes 28 where the year has none.
QDate addYears(const QDate& date, int years);

} // namespace Dates
