// The registers of the valuation: management templates, results, parameters of the last run.
#pragma once

#include "common/records/Layout.h"
#include "common/records/Origin.h"

// VALUE (*.sm): one measure of a site index at a stand age. Costs are negative.
#define VALUE_RECORD(F, A)                                                                                             \
    F(FixedText<4>, SI, "Bonitet")                                                                                     \
    F(qint16, AGE, "Tidpunkt")                                                                                         \
    F(qint16, CUTTING, "Åtgärd")                                                                                       \
    F(float, VOLUME, "Volym", 0)                                                                                       \
    F(qint16, DIAMETRE, "Diameter")                                                                                    \
    F(qint16, WITHDRAW, "Uttag(%)")                                                                                    \
    F(float, THINQUOT, "Gallringskvot", 1)                                                                             \
    F(qint16, TREETYPE, "Trädslag")                                                                                    \
    F(qint32, REVENUE, "Intäkt")                                                                                       \
    F(Logical, CALCREV, "Sortimentskalkyl")                                                                            \
    F(qint32, COST, "Kostnad")                                                                                         \
    F(Logical, CALCCOST, "Bortsättningskalkyl")                                                                        \
    F(qint32, STEM, "Stammar")                                                                                         \
    F(qint16, BIDRAGHA, "Bidrag/Ha")                                                                                   \
    F(qint32, BIDRAGM3SK, "Bidrag/m3sk")                                                                               \
    F(FixedText<14>, RESERV, "Reserv")

// RESVARDE: a row of the valuation's result. TYP 2 is what it has to say of a stand: LABEL1 names it, RESESERV says it.
#define RESVARDE_RECORD(F, A)                                                                                          \
    F(qint16, TYP, "Typ")                                                                                              \
    F(qint16, GROUP, "Grupp")                                                                                          \
    F(qint16, NR, "Nummer")                                                                                            \
    F(qint16, OPTION, "Flagga")                                                                                        \
    F(FixedText<25>, LABEL1, "Text")                                                                                   \
    F(FixedText<25>, LABEL2, "Text(2)")                                                                                \
    F(float, AREAL, "Areal(ha)", 2)                                                                                    \
    F(float, VOLYM, "Volym(m3sk)", 0)                                                                                  \
    F(float, INCREMENT, "Tillväxt(m3sk)", 1)                                                                           \
    F(float, UTTAG, "Uttag(m3sk)", 1)                                                                                  \
    F(float, INKOMST, "Intäkt(kr)", 0)                                                                                 \
    F(float, KOSTALLM, "Allmänna kostnader(kr)", 0)                                                                    \
    F(float, KOSTSKOG, "Skogsvård(kr)", 0)                                                                             \
    F(float, KOSTAVV, "Avverkningskostnader(kr)", 0)                                                                   \
    F(qint16, DIAMETER, "Diameter(mm)")                                                                                \
    F(qint16, HOJD, "Höjd(dm)")                                                                                        \
    F(qint16, STAMMAR, "Stammar per ha")                                                                               \
    F(float, GRUNDYTA, "Grundyta(m2/ha)", 1)                                                                           \
    F(FixedText<140>, RESESERV, "Meddelande")

// MVPARAMS: the one record with the last run's parameters and the comment to its result.
#define MVPARAMS_RECORD(F, A)                                                                                          \
    F(Logical, GALLRINGSMALL, "Gallringsmall")                                                                         \
    F(Logical, PLANFORSLAG, "Planförslag")                                                                             \
    F(Logical, SLUTAVVERKNINGSTIDP, "Slutavverkningstidpunkt")                                                         \
    F(Logical, UTBYTESMALL, "Utbytesmall")                                                                             \
    F(float, KALKYLRANTA, "Kalkylränta", 2)                                                                            \
    F(qint16, TIDSOMFATTNING, "Tidsomfattning")                                                                        \
    F(quint8, TIDSSTEG0, "Redovisning, ungskog")                                                                       \
    F(quint8, TIDSSTEG10, "Redovisning, skog")                                                                         \
    F(quint8, BORTSATTNINGSKALKYL, "Bortsättningskalkyl")                                                              \
    F(quint8, SORTIMENTSKALKYL, "Sortimentskalkyl")                                                                    \
    F(float, ALLMKOSTHA, "Kostnad(kr/ha)", 0)                                                                          \
    F(float, ALLMKOSTM3SK, "Kostnad(kr/m3sk)", 0)                                                                      \
    F(Logical, TORRMARK, "Torr")                                                                                       \
    F(Logical, VATMARK, "Våt")                                                                                         \
    F(Logical, ORTERELLERGRAS, "Gräs")                                                                                 \
    F(Logical, BLABARELLERLINGON, "Lingon")                                                                            \
    F(quint8, OMRADE, "Område")                                                                                        \
    F(quint8, KLIMATZON, "Klimatzon")                                                                                  \
    F(FixedText<255>, PATH_SKOTSELMALL, "Sökväg för skötselmall")                                                      \
    F(FixedText<255>, PATH_UTBYTESMALL, "Sökväg för utbytesmall")                                                      \
    F(FixedText<255>, PATH_INSTALLNINGAR, "Sökväg för inställningsfil")                                                \
    F(Origin, URSPRUNG, "")                                                                                            \
    F(Logical, FORFALLNA, "Förfallna åtgärder")                                                                        \
    F(FixedText<32>, PRISLISTA, "Prislista")                                                                           \
    F(FixedText<37>, RESERV, "Reserv")                                                                                 \
    F(Note<32000>, KOMMENTAR, "Kommentar")

#pragma pack(push, 1)
RECORD_STRUCT(Value, VALUE_RECORD)
RECORD_STRUCT(Resvarde, RESVARDE_RECORD)
RECORD_STRUCT(Mvparams, MVPARAMS_RECORD)
#pragma pack(pop)
static_assert(sizeof(Value) == 56 && sizeof(Resvarde) == 240 && sizeof(Mvparams) == 32893);
