#include "kvstod2/registers/HelpRegisters.h"

#include "common/records/CodeRecords.h"
#include "platform/registers/RegisterWalk.h"

namespace HelpRegisters {

namespace {

// The first row with a code counts, as it does for windows that search a register.
void enter(std::vector<int>& index, int code, size_t place) {
    if (code < 0)
        return;
    if (size_t(code) >= index.size())
        index.resize(code + 1, -1);
    if (index[code] < 0)
        index[code] = int(place);
}

// Calls `take` with every row in the order of the file's first key.
template <class Row, class Take> bool readAll(const QString& path, QString* error, Take take) {
    try {
        for (RegisterWalk walk(path, Row::definition()); walk.next();)
            take(walk.row<Row>());
        return true;
    } catch (const RegisterError& failure) {
        if (error)
            *error = failure.text();
        return false;
    }
}

} // namespace

bool Tables::load(CodeRegister number, const QString& path, QString* error) {
    switch (number) {
    case CodeRegister::BONITET:
        sites_.clear();
        return readAll<Bonitet>(path, error, [&](const Bonitet& row) {
            sites_.try_emplace(row.H100.text().trimmed().toUpper().toStdString(),
                               SiteRow{{row.BONITET[0], row.BONITET[1], row.BONITET[2]}, row.AGETILLBRH});
        });
    case CodeRegister::KVCUT:
        measures_.clear();
        measureAt_ = {};
        return readAll<Kvcut>(path, error, [&](const Kvcut& row) {
            const Measure measure{row.ATGNAMN.text(), {row.ATGKOD, row.ATGOSI, row.ATGEGEN, row.ATGSTAND, row.SVSKOD},
                                  row.ATGKLASS,       row.ATGSORT,
                                  double(row.KOSTHA), {row.ATGKOMB[0], row.ATGKOMB[1], row.ATGKOMB[2]}};
            for (size_t system = 0; system < measureAt_.size(); ++system)
                enter(measureAt_[system], measure.codes[system], measures_.size());
            measures_.push_back(measure);
        });
    case CodeRegister::TREESLAG:
        species_.clear();
        speciesAt_.clear();
        return readAll<Treeslag>(path, error, [&](const Treeslag& row) {
            enter(speciesAt_, row.KOD, species_.size());
            species_.push_back({row.KOD,
                                row.NAMN.text(),
                                row.SUMMA,
                                {row.SORT[0], row.SORT[1], row.SORT[2], row.SORT[3], row.SORT[4]}});
        });
    case CodeRegister::BESKRIV:
        descriptions_.clear();
        descriptionAt_ = {};
        return readAll<Beskriv>(path, error, [&](const Beskriv& row) {
            const Description description{row.BESKRTXT.text(),
                                          {row.KVISKOD, row.OSIKOD, row.EGENKOD, row.STANDARD, row.SVSKOD},
                                          row.AGOSLAG,
                                          row.KATEGORI};
            for (size_t system = 0; system < descriptionAt_.size(); ++system)
                enter(descriptionAt_[system], description.codes[system], descriptions_.size());
            descriptions_.push_back(description);
        });
    case CodeRegister::COUNTY:
        counties_.clear();
        countyAt_.clear();
        return readAll<County>(path, error, [&](const County& row) {
            enter(countyAt_, row.COUNTYKOD, counties_.size());
            counties_.push_back({row.COUNTY.text(), row.BREDDGRAD, double(row.HOJDOHAVET), row.GRPBONITET});
        });
    case CodeRegister::LANDUSE:
        landUses_.clear();
        landUseAt_.clear();
        return readAll<Landuse>(path, error, [&](const Landuse& row) {
            enter(landUseAt_, row.AGOSLAGSKOD, landUses_.size());
            landUses_.push_back({row.LANDUSE.text(), row.GRUPPKOD, double(row.VARDEHA)});
        });
    case CodeRegister::SORTIM:
        assortments_.clear();
        assortmentAt_.clear();
        return readAll<Sortim>(path, error, [&](const Sortim& row) {
            Assortment assortment{row.SORTTEXT.text(), row.SORTID,      row.SORTENHET, row.PRISLISTTYP != 0,
                                  row.Pris.kronor,     row.OMFTALM3FUB, row.MINDIAM,   {}};
            for (int quality = 0; quality < 5; ++quality)
                for (int diameter = 0; diameter < 21; ++diameter)
                    assortment.prices[quality][diameter] =
                        row.PRIS_KVAL_DIAM_[quality][diameter] * (100 + row.PRIS_KVAL_[quality]) / 100.0;
            enter(assortmentAt_, assortment.id, assortments_.size());
            assortments_.push_back(assortment);
        });
    case CodeRegister::RESURS:
        resources_.clear();
        resourceAt_.clear();
        return readAll<Resurs>(path, error, [&](const Resurs& row) {
            enter(resourceAt_, row.FRKOD, resources_.size());
            resources_.push_back({row.FRNAMN.text(), row.FRKOD, row.FRMENHET, row.FRTENHET, row.FRPREST, row.FRKOST});
        });
    default:
        return true;
    }
}

const SiteRow* Tables::site(std::string_view h100) const {
    const auto found = sites_.find(std::string(h100));
    return found == sites_.end() ? nullptr : &found->second;
}

const Measure* Tables::measure(int code, int codeSystem) const {
    return code > 0 ? at(measures_, measureAt_[codeSystem >= 0 && codeSystem < 5 ? codeSystem : 0], code) : nullptr;
}

const Description* Tables::description(int code, int codeSystem) const {
    return code > 0 ? at(descriptions_, descriptionAt_[codeSystem >= 0 && codeSystem < 5 ? codeSystem : 0], code)
                    : nullptr;
}

const CountyRow* Tables::county(int code) const {
    return at(counties_, countyAt_, code == 11 ? 12 : code);
}

} // namespace HelpRegisters
