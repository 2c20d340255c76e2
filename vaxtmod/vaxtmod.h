// The growth model: one stand's six species records, carried forward five years at a time. No state, no files, no
// allocation. Both sides of the library use these records, so their layout is fixed.
#pragma once

#include <stddef.h>
#include <stdint.h>

#if defined(_WIN32)
#define VAXTMOD_CALL __stdcall
#define VAXTMOD_EXPORT __declspec(dllexport)
#else
#define VAXTMOD_CALL
#define VAXTMOD_EXPORT __attribute__((visibility("default")))
#endif

// Species in the order of the records; regions and climate zones by their numbers.
#define VAXTMOD_SPECIES 6 // Tall, Gran, Björk, Bok, Ek, Öv.löv

// One species of the stand, per hectare. Record 0 also carries the stand's totals and thinning flags, even when there
// is no pine. Flags are 0 or 1.
typedef struct TPmmTradslag {
    uint8_t exist;            // the species is there: basal area, stems and age above 0
    double grundyta;          // basal area, m2
    double stamantal;         // stems
    double dg;                // quadratic mean diameter, metres
    double abrh;              // years since breast height
    double totgrundyta;       // all species
    double totstamantal;      // all species
    double volym;             // m3sk
    double volymtillv;        // since the volume that the record held before
    double grundytetillv;     // m2 in five years
    double grundytaUt;        // basal area removed
    double dodlangsamt;       // share that dies slowly in five years
    double dodsnabbt;         // share that dies fast in five years
    uint8_t nygallrad;        // record 0: thinned in the period just begun
    uint8_t gallradnagongang; // thinned at some time, from ghist
    uint8_t ghist;            // record 0: 0 never thinned, 1 thinned
    double HDom;              // dominant height, dm
    double t13;               // years to breast height
} TPmmTradslag;

typedef struct TPmmYta {
    struct {
        double tal;   // site index in dm: height at the reference age
        uint8_t mode; // the caller's own
    } si[VAXTMOD_SPECIES];
    uint8_t torr, vat; // dry, wet ground
    uint8_t ogr;       // 1 grass, 0 herbs
    uint8_t blaling;   // 1 cowberry, 0 bilberry
    double latitud;    // degrees
    double altitud;    // metres
    double nko, eko;   // the caller's own
    uint8_t omr;       // 0 north, 1 middle, 2 south
    uint8_t klimatzon; // 0 K1, 1 K2, 2 K3, 3 none; the caller's own
} TPmmYta;

#ifdef __cplusplus
static_assert(sizeof(TPmmTradslag) == 128 && offsetof(TPmmTradslag, HDom) == 112);
static_assert(sizeof(TPmmYta) == 144 && offsetof(TPmmYta, omr) == 136);
extern "C" {
#endif

// What a call answers. After a failure the records hold what the steps before it wrote.
enum VaxtmodStatus {
    VAXTMOD_OK = 0,
    VAXTMOD_SITE_GROUP = 1, // no site-index group for this species and region
    VAXTMOD_HISTORY = 2,    // ghist is neither 0 nor 1
    VAXTMOD_ARITHMETIC = 3  // a logarithm of zero or less, such as a missing site index or latitude
};

// An empty stand in the south.
VAXTMOD_EXPORT void VAXTMOD_CALL NOLLAVAR(TPmmTradslag* species, TPmmYta* yta);

// Totals, mortality, growth, volumes and heights; with `grow` the stand is first carried five years forward. With
// `onlyVolume` just totals and volumes.
VAXTMOD_EXPORT int VAXTMOD_CALL UPPDATEVAR(TPmmTradslag* species, TPmmYta* yta, uint8_t grow, uint8_t onlyVolume);

#ifdef __cplusplus
}

inline const char* vaxtmodErrorText(int status) {
    switch (status) {
    case VAXTMOD_OK:
        return "";
    case VAXTMOD_SITE_GROUP:
        return " Det är något fel vid valet av si-grupp,";
    case VAXTMOD_HISTORY:
        return "Gallringshistoriken är varken 0 eller 1";
    default:
        return "Räknefel i tillväxtmodellen (ståndortsindex eller latitud saknas?)";
    }
}
#endif
