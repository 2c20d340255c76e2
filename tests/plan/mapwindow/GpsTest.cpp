#include "MapWindowFixture.h"

#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/devices/GpsPort.h"
#include "plan/mapwindow/window/MapGps.h"
#include "tests/support/PseudoTerminal.h"

#include <QLabel>

namespace {

TEST(Gps, onlyWholeSentencesWithAPositionCount) {
    const auto fix = parseGga("$GPGGA,073030.00,5714.02566,N,01500.04227,E,1,21,0.90,211.365,M,32.600,M,,*53");
    ASSERT_TRUE(fix);
    EXPECT_NEAR(fix->latitude, 57.233761, 1e-6);
    EXPECT_NEAR(fix->longitude, 15.000705, 1e-6);
    EXPECT_EQ(fix->satellites, 21);
    for (const char* none :
         {"$GPGGA,073030.00,5714.02566,N,01500.04227,E,1,21,0.90,211.365,M,32.600,M,,*54",
          "$GPGGA,073000.00,,,,,0,00,99.99,,,,,,*62", "$GPRMC,1,2,3,4,5,6,7,8,9", "$GPGGA,1,5714", ""})
        EXPECT_FALSE(parseGga(none)) << none;
    EXPECT_LT(parseGga("$GNGGA,1,5714.0,S,01500.0,W,1,5,1")->latitude, 0);
}

TEST_F(MapWindow, theWayOfAReceiverBecomesALine) {
    PseudoTerminal receiver;
    LineSettings settings;
    settings.port = receiver.name();
    ASSERT_TRUE(gpsPort().open(settings));
    window->gps().follow(true);
    window->gps().trace(true);
    QFile walk(TestSupport::sourceFolder() + "/install/files/Ekbacken/GPS/Promenad.nmea");
    ASSERT_TRUE(walk.open(QIODevice::ReadOnly));
    const int code = RivData::map().window.traceLineCode;
    const auto nodes = [&] {
        const auto lines = mapStore().lines(code);
        return lines.empty() ? size_t(0) : lines.begin()->nodes.size();
    };
    for (int i = 0; i < 400 && !walk.atEnd(); ++i) {
        const QByteArray line = walk.readLine();
        ASSERT_EQ(::write(receiver.handle(), line.data(), size_t(line.size())), line.size());
        QTest::qWait(1);
    }
    QTest::qWait(50);
    const size_t walked = nodes();
    EXPECT_GT(walked, 10u);
    EXPECT_TRUE(window->findChild<QLabel*>("LabelSatelliter")->text().endsWith(" Satteliter"));
    EXPECT_TRUE(window->canvas().hasOverlay("GPS"));
    window->gps().trace(false);
    EXPECT_LE(nodes(), walked);
    EXPECT_GE(nodes(), 2u);
    window->gps().follow(false);
    EXPECT_FALSE(gpsPort().isOpen());
}

} // namespace
