// What a figure is made of: which plan year, how many of its stands, and whether these are still as they were. Whoever
// shows or prints a value, a sum or a budget says it.
#pragma once

#include "common/records/Origin.h"

#include <QStringList>

class RegisterWalk;
struct Fast;

struct Provenance {
    // What a property's folder holds now: the results of its last calculation (RESULTAT) and valuation (RESVARDE).
    static Provenance ofCalculation(const QString& propertyFolder);
    static Provenance ofValuation(const QString& propertyFolder);

    bool isValuation = false;
    int planYear = 0; // 0: there is none, or it did not note it
    QDate day;
    int stands = 0, ofStands = 0; // both 0: not known
    bool selection = false;       // the user had chosen some of them
    QString changed;              // what is no longer as it was then: "Bestånd", "Fastighetens inställningar"
    QStringList unpriced;         // species whose timber is felled and brings nothing

    int yearOr(const QString& year) const { return planYear ? planYear : year.toInt(); }
    QString coverage() const; // "5 av 40 bestånd"; empty: all, as far as is known
    // "Planåret 2024, 5 av 40 bestånd. Bestånd har ändrats sedan värderingen 2024-09-20."
    QString text() const;
    // The same where a reader of that year's plan would take the figures for something else; else empty.
    QString remark(const QString& year) const;
};

// Another one as soon as a stand has changed, or a setting that the figures follow from: the county, for instance.
// Present values do not count: valuations write them into the stands.
QByteArray stateOfPlan(RegisterWalk&& stands, const Fast& property);
// The property's, whose plan year has so many: a projected selection is not all of them.
qint64 allStands(qint64 ofYear, const Fast& property);
// For a run that begins or ends now. `state`: stateOfPlan(), empty where the run has none.
Origin originOf(const QString& year, qint64 stands, qint64 ofStands, const QByteArray& state);
