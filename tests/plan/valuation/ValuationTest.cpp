#include "plan/valuation/engine/MVSupp.h"
#include "plan/valuation/engine/RunValuation.h"
#include "tests/plan/valuation/Valued.h"

#include <cmath>
#include <limits>

using testing::HasSubstr;

// What a forester would say of this forest, within a fifth; at a higher interest no stand is worth more.
TEST_F(Valued, TheForestIsWorthWhatForestersSay) {
    std::map<QString, double> before;
    const std::pair<double, double> cases[] = {{2, 17.7e6}, {3, 12.6e6}, {5, 8.4e6}};
    for (const auto& [interest, expected] : cases) {
        settings.interest = interest;
        ASSERT_TRUE(value());
        EXPECT_EQ(errors, QStringList());
        EXPECT_NEAR(sum() / expected, 1, 0.2) << interest;
        for (const auto& [stand, kronor] : values())
            if (!before.empty()) {
                EXPECT_LE(kronor, before[stand]) << interest << ' ' << stand.toStdString();
            }
        before = values();
    }
    settings.interest = 3;
    value();
    const struct {
        const char* stand;
        double least, most; // kronor per hectare
    } perHectare[] = {{"2/2.0", 150e3, 230e3}, {"1/1.0", 150e3, 220e3}, {"1/3.0", 60e3, 160e3},
                      {"2/6.0", 60e3, 160e3},  {"1/22.0", 24e3, 75e3},  {"1/8.0", 10e3, 19e3}};
    for (const auto& [stand, least, most] : perHectare) {
        ASSERT_TRUE(
            LocateAvd({QString(stand).section('/', 0, 0), QString(stand).section('/', 1).section('.', 0, 0)}, plan()));
        const double worth = values()[stand] / StandAreas::productive(stands().row<Avd>());
        EXPECT_GE(worth, least) << stand;
        EXPECT_LE(worth, most) << stand;
    }
}

TEST_F(Valued, TheForestsNetIsTheSumOfItsStandsAndNothingElseInThemChanges) {
    std::vector<QByteArray> before;
    for (RegisterWalk walk(stands()); walk.next();)
        before.push_back(walk.record().toByteArray());
    settings.interest = 4, settings.costPerHectare = -100, settings.costPerM3sk = -5;
    ASSERT_TRUE(value());
    size_t at = 0;
    for (RegisterWalk walk(stands()); walk.next(); ++at) {
        Avd was = rowOf<Avd>(before[at]);
        was.VARDENU = walk.row<Avd>().VARDENU;
        EXPECT_EQ(memcmp(&was, walk.record().data(), sizeof was), 0) << at;
    }
    ASSERT_FALSE(rows(0, 1).empty());
    const Resvarde forest = rows(0, 1).front(); // before the other values
    EXPECT_NEAR(net(forest), sum(), 10) << "floats hold seven digits";
    EXPECT_LT(+forest.KOSTALLM, -100 * 141 * 10);
    double stand = 0;
    for (const Resvarde& row : rows(0, 3))
        stand += net(row);
    EXPECT_NEAR(stand, sum(), 50);
    EXPECT_NEAR(forest.AREAL, 141.5, 0.1) << "layers lie over other stands";

    // Land uses and value types have their rows, too.
    std::map<QString, double> others;
    for (const Resvarde& row : rows(0, 1))
        others[row.LABEL1.text()] = net(row);
    EXPECT_NEAR(others["Jaktarrende"], 167.9 * 2500, 1);
    EXPECT_EQ(others["Torpet Lyckan"], 650000);
    EXPECT_GT(others["Åkermark"], 1e6);
}

// One final felling, worked out by hand: seed trees are felled once and leave no generation of their own.
TEST_F(Valued, AStandIsWorthItsFellingsLessItsWorkDiscounted) {
    const char* stand = "1/19.1";
    ASSERT_TRUE(LocateAvd({"1", "19", "0", "1"}, plan()));
    const int age = stands().row<Avd>().ALDER;
    for (const int wait : {0, 7}) {
        ManagementTemplate one;
        one.add("T22", {.age = 1, .code = 15, .measureClass = 6, .cost = -3000});
        one.add("T22",
                {.age = age + wait, .code = 1, .measureClass = 3, .withdrawal = 1, .revenue = 500, .cost = -100});
        value(one);
        double felled = 0;
        for (const Resvarde& row : rows(0, 3))
            felled += row.LABEL1.text().endsWith(u"0 1") && row.LABEL1.text().contains(u"19") ? row.UTTAG : 0;
        EXPECT_GT(felled, 250);
        EXPECT_NEAR(values()[stand], felled * 400 / std::pow(1.03, wait), 1) << wait;
    }
}

// To the growth model a cleaned stand is a thinned one.
TEST_F(Valued, PineGrowsAfterACleaningAsAfterAThinning) {
    std::vector<double> felled;
    for (const PlannedMeasure& measure :
         {PlannedMeasure{.age = 41, .code = 23, .measureClass = 12, .stems = 9000},
          PlannedMeasure{.age = 41, .code = 2, .measureClass = 2, .withdrawal = 1e-6}}) {
        ManagementTemplate pine; // neither takes a tree
        pine.add("T22", {.age = 1, .code = 15, .measureClass = 6, .stems = 2000});
        pine.add("T22", measure);
        pine.add("T22", {.age = 90, .code = 1, .measureClass = 3, .withdrawal = 1});
        value(pine);
        felled.push_back(0);
        for (const Resvarde& row : rows(0, 3))
            felled.back() += row.LABEL1.text().endsWith(u"27 0 0") ? row.UTTAG : 0;
    }
    EXPECT_GT(felled[0], 200);
    EXPECT_NEAR(felled[0] / felled[1], 1, 0.01);
}

// A shelterwood's years are gone through twice, first with the old trees and then with the new ones.
TEST_F(Valued, GeneralCostsComeOnceAYearAlsoAfterAShelterwood) {
    ASSERT_TRUE(LocateAvd({"2", "2"}, plan()));
    const Avd stand = stands().row<Avd>();
    ManagementTemplate shelter;
    const QString site = stand.H100.text();
    shelter.add(site, {.age = 1, .code = 15, .measureClass = 6, .stems = 2000});
    shelter.add(site, {.age = stand.ALDER + 3, .code = 6, .measureClass = 3, .withdrawal = 0.6});
    shelter.add(site, {.age = stand.ALDER + 13, .code = 1, .measureClass = 3, .withdrawal = 1});
    stands().setFilter([](QByteArrayView record) {
        return rowOf<Avd>(record).SKIFTE.number() == 2 && rowOf<Avd>(record).AVDNR.number() == 2;
    });
    stands().setFiltered(true);
    settings.youngStep = settings.laterStep = 1, settings.costPerHectare = -100;
    value(shelter);
    std::map<int, double> charged;
    for (const Resvarde& row : rows(1, 0))
        charged[row.NR] += row.KOSTALLM;
    EXPECT_EQ(charged.size(), 30U);
    for (const auto& [year, kronor] : charged)
        EXPECT_NEAR(kronor, -100 * StandAreas::productive(stand), 3) << year;
}

TEST_F(Valued, TheWaysToPriceIncomeAgreeForMatureSpruce) {
    using Income = ValuationSettings::Income;
    value();
    const double byTemplate = values()["2/2.0"];
    for (const Income income : {Income::Calculation, Income::Exchange, Income::FixedPrice}) {
        settings.income = income;
        value();
        EXPECT_NEAR(values()["2/2.0"] / byTemplate, 1, 0.1) << int(income);
        if (income == Income::FixedPrice)
            continue;
        double timber = 0, earned = 0;
        for (const Resvarde& row : rows(1, 1))
            timber += row.INKOMST;
        for (const Resvarde& row : rows(1, 3))
            earned += row.INKOMST;
        EXPECT_NEAR(timber / earned, 1, 0.01) << "assortments show where the money comes from";
    }
    settings.cost = ValuationSettings::Cost::Calculation;
    value();
    EXPECT_GT(rows(1, 2).size(), 3U) << "machines and people";
}

TEST_F(Valued, TheFirstTenYearsFollowThePlanWhenAsked) {
    // 1/18 is 54 years old: the template thins it at 69, its own plan within five years.
    const auto felledAt = [&](int measureClass) {
        std::map<int, double> felled;
        for (const Resvarde& row : rows(1, 3))
            if (row.OPTION == measureClass)
                felled[row.NR] += row.UTTAG;
        return felled;
    };
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).AVDNR.number() == 18; });
    stands().setFiltered(true);
    settings.youngStep = 1;
    value();
    EXPECT_EQ(felledAt(2)[4], 0);
    settings.planProposal = true;
    value();
    const double area = StandAreas::productive(stands().row<Avd>());
    EXPECT_NEAR(felledAt(2)[4], area * 0.28 * 210, area * 15);
    for (const Resvarde& row : rows(1, 3))
        if (row.OPTION == 2 && row.NR == 4) {
            EXPECT_GT(net(row), 0);
        }
    // What a projection has left overdue is carried out at once, or not at all.
    change("1", "18", [](Avd& stand) { stand.PRI[0] = -1; });
    for (const bool overdue : {false, true}) {
        settings.overdueMeasures = overdue;
        value();
        EXPECT_EQ(felledAt(2)[0] > 0, overdue);
    }
}

// Land that the plan leaves bare is planted all the same, and planned planting waits for the felling.
TEST_F(Valued, APlannedFellingIsFollowedByANewForest) {
    settings.planProposal = true;
    value();
    const double planted = values()["2/2.0"];
    for (const int withdrawal : {95, 80}) { // seed trees and high stumps stay
        change("2", "2", [=](Avd& stand) { stand.UTGP[0] = qint16(withdrawal); });
        value();
        EXPECT_EQ(values()["2/2.0"], planted);
    }
    change("2", "2", [](Avd& stand) { stand.UTGP[0] = 100; });
    change("2", "2", [](Avd& stand) { stand.CUT[1] = 0; });
    value();
    EXPECT_NEAR(values()["2/2.0"] / planted, 1, 0.1);
    // Nothing is planted under old trees because their felling is overdue.
    change("2", "2", [](Avd& stand) { stand.PRI[0] = -1; });
    value();
    const double standing = values()["2/2.0"];
    change("2", "2", [](Avd& stand) { stand.CUT[1] = 37, stand.PRI[1] = 1; });
    value();
    EXPECT_EQ(values()["2/2.0"], standing);
    // A thinning at the age of the template's final felling only puts that off.
    const double felledNow = values()["1/1.0"];
    change("1", "1", [](Avd& stand) { stand.ALDER = 80, stand.CUT[0] = 2, stand.UTGP[0] = 20, stand.CUT[1] = 0; });
    errors.clear();
    value();
    EXPECT_FALSE(errors.join('\n').contains("Slutavverkning sker inte"));
    EXPECT_NEAR(values()["1/1.0"] / felledNow, 0.9, 0.15);
    change("2", "2", [](Avd& stand) { stand.CUT[0] = 77; });
    value();
    EXPECT_THAT(errors.join('\n').toStdString(), HasSubstr("2/2: Åtgärd nummer 1.0 (77"));
}

TEST_F(Valued, PlantsInTheGapsOfAnOldForestAreNotAsOldAsIt) {
    settings.planProposal = true;
    change("2", "2", [](Avd& stand) { stand.CUT[0] = 11, stand.UTGP[0] = 20, stand.CUT[1] = 0; });
    value();
    const double open = values()["2/2.0"];
    change("2", "2", [](Avd& stand) { stand.CUT[1] = 17; });
    value();
    EXPECT_NEAR(values()["2/2.0"] / open, 1, 0.1);
}

TEST_F(Valued, AStandThatCannotBeValuedCostsTheOthersNothing) {
    value();
    const std::map<QString, double> good = values();
    const struct {
        const char* number;
        void (*spoil)(Avd&);
        const char* says; // null: valued as far as it goes
    } cases[] = {
        {"1", [](Avd& s) { s.H100.set(u"T"); }, "bonitet finns inte med i skötselmallen"},
        {"2", [](Avd& s) { s.AREAL = std::numeric_limits<float>::quiet_NaN(); }, "inte är tal"},
        {"3", [](Avd& s) { s.TSLKOD[0] = s.TSLKOD[1] = s.TSLKOD[2] = 15; }, "Contorta"},
        {"4", [](Avd& s) { s.ALDER = 400; }, nullptr},
        {"6", [](Avd& s) { s.AREAL = 0; }, nullptr},
        {"9", [](Avd& s) { s.TSL[0] = 90; }, nullptr},
        {"17", [](Avd& s) { s.VOLHA = 0, s.VOLTOT = 0, s.GYTA = 0; }, nullptr},
    };
    for (const auto& c : cases)
        change("1", c.number, c.spoil);
    EXPECT_TRUE(value());
    std::map<QString, double> now = values();
    QStringList expected;
    for (const auto& c : cases) {
        const QString name = QStringLiteral("1/%1.0").arg(c.number);
        if (c.says) {
            EXPECT_EQ(now[name], good.at(name)) << "it keeps its value";
            EXPECT_EQ(errors.filter(QStringLiteral("1/%1: ").arg(c.number)).filter(QString::fromUtf8(c.says)).size(), 1)
                << errors.join('\n').toStdString();
        } else {
            EXPECT_TRUE(std::isfinite(now[name])) << c.number;
        }
        now[name] = good.at(name);
    }
    EXPECT_EQ(errors.size(), 3);
    EXPECT_EQ(rows(2, 0).size(), 3U) << "for the valuation on paper";
    EXPECT_EQ(now, good);

    errors.clear();
    value(ManagementTemplate());
    EXPECT_EQ(errors.filter("finns inte med").size() + errors.filter("inte är tal").size(), 31) << "an empty template";
}

TEST_F(Valued, AStoppedRunStoresWhatItHas) {
    settings.interest = 2; // the sample was valued at 3
    const std::map<QString, double> before = values();
    says.cancelAfter(5);
    EXPECT_FALSE(value());
    const std::map<QString, double> after = values();
    EXPECT_NE(after.at("1/1.0"), before.at("1/1.0"));
    EXPECT_EQ(after.at("2/7.0"), before.at("2/7.0"));
    double stored = 0;
    for (const Resvarde& row : rows(0, 3))
        stored += net(row);
    EXPECT_NEAR(net(rows(0, 1).front()), stored, 5);
    EXPECT_LT(rows(0, 3).size(), 20U);
}

TEST_F(Valued, AnotherProgramsWorkStaysAndItsLockStopsTheRun) {
    // A stand that somebody changes meanwhile keeps the change and gets its value.
    settings.interest = 2;
    bool changed = false;
    says.cancelAfter(1000); // lets events through at every step
    setEventPump([&] {
        if (!std::exchange(changed, true))
            change("1", "1", [](Avd& stand) { stand.NOT.set(u"Ny notering"); });
    });
    const double before = values()["1/1.0"];
    EXPECT_TRUE(value());
    setEventPump({});
    ASSERT_TRUE(LocateAvd({"1", "1"}, DataModule1()));
    EXPECT_EQ(stands().row<Avd>().NOT.text(), "Ny notering");
    EXPECT_NE(values()["1/1.0"], before);

    // A result that cannot be written costs nobody an hour of waiting, and no former result.
    const std::map<QString, double> held = values();
    const size_t rowsBefore = rows(0, 3).size();
    settings.interest = 5;
    QFile::setPermissions(file("resvarde.btr"), QFile::ReadOwner);
    QFile::remove(file("mvparams.btr"));
    QDir().mkdir(file("mvparams.btr")); // in the way
    EXPECT_THROW(value(), RegisterError);
    EXPECT_EQ(values(), held);
    EXPECT_EQ(rows(0, 3).size(), rowsBefore);
}

// Without them the forest would have a value, too, and a wrong one.
TEST_F(Valued, ARunNamesWhatItsChoicesNeedAndIsNotThere) {
    const std::map<QString, double> before = values();
    const size_t rowsBefore = rows(0, 3).size();
    const QString none = home->filePath("tom.um"), nothing = home->filePath("tom.sm");
    ASSERT_TRUE(MVData::SkapaMall(nothing));
    using Income = ValuationSettings::Income;
    const struct {
        Income income;
        QString measures, shares;
        Table* closed;
        const char* named;
    } cases[] = {
        {Income::Exchange, home->filePath("default.sm"), none, nullptr, "tom.um"},
        {Income::Template, nothing, none, nullptr, "tom.sm"},
        {Income::Exchange, home->filePath("default.sm"), home->filePath("default.um"), &plan().TableSORTI, "sorti.btr"},
        {Income::Template, home->filePath("default.sm"), none, &plan().TableCUT, "cutting.btr"}};
    for (const auto& c : cases) {
        says.clear();
        settings.income = c.income;
        MVData::filer() = {c.measures, c.shares, home->filePath("default.mv")};
        exchange.read(c.shares, plan());
        if (c.closed)
            c.closed->close();
        EXPECT_FALSE(RunValuation(plan(), settings, exchange).stored) << c.named;
        EXPECT_TRUE(says.last().contains(c.named)) << says.last().toStdString();
        if (c.closed)
            c.closed->open();
        EXPECT_EQ(values(), before) << c.named;
        EXPECT_EQ(rows(0, 3).size(), rowsBefore) << c.named;
    }

    // A species that the template forgets is named beside the number.
    exchange.read(home->filePath("default.um"), plan());
    settings.income = Income::Exchange;
    EXPECT_TRUE(value());
    EXPECT_EQ(errors, QStringList());
    for (ExchangeAssortment& assortment : exchange.species[1].assortments)
        assortment.shares = {};
    EXPECT_TRUE(value());
    EXPECT_EQ(errors.filter("Gran: ").size(), 1) << errors.join('\n').toStdString();
}

TEST(SiteIndex, EachLetterHasItsOwnFormula) {
    TPmmYta site{};
    site.latitud = 57.2, site.altitud = 225, site.ogr = 1, site.klimatzon = 3;
    const struct {
        const char* h100;
        double pine, spruce;
        int years;
    } cases[] = {{"T24", 240, 0, 8},
                 {"G13", 0, 130, 15},
                 {"B20", (200 + 21.1) / 0.736, (200 - 75.8) / 0.382, 10},
                 {"E24", 240, 240, 8},
                 {"F28", 0, 0.4303 * 280 + 210.1, 8},
                 {"S28", 280, 280, 0},
                 {"T40", 400, 0, 7}};
    for (const auto& c : cases) {
        if (c.pine > 0) {
            EXPECT_NEAR(MVSupp::pineIndex(c.h100, site), c.pine, 1e-9) << c.h100;
        }
        if (c.spruce > 0) {
            EXPECT_NEAR(MVSupp::spruceIndex(c.h100, site), c.spruce, 1e-9) << c.h100;
        }
        EXPECT_EQ(MVSupp::TabellBrosthojd(c.h100), c.years) << c.h100;
    }
    EXPECT_NEAR(MVSupp::spruceIndex("T24", site), 260, 25) << "better ground for spruce";
    EXPECT_EQ(MVSupp::pineIndex("T08", site), 120) << "the regressions begin at 12 metres";
    site.latitud = 0;
    EXPECT_EQ(MVSupp::spruceIndex("T24", site), 240);
}
