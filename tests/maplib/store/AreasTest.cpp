#include "StoreFixture.h"

#include "maplib/store/LagraYt.h"

TEST_F(MapTest, AHoleMustLieInsideAndHaveAShape) {
    const struct {
        const char* hole;
        bool stays;
        const char* said;
    } cases[]{{"10,10 40,10 40,40 10,10", true, ""},
              {"150,10 180,10 180,40 150,10", false, "Error: Hålet utanför yttre begränsningslinjen."},
              {"80,10 180,10 180,40 80,10", false, "Error: Hålet utanför yttre begränsningslinjen."},
              {"10,10 40,10 10,10", false, ""}};
    for (const auto& c : cases) {
        messages.clear();
        Lagra::ClearAll();
        load(QStringLiteral("yta 4 0,0 100,0 100,100 0,100 0,0 hål %1\n").arg(QLatin1String(c.hole)));
        Lagra::SelectCode(Lagra::Areas, 4);
        Lagra::FirstArea();
        Lagra::NextLine();
        EXPECT_EQ(LagraYt::CheckHole(), c.stays);
        EXPECT_EQ(messages.last(), QString::fromUtf8(c.said));
        EXPECT_EQ(Lagra::CurrentArea()->rings.size(), 1u + c.stays);
    }
}

TEST_F(MapTest, TextsAreWalkedRenamedAndMovedBetweenCodes) {
    load("text 3 \"Ekbacken\" plats \"Ek\" 1,1 1,1 1,1 läge=5 plats \"backen\" 2,2 2,2 2,2 läge=5\n"
         "text 3 \"Sjön\" plats \"Sjön\" 3,3 3,3 3,3 läge=7 böjd längs 1,1 9,9\n");
    LagraTxt::Buffer().code = 3;
    ASSERT_TRUE(LagraTxt::FirstGroup());
    ASSERT_TRUE(LagraTxt::NextGroup());
    LagraTxt::MoveGroupToCode(7);
    LagraTxt::FindGroupByText("EKBACKEN");
    EXPECT_FALSE(LagraTxt::Buffer().newGroup);
    EXPECT_EQ(LagraTxt::CountPlacements(), 2);
    LagraTxt::SetGroupText("Eken");
    LagraTxt::ReplaceGroupText();
    EXPECT_EQ(text(), "text 3 \"Eken\" plats \"Ek\" 1,1 1,1 1,1 läge=5 plats \"backen\" 2,2 2,2 2,2 läge=5\n"
                      "text 7 \"Sjön\" plats \"Sjön\" 3,3 3,3 3,3 läge=7 böjd längs 1,1 9,9\n");
}
