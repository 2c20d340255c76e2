// The nine code registers in memory, as the calculation and the exports need them. A register that is missing or
// cannot be read is named in missing() and stays empty; whoever looks up a code in it gets nothing and goes on with
// the number.
#pragma once

#include <QString>
#include <array>
#include <unordered_map>
#include <vector>

namespace HelpRegisters {

enum Register { Bonitet, Cutting, Tree, Descript, County, LandUse, Sorti, Resurs, Biotop, count };
// The dictionary's name for a register, and the file it lies in when nobody says otherwise.
const char* alias(int number);    // BONITET, KVCUT, TREESLAG, BESKRIV, COUNTY, LANDUSE, SORTIM, RESURS, BIOTOP
const char* fileName(int number); // without extension: bonitet, cutting, tree, descript, county, landuse, sorti, ...

struct SiteRow {
    std::array<double, 3> idealYield{}; // m3sk per hectare and year; by the county's yield group
    int yearsToBreastHeight = 0;
};

struct Measure {
    QString name;
    std::array<int, 5> codes{}; // by code system; the first is ATGKOD
    int measureClass = 0;       // ATGKLASS
    int unit = 0;               // ATGSORT: 1 volume, 2 area, 3 metres, 4 pieces, 5 stems
    double costPerHectare = 0;
    std::array<int, 3> parts{}; // ATGKOD of a combined measure's parts
    bool isFelling() const {
        return (measureClass >= 1 && measureClass <= 4) || measureClass == 21 || measureClass == 22;
    }
};

struct Species {
    int code = 0;
    QString name;
    int group = 0; // Yield::Group
    std::array<int, 5> assortments{};
};

struct Description {
    QString text;
    std::array<int, 5> codes{};
    int landUse = 0, category = 0;
};

struct CountyRow {
    QString name;
    double latitude = 0, altitude = 0; // degrees, metres
    int yieldGroup = 1;                // 1 to 3
};

struct LandUseRow {
    QString name;
    int group = 0;            // 0 productive forest, 1 unproductive, 2 farmland, 3 other land, 4 water
    double valuePerHectare = 0; // kronor
};

struct Assortment {
    QString text;
    int id = 0, unit = 0;      // SORTENHET
    bool fixedPrice = true;    // else by quality and top diameter
    double price = 0;          // kronor per trade unit
    double solidPerStanding = 0.82; // m3fub per m3sk
    int leastDiameter = 0;     // mm, at the top
    std::array<std::array<double, 21>, 5> prices{}; // quality 1 to 5, top diameter 10, 12, ... 50 cm
};

struct Resource {
    QString name;
    int code = 0;
    int quantityUnit = 0, timeUnit = 0; // FRMENHET, FRTENHET
    double performance = 0; // quantity per time unit
    double cost = 0;        // kronor per time unit, or per piece where no time counts
};

struct Tables {
    std::unordered_map<std::string, SiteRow> sites; // by H100 text
    std::vector<Measure> measures;                  // in register order
    std::vector<Species> species;
    std::vector<Description> descriptions;
    std::unordered_map<int, CountyRow> counties;
    std::unordered_map<int, LandUseRow> landUses;
    std::vector<Assortment> assortments;
    std::vector<Resource> resources;

    const SiteRow* site(std::string_view text) const; // trimmed, any case
    // `system` 0 to 4 is the property's code system.
    const Measure* measure(int code, int system) const;
    const Species* speciesOf(int code) const;
    const Description* description(int code, int system) const;
    const CountyRow* county(int code) const; // 11 is the old number of 12
    const LandUseRow* landUse(int code) const;
    const Assortment* assortment(int id) const;
    const Resource* resource(int code) const;

    // Built once after loading; the lookups above are array accesses.
    void index();

private:
    std::array<std::vector<int>, 5> measureAt_, descriptionAt_;
    std::vector<int> speciesAt_, assortmentAt_, resourceAt_;
};

} // namespace HelpRegisters
