#include "plan/data/property/DataModule2.h"
#include "common/CodeLists.h"
#include "common/records/CodeRecords.h"
#include "kvstod2/kvstod2.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/PlanSession.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/UntilQuit.h"
#include "platform/registers/RegisterWalk.h"

TDataModule2::TDataModule2(QObject* parent)
    : QObject(parent), BONITET(Bonitet::definition()), KVCUT(Kvcut::definition()), TREESLAG(Treeslag::definition()),
      BESKRIV(Beskriv::definition()), COUNTY(County::definition()), LANDUSE(Landuse::definition()),
      SORTIM(Sortim::definition()), RESURS(Resurs::definition()), BIOTOP(Biotop::definition()) {
    show(KVCUT, "ATGKLASS", 0, MeasureClasses);
    show(KVCUT, "ATGSORT", 0, Units);
    show(KVCUT, "ATGKOMB", 3, Measures);
    show(TREESLAG, "SUMMA", 0, SpeciesGroups);
    show(TREESLAG, "SORT", 5, Assortments);
    show(BESKRIV, "AGOSLAG", 0, LandUses);
    show(BESKRIV, "KATEGORI", 0, Categories);
    show(LANDUSE, "GRUPPKOD", 0, LandUseGroups);
    show(SORTIM, "SORTENHET", 0, AssortmentUnits);
    show(SORTIM, "PRISLISTTYP", 0, PriceKinds);
    show(RESURS, "FRMENHET", 0, ResourceUnits);
    show(RESURS, "FRTENHET", 0, TimeUnits);

    for (int i = 0; i < int(CodeRegister::Count); ++i) {
        const auto number = CodeRegister(i);
        Table& edited = table(number);
        edited.onAfterPost = edited.onAfterDelete = [this, i] {
            hrReload(i);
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

void TDataModule2::show(Table& table, const char* name, int count, List list) {
    for (int i = count ? 1 : 0; i <= count; ++i) {
        Field& field = table.field(QString::fromLatin1(name) + (count ? QString::number(i) : QString()));
        showAsText(field, lists_[list]);
        fields_.insert(&field, list);
    }
}

void TDataModule2::fillLists() {
    if (!DataModule1().isOpen())
        DataModule1().OppnaKodregister();
    const auto named = [](const char* name) { return choicesByPosition(CodeLists::list(QString::fromLatin1(name))); };
    lists_[MeasureClasses].set(choicesByPosition(CodeLists::CuttingClasses()));
    lists_[Units].set(named("CSV_ATGARDS_ENHETER"));
    lists_[SpeciesGroups].set(choicesByPosition(CodeLists::speciesGroups()));
    lists_[LandUseGroups].set(named("CSV_AGOSLAG_GRUPPKOD"));
    lists_[Categories].set(named("CSV_BESKRIVNING_KLASS"));
    lists_[AssortmentUnits].set(choicesByPosition(CodeLists::assortmentUnits()));
    lists_[PriceKinds].set(choicesByPosition({QStringLiteral("Kvalitet och diameter"), QStringLiteral("Fast pris")}));
    lists_[ResourceUnits].set(choicesByPosition(CodeLists::resourceUnits()));
    lists_[TimeUnits].set(choicesByPosition(CodeLists::timeUnits()));
    lists_[Assortments].set(SortimentLista());
    lists_[LandUses].set(LanduseLista());
    Choices parts{{QString(), 0, {}}}; // of combined measures: by ATGKOD whatever the code system
    if (DataModule1().TableCUT.isOpen())
        for (RegisterWalk walk(DataModule1().TableCUT); walk.next();)
            parts.push_back({walk.row<Kvcut>().ATGNAMN.text(), int(walk.row<Kvcut>().ATGKOD), {}});
    lists_[Measures].set(parts);
    for (auto it = fields_.cbegin(); it != fields_.cend(); ++it)
        widenFor(*it.key(), lists_[*it]);
}

const Choices* TDataModule2::choicesOf(const Field& field) const {
    const auto found = fields_.constFind(const_cast<Field*>(&field));
    return found == fields_.constEnd() ? nullptr : &lists_[*found].choices();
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
    if (!table.isOpen()) {
        module.fillLists();
        table.open(HelpregSokvag(number));
    }
    return table;
}

void Datapaket::StangAllaReg() {
    for (int number = 0; number < int(CodeRegister::Count); ++number)
        DataModule2().table(CodeRegister(number)).close();
}
