#include "plan/valuation/data/ExchangeTemplate.h"

#include "common/records/CodeRecords.h"
#include "plan/valuation/data/Protocol.h"
#include "platform/base/Ini.h"
#include "platform/base/Numbers.h"
#include "platform/registers/RegisterWalk.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <ranges>

namespace {

constexpr size_t mostSpecies = 50;

ExchangeAssortment assortmentOf(const Sortim& row) {
    ExchangeAssortment result;
    result.id = row.SORTID;
    result.name = row.SORTTEXT.text().trimmed().left(32);
    result.solidPerStanding = row.OMFTALM3FUB;
    result.leastDiameter = row.MINDIAM / 100;
    result.byDiameter = row.PRISLISTTYP == 0;
    if (!result.byDiameter)
        result.fixedPrice = std::llrint(row.Pris.kronor * 10000);
    else
        for (size_t quality = 0; quality < 5; ++quality)
            for (size_t diameter = 0; diameter < 21; ++diameter)
                result.prices[quality][diameter] =
                    row.PRIS_KVAL_DIAM_[quality][diameter] * (100 + row.PRIS_KVAL_[quality]) / 100;
    return result;
}

} // namespace

qint64 ExchangeAssortment::price(int diameter, int quality) const {
    if (!byDiameter)
        return fixedPrice;
    const int row = quality <= 0 ? 2 : std::min(quality, 5) - 1;
    const int top = diameter * 73 / 100 + leastDiameter;
    const int column = top < 12 ? 0 : top > 48 ? 20 : (top - 10) / 2;
    return qint64(prices[size_t(row)][size_t(column)]) * 10000;
}

int ExchangeSpecies::sum(int diameterClass) const {
    int total = 0;
    for (const ExchangeAssortment& assortment : assortments)
        total += assortment.shares[size_t(diameterClass)];
    return total;
}

int ExchangeTemplate::diameterClass(int diameter) {
    return diameter <= 9 ? 0 : diameter < 76 ? diameter / 5 - 1 : diameterClasses - 1;
}

void ExchangeTemplate::read(const QString& path, TDataModule1& plan) {
    species.clear();
    if (!plan.TableTREE.isOpen())
        return;
    const CIni file(path);
    for (RegisterWalk walk(plan.TableTREE); species.size() < mostSpecies && walk.next();) {
        const Treeslag& row = walk.row<Treeslag>();
        ExchangeSpecies one;
        one.code = row.KOD;
        one.name = row.NAMN.text().trimmed();
        for (size_t i = 0; i < one.assortments.size(); ++i) {
            ExchangeAssortment& assortment = one.assortments[i];
            assortment.id = std::max<int>(row.SORT[i], 0);
            if (assortment.id == 0)
                continue;
            const QStringList parts = file.value(one.name, QString::number(assortment.id)).split(u',');
            for (size_t k = 0; k < assortment.shares.size() && qsizetype(k) < parts.size(); ++k)
                assortment.shares[k] = quint8(std::clamp(Numbers::parseIntOr(parts[qsizetype(k)], 0), 0, 255));
        }
        species.push_back(std::move(one));
    }
    readPrices(plan);
}

void ExchangeTemplate::readPrices(TDataModule1& plan) {
    std::map<int, ExchangeAssortment> known;
    if (plan.TableSORTI.isOpen())
        for (RegisterWalk walk(plan.TableSORTI); walk.next();)
            known.try_emplace(walk.row<Sortim>().SORTID, assortmentOf(walk.row<Sortim>()));
    for (ExchangeSpecies& one : species)
        for (ExchangeAssortment& assortment : one.assortments) {
            const auto found = known.find(assortment.id);
            ExchangeAssortment priced = found == known.end() ? ExchangeAssortment() : found->second;
            priced.id = assortment.id;
            priced.shares = assortment.shares;
            assortment = priced;
        }
}

bool ExchangeTemplate::write(const QString& path, QString* error) const {
    if (!takesValuation(path, error))
        return false;
    CIni file(path);
    for (const ExchangeSpecies& one : species)
        for (const ExchangeAssortment& assortment : one.assortments) {
            if (assortment.id == 0)
                continue;
            QStringList parts;
            for (const quint8 share : assortment.shares)
                parts << QString::number(share);
            file.setValue(one.name, QString::number(assortment.id), parts.join(u','));
        }
    return file.save(error);
}

bool ExchangeTemplate::hasShares() const {
    return std::ranges::any_of(species, [](const ExchangeSpecies& one) {
        return std::ranges::any_of(std::views::iota(0, diameterClasses), [&](int d) { return one.sum(d) > 0; });
    });
}

const ExchangeSpecies* ExchangeTemplate::find(int speciesCode) const {
    const auto found = std::ranges::find(species, speciesCode, &ExchangeSpecies::code);
    return found == species.end() ? nullptr : &*found;
}
