// FAST, the property register (FAST2.btr): one record a plan year.
#pragma once

#include "common/records/Layout.h"
#include "common/records/Origin.h"

// clang-format off
#define FAST_RECORD(F, A)                                                                                              \
    F(KeyText<12>, REGION, "Region")                                                                                   \
    F(KeyText<9>, FASTID, "Fastighet")                                                                                 \
    F(KeyText<7>, UPPDRAG, "Uppdrag")                                                                                  \
    F(qint16, YEAR, "År")                                                                                              \
    F(FixedText<80>, FASTIGHETSBETECKNIN, "Fastighetsbeteckning")                                                      \
    F(FixedText<80>, DRIVENHET, "Driftsenhet")                                                                         \
    /* place */                                                                                                        \
    F(qint16, LANKOD, "Län")                                                                                           \
    F(qint16, KOMMUNKOD, "Kommun")                                                                                     \
    F(qint16, SOCKENKOD, "Socken")                                                                                     \
    F(qint16, DIDTRIKTSKOD, "Distrikt")                                                                                \
    F(FixedText<40>, KOMMUNNAMN, "Kommun")                                                                             \
    F(FixedText<40>, SOCKENNAMN, "Socken")                                                                             \
    F(qint16, HOJDHAV, "Höjd över havet")                      /* m */                                                 \
    F(qint16, BREDDGRAD, "Breddgrad")                          /* tenths of a degree */                                \
    /* owner */                                                                                                        \
    F(FixedText<80>, AGARE, "Ägare")                                                                                   \
    F(FixedText<40>, ADRESS1, "Adress")                                                                                \
    F(FixedText<40>, ADRESS2, "Adress 2")                                                                              \
    F(FixedText<10>, POSTNR, "Postnummer")                                                                             \
    F(FixedText<40>, POSTADRESS, "Postadress")                                                                         \
    F(FixedText<20>, TELE, "Telefon")                                                                                  \
    F(FixedText<20>, MOBILTELE, "Mobiltelefon")                                                                        \
    F(FixedText<60>, EMAIL, "E-post")                                                                                  \
    /* planning and management */                                                                                      \
    F(FixedText<40>, INDELARE, "Indelare")                                                                             \
    F(FixedText<40>, INDELARETITEL, "Titel")                                                                           \
    F(RecordDate, INDELDATE, "Indelningsdatum")                                                                        \
    F(FixedText<40>, FORVALTNING, "Förvaltning")                                                                       \
    F(FixedText<20>, FORVALTTELE, "Telefon förvaltning")                                                               \
    F(FixedText<40>, AJOURHALLARE, "Ajourhållare")                                                                     \
    F(RecordDate, AJOURDATUM, "Ajourdatum")                                                                            \
    F(RecordDate, FRAMSKRIVDATE, "Framskriven")                                                                        \
    /* choices; the code fields hold places in the lists of common/CodeLists.h */                                      \
    F(Logical, PRIORITET, "Prioritet i år")                    /* measures by year, not by period */                   \
    F(Logical, ANDELAR, "Trädslagsandel i procent")                                                                    \
    F(qint16, AVTTYP, "Beståndsnummer")                                                                                \
    F(qint16, TILLVAXTTYP, "Tillväxt")                                                                                 \
    F(qint16, KODSYSTEM, "Kodsystem")                                                                                  \
    F(qint16, DIAMTYP, "Diametertyp")                                                                                  \
    F(qint16, HOJDTYP, "Höjdtyp")                                                                                      \
    F(qint16, KALMARKSTID, "Kalmarkstid")                      /* years */                                             \
    F(qint16, PLANTID, "Planttid")                                                                                     \
    F(qint16, AGECLASS, "Åldersklass")                                                                                 \
    /* tolerances of the stand check, percent, and whether they are used */                                            \
    F(qint16, SETDIAMGRENS, "Gräns diameter")                                                                          \
    F(qint16, SETHOJDGRENS, "Gräns höjd")                                                                              \
    F(qint16, SETVOLGRENS, "Gräns volym")                                                                              \
    F(qint16, SETGYTAGRENS, "Gräns grundyta")                                                                          \
    F(qint16, SETSTAMGRENS, "Gräns stammar")                                                                           \
    F(Logical, DIAMSET, "Kontrollera diameter")                                                                        \
    F(Logical, HOJDSET, "Kontrollera höjd")                                                                            \
    F(Logical, VOLSET, "Kontrollera volym")                                                                            \
    F(Logical, GYTASET, "Kontrollera grundyta")                                                                        \
    F(Logical, STAMSET, "Kontrollera stammar")                                                                         \
    /* theme maps */                                                                                                   \
    F(qint16, COLOROF, "Färg ÖF")                              /* area codes of the map's symbology */                 \
    F(qint16, COLORUB, "Färg UB")                                                                                      \
    F(qint16, COLORKALM, "Färg kalmark")                                                                               \
    F(qint16, COLOR_ADELLOV, "Färg ädellöv")                                                                           \
    F(qint16, Color_LovDominans, "Färg lövdominans")                                                                   \
    F(qint16, LEGINTERVALL1, "Intervall 1")                                                                            \
    F(qint16, LEGINTERVALL2, "Intervall 2")                                                                            \
    F(qint16, LEGSIZEAGO, "Legend ägoslag")                                                                            \
    F(qint16, LEGSIZEATG, "Legend åtgärder")                                                                           \
    F(qint16, BESTFORMEL, "Beståndsformel")                                                                            \
    /* the calculation and what it found */                                                                            \
    F(FixedText<60>, BEREKFLAGG, "Beräkningsflaggor")               /* one base-36 digit a setting */                  \
    F(FixedText<40>, PRINTFLAGG, "Utskriftsflaggor")                                                                   \
    F(Logical, TSLVIS, "Trädslagsvis")                                                                                 \
    F(Logical, FELLOG, "Logga")                                                                                        \
    F(Logical, SKIKT, "Skikt")                                                                                         \
    F(Logical, BUDGET, "Budget")                                                                                       \
    F(Logical, CALCOK, "Beräknad")                                                                                     \
    F(Logical, FILTERON, "Urval")                                                                                      \
    F(RecordDate, BEREKDATE, "Beräkningsdatum")                                                                        \
    F(qint16, MULTIPLAN, "Antal nycklar")                                                                              \
    F(qint32, ANTALAVD, "Antal bestånd")                                                                               \
    F(qint32, ANTALFEL, "Antal fel")                                                                                   \
    F(float, TOTALAREAL, "Total landareal", 1)                                                                         \
    F(float, PRODAREAL, "Produktiv areal", 1)                                                                          \
    F(float, TILLVAXTHA, "Tillväxt/ha", 1)                                                                             \
    F(float, IDEALBON, "Idealbonitet", 1)                                                                              \
    F(Origin, BEREKURSPRUNG, "")                                    /* of the calculation */                            \
    F(qint32, EJFRAMSKRIVNA, "")                                    /* stands that the projection left out */          \
    F(Unused<999>, RESERV, "")
// clang-format on

#pragma pack(push, 1)
RECORD_STRUCT(Fast, FAST_RECORD)
#pragma pack(pop)
static_assert(sizeof(Fast) == 2006 && offsetof(Fast, FASTID) == 12 && offsetof(Fast, UPPDRAG) == 21 &&
              offsetof(Fast, BEREKURSPRUNG) == 973);
