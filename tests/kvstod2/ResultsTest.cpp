#include "kvstod2/calc/Results.h"

#include "common/StandAreas.h"
#include "tests/kvstod2/Property.h"

#include <gtest/gtest.h>

namespace {

class PropertyResults : public testing::Test {
protected:
    Property property;

    std::vector<Resultat> calculate() {
        const StandCalculation::Context context{property.fast, property.tables, {}};
        Results results(context);
        StandKey before;
        for (auto stand = property.stands.rbegin(); stand != property.stands.rend(); ++stand) {
            StandCalculation::calculate(*stand, context);
            const StandKey key = StandKey::of(*stand);
            results.add(*stand, !key.sameStand(before));
            before = key;
        }
        EXPECT_EQ(results.standCount(), int(property.stands.size()));
        return results.rows();
    }
    template <class Value> static double total(const std::vector<Resultat>& rows, int type, int group, Value value) {
        double sum = 0;
        for (const Resultat& row : rows)
            if (row.TYPE == type && (group < 0 || row.GROUP == group))
                sum += value(row);
        return sum;
    }
};

double area(const Resultat& row) {
    return row.AREALHA;
}
double volume(const Resultat& row) {
    return row.VOLUMEM3;
}
double net(const Resultat& row) {
    return row.TOTALT;
}
double growth(const Resultat& row) {
    return row.INCREMENTM3;
}
double growthOfTenYears(const Resultat& row) {
    return row.GROWTHM3;
}

} // namespace

TEST_F(PropertyResults, TotalsAddUpWhateverTheUserChose) {
    Avd& felled = property.stand("1", "3"); // or thinned now, which is no measure of its own
    felled.CUT[1] = 2, felled.PRI[1] = 1, felled.UTGP[1] = 30, felled.TYP[1].set(u"L"), felled.BUDGETATG[1] = true;
    for (int choice = 0; choice < 4; ++choice) {
        property.fast.TSLVIS = choice & 1, property.fast.SKIKT = choice & 2;
        const std::vector<Resultat> rows = calculate();
        double land = 0, standing = 0;
        for (const Avd& stand : property.stands) {
            land += stand.AVDSKIKT.number() == 0 ? double(stand.AREAL) : 0; // deviating parts lie in their stand
            standing += stand.VOLTOT;
        }
        EXPECT_NEAR(total(rows, 0, -1, area), land, 0.01);
        EXPECT_NEAR(total(rows, 0, 0, area), 141.5, 0.1) << "productive forest, roads deducted";
        EXPECT_NEAR(total(rows, 4, -1, volume), standing, 1);
        EXPECT_NEAR(standing, 24300, 150);
        EXPECT_NEAR(total(rows, 0, -1, net), total(rows, 30, -1, net), 10);
        for (int type : {1, 2, 3, 5, 15}) {
            EXPECT_NEAR(total(rows, type, 0, area), total(rows, 0, 0, area), 0.01) << type;
            EXPECT_NEAR(total(rows, type, 0, volume), total(rows, 1, 0, volume), 1) << type;
            EXPECT_NEAR(total(rows, type, 0, [](const Resultat& row) { return row.AREALPROC; }), 100, 0.01) << type;
        }
        // All age rows are the species' rows, the layers' and bare land.
        EXPECT_NEAR(total(rows, 1, -1, volume), 2 * total(rows, 1, 0, volume), 2);
        EXPECT_NEAR(total(rows, 1, 50, volume) > 0, bool(property.fast.SKIKT), 0);
        EXPECT_GT(total(rows, 1, 0, growth) / total(rows, 1, 0, area), 3);
        EXPECT_NEAR(total(rows, 1, 0, growthOfTenYears) / total(rows, 1, 0, growth), 10, 1);
    }
}

TEST_F(PropertyResults, StandsThatNobodyHasMeasuredHaveTheirCalculatedTrees) {
    for (Avd& stand : property.stands)
        stand.DIAM = stand.HOJD = stand.STAM = 0, stand.GYTA = 0;
    for (const Resultat& row : calculate())
        if (row.TYPE == 1 && row.GROUP == 0 && row.VOLUMEM3 > 0) {
            EXPECT_GT(+row.DIAMHA, 0) << row.LABEL1.text().toStdString();
            EXPECT_GT(+row.BASALHA, 0) << row.LABEL1.text().toStdString();
        }
    // Not more of them than the volume has room for: 50 m3sk/ha, where a normal stand has 225.
    property.stands = {property.stand("2", "1")};
    const Resultat thin = calculate().front();
    EXPECT_NEAR(+thin.BASALHA, 7, 2);
}

// The analysis viewer reads the rows in this way.
TEST_F(PropertyResults, RowsAreWhatTheirReadersRelyOn) {
    property.fast.TSLVIS = true;
    const std::vector<Resultat> rows = calculate();
    std::set<int> types;
    int ageBefore = -1, species = 0;
    for (size_t i = 0; i < rows.size(); ++i) {
        const Resultat& row = rows[i];
        types.insert(row.TYPE);
        EXPECT_FALSE(row.LABEL1.isEmpty() && row.LABEL2.isEmpty()) << row.TYPE << ' ' << row.NR;
        if (row.TYPE == 1 && row.GROUP == 0) {
            bool number = false;
            const int upper = row.LABEL1.text().toInt(&number);
            EXPECT_TRUE(number) << "nothing but the class's upper age";
            EXPECT_GT(upper, ageBefore);
            ageBefore = upper;
        }
        if (row.TYPE == 4) {
            ++species;
            EXPECT_GT(total(rows, 1, row.NR, volume), 0) << row.LABEL1.text().toStdString();
            EXPECT_GT(+row.OMLOPPSTID, 40);
            EXPECT_LT(+row.OMLOPPSTID, 160);
        }
    }
    for (const Resultat& row : rows) {
        const bool known = std::any_of(rows.begin(), rows.end(), [&](const Resultat& species) {
            return species.TYPE == 4 && species.NR == row.GROUP;
        });
        EXPECT_TRUE((row.TYPE != 1 && row.TYPE != 7) || row.GROUP == 0 || row.GROUP == 50 || known)
            << "a species row names the group " << row.GROUP;
    }
    EXPECT_EQ(ageBefore, 120);
    EXPECT_GE(species, 2);
    EXPECT_EQ(types, (std::set<int>{0, 1, 2, 3, 4, 5, 6, 7, 8, 15, 16, 17, 20, 30, 40}));
    // Water comes as land-use group 4, with its value in kronor.
    const auto water = std::find_if(rows.begin(), rows.end(), [](const Resultat& row) { return row.GROUP == 4; });
    ASSERT_NE(water, rows.end());
    EXPECT_EQ(water->TYPE, 0);
    EXPECT_NEAR(water->AREALHA, 12.2, 0.01);
    EXPECT_NEAR(water->DIAMETER, 12.2 * 2000, 1);
}

TEST_F(PropertyResults, LayersWithoutTheirStandAreCountedAllTheSame) {
    const Avd seedTrees = property.stand("1", "19", 1);
    property.stands = {seedTrees};
    EXPECT_NEAR(total(calculate(), 1, 0, volume), seedTrees.VOLHA * double(seedTrees.AREAL), 1);
}
