#include "maplib/state/RivData.h"

#include <gtest/gtest.h>

using namespace RivData;

namespace {

// A map of two sheets, half a metre to the unit.
class RivDataTest : public testing::Test {
protected:
    RivDataTest() {
        MapState& state = map();
        state.sheet(1, 1) = {true, 100, 200, 10, 20, 2, 4, {}, {}, 0};
        state.sheet(10, 10) = {true, -500, 300, 100, 5, 1, 4, {}, {}, 0};
        state.para.unitMm = 0.05;
        state.para.scale = 10000;
        state.para.origin = {1500000, 6500000};
        UpdateResolution();
    }
    MapSession session_;
    SessionScope scope_{session_};
};

} // namespace

TEST_F(RivDataTest, WorldAndInternalPlaces) {
    EXPECT_EQ(ToWorld(Node{100, 200}), (PointD{1500050, 6499900}));
    EXPECT_EQ(ToInternalInt({1500050.3, 6499900}), (Node{101, 200}));
    map().unitGround = 0;
    EXPECT_EQ(ToInternal({1, 2}), PointD());
}

TEST_F(RivDataTest, SheetsAndTheirEdges) {
    EXPECT_TRUE(SheetExists(10, 10));
    for (const auto& [row, column] : {std::pair{0, 1}, {1, 0}, {11, 1}, {1, 11}, {1, 2}})
        EXPECT_FALSE(SheetExists(row, column) || map().sheet(row, column).exists);
    map().sheet(2, 0).exists = true; // lost
    EXPECT_FALSE(SheetExists(1, 10));
    EXPECT_TRUE(SheetOverlaps(1, 1, {120, 240, 130, 250})); // touches the corner
    EXPECT_FALSE(SheetOverlaps(1, 1, {121, 240, 130, 250}));
    EXPECT_FALSE(PointInDelblad({100, 210}));
    EXPECT_TRUE(PointInDelblad({101, 239}));
    EXPECT_EQ(SheetsExtent().x0, -500);
    EXPECT_EQ(SheetsExtent().y1, 305);
    const WorldRect all = SheetsExtentWorld();
    EXPECT_EQ((std::array{all.west, all.south, all.east, all.north}),
              (std::array{1499750., 6499847.5, 1500060., 6499900.}));
    map().sheets = {};
    EXPECT_TRUE(SheetsExtent().empty());
}

TEST_F(RivDataTest, FittingCornersMustLieInTheSheet) {
    TDelbladRec& sheet = map().sheet(1, 1);
    EXPECT_FALSE(SheetCorners(true));
    sheet.corner1 = {1500051, 6499899};
    sheet.corner2 = {1500059, 6499881};
    EXPECT_EQ(SheetCorners(true), (Segment{sheet.corner1, sheet.corner2}));
    EXPECT_EQ(SheetCorners(false), (Segment{{102, 202}, {118, 238}}));
    sheet.corner2.x = 1500061;
    EXPECT_FALSE(SheetCorners(true));
}

TEST_F(RivDataTest, TheReachOfCoordinates) {
    EXPECT_FALSE(OutOfRange({32000.0005, 0}));
    EXPECT_TRUE(OutOfRange({40000, 0}));
    map().wide = true;
    EXPECT_FALSE(OutOfRange({40000, 0}));
    EXPECT_TRUE(OutOfRange({0, -32001}));
}

TEST_F(RivDataTest, CodeSelectionIsPutBackByItsScope) {
    {
        const CodeSelectionScope scope;
        map().selection.codes[1][399] = false;
        InvertSelection();
        EXPECT_TRUE(IsCodeSelected(ObjectType::Line, 399));
        EXPECT_FALSE(IsCodeSelected(0, 0));
    }
    EXPECT_TRUE(IsCodeSelected(0, 0));
    for (const auto& [type, code] : {std::pair{0, 200}, {4, 100}, {5, 0}, {-1, 0}, {1, -1}})
        EXPECT_FALSE(IsCodeSelected(type, code));
}

TEST_F(RivDataTest, SettingsBlocksReadWhatIsThere) {
    TDrawOptions options;
    QByteArray block(options.bytes.data(), TDrawOptions::size);
    options.read(block); // the start values are those of the fields
    EXPECT_TRUE(options.colourMode == 1 && options.scrollAtEdge && options.gridInKm && options.widthsByMm);
    EXPECT_EQ(options.snapDistance, 2);
    EXPECT_EQ(options.gridHeight, 1);
    block[12] = 9;
    options.read(block.first(13));
    EXPECT_EQ(options.snapDistance, 9);
    EXPECT_TRUE(options.widthsByMm);
    DisplaySettings display;
    display.read(QByteArray(200, '\0'));
    EXPECT_EQ(display.sheetMemory, 1);
}
