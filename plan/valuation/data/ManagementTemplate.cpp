#include "plan/valuation/data/ManagementTemplate.h"

#include "common/records/ValuationRecords.h"
#include "platform/registers/RecordManager.h"

#include <algorithm>
#include <cstdlib>

// ---- MeasureCursor -------------------------------------------------------------------------------------------------

constexpr int figuresFrom = 500;

MeasureCursor::MeasureCursor(std::span<const PlannedMeasure> rows)
    : rows_(rows.begin(),
            std::ranges::find_if(rows, [](const PlannedMeasure& row) { return row.age >= figuresFrom; })) {}

bool MeasureCursor::goToAge(int age) {
    if (rows_.empty())
        return false;
    while (rows_[at_].age < age && at_ + 1 < rows_.size() && rows_[at_ + 1].age <= age)
        ++at_;
    while (rows_[at_].age > age && at_ > 0)
        --at_;
    return rows_[at_].age == age;
}

bool MeasureCursor::next() {
    if (at_ + 1 >= rows_.size())
        return false;
    ++at_;
    return true;
}

int MeasureCursor::firstAge(int below) const {
    const auto found =
        std::ranges::find_if(rows_, [below](const PlannedMeasure& row) { return row.age >= 0 && row.age < below; });
    return found == rows_.end() ? -1 : found->age;
}

// ---- ManagementTemplate --------------------------------------------------------------------------------------------

void ManagementTemplate::add(const QString& site, const PlannedMeasure& measure) {
    std::vector<PlannedMeasure>& rows = sites_[site.trimmed().toUpper()];
    rows.insert(std::ranges::upper_bound(rows, measure.age, {}, &PlannedMeasure::age), measure);
}

void ManagementTemplate::read(const QString& path, const std::map<int, int>& classes) {
    sites_.clear();
    Register reg;
    RegisterStatus status = reg.open(path, Value::definition(), RegisterMode::ReadOnly);
    for (const qint64 position : status == RegisterStatus::Ok ? reg.positions() : std::vector<qint64>()) {
        if (status = reg.goTo(position); status != RegisterStatus::Ok)
            break;
        const Value& row = reg.row<Value>();
        const auto found = classes.find(row.CUTTING);
        PlannedMeasure measure;
        measure.age = row.AGE;
        measure.code = row.CUTTING;
        measure.measureClass = found == classes.end() ? 0 : found->second;
        measure.species = row.TREETYPE;
        measure.stems = row.STEM;
        measure.withdrawal = row.WITHDRAW / 100.0;
        measure.revenue = row.REVENUE, measure.cost = row.COST;
        measure.calculateRevenue = row.CALCREV, measure.calculateCost = row.CALCCOST;
        measure.volume = row.VOLUME, measure.diameter = row.DIAMETRE, measure.quotient = row.THINQUOT;
        add(row.SI.text(), measure);
    }
    if (status != RegisterStatus::Ok)
        throw RegisterError(status, reg.errorText().isEmpty() ? path + QStringLiteral(": ") + registerStatusText(status)
                                                              : reg.errorText());
}

bool ManagementTemplate::calculates(bool PlannedMeasure::*figure) const {
    return std::ranges::any_of(sites_, [figure](const auto& site) {
        return std::ranges::any_of(site.second, [figure](const PlannedMeasure& row) { return row.*figure; });
    });
}

QString ManagementTemplate::find(const QString& site) const {
    if (sites_.contains(site))
        return site;
    const auto named = [&](int metres) {
        const QString name = site.left(1) + QStringLiteral("%1").arg(metres, 2, 10, QLatin1Char('0'));
        return sites_.contains(name) ? name : QString();
    };
    const int metres = site.mid(1, 2).toInt();
    for (int away = 1; away < 100; ++away) {
        if (const QString better = metres + away <= 99 ? named(metres + away) : QString(); !better.isEmpty())
            return better;
        if (const QString poorer = metres - away >= 10 ? named(metres - away) : QString(); !poorer.isEmpty())
            return poorer;
    }
    if (site.startsWith(u'C'))
        return find(u'T' + site.mid(1));
    return site.startsWith(u'S') ? find(u'G' + site.mid(1)) : QString();
}

std::span<const PlannedMeasure> ManagementTemplate::rows(const QString& site) const {
    const auto found = sites_.find(site);
    return found == sites_.end() ? std::span<const PlannedMeasure>() : found->second;
}

const PlannedMeasure* ManagementTemplate::nearest(const QString& site, int age, int code, int measureClass) const {
    const PlannedMeasure* best = nullptr;
    const auto distance = [&](const PlannedMeasure& row) {
        return std::pair(row.code != code, std::abs(row.age - age));
    };
    for (const PlannedMeasure& row : rows(site))
        if (row.measureClass == measureClass && (!best || distance(row) < distance(*best)))
            best = &row;
    return best;
}
