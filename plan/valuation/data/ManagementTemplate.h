// A management template in memory: which measures a stand of a site index gets at which age, and what they earn and
// cost.
#pragma once

#include <QString>
#include <map>
#include <span>
#include <vector>

// A row of the template, or one made of it for a stand's own plan.
struct PlannedMeasure {
    int age = 0; // of the stand's generation, years
    int code = 0, measureClass = 0;
    int species = 0;               // code of those that are planted; 0: as the site index says
    int stems = 0;                 // per hectare
    double withdrawal = 0;         // 0 to 1, of the volume
    int revenue = 0, cost = 0;     // kronor, costs negative: per m3sk of a felling, per hectare of other measures
    bool calculateRevenue = false; // by the support library, in place of the row's own figure
    bool calculateCost = false;
    double volume = 0;      // m3sk per hectare
    int diameter = 0;       // mm
    double quotient = 0;    // diameter of the felled trees by that of all
    int slot = 0, part = 0; // of a stand's own measure: its number 1 to 4, and which part of a combined one
};

// Goes through measures in order of age as a stand grows older and begins anew. Those of age 500 and more hold figures
// and are never met.
class MeasureCursor {
public:
    MeasureCursor() = default;
    explicit MeasureCursor(std::span<const PlannedMeasure> rows);

    // Forward to the first row of that age, or the last one below it; back to the last row that is not above it. True:
    // a row of that very age.
    bool goToAge(int age);
    bool next(); // false: there is none
    bool isEmpty() const { return rows_.empty(); }
    const PlannedMeasure& row() const { return rows_[at_]; }
    int firstAge(int below) const; // the least age from 0 that has a row, -1 when there is none below that

private:
    std::span<const PlannedMeasure> rows_;
    size_t at_ = 0;
};

class ManagementTemplate {
public:
    // From a VALUE register. `classes`: measure class by code. Throws RegisterError.
    void read(const QString& path, const std::map<int, int>& classes);
    void add(const QString& site, const PlannedMeasure& measure);

    bool isEmpty() const { return sites_.empty(); }
    // Whether a row of any site index has its figure calculated.
    bool calculates(bool PlannedMeasure::*figure) const;
    // The site index to use for another: itself, the nearest of its letter (of two equally near the better ground), or
    // those of pine for lodgepole pine and of spruce for Sitka spruce. Empty when there is none.
    QString find(const QString& site) const;
    std::span<const PlannedMeasure> rows(const QString& site) const; // in order of age
    // The row of a class nearest to an age, of that very measure where there is one; null when the class has none.
    const PlannedMeasure* nearest(const QString& site, int age, int code, int measureClass) const;

private:
    std::map<QString, std::vector<PlannedMeasure>> sites_;
};
