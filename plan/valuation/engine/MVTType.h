// Volumes and money by species: of every year, of the stand being valued, and of the whole property.
#pragma once

#include "common/records/Avd.h"
#include "plan/valuation/engine/YearStore.h"

#include <array>

namespace MVTType {

// The state of one year, or one measure, of all trees of a growth-model species in a stand.
struct Record {
    double area = 0;                   // hectares
    qint64 volume = 0, withdrawal = 0; // m3sk, left standing and taken
    qint64 income = 0, general = 0, silviculture = 0, felling = 0;
    qint64 incomeNow = 0, generalNow = 0, silvicultureNow = 0, fellingNow = 0; // discounted to the plan year
    double stems = 0, basalArea = 0;                                           // per hectare
};

struct Sum {
    bool used = false;
    qint64 income = 0, general = 0, silviculture = 0, felling = 0;
    qint64 withdrawal = 0, volume = 0;
    double area = 0;
    int count = 0;                  // records added
    qint64 stems = 0, diameter = 0; // of all records; mm
    double basalArea = 0;
    Sum& operator+=(const Sum& other);
    qint64 net() const { return income - std::abs(general + silviculture + felling); }
};

class Store {
public:
    Store(std::vector<QString> speciesNames, QString landUse); // names by code; land use of productive forest

    // A stand begins: its areas and volumes as measured. Areas of layers lie over those of other stands.
    void begin(const Avd& stand, double productiveArea);
    // A species that is planted in a stand without any.
    void plant(int species, double area);
    // `parts`: how much of the growth-model species each species row is; they sum to 1.
    void LaggTill(const Record& record, int year, const Avd& stand, const std::array<double, 6>& parts);

    // The stand's figures count in the property's, or are forgotten.
    void keep();
    void forget() { years_.forget(); }

    qint64 presentValue() const; // of the stand
    void reportStand(int number, const QString& label, ResultRows& rows) const;
    void reportProperty(ResultRows& rows) const;
    void ReportTraslag(const ValuationSettings& settings, ResultRows& rows) const; // by interval

private:
    Sum& of(std::vector<Sum>& totals, int species);
    std::vector<QString> names_;
    QString landUse_;
    YearStore<Sum> years_;
    std::vector<Sum> stand_, property_;
    std::vector<double> layers_; // hectares by species
    bool layer_ = false;         // the stand is one
};

} // namespace MVTType
