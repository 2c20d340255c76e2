// The library in a program that knows nothing of Qt, has no display and may be killed at any moment.
#include "common/records/Fast.h"
#include "platform/base/Files.h"
#include "platform/base/Settings.h"
#include "platform/registers/Db3.h"
#include "platform/registers/RecordManager.h"
#include "tests/kvstod2/PcSkog.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QProcess>
#include <QRandomGenerator>
#include <QThread>
#include <gtest/gtest.h>

#include <set>

namespace {

class PlainHost : public testing::Test {
protected:
    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();

    void SetUp() override {
        PcSkog::install(home->path());
        Register reg;
        ASSERT_EQ(reg.open(home->filePath("Ekbacken/FAST2.btr"), Fast::definition()), RegisterStatus::Ok);
        ASSERT_EQ(reg.first(), RegisterStatus::Ok);
        Files::writeAll(home->filePath("fast.bin"), reg.record());
    }
    void start(QProcess& host, const QString& work) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"})
            environment.remove(name);
        environment.insert("GRANSYN_HOME", home->path());
        environment.insert("GRANSYN_SETTINGS", home->filePath("settings.ini"));
        host.setProcessEnvironment(environment);
        host.start(PLAIN_HOST, {KVSTOD2, home->path(), work});
    }
    QString run(const QString& work) {
        QProcess host;
        start(host, work);
        EXPECT_TRUE(host.waitForFinished());
        EXPECT_EQ(host.exitCode(), 0) << host.readAllStandardError().toStdString();
        return QString::fromUtf8(host.readAllStandardOutput());
    }
};

} // namespace

TEST_F(PlainHost, PricesAndConvertsTexts) {
    EXPECT_TRUE(run("price").endsWith(" KVCUT\n"));
    const QByteArray log = Files::readAll(home->filePath("plain_host.log")).value_or("");
    EXPECT_TRUE(log.contains(">>SetPaths") && log.contains("hello from C")) << log.toStdString();
    QProcess host;
    start(host, "texts");
    ASSERT_TRUE(host.waitForFinished());
    EXPECT_EQ(host.readAllStandardOutput(), "Spara \xE5kanten 13 1\n");
}

TEST_F(PlainHost, TakesAPropertyAndItsMapIntoPcSkog) {
    const QString folder = home->filePath("Map/685030001/skogview");
    ASSERT_TRUE(Files::makeFolder(folder));
    ASSERT_TRUE(RDb3File::create(folder + "/ytor.dbf", {"id,I,4", "skifte,N,4", "avdnr,N,6", "avdnrdel,N,4"}));
    EXPECT_EQ(run("export").split('\n'),
              QStringList({"running 0, properties \"GSYMall\",\"Granliden\"", "map " + folder + ", progress shown",
                           "linked 1", "rebuilt 11, places 1", "copied 1", ""}));
    EXPECT_EQ(run("recover"), "\"Ekbacken 1:4\",\"GSYMall\",\"Granliden\"\n");
    EXPECT_EQ(PcSkog::read(home->filePath("Plan/avdkom.db")).at(0)["txtkommentar"], "Källan");
}

TEST_F(PlainHost, FillsAndEmptiesADevice) {
    QDir().mkpath(home->filePath("phone/Ritvy"));
    Files::writeAll(home->filePath("phone/Ritvy/kartor.lst"), "");
    Settings::setText(Settings::root + "\\Portabla enheter", "Telefon", home->filePath("phone"));
    EXPECT_EQ(run("device"), "Telefon 1 -1\nffff -1 ffff -1 1 2006 ffff ffff 8 Ekbacken 1 1\n0\n");
    EXPECT_EQ(Files::readAll(home->filePath("back.bin")), Files::readAll(home->filePath("fast.bin")));
}

TEST_F(PlainHost, KilledAtAnyMomentItLeavesAllOrNothing) {
    QProcess whole;
    const auto from = std::chrono::steady_clock::now();
    start(whole, "export");
    ASSERT_TRUE(whole.waitForFinished());
    const auto needed = (std::chrono::steady_clock::now() - from) / std::chrono::milliseconds(1);
    const auto properties = [&](const char* table) {
        std::set<QString> found;
        for (const PcSkog::Row& row : PcSkog::read(home->filePath("Plan/") + table))
            found.insert(row["fastid"]);
        return found;
    };
    for (int i = 0; i < 12; ++i) {
        QProcess host;
        start(host, "export");
        host.waitForStarted();
        QThread::msleep(QRandomGenerator::global()->bounded(quint32(needed)));
        host.kill();
        host.waitForFinished();
        run("recover");
        std::set<QString> all = properties("fastigh.db");
        ASSERT_EQ(properties("pcskog2native.db").size() + 2, all.size());
        all.erase("1"); // the template has no stands
        for (const char* table : {"avd.db", "atg.db"})
            ASSERT_EQ(properties(table), all) << table;
        for (const QString& name : QDir(home->filePath("Plan")).entryList(QDir::Files))
            ASSERT_FALSE(name.contains("~OLD")) << name.toStdString();
    }
}
