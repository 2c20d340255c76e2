#include "vaxtmod/PMTillvmm.h"

#include "vaxtmod/HeightCurves.h"
#include "vaxtmod/PMMDef.h"

using namespace PMMDef;

namespace PMTillvmm {

void CalcHojd(SpeciesRecords species, const TPmmYta& yta) {
    for (int i = 0; i < VAXTMOD_SPECIES; ++i) {
        TPmmTradslag& s = species[i];
        const double siteIndex = yta.si[i].tal;
        HeightCurves::Height h;
        if (s.exist) {
            switch (i) {
            case Tall:
                h = HeightCurves::pine(siteIndex, s.abrh);
                break;
            case Gran:
                h = HeightCurves::spruce(yta.omr == Nord, siteIndex, s.abrh);
                break;
            case Bjork:
                h = HeightCurves::birch(siteIndex, s.abrh);
                break;
            case Bok:
                h = HeightCurves::beech(siteIndex, s.abrh);
                break;
            case Ek:
                h = HeightCurves::oak(siteIndex, s.abrh);
                break;
            }
        }
        // These two are known without a tree: oak from its site index, other broadleaves always.
        if (i == Ek)
            h.t13 = HeightCurves::oakYearsToBreastHeight(siteIndex);
        if (i == OvLov)
            h.t13 = 7;
        s.HDom = h.hdom;
        s.t13 = h.t13;
    }
}

} // namespace PMTillvmm
