#include "maplib/geometry/ActionFile.h"
#include "platform/base/Files.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

TEST(ActionFile, RecordsAreAppendedInTheirFixedForm) {
    const auto home = TestSupport::scratchHome();
    ActionFile file(home->filePath(QStringLiteral("EKBA0101.KAR")));
    EXPECT_EQ(file.path(), home->filePath(QStringLiteral("EKBA0101.ATG")));
    const ActionRecord first{12, true, QStringLiteral("ANSLUT: Ny punkt"), QStringLiteral("#RITLINJE"), {70000, -5}};
    const ActionRecord second{3, false, QString(85, u'ö'), QStringLiteral("#RITPUNKT"), {1, 2}};
    file.add(first);
    ASSERT_TRUE(file.save());
    QByteArray bytes = Files::readAll(file.path()).value_or(QByteArray());
    EXPECT_EQ(bytes.left(11), QByteArray("\x01\x80\x01\x80\x0c\0\1ANSL", 11));
    // A record that was cut off does not push the others out of their places.
    ASSERT_TRUE(Files::writeAll(file.path(), bytes + "rest"));
    file.add(second);
    ASSERT_TRUE(file.save());
    bytes = Files::readAll(file.path()).value_or(QByteArray());
    ASSERT_EQ(bytes.size(), 2 * 124);
    EXPECT_EQ(bytes.mid(124 + 7, 81), QByteArray(80, '\xf6') + '#');
    const auto records = ActionFile::read(file.path());
    ASSERT_TRUE(records);
    ASSERT_EQ(records->size(), 2u);
    EXPECT_EQ(records->at(0).text, first.text);
    EXPECT_TRUE(records->at(0).done);
    EXPECT_EQ(records->at(0).at, first.at);
    EXPECT_EQ(records->at(1).command, second.command);
}
