// The code registers (folder helpreg). Their rows come in code order without gaps; new ones go to the end.
#pragma once

#include "common/records/Layout.h"

// BONITET: site index, yield in m3sk per hectare and year by the county's group, years to breast height.
#define BONITET_RECORD(F, A)                                                                                           \
    F(FixedText<4>, H100, "H100")                                                                                      \
    A(float, BONITET, [3], "BONITET#", "Bonitet #", 1)                                                                 \
    F(qint16, AGETILLBRH, "År till brösthöjd")

// KVCUT: measures. Kinds of unit: 1 m3sk, 2 ha, 3 m, 4 pieces, 5 stems.
#define KVCUT_RECORD(F, A)                                                                                             \
    F(qint16, ATGKOD, "Kod")                                                                                           \
    F(FixedText<16>, ATGNAMN, "Åtgärd")                                                                                \
    F(qint16, ATGKLASS, "Klass") /* place in CuttingClasses */                                                         \
    F(qint16, ATGSORT, "Enhet")                                                                                        \
    F(qint32, KOSTHA, "Kostnad/ha")                                                                                    \
    F(qint16, ATGOSI, "ÖSI-kod")                                                                                       \
    F(qint16, ATGEGEN, "Egen kod")                                                                                     \
    F(qint16, ATGSTAND, "Standardkod")                                                                                 \
    F(qint16, SVSKOD, "SVS-kod")                                                                                       \
    A(qint16, ATGKOMB, [3], "ATGKOMB#", "Delåtgärd #") /* parts of a combined measure, by ATGKOD */                    \
    F(Logical, BidragAktivt, "Visas i fält")

// TREESLAG: species; SUMMA is the species group, SORT the assortments (SORTID).
#define TREESLAG_RECORD(F, A)                                                                                          \
    F(qint16, KOD, "Kod")                                                                                              \
    F(FixedText<11>, NAMN, "Trädslag")                                                                                 \
    F(qint16, SUMMA, "Grupp")                                                                                          \
    A(qint16, SORT, [5], "SORT#", "Sortiment #")

// BESKRIV: descriptions; those of category 5 name a land use.
#define BESKRIV_RECORD(F, A)                                                                                           \
    F(qint16, KVISKOD, "Kod")                                                                                          \
    F(FixedText<26>, BESKRTXT, "Beskrivning")                                                                          \
    F(FixedText<6>, BESRESERV, "Reserv")                                                                               \
    F(qint16, OSIKOD, "ÖSI-kod")                                                                                       \
    F(qint16, EGENKOD, "Egen kod")                                                                                     \
    F(qint16, STANDARD, "Standardkod")                                                                                 \
    F(qint16, SVSKOD, "SVS-kod")                                                                                       \
    F(qint16, AGOSLAG, "Ägoslag")                                                                                      \
    F(qint16, KATEGORI, "Kategori")                                                                                    \
    F(qint16, COLOR, "Visas i fält")

#define COUNTY_RECORD(F, A)                                                                                            \
    F(qint16, COUNTYKOD, "Kod")                                                                                        \
    F(FixedText<40>, COUNTY, "Län")                                                                                    \
    F(float, BREDDGRAD, "Breddgrad", 1)                                                                                \
    F(qint16, HOJDOHAVET, "Höjd över havet")                                                                           \
    F(qint16, GRPBONITET, "Bonitetsgrupp")

// LANDUSE: group 0 productive forest, 1 unproductive, 2 farmland, 3 other land, 4 water.
#define LANDUSE_RECORD(F, A)                                                                                           \
    F(qint16, AGOSLAGSKOD, "Kod")                                                                                      \
    F(FixedText<40>, LANDUSE, "Ägoslag")                                                                               \
    F(qint16, GRUPPKOD, "Grupp")                                                                                       \
    F(qint32, VARDEHA, "Värde/ha")

// SORTIM: assortments with prices in kronor per unit: one price, or by quality 1 to 5 and top diameter 10, 12 ... 50
// cm.
#define SORTIM_RECORD(F, A)                                                                                            \
    F(qint16, SORTID, "Id")                                                                                            \
    F(FixedText<30>, SORTTEXT, "Sortiment")                                                                            \
    F(FixedText<6>, SORTKOD, "VMF-kod")                                                                                \
    F(qint16, SORTENHET, "Enhet")                                                                                      \
    F(qint16, PRISLISTTYP, "Prislista") /* 1: Pris */                                                                  \
    F(Money, Pris, "Pris", 2)                                                                                          \
    F(float, OMFTALM3FUB, "m3fub per m3sk", 2)                                                                         \
    F(qint16, MINDIAM, "Minsta toppdiameter") /* mm */                                                                 \
    A(qint16, PRIS_KVAL_, [5], "PRIS_KVAL_#", "Kvalitet #, tillägg %")                                                 \
    A(qint32, PRIS_KVAL_DIAM_, [5][21], "PRIS_KVAL_DIAM_#", "Pris #")

#define RESURS_RECORD(F, A)                                                                                            \
    F(qint16, FRKOD, "Kod")                                                                                            \
    F(FixedText<30>, FRNAMN, "Resurs")                                                                                 \
    F(qint16, FRMENHET, "Mängdenhet")                                                                                  \
    F(qint16, FRTENHET, "Tidsenhet")                                                                                   \
    F(float, FRPREST, "Prestation", 2)                                                                                 \
    F(float, FRKOST, "Kostnad", 2)

#define BIOTOP_RECORD(F, A)                                                                                            \
    F(qint16, ID, "Id")                                                                                                \
    F(FixedText<10>, KOD, "Kod")                                                                                       \
    F(FixedText<40>, TEXT, "Biotop")

// Measure classes that take trees out as timber.
constexpr bool isFellingClass(int measureClass) {
    return (measureClass >= 1 && measureClass <= 4) || measureClass == 21 || measureClass == 22;
}

#pragma pack(push, 1)
RECORD_STRUCT(Bonitet, BONITET_RECORD)
RECORD_STRUCT(Kvcut, KVCUT_RECORD)
RECORD_STRUCT(Treeslag, TREESLAG_RECORD)
RECORD_STRUCT(Beskriv, BESKRIV_RECORD)
RECORD_STRUCT(County, COUNTY_RECORD)
RECORD_STRUCT(Landuse, LANDUSE_RECORD)
RECORD_STRUCT(Sortim, SORTIM_RECORD)
RECORD_STRUCT(Resurs, RESURS_RECORD)
RECORD_STRUCT(Biotop, BIOTOP_RECORD)
#pragma pack(pop)
static_assert(sizeof(Beskriv) == 48 && offsetof(Kvcut, ATGNAMN) == 2 && offsetof(Treeslag, NAMN) == 2);
