#include "platform/base/Files.h"
#include "plan/data/property/PropertyFiles.h"
#include "plan/valuation/data/Protocol.h"
#include "plan/valuation/data/TdbMV.h"
#include "plan/valuation/engine/RunValuation.h"
#include "platform/base/Text.h"
#include "tests/plan/valuation/Valued.h"

TEST(ManagementTemplate, FindsTheNearestGround) {
    const struct {
        QStringList there;
        const char *wanted, *found;
    } cases[] = {{{"T22", "T24"}, "T23", "T24"}, {{"T20", "T30"}, "T23", "T20"}, {{"T24"}, "C24", "T24"},
                 {{"G28", "T24"}, "S26", "G28"}, {{"T24"}, "G24", ""},           {{"T24"}, "T24", "T24"}};
    for (const auto& c : cases) {
        ManagementTemplate measures;
        for (const QString& site : c.there)
            measures.add(site, {.age = 1});
        EXPECT_EQ(measures.find(c.wanted), c.found) << c.wanted;
    }
}

TEST(ManagementTemplate, IsGoneThroughAsAStandGrowsAndBeginsAnew) {
    ManagementTemplate measures;
    for (const auto& [age, code] : {std::pair(2, 15), {2, 17}, {40, 4}, {90, 1}, {501, 7}})
        measures.add("G28", {.age = age, .code = code, .measureClass = code == 7 ? 4 : code});
    MeasureCursor cursor(measures.rows("G28"));
    EXPECT_FALSE(cursor.goToAge(1));
    EXPECT_TRUE(cursor.goToAge(2));
    EXPECT_EQ(cursor.row().code, 15); // forward: the first of two
    EXPECT_TRUE(cursor.next());
    EXPECT_FALSE(cursor.goToAge(39));
    EXPECT_TRUE(cursor.goToAge(90));
    EXPECT_FALSE(cursor.next()) << "rows from 500 on are figures";
    EXPECT_TRUE(cursor.goToAge(2));
    EXPECT_EQ(cursor.row().code, 17); // back: the later
    EXPECT_EQ(measures.nearest("G28", 80, 7, 4)->age, 501);
    EXPECT_EQ(measures.nearest("G28", 80, 7, 5), nullptr);
}

TEST(Protocol, KeepsWhatItDoesNotKnowAndDefaultsForWhatItLacks) {
    const auto home = TestSupport::scratchHome();
    const QString path = home->filePath("Mitt.mv");
    Text::writeLines(
        path, {"[Annat]", "Nyckel=7", "[Inställningar]", "Kalkylränta=3.5", "Örter/gräs=Gräs", "Tidsomfattning=x"});
    Protocol protocol = Protocol::read(path);
    EXPECT_EQ(protocol.settings.interest, 3.5);
    EXPECT_FALSE(protocol.settings.grass) << "protocols name the other option";
    EXPECT_EQ(protocol.settings.span, 30);
    EXPECT_EQ(protocol.settings.region, 2);

    protocol.settings.interest = 4.25, protocol.settings.finalFellingComputed = true;
    protocol.settings.income = ValuationSettings::Income::Exchange, protocol.settings.region = 1;
    protocol.comment = QStringList{"En rad", "", "Ännu en"};
    QString error;
    ASSERT_TRUE(protocol.write(path, &error)) << error.toStdString();
    const Protocol back = Protocol::read(path);
    EXPECT_EQ(back.settings.interest, 4.25);
    EXPECT_TRUE(back.settings.finalFellingComputed);
    EXPECT_FALSE(back.settings.grass);
    EXPECT_EQ(back.settings.income, ValuationSettings::Income::Exchange);
    EXPECT_EQ(back.settings.region, 1);
    EXPECT_EQ(back.comment, protocol.comment);
    const QStringList lines = Text::readLines(path).lines;
    EXPECT_TRUE(lines.contains("Nyckel=7"));
    EXPECT_TRUE(lines.contains("Kalkylränta=4,25"));
}

// The list of a property from elsewhere can name any file.
TEST(Protocol, AndSharesGoIntoNoFileThatHoldsSomethingElse) {
    const auto home = TestSupport::scratchHome();
    const QString path = home->filePath("ränta 3.5");
    ExchangeTemplate shares;
    shares.species.resize(1);
    shares.species[0].name = "Ask";
    shares.species[0].assortments[0].id = 7;
    const struct {
        const char* text;
        bool written;
    } cases[] = {{"", true},
                 {"\r\n", true},
                 {"[Inställningar]\r\nKalkylränta=3,5\r\n", true},
                 {"[InstÃ¤llningar]\r\nKalkylrÃ¤nta=3,5\r\n", true}, // written in UTF-8
                 {"[Kommentar]\r\nAntal rader=0\r\n", true},
                 {"[Gran]\r\n101=0,0,20,40,60,80,80,80,80,80,80,80,80,80,80,80\r\n", true}, // another register's
                 {"Hej Eva!\r\n\r\nRäntan = 3,5, och priserna:\r\n1 = 450,50\r\n", false},
                 {"[Inställningar]\r\nSpråk=sv\r\nBredd=800\r\n", false}};
    for (const auto& c : cases) {
        const QByteArray before = Text::encode(QString::fromUtf8(c.text));
        const auto stays = [&](auto write) {
            QString error;
            EXPECT_TRUE(Files::writeAll(path, before));
            EXPECT_EQ(write(&error), c.written) << c.text;
            EXPECT_EQ(error.isEmpty(), c.written) << c.text;
            return Files::readAll(path) == before;
        };
        EXPECT_NE(stays([&](QString* error) { return Protocol().write(path, error); }), c.written) << c.text;
        EXPECT_NE(stays([&](QString* error) { return shares.write(path, error); }), c.written) << c.text;
    }
    Files::remove(path);
    QString error;
    EXPECT_TRUE(Protocol().write(path, &error) && QFile::exists(path)) << error.toStdString();
}

class ValuationFiles : public Valued {
protected:
    void start() {
        MVData::SetPaths(home->path(), home->path(), file(""));
        MVData::Starta();
    }
};

TEST_F(ValuationFiles, AreThoseChosenLastAndAPropertysOwnStayItsOwn) {
    start();
    EXPECT_TRUE(MVData::filer().protokoll.endsWith("Ekbacken/default.mv"));
    MVData::filer().skotselmall = home->filePath("egen.sm");
    Files::copy(home->filePath("default.sm"), home->filePath("egen.sm"));
    MVData::Stoppa();
    start();
    EXPECT_TRUE(MVData::filer().skotselmall.endsWith("egen.sm"));

    // Another property begins with the common template, not with this one's protocol, and keeps one of its own.
    MVData::SetPaths(home->path(), home->path(), home->filePath("Nyskog/"));
    MVData::Starta();
    EXPECT_TRUE(MVData::filer().skotselmall.endsWith("egen.sm"));
    EXPECT_TRUE(MVData::filer().protokoll.endsWith("Nyskog/default.mv"));
    EXPECT_FALSE(MVData::filer().forlaga.contains("Ekbacken"));
    MVData::filer().protokoll = home->filePath("nyskog.mv");
    MVData::Stoppa();
    Files::remove(file("mvfiler.ini"));
    start();
    EXPECT_TRUE(MVData::filer().protokoll.endsWith("Ekbacken/default.mv")) << "and what it chose is not for this one";
    MVData::filer().protokoll = file("annan.mv");
    MVData::Stoppa();
    start();
    EXPECT_TRUE(MVData::filer().protokoll.endsWith("annan.mv")) << "this one's own choice holds";
    const QString neighbours = home->filePath("Nyskog/default.mv"); // whose name this one's own has, too
    ASSERT_TRUE(Files::makeFolder(home->filePath("Nyskog")) &&
                Files::copy(file("FAST2.btr"), home->filePath("Nyskog/FAST2.btr")));
    for (const QString& protocol : {neighbours, file("default.mv")})
        ASSERT_TRUE(Text::writeLines(protocol, {"[Inställningar]"}));
    MVData::filer().protokoll = neighbours;
    MVData::Stoppa();
    start();
    EXPECT_EQ(MVData::filer().protokoll, neighbours) << "also another property's";

    // All properties of a project once shared a protocol: each goes on with those settings, and with a file of its own.
    QFile::remove(file("default.mv"));
    Text::writeLines(home->filePath("default.mv"), {"[Inställningar]", "Område=Mellan"});
    MVData::filer().protokoll = home->filePath("default.mv");
    MVData::Stoppa();
    start();
    EXPECT_TRUE(MVData::filer().protokoll.endsWith("Ekbacken/default.mv"));
    EXPECT_EQ(Files::readAll(file("default.mv")), Files::readAll(home->filePath("default.mv")));

    // A copy has files of its own, and another computer other folders.
    MVData::filer().protokoll = file("default.mv");
    MVData::Stoppa();
    ASSERT_TRUE(Files::copyInto(file(""), home->filePath("Kopia")));
    const QString copied = home->filePath("Kopia/mvfiler.ini");
    QByteArray moved = Files::readAll(copied).value_or("");
    ASSERT_TRUE(Files::writeAll(copied, moved.replace(home->filePath("egen.sm").toLatin1(), "/hos/eva/egen.sm")));
    MVData::SetPaths(home->path(), home->path(), home->filePath("Kopia/"));
    MVData::Starta();
    EXPECT_TRUE(MVData::filer().protokoll.endsWith("Kopia/default.mv")) << MVData::filer().protokoll.toStdString();
    EXPECT_EQ(MVData::filer().skotselmall, home->filePath("egen.sm"));

    Files::copy(home->filePath("default.um"), file("default.um"));
    start();
    EXPECT_TRUE(MVData::filer().utbytesmall.endsWith("Ekbacken/default.um"));
    for (const char* name : {"default.sm", "egen.sm"})
        Files::remove(home->filePath(name));
    start();
    EXPECT_TRUE(QFile::exists(MVData::filer().skotselmall)) << "an empty one is made";
    for (const auto& [name, allowed] :
         {std::pair("/hem/Åke Å/min.sm", true), {"/hem/björk.sm", false}, {"/hem/en mall.sm", false}, {"a_1.sm", true}})
        EXPECT_EQ(MVData::tillatetFilnamn(name), allowed) << name;
}

TEST_F(ValuationFiles, ATemplateRowIsStoredAsItMustBe) {
    start();
    TdbMV data(plan());
    ASSERT_TRUE(data.OppnaMall());
    Table& rows = data.tblSkotselmall;
    rows.insert();
    rows.field(u"SI").setEditText(" g28 ");
    rows.field(u"AGE").setEditText("60");
    rows.field(u"CUTTING").setEditText("Gallring");
    rows.field(u"COST").setEditText("1500");
    rows.field(u"TREETYPE").setEditText("Bok");
    rows.post();
    const Value row = rows.row<Value>();
    EXPECT_EQ(row.SI.text(), "G28");
    EXPECT_EQ(+row.CUTTING, 2);
    EXPECT_EQ(+row.COST, -1500);
    EXPECT_EQ(+row.TREETYPE, 8);
    EXPECT_NEAR(row.VOLUME, 300, 120) << "what a normal stand holds";
    EXPECT_NEAR(row.DIAMETRE, 220, 50);
    for (const auto& [text, code] : {std::pair("12", 12), {"12x", 0}, {"abc", 0}, {"Röjning", 23}})
        EXPECT_EQ(data.AtgardKod(text), code) << text;
    rows.edit();
    rows.field(u"CUTTING").setInteger(35); // soil preparation and planting in one
    EXPECT_THROW(rows.post(), RegisterError);
    rows.cancel();
}

TEST_F(ValuationFiles, ExchangeSharesAndPricesComeFromFileAndRegister) {
    const ExchangeSpecies& spruce = *exchange.find(2);
    for (int k = 0; k < ExchangeTemplate::diameterClasses; ++k)
        EXPECT_EQ(spruce.sum(k), 100) << k;
    EXPECT_EQ(spruce.assortments[0].price(30, 0), spruce.assortments[0].price(30, 3));
    EXPECT_EQ(ExchangeTemplate::diameterClass(9), 0);
    EXPECT_EQ(ExchangeTemplate::diameterClass(12), 1);
    EXPECT_EQ(ExchangeTemplate::diameterClass(77), 15);
    exchange.species[1].assortments[0].shares[4] = 33;
    QString error;
    ASSERT_TRUE(exchange.write(home->filePath("egen.um"), &error));
    ExchangeTemplate back;
    back.read(home->filePath("egen.um"), plan());
    EXPECT_EQ(back.find(2)->assortments[0].shares[4], 33);
}

TEST_F(ValuationFiles, AnotherPriceListHoldsForOneRun) {
    start();
    const QString prices = HelpregSokvag(CodeRegister::SORTIM, plan());
    settings.income = ValuationSettings::Income::Exchange;
    EXPECT_TRUE(RunValuation(plan(), settings, exchange).stored);
    const double today = sum();
    settings.priceList = CodeRegisters::names(CodeRegister::SORTIM, home->path()).value(0);
    EXPECT_EQ(settings.priceList, "Prisläge 2020");
    EXPECT_TRUE(RunValuation(plan(), settings, exchange).stored);
    EXPECT_LT(sum(), 0.75 * today);
    EXPECT_EQ(HelpregSokvag(CodeRegister::SORTIM, plan()), prices);
    settings.priceList.clear();
    RunValuation(plan(), settings, exchange);
    EXPECT_NEAR(sum(), today, 1);

    MVData::filer().skotselmall = home->filePath("RIVDEF.DAT"); // no template at all
    const ValuationOutcome outcome = RunValuation(plan(), settings, exchange);
    EXPECT_FALSE(outcome.stored);
    EXPECT_TRUE(says.last().contains("Bestånd och resultat är som förut"));
    EXPECT_NEAR(sum(), today, 1);
}
