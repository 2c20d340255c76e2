// AVD, the stand register of a plan year (AV2yyyy.btr): one record a stand, a layer in it (AVDSKIKT 1 and 2) or a
// deviating part of it (3 and more). Diameters are mm, heights dm, stems, basal area and VOLHA per hectare, volumes
// m3sk, areas hectares, shares percent, money kronor.
#pragma once

#include "common/records/Layout.h"

#define STAND_KEY_FIELDS(F)                                                                                            \
    F(KeyText<4>, IDTYP, "Idtyp")                                                                                      \
    F(KeyText<12>, REGION, "Region")                                                                                   \
    F(KeyText<9>, FASTID, "Fastighet")                                                                                 \
    F(KeyText<7>, UPPDRAG, "Uppdrag")                                                                                  \
    F(KeyText<6>, SKIFTE, "Skifte")                                                                                    \
    F(KeyText<14>, AVDNR, "Bestånd")                                                                                   \
    F(KeyText<2>, AVDDEL, "Del")                                                                                       \
    F(KeyText<2>, AVDSKIKT, "Skikt")                                                                                   \
    F(KeyText<4>, TRAKT, "Trakt")                                                                                      \
    F(KeyText<4>, KOD, "Kod")

// What the calculation itself has written into a stand. As long as it stands there, nobody has entered another figure.
#pragma pack(push, 1)
struct Calculated {
    struct Price {
        float income, cost, fixedCost; // the first two per unit of the measure
    } prices[3];                       // of the second measure and those after it
    float volume;                      // m3sk/ha after a projection, with its decimals
    float measuredVolume;              // what it has been projected from, since
    qint16 measuredAge;                // this age
};
#pragma pack(pop)

// clang-format off
#define AVD_RECORD(F, A)                                                                                               \
    STAND_KEY_FIELDS(F)                                                                                                \
    /* area */                                                                                                         \
    F(float, AREAL, "Areal", 1)                                                                                        \
    F(float, AREALAVDRAG, "Arealavdrag", 1)                    /* the stand's deviating parts */                       \
    A(float, AREALAVDRAGHAPROC, [3], "AREALAVDRAG#HAPROC", "Avdrag #", 2) /* as entered: hectares or percent */        \
    A(float, PROCD, [3], "PROCD#", "Avdrag # ha", 2)           /* the same in hectares */                              \
    A(Logical, HAPROC, [3], "HAPROC#", "Avdrag # i %")                                                                 \
    F(Logical, SAMAREALHUVUDAVD, "Areal=Huvudbestånd")         /* a layer covers its stand's net area */               \
    A(qint16, AVDRKOD, [3], "AVDRKOD#", "Avdragskod #")                                                                \
    F(qint16, AGOSLAG, "Ägoslag", 0, 15)                                                                               \
    F(qint16, LANDUSEGRUPP, "Ägoslagsgrupp")                                                                           \
    F(qint16, VERSION, "Version")                              /* 1: PROCD follows AREAL */                            \
    /* forest */                                                                                                       \
    F(qint16, ALDER, "Ålder")                                                                                          \
    F(FixedText<4>, H100, "H100")                                                                                      \
    F(FixedText<4>, HKL, "Huggningsklass")                                                                             \
    F(qint16, MALKLASS, "Målklass")                            /* place in CSV_MALKLASSER */                           \
    F(qint16, PROCKOMB, "Andel kombinerat mål")                                                                        \
    F(float, BONITET, "Bonitet", 1)                            /* m3sk per hectare and year */                         \
    F(qint16, DIAM, "Diameter")                                                                                        \
    F(qint16, HOJD, "Höjd")                                                                                            \
    F(float, GYTA, "Grundyta", 1)                                                                                      \
    F(qint16, STAM, "Stammar")                                                                                         \
    F(qint16, VOLHA, "Volym/ha")                                                                                       \
    F(float, VOLTOT, "Volym", 0)                                                                                       \
    F(Logical, M3SKTYP, "Volym given totalt")                                                                          \
    F(Logical, ArAdellov, "Ädellöv")                           /* noble broadleaves by law */                          \
    F(qint16, MAINTREE, "Huvudträdslag")                                                                               \
    F(qint16, MAINTREETYP, "Huvudträdslagsgrupp")              /* species group 0 to 6 */                              \
    A(qint16, TSL, [6], "TSL#", "Andel #")                                                                             \
    A(qint16, TSLKOD, [6], "TSLKOD#", "Trädslag #")                                                                    \
    A(qint16, DIAMTSL, [6], "DIAMTSL#", "Diameter #")                                                                  \
    A(qint16, HTSL, [6], "HTSL#", "Höjd #")                                                                            \
    A(qint16, STAMTSL, [6], "STAMTSL#", "Stammar #")                                                                   \
    A(qint16, KVALITET, [6], "KVALITET#", "Kvalitet #")                                                                \
    A(float, GYTSL, [6], "GYTSL#", "Grundyta #", 1)                                                                    \
    A(qint32, VOLTSL, [6], "VOLTSL#", "Volym #")               /* the stand's total of the species */                  \
    A(float, UTTAGTSL, [6], "UTTAGTSL#", "Uttag trädslag #", 1)                                                        \
    /* calculated by the support library */                                                                            \
    F(qint16, BERDIAM, "Beräknad diameter")                                                                            \
    F(qint16, BEREKHOJD, "Beräknad höjd")                                                                              \
    F(float, BEREKGYTA, "Beräknad grundyta", 1)                                                                        \
    F(qint16, BEREKSTAM, "Beräknade stammar")                                                                          \
    F(float, BEREKVOLHA, "Beräknad volym/ha", 0)                                                                       \
    F(float, TILLV, "Tillväxt", 1)                             /* m3sk per hectare and year */                         \
    F(float, TILLVPER, "Tillväxt perioden", 1)                                                                         \
    F(float, MEDELSTAM, "Medelstam", 3)                        /* m3sk */                                              \
    F(float, FORMTAL, "Formhöjd", 1)                           /* m */                                                 \
    F(float, FORMTALber, "Formtal", 2)                                                                                 \
    F(qint16, SLUTAVVALDER, "Beräknad växttid")                                                                        \
    F(qint16, ls_age, "Lägsta slutavverkningsålder")                                                                   \
    F(qint16, GALLRINGSMALL, "Gallringsbehov")                                                                         \
    F(qint16, MAPAGOKOD, "Kartkod ägoslag")                    /* area codes of the map's symbology */                 \
    F(qint16, MAPATGKOD, "Kartkod åtgärd")                                                                             \
    F(qint16, MAPRASTERKOD, "Kartkod hänsyn")                                                                          \
    F(qint16, Adellovskogsraster, "Kartkod ädellöv")                                                                   \
    F(qint16, LovDominansRaster, "Kartkod lövdominans")                                                                \
    /* four planned measures */                                                                                        \
    A(qint16, CUT, [4], "CUT#", "Åtgärd #")                                                                            \
    A(qint16, PRI, [4], "PRI#", "Prioritet #") /* period, or years from the plan year, 1 = that year */                \
    A(qint16, UTGP, [4], "UTGP#", "Uttag % #")                                                                         \
    A(qint16, ATGAREAL, [4], "ATGAREAL#", "Åtgärdsareal % #")                                                          \
    A(qint16, TYPAVV, [4], "TYPAVV#", "Typ av avverkning #")   /* the measure's class */                               \
    A(FixedText<1>, TYP, [4], "TYP#", "Alternativ #")                                                                  \
    A(Logical, BUDGETATG, [4], "BUDGETATG#", "Budget #")                                                               \
    A(float, UTGV, [4], "UTGV#", "Uttag m3sk #", 0)            /* for the whole stand */                               \
    A(float, low_utgv, [4], "low_utgv#", "Lägre uttag #", 0)                                                           \
    A(float, high_utgv, [4], "high_utgv#", "Högre uttag #", 0)                                                         \
    A(float, COSTFIXATG, [4], "COSTFIXATG#", "Fast kostnad #", 0)                                                      \
    A(float, COSTVARATG, [4], "COSTVARATG#", "Rörlig kostnad #", 2) /* per unit of the measure */                      \
    A(float, INCOMEFIXATG, [4], "INCOMEFIXATG#", "Fast intäkt #", 0)                                                   \
    A(float, INCOMEVARATG, [4], "INCOMEVARATG#", "Rörlig intäkt #", 2)                                                 \
    A(qint32, CUTNETTO, [4], "CUTNETTO#", "Netto #")                                                                   \
    A(qint16, TIMATG, [4], "TIMATG#", "Timmar #")                                                                      \
    F(Logical, BERATG1, "Manuellt")                                                                                    \
    /* outcome of the first measure: assortments and resources */                                                      \
    F(Logical, ManuelltMarkvarde, "Markvärde satt själv")                                                              \
    F(float, AVDVOLYMUB, "Volym under bark", 0)                                                                        \
    F(qint16, ANTSORT, "Antal sortiment")                                                                              \
    A(qint16, SORTIMENT, [3][5], "SORTIMENT#", "Sortiment #")                                                          \
    A(qint32, VOLUTB, [3][5], "VOLUTB#", "Utbyte, handelsmått #")                                                      \
    A(qint32, VOLUTBF, [3][5], "VOLUTBF#", "Utbyte m3fub #")                                                           \
    A(qint32, PRIS, [15], "PRIS#", "Pris #")                                                                           \
    F(qint16, UTBFLAGGA, "Utbyte satt själv")                                                                          \
    F(qint16, KOSTFLAGGA, "Prestation satt själv")                                                                     \
    A(qint16, RESURS, [5], "RESURS#", "Resurs #")                                                                      \
    A(float, PRESTATION, [5], "PRESTATION#", "Prestation #", 1)                                                        \
    A(float, DAGAR, [5], "DAGAR#", "Dagsverken #", 1)                                                                  \
    A(float, KOST, [5], "KOST#", "Kostnad #", 0)                                                                       \
    A(float, RESURS_VOLYM, [5], "RESURS_VOLYM#", "Resursvolym #", 1)                                                   \
    A(float, RESURS_KOSTNAD, [5], "RESURS_KOSTNAD#", "Resurskostnad #", 2)                                             \
    F(qint16, STICKAVST, "Stickvägsavstånd")                   /* m */                                                 \
    F(qint16, ANTROJ, "Röjstammar")                                                                                    \
    F(float, GALLRINGSKVOT, "Gallringskvot", 2)                                                                        \
    F(qint16, STANDLEN, "Standardlängder")                                                                             \
    /* value, kronor */                                                                                                \
    F(double, VARDEMARK, "Markvärde", 0)                                                                               \
    F(double, VARDENU, "Nuvärde", 0)                                                                                   \
    /* ground and place */                                                                                             \
    F(qint16, VEGTYP, "Vegetationstyp")                                                                                \
    F(qint16, JORDART, "Jordart")                                                                                      \
    F(qint16, MARKSLAG, "Markslag")                                                                                    \
    F(qint16, FUKTKLASS, "Fuktighetsklass")                                                                            \
    F(qint16, AVDGRUND, "Grundförhållanden")                                                                           \
    F(qint16, YTF, "Ytstruktur")                                                                                       \
    F(qint16, LUTN, "Lutning")                                                                                         \
    F(qint16, barighet, "Bärighet")                                                                                    \
    F(qint16, AVSTBG, "Köravstånd")                            /* m */                                                 \
    F(qint16, DRIVTYP, "Drivningstyp")                                                                                 \
    F(qint32, KOORDX1, "Koordinat X") /* m, the stand's number on the map; X is the easting */                         \
    F(qint32, KOORDY1, "Koordinat Y")                                                                                  \
    F(qint16, HOJDOHAVET, "Höjd över havet")                                                                           \
    F(qint16, BREDDGRAD, "Breddgrad")                          /* tenths of a degree */                                \
    F(FixedText<10>, EKOBLAD, "Ekonomiskt kartblad")                                                                   \
    /* nature */                                                                                                       \
    F(qint16, ASIO, "Brandklass")                                                                                      \
    F(qint16, NATURTYP, "Naturtyp")                                                                                    \
    F(qint16, NATURKLASS, "Naturvärdesklass")                                                                          \
    F(qint16, NATURPOINT, "Naturvärdespoäng")                                                                          \
    F(qint16, Naturvarden, "Naturvärden")                      /* 1 to keep, 2 to create */                            \
    F(Logical, Natura2000, "Natura2000")                                                                               \
    F(Logical, svs_nyckelbiotop, "Nyckelbiotop")                                                                       \
    F(qint16, svs_biotop, "Biotop")                                                                                    \
    F(FixedText<20>, svs_objektnummer, "Objektnummer")                                                                 \
    /* descriptions, dates, notes */                                                                                   \
    A(qint16, BKOD, [5], "BKOD#", "Beskrivning #")                                                                     \
    F(RecordDate, ADATE, "Senaste historik")                                                                           \
    F(RecordDate, UPPDATUM, "Ursprungsdatum")                                                                          \
    F(RecordDate, SENASTDATUM, "Senaste ändring")                                                                      \
    F(FixedText<80>, NOT, "Notering")                                                                                  \
    /* the user's own */                                                                                               \
    A(qint16, anvh, [5], "anvh#", "Eget heltal #")                                                                     \
    A(float, anvf, [5], "anvf#", "Eget decimaltal #", 2)                                                               \
    A(FixedText<20>, anvt, [5], "anvt#", "Egen text #")                                                                \
    F(Calculated, BERAKNAT, "")                                                                                        \
    F(Unused<766>, RESERV, "")
// clang-format on

#pragma pack(push, 1)
RECORD_STRUCT(Avd, AVD_RECORD)
#pragma pack(pop)
static_assert(sizeof(Avd) == 2008 && offsetof(Avd, AREAL) == 64 && offsetof(Avd, BERAKNAT) == 1196);
