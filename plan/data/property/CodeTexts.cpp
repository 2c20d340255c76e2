#include "plan/data/property/CodeTexts.h"
#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "kvstod2/calc/Yield.h"
#include "platform/base/Numbers.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"

#include <algorithm>

namespace {

constexpr int landUseCategory = 5; // KATEGORI of descriptions that name a land use

const Choice none{QString(), 0, {}};

// One entry for each row of a register, after `first` when it is given.
template <class Row, class Entry> Choices listOf(const Table& table, std::initializer_list<Choice> first, Entry entry) {
    Choices list = first;
    if (table.isOpen())
        for (RegisterWalk walk(table); walk.next();)
            if (Choice choice = entry(walk.row<Row>(), walk.record()); choice.code.isValid())
                list.push_back(std::move(choice));
    return list;
}

Choices sorted(Choices list) {
    std::stable_sort(list.begin() + 1, list.end(),
                     [](const Choice& a, const Choice& b) { return Text::compare(a.text, b.text) < 0; });
    return list;
}

int codeIn(const Table& table, const QString& field, QByteArrayView record) {
    const FieldDefinition* definition = table.definition().find(field);
    return definition ? int(definition->integer(record)) : 0;
}

Choices descriptions(TDataModule1& plan, bool landUsesOnly) {
    return sorted(listOf<Beskriv>(plan.TableDESCRIPT, {none}, [&](const Beskriv& row, QByteArrayView record) {
        if (landUsesOnly && row.KATEGORI != landUseCategory)
            return Choice();
        return Choice{
            row.BESKRTXT.text().trimmed(), codeIn(plan.TableDESCRIPT, plan.KdosystemBeskFieldname(), record), {}};
    }));
}

} // namespace

Choices AtgardLista(TDataModule1& plan) {
    return sorted(listOf<Kvcut>(plan.TableCUT, {none}, [&](const Kvcut& row, QByteArrayView record) {
        return Choice{row.ATGNAMN.text().trimmed(), codeIn(plan.TableCUT, plan.KdosystemCutFieldname(), record), {}};
    }));
}

Choices BeskrivningLista(TDataModule1& plan) {
    return descriptions(plan, false);
}
Choices BeskrivningAgoslagLista(TDataModule1& plan) {
    return descriptions(plan, true);
}

Choices SortimentLista(TDataModule1& plan) {
    return listOf<Sortim>(plan.TableSORTI, {none}, [](const Sortim& row, QByteArrayView) {
        return Choice{row.SORTTEXT.text().trimmed(), int(row.SORTID), {}};
    });
}
Choices TradslagLista(TDataModule1& plan) {
    return listOf<Treeslag>(plan.TableTREE, {none}, [](const Treeslag& row, QByteArrayView) {
        return Choice{row.NAMN.text().trimmed(), int(row.KOD), {}};
    });
}
Choices LanduseLista(TDataModule1& plan) {
    return listOf<Landuse>(plan.TableLANDUSE, {}, [](const Landuse& row, QByteArrayView) {
        return Choice{row.LANDUSE.text().trimmed(), int(row.AGOSLAGSKOD), {}};
    });
}
Choices ResursLista(TDataModule1& plan) {
    return listOf<Resurs>(plan.TableRESURS, {none}, [](const Resurs& row, QByteArrayView) {
        return Choice{row.FRNAMN.text().trimmed(), int(row.FRKOD), {}};
    });
}
Choices LanLista(TDataModule1& plan) {
    return listOf<County>(plan.TableCOUNTY, {none}, [](const County& row, QByteArrayView) {
        return Choice{row.COUNTY.text().trimmed(), int(row.COUNTYKOD), {}};
    });
}
Choices BiotopLista(TDataModule1& plan) {
    return listOf<Biotop>(plan.TableBIOTOP, {none}, [](const Biotop& row, QByteArrayView) {
        return Choice{row.TEXT.text().trimmed(), int(row.ID), row.KOD.text()};
    });
}
Choices BonitetLista(TDataModule1& plan) {
    return listOf<Bonitet>(plan.TableBONITET, {}, [](const Bonitet& row, QByteArrayView) {
        return Choice{row.H100.text().trimmed(), int(row.AGETILLBRH), {}};
    });
}

std::vector<MeasureInfo> measures(TDataModule1& plan) {
    std::vector<MeasureInfo> all;
    if (plan.TableCUT.isOpen())
        for (RegisterWalk walk(plan.TableCUT); walk.next();) {
            const Kvcut& row = walk.row<Kvcut>();
            all.push_back({codeIn(plan.TableCUT, plan.KdosystemCutFieldname(), walk.record()),
                           row.ATGNAMN.text().trimmed(), row.ATGKLASS, row.ATGSORT, row.KOSTHA});
        }
    return all;
}

MeasureInfo measureOf(int code, TDataModule1& plan) {
    for (MeasureInfo& measure : measures(plan))
        if (measure.code == code)
            return std::move(measure);
    return {code, {}, 0, 0, 0};
}

int yieldGroup(TDataModule1& plan) {
    const int county = plan.TableFAST.record().isEmpty() ? 0 : int(plan.TableFAST.row<Fast>().LANKOD);
    const QVariant group = plan.TableCOUNTY.isOpen()
                               ? plan.TableCOUNTY.lookup(QStringLiteral("COUNTYKOD"), county == 11 ? 12 : county,
                                                         QStringLiteral("GRPBONITET"))
                               : QVariant();
    return group.toInt() >= 1 && group.toInt() <= 3 ? group.toInt() : 1;
}

std::map<int, int> AtgardKostnadLista(TDataModule1& plan) {
    std::map<int, int> costs;
    for (const MeasureInfo& measure : measures(plan))
        costs.try_emplace(measure.code, measure.costPerHectare);
    return costs;
}

std::map<int, int> AtgardKlassLista(TDataModule1& plan) {
    std::map<int, int> classes;
    for (const MeasureInfo& measure : measures(plan))
        classes.try_emplace(measure.code, measure.measureClass);
    return classes;
}

// The two registers have no gaps: a row's place is its code.
std::vector<int> TradslagSummaLista(TDataModule1& plan) {
    std::vector<int> groups{-1};
    if (plan.TableTREE.isOpen())
        for (RegisterWalk walk(plan.TableTREE); walk.next();)
            groups.push_back(walk.row<Treeslag>().SUMMA);
    return groups;
}

std::vector<int> GruppkodLista(TDataModule1& plan) {
    std::vector<int> groups;
    if (plan.TableLANDUSE.isOpen())
        for (RegisterWalk walk(plan.TableLANDUSE); walk.next();)
            groups.push_back(walk.row<Landuse>().GRUPPKOD);
    return groups;
}

QString KodTextFranObjekt(int code, const Choices& list) {
    for (const Choice& choice : list)
        if (choice.code.toInt() == code)
            return choice.text;
    return QString::number(code);
}

int TextTillKod(const QString& text, const Choices& list) {
    const QVariant code = codeOfText(list, text, true);
    return code.isValid() ? code.toInt() : list.empty() ? 0 : list.front().code.toInt();
}

double SafeStrToFloat(const QString& text) {
    return Numbers::parseOr(text.trimmed(), 0);
}

int FastAvtTyp(TDataModule1& plan) {
    return plan.TableFAST.record().isEmpty() ? 0 : plan.TableFAST.row<Fast>().AVTTYP & 0x7f;
}

double KonverteraDiameter(bool pine, int fromType, int toType, double diameter) {
    const double converted = Yield::convertDiameter(pine, fromType, toType, diameter);
    return converted > 0 ? converted : diameter;
}
