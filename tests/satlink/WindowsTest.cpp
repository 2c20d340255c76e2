#include "platform/base/Settings.h"
#include "satlink/TdmCom.h"
#include "satlink/windows/FPgBar.h"
#include "satlink/windows/GpsSettings.h"
#include "tests/support/Hands.h"

#include <QComboBox>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class SettingsWindow : public testing::Test {
protected:
    const QTemporaryDir folder;
    const QString key = satlinkKey("Setting");
    SettingsWindow() { Settings::setFile(folder.filePath("settings.ini")); }
    void store(const QString& port, const QString& type, const QString& baud) {
        Settings::setText(key, "ComPort", port);
        Settings::setText(key, "GPSName", type);
        Settings::setText(key, "Baud", baud);
    }
    QStringList stored() const {
        return {Settings::text(key, "ComPort"), Settings::text(key, "GPSName"), Settings::text(key, "Baud")};
    }
    static QStringList shown(const QWidget& window) {
        QStringList texts;
        for (const char* name : {"cbxComport", "cbxGPS", "cbxBaud"})
            texts += window.findChild<QComboBox*>(name)->currentText();
        return texts;
    }
    static void choose(QWidget& window, const char* name, const char* text) {
        auto* box = window.findChild<QComboBox*>(name);
        box->setCurrentIndex(box->findText(text));
        Q_EMIT box->activated(box->currentIndex());
    }
    static void press(QWidget& window, int key) {
        window.show();
        Hands::press(&window, Qt::Key(key));
    }
};

} // namespace

TEST_F(SettingsWindow, ShowsAndKeepsWhatIsStored) {
    TfrmGpsSettings fresh(nullptr);
    EXPECT_EQ(shown(fresh), QStringList({"COM1", "Garmin", "9600"}));
    press(fresh, Qt::Key_Return);
    EXPECT_EQ(stored(), QStringList({"COM1", "Garmin", "9600"}));

    store("Com3", "MAGELLAN", "4800");
    TfrmGpsSettings window(nullptr);
    EXPECT_EQ(shown(window), QStringList({"COM3", "Magellan", "4800"}));
    choose(window, "cbxGPS", "Garmin");
    EXPECT_EQ(shown(window)[2], "9600");
    choose(window, "cbxGPS", "Navigator");
    EXPECT_EQ(shown(window)[2], "4800");
    choose(window, "cbxBaud", "19200");
    press(window, Qt::Key_Escape);
    EXPECT_EQ(stored()[1], "MAGELLAN");
    press(window, Qt::Key_Return);
    EXPECT_EQ(stored(), QStringList({"COM3", "Navigator", "19200"}));
}

TEST_F(SettingsWindow, LeavesAReceiverThatItDoesNotOffer) {
    store("/dev/rfcomm0", "NMEA", "");
    TfrmGpsSettings window(nullptr);
    EXPECT_EQ(shown(window)[0], "/dev/rfcomm0");
    EXPECT_EQ(window.findChild<QComboBox*>("cbxGPS")->currentIndex(), -1);
    choose(window, "cbxComport", "COM2");
    press(window, Qt::Key_Return);
    EXPECT_EQ(stored(), QStringList({"COM2", "NMEA", ""}));
}

TEST(ProgressWindow, CountsAndStops) {
    TfrmPgBar window(nullptr);
    auto* bar = window.findChild<QProgressBar*>("pgbGpsDll");
    window.ProgressStart(20);
    EXPECT_EQ(bar->value(), 1);
    for (int i = 0; i < 35; ++i)
        window.ProgressStep();
    EXPECT_EQ(bar->value(), 20);
    window.ProgressStart(0x10002); // 16 bits
    EXPECT_EQ(bar->maximum(), 2);
    int stops = 0;
    window.stopped = [&] { ++stops; };
    window.show();
    Hands::press(&window, Qt::Key_Escape);
    window.close();
    EXPECT_EQ(stops, 2);
}
