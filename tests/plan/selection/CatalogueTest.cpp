#include "plan/stands/catalogue/FieldCatalogue.h"
#include "platform/base/Paths.h"
#include "tests/plan/property/PropertyFixture.h"

class CatalogueTest : public PropertyTest {};

TEST_F(CatalogueTest, NamesFieldsForConditionsWithAndWithoutAFile) {
    QStringList names, fields;
    LasFilterFalt(names, fields, plan());
    EXPECT_EQ(names[fields.indexOf("AREAL")], "Areal");
    EXPECT_EQ(names[fields.indexOf("UTGP1")], "Uttag1") << "what a planner enters";
    EXPECT_EQ(names.size(), QSet<QString>(names.begin(), names.end()).size());

    ASSERT_TRUE(Files::writeAll(home->filePath("plan"), "the program")); // its name is taken in the program folder
    const QString path = AktivaFaltFil(plan().project());
    ASSERT_TRUE(Files::makeFolder(Paths::folderOf(path)));
    ASSERT_TRUE(Files::writeAll(path, "AREAL ; Areal (ha) ; 10100\r\nALDER;\xc5lder;1\r\nBORTA ; Borta ; 11111\r\n"));
    LasFilterFalt(names, fields, plan());
    EXPECT_EQ(names, QStringList{"Arealha"});
    EXPECT_EQ(fields, QStringList{"AREAL"}) << "a field that the register lacks cannot be asked for";
    ASSERT_TRUE(Files::writeAll(path, "UTGP1 ; Uttag 1 ; 00100\r\nUTGV1 ; Uttag 1 ; 00100\r\n"));
    LasFilterFalt(names, fields, plan());
    EXPECT_EQ(names, (QStringList{"Uttag1", "Uttag1_UTGV1"})) << "two fields of one name stay apart";
    ASSERT_TRUE(Files::writeAll(path, "AREAL ; Areal (ha) ; 10100\r\nALDER;\xc5lder;1\r\nBORTA ; Borta ; 11111\r\n"));

    auto catalogue = readFieldCatalogue(path);
    ASSERT_TRUE(catalogue && catalogue->size() == 3);
    EXPECT_TRUE((*catalogue)[0].table && !(*catalogue)[0].form && (*catalogue)[0].filter && !(*catalogue)[0].exported);
    EXPECT_TRUE((*catalogue)[1].table && !(*catalogue)[1].form) << "missing flags are not set";
    ASSERT_TRUE(writeFieldCatalogue(path, *catalogue));
    EXPECT_EQ(Files::readAll(path)->left(28), "AREAL ; Areal (ha) ; 10100\r\n")
        << "lines of unknown fields stay in the file";
    EXPECT_TRUE(Files::readAll(path)->contains("BORTA ; Borta ; 11111"));
}
