#include "platform/devices/DeviceStore.h"
#include "platform/base/Files.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(FolderDeviceTest, LinksAndOtherPlacesAreNoPartOfIt) {
    QTemporaryDir home;
    const QDir folder(home.path());
    folder.mkpath("phone/Ritvy");
    Files::writeAll(home.filePath("secret"), "x");
    QFile::link(home.path(), home.filePath("phone/circle"));
    QFile::link(home.filePath("secret"), home.filePath("phone/secret"));
    FolderDevice phone(home.filePath("phone"));
    ASSERT_EQ(phone.find("\\*").size(), 1u);
    EXPECT_EQ(phone.find("*")[0].name, "Ritvy");
    EXPECT_FALSE(phone.read("..\\secret").has_value());
    EXPECT_FALSE(phone.remove("Ritvy/../../secret") || phone.makeFolder("../new") || phone.write("../secret", "y"));
    EXPECT_EQ(Files::readAll(home.filePath("secret")), QByteArray("x"));
    EXPECT_TRUE(phone.makeFolder("Ritvy\\a") && phone.makeFolder("ritvy/A") && phone.write("Ritvy/a/b", "1"));
    EXPECT_FALSE(phone.removeFolder("Ritvy/a")) << "it is not empty";
    EXPECT_TRUE(phone.remove("Ritvy/a/b") && phone.removeFolder("Ritvy/a"));
}
