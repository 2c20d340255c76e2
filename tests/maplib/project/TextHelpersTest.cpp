#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

TEST(UbeUtils, ValuesAndCommentsLoseOnlyTheBlanksBetweenThem) {
    const auto [value, comment] = UbeUtils::SplitValueComment(QStringLiteral("  abc  ;  def  "));
    EXPECT_EQ(value, QStringLiteral("  abc"));
    EXPECT_EQ(comment, QStringLiteral("def  "));
    EXPECT_EQ(UbeUtils::SplitValueComment(QStringLiteral("abc ")).value, QStringLiteral("abc "));
    EXPECT_EQ(UbeUtils::SplitColumns(QStringLiteral("0101 ; Norra ; 3;")), (QStringList{"0101", "Norra", "3"}));
}

TEST(UbeUtils, NumbersInEditFields) {
    EXPECT_EQ(UbeUtils::StrToFloatRange(QStringLiteral("1,5"), 1, 2), 1.5);
    EXPECT_FALSE(UbeUtils::StrToFloatRange(QStringLiteral("2.1"), 1, 2));
}

TEST(UbeUtils, CaptionsLoseMnemonicAndDots) {
    EXPECT_EQ(UbeUtils::CleanCaption(QStringLiteral("&Block kommandon...")), QStringLiteral("Block kommandon"));
    EXPECT_EQ(UbeUtils::CleanCaption(QStringLiteral("Punkt && yta")), QStringLiteral("Punkt && yta"));
}

TEST(UbeUtils, OldListFilesAreConvertedOnceAndQuotationMarksStay) {
    const auto home = TestSupport::scratchHome();
    const QString path = Paths::join(home->path(), QStringLiteral("KARTOR.LST"));
    EXPECT_TRUE(UbeUtils::LoadListFile(path).isEmpty());

    Files::writeAll(path, "SJ\x99N ; Sj\x94n vid \x8Fkra\r\nSk\x94v ; \x84lgar\r\n");
    const QStringList converted{QStringLiteral("SJÖN ; Sjön vid Åkra"), QStringLiteral("Sköv ; älgar")};
    EXPECT_EQ(UbeUtils::LoadListFile(path), converted);
    EXPECT_EQ(Text::readLines(path).lines, converted);
    EXPECT_EQ(UbeUtils::LoadListFile(path), converted);

    for (const QByteArray& text :
         {QByteArray("Plan \x94Norra\x94 ; \x91nya\x92"), QByteArray("\x94L\xE4ger\x94 \x86")}) {
        Files::writeAll(path, text + "\r\n");
        EXPECT_EQ(UbeUtils::LoadListFile(path), QStringList{Text::decode(text)});
        EXPECT_EQ(Files::readAll(path), text + "\r\n");
    }
}

TEST(CmdPUtil, LinesAreReadWordByWord) {
    const QString line = QStringLiteral("  abc  'De f' '' Karta: 'Min karta:' x");
    qsizetype at = 0;
    EXPECT_EQ(CmdPUtil::NextToken(at, line), QStringLiteral("ABC"));
    EXPECT_EQ(CmdPUtil::NextToken(at, line), QStringLiteral("De f"));
    EXPECT_EQ(CmdPUtil::NextToken(at, line), QString());
    EXPECT_EQ(CmdPUtil::NextKey(at, line), QStringLiteral("KARTA"));
    EXPECT_EQ(CmdPUtil::NextKey(at, line), QStringLiteral("Min karta"));
    EXPECT_EQ(CmdPUtil::NextToken(at, line), QStringLiteral("X"));
    EXPECT_FALSE(CmdPUtil::NextToken(at, line));
    at = 0;
    EXPECT_EQ(CmdPUtil::NextToken(at, QStringLiteral("'öppen")), QStringLiteral("öppen"));
}

TEST(CmdPUtil, HeadingsLinksAndParameters) {
    const struct {
        char run;
        const char* heading;
        char letter;
    } cases[] = {
        {'E', "#KAPNING", 'a'}, {'P', "#FONT", 'o'}, {'E', "#KARTA", 'k'}, {'K', "#Kapning", 'k'}, {'E', "", '?'}};
    for (const auto& c : cases)
        EXPECT_EQ(CmdPUtil::SectionLetter(c.run, QString::fromLatin1(c.heading)), c.letter) << c.heading;

    MapSession session;
    const SessionScope scope(session);
    ProjUtil::ProjectLevels() = {"c", "b", "a"};
    EXPECT_EQ(CmdPUtil::DeepestLinkLevel({"#Karta ;#1 Skog", "#Form ;#R X", "Fil: 'a' ;#K nej"}), 1);
    EXPECT_EQ(CmdPUtil::MaxParameterNumber({"Karta: %2%", "%ACTFILVAL% %0% 50% 7%8%"}), 8);

    QStringList lines{"#Karta", "Karta: %1%", "#Styrrubriker", "Vilken karta", "", "Vilket blad", "#Form", "x"};
    EXPECT_EQ(CmdPUtil::ExtractStyrSection(lines), (QStringList{"Vilken karta", "Vilket blad"}));
    EXPECT_EQ(lines, (QStringList{"#Karta", "Karta: %1%", "", "#Form", "x"}));
}
