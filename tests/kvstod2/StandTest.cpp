#include "common/StandKey.h"
#include "kvstod2/calc/Assortments.h"
#include "kvstod2/calc/Checks.h"
#include "platform/registers/RecordManager.h"
#include "tests/kvstod2/Property.h"

#include <cmath>
#include <cstring>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>

using StandCalculation::Context;

// Fields are read with a "+" where a macro would take a reference into the packed record.
namespace {

class Stand : public testing::Test {
protected:
    Property property;
    Context context{property.fast, property.tables, {}};

    Avd calculated(Avd stand) const {
        StandCalculation::calculate(stand, context);
        return stand;
    }
};

std::string nameOf(const Avd& stand) {
    return (stand.SKIFTE.text().trimmed() + '/' + stand.AVDNR.text().trimmed() + '.' + stand.AVDSKIKT.text().trimmed())
        .toStdString();
}

double sum(const qint32 (&values)[3][5]) {
    double total = 0;
    for (const auto& row : values)
        for (qint32 value : row)
            total += value;
    return total;
}

} // namespace

TEST(Yield, MeanIncrementPeaksAtTheRotationWithTheIdealYield) {
    for (const auto& [letter, metres, ideal] : {std::tuple{'T', 24, 5.9}, {'G', 32, 11.3}, {'B', 20, 4.2}}) {
        const double rotation = Yield::rotation({letter, metres});
        const auto mean = [&, ideal = ideal](double age) { return Yield::production(age, rotation, ideal) / age; };
        EXPECT_NEAR(mean(rotation), ideal, 0.001);
        EXPECT_GT(mean(rotation), mean(rotation - 10));
        EXPECT_GT(mean(rotation), mean(rotation + 10));
    }
}

// What foresters have measured is what the functions are for: a normal stand's figures must lie near.
TEST_F(Stand, YieldIsNearTheMeasuredStands) {
    int compared = 0;
    for (const Avd& stand : property.stands) {
        const Avd result = calculated(stand);
        // Old stands left alone, remnants and layers are not normal ones.
        if (stand.ALDER < 20 || stand.HKL.text() == "E1" || stand.HKL.text() == "S3" || stand.AVDSKIKT.number() != 0)
            continue;
        ++compared;
        const auto near = [&](const char* what, double given, double normal, double part) {
            EXPECT_NEAR(normal / given, 1, part) << nameOf(stand) << ' ' << what << ' ' << given << " / " << normal;
        };
        near("height", stand.HOJD, result.BEREKHOJD, 0.05);
        near("diameter", stand.DIAM, result.BERDIAM, 0.15);
        near("basal area", stand.GYTA, result.BEREKGYTA, 0.30);
        near("stems", stand.STAM, result.BEREKSTAM, 0.50);
        near("volume", stand.VOLHA, result.BEREKVOLHA, 0.30);
    }
    EXPECT_GE(compared, 15);
}

TEST_F(Stand, DerivesWhatTheStandWindowShows) {
    const Avd spruce = calculated(property.stand("1", "1")); // 92 years, G26, 7.3 ha, 375 m3sk/ha, felled wholly
    EXPECT_FLOAT_EQ(spruce.BONITET, 7.9f);
    EXPECT_EQ(spruce.LANDUSEGRUPP, 0);
    EXPECT_NEAR(spruce.VOLTOT, 7.3 * 375, 0.5);
    EXPECT_EQ(spruce.VOLTSL[0] + spruce.VOLTSL[1] + spruce.VOLTSL[2], 2738);
    EXPECT_EQ(spruce.MAINTREE, 2);
    EXPECT_NEAR(+spruce.UTGV[0], spruce.VOLTOT, 0.5);
    EXPECT_EQ(+spruce.UTGV[1], 0) << "regeneration takes nothing";
    EXPECT_EQ(+spruce.TYPAVV[0], 3);
    EXPECT_GT(+spruce.TILLV, 1);
    EXPECT_LT(+spruce.TILLV, 8);
    EXPECT_GT(spruce.SLUTAVVALDER, spruce.ls_age);
    EXPECT_FALSE(spruce.ArAdellov);

    const Avd oak = calculated(property.stand("1", "12"));
    EXPECT_TRUE(oak.ArAdellov);
    EXPECT_NE(oak.Adellovskogsraster, 42);
    const Avd water = calculated(property.stand("1", "29"));
    EXPECT_EQ(water.LANDUSEGRUPP, 4);
    EXPECT_EQ(water.MAPAGOKOD, 144);
    EXPECT_EQ(+water.TILLV, 0);

    Avd none = property.stand("1", "1");
    none.AREAL = 0;
    const Avd before = none;
    StandCalculation::calculate(none, context);
    EXPECT_EQ(memcmp(&none, &before, sizeof none), 0) << "a stand without area is left alone";
}

TEST_F(Stand, AlternativesTakeThePlaceOfTheOrdinaryMeasure) {
    Avd stand = property.stand("1", "3"); // 195 m3sk/ha on 9.2 ha, thinned by 28 percent
    stand.CUT[1] = 2, stand.UTGP[1] = 40, stand.TYP[1].set(u"H");
    const Avd result = calculated(stand);
    EXPECT_NEAR(+result.UTGV[0], 9.2 * 195 * 0.28, 1);
    EXPECT_EQ(+result.UTGV[1], 0);
    EXPECT_EQ(+result.high_utgv[0], 0);
    EXPECT_NEAR(+result.high_utgv[1], 9.2 * 195 * 0.72 * 0.4, 1);
    EXPECT_EQ(+result.low_utgv[0], +result.UTGV[0]);
}

// The valuation describes one species' measure in an otherwise empty record and reads what it earns.
TEST_F(Stand, PricesAMeasureThatIsDescribedInANearlyEmptyRecord) {
    property.fast.BUDGET = true;
    Avd stand = emptyStand();
    stand.AREAL = 2;
    stand.H100.set(u"G28");
    stand.ALDER = 75;
    stand.TSL[0] = 100, stand.TSLKOD[0] = 2, stand.DIAMTSL[0] = 280;
    stand.BUDGETATG[0] = true, stand.CUT[0] = 1, stand.PRI[0] = 1, stand.ATGAREAL[0] = 100, stand.UTGV[0] = 600;
    const Avd result = calculated(stand);
    EXPECT_EQ(+result.UTGV[0], 600) << "a removal that is given stays while the budget is on";
    EXPECT_NEAR(sum(result.VOLUTBF), 600 * 0.83, 8);
    EXPECT_GE(result.ANTSORT, 3);
    EXPECT_EQ(+result.SORTIMENT[0][0], 2) << "spruce timber";
    EXPECT_GT(+result.VOLUTBF[0][0], +result.VOLUTBF[0][2]) << "a coarse stand gives more timber than pulpwood";
    // Kronor per m3sk: what the price lists and the cost statistics say of a final felling.
    EXPECT_GT(+result.INCOMEVARATG[0], 500);
    EXPECT_LT(+result.INCOMEVARATG[0], 750);
    EXPECT_GT(+result.COSTVARATG[0], 80);
    EXPECT_LT(+result.COSTVARATG[0], 200);
    EXPECT_EQ(+result.RESURS[0], 1);

    property.fast.BUDGET = false;
    EXPECT_EQ(+calculated(stand).UTGV[0], 0) << "without it the removal follows the stand's volume";
}

// The machines meet the trees that fall, not the stand that is described around them.
TEST_F(Stand, TheSameTimberCostsTheSameInAnyStand) {
    property.fast.BUDGET = true;
    Avd stand = property.stand("1", "1");
    stand.BUDGETATG[0] = true, stand.CUT[0] = 1, stand.UTGV[0] = 600;
    for (int row = 0; row < 6; ++row)
        stand.DIAMTSL[row] = 280, stand.HTSL[row] = 220;
    const Avd old = calculated(stand);
    stand.ALDER = 35, stand.VOLHA = 150, stand.STAM = 2200;
    const Avd young = calculated(stand);
    EXPECT_GT(+old.MEDELSTAM, 4 * young.MEDELSTAM);
    EXPECT_FLOAT_EQ(+young.COSTVARATG[0], +old.COSTVARATG[0]);

    stand.DIAMTSL[0] = stand.DIAMTSL[1] = stand.DIAMTSL[2] = 140;
    EXPECT_GT(+calculated(stand).COSTVARATG[0], 1.3 * old.COSTVARATG[0]) << "thin trees cost more";
}

TEST_F(Stand, AGivenRemovalIsPricedWhateverTheKindOfItsSlot) {
    property.fast.BUDGET = true;
    for (const char* kind : {"", "G", "H", "L", "U", "A"}) {
        Avd stand = property.stand("1", "1");
        stand.BUDGETATG[0] = true, stand.UTGV[0] = 600, stand.TYP[0].set(QString::fromLatin1(kind));
        const Avd result = calculated(stand);
        EXPECT_EQ(+result.UTGV[0], 600) << kind;
        EXPECT_GT(+result.CUTNETTO[0], 0) << kind;
    }
}

TEST_F(Stand, ThinningsTakeTheSmallerTrees) {
    Avd stand = property.stand("1", "3");
    stand.BUDGETATG[0] = true;
    for (const bool measured : {true, false}) {
        if (!measured)
            stand.DIAM = stand.HOJD = 0;
        stand.GALLRINGSKVOT = 0;
        const Avd usual = calculated(stand);
        stand.GALLRINGSKVOT = 1; // trees of mean size
        const Avd mean = calculated(stand);
        EXPECT_LT(+usual.INCOMEVARATG[0], 0.985 * mean.INCOMEVARATG[0]) << measured;
        EXPECT_GT(+usual.COSTVARATG[0], 1.05 * mean.COSTVARATG[0]) << measured;
    }
}

TEST_F(Stand, ALaterFellingEarnsWhatItWouldAsTheFirst) {
    Avd stand = property.stand("1", "1");
    stand.BUDGETATG[0] = true, stand.CUT[0] = 1, stand.UTGP[0] = 100;
    const Avd only = calculated(stand);
    stand.CUT[1] = 1, stand.UTGP[1] = 100, stand.BUDGETATG[1] = true;
    stand.CUT[0] = 2, stand.UTGP[0] = 20;
    const Avd later = calculated(stand);
    EXPECT_NEAR(+later.INCOMEVARATG[1], +only.INCOMEVARATG[0], 1);
    EXPECT_NEAR(+later.COSTVARATG[1], +only.COSTVARATG[0], 1);
    EXPECT_NEAR(+later.CUTNETTO[1], 0.8 * only.CUTNETTO[0], 0.01 * only.CUTNETTO[0]);
    Avd alternative = later; // fells nothing more, so no machines are moved for it
    alternative.TYP[1].set(QStringLiteral("H"));
    EXPECT_EQ(calculated(alternative).CUTNETTO[1], 0);

    // Its price follows the trees, until somebody enters one.
    Avd thinner = later;
    for (int row = 0; row < 6; ++row)
        thinner.DIAMTSL[row] = 140;
    thinner = calculated(thinner);
    EXPECT_LT(+thinner.INCOMEVARATG[1], 0.9 * later.INCOMEVARATG[1]);
    EXPECT_GT(+thinner.COSTVARATG[1], 1.2 * later.COSTVARATG[1]);
    thinner.INCOMEVARATG[1] = 444;
    const float cost = thinner.COSTVARATG[1];
    for (int row = 0; row < 6; ++row)
        thinner.DIAMTSL[row] = later.DIAMTSL[row];
    thinner = calculated(calculated(thinner));
    EXPECT_EQ(+thinner.INCOMEVARATG[1], 444);
    EXPECT_LT(+thinner.COSTVARATG[1], cost);

    // A fixed cost of one's own keeps the other beside it, until it is taken away.
    Avd moved = later;
    moved.COSTFIXATG[1] = 9000;
    for (int row = 0; row < 6; ++row)
        moved.DIAMTSL[row] = 140;
    moved = calculated(moved);
    EXPECT_EQ(+moved.COSTVARATG[1], +later.COSTVARATG[1]);
    moved.COSTFIXATG[1] = later.COSTFIXATG[1];
    EXPECT_GT(+calculated(moved).COSTVARATG[1], 1.2 * later.COSTVARATG[1]);

    thinner.BUDGETATG[1] = false;
    EXPECT_EQ(+calculated(thinner).COSTVARATG[1], 0);
}

TEST_F(Stand, ACombinedMeasureShowsWhatItsPartsTake) {
    Avd stand = property.stand("1", "8"); // 2.3 ha, slash cleared, scarified and planted
    stand.BUDGETATG[0] = true;
    const Avd result = calculated(stand);
    EXPECT_FLOAT_EQ(+result.COSTVARATG[0], 14300) << "kronor per hectare, as the measure register says";
    double sum = 0;
    for (int i = 0; i < 3; ++i)
        sum += double(result.RESURS_VOLYM[i]) * result.RESURS_KOSTNAD[i];
    EXPECT_NEAR(sum, 2.3 * 14300, 1);
    EXPECT_NEAR(+result.DAGAR[2], 2.3 * 2300 / 250 / 8, 0.2) << "a planter sets 250 plants an hour";
}

TEST_F(Stand, FiguresThatTheUserSetsStay) {
    Avd stand = property.stand("1", "1");
    stand.BUDGETATG[0] = true;
    stand = calculated(stand);
    const float income = stand.INCOMEVARATG[0];

    stand.UTBFLAGGA = 1, stand.VOLUTBF[0][0] = 2000, stand.SORTIMENT[0][0] = 20; // all of it fuel wood
    for (int i = 0; i < 15; ++i)
        if (i > 0)
            stand.VOLUTBF[i / 5][i % 5] = 0;
    stand.KOSTFLAGGA = 1, stand.PRESTATION[0] = 10;
    const Avd byHand = calculated(stand);
    EXPECT_EQ(+byHand.VOLUTBF[0][0], 2000);
    EXPECT_EQ(+byHand.PRIS[0], 380);
    EXPECT_LT(+byHand.INCOMEVARATG[0], income);
    EXPECT_FLOAT_EQ(+byHand.PRESTATION[0], 10);
    EXPECT_FLOAT_EQ(+byHand.RESURS_KOSTNAD[0], 170) << "1700 kronor an hour, 10 m3 an hour";

    stand.BERATG1 = true, stand.INCOMEVARATG[0] = 123, stand.COSTVARATG[0] = 23, stand.COSTFIXATG[0] = 0;
    const Avd priced = calculated(stand);
    EXPECT_EQ(+priced.INCOMEVARATG[0], 123);
    EXPECT_EQ(+priced.CUTNETTO[0], std::lround(100 * priced.UTGV[0]));
}

TEST_F(Stand, ProjectionBringsAgeVolumeAndDueMeasures) {
    for (const Avd& before : property.stands) {
        Avd stand = calculated(before);
        const Avd now = stand;
        StandCalculation::project(stand, 10, true, context);
        if (now.ALDER <= 0) {
            EXPECT_EQ(stand.ALDER, now.ALDER) << nameOf(now);
            continue;
        }
        EXPECT_EQ(stand.ALDER, now.ALDER + 10) << nameOf(now);
        EXPECT_GT(stand.VOLHA, now.VOLHA) << nameOf(now);
        EXPECT_LE(stand.VOLHA - now.VOLHA, 10 * 1.5 * now.BONITET + 2) << nameOf(now);
        EXPECT_GE(stand.HOJD, now.HOJD) << nameOf(now);
        EXPECT_GE(stand.DIAM, now.DIAM) << nameOf(now);
        EXPECT_NEAR(stand.GYTA, stand.STAM * 3.1416 / 4 * stand.DIAM * stand.DIAM / 1e6, 0.12 * stand.GYTA + 1.5)
            << nameOf(now) << ": basal area, diameter and stems still agree";
        EXPECT_EQ(+stand.PRI[0], now.CUT[0] > 0 && now.PRI[0] > 0 ? -1 : 0) << "ten years later all are overdue";
    }

    const struct {
        bool byYear;
        int years, mode, before, after;
    } cases[] = {{true, 2, 0, 5, 3},   {true, 2, 1, 5, 3},  {true, 9, 0, 5, -1}, {false, 5, 0, 2, 2},
                 {false, 5, 1, 1, -1}, {false, 5, 1, 2, 1}, {false, 5, 1, 3, 2}, {false, 1, 1, 1, 1},
                 {false, 1, 1, 4, 4},  {false, 5, 1, 4, 3}};
    for (const auto& c : cases) {
        property.fast.PRIORITET = c.byYear;
        Avd stand = property.stand("1", "1");
        stand.PRI[0] = qint16(c.before);
        StandCalculation::project(stand, c.years, c.mode, context);
        EXPECT_EQ(+stand.PRI[0], c.after) << c.byYear << ' ' << c.years << " years, from " << c.before;
    }
}

TEST_F(Stand, ProjectionFollowsThePropertysHabits) {
    const auto after = [&](Avd stand, int years) {
        StandCalculation::project(stand, years, false, context);
        return stand;
    };
    const Avd bare = property.stand("1", "8");
    EXPECT_EQ(after(bare, 10).ALDER, 0) << "nobody has said when it will be planted";
    property.fast.KALMARKSTID = 3, property.fast.PLANTID = 2;
    EXPECT_EQ(after(bare, 3).ALDER, 0);
    EXPECT_EQ(after(bare, 10).ALDER, 9);
    EXPECT_EQ(after(bare, 5).HKL.text(), "R1");
    const Avd grown = after(after(bare, 10), 10);
    EXPECT_EQ(grown.HKL.text(), "R2");
    EXPECT_EQ(+grown.TSLKOD[0], 2) << "G28 is planted with spruce";
    EXPECT_NEAR(grown.VOLHA, grown.BEREKVOLHA, 0.5 * grown.BEREKVOLHA);
    Avd felledLater = bare; // and noted in this plan
    for (const auto& [year, age] : {std::pair(5, 4), {8, 0}}) {
        felledLater.ADATE.set(QDate(property.fast.YEAR + year, 11, 20));
        EXPECT_EQ(after(felledLater, 10).ALDER, age) << "felled in year " << year;
    }

    // Ten times one year is ten years.
    property.fast.INDELDATE.set(QDate(property.fast.YEAR, 6, 1));
    Avd yearly = bare, planned = property.stand("1", "1");
    planned.PRI[0] = 3;
    for (const int year = property.fast.YEAR; property.fast.YEAR < year + 10; ++property.fast.YEAR) {
        yearly = after(yearly, 1);
        StandCalculation::project(planned, 1, true, context);
    }
    EXPECT_EQ(yearly.ALDER, 9);
    EXPECT_EQ(+planned.PRI[0], -1);

    Avd young = property.stand("1", "7");
    young.ALDER = 5, young.VOLHA = 1, young.GYTA = 0.1F, young.STAM = 2300, young.DIAM = 5, young.HOJD = 8;
    std::vector<Avd> stands = property.stands;
    stands.push_back(young);
    for (const int kind : {0, 2}) {
        property.fast.TILLVAXTTYP = qint16(kind);
        for (const Avd& before : stands) {
            const Avd now = calculated(before), once = after(now, 10);
            Avd tenTimes = now;
            for (int year = 0; year < 10; ++year)
                tenTimes = after(tenTimes, 1);
            EXPECT_EQ(tenTimes.VOLHA, once.VOLHA) << nameOf(now) << ' ' << now.VOLHA;
            EXPECT_EQ(tenTimes.DIAM, once.DIAM) << nameOf(now);
            EXPECT_NEAR(tenTimes.GYTA, once.GYTA, 0.1) << nameOf(now);
            EXPECT_EQ(tenTimes.STAM, once.STAM) << nameOf(now);
            EXPECT_NEAR(tenTimes.TILLV, once.TILLV, 0.1) << nameOf(now);
            if (now.DIAM >= 80) {
                EXPECT_NEAR(once.VOLHA, now.VOLHA + now.TILLVPER, 1) << nameOf(now) << ": what the plan says";
            }
        }
    }
    EXPECT_GT(after(calculated(young), 10).STAM, 1500) << "young trees do not go away";
    property.fast.TILLVAXTTYP = 0;

    const Avd thin = property.stand("2", "1"); // 50 m3sk/ha where 225 is normal
    const int byPercent = after(thin, 10).VOLHA;
    property.fast.TILLVAXTTYP = 2;
    EXPECT_GT(after(thin, 10).VOLHA, byPercent + 10);

    Avd unmeasured = property.stand("1", "1");
    unmeasured.VOLHA = 0;
    EXPECT_EQ(after(unmeasured, 10).VOLHA, 0) << "a volume that nobody has entered is not made up";
}

TEST_F(Stand, DamagedRecordsGiveNumbersThatCanBeStored) {
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        Avd stand = property.stands[size_t(round) % property.stands.size()];
        char* bytes = reinterpret_cast<char*>(&stand);
        for (int i = 0; i < 40; ++i)
            bytes[StandKey::length + random() % 900] = char(random());
        stand.AREAL = 3;
        StandCalculation::calculate(stand, context);
        StandCalculation::project(stand, int(random() % 200) - 50, true, context);
        Checks::check(stand, context);
        for (const FieldDefinition& field : Avd::definition().fields) {
            ASSERT_TRUE(field.type != FieldType::Float || std::isfinite(field.number({bytes, sizeof stand})))
                << round << ' ' << field.name.toStdString();
        }
        for (const char* name : {"VOLTOT", "VOLTSL1", "VOLTSL6", "BERDIAM", "BEREKHOJD", "BEREKGYTA", "BEREKSTAM",
                                 "BEREKVOLHA", "TILLV", "UTGV1", "UTGV4", "low_utgv2", "AVDVOLYMUB", "VOLUTBF11"})
            ASSERT_GE(Avd::definition().find(QString::fromLatin1(name))->number({bytes, sizeof stand}), 0)
                << round << ' ' << name;
    }
}

TEST_F(Stand, CheckNamesTheFault) {
    property.fast.VOLSET = true, property.fast.SETVOLGRENS = 50;
    EXPECT_THAT(Checks::check(property.stand("1", "1"), context), testing::IsEmpty());
    const struct {
        void (*spoil)(Avd&);
        const char* code;
        const char* word;
    } cases[] = {
        {[](Avd& s) { s.AREAL = 0; }, "F01", "Arealen"},
        {[](Avd& s) { s.AREAL = NAN; }, "F02", "Arealen"},
        {[](Avd& s) { s.ALDER = -4; }, "F02", "Åldern"},
        {[](Avd& s) { s.PROCD[0] = 9; }, "F03", "9,0"},
        {[](Avd& s) { s.AGOSLAG = 77; }, "F04", "77"},
        {[](Avd& s) { s.TSLKOD[1] = 99; }, "F05", "99"},
        {[](Avd& s) { s.TSL[0] = 50; }, "F06", "85"},
        {[](Avd& s) { s.CUT[0] = 300; }, "F07", "300"},
        {[](Avd& s) { s.UTGP[0] = 130; }, "F08", "Slutavverkning"},
        {[](Avd& s) { s.PRI[0] = 0; }, "V11", "prioritet"},
        {[](Avd& s) { s.VOLHA = 90; }, "V03", "90"},
        {[](Avd& s) { s.H100.set(u"T"); }, "V06", "index"},
    };
    for (const auto& c : cases) {
        Avd stand = property.stand("1", "1");
        c.spoil(stand);
        const auto findings = Checks::check(stand, context);
        const bool found = std::any_of(findings.begin(), findings.end(), [&](const Checks::Finding& finding) {
            return finding.code() == c.code && finding.text.contains(QString::fromUtf8(c.word));
        });
        EXPECT_TRUE(found) << c.code << ' ' << (findings.empty() ? "" : findings[0].text.toStdString());
    }
}

TEST_F(Stand, AFellingIsTooEarlyByTheAgeAtWhichItIsDone) {
    Avd stand = property.stand("1", "1");
    stand.CUT[0] = 1, stand.UTGP[0] = 100;
    StandCalculation::calculate(stand, context);
    stand.ALDER = qint16(stand.ls_age - 4);
    const struct {
        bool byYear;
        int priority;
        bool early;
    } cases[] = {{false, 1, true}, {false, 2, false}, {true, 2, true}, {true, 4, true}, {true, 5, false}};
    for (const auto& c : cases) {
        property.fast.PRIORITET = c.byYear;
        stand.PRI[0] = qint16(c.priority);
        const auto findings = Checks::check(stand, context);
        EXPECT_EQ(std::ranges::any_of(findings, [](const auto& finding) { return finding.code() == "V09"; }), c.early)
            << c.byYear << ' ' << c.priority;
    }
}

TEST_F(Stand, CoarserTreesGiveMoreTimber) {
    std::array<const HelpRegisters::Assortment*, 5> pine{};
    for (int i = 0; i < 5; ++i)
        pine[i] = property.tables.assortment(property.tables.speciesOf(1)->assortments[i]);
    double before = -1;
    for (double diameter : {0.0, 60.0, 120.0, 180.0, 240.0, 320.0, 500.0}) {
        const auto parts = Assortments::shares(pine, Yield::Pine, diameter);
        EXPECT_NEAR(parts[0] + parts[1] + parts[2] + parts[3] + parts[4], 1, 1e-9);
        EXPECT_GE(parts[0], before);
        before = parts[0];
    }
    // Fixed and by quality and top diameter: 30 cm at breast height leaves 22 cm at the top.
    EXPECT_EQ(Assortments::price(*pine[2], 300, 3), 510);
    EXPECT_EQ(Assortments::price(*pine[0], 300, 0), Assortments::price(*pine[0], 300, 3));
    EXPECT_EQ(Assortments::price(*pine[0], 300, 1), 915);

    // A surcharge in percent on a whole quality.
    const QString file = property.registers() + "/sorti.btr";
    {
        Register reg;
        ASSERT_EQ(reg.open(file, Sortim::definition()), RegisterStatus::Ok);
        ASSERT_EQ(reg.first(), RegisterStatus::Ok);
        Sortim row = reg.row<Sortim>();
        row.PRIS_KVAL_[0] = 20, row.PRIS_KVAL_[2] = -10;
        ASSERT_EQ(reg.update({reinterpret_cast<const char*>(&row), sizeof row}), RegisterStatus::Ok);
    }
    const double third = Assortments::price(*pine[0], 300, 3);
    ASSERT_TRUE(property.tables.load(CodeRegister::SORTIM, file));
    const auto& changed = *property.tables.assortment(1);
    EXPECT_DOUBLE_EQ(Assortments::price(changed, 300, 1), 1098);
    EXPECT_DOUBLE_EQ(Assortments::price(changed, 300, 3), 0.9 * third);
}
