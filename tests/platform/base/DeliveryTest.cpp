// An installation that people work in: what they changed stays, the rest follows the newest build.
#include "platform/base/Delivery.h"
#include "platform/base/Files.h"

#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class Delivery : public testing::Test {
protected:
    static void put(const QTemporaryDir& folder, const QString& name, QByteArrayView text) {
        const QString path = folder.filePath(name);
        ASSERT_TRUE(Files::makeFolder(path.section(u'/', 0, -2)) && Files::writeAll(path, text));
    }
    QByteArray installed(const QString& name) {
        return Files::readAll(folder_.filePath(name)).value_or(QByteArrayLiteral("(gone)"));
    }
    QStringList deliver(const QTemporaryDir& made) { return ::deliver(made.path(), folder_.path()); }

    void SetUp() override {
        for (const char* name : {"a.ini", "b.ini", "c.ini", "old.ini", "Ekbacken/FAST2.btr", "Ekbacken/map.KAR"})
            put(first_, name, "1");
        EXPECT_EQ(deliver(first_), QStringList());
        for (const char* name : {"a.ini", "b.ini", "new.ini", "Ekbacken/FAST2.btr", "Ekbacken/map.KAR"})
            put(second_, name, "2");
        put(second_, "c.ini", "1");
    }
    QTemporaryDir folder_, first_, second_;
};

} // namespace

TEST_F(Delivery, ReplacesOnlyWhatIsAsItWasDelivered) {
    put(folder_, "a.ini", "mine");
    put(folder_, "c.ini", "mine"); // there is no newer one
    put(folder_, "new.ini", "mine too");
    put(folder_, "Ekbacken/map.KAR", "mine"); // holds its registers with it
    const QStringList left{"Ekbacken", "a.ini", "new.ini"};
    for (int build = 0; build < 2; ++build) {
        EXPECT_EQ(deliver(second_), left);
        EXPECT_EQ(installed("a.ini"), "mine");
        EXPECT_EQ(installed("b.ini"), "2");
        EXPECT_EQ(installed("c.ini"), "mine");
        EXPECT_EQ(installed("new.ini"), "mine too");
        EXPECT_EQ(installed("old.ini"), "(gone)");
        EXPECT_EQ(installed("Ekbacken/FAST2.btr"), "1");
        EXPECT_EQ(installed("Ekbacken/map.KAR"), "mine");
    }
    // What is deleted comes back new.
    Files::remove(folder_.filePath("a.ini"));
    Files::removeFolder(folder_.filePath("Ekbacken"));
    EXPECT_EQ(deliver(second_), QStringList("new.ini"));
    EXPECT_EQ(installed("a.ini"), "2");
    EXPECT_EQ(installed("Ekbacken/map.KAR"), "2");
}

TEST_F(Delivery, NothingIsTakenFromARunningProgram) {
    QFile::copy(QStandardPaths::findExecutable("sleep"), folder_.filePath("plan"));
    QProcess program;
    program.start(folder_.filePath("plan"), {"60"});
    ASSERT_TRUE(program.waitForStarted());
    EXPECT_TRUE(deliver(second_).contains("Ekbacken"));
    EXPECT_EQ(installed("Ekbacken/FAST2.btr"), "1");
    EXPECT_EQ(installed("new.ini"), "2");
    program.kill();
    program.waitForFinished();
    EXPECT_EQ(deliver(second_), QStringList());
    EXPECT_EQ(installed("Ekbacken/FAST2.btr"), "2");
}

TEST_F(Delivery, ARegisterThatIsBeingWrittenIsLeft) {
    put(folder_, "Ekbacken/FAST2.btr-journal", "");
    EXPECT_EQ(deliver(second_), QStringList("Ekbacken"));
    EXPECT_EQ(installed("Ekbacken/FAST2.btr"), "1");
}
