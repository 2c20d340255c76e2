#include "plan/stands/economy/Outcome.h"

#include "common/CodeLists.h"
#include "common/records/CodeRecords.h"
#include "platform/registers/RegisterWalk.h"

std::vector<AssortmentRow> assortmentsOf(const Avd& stand, const TDataModule1& plan) {
    QHash<int, Sortim> known;
    if (plan.TableSORTI.isOpen())
        for (RegisterWalk walk(plan.TableSORTI); walk.next();)
            known.insert(walk.row<Sortim>().SORTID, walk.row<Sortim>());
    std::vector<AssortmentRow> rows;
    for (int species = 0; species < 3; ++species)
        for (int place = 0; place < 5; ++place) {
            const auto found = known.constFind(stand.SORTIMENT[species][place]);
            if (stand.SORTIMENT[species][place] <= 0 || found == known.constEnd())
                continue;
            rows.push_back({species, place, found->SORTTEXT.text(), found->SORTKOD.text(),
                            CodeLists::KodText(found->SORTENHET, CodeLists::assortmentUnits()),
                            stand.VOLUTBF[species][place], stand.VOLUTB[species][place],
                            stand.PRIS[5 * species + place]});
        }
    return rows;
}

std::vector<ResourceRow> resourcesOf(const Avd& stand, const TDataModule1& plan) {
    std::vector<ResourceRow> rows;
    if (!plan.TableRESURS.isOpen())
        return rows;
    for (int place = 0; place < 5; ++place) {
        if (stand.RESURS[place] <= 0)
            continue;
        for (RegisterWalk walk(plan.TableRESURS); walk.next();) {
            const Resurs& resource = walk.row<Resurs>();
            if (resource.FRKOD != stand.RESURS[place])
                continue;
            const QString unit = CodeLists::KodText(resource.FRMENHET, CodeLists::resourceUnits());
            const QString time = CodeLists::KodText(resource.FRTENHET, CodeLists::timeUnits());
            rows.push_back({place, resource.FRNAMN.text(), unit, unit + u'/' + time, stand.PRESTATION[place],
                            stand.DAGAR[place], stand.RESURS_VOLYM[place], stand.RESURS_KOSTNAD[place]});
            break;
        }
    }
    return rows;
}
