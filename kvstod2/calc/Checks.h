// The plausibility check of a stand: what cannot be right, and what a planner should look at once more.
#pragma once

#include "kvstod2/calc/StandCalculation.h"
#include <QString>
#include <vector>

namespace Checks {

// Errors have numbers of their own, and so have warnings; the numbers stay.
struct Finding {
    bool error = false;
    int number = 0;
    QString text; // names the field
    QString code() const {
        return QChar(error ? u'F' : u'V') + QStringLiteral("%1").arg(number, 2, 10, QLatin1Char('0'));
    }
    QString message() const { return code() + u' ' + text; }
    QString caption() const { return error ? QStringLiteral("Felmeddelande") : QStringLiteral("Varning"); }
};

// Of the stand's entered figures; its calculated ones need not be there.
std::vector<Finding> check(const Avd& stand, const StandCalculation::Context& context);

// For a message box of its own: which of how many it is, its code and its text.
QString boxText(const std::vector<Finding>& findings, size_t which);

} // namespace Checks
