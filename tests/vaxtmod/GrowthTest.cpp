#include "vaxtmod/HeightCurves.h"
#include "vaxtmod/PMMDef.h"
#include "vaxtmod/vaxtmod.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <gtest/gtest.h>

using namespace PMMDef;

namespace {

struct Stand {
    TPmmTradslag species[VAXTMOD_SPECIES];
    TPmmYta yta;

    Stand() {
        memset(species, 0xAA, sizeof species); // a caller's memory may hold anything
        memset(&yta, 0, sizeof yta);
        NOLLAVAR(species, &yta);
    }
    Stand& site(Region region, double pine, double spruce, double latitude, double altitude) {
        yta.omr = region;
        for (auto& si : yta.si)
            si.tal = spruce;
        yta.si[Tall].tal = pine;
        yta.latitud = latitude;
        yta.altitud = altitude;
        return *this;
    }
    Stand& trees(Species s, double basalArea, double stems, double age) {
        species[s].grundyta = basalArea;
        species[s].stamantal = stems;
        species[s].abrh = age;
        return *this;
    }
    int update(bool grow = false, bool onlyVolume = false) { return UPPDATEVAR(species, &yta, grow, onlyVolume); }
};

// Worked out apart from the library, term by term from the published functions.
struct Expected {
    Species species;
    double slow, fast, growth, volume;
};

void expectRecords(Stand& stand, std::initializer_list<Expected> expected) {
    ASSERT_EQ(stand.update(), VAXTMOD_OK);
    for (const Expected& e : expected) {
        SCOPED_TRACE(speciesNames[e.species]);
        const TPmmTradslag& s = stand.species[e.species];
        EXPECT_NEAR(s.dodlangsamt, e.slow, 1e-9);
        EXPECT_NEAR(s.dodsnabbt, e.fast, 1e-9);
        EXPECT_NEAR(s.grundytetillv, e.growth, 1e-4 * e.growth);
        EXPECT_NEAR(s.volym, e.volume, 1e-6 * e.volume);
    }
}

} // namespace

TEST(Growth, PineAloneInTheNorth) {
    Stand stand;
    stand.site(Nord, 180, 170, 64.5, 250).trees(Tall, 22, 900, 60);
    expectRecords(stand, {{Tall, 0, 0.007, 2.29636437, 156.2974048}});
}

TEST(Growth, ThinnedMixedStandInTheMiddle) {
    Stand stand;
    stand.site(Mellan, 240, 260, 60.5, 120).trees(Tall, 12, 500, 70).trees(Gran, 14, 800, 65).trees(Bjork, 3, 250, 50);
    stand.species[0].ghist = 1;
    stand.species[0].nygallrad = 1;
    stand.yta.ogr = 1;
    expectRecords(stand, {{Tall, 0.00697333525, 0.019, 1.33585566, 95.25272791},
                          {Gran, 0.00144928975, 0.018, 1.680879967, 115.2052614},
                          {Bjork, 0.002, 0.023, 0.4820828217, 20.60275214}});
}

TEST(Growth, EverySpeciesInTheSouthAtSeaLevel) {
    Stand stand;
    stand.site(Syd, 260, 325, 57.2, 0).trees(Tall, 8, 300, 80).trees(Gran, 10, 2900, 40).trees(Bjork, 4, 400, 45);
    stand.trees(Bok, 5, 150, 70).trees(Ek, 6, 90, 90).trees(OvLov, 2, 120, 40);
    stand.species[0].ghist = 1;
    stand.yta.torr = stand.yta.vat = stand.yta.blaling = 1;
    expectRecords(stand, {{Tall, 0.0132299688, 0.019, 0.6577719567, 57.31206971},
                          {Gran, 0.002514409, 0.018, 1.842958659, 61.97249529},
                          {Bjork, 0.002, 0.023, 0.6805428335, 32.22542942},
                          {Bok, 0.007116525, 0.023, 0.555074771, 44.7178359},
                          {Ek, 0.007116525, 0.023, 0.4878746191, 53.28394165},
                          {OvLov, 0.007116525, 0.023, 0.3185638722, 15.23102607}});
}

TEST(Growth, StemsAndAgeAreLimitedInDenseOldSpruce) {
    Stand stand;
    stand.site(Mellan, 150, 170, 61, 300).trees(Gran, 46, 5000, 170);
    stand.species[0].ghist = 1;
    expectRecords(stand, {{Gran, 0.004661796, 0.018, 2.220913958, 287.5007797}});
}

TEST(Growth, HeightsFollowTheSiteIndex) {
    using namespace HeightCurves;
    // At the reference age, counted from breast height, a tree is as high as its site index says.
    for (double si : {160.0, 200.0, 240.0, 280.0}) {
        const double t13 = pine(si, 1).t13;
        EXPECT_NEAR(pine(si, 100 - t13).hdom, si, 1.5) << si;
        for (bool north : {true, false})
            EXPECT_NEAR(spruce(north, si, 100 - spruce(north, si, 1).t13).hdom, si, 1.5) << si << north;
        EXPECT_NEAR(birch(si, 50).hdom, si, 1e-6);
        EXPECT_NEAR(beech(si, 100 - beech(si, 1).t13).hdom, si, 1e-6);
        EXPECT_NEAR(oak(si, 100 - oakYearsToBreastHeight(si)).hdom, si, 1);
    }
    EXPECT_EQ(birch(200, 101).hdom, 0);
    EXPECT_EQ(beech(280, 135).hdom, 0);
    EXPECT_EQ(oakYearsToBreastHeight(279.9), 7);
    EXPECT_EQ(oakYearsToBreastHeight(280), 6);
    // The years to breast height of poor sites never settle; what comes out must be usable all the same.
    for (double si = 20; si <= 400; si += 10) {
        EXPECT_TRUE(std::isfinite(pine(si, 60).hdom)) << si;
        EXPECT_LE(pine(si, 60).t13, 50) << si;
        EXPECT_TRUE(std::isfinite(spruce(false, si, 60).hdom)) << si;
        EXPECT_TRUE(std::isfinite(spruce(true, si, 60).hdom)) << si;
    }
}

TEST(Growth, AStepAgesTheStandAndForgetsTheThinning) {
    Stand stand;
    stand.site(Syd, 240, 280, 57, 100).trees(Gran, 20, 1200, 30);
    stand.species[0].nygallrad = 1;
    stand.species[0].ghist = 1;
    ASSERT_EQ(stand.update(), VAXTMOD_OK);
    EXPECT_EQ(stand.species[Gran].volymtillv, 0); // the first volume is no growth
    const TPmmTradslag before = stand.species[Gran];
    EXPECT_NEAR(before.totgrundyta, stand.species[0].totgrundyta, 0); // totals stand in record 0 without a pine
    ASSERT_EQ(stand.update(true), VAXTMOD_OK);
    const TPmmTradslag& after = stand.species[Gran];
    const double alive = 1 - before.dodlangsamt - before.dodsnabbt;
    EXPECT_NEAR(after.grundyta, alive * before.grundyta + before.grundytetillv, 1e-9);
    EXPECT_NEAR(after.stamantal, alive * before.stamantal, 1e-9);
    EXPECT_EQ(after.abrh, 35);
    EXPECT_NEAR(after.volymtillv, after.volym - before.volym, 1e-9);
    EXPECT_EQ(stand.species[0].nygallrad, 0);
    EXPECT_EQ(stand.species[0].gallradnagongang, 1);
}

TEST(Growth, VolumesAloneLeaveHeightsAndGrowth) {
    Stand stand;
    stand.site(Syd, 240, 280, 57, 100).trees(Gran, 20, 1200, 30).trees(Ek, 3, 100, 0);
    ASSERT_EQ(stand.update(), VAXTMOD_OK);
    const TPmmTradslag before = stand.species[Gran];
    stand.species[Gran].grundyta = 25;
    ASSERT_EQ(stand.update(true, true), VAXTMOD_OK);
    EXPECT_GT(stand.species[Gran].volym, before.volym);
    EXPECT_EQ(stand.species[Gran].HDom, before.HDom);
    EXPECT_EQ(stand.species[Gran].grundytetillv, before.grundytetillv);
    EXPECT_EQ(stand.species[Ek].exist, 0); // no age: not there
    EXPECT_EQ(stand.species[0].totgrundyta, 25);
}

TEST(Growth, EmptyStandKeepsTheCallersBytes) {
    Stand stand;
    stand.yta.si[Gran].mode = 7;
    stand.yta.omr = 0;
    NOLLAVAR(stand.species, &stand.yta);
    EXPECT_EQ(stand.yta.si[Gran].mode, 7);
    EXPECT_EQ(stand.yta.omr, 2);
    EXPECT_EQ(stand.yta.klimatzon, 3);
    EXPECT_EQ(stand.update(true), VAXTMOD_OK);
    EXPECT_EQ(stand.species[0].totgrundyta, 0);
}

TEST(Growth, ImpossibleInputFailsTheCall) {
    const auto spoiled = [](auto spoil) {
        Stand stand;
        stand.site(Syd, 240, 280, 57, 100).trees(Gran, 20, 1200, 30);
        spoil(stand);
        return stand.update(true);
    };
    EXPECT_EQ(spoiled([](Stand& s) { s.yta.omr = 3; }), VAXTMOD_SITE_GROUP);
    EXPECT_EQ(spoiled([](Stand& s) { s.species[0].ghist = 2; }), VAXTMOD_HISTORY);
    EXPECT_EQ(spoiled([](Stand& s) { s.yta.latitud = 0; }), VAXTMOD_ARITHMETIC);
    EXPECT_EQ(spoiled([](Stand& s) { s.yta.si[Gran].tal = 0; }), VAXTMOD_ARITHMETIC);
    EXPECT_EQ(spoiled([](Stand& s) { s.yta.si[Gran].tal = NAN; }), VAXTMOD_ARITHMETIC);
}

// Each row of constants must fit between its neighbours: better ground never grows slower, and oak becomes a forest.
TEST(Growth, BetterGroundGrowsFasterAndOakFillsItsGround) {
    const auto volumeAt = [](Region region, Species species, double si, int age) {
        Stand stand;
        stand.site(region, si, si, region == Syd ? 57 : 60, 150).trees(species, 6, 1800, 15);
        for (int now = 15; now < age; now += 5)
            EXPECT_EQ(stand.update(true), VAXTMOD_OK);
        return stand.species[species].volym;
    };
    EXPECT_GT(volumeAt(Mellan, Gran, 240, 70), 1.05 * volumeAt(Mellan, Gran, 200, 70));
    EXPECT_GT(volumeAt(Mellan, Gran, 280, 70), volumeAt(Mellan, Gran, 240, 70));
    for (double si : {240.0, 300.0}) {
        EXPECT_GT(volumeAt(Syd, Ek, si, 130), 250) << si;
        EXPECT_LT(volumeAt(Syd, Ek, si, 130), 900) << si;
    }
}

TEST(Growth, AHundredYearsRiseAndLevelOff) {
    for (int species = Tall; species <= OvLov; ++species)
        for (int region = Nord; region <= Syd; ++region)
            for (uint8_t history = 0; history < 2; ++history)
                for (double si : {160.0, 240.0, 320.0}) {
                    SCOPED_TRACE(testing::Message() << speciesNames[species] << ' ' << regionNames[region] << ' '
                                                    << int(history) << ' ' << si);
                    Stand stand;
                    stand.site(Region(region), si, si, region == Nord ? 64 : 57, 150);
                    stand.trees(Species(species), 8, 1500, 15);
                    stand.species[0].ghist = history;
                    ASSERT_EQ(stand.update(), VAXTMOD_OK);
                    const double start = stand.species[species].volym;
                    double before = start, fastest = 0, last = 0;
                    for (int year = 20; year <= 100; year += 20) {
                        for (int step = 0; step < 4; ++step)
                            ASSERT_EQ(stand.update(true), VAXTMOD_OK);
                        last = stand.species[species].volym - before;
                        fastest = std::max(fastest, last);
                        before += last;
                    }
                    const double end = before;
                    EXPECT_GT(end, 4 * start);
                    EXPECT_LT(last, 0.9 * fastest);
                    EXPECT_GT(last, -0.05 * end);
                    EXPECT_LT(end, 1300);
                }
}
