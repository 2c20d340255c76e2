#include "plan/valuation/engine/MVResurs.h"

#include "plan/data/property/CodeTexts.h"
#include "platform/base/Messages.h"

namespace MVResurs {

Entry& Entry::operator+=(const Entry& other) {
    used |= other.used;
    volume += other.volume, days += other.days, cost += other.cost;
    return *this;
}

void Store::LaggTill(int year, int resource, qint64 unitCost, double days, double volume) {
    if (volume > 0)
        years_.add(year, resource, {true, volume, days, std::llrint(volume * double(unitCost))});
}

void Store::Rapport(const ValuationSettings& settings, TDataModule1& plan, ResultRows& rows) const {
    const std::vector<int> used = years_.usedCodes(settings.span);
    if (used.empty())
        return;
    if (!plan.TableRESURS.isOpen()) {
        ShowError(QStringLiteral("Ingen rapport över Resurs iom att registret inte kunde öppnas"));
        return;
    }
    std::map<int, QString> names;
    for (const Choice& choice : ResursLista(plan))
        names.try_emplace(choice.code.toInt(), choice.text);
    for (const Interval& interval : intervalsOf(settings)) {
        if (interval.start >= settings.span)
            break;
        for (const int resource : used) {
            const Entry sum = years_.sum(interval.start, interval.years, resource);
            if (sum.volume <= 0)
                continue;
            Resvarde row = resultRow(1, 2, interval.start, resource, names[resource]);
            row.VOLYM = float(sum.volume);
            row.UTTAG = float(sum.days);
            row.KOSTAVV = toKronor(sum.cost);
            rows.push_back(row);
        }
    }
}

} // namespace MVResurs
