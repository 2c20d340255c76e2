// The last choices of the measure history, kept in the user's settings, and dates as people type them.
#pragma once

#include "rapskriv/run/PrintRun.h"

// At first from the plan's year on.
HistoryChoice LoadHistorikSettings(int classes, int planYear);
// The text of the chosen classes, "1" or "0" for each.
QString SaveHistorikSettings(const HistoryChoice& choice, int classes);

// yyyy-MM-dd in any usual spelling, yyyymmdd, yymmdd or mmdd of this year; today for anything else.
QDate ParseDate(const QString& text);
