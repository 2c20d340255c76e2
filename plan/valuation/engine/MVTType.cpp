#include "plan/valuation/engine/MVTType.h"

#include "common/StandKey.h"

#include <numbers>

namespace MVTType {

namespace {

void fill(Resvarde& row, const Sum& sum) {
    row.AREAL = float(sum.area);
    row.VOLYM = float(sum.volume);
    row.UTTAG = float(sum.withdrawal);
    row.INKOMST = toKronor(sum.income);
    row.KOSTALLM = toKronor(sum.general);
    row.KOSTSKOG = toKronor(sum.silviculture);
    row.KOSTAVV = toKronor(sum.felling);
}

} // namespace

Sum& Sum::operator+=(const Sum& other) {
    used |= other.used;
    income += other.income, general += other.general, silviculture += other.silviculture, felling += other.felling;
    withdrawal += other.withdrawal, volume += other.volume, area += other.area;
    count += other.count, stems += other.stems, diameter += other.diameter, basalArea += other.basalArea;
    return *this;
}

Store::Store(std::vector<QString> speciesNames, QString landUse)
    : names_(std::move(speciesNames)), landUse_(std::move(landUse)), years_(int(names_.size())), stand_(names_.size()),
      property_(names_.size()), layers_(names_.size()) {}

Sum& Store::of(std::vector<Sum>& totals, int species) {
    if (species < 0 || size_t(species) >= totals.size())
        throw std::runtime_error("Trädslaget " + std::to_string(species) + " finns inte i registret.");
    return totals[size_t(species)];
}

void Store::begin(const Avd& stand, double productiveArea) {
    std::ranges::fill(stand_, Sum());
    const int layer = StandKey::of(stand).layer();
    layer_ = layer == 1 || layer == 2;
    for (int row = 0; row < 6; ++row) {
        const int species = stand.TSLKOD[row];
        if (stand.TSL[row] <= 0 || species < 0 || size_t(species) >= names_.size())
            continue;
        const double part = stand.TSL[row] / 100.0;
        Sum given;
        given.used = true;
        given.area = productiveArea * part;
        given.volume = stand.VOLTSL[row] > 0 ? qint64(stand.VOLTSL[row]) : std::llrint(part * stand.VOLTOT);
        stand_[size_t(species)] += given;
    }
}

void Store::plant(int species, double area) {
    Sum& sum = of(stand_, species);
    sum.used = true;
    sum.area += area;
}

void Store::keep() {
    years_.keep();
    for (size_t species = 0; species < stand_.size(); ++species) {
        property_[species] += stand_[species];
        if (layer_)
            layers_[species] += stand_[species].area;
    }
}

void Store::LaggTill(const Record& record, int year, const Avd& stand, const std::array<double, 6>& parts) {
    for (int row = 0; row < 6; ++row) {
        const double x = parts[size_t(row)];
        if (x <= 0)
            continue;
        const int species = stand.TSLKOD[row];
        const auto part = [x](qint64 amount) { return std::llrint(double(amount) * x); };
        const double stems = record.stems * x, basalArea = record.basalArea * x;

        Sum now;
        now.used = true;
        now.count = 1;
        now.withdrawal = part(record.withdrawal);
        Sum then = now;
        then.income = part(record.income), then.general = part(record.general);
        then.silviculture = part(record.silviculture), then.felling = part(record.felling);
        then.volume = part(record.volume) + then.withdrawal; // as it stood before the measure
        then.stems = std::llrint(stems);
        then.basalArea = basalArea;
        if (stems > 0 && basalArea > 0)
            then.diameter = std::llrint(std::sqrt(4 * basalArea / (std::numbers::pi * stems)) * 1000);
        years_.add(year, species, then);

        now.income = part(record.incomeNow), now.general = part(record.generalNow);
        now.silviculture = part(record.silvicultureNow), now.felling = part(record.fellingNow);
        of(stand_, species) += now;
    }
}

qint64 Store::presentValue() const {
    qint64 value = 0;
    for (const Sum& sum : stand_)
        value += sum.net();
    return value;
}

void Store::reportStand(int number, const QString& label, ResultRows& rows) const {
    for (size_t species = 0; species < stand_.size(); ++species)
        if (stand_[species].used && stand_[species].area > 0) {
            rows.push_back(resultRow(0, 3, number, int(species), label, names_[species]));
            fill(rows.back(), stand_[species]);
        }
}

void Store::reportProperty(ResultRows& rows) const {
    Sum forest;
    for (size_t species = 1; species < property_.size(); ++species) {
        Sum sum = property_[species];
        sum.area = std::max(sum.area - layers_[species], 0.0); // ground that other trees stand on, too
        forest += sum;
    }
    rows.push_back(resultRow(0, 1, 0, 0, landUse_));
    fill(rows.back(), forest);
    for (size_t species = 1; species < property_.size(); ++species)
        if (property_[species].used && property_[species].area > 0) {
            rows.push_back(resultRow(0, 2, 0, int(species), landUse_, names_[species]));
            fill(rows.back(), property_[species]);
        }
}

void Store::ReportTraslag(const ValuationSettings& settings, ResultRows& rows) const {
    const std::vector<int> used = years_.usedCodes(settings.span);
    const std::vector<Interval> intervals = intervalsOf(settings);
    const auto volumeAt = [this](const Interval& interval, int species) {
        return std::max<qint64>(years_.at(interval.start, species).volume, 0);
    };
    for (size_t i = 0; i + 1 < intervals.size() && intervals[i].start < settings.span; ++i)
        for (const int species : used) {
            Sum sum = years_.sum(intervals[i].start, intervals[i].years, species);
            sum.volume = volumeAt(intervals[i], species);
            sum.area = property_[size_t(species)].area;
            Resvarde row =
                resultRow(1, 0, intervals[i].start, species, names_[size_t(species)], QString::number(sum.count));
            fill(row, sum);
            row.INCREMENT = float(volumeAt(intervals[i + 1], species) + sum.withdrawal - sum.volume);
            if (sum.count > 0) {
                const auto mean = [&](qint64 total) { return qint16(std::min<qint64>(total / sum.count, 32767)); };
                row.DIAMETER = mean(sum.diameter);
                row.STAMMAR = mean(sum.stems);
                row.GRUNDYTA = float(sum.basalArea / sum.count);
            }
            rows.push_back(row);
        }
}

} // namespace MVTType
