#include "PassFixture.h"
#include "maplib/symbology/LagraMan.h"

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
        {"a symbol", "kör symboler 1 3; röd 10,20; vit 10,20", {"text 7 \"Berga\" 10,20", "symbol 3 \"33\" 10,20"}},
    };
    for (const auto& c : cases) {
        QStringList found = texts(text, c.script), wanted = c.after;
        found.sort();
        wanted.sort();
        EXPECT_EQ(found, wanted) << c.what << '\n' << said.join('\n').toStdString();
    }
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
