#include "maplib/MapSession.h"
#include "maplib/symbology/LagraMan.h"
#include "tests/support/Print.h"

#include <gtest/gtest.h>

namespace {

using Pens = std::vector<std::pair<int, int>>; // code and pen, in order

Pens pens(const ManerOrder& order) {
    Pens list;
    for (const TManerOrderEntry& entry : order)
        list.emplace_back(entry.code, entry.pen);
    return list;
}

TManerDef area(int code) {
    TManerDef definition(ObjectType::Area);
    definition.Code = code;
    definition.Underlay = definition.Border = true;
    definition.Pen[1].Cmyk = {0, 0, 50, -10};
    return definition;
}

} // namespace

TEST(ManerOrder, NewCodesLieAfterTheCodesBelowThem) {
    TManerListor set;
    set.add(area(5));
    set.refreshOrder();
    auto& order = set.order[TManerListor::DrawOrder];
    EXPECT_EQ(pens(order), (Pens{{5, 1}, {5, 0}, {5, 2}})); // the underlay lies beneath the fill
    set.add(area(2));
    set.add(area(7));
    set.refreshOrder();
    EXPECT_EQ(pens(order), (Pens{{5, 1}, {7, 1}, {7, 0}, {7, 2}, {5, 0}, {5, 2}, {2, 1}, {2, 0}, {2, 2}}));
}

TEST(ManerOrder, PensOutOfUseLeaveAndSeparatorsStay) {
    TManerListor set;
    TManerDef* definition = set.add(area(5));
    set.order[TManerListor::DrawOrder] = {
        {ObjectType::Area, 3, -1}, {ObjectType::Area, 0, 9}, {ObjectType::Line, 0, 1005}}; // of a damaged file
    set.refreshOrder();
    definition->Border = false;
    set.orderChanged = false;
    set.refreshOrder();
    EXPECT_EQ(pens(set.order[TManerListor::DrawOrder]), (Pens{{-1, 0}, {5, 1}, {5, 0}}));
    EXPECT_TRUE(set.orderChanged);
}

TEST(ManerOrder, SeparationsTakeOnlyPensThatPrintOnThem) {
    TManerListor set;
    set.add(area(5));
    set.refreshOrder();
    EXPECT_EQ(pens(set.order[TManerListor::ProcessOrder + 2]), (Pens{{5, 1}}));         // yellow
    EXPECT_EQ(pens(set.order[TManerListor::ProcessOrder + 3]), (Pens{{5, 0}, {5, 2}})); // black
    EXPECT_TRUE(set.order[TManerListor::FilmOrder].empty());
}

TEST(ManerLookup, MissingCodesHaveTheirTypesDefault) {
    MapSession fresh;
    const SessionScope scope(fresh);
    TManerDef* definition = LagraMan::GetDefinition(ObjectType::Text, 17);
    ASSERT_TRUE(definition);
    EXPECT_EQ(definition->Name, QStringLiteral("Default maner"));
    EXPECT_EQ(definition->Type, ObjectType::Text);
    EXPECT_EQ(LagraMan::GetDefinition(ObjectType(5), 0), nullptr);
    int code = 450;
    EXPECT_FALSE(LagraMan::HasNamedDefinition(ObjectType::Line, code));
    EXPECT_EQ(code, 399);

    TManerDef upper(ObjectType::Line);
    upper.Code = 3;
    upper.Level = 3;
    upper.Name = QStringLiteral("Nivå 3");
    LagraMan::Set()->add(upper);
    EXPECT_EQ(LagraMan::GetDefinition(ObjectType::Line, 3)->Name, QStringLiteral("Default maner"));
    EXPECT_TRUE(LagraMan::Set()->find(ObjectType::Line, 3, 3));
    upper.Level = 10;
    EXPECT_EQ(LagraMan::Set()->add(upper), nullptr);
}
