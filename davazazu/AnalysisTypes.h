// What the analysis viewer can show of the register RESULTAT, and the figures it adds to it. No window.
#pragma once

#include "common/records/PlanRecords.h"

#include <QStringList>
#include <array>
#include <vector>

struct TAnalysTyp {
    enum Groups { None, LandUse, Species, Measures, Trees }; // Species: those of the results
    int type = 0;                                            // TYPE in RESULTAT
    const char* title = "";                                  // UTF-8
    Groups groups = None;
    int group = 0;           // the first one chosen
    const char* labels = ""; // fields: below the bars, and their values
    const char *series1 = "", *series2 = "";
    bool series2On = false;
};
const std::array<TAnalysTyp, 16>& analysisTypes(); // the last one is empty

// The species of a property's results with their rotation ages. The first entry is "Alla", the last one layers and seed
// trees.
struct Rotations {
    QStringList species;
    std::vector<int> years;
    std::vector<int> groups; // GROUP in RESULTAT
    static Rotations read(const QString& results);
};

QStringList groupNames(TAnalysTyp::Groups groups, const Rotations& rotations); // empty for None
// Is a row part of the analysis? `group` is a place in groupNames().
bool belongsTo(const TAnalysTyp& type, int group, const Rotations& rotations, const Resultat& row);

// Labels that several bars share give way to both names of the row: "Gallring, Omg.".
QStringList distinctLabels(const QStringList& labels, const QStringList& firstNames, const QStringList& secondNames);

// Percent of the area for each age class if all ages up to the rotation had the same, and 0 for the class after them.
// Empty when no class is that young. `upperAges`: texts with a class's upper age among their digits.
std::vector<double> evenDistribution(const QStringList& upperAges, int rotation);

QString pictureName(const QString& group); // a plain file name
