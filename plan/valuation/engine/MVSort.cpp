#include "plan/valuation/engine/MVSort.h"

#include "common/CodeLists.h"
#include "common/records/CodeRecords.h"
#include "platform/base/Messages.h"
#include "platform/registers/RegisterWalk.h"

namespace MVSort {

Entry& Entry::operator+=(const Entry& other) {
    used |= other.used;
    volume += other.volume, income += other.income, cost += other.cost;
    return *this;
}

void Store::LaggTill(int year, int assortment, qint64 volume, qint64 income, qint64 cost) {
    if (volume > 0)
        years_.add(year, assortment, {true, volume, income, cost});
}

void Store::Rapport(const ValuationSettings& settings, TDataModule1& plan, ResultRows& rows) const {
    const std::vector<int> used = years_.usedCodes(settings.span);
    if (used.empty())
        return;
    if (!plan.TableSORTI.isOpen()) {
        ShowError(QStringLiteral("Ingen rapport över sortiment iom att registret inte kunde öppnas"));
        return;
    }
    std::map<int, std::pair<QString, QString>> texts;
    for (RegisterWalk walk(plan.TableSORTI); walk.next();) {
        const Sortim& row = walk.row<Sortim>();
        texts.try_emplace(row.SORTID, row.SORTTEXT.text().trimmed(),
                          row.SORTKOD.text().trimmed() + QStringLiteral("    ") +
                              CodeLists::KodText(row.SORTENHET, CodeLists::assortmentUnits()));
    }
    for (const Interval& interval : intervalsOf(settings)) {
        if (interval.start >= settings.span)
            break;
        std::vector<Entry> sums;
        bool any = false;
        for (const int assortment : used) {
            sums.push_back(years_.sum(interval.start, interval.years, assortment));
            any |= sums.back().volume > 0;
        }
        for (size_t i = 0; any && i < used.size(); ++i) {
            const auto& [text, unit] = texts[used[i]];
            Resvarde row = resultRow(1, 1, interval.start, used[i], text, unit);
            row.VOLYM = float(sums[i].volume);
            row.INKOMST = toKronor(sums[i].income);
            row.KOSTAVV = toKronor(sums[i].cost);
            rows.push_back(row);
        }
    }
}

qint64 CreateAndUpdateSortiment(Store& store, const ExchangeTemplate& exchange, int year, const Avd& stand,
                                const std::array<double, 6>& parts, int diameter, qint64 cost, qint64 withdrawal) {
    const size_t diameterClass = size_t(ExchangeTemplate::diameterClass(diameter));
    qint64 total = 0;
    for (int row = 0; row < 6; ++row) {
        const ExchangeSpecies* species = parts[size_t(row)] > 0 ? exchange.find(stand.TSLKOD[row]) : nullptr;
        const qint64 before = total;
        for (size_t i = 0; species && i < species->assortments.size(); ++i) {
            const ExchangeAssortment& assortment = species->assortments[i];
            const double standing = double(withdrawal) * parts[size_t(row)] * assortment.shares[diameterClass] / 100;
            const double solid = standing * assortment.solidPerStanding;
            const qint64 income = std::llrint(double(assortment.price(diameter, stand.KVALITET[row])) * solid);
            if (assortment.id > 0)
                store.LaggTill(year, assortment.id, std::llrint(solid), income, std::llrint(standing * double(cost)));
            total += income;
        }
        if (parts[size_t(row)] > 0 && withdrawal > 0 && total == before)
            store.withoutPrice(stand.TSLKOD[row], double(withdrawal) * parts[size_t(row)]);
    }
    return total;
}

} // namespace MVSort
