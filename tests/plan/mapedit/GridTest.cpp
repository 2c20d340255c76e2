#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "plan/mapedit/edit/Counter.h"
#include "plan/mapedit/edit/Rutnat.h"
#include "tests/maplib/draw/Recorder.h"
#include "tests/maplib/store/StoreFixture.h"

namespace {

class Grid : public MapTest {
protected:
    Grid() {
        RivData::map().para.origin = {1000, 8000};
        RivData::map().unitGround = 1;
        options().grid = true;
        options().gridWidth = options().gridHeight = 0.01;
    }
    static TDrawOptions& options() { return RivData::DrawOptions(); }
    // What is drawn over 1000 x 1000 pixels: "4 lines" or "16 dots".
    static QString drawn(int unitsPerPixel, int units = 1000) {
        const Grafikli::Scope keep;
        Recorder out;
        Grafikli::SetView(true, 0, 0, units / unitsPerPixel, units / unitsPerPixel, unitsPerPixel, 0, 0);
        Grafikli::SetDriver(&out);
        Rutnat::draw();
        return QString("%1 lines, %2 dots").arg(out.lines.filter("L ").size()).arg(out.lines.filter("D ").size());
    }
};

TEST_F(Grid, isSeenWhereItsCellsAreWideEnough) {
    EXPECT_EQ(drawn(1), "0 lines, 10201 dots"); // 10 pixels a cell
    EXPECT_EQ(drawn(5, 5000), "0 lines, 0 dots");
    options().gridWidth = options().gridHeight = 0.1;
    EXPECT_EQ(drawn(1), "22 lines, 0 dots");
    options().gridWidth = 0; // from damaged definitions
    EXPECT_EQ(drawn(1), "0 lines, 0 dots");
    options().gridWidth = 0.1;
    options().grid = false;
    EXPECT_EQ(drawn(1), "0 lines, 0 dots");
}

TEST_F(Grid, drawsPlacesToItsCorners) {
    EXPECT_EQ(Rutnat::snapped({44, 56}), (Node{44, 56})); // seen, not locked
    options().gridLocked = true;
    EXPECT_EQ(Rutnat::snapped({44, 56}), (Node{40, 60}));
    options().grid = false;
    EXPECT_EQ(Rutnat::snapped({44, 56}), (Node{44, 56}));
    options().grid = true;
    options().gridInKm = false; // millimetres on the map
    options().gridWidth = options().gridHeight = 3;
    RivData::map().unitMm = 0.03;
    EXPECT_EQ(Rutnat::snapped({144, 156}), (Node{100, 200}));
}

TEST(Counter, goesOnLikeAMeter) {
    const struct {
        const char *value, *next;
    } cases[] = {{"9", "10"}, {"99", "100"}, {"A9", "B0"}, {"Z9", "AA0"}, {"19", "20"}, {"az", "ba"}};
    for (const auto& [value, next] : cases) {
        EXPECT_EQ(steppedCounter(value, true), QString(next));
        const bool returns = value[0] != 'Z'; // downward "AA0" has nowhere to go
        EXPECT_EQ(steppedCounter(next, false), QString(returns ? value : next));
    }
    for (const char* last : {"0", "A0", "A", "1-"})
        EXPECT_EQ(steppedCounter(last, false), QString(last));
}

} // namespace
