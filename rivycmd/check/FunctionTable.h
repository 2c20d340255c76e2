// The 27 functions of a check run: what settings files call them, what they do in one line, their parameters, and the
// routine that does it on the sheet in the store.
#pragma once

#include "rivycmd/check/CheckParameters.h"
#include "rivycmd/cmd/Fields.h"

class CheckSheet; // CheckSheet.h
class CheckMap;   // CheckMap.h

struct CheckFunction {
    const char16_t* name;        // "KOLLAOBJEKT"
    const char16_t* description; // one line
    bool changesMap = true;      // see CheckRun::changesMap()
    bool codesFromFile = false;  // what becomes of them, only a selection file says
    static void none(Fields&, CheckParameters&) {}
    void (*fields)(Fields&, CheckParameters&) = none; // its parameters
    int gap = 1;                                      // between captions and values on the report, see FieldLines
    const char16_t* defaults = u"-";                  // the parameter string that a new line gets
    void (*run)(CheckSheet&) = nullptr;               // on one sheet ...
    void (*runMap)(CheckMap&) = nullptr;              // ... or on all sheets of the map at once
    const char16_t* total = u"";                      // after the total number; see Report.cpp

    QString title() const { return QString::fromUtf16(name); }
    QString text() const { return QString::fromUtf16(description); }
    bool hasParameters() const { return fields != none; }
    bool is(QStringView other) const { return other == QStringView(name); }
};

namespace KontHant {
const std::vector<CheckFunction>& Functions();
const CheckFunction* FindFunction(const QString& name); // as written; null when there is none
inline bool IsFunctionName(const QString& name) {
    return FindFunction(name) != nullptr;
}
} // namespace KontHant

namespace KontKomm {
bool ParseParameters(const CheckFunction& function, const QString& text, CheckParameters& para);
QString FunctionParameters(const CheckFunction& function, CheckParameters para);
QString DefaultParameters(const QString& name);
QStringList DescribeParameters(const CheckFunction& function, CheckParameters para);
} // namespace KontKomm
