#include "plan/data/property/DataModule2.h"
#include "common/CodeLists.h"
#include "common/records/CodeRecords.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/PlanSession.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/UntilQuit.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"

TDataModule2::TDataModule2(QObject* parent)
    : QObject(parent), BONITET(Bonitet::definition()), KVCUT(Kvcut::definition()), TREESLAG(Treeslag::definition()),
      BESKRIV(Beskriv::definition()), COUNTY(County::definition()), LANDUSE(Landuse::definition()),
      SORTIM(Sortim::definition()), RESURS(Resurs::definition()), BIOTOP(Biotop::definition()) {
    coded_.show(KVCUT, {"ATGKLASS"}, PickLists::measureClasses);
    coded_.show(KVCUT, {"ATGSORT"}, "CSV_ATGARDS_ENHETER");
    coded_.show(KVCUT, fieldFamily("ATGKOMB", 3), PickLists::measures);
    coded_.show(TREESLAG, {"SUMMA"}, PickLists::speciesGroups);
    coded_.show(TREESLAG, fieldFamily("SORT", 5), PickLists::assortments);
    coded_.show(BESKRIV, {"AGOSLAG"}, PickLists::landUses);
    coded_.show(BESKRIV, {"KATEGORI"}, "CSV_BESKRIVNING_KLASS");
    coded_.show(LANDUSE, {"GRUPPKOD"}, "CSV_AGOSLAG_GRUPPKOD");
    coded_.show(SORTIM, {"SORTENHET"}, PickLists::assortmentUnits);
    coded_.show(SORTIM, {"PRISLISTTYP"}, PickLists::priceKinds);
    coded_.show(RESURS, {"FRMENHET"}, PickLists::resourceUnits);
    coded_.show(RESURS, {"FRTENHET"}, PickLists::timeUnits);

    for (int i = 0; i < int(CodeRegister::Count); ++i) {
        const auto number = CodeRegister(i);
        Table& edited = table(number);
        edited.onAfterPost = edited.onAfterDelete = [this] {
            DataModule1().SattKodsystem();
            fillLists();
        };
        // Many lists find an entry by its place, so codes run without gaps and new ones go to the end.
        if (number == CodeRegister::BONITET)
            continue;
        edited.onNewRecord = [&edited] {
            qint64 last = 0;
            const FieldDefinition& code = edited.definition().fields.front();
            for (RegisterWalk walk(edited); walk.next();)
                last = std::max(last, code.integer(walk.record()));
            for (const KeyDefinition& key : edited.definition().keys) // a new one has the same code in all systems
                if (Field& field = *edited.fields()[size_t(key.segments.front().field)]; field.definition().isNumber())
                    field.setInteger(last + 1);
        };
        if (number != CodeRegister::COUNTY)
            edited.onBeforeDelete = [&edited] {
                RegisterWalk last(edited);
                if (last.previous() && last.position() != edited.position())
                    throw RegisterError(
                        RegisterStatus::WrongMode,
                        QStringLiteral("Bara den sista raden kan tas bort: koderna löper utan luckor."));
            };
    }
}

void TDataModule2::fillLists() {
    TDataModule1& plan = DataModule1();
    if (!plan.isOpen())
        plan.OppnaKodregister();
    coded_.readCodeLists();
    coded_.set(PickLists::measureClasses, choicesByPosition(CodeLists::CuttingClasses()));
    coded_.set(PickLists::speciesGroups, choicesByPosition(CodeLists::speciesGroups()));
    coded_.set(PickLists::assortmentUnits, choicesByPosition(CodeLists::assortmentUnits()));
    coded_.set(PickLists::priceKinds, choicesByPosition({"Kvalitet och diameter", "Fast pris"}));
    coded_.set(PickLists::resourceUnits, choicesByPosition(CodeLists::resourceUnits()));
    coded_.set(PickLists::timeUnits, choicesByPosition(CodeLists::timeUnits()));
    coded_.set(PickLists::assortments, SortimentLista(plan));
    coded_.set(PickLists::landUses, LanduseLista(plan));
    Choices parts{{QString(), 0, {}}}; // of combined measures: by ATGKOD whatever the code system
    if (plan.TableCUT.isOpen())
        for (RegisterWalk walk(plan.TableCUT); walk.next();)
            parts.push_back({walk.row<Kvcut>().ATGNAMN.text(), int(walk.row<Kvcut>().ATGKOD), {}});
    coded_.set(PickLists::measures, parts);
}

Table& TDataModule2::table(CodeRegister number) {
    const std::array<Table*, size_t(CodeRegister::Count)> tables{&BONITET, &KVCUT,  &TREESLAG, &BESKRIV, &COUNTY,
                                                                 &LANDUSE, &SORTIM, &RESURS,   &BIOTOP};
    return *tables.at(size_t(number));
}

TDataModule2& DataModule2() {
    return untilQuit<TDataModule2>();
}

Table& Datapaket::Oppna(CodeRegister number) {
    TDataModule2& module = DataModule2();
    Table& table = module.table(number);
    const QString path = HelpregSokvag(number, DataModule1());
    if (!table.isOpen() || !Paths::samePath(table.path(), path)) { // another property may have codes of its own
        table.close();
        module.fillLists();
        table.open(path);
    }
    return table;
}

void Datapaket::StangAllaReg() {
    for (int number = 0; number < int(CodeRegister::Count); ++number)
        DataModule2().table(CodeRegister(number)).close();
}
