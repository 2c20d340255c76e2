#include "plan/data/property/DataModule2.h"
#include "common/records/CodeRecords.h"
#include "kvstod2/kvstod2.h"
#include "plan/data/property/PlanSession.h"
#include "plan/data/property/PropertyFiles.h"

TDataModule2::TDataModule2(QObject* parent)
    : QObject(parent), BONITET(Bonitet::definition()), KVCUT(Kvcut::definition()), TREESLAG(Treeslag::definition()),
      BESKRIV(Beskriv::definition()), COUNTY(County::definition()), LANDUSE(Landuse::definition()),
      SORTIM(Sortim::definition()), RESURS(Resurs::definition()), BIOTOP(Biotop::definition()) {
    for (int number = 0; number < int(CodeRegister::Count); ++number) {
        Table& changed = table(CodeRegister(number));
        changed.onAfterPost = changed.onAfterDelete = [number] {
            hrReload(number);
            DataModule1().SattKodsystem();
        };
    }
}

Table& TDataModule2::table(CodeRegister number) {
    const std::array<Table*, size_t(CodeRegister::Count)> tables{&BONITET, &KVCUT,  &TREESLAG, &BESKRIV, &COUNTY,
                                                                 &LANDUSE, &SORTIM, &RESURS,   &BIOTOP};
    return *tables.at(size_t(number));
}

TDataModule2& DataModule2() {
    static TDataModule2 module;
    return module;
}

Table& Datapaket::Oppna(CodeRegister number) {
    Table& table = DataModule2().table(number);
    if (!table.isOpen())
        table.open(HelpregSokvag(number));
    return table;
}

void Datapaket::StangAllaReg() {
    for (int number = 0; number < int(CodeRegister::Count); ++number)
        DataModule2().table(CodeRegister(number)).close();
}
