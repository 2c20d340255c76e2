// What the forest map promises over 10,000 stands of a hundred nodes each: finding and marking the stand under a click
// takes at most a hundredth of a redraw on one core, a theme map as long as "Beräkna", "Uppdatera arealer" three times
// as long.
#include "bench/LargeProperty.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/Surface.h"
#include "maplib/draw/Uppritni.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"
#include "plan/data/property/Calculation.h"
#include "plan/mapwindow/forest/ArealBerakning.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "plan/mapwindow/theme/FrmTemaK.h"
#include "platform/base/LongRun.h"
#include "platform/registers/RegisterWalk.h"

#include <QApplication>
#include <cmath>

namespace {

constexpr int side = 100, stands = side * side, unit = 400; // map units from stand to stand

Area standAt(int row, int column, const StandKey& key) {
    Ring ring;
    constexpr int steps = 100;
    for (int i = 0; i <= steps; ++i) {
        const double turn = 2 * M_PI * (i % steps) / steps, radius = unit * (0.42 + 0.05 * std::sin(7 * turn));
        ring.nodes.edit().push_back({column * unit + unit / 2 + qint32(radius * std::cos(turn)),
                                     row * unit + unit / 2 + qint32(radius * std::sin(turn))});
    }
    Area area;
    area.rings.push_back(std::move(ring));
    TAttriRec record;
    key.store(record.data.data());
    record.anchor = {column * unit + unit / 2, row * unit + unit / 2};
    record.style = {2, 20};
    area.attributes.push_back(record);
    return area;
}

void makeMap() {
    RivData::map().program.attributes = true;
    LagraMan::GetDefinition(ObjectType::Line, 30)->GroundWidth = 10;
    MapEdit edit;
    int i = 0;
    for (RegisterWalk walk(DataModule1().TableAVD); walk.next(); ++i)
        edit.add(101 + i % 40, standAt(i / side, i % side, StandKey::ofRecord(walk.record())));
    for (int row = 0; row < side; row += 5) {
        Line road;
        for (int x = 0; x <= side * unit; x += unit / 4)
            road.nodes.edit().push_back({x, row * unit + unit / 2 + qint32(100 * std::sin(x / 900.0))});
        edit.add(30, std::move(road));
    }
    edit.commit();
}

double redraw() {
    constexpr int pixels = 2000;
    Surface surface(pixels, pixels);
    Grafikli::SetCanvas(&surface);
    Grafikli::SetView(true, 0, 0, pixels - 1, pixels - 1, double(side * unit) / pixels, 0, 0);
    return processorSeconds([] { Uppritni::DrawObjects(true, [] { return true; }); });
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    const QTemporaryDir home;
    if (!openLargeProperty(home, stands))
        return 1;
    makeMap();
    constexpr int clicks = 1000;
    const double drawn = redraw(),
                 found = processorSeconds([] {
                             for (int i = 0; i < clicks; ++i)
                                 if (const auto key = StandAreaWalk::at(
                                         {i * 37 % side * unit + unit / 2, i * 91 % side * unit + unit / 2}))
                                     StandAreaWalk::numberPlace(*key);
                         }) /
                         clicks;
    const double calculated = processorSeconds([] {
        LongRun run(QStringLiteral("Beräkna"), stands);
        BeraknaFastighet(DataModule1(), false, run);
    });
    const double measured =
        processorSeconds([] { ArealBerakning::UpdateFromMap(ArealBerakning::Mode::Areas, DataModule1()); });
    const double themed = processorSeconds([] {
        FrmTemaK::Wanted wanted;
        wanted.legend = false;
        FrmTemaK::CreateThemeMap(wanted, DataModule1());
    });
    std::printf("%d stands: a redraw %.3f s, the stand under a click %.5f s: ratio %.4f (limit 0.01)\n", stands, drawn,
                found, found / drawn);
    std::printf("\"Beräkna\" %.2f s, \"Uppdatera arealer\" %.2f s: ratio %.2f (limit 3), a theme map %.2f s: ratio "
                "%.2f (limit 1)\n",
                calculated, measured, measured / calculated, themed, themed / calculated);
    return found > drawn * 0.01 || measured > 3 * calculated || themed > calculated;
}
