#include "PassFixture.h"
#include "maplib/draw/RitaText.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/mapedit/edit/PlaceName.h"
#include "plan/mapedit/tools/NameCheck.h"
#include "tests/maplib/store/AddObject.h"

namespace {

class Writing : public PassTest {
protected:
    // Of every text: what it says and where it begins.
    QStringList texts(const QString& map, const QString& script) {
        QStringList all;
        for (const QString& line : after(map, script).split('\n', Qt::SkipEmptyParts))
            if (!line.startsWith("linje"))
                all << line.section(' ', 0, 1) + ' ' + line.section("plats ", 1).section(' ', 0, 1);
        return all;
    }
};

TEST_F(Writing, textsArePlacedMovedAndDeleted) {
    const QString text = "text 7 \"\" plats \"Berga\" 10,20 60,20 10,20 läge=7";
    const struct {
        const char *what, *script;
        QStringList after;
    } cases[] = {
        {"straight",
         "kör texter 0 7; skriv Ek; röd 0,0; pek 5,5; vit 30,40",
         {"text 7 \"Berga\" 10,20", "text 7 \"Ek\" 30,40"}},
        {"given up", "kör texter 0 7; skriv Ek; röd 0,0; blå 30,40", {"text 7 \"Berga\" 10,20"}},
        {"turned",
         "kör texter 0 7; skriv Ek; vit 30,40; vit 30,400",
         {"text 7 \"Berga\" 10,20", "text 7 \"Ek\" 30,40"}},
        {"moved", "kör texter 0 7; blå 10,20; grön 10,20; grön 110,220", {"text 7 \"Berga\" 110,220"}},
        {"deleted", "kör texter 0 7; blå 10,20; blå 10,20", {}},
        {"another code", "kör texter 2 9; blå 10,20; blå 10,20", {"text 9 \"Berga\" 10,20"}},
        {"between rests", "kör texter 1 7; skriv Ek; röd 0,0; grön 30,40", {"text 7 \"Berga\" 10,20"}},
        {"held by another point, it stays under the pointer",
         "kör texter 1 7; gul 10,20; blå 9,-900; blå 30,40",
         {"text 7 \"Berga\" 30,40"}},
        {"the part behind its hyphen",
         "kör texter 0 7; skriv Stor|sjön; röd 0,0; vit 0,0; blå 0,0; grön 0,0; blå 0,0; grön 90,90",
         {"text 7 \"Berga\" 10,20", "text 7 \"Stor\" 0,0", "text 7 \"sjön\" 90,90"}},
        {"a symbol", "kör symboler 1 3; röd 10,20; vit 10,20", {"text 7 \"Berga\" 10,20", "symbol 3 \"33\" 10,20"}},
    };
    for (const auto& c : cases) {
        QStringList found = texts(text, c.script), wanted = c.after;
        found.sort();
        wanted.sort();
        EXPECT_EQ(found, wanted) << c.what << '\n' << said.join('\n').toStdString();
    }
}

TEST_F(Writing, textsFollowALine) {
    const char* drawn =
        "text 7 \"\" plats \"Storån\" 20,0 200,100 20,0 läge=7 vriden böjd längs 0,0 20,0 100,0 200,100";
    EXPECT_EQ(after("", "kör texter 1 7; skriv Storån; vit 0,0; blå 100,0; vit 200,100; blå 0,0; blå 20,3"),
              QString(drawn));
    EXPECT_EQ(after(drawn, "kör texter 0 7; grön 20,0; grön 0,0; blå 150,52").section("längs ", 1),
              QString("0,0 100,0 151,51 200,100"))
        << said.join('\n').toStdString();
    EXPECT_EQ(
        after("linje 5 0,0 100,0 200,100",
              "kör texter 1 7; skriv Storån; grön 10,2; blå 0,0; grön 10,2; vit 190,90; blå 0,0; grön 20,3"),
        QString("linje 5 0,0 100,0 200,100\ntext 7 \"\" plats \"Storån\" 10,0 190,90 10,0 läge=7 vriden spärrad böjd "
                "längs 10,0 100,0 190,90"));
}

TEST_F(Writing, textsAreMovedInTheOrderOfTheRegister) {
    const QString ek = "text 7 \"12 Ek\" plats \"Ek\" 0,0 0,0 0,0", al = "\ntext 8 \"13 Al\" plats \"Al\" 9,9 9,9 9,9",
                  asp = "\ntext 8 \"15 Asp\" plats \"Asp\" 5,5 5,5 5,5";
    EXPECT_EQ(texts(ek + al + asp, "kör texter 3 7; svar 12; vit 0,0; vit 0,0; grön 100,100; grön 200,200"),
              QStringList({"text 7 \"Ek\" 100,100", "text 8 \"Al\" 200,200", "text 8 \"Asp\" 5,5"}));
    const QString copied = after(ek, "kör texter 3 7; svar 12; svar 99; vit 0,0; blå 0,0; grön 100,100; röd 200,200");
    EXPECT_TRUE(copied.contains("\"Ek\" 0,0") && copied.contains("\"Ek\" 100,100")) << copied.toStdString();
    EXPECT_TRUE(said.contains("Error: Text saknas med koden: 99")) << said.join('\n').toStdString();
}

// A map of place names: every text knows which entry of the register it shows.
class Names : public PassTest {
protected:
    Names() { LagraTxt::Modes().attributeMode = 2; }
    ~Names() override { LagraTxt::Modes().attributeMode = 0; }
    static void put(int code, const char* text, const char* place, const char* mapText) {
        MapText made{code, false, {}};
        made.placement.text = QString(text);
        RitaText::SetTextPlacement(made, {100, 200}, {}, false, false, false, 7);
        TAttriRec record;
        PlaceName::prepare(record.data, true);
        PlaceName::set(record.data, PlaceName::place, place);
        PlaceName::set(record.data, PlaceName::mapText, mapText);
        addObject(ObjectType::Text, code, {{}, {made.placement}, {record}});
    }
};

TEST_F(Names, thatStandTwiceAreTold) {
    put(5, "Ekby", "17", "3");
    put(7, "Ekby", "17", "4");
    EXPECT_EQ(duplicateNames(), "Inga dupletter fanns.");
    put(7, "Ekeby", "17", "3");
    EXPECT_TRUE(duplicateNames().startsWith("Ortnamnet: Ekby finns det dupletter på.\r\nKoordinat: "))
        << duplicateNames().toStdString();
    EXPECT_FALSE(duplicateNames().contains("Plus"));
    put(8, "Ekeby", "17", "3");
    EXPECT_TRUE(duplicateNames().endsWith("Plus ytterligare 1 fall.")) << duplicateNames().toStdString();
}

TEST_F(Names, thatArePartedAreNumbered) {
    put(7, "Stor|sjön", "17", "3");
    runPassScript("kör texter 0 7; grön 100,200; grön 100,200; blå 100,200; grön 190,290");
    QStringList parts;
    for (const TextGroup& group : mapStore().texts(7))
        parts << group.placements.front().text + ' ' + PlaceName::described(group.attributes.front().data);
    parts.sort();
    EXPECT_EQ(parts, QStringList({"Stor Ort ID=17  Karttext ID=3  Språk=SV  Avstav. del=1",
                                  "sjön Ort ID=17  Karttext ID=  Språk=SV  Avstav. del=2"}));
}

// Codes with and without styles of their own.
TEST_F(Writing, anotherCodeBringsItsStyleToOnePlaceOrToAll) {
    TManerDef own(ObjectType::Text);
    own.Code = 8;
    own.StylePrefix = true;
    own.Height = 3;
    own.Bold = true;
    LagraMan::Set()->add(own);
    LagraMan::RebuildLevelTables(*LagraMan::Set());
    const char* map = "text 7 \"Ek\" plats \"A\" 10,20 10,20 10,20 plats \"B\" 300,20 300,20 300,20";
    const QString change = "kör texter 2 8; svar %1; blå 10,20; blå 10,20";
    const QString one = after(map, change.arg("nej")), all = after(map, change.arg("ja"));
    EXPECT_TRUE(one.contains("text 7 \"Ek\" plats \"B\" 300,20") && one.contains("text 8 \"Ek\" plats \"A\" 10,20"))
        << one.toStdString() << said.join('\n').toStdString();
    EXPECT_EQ(one.count("egen=4,30"), 1);
    EXPECT_EQ(all.count("text 8"), 1) << all.toStdString();
    EXPECT_EQ(all.count("egen=4,30"), 2);
}

TEST_F(Writing, contoursAreNumberedByTheirName) {
    TManerDef contour(ObjectType::Line);
    contour.Code = 5;
    contour.Name = "Kurva \"25\"";
    LagraMan::Set()->add(contour);
    const QString line = "linje 5 0,0 300,0";
    EXPECT_EQ(texts(line, "kör texter 4 7; vit 100,3; blå 0,0"), QStringList{"text 7 \"25\" 100,0"})
        << said.join('\n').toStdString();
    EXPECT_EQ(texts("linje 6 0,0 300,0", "kör texter 4 7; vit 100,3; blå 0,0"), QStringList{});
    EXPECT_TRUE(said.join('\n').contains("Linjens namn ska t.ex vara"));
}

} // namespace
