#include "common/records/CodeRecords.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "plan/data/property/CodeTexts.h"
#include "plan/data/property/DataModule2.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/data/property/Stands.h"
#include "platform/base/Paths.h"
#include "platform/registers/Db3.h"
#include "platform/registers/RegisterWalk.h"
#include "tests/plan/property/PropertyFixture.h"
#include "tests/support/FullDisk.h"

#include <QDir>
#include <QFileInfo>
#include <QProcess>

static QStringList textsOf(const Choices& choices) {
    QStringList texts;
    for (const Choice& choice : choices)
        texts << choice.text;
    return texts;
}

// ---- opening -------------------------------------------------------------------------------------------------------

TEST_F(PropertyTest, ANewPropertyOpensWithItsFirstStand) {
    EXPECT_EQ(plan().AvdAntal(), 1);
    EXPECT_EQ(stand().SKIFTE.number(), 0);
    EXPECT_EQ(stand().AVDNR.number(), 1);
    EXPECT_EQ(plan().TableFAST.row<Fast>().FASTIGHETSBETECKNIN.text(), "Lillskog 1:2");
    EXPECT_EQ(plan().PropertyKeyHead(), HelaNyckel(plan()).left(32));
    EXPECT_TRUE(says.said().isEmpty()) << says.said().join('\n').toStdString();
    ASSERT_EQ(FastighetsLista(home->path()).size(), 1u);
    EXPECT_EQ(FastighetsLista(home->path())[0].title, "Lillskog 1:2");
}

TEST_F(PropertyTest, AYearWithoutARowInThePropertyRegisterUsesTheLastOne) {
    plan().StangAllaReg();
    ASSERT_TRUE(Files::copy(home->filePath("Lillskog/AV22024.btr"), home->filePath("Lillskog/AV22031.btr")));
    EXPECT_TRUE(plan().OppnaAllaReg(home->path(), "Lillskog", "2031"));
    EXPECT_EQ(says.last(), "Warning: Kan inte hitta fastighetsuppgifter för år 2031");
    EXPECT_EQ(plan().TableFAST.row<Fast>().YEAR, 2024);
}

TEST_F(PropertyTest, ARegisterThatCannotBeOpenedIsNamedOnceAndNothingStaysOpen) {
    plan().StangAllaReg();
    struct {
        const char *file, *definition;
    } cases[] = {{"HISTORIK.btr", "HISTORIK"}, {"AV22024.btr", "AVD"}, {"BPOSTER2.DBF", "BPOSTER2"}};
    for (const auto& [file, definition] : cases) {
        SCOPED_TRACE(file);
        const QString path = home->filePath(QStringLiteral("Lillskog/") + file);
        const QByteArray before = *Files::readAll(path);
        ASSERT_TRUE(Files::writeAll(path, "no register"));
        says.clear();
        EXPECT_FALSE(open());
        ASSERT_EQ(says.said().size(), 1) << says.said().join('\n').toStdString();
        EXPECT_TRUE(says.last().contains(file) && says.last().contains(definition)) << says.last().toStdString();
        EXPECT_FALSE(plan().isOpen() || plan().TableFAST.isOpen() || plan().TableCUT.isOpen());
        EXPECT_EQ(*Files::readAll(path), "no register");
        ASSERT_TRUE(Files::writeAll(path, before));
    }
    EXPECT_TRUE(open());
}

TEST_F(PropertyTest, WithoutACodeRegisterItsCodesAreNumbers) {
    plan().StangAllaReg();
    ASSERT_TRUE(Files::remove(home->filePath("helpreg/tree.btr")));
    EXPECT_TRUE(open());
    ASSERT_EQ(says.said().size(), 1);
    EXPECT_TRUE(says.last().contains("TREESLAG"));
    stands().edit();
    stands().field(u"TSLKOD1").setEditText("2");
    EXPECT_EQ(stands().field(u"TSLKOD1").displayText(), "2");
}

TEST_F(PropertyTest, LookingWritesNothing) {
    const QDir folder(home->filePath("Lillskog"));
    const auto contents = [&] {
        std::map<QString, QByteArray> files;
        for (const QString& name : folder.entryList(QDir::Files))
            files[name] = *Files::readAll(folder.filePath(name));
        return files;
    };
    plan().StangAllaReg();
    const auto before = contents();
    ASSERT_TRUE(open());
    stands().edit();
    UppdateraArealAvdrag(plan());
    RecalculateAvd(plan());
    stands().post();
    plan().StangAllaReg();
    EXPECT_EQ(contents(), before);
}

// ---- codes ---------------------------------------------------------------------------------------------------------

TEST_F(PropertyTest, CodesAreShownAndTypedAsTexts) {
    struct {
        const char *field, *typed, *shown;
        int stored;
    } cases[] = {{"TSLKOD1", "gran", "Gran", 2},
                 {"CUT1", "gall", "Gallring", 2},
                 {"CUT1", "3", "Ingen åtgärd", 3},
                 {"MALKLASS", "NS", "NS", 3},
                 {"AGOSLAG", "Åkermark", "Åkermark", 4},
                 {"AVDSKIKT", "Underbestånd", "Underbestånd", 2},
                 {"VEGTYP", "", "", 0},
                 {"MAINTREETYP", "Löv", "Löv", 2}};
    stands().edit();
    for (const auto& [name, typed, shown, stored] : cases) {
        Field& field = stands().field(QString(name));
        field.setEditText(QString::fromUtf8(typed));
        EXPECT_EQ(field.asInteger(), stored) << name;
        EXPECT_EQ(field.displayText(), QString::fromUtf8(shown)) << name;
        EXPECT_TRUE(plan().choicesOf(field)) << name;
    }
    stands().field(u"TYP2").setEditText("Lägre alternativ");
    EXPECT_EQ(stands().field(u"TYP2").asText(), "L");
    EXPECT_EQ(stands().field(u"TYP2").displayText(), "Lägre alternativ");
    EXPECT_THROW(stands().field(u"TSLKOD1").setEditText("xyz"), RegisterError);
    EXPECT_THROW(stands().field(u"PRI1").setEditText("12"), RegisterError);
    EXPECT_EQ(stand().TSLKOD[0], 2);
    for (const auto& [name, unknown] : {std::pair("TSLKOD1", "44"), {"CUT1", "999"}, {"AGOSLAG", "99"}, {"HKL", "Z9"}})
        EXPECT_THROW(stands().field(QString(name)).setEditText(unknown), RegisterError) << name;
    stands().editRow<Avd>().AGOSLAG = 99; // of another system
    EXPECT_NO_THROW(stands().field(u"AGOSLAG").setEditText("99")) << "what is there may stay";
}

TEST_F(PropertyTest, ListsCarryTheCodesOfThePropertysSystem) {
    TDataModule2& codes = DataModule2();
    Table& measures = Datapaket::OppnaCutting();
    ASSERT_TRUE(measures.locate("ATGNAMN", "Gallring"));
    measures.edit();
    measures.field(u"ATGEGEN").setInteger(77);
    measures.post();

    plan().TableFAST.edit();
    plan().TableFAST.field(u"KODSYSTEM").setEditText("Egna koder");
    plan().TableFAST.post();
    EXPECT_EQ(plan().KdosystemCutFieldname(), "ATGEGEN");
    EXPECT_EQ(TextTillKod("Gallring", AtgardLista(plan())), 77);
    EXPECT_EQ(measureOf(77, plan()).measureClass, 2);
    EXPECT_EQ(AtgardKlassLista(plan())[77], 2);
    EXPECT_EQ(AtgardKostnadLista(plan())[17], 9000);
    stands().edit();
    stands().field(u"CUT1").setInteger(77);
    EXPECT_EQ(stands().field(u"CUT1").displayText(), "Gallring");
    Datapaket::StangAllaReg();
    EXPECT_FALSE(codes.KVCUT.isOpen());

    const QStringList names = textsOf(AtgardLista(plan()));
    EXPECT_EQ(names.first(), "");
    EXPECT_TRUE(std::is_sorted(names.begin() + 1, names.end(), [](const QString& a, const QString& b) {
        return QString::localeAwareCompare(a, b) < 0;
    }));
    EXPECT_EQ(textsOf(TradslagLista(DataModule1())).value(2), "Gran");
    EXPECT_EQ(textsOf(LanduseLista(DataModule1())).value(14), "Vatten");
    EXPECT_EQ(GruppkodLista(DataModule1()).back(), 4);
    EXPECT_EQ(TradslagSummaLista(DataModule1())[2], 1) << "spruce, by its code";
}

TEST(CodeTextsTest, WhatIsNoNumberIsNothing) {
    EXPECT_EQ(SafeStrToFloat(" 1,5 "), 1.5);
    EXPECT_EQ(SafeStrToFloat("x"), 0);
}

TEST_F(PropertyTest, TypedCodesAreBroughtToTheirForm) {
    struct {
        const char *site, *cutting, *siteAfter, *cuttingAfter;
        bool known;
    } cases[] = {{"t24", "s2", "T24", "S2", true}, {"224", "42", "G24", "S2", true}, {"T8", "x1", "T08", "", true},
                 {"imp", "", "IMP", "", false},    {"", "K1", "", "K1", false},      {"T", "K9", "", "", false}};
    for (const auto& [site, cutting, siteAfter, cuttingAfter, known] : cases) {
        stands().edit();
        stands().field(u"H100").setText(QString(site));
        stands().field(u"HKL").setText(QString(cutting));
        stands().field(u"AREAL").setFloat(0);
        NormaliseraAvdKoder(plan());
        EXPECT_EQ(stand().H100.text(), siteAfter) << site;
        EXPECT_EQ(stand().HKL.text(), cuttingAfter) << cutting;
        EXPECT_EQ(stand().BONITET > 0, known) << site;
        EXPECT_EQ(stand().AREAL, 1);
    }
}

// ---- stands --------------------------------------------------------------------------------------------------------

TEST_F(PropertyTest, AStandIsFoundByItsNumberWhateverItsTrakt) {
    ASSERT_TRUE(InfogaAvd({"1", "12"}, plan()));
    ASSERT_TRUE(InfogaAvd({.parcel = "1", .number = "12", .layer = "2"}, plan()));
    const QString layer = HelaNyckel(plan());
    ASSERT_TRUE(LocateAvd({"1", "12"}, plan()));
    ASSERT_TRUE(
        BytNycklar({{StandKey(HelaNyckel(plan())), StandKey(HelaNyckel(plan())).with(StandKey::TRAKT, u"7")}}, plan()));
    ASSERT_TRUE(LocateAvd({"0", "1"}, plan()));
    EXPECT_TRUE(LocateAvd({"1", "12"}, plan()));
    EXPECT_EQ(stand().TRAKT.number(), 7);
    EXPECT_FALSE(LocateAvd({"1", "13"}, plan()));
    EXPECT_EQ(stand().AVDNR.number(), 12);
    EXPECT_TRUE(FindHelaNyckel(layer, plan()));
    EXPECT_EQ(stand().AVDSKIKT.number(), 2);
    says.clear();
    EXPECT_FALSE(InfogaAvd({.parcel = "1", .number = "12", .layer = "2"}, plan()));
    EXPECT_EQ(says.last(), "Error: Det finns redan ett bestånd 12 i skifte 1 (Underbestånd).");
    EXPECT_EQ(plan().AvdAntal(), 3);
}

TEST_F(PropertyTest, AStandThatIsAnotherOneHasNoPresentValue) {
    const struct {
        const char *field, *value;
        double worth;
    } cases[] = {
        {"NOT", "Fin skog", 500}, {"ALDER", "70", 500}, {"AREAL", "3", 0}, {"VOLTOT", "40", 0}, {"AGOSLAG", "4", 0}};
    for (const auto& [field, value, worth] : cases) {
        stands().edit();
        stands().field(u"VARDENU").setFloat(500);
        stands().post(); // whatever the case before has done
        stands().edit();
        stands().field(QString(field)).setText(QString(value));
        stands().post();
        EXPECT_EQ(+stand().VARDENU, worth) << field;
        EXPECT_EQ(stands().field(u"NuvardePerHa").value().isValid(), worth > 0) << field;
    }
}

TEST_F(PropertyTest, APostStampsTheDateUnlessToldNotTo) {
    const auto change = [&](int age) {
        stands().edit();
        stands().field(u"ALDER").setInteger(age);
        stands().post();
    };
    stands().edit();
    stands().field(u"SENASTDATUM").setText({});
    plan().stampNextPost = false;
    stands().post();
    EXPECT_FALSE(stand().SENASTDATUM.date().isValid());
    change(40);
    EXPECT_EQ(stand().SENASTDATUM.date(), QDate::currentDate());
}

// A history row and a text of each stand, to see what follows it.
class KeyTest : public PropertyTest {
protected:
    void SetUp() override {
        PropertyTest::SetUp();
        for (const char* number : {"1", "2", "3"}) {
            ASSERT_TRUE(InfogaAvd({"5", number}, plan()));
            SparaFritext(0, QStringLiteral("text %1").arg(number), plan());
            plan().TableHIS.insert();
            StandKey(HelaNyckel(plan())).store(plan().TableHIS.editRecord().data());
            plan().TableHIS.field(u"NOTERING").setText(QStringLiteral("gjort %1").arg(number));
            plan().TableHIS.post();
        }
        SparaFritext(1, "Norrskiftet", plan());
    }
    StandKey key(const char* parcel, const char* number) { return keyOf({parcel, number}, plan()); }
    // "note, history" of a stand, or "none".
    QString belongings(const char* parcel, const char* number) {
        if (!FindHelaNyckel(key(parcel, number).text(), plan()))
            return "none";
        RegisterWalk history(plan().TableHIS);
        return LasFritext(0, plan()) + ", " +
               (history.find(StandKey(HelaNyckel(plan())).values()) ? history.row<Historik>().NOTERING.text()
                                                                    : QString());
    }
};

TEST_F(KeyTest, HistoryAndTextsFollowAStandToItsNewKey) {
    // Two change places, one moves on.
    ASSERT_TRUE(BytNycklar(
        {{key("5", "1"), key("5", "2")}, {key("5", "2"), key("5", "1")}, {key("5", "3"), key("6", "30")}}, plan()));
    EXPECT_EQ(belongings("5", "1"), "text 2, gjort 2");
    EXPECT_EQ(belongings("5", "2"), "text 1, gjort 1");
    EXPECT_EQ(belongings("5", "3"), "none");
    EXPECT_EQ(belongings("6", "30"), "text 3, gjort 3");
    EXPECT_EQ(LasFritext(1, plan()), "");
    // The parcel's name goes with the last stand.
    ASSERT_TRUE(BytNycklar({{key("5", "1"), key("6", "1")}, {key("5", "2"), key("6", "2")}}, plan()));
    EXPECT_EQ(belongings("6", "2"), "text 1, gjort 1");
    EXPECT_EQ(LasFritext(1, plan()), "Norrskiftet");
}

TEST_F(KeyTest, AnOlderPlanKeepsItsStandsWithWhatBelongsToThem) {
    const QString year = "2001";
    for (const char* number : {"1", "3"})
        ASSERT_TRUE(InfogaAvd({.parcel = "5", .number = number, .layer = "1"}, plan()));
    ASSERT_TRUE(Files::copy(stands().path(), FastighetsFil(AvdFilnamn(year), plan().project())));
    const StandKey layer = key("5", "1").with(StandKey::AVDSKIKT, u"1");
    for (const StandKey& gone : {key("5", "3"), key("5", "3").with(StandKey::AVDSKIKT, u"1"), layer})
        ASSERT_TRUE(RaderaBestand({gone.text()}, plan())); // there it still is
    ASSERT_TRUE(BytNycklar({{key("5", "1"), key("5", "3")}, {key("5", "2"), key("5", "1")}}, plan()));
    for (const bool older : {false, true}) {
        if (older) {
            ASSERT_TRUE(plan().OppnaAllaReg(home->path(), "Lillskog", year)) << says.last().toStdString();
        }
        EXPECT_EQ(belongings("5", "3"), "text 1, gjort 1") << older;
        EXPECT_EQ(belongings("5", "1"), "text 2, gjort 2") << older;
        EXPECT_EQ(belongings("5", "4"), older ? "text 3, gjort 3" : "none");
        QString layers;
        for (RegisterWalk walk(stands()); walk.next();)
            if (StandKey::ofRecord(walk.record()).layer() == 1)
                layers += StandKey::ofRecord(walk.record()).part(StandKey::AVDNR) + ' ';
        EXPECT_EQ(layers, older ? "3 4 " : "");
    }
}

TEST_F(KeyTest, ANumberThatAnOlderPlanHasIsTheSameStandOnlyWhenItsUserSaysSo) {
    ASSERT_TRUE(Files::copy(stands().path(), FastighetsFil(AvdFilnamn("2001"), plan().project())));
    ASSERT_TRUE(FindHelaNyckel(key("5", "2").text(), plan()));
    says.answer(Answer::No);
    EXPECT_FALSE(TaBortAktuelltBestand(false, plan()));
    EXPECT_TRUE(says.last().contains("Historik och fritexter finns kvar")) << says.last().toStdString();
    says.clear();
    ASSERT_TRUE(RaderaBestand({key("5", "2").text(), key("5", "3").text()}, plan()));
    EXPECT_TRUE(mayTakeNumber({"5", "9"}, plan()) && mayTakeNumber({"5", "1"}, plan())); // nobody's; here
    EXPECT_EQ(says.said(), QStringList());
    for (const auto& [answer, number, here] :
         {std::tuple(Answer::Cancel, "2", "none"), {Answer::Yes, "2", "text 2, gjort 2"}, {Answer::No, "3", ", "}}) {
        says.answer(answer);
        EXPECT_EQ(mayTakeNumber({"5", number}, plan()) && InfogaAvd({"5", number}, plan()), answer != Answer::Cancel);
        EXPECT_EQ(belongings("5", number), here);
    }
    ASSERT_TRUE(plan().OppnaAllaReg(home->path(), "Lillskog", "2001")) << says.last().toStdString();
    EXPECT_EQ(belongings("5", "3"), "none");
    EXPECT_EQ(belongings("5", "4"), "text 3, gjort 3");
}

TEST_F(KeyTest, ANumberIsOneStandsWhateverItsTrakt) {
    const StandKey felled = key("5", "2").with(StandKey::TRAKT, u"A7"), other = key("5", "3");
    ASSERT_TRUE(BytNycklar({{key("5", "2"), felled}}, plan()));
    ASSERT_TRUE(FindHelaNyckel(felled.text(), plan()));
    EXPECT_FALSE(InfogaAvd({"5", "3"}, plan()));
    EXPECT_TRUE(says.last().contains("finns redan")) << says.last().toStdString();
    EXPECT_FALSE(BytNycklar({{felled, other.with(StandKey::TRAKT, u"A7")}}, plan()));
    ASSERT_TRUE(FindHelaNyckel(other.text(), plan()));
    ASSERT_TRUE(InfogaAvd({.parcel = "5", .number = "2", .layer = "1"}, plan()));
    EXPECT_EQ(stand().TRAKT.text().trimmed(), "A7"); // its stand's
}

TEST_F(KeyTest, KeysStayWhenOneIsTaken) {
    const std::vector<KeyChange> taken{{key("5", "1"), key("7", "1")}, {key("5", "2"), key("5", "3")}};
    EXPECT_FALSE(BytNycklar(taken, plan()));
    EXPECT_TRUE(says.last().contains("bestånd 3 i skifte 5")) << says.last().toStdString();
    EXPECT_EQ(belongings("5", "1"), "text 1, gjort 1");
    EXPECT_EQ(belongings("7", "1"), "none");
}

#ifdef Q_OS_LINUX
// The stands are written, then the history, a longer file, finds no room.
TEST_F(KeyTest, ADiskThatFillsUpHalfwayLeavesAllStandsAndKeysAsTheyWere) {
    Table& history = plan().TableHIS;
    {
        RegisterTransaction all(history.cursor());
        for (int i = 1500; i >= 0; --i) { // the last row, at the end of the file, is of a stand that moves
            history.insert();
            key("5", i ? "2" : "3").store(history.editRecord().data());
            history.post();
        }
        ASSERT_EQ(all.commit(), RegisterStatus::Ok);
    }
    const rlim_t limit = 200000;
    ASSERT_LT(QFileInfo(stands().path()).size(), qint64(limit));
    ASSERT_GT(QFileInfo(history.path()).size(), qint64(limit));
    {
        const FullDisk full(limit);
        EXPECT_FALSE(BytNycklar({{key("5", "3"), key("5", "4")}, {key("5", "1"), key("5", "3")}}, plan()));
        EXPECT_FALSE(RaderaBestand({key("5", "3").text()}, plan()));
    }
    EXPECT_EQ(belongings("5", "1"), "text 1, gjort 1");
    EXPECT_EQ(belongings("5", "3"), "text 3, gjort 3");
    EXPECT_EQ(belongings("5", "4"), "none");
}

// As when the program dies when this year's plan is stored and not yet the older one.
TEST_F(KeyTest, AnOlderPlanThatCannotBeWrittenGetsItsNumbersWhenThePropertyIsOpened) {
    const rlim_t limit = 200000;
    const QString older = FastighetsFil(AvdFilnamn("2001"), plan().project());
    ASSERT_TRUE(Files::copy(stands().path(), older));
    {
        Register rows;
        ASSERT_EQ(rows.open(older, Avd::definition()), RegisterStatus::Ok);
        RegisterTransaction all(rows);
        QByteArray row = plan().newStand();
        for (int i = 100; i < 300; ++i) { // the stand that moves lies at the end of the file
            key("4", QByteArray::number(i).constData()).store(row.data());
            ASSERT_EQ(rows.insert(row), RegisterStatus::Ok);
        }
        ASSERT_EQ(rows.equal(0, key("5", "3").values()), RegisterStatus::Ok);
        row = rows.record();
        ASSERT_EQ(rows.remove(), RegisterStatus::Ok);
        ASSERT_EQ(rows.insert(row), RegisterStatus::Ok);
        ASSERT_EQ(all.commit(), RegisterStatus::Ok);
    }
    ASSERT_GT(QFileInfo(older).size(), qint64(limit));
    {
        const FullDisk full(limit);
        EXPECT_TRUE(BytNycklar({{key("5", "3"), key("5", "1")}, {key("5", "1"), key("5", "3")}}, plan()));
        EXPECT_TRUE(says.last().contains("nästa gång fastigheten öppnas")) << says.last().toStdString();
        EXPECT_FALSE(BytNycklar({{key("5", "2"), key("5", "9")}}, plan())); // one after another
    }
    for (const char* year : {"2024", "2001", "2001"}) { // once
        ASSERT_TRUE(plan().OppnaAllaReg(home->path(), "Lillskog", year)) << says.last().toStdString();
        EXPECT_EQ(belongings("5", "1"), "text 3, gjort 3") << year;
        EXPECT_EQ(belongings("5", "3"), "text 1, gjort 1") << year;
    }
}
#endif

TEST_F(KeyTest, ADeletedStandTakesItsLayersHistoryAndTextsAlong) {
    ASSERT_TRUE(InfogaAvd({.parcel = "5", .number = "2", .layer = "1"}, plan()));
    ASSERT_TRUE(FindHelaNyckel(key("5", "2").text(), plan()));
    says.answer(Answer::No);
    EXPECT_FALSE(TaBortAktuelltBestand(false, plan()));
    EXPECT_TRUE(says.last().contains("Bestånd 2 i skifte 5 med 1 skikt")) << says.last().toStdString();
    EXPECT_EQ(belongings("5", "2"), "text 2, gjort 2");
    says.answer(Answer::Yes);
    EXPECT_TRUE(TaBortAktuelltBestand(false, plan()));
    EXPECT_EQ(stand().AVDNR.number(), 3); // the one after it
    EXPECT_EQ(plan().AvdAntal(), 3);
    EXPECT_EQ(plan().TableHIS.recordCount(), 2);
    EXPECT_EQ(plan().TableTLG.recordCount(), 3); // two notes and the parcel's name
}

TEST(StandsTest, SpeciesRowsAreReadAloneOrTogether) {
    Avd stand = rowOf<Avd>(Avd::definition().emptyRecord());
    const int shares[] = {50, 30, 20}, diameters[] = {205, 180, 90};
    for (int i = 0; i < 3; ++i)
        stand.TSL[i] = qint16(shares[i]), stand.DIAMTSL[i] = qint16(diameters[i]), stand.GYTSL[i] = 1.5;
    stand.DIAMTSL[3] = 999;
    const int firstTwo = 128 << 1 | 128 << 2, lastTwo = 128 << 3 | 128 << 4;
    EXPECT_EQ(GetTsl(2, stand), 30);
    EXPECT_EQ(GetTsl(firstTwo, stand), 80);
    EXPECT_EQ(GetDiamTsl(firstTwo, stand), 192);
    EXPECT_EQ(GetDiamTsl(lastTwo, stand), 90); // a row without a share does not count
    EXPECT_EQ(GetGyTsl(firstTwo, stand), 3);
    for (const int nothing : {0, 7, 1 << 14})
        EXPECT_EQ(GetTsl(nothing, stand), 0);
}

TEST_F(PropertyTest, DeductionsInPercentFollowTheArea) {
    stands().edit();
    stands().field(u"AREAL").setFloat(20);
    stands().field(u"AREALAVDRAG1HAPROC").setFloat(10);
    stands().field(u"HAPROC1").setBoolean(true);
    stands().field(u"AREALAVDRAG2HAPROC").setFloat(0.5);
    UppdateraArealAvdrag(plan());
    EXPECT_EQ(stands().field(u"ArealSmaAvdrag").asFloat(), 2.5);
    EXPECT_EQ(stands().field(u"ArealProduktiv").displayText(), "17,5");
}

// ---- texts, lists, settings ----------------------------------------------------------------------------------------

TEST_F(PropertyTest, TextsBelongToStandParcelOrProperty) {
    ASSERT_TRUE(InfogaAvd({"1", "1"}, plan()));
    EXPECT_TRUE(SparaFritext(0, "{\\rtf1 min not}", plan()) && SparaFritext(1, "Hemskiftet", plan()) &&
                SparaFritext(24, "Allmänt", plan()));
    ASSERT_TRUE(InfogaAvd({"1", "2"}, plan()));
    EXPECT_EQ(LasFritext(0, plan()), "");
    EXPECT_EQ(LasFritext(1, plan()), "Hemskiftet");
    ASSERT_TRUE(LocateAvd({"0", "1"}, plan()));
    EXPECT_EQ(LasFritext(1, plan()), "");
    EXPECT_EQ(LasFritext(24, plan()), "Allmänt");
    EXPECT_TRUE(SparaFritext(24, "", plan()));
    EXPECT_EQ(plan().TableTLG.recordCount(), 2);
    EXPECT_FALSE(SparaFritext(0, QString(40000, 'x'), plan()));
    EXPECT_EQ(LasFritext(0, plan()), "");
}

TEST_F(PropertyTest, AChosenPropertyBecomesTheActiveOneWithItsYears) {
    Files::copy(home->filePath("Lillskog/AV22024.btr"), home->filePath("Lillskog/AV22019.btr"));
    QString error;
    EXPECT_TRUE(PropertyMaker::create({.projectFolder = home->path(), .name = "Storskog", .year = 2020}, &error));
    PropertyChoice choice = BytaFastig(home->path(), "LILLSKOG", "2019");
    EXPECT_EQ(choice.years, (QStringList{"2019", "2024"}));
    EXPECT_EQ(activeProject().property, "Lillskog");
    EXPECT_EQ(activeProject().year, "2019");
    choice = BytaFastig(home->path(), "Storskog", "2019");
    EXPECT_EQ(activeProject().year, "2020");
    choice = BytaFastig(home->path(), "Borta");
    EXPECT_EQ(choice.properties.size(), 2u);
    EXPECT_TRUE(choice.years.isEmpty() && activeProject().property.isEmpty() && activeProject().year.isEmpty());
    choice = ValjProjekt(home->path()); // nothing was open here yet
    EXPECT_EQ(activeProject().property + activeProject().year, "Lillskog2024");
    EXPECT_EQ(SokPlanar(home->path(), "Lillskog"), 2024);
    EXPECT_EQ(SokPlanar(home->path(), "../" + QDir(home->path()).dirName() + "/Lillskog"), 0);
}

TEST_F(PropertyTest, APropertyIsMadeWholeOrNotAtAll) {
    QString error;
    const auto refused = [&](const NewProperty& property) {
        error.clear();
        return !PropertyMaker::create(property, &error) && !error.isEmpty();
    };
    const QByteArray before = *Files::readAll(home->filePath("Lillskog/FAST2.btr"));
    EXPECT_TRUE(refused({.projectFolder = home->path(), .name = "Lillskog", .year = 2025}));
    EXPECT_EQ(*Files::readAll(home->filePath("Lillskog/FAST2.btr")), before);
    EXPECT_TRUE(refused({.projectFolder = home->path(), .name = "..", .year = 2025}));
    EXPECT_TRUE(refused({.projectFolder = home->path(), .name = "Ny", .year = 24}));
    for (const char* folder : {"Skog; 2024", "Marković"}) { // could not be opened again
        EXPECT_TRUE(refused({.projectFolder = home->filePath(folder), .name = "Ny", .year = 2024})) << folder;
        EXPECT_FALSE(QDir(home->filePath(folder)).exists());
    }
    Files::remove(home->filePath("FASTIG.LST"));
    QDir(home->path()).mkdir("FASTIG.LST"); // in the way of the list
    EXPECT_TRUE(refused({.projectFolder = home->path(), .name = "Ny", .year = 2024}));
    EXPECT_FALSE(QDir(home->filePath("Ny")).exists());

    // What a program left that was killed while it made one is in nobody's way, nor is a map.
    ASSERT_TRUE(QDir(home->path()).rmdir("FASTIG.LST"));
    for (const char* file : {"Ny~TMP/AV22024.btr", "Ny/Ny0000"})
        ASSERT_TRUE(Files::makeFolder(QFileInfo(home->filePath(file)).path()) &&
                    Files::writeAll(home->filePath(file), "half"));
    EXPECT_TRUE(PropertyMaker::create({.projectFolder = home->path(), .name = "Ny", .year = 2024}, &error))
        << error.toStdString();
    EXPECT_TRUE(plan().OppnaAllaReg(home->path(), "Ny", "2024")) << says.last().toStdString();
    EXPECT_FALSE(QDir(home->filePath("Ny~TMP")).exists());
}

TEST_F(PropertyTest, APropertysNameIsWhatPeopleCallIt) {
    QString error;
    ASSERT_TRUE(PropertyMaker::create({.projectFolder = home->path(), .name = "Stora Åsen 2:7", .year = 2024}, &error))
        << error.toStdString();
    const auto listed = [&](const QString& name) {
        QString title = "(not listed)";
        for (const PropertyLine& property : FastighetsLista(home->path()))
            if (property.name == name)
                title = property.title;
        return title;
    };
    EXPECT_EQ(listed("Stora Åsen 2-7"), "Stora Åsen 2:7");
    ASSERT_TRUE(plan().OppnaAllaReg(home->path(), "Stora Åsen 2-7", "2024"));
    EXPECT_EQ(plan().TableFAST.row<Fast>().DRIVENHET.text(), "Stora Åsen 2:7"); // in windows and on paper

    // Copied or unpacked there, without the project's list.
    ASSERT_TRUE(Files::copyInto(home->filePath("Stora Åsen 2-7"), home->filePath("Kopia")));
    ASSERT_TRUE(Files::remove(home->filePath("FASTIG.LST")));
    EXPECT_EQ(listed("Kopia"), "Stora Åsen 2:7");
    ASSERT_TRUE(Files::writeAll(home->filePath("Kopia/fastig.inf"), "Gammal ; Lillhult 1:1\r\n"));
    EXPECT_EQ(listed("Kopia"), "Lillhult 1:1");
    EXPECT_EQ(listed("Lillskog"), "Lillskog 1:2");
    EXPECT_EQ(FastighetsLista(home->path()).size(), 3u);

    ASSERT_TRUE(PropertyMaker::create({.projectFolder = home->path(), .name = "Markovićs 1:5", .year = 2024}, &error));
    EXPECT_EQ(listed("Markovics 1-5"), "Markovics 1:5");
    EXPECT_TRUE(plan().OppnaAllaReg(home->path(), "Markovics 1-5", "2024")) << "its folder is called the same";
}

TEST_F(PropertyTest, GsydefMakesAPropertyThatTakesItsFirstStand) {
    const auto gsydef = [&](QStringList arguments) {
        QProcess program;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("GRANSYN_HOME", home->path());
        program.setProcessEnvironment(environment);
        program.start(TestSupport::installationFolder() + "/gsydef", arguments);
        program.waitForFinished();
        return program.exitCode();
    };
    const QString project = home->filePath("Södra");
    QStringList arguments{"--project", project, "--property", "Åkerby", "--year", "2026"};
    EXPECT_EQ(gsydef(arguments), 1) << "without a county its yields would be the north's";
    EXPECT_EQ(gsydef(arguments + QStringList{"--county", "99"}), 1);
    EXPECT_FALSE(QDir(project).exists());
    arguments << "--county"
              << "7";
    EXPECT_EQ(gsydef(arguments), 0);
    EXPECT_EQ(gsydef(arguments), 1); // it is there
    EXPECT_EQ(gsydef({"--year", "2026"}), 2);
    ASSERT_TRUE(plan().OppnaAllaReg(project, "Åkerby", "2026"));
    EXPECT_TRUE(InfogaAvd({"1", "1"}, plan()));
    EXPECT_EQ(plan().AvdAntal(), 2);
}

TEST_F(PropertyTest, APropertyMayHaveItsOwnCodes) {
    EXPECT_TRUE(EgetKodregister(CodeRegister::BESKRIV, true, plan()));
    EXPECT_TRUE(HarEgetKodregister(CodeRegister::BESKRIV, plan()));
    Table& descriptions = Datapaket::OppnaBeskrivning();
    descriptions.edit();
    descriptions.field(u"BESKRTXT").setText(u"Egen text");
    descriptions.post();
    EXPECT_TRUE(textsOf(BeskrivningLista(plan())).contains("Egen text"));
    ASSERT_TRUE(open()); // remembered
    EXPECT_TRUE(textsOf(BeskrivningLista(plan())).contains("Egen text"));
    EXPECT_TRUE(EgetKodregister(CodeRegister::BESKRIV, false, plan()));
    EXPECT_FALSE(textsOf(BeskrivningLista(plan())).contains("Egen text"));
    says.answer(Answer::Yes); // keep the copy that is there
    EXPECT_TRUE(EgetKodregister(CodeRegister::BESKRIV, true, plan()));
    EXPECT_TRUE(textsOf(BeskrivningLista(plan())).contains("Egen text"));
}

TEST_F(PropertyTest, ACalculationHasTodaysCodesAndARunThoseItBeganWith) {
    const CalculationBasis run = plan().basis();
    const auto yieldBy = [&](const CalculationBasis& basis) {
        Avd stand = rowOf<Avd>(plan().newStand());
        stand.H100.set(QStringLiteral("T24"));
        basis.calculate(stand);
        return float(stand.BONITET);
    };
    const float before = yieldBy(run);
    Table& sites = Datapaket::OppnaBonitet(); // as its window does
    ASSERT_TRUE(sites.locate("H100", "T24"));
    sites.edit();
    for (const char16_t* group : {u"BONITET1", u"BONITET2", u"BONITET3"})
        sites.field(group).setFloat(before + 1);
    sites.post();
    EXPECT_FLOAT_EQ(yieldBy(plan().basis()), before + 1);
    EXPECT_EQ(yieldBy(run), before);

    plan().TableFAST.edit();
    plan().TableFAST.editRow<Fast>().LANKOD = 25; // half written
    EXPECT_EQ(plan().basis().property.LANKOD, run.property.LANKOD);
    plan().TableFAST.cancel();
}

TEST_F(PropertyTest, ACodeRegisterIsThePropertysOwnElseTheChosenOneElseTheProgram) {
    const auto used = [&](CodeRegister number) {
        return QDir(home->path()).relativeFilePath(CodeRegisters::fileFor(number, home->path(), "Lillskog"));
    };
    const auto write = [&](const char* path, const QByteArray& text) { Files::writeAll(home->filePath(path), text); };
    EXPECT_EQ(used(CodeRegister::SORTIM), "helpreg/sorti.btr");
    write("helpreg.ini", "[default]\r\nSORTIM=Billigt\r\n[SORTIM]\r\nBilligt=billigt.btr\r\n");
    EXPECT_EQ(used(CodeRegister::SORTIM), "helpreg/billigt.btr");
    EXPECT_EQ(used(CodeRegister::RESURS), "helpreg/resurs.btr");
    for (const auto& [file, expected] :
         {std::pair("egen.btr", "Lillskog/egen.btr"), {"../egen.btr", "helpreg/billigt.btr"}}) {
        write("Lillskog/helpreg.ini", QByteArray("[SORTIM]\r\nstandard=") + file + "\r\n");
        EXPECT_EQ(used(CodeRegister::SORTIM), expected);
    }
}

TEST_F(PropertyTest, SettingsLieBesideTheProperty) {
    activeProject() = plan().project();
    EXPECT_EQ(TemaLegendStorlek(plan()), 2);
    plan().TableFAST.edit();
    plan().TableFAST.field(u"BEREKFLAGG").setText(QString(26, u'0') + u'4');
    plan().TableFAST.post();
    EXPECT_EQ(TemaLegendStorlek(plan()), 4);
    SetVegetationZone("Boreonemoral");
    EXPECT_EQ(VegetationZone(), "Boreonemoral");
    EXPECT_EQ(LasNaturvarden(), QStringList{""}); // no file
    Files::writeAll(home->filePath("naturevalues.xml"), "<a><table name='nature_values' vegetational_zone='Nemoral'/>"
                                                        "<table name='nature_values' vegetational_zone='Boreal'/></a>");
    EXPECT_EQ(LasNaturvarden(), (QStringList{"", "Boreal", "Nemoral"}));
    EXPECT_TRUE(says.said().isEmpty());
    Files::writeAll(home->filePath("naturevalues.xml"), "<a><table");
    LasNaturvarden();
    EXPECT_TRUE(says.last().startsWith("Error: Något gick fel vid inläsning av naturvärden"));
}

TEST_F(PropertyTest, BudgetItemsLieInTheirFileAtOnce) {
    Table& items = plan().TableBPOSTER;
    for (const char* text : {"Arrende", "Körväg åäö"}) {
        items.insert();
        items.field(u"TEXT").setText(QString::fromUtf8(text));
        items.field(u"NETTOFAST").setFloat(-1234.5);
        items.post();
    }
    items.first();
    items.remove();
    RDb3File file;
    ASSERT_TRUE(file.open(home->filePath("Lillskog/BPOSTER2.DBF"), true));
    ASSERT_EQ(file.recordCount(), 1);
    ASSERT_TRUE(file.goTo(0));
    EXPECT_EQ(file.value("TEXT").toString().trimmed(), "Körväg åäö");
    EXPECT_EQ(file.value("NETTOFAST").toDouble(), -1234.5);
    ASSERT_TRUE(open());
    EXPECT_EQ(items.recordCount(), 1);
    EXPECT_EQ(items.field(u"TEXT").asText(), "Körväg åäö");
}

TEST_F(PropertyTest, TwoPlannersKeepEachOthersBudgetItems) {
    TDataModule1 colleague;
    ASSERT_TRUE(colleague.OppnaAllaReg(home->path(), "Lillskog", plan().project().year));
    const auto add = [](TDataModule1& who, const char* text, double hectares) {
        who.TableBPOSTER.insert();
        who.TableBPOSTER.field(u"TEXT").setText(QString::fromUtf8(text));
        who.TableBPOSTER.field(u"AREAL").setFloat(hectares);
        who.TableBPOSTER.post();
    };
    const auto seenBy = [](TDataModule1& who) {
        QStringList texts;
        for (RegisterWalk walk(who.TableBPOSTER); walk.next();)
            texts << walk.row<Assets>().TEXT.text();
        texts.sort();
        return texts.join(u' ');
    };
    add(plan(), "Arrende", 1.23456);
    add(colleague, "Jakt", 2.34567);
    EXPECT_EQ(seenBy(colleague), "Arrende Jakt");
    add(plan(), "Grus", 0);
    plan().TableBPOSTER.locate("TEXT", "Arrende");
    plan().TableBPOSTER.edit();
    plan().TableBPOSTER.field(u"TEXT").setText(u"Bete");
    plan().TableBPOSTER.post();
    EXPECT_EQ(plan().TableBPOSTER.field(u"TEXT").asText(), "Bete");
    colleague.TableBPOSTER.locate("TEXT", "Jakt");
    colleague.TableBPOSTER.remove();
    colleague.catchUp();
    plan().catchUp();
    EXPECT_EQ(seenBy(colleague), "Bete Grus");
    EXPECT_EQ(seenBy(plan()), "Bete Grus");
    EXPECT_FALSE(QFile::exists(home->filePath("Lillskog/BPOSTER2.LCK")));
}

TEST_F(PropertyTest, SessionsTakeTurns) {
    QString error;
    ASSERT_TRUE(PropertyMaker::create({.projectFolder = home->path(), .name = "Storskog", .year = 2020}, &error));
    PlanSession& first = PlanApp::current();
    first.project = first.data.project();
    BytaFastig(home->path(), "Storskog");
    PlanSession& second = PlanApp::take();
    ASSERT_TRUE(second.data.OppnaAllaReg(home->path(), "Storskog", "2020"));
    QObject listener;
    int changes = 0;
    PlanApp::onChange(&listener, [&] { ++changes; });
    PlanApp::activate(first);
    EXPECT_EQ(activeProject().property, "Lillskog");
    EXPECT_EQ(&DataModule1(), &first.data);
    EXPECT_EQ(changes, 1);
    PlanApp::giveBack(second);
    EXPECT_TRUE(first.data.isOpen());
    EXPECT_EQ(&PlanApp::take(), &second); // used again
    PlanApp::giveBack(second);
    PlanApp::activate(first);
}
