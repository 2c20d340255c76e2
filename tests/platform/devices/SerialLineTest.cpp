#include "platform/devices/SerialLine.h"

#include "platform/base/Settings.h"
#include "tests/support/PseudoTerminal.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <gtest/gtest.h>

namespace {

template <class Condition> bool soon(Condition condition) {
    for (const QDeadlineTimer deadline(5000); !condition() && !deadline.hasExpired();)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents, 50);
    return condition();
}

class Line : public testing::Test {
protected:
    PseudoTerminal terminal;
    QString error;
    QByteArray heard;

    std::unique_ptr<SerialLine> open(LineSettings settings = {}) {
        settings.port = terminal.name();
        auto line = SerialLine::open(settings, &error);
        if (line)
            line->received = [this](QByteArrayView bytes) { heard += bytes.toByteArray(); };
        return line;
    }
};

} // namespace

TEST_F(Line, CarriesEveryByteBothWays) {
    LineSettings settings;
    settings.dataBits = 7; // a pseudo-terminal has neither this nor parity
    settings.parity = LineSettings::Mark;
    const auto line = open(settings);
    ASSERT_TRUE(line) << error.toStdString();
    QByteArray all;
    for (int byte = 0; byte < 256; ++byte)
        all += char(byte);
    ASSERT_TRUE(line->write(all));
    EXPECT_TRUE(line->drain(1000));
    EXPECT_EQ(terminal.read(1000), all);
    terminal.write(all);
    EXPECT_TRUE(soon([&] { return heard == all; })) << heard.toHex().toStdString();
    EXPECT_TRUE(line->setBaud(38400));
}

TEST_F(Line, GivesItsBytesToAProgramWithoutAnEventLoop) {
    const auto line = open();
    terminal.write("$GPGGA");
    line->poll();
    EXPECT_EQ(heard, "$GPGGA");
    line->poll();
    EXPECT_EQ(heard, "$GPGGA");
}

TEST_F(Line, SaysOnceThatTheCableWasPulled) {
    const auto line = open();
    QStringList said;
    line->lost = [&](const QString& text) { said += text; };
    terminal.pull();
    EXPECT_TRUE(soon([&] { return !said.isEmpty(); }));
    EXPECT_FALSE(line->write("x"));
    EXPECT_FALSE(line->drain(10));
    line->poll();
    EXPECT_EQ(said.size(), 1);
}

TEST_F(Line, MayBeClosedByItsOwnHandler) {
    auto line = open();
    line->received = [&](QByteArrayView bytes) {
        line.reset();
        heard += bytes.toByteArray();
    };
    terminal.write("end");
    EXPECT_TRUE(soon([&] { return heard == "end"; }));
    EXPECT_TRUE(open()) << "the port is free again: " << error.toStdString();
}

TEST_F(Line, SaysWhyAPortDoesNotOpen) {
    const auto first = open();
    EXPECT_FALSE(open()) << "taken";
    EXPECT_TRUE(error.contains(u"lock")) << error.toStdString();
    EXPECT_FALSE(SerialLine::open({.port = QStringLiteral("/dev/no such port")}, &error));
    EXPECT_TRUE(error.contains(u"no such port")) << error.toStdString();
}

TEST(SerialPorts, HaveTheNamesThatPeopleKnow) {
    EXPECT_EQ(SerialLine::systemName("COM3"), "/dev/ttyS2");
    EXPECT_EQ(SerialLine::systemName("/dev/rfcomm0"), "/dev/rfcomm0");
    Settings::setText(Settings::root + "\\Serial", "COM3", "/dev/ttyUSB0");
    EXPECT_EQ(SerialLine::systemName("com3"), "/dev/ttyUSB0");
    EXPECT_EQ(SerialLine::ports().value(8), "COM9");
}
