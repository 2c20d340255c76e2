// The two entry points, and the totals and the five-year step between them.
#include "vaxtmod/OHUnit.h"
#include "vaxtmod/PMTillvmm.h"

#include <cmath>

namespace PMMFun {

namespace {

void SumTradslag(SpeciesRecords species) {
    TPmmTradslag& stand = species[0];
    stand.totgrundyta = 0;
    stand.totstamantal = 0;
    for (TPmmTradslag& s : species) {
        s.exist = s.grundyta > 0 && s.stamantal > 0 && s.abrh > 0;
        if (s.exist) {
            stand.totgrundyta += s.grundyta;
            stand.totstamantal += s.stamantal;
            s.dg = std::sqrt(s.grundyta / s.stamantal * 1.2732395447351627);
        } else {
            s.dg = s.volym = s.volymtillv = s.grundytetillv = s.grundytaUt = s.dodlangsamt = s.dodsnabbt = 0;
        }
    }
    stand.gallradnagongang = stand.ghist == 1;
    for (TPmmTradslag& s : species.subspan<1>()) {
        if (!s.exist)
            continue;
        s.totgrundyta = stand.totgrundyta;
        s.totstamantal = stand.totstamantal;
        s.nygallrad = stand.nygallrad;
        s.gallradnagongang = stand.gallradnagongang;
        s.ghist = stand.ghist;
    }
}

// Five years on: the dead leave, the living grow.
void GrowTradslag(SpeciesRecords species) {
    for (TPmmTradslag& s : species) {
        if (!s.exist)
            continue;
        s.grundytaUt = 0;
        const double alive = 1 - s.dodlangsamt - s.dodsnabbt;
        s.grundyta = alive * s.grundyta + s.grundytetillv;
        s.stamantal = alive * s.stamantal;
        s.abrh += 5;
    }
    species[0].nygallrad = 0;
}

VaxtmodStatus update(SpeciesRecords species, const TPmmYta& yta, bool grow, bool onlyVolume) {
    SumTradslag(species);
    if (onlyVolume)
        return OHUnit::CalcVolym(species, yta);
    OHUnit::CalcDod(species, yta);
    if (const VaxtmodStatus status = OHUnit::CalcGrundytetillv(species, yta); status != VAXTMOD_OK)
        return status;
    if (grow)
        GrowTradslag(species);
    SumTradslag(species);
    if (const VaxtmodStatus status = OHUnit::CalcVolym(species, yta); status != VAXTMOD_OK)
        return status;
    PMTillvmm::CalcHojd(species, yta);
    return VAXTMOD_OK;
}

} // namespace

} // namespace PMMFun

void VAXTMOD_CALL NOLLAVAR(TPmmTradslag* species, TPmmYta* yta) {
    for (int i = 0; i < VAXTMOD_SPECIES; ++i) {
        TPmmTradslag empty{};
        if (i > 0) { // the stand's totals are kept in record 0 only
            empty.totgrundyta = species[i].totgrundyta;
            empty.totstamantal = species[i].totstamantal;
        }
        species[i] = empty;
        yta->si[i].tal = 0;
    }
    yta->torr = yta->vat = yta->ogr = yta->blaling = 0;
    yta->latitud = yta->altitud = yta->nko = yta->eko = 0;
    yta->omr = 2;
    yta->klimatzon = 3;
}

int VAXTMOD_CALL UPPDATEVAR(TPmmTradslag* species, TPmmYta* yta, uint8_t grow, uint8_t onlyVolume) {
    return PMMFun::update(SpeciesRecords(species, VAXTMOD_SPECIES), *yta, grow != 0, onlyVolume != 0);
}
