#include "platform/devices/Unpack.h"
#include "platform/base/Files.h"
#include "tests/support/ZipFile.h"

#include <QDir>
#include <QMap>
#include <QTemporaryDir>

namespace {

class UnpackTest : public testing::Test {
protected:
    QTemporaryDir home;
    QString archive = home.filePath("a.zip"), folder = home.filePath("in/here");
    // Each item's error.
    QMap<QString, QString> unpack() {
        QMap<QString, QString> errors;
        count = Unpack::zip(archive, folder, [&](const Unpack::Item& item) { errors.insert(item.name, item.error); });
        return errors;
    }
    std::optional<int> count;
};

} // namespace

TEST_F(UnpackTest, ItemsComeUnderTheirOwnNames) {
    makeZip(archive,
            {{"sub/", ""}, {"sub\\deep/a.txt", "first"}, {"Översikt.txt", QByteArray(300000, 'x')}, {"tom", ""}});
    Files::makeFolder(folder);
    Files::writeAll(folder + "/tom", "older");
    for (const QString& error : unpack())
        EXPECT_TRUE(error.isEmpty()) << error.toStdString();
    EXPECT_EQ(count, 4);
    EXPECT_EQ(Files::readAll(folder + "/sub/deep/a.txt"), QByteArray("first"));
    EXPECT_EQ(Files::readAll(folder + "/Översikt.txt"), QByteArray(300000, 'x'));
    EXPECT_EQ(Files::readAll(folder + "/tom"), QByteArray(""));
}

TEST_F(UnpackTest, NothingLeavesTheFolderOrFillsTheDisk) {
    makeZip(archive, {{"../out.txt", "x"},
                      {"/root.txt", "x"},
                      {"a/../../b", "x"},
                      {"C:\\w.txt", "x"},
                      {"good", "x"},
                      {"zeros", QByteArray(120 << 20, '\0')}});
    const auto errors = unpack();
    for (const char* name : {"../out.txt", "/root.txt", "a/../../b", "C:/w.txt"})
        EXPECT_EQ(errors[name], "otillåtet namn") << name;
    EXPECT_EQ(errors["zeros"], "orimligt stor");
    EXPECT_EQ(QDir(folder).entryList(QDir::Files), QStringList("good"));
    EXPECT_EQ(QDir(home.path()).entryList(QDir::Files), QStringList("a.zip"));
}

TEST_F(UnpackTest, ADamagedItemLeavesTheOlderFile) {
    makeZip(archive,
            {{"a.txt", QByteArray("some words that are long enough to be packed, some words")}, {"b.txt", "b"}});
    QByteArray bytes = *Files::readAll(archive);
    const qsizetype directory = bytes.indexOf("PK\1\2");
    bytes[directory + 24] = 10; // it says that it is shorter
    Files::writeAll(archive, bytes);
    Files::makeFolder(folder);
    Files::writeAll(folder + "/a.txt", "older");
    EXPECT_FALSE(unpack()["a.txt"].isEmpty());
    EXPECT_EQ(Files::readAll(folder + "/a.txt"), QByteArray("older"));
    EXPECT_EQ(Files::readAll(folder + "/b.txt"), QByteArray("b"));

    Files::writeAll(archive, "no archive");
    unpack();
    EXPECT_EQ(count, std::nullopt);
}
