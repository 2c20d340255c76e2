#include "platform/registers/Db3.h"
#include "platform/base/Files.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>

class Db3 : public testing::Test {
protected:
    QByteArray bytes() { return Files::readAll(path).value_or(QByteArray()); }
    QTemporaryDir folder;
    QString path = folder.filePath("t.dbf");
    RDb3File table;
};

TEST_F(Db3, ANewFileIsADBaseTable) {
    ASSERT_TRUE(RDb3File::create(path, {"X,N,8,0", "T,C,30"}));
    EXPECT_EQ(bytes().left(12), QByteArray("\x03\x63\x0c\x18\0\0\0\0\x61\0\x27\0", 12));
    EXPECT_EQ(bytes().size(), 97);
    ASSERT_TRUE(RDb3File::create(path, {"area,N,4", "AREA,N,4", "Höjd m,N,4", "ABCDEFGHIJKLMN,C,5", "Area,N,4"}));
    ASSERT_TRUE(table.open(path));
    QStringList names;
    for (const RDb3File::FieldInfo& field : table.fields())
        names << field.name;
    EXPECT_EQ(names, (QStringList{"AREA", "AREA1", "HJDM", "ABCDEFGHIJK", "AREA12"}));
    QString error;
    for (const char* wrong : {"X", "X,N,x", "X,N,300", ",C,5"})
        EXPECT_FALSE(RDb3File::create(path, {QString(wrong)}, &error)) << wrong;
    EXPECT_EQ(table.fields().size(), 5u);
}

TEST_F(Db3, ValuesAreCutNeverSpilled) {
    ASSERT_TRUE(RDb3File::create(path, {"I,N,4,0", "F,N,8,3", "T,C,5,0"}));
    ASSERT_TRUE(table.open(path));
    ASSERT_TRUE(table.append());
    EXPECT_TRUE(table.setInteger("i", 123456) && table.setFloat("F", 2.5) && table.setText("T", "Åkerbruk"));
    ASSERT_TRUE(table.append());
    table.writeNextInteger(7);
    table.writeNextFloat(-1234567890.0);
    EXPECT_FALSE(table.setText("Z", "x"));
    ASSERT_TRUE(table.append()); // without a value it is none
    ASSERT_TRUE(table.close());
    EXPECT_EQ(bytes().mid(32 * 4 + 1, 18), " 1234   2.500\xc5kerb");
    EXPECT_EQ(bytes().mid(32 * 4 + 1 + 18, 5), "    7");

    ASSERT_TRUE(table.open(path, true));
    EXPECT_EQ(table.recordCount(), 2);
    EXPECT_FALSE(table.goTo(2));
    ASSERT_TRUE(table.goTo(0));
    EXPECT_EQ(table.value("F"), QVariant(2.5));
    EXPECT_EQ(table.value("T").toString(), "Åkerb");
    EXPECT_FALSE(table.value("Z").isValid());
    EXPECT_FALSE(table.setInteger("I", 1)); // read-only
}

TEST_F(Db3, ForeignHeadsTypesAndLongTextsAreUnderstood) {
    const RDb3File::Head head{.date = QDate(2026, 2, 3), .language = 0x57, .namesAsGiven = true};
    ASSERT_TRUE(RDb3File::create(path, {"Höjd m,N,8,2", "id,I,4", "x,O,8", "ok,L,1", "long,C,300"}, head));
    ASSERT_TRUE(table.open(path) && table.append());
    EXPECT_EQ(bytes().mid(1, 3), "\x7e\x02\x03");
    EXPECT_EQ(table.language(), 0x57);
    EXPECT_EQ(table.fields()[0].name, "Höjd m");
    const QString text(300, u'å');
    EXPECT_TRUE(table.setFloat("höjd M", -0.5) && table.setInteger("ID", -7) && table.setFloat("X", 2.25) &&
                table.setText("ok", "t") && table.setText("LONG", text));
    table.setDate(QDate(2027, 4, 5));
    ASSERT_TRUE(table.close());
    EXPECT_EQ(bytes().mid(1, 3), "\x7f\x04\x05");
    EXPECT_EQ(bytes().mid(32 * 6 + 1, 13), QByteArray("    -0.50\xf9\xff\xff\xff", 13));

    ASSERT_TRUE(table.open(path, true) && table.goTo(0));
    EXPECT_EQ(table.text("long"), text);
    EXPECT_EQ(table.integer("Höjd m"), -1);
    EXPECT_EQ(table.integer("id"), -7);
    EXPECT_EQ(table.text("x"), "2.25");
    EXPECT_EQ(table.text("ok"), "true");
    EXPECT_TRUE(table.isWhole());

    // Level 5: longer names, and the descriptors begin later.
    QByteArray five(68 + 48 + 1 + 6, '\0');
    five[0] = 5, five[4] = 2, five[8] = 68 + 48 + 1, five[10] = 6;
    five.replace(68, 2, "NR"), five[100] = 'N', five[101] = 5;
    five.replace(117, 6, "   12 ");
    Files::writeAll(path, five);
    ASSERT_TRUE(table.open(path, true) && table.goTo(0));
    EXPECT_EQ(table.integer("nr"), 12);
    EXPECT_FALSE(table.isWhole()) << "it promises two records";
}

TEST_F(Db3, ACutOrForeignFileStaysClosed) {
    ASSERT_TRUE(RDb3File::create(path, {"I,N,4,0"}));
    const QByteArray whole = bytes();
    for (const QByteArray& wrong : {whole.left(40), QByteArray(200, '\0'), QByteArray("text")}) {
        Files::writeAll(path, wrong);
        EXPECT_FALSE(table.open(path));
        EXPECT_FALSE(table.append() || table.goTo(0) || table.isOpen());
    }
    EXPECT_FALSE(table.open(folder.filePath("none.dbf")));
}
