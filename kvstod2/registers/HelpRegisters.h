// The nine code registers in memory, as the calculation and the exports need them. A register that is missing or
// cannot be read stays empty; whoever looks up a code in it gets nothing and goes on with the number.
#pragma once

#include "common/CodeRegisters.h"
#include "common/records/CodeRecords.h"
#include <QString>
#include <QStringList>
#include <array>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace HelpRegisters {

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
    bool isFelling() const { return isFellingClass(measureClass); }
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
    int group = 0;              // 0 productive forest, 1 unproductive, 2 farmland, 3 other land, 4 water
    double valuePerHectare = 0; // kronor
};

struct Assortment {
    QString text;
    int id = 0, unit = 0;                           // SORTENHET
    bool fixedPrice = true;                         // else by quality and top diameter
    double price = 0;                               // kronor per trade unit
    double solidPerStanding = 0.82;                 // m3fub per m3sk
    int leastDiameter = 0;                          // mm, at the top
    std::array<std::array<double, 21>, 5> prices{}; // quality 1 to 5 with its surcharge, top diameter 10, 12, ... 50 cm
};

struct Resource {
    QString name;
    int code = 0;
    int quantityUnit = 0, timeUnit = 0; // FRMENHET, FRTENHET
    double performance = 0;             // quantity per time unit
    double cost = 0;                    // kronor per time unit, or per piece where no time counts
};

class Tables {
public:
    // Replaces the content of one register by that of a file; false leaves it empty, with the reason in `error`.
    // The biotopes are only shown by windows and not held here.
    bool load(CodeRegister number, const QString& path, QString* error = nullptr);

    const std::vector<Measure>& measures() const { return measures_; } // all in register order
    const std::vector<Species>& species() const { return species_; }
    const std::vector<Description>& descriptions() const { return descriptions_; }

    // By code; null when there is none.
    const SiteRow* site(std::string_view h100) const;           // in upper case without blanks
    const Measure* measure(int code, int codeSystem = 0) const; // the property's KODSYSTEM, 0 to 4
    const Species* speciesOf(int code) const { return at(species_, speciesAt_, code); }
    const Description* description(int code, int codeSystem = 0) const;
    const CountyRow* county(int code) const; // 11 is an old number of 12
    const LandUseRow* landUse(int code) const { return at(landUses_, landUseAt_, code); }
    const Assortment* assortment(int id) const { return at(assortments_, assortmentAt_, id); }
    const Resource* resource(int code) const { return at(resources_, resourceAt_, code); }

private:
    using Index = std::vector<int>; // place by code, -1 for none
    template <class Row> static const Row* at(const std::vector<Row>& rows, const Index& index, int code) {
        return code >= 0 && size_t(code) < index.size() && index[code] >= 0 ? &rows[index[code]] : nullptr;
    }
    std::unordered_map<std::string, SiteRow> sites_;
    std::vector<Measure> measures_;
    std::vector<Species> species_;
    std::vector<Description> descriptions_;
    std::vector<CountyRow> counties_;
    std::vector<LandUseRow> landUses_;
    std::vector<Assortment> assortments_;
    std::vector<Resource> resources_;
    std::array<Index, 5> measureAt_, descriptionAt_;
    Index speciesAt_, countyAt_, landUseAt_, assortmentAt_, resourceAt_;
};

} // namespace HelpRegisters
