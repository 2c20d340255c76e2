// The other registers of a property: what was done, free texts, results, values, renumbering and messages.
#pragma once

#include "common/records/Avd.h"

// HISTORIK: a measure carried out in a stand.
#define HISTORIK_RECORD(F, A)                                                                                          \
    STAND_KEY_FIELDS(F)                                                                                                \
    F(RecordDate, HISDATE, "Datum")                                                                                    \
    F(qint16, HISKOD, "Åtgärd")                                                                                        \
    F(qint16, ENHET, "Enhet") /* 1 m3sk, 2 ha, 3 m, 4 st, 5 stammar */                                                 \
    F(qint32, ANTAL, "Antal")                                                                                          \
    F(float, AREAL, "Areal", 1)                                                                                        \
    F(float, VOLYM, "Volym", 0)                                                                                        \
    F(float, METER, "Meter", 0)                                                                                        \
    F(FixedText<45>, NOTERING, "Notering")                                                                             \
    F(FixedText<79>, RESERV, "Reserv")

// TILLREG (FRITEXT.btr): a free text of a stand, parcel or property; FRITEXT follows the record, plain or RTF.
#define TILLREG_RECORD(F, A)                                                                                           \
    STAND_KEY_FIELDS(F)                                                                                                \
    F(qint16, TYP, "Typ") /* 0 note, 1 parcel's name, 4 nature, 10 aim, 11 measures, 24 to 26 property */

// OMNUMRERING: an old and a new stand key with a note. Also the print filter and the log of check messages.
#define OMNUMRERING_RECORD(F, A)                                                                                       \
    F(KeyText<4>, IDTYP1, "Idtyp")                                                                                     \
    F(KeyText<12>, REGION1, "Region")                                                                                  \
    F(KeyText<9>, FASTID1, "Fastighet")                                                                                \
    F(KeyText<7>, UPPDRAG1, "Uppdrag")                                                                                 \
    F(KeyText<6>, SKIFTE1, "Skifte")                                                                                   \
    F(KeyText<14>, AVDNR1, "Bestånd")                                                                                  \
    F(KeyText<2>, AVDEL1, "Del")                                                                                       \
    F(KeyText<2>, AVDSKIKT1, "Skikt")                                                                                  \
    F(KeyText<4>, TRAKT1, "Trakt")                                                                                     \
    F(KeyText<4>, KOD1, "Kod")                                                                                         \
    F(KeyText<4>, IDTYP2, "Ny idtyp")                                                                                  \
    F(KeyText<12>, REGION2, "Ny region")                                                                               \
    F(KeyText<9>, FASTID2, "Ny fastighet")                                                                             \
    F(KeyText<7>, UPPDRAG2, "Nytt uppdrag")                                                                            \
    F(KeyText<6>, SKIFTE2, "Nytt skifte")                                                                              \
    F(KeyText<14>, AVDNR2, "Nytt bestånd")                                                                             \
    F(KeyText<2>, AVDDEL2, "Ny del")                                                                                   \
    F(KeyText<2>, AVDSKIKT2, "Nytt skikt")                                                                             \
    F(KeyText<4>, TRAKT2, "Ny trakt")                                                                                  \
    F(KeyText<4>, KOD2, "Ny kod")                                                                                      \
    F(FixedText<128>, NOTERING, "Notering")

// ASSETS: a value of the property outside the forest, kronor.
#define ASSETS_RECORD(F, A)                                                                                            \
    F(qint16, ID, "Id")                                                                                                \
    F(FixedText<40>, TEXT, "Benämning")                                                                                \
    F(float, AREAL, "Ytal(ha)", 2)                                                                                     \
    F(double, NETTOHA, "Netto (kr/ha)", 0)                                                                             \
    F(double, NETTOFAST, "Netto fast(kr)", 0)

// RESULTAT: a row of the property's calculated results. TYPE says of which analysis, GROUP and NR which row in it.
#define RESULTAT_RECORD(F, A)                                                                                          \
    F(qint16, ID, "Id")                                                                                                \
    F(qint16, YEAR, "År")                                                                                              \
    F(qint16, TYPE, "Typ")                                                                                             \
    F(qint16, GROUP, "Grupp")                                                                                          \
    F(qint16, NR, "Nummer")                                                                                            \
    F(qint16, OPTION, "Option")                                                                                        \
    F(FixedText<25>, LABEL1, "Etikett")                                                                                \
    F(FixedText<25>, LABEL2, "Etikett 2")                                                                              \
    F(float, AREALHA, "Areal Ha", 2)                                                                                   \
    F(float, AREALPROC, "Areal %", 2)                                                                                  \
    F(float, BONITET, "Bonitet", 2)                                                                                    \
    F(float, INCREMENTM3, "Tillväxt", 2)                                                                               \
    F(float, VOLUMEHA, "Volym / Ha", 2)                                                                                \
    F(float, VOLUMEM3, "Volym", 2)                                                                                     \
    F(float, DIAMETER, "Diameter", 2)                                                                                  \
    F(float, HIGHT, "Höjd", 2)                                                                                         \
    F(float, BASALAREA, "Grundyta", 2)                                                                                 \
    F(float, STEM, "Stammar", 2)                                                                                       \
    F(float, CUTTINGM3HA, "Avverkning m3sk/ha", 2)                                                                     \
    F(float, CUTM3, "Avverkning m3sk", 2)                                                                              \
    F(float, NETM3HA, "Netto m3/ha", 2)                                                                                \
    F(float, NETTOT, "Nettot", 2)                                                                                      \
    F(float, THINM3, "Gallring m3sk", 2)                                                                               \
    F(float, THINHA, "Gallring Ha", 2)                                                                                 \
    F(float, REGENM3, "Föryngring m3sk", 2)                                                                            \
    F(float, REGENHA, "Föryngring Ha", 2)                                                                              \
    F(float, CLEARCUTM3, "Slutavverkning m3sk", 2)                                                                     \
    F(float, CLEARCUTHA, "Slutavverkning Ha", 2)                                                                       \
    F(float, LAYERM3, "Skikt m3sk", 2)                                                                                 \
    F(float, LAYER_HA, "LAYER_HA", 2)                                                                                  \
    F(float, TOTALT, "Totalt", 2)                                                                                      \
    F(float, INCREMENTPROC, "Tillväxt %", 2)                                                                           \
    F(float, INCREMENTM3HA, "Tillväxt m3sk/ha", 2)                                                                     \
    F(float, GROWTHM3, "GROWTHM3", 2)                                                                                  \
    F(float, GROWTHPROC, "GROWTHPROC", 2)                                                                              \
    F(float, GROWTHM3HA, "GROWTHM3HA", 2)                                                                              \
    F(float, NUMBEROFSTAND, "Antal bestånd", 0)                                                                        \
    F(float, MEASUREHA, "MEASUREHA", 2)                                                                                \
    F(float, MEASUREM3, "MEASUREM3", 2)                                                                                \
    F(float, TMP, "TMP", 2)                                                                                            \
    F(float, COLOR, "Färg", 0)                                                                                         \
    F(float, HANSYNHA, "HANSYNHA", 2)                                                                                  \
    F(float, HANSYNM3, "HANSYNM3", 2)                                                                                  \
    F(float, DIAMHA, "DIAMHA", 2)                                                                                      \
    F(float, HIGHTHA, "HIGHTHA", 2)                                                                                    \
    F(float, BASALHA, "BASALHA", 2)                                                                                    \
    F(float, STEMHA, "Stammar/ha", 0)                                                                                  \
    F(float, MEDELAGE, "Medelålder", 0)                                                                                \
    F(float, OMLOPPSTID, "Omloppstid", 0)                                                                              \
    F(float, SKIKT_M3, "SKIKT_M3", 2)                                                                                  \
    F(float, SKIKT_HA, "SKIKT_HA", 2)                                                                                  \
    F(float, SKIKT_GROWTH, "SKIKT_GROWTH", 2)                                                                          \
    F(float, T_LOWER_CUTM3, "T_LOWER_CUTM3", 2) /* T thinning, R regeneration, C clear felling, S layers */            \
    F(float, T_LOWER_CUTHA, "T_LOWER_CUTHA", 2)                                                                        \
    F(float, T_HIGHER_CUTM3, "T_HIGHER_CUTM3", 2)                                                                      \
    F(float, T_HIGHER_CUTHA, "T_HIGHER_CUTHA", 2)                                                                      \
    F(float, R_LOWER_CUTM3, "R_LOWER_CUTM3", 2)                                                                        \
    F(float, R_LOWER_CUTHA, "R_LOWER_CUTHA", 2)                                                                        \
    F(float, R_HIGHER_CUTM3, "R_HIGHER_CUTM3", 2)                                                                      \
    F(float, R_HIGHER_CUTHA, "R_HIGHER_CUTHA", 2)                                                                      \
    F(float, C_LOWER_CUTM3, "C_LOWER_CUTM3", 2)                                                                        \
    F(float, C_LOWER_CUTHA, "C_LOWER_CUTHA", 2)                                                                        \
    F(float, C_HIGHER_CUTM3, "C_HIGHER_CUTM3", 2)                                                                      \
    F(float, C_HIGHER_CUTHA, "C_HIGHER_CUTHA", 2)                                                                      \
    F(float, S_LOWER_CUTM3, "S_LOWER_CUTM3", 2)                                                                        \
    F(float, S_LOWER_CUTHA, "S_LOWER_CUTHA", 2)                                                                        \
    F(float, S_HIGHER_CUTM3, "S_HIGHER_CUTM3", 2)                                                                      \
    F(float, S_HIGHER_CUTHA, "S_HIGHER_CUTHA", 2)

#pragma pack(push, 1)
RECORD_STRUCT(Historik, HISTORIK_RECORD)
RECORD_STRUCT(Tillreg, TILLREG_RECORD)
RECORD_STRUCT(Omnumrering, OMNUMRERING_RECORD)
RECORD_STRUCT(Assets, ASSETS_RECORD)
RECORD_STRUCT(Resultat, RESULTAT_RECORD)
#pragma pack(pop)
static_assert(sizeof(Historik) == 212 && sizeof(Tillreg) == 66 && sizeof(Omnumrering) == 256);
