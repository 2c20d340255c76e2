// A property's results: what its stands add up to, by land use, age, cutting class, species, measure and so on. Stands
// are added one by one, in reverse key order (a stand after its layers), and become rows of RESULTAT at the end.
//
// TYPE  GROUP                       one row for each
//    0  land-use group 0 to 4       land use; DIAMETER is the land's value in kronor
//    1  0 all, species, 50 layers   age class; LABEL1 holds the class's upper age and no other digits
//    2                              cutting class
//    3                              target class
//    4                              species; its NR is the GROUP of its rows in TYPE 1 and 7
//    5                              nature conservation class
//    6  0 first thinning, 1 thinning, 2 regeneration, 3 seed trees     time of felling
//    7  as 1                        silvicultural measure and time
//    8                              time of cleaning
//   15                              stage of the forest, from the cutting class
//   16, 17                          age class of stands dominated by broadleaves, by spruce
//   20  as 6, 4 for silviculture    measure in the budget
//   30                              measure
//   40  0 T, 1 G, 2 B, 3 F, 4 E, 5 C, 6 S                              site index
//
// Areas: a stand's own land use has its area less deviating parts and small deductions; deviating parts come as stands
// of their own, and a small deduction belongs to the land use of its description. So TYPE 0 sums to the stands' areas.
// Volumes: TYPE 4 holds all trees of the property, the other types those on productive forest land. Layers have volume
// but no area. With the property's SKIKT they count by their own age, else by that of their stand.
// With TSLVIS a stand is divided between its species, else it belongs to the largest.
//
// BONITET is yield times area and INCREMENTM3 a year's growth, both for the whole row (divide by AREALHA); GROWTHM3 is
// the growth of ten years. NETTOT and NETM3HA are what stands after the planned fellings, TOTALT their income less
// cost.
#pragma once

#include "common/StandKey.h"
#include "common/records/PlanRecords.h"
#include "kvstod2/calc/StandCalculation.h"
#include <map>
#include <set>
#include <tuple>
#include <vector>

class Results {
public:
    explicit Results(const StandCalculation::Context& context);

    // `stand` is calculated. `newStand`: it is no layer or part of the stand that came before.
    void add(const Avd& stand, bool newStand);
    std::vector<Resultat> rows(); // all, in the register's order

    // For the property record.
    int standCount() const { return stands_; }
    double landArea() const; // without water
    double productiveArea() const;
    double growthPerHectare() const;
    double meanYield() const;

    // The map's area codes in use: for the legends.
    const std::set<int>& landUseColours() const { return landUseColours_; }
    const std::set<int>& measureColours() const { return measureColours_; }
    const std::set<int>& budgetColours() const { return budgetColours_; }
    // The patterns that lie over them in each theme: by what they mean (a code of MapAreaCodes), the code that they
    // have.
    const std::map<int, int>& patterns() const { return patterns_; }

private:
    struct Cut {
        double volume = 0, area = 0, lower = 0, lowerArea = 0, higher = 0, higherArea = 0;
        void add(const Cut& other, double part);
    };
    struct Sum {
        double stands = 0, area = 0, volume = 0, growth = 0, growthPeriod = 0, yield = 0;
        double layerArea = 0, layerVolume = 0, layerGrowth = 0;
        double treeVolume = 0, diameter = 0, height = 0, rotation = 0; // the last three times the first
        double basalArea = 0, stems = 0, age = 0;                      // times area
        double careArea = 0, careVolume = 0, measureArea = 0, measureVolume = 0, income = 0, value = 0;
        Cut thinning, regeneration, clearFelling, layers;
        int colour = 0;
        void add(const Sum& other, double part = 1);
    };
    // What the age, class and quality rows ask of a stand.
    struct Classes {
        int age = 0, cuttingClass = 0, targetClass = 0, nature = 0, stage = 0;
        bool broadleaves = false, spruce = false;
    };
    using Key = std::tuple<int, int, int>; // TYPE, GROUP, number within it

    Sum sumOf(const Avd& stand, const StandCalculation::Facts& facts, bool layer) const;
    Classes classesOf(const Avd& stand, const StandCalculation::Facts& facts) const;
    void addLand(const Avd& stand, const StandCalculation::Facts& facts, Sum own);
    void addForest(const Sum& sum, const Classes& classes, const StandCalculation::Facts& facts, bool ownLayer);
    void addMeasures(const Avd& stand, const StandCalculation::Facts& facts, bool layer);
    void addPatterns(const Avd& stand);
    template <class Take> void eachSpecies(const StandCalculation::Facts& facts, Take take) const;
    void flushLayers();
    void label(const Key& key, Resultat& row) const;

    struct Layer {
        Sum sum;
        Classes classes;
        StandCalculation::Facts facts;
    };
    StandCalculation::Context context_;
    std::map<Key, Sum> sums_;
    std::vector<Layer> waiting_; // layers whose stand has not come yet
    std::set<int> landUseColours_, measureColours_, budgetColours_;
    std::map<int, int> patterns_;
    int stands_ = 0;
};
