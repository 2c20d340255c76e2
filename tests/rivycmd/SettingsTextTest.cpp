#include "rivycmd/cmd/SettingsText.h"

#include <gtest/gtest.h>

TEST(SettingsText, ComesBackAsItWas) {
    const QStringList lines{
        "OKÄND: %BASKAT%",
        "#NOTERING ;",
        "Räknar allt.",
        "",
        "#KARTA ;Norra skogen",
        "BASKAT: %1%  FILVAL: '*'  egen: 'Å ö'",
        "#FUNKTIONER ;#P Städa",
        "",
        "#FUNKTIONER ;",
        "KOLLAOBJEKT: 'Ja'",
        "STARTDIREKT:",
        "#STYRRUBRIKER",
        "Ange karta",
    };
    const SettingsText text('K', lines);
    EXPECT_EQ(text.lines(), lines);
    ASSERT_EQ(text.sections.size(), 4u);
    EXPECT_EQ(text.sections[1].note, "Norra skogen");
    EXPECT_EQ(text.sections[2].link, "P Städa");
    EXPECT_EQ(text.find('f'), 2);
    EXPECT_EQ(text.find('u'), -1);
    EXPECT_EQ(text.parameters(), 1);
    EXPECT_EQ(text.prompts, QStringList{"Ange karta"});
    EXPECT_EQ(SettingsText('K', {"FILVAL: %3% baskat: %1%"}).proposedPrompts(),
              (QStringList{"Ange karta", "", "Ange delblad"}));
}

TEST(SettingsText, FreeTextNeverBeginsASectionNorNamesAFile) {
    SettingsText text('K', {"#NOTERING ;"});
    text.sections[0].note = "# #på hösten";
    text.sections[0].lines = {"##KARTA", "# ", "a # b"};
    text.prompts = {"#1 karta", "Delblad"};
    const SettingsText again('K', text.lines());
    ASSERT_EQ(again.sections.size(), 1u);
    EXPECT_EQ(again.sections[0].lines, (QStringList{"KARTA", "", "a # b"}));
    EXPECT_EQ(again.sections[0].note, "på hösten");
    EXPECT_EQ(again.prompts, (QStringList{"1 karta", "Delblad"}));
}
