// An exchange template: which part of a species' timber becomes which assortment, by the trees' diameter, with the
// prices of the assortment register in use. One file (*.um), a section a species.
#pragma once

#include "plan/data/property/PlanSession.h"

#include <array>
#include <vector>

struct ExchangeAssortment {
    int id = 0; // SORTID; 0: none
    QString name;
    std::array<quint8, 16> shares{}; // percent, by diameter at breast height: 5-10, 10-15, ... 75-80, 80- cm
    double solidPerStanding = 0;     // m3fub per m3sk
    int leastDiameter = 0;           // MINDIAM / 100: decimetres
    bool byDiameter = false;         // else the fixed price
    qint64 fixedPrice = 0;           // ten-thousandths of a krona per m3fub
    std::array<std::array<int, 21>, 5> prices{}; // kronor, by quality and top diameter 10, 12, ... 50 cm

    // Ten-thousandths of a krona per m3fub, by the diameter at breast height in cm and the quality 1 to 5 (0 is 3).
    qint64 price(int diameter, int quality) const;
};

struct ExchangeSpecies {
    int code = 0;
    QString name;
    std::array<ExchangeAssortment, 5> assortments;
    int sum(int diameterClass) const; // of all shares; sound are 0 and 100
};

class ExchangeTemplate {
public:
    static constexpr int diameterClasses = 16;
    static int diameterClass(int diameter); // cm; 0 to 15

    // The species and prices of the registers in use, with the shares of a file; a missing file gives none.
    void read(const QString& path, TDataModule1& plan);
    void readPrices(TDataModule1& plan); // anew; the shares stay
    // Over the keys already there. False with the reason.
    bool write(const QString& path, QString* error) const;

    const ExchangeSpecies* find(int speciesCode) const; // null: not in it
    bool hasShares() const;                             // of any species
    std::vector<ExchangeSpecies> species;               // in register order, the first fifty
};
