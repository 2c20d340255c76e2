#include "maplib/state/Meny.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"

#include <gtest/gtest.h>

namespace {

class MenyTest : public testing::Test {
protected:
    ~MenyTest() override { Meny::setCaptionReceiver({}); }
    ScriptedMessages said;
    MapSession session_;
    SessionScope scope_{session_};
};

Meny::MenuEntry entry(int menu, int index) {
    return Meny::MenuTables().menus[std::size_t(menu)][std::size_t(index)];
}

} // namespace

TEST_F(MenyTest, BuiltInWords) {
    EXPECT_EQ(Meny::WordOfKey('Q'), QStringLiteral("#AVSLUT"));
    EXPECT_EQ(Meny::WordOfKey(6), QStringLiteral("#LAGRA"));
    for (const int key : {0, 13, 65, 97, 199, 207, 216})
        EXPECT_EQ(Meny::WordOfKey(key), QString()) << key;
    EXPECT_EQ(Meny::MenuTables().numbered[22], QStringLiteral("#PARA3"));
    EXPECT_EQ(entry(3, 4), (Meny::MenuEntry{"#FYLLAI", "Fylla i"}));
}

TEST_F(MenyTest, MenuLinesChangeOnlyWhatTheyName) {
    Meny::SetMenuLines({"2 A RITYT", "3 12 KLAR", "4 5 NIO", "5 0 SPARA ; Spara allt", "5 6 VIT", "9 2 SIST ;Sist",
                        "5 7 FEL ; fel", "5 x FEL", "1 0 FEL", "2 1 FEL", "3 0 FEL", "4 31 FEL", "", "5", "5 0",
                        "5 1"});
    EXPECT_EQ(Meny::WordOfKey('A'), QStringLiteral("#RITYT"));
    EXPECT_EQ(Meny::WordOfKey(12), QStringLiteral("#KLAR"));
    EXPECT_EQ(Meny::MenuTables().numbered[5], QStringLiteral("#NIO"));
    EXPECT_EQ(entry(0, 0), (Meny::MenuEntry{"#SPARA", "Spara allt"}));
    EXPECT_EQ(entry(0, 1), (Meny::MenuEntry{"#RITPUNKT", "Rita punkter"}));
    EXPECT_EQ(entry(0, 6), (Meny::MenuEntry{"#VIT", "#VIT"}));
    EXPECT_EQ(entry(4, 2), (Meny::MenuEntry{"#SIST", "Sist"}));
    Meny::SetMenuLines({});
    EXPECT_EQ(entry(0, 0), (Meny::MenuEntry{"#RITALLT", "Rita allt"}));
}

TEST_F(MenyTest, ScanCodesOfTheKeyTableBecomeLetters) {
    QByteArray table(336, '\0');
    table.replace(0, 6, "#PARA1")
        .replace(21, 3,
                 "\x1e"
                 "1x")
        .replace(42, 2, "41")
        .replace(63, 2,
                 "\x1e"
                 "2");
    Meny::SetKeyTable(table);
    Meny::ConvertKeyScanCodes();
    EXPECT_EQ(Meny::WordOfKey(200), QStringLiteral("#PARA1"));
    EXPECT_EQ(Meny::WordOfKey(201), QStringLiteral("A1x"));
    EXPECT_EQ(Meny::WordOfKey(202), QStringLiteral("41"));
    EXPECT_EQ(Meny::WordOfKey(203), QStringLiteral("\x1e"
                                                   "2"));
    Meny::SetKeyTable(QByteArray(30, 'x')); // a cut table
    EXPECT_EQ(Meny::WordOfKey(200).size(), 21);
    EXPECT_EQ(Meny::WordOfKey(201), QStringLiteral("A1x"));
}

TEST_F(MenyTest, TheCaptionTellsMapSheetAndWhetherItIsActive) {
    QString caption;
    Meny::ShowKartCaption(); // nobody listens
    Meny::setCaptionReceiver([&](const QString& text) { caption = text; });
    ProjUtil::ActiveProject().mapName = QStringLiteral("FAST12");
    Meny::SetSheetName(QStringLiteral("Norra"));
    Meny::ShowKartCaption();
    EXPECT_EQ(caption, QStringLiteral("FAST12 - 0101 Norra"));
    RivData::map().program.fileLocking = true;
    RivData::map().fileActive = false;
    Meny::ShowKartCaption();
    EXPECT_EQ(caption, QStringLiteral("FAST12 - 0101 Norra  EJ aktiv"));
}

TEST_F(MenyTest, EscapeAsksOnceAndTheAnswerHolds) {
    Meny::SetAbortQuestion(QStringLiteral("Avbryt uppritningen"));
    EXPECT_FALSE(Meny::AbortRequested()); // no run, nobody can stop it
    said.cancelAfter(0).answer(Answer::No);
    {
        LongRun run(QStringLiteral("Ritar"));
        EXPECT_FALSE(Meny::AbortRequested());
        EXPECT_TRUE(said.last().contains(QStringLiteral("Avbryt uppritningen")));
        EXPECT_FALSE(Meny::AbortRequested());
        EXPECT_TRUE(run.step()); // the run itself goes on too
        EXPECT_EQ(said.said().size(), 1);
    }
    said.cancelAfter(0).answer(Answer::Yes);
    LongRun run(QStringLiteral("Ritar"));
    EXPECT_TRUE(Meny::AbortRequested());
    {
        MapSession other; // a run that visits other maps has been stopped there too
        const SessionScope visit(other);
        EXPECT_TRUE(Meny::AbortRequested());
    }
    EXPECT_EQ(said.said().size(), 2);
    Meny::ClearAbort();
}

TEST_F(MenyTest, NumbersAreAskedForWithinTheirRange) {
    const struct {
        const char* entered;
        int result;
    } cases[]{{"0,95", 1}, {"10.05", 10}, {"0,8", 7}, {"10,2", 7}, {"tio", 7}};
    for (const auto& c : cases) {
        said.clear();
        said.input(QLatin1String(c.entered));
        EXPECT_EQ(Meny::AskInteger(QStringLiteral("Antal"), 7, 1, 10), c.result) << c.entered;
        EXPECT_EQ(said.last() == QStringLiteral("Error: Felaktigt tal"), c.result == 7) << c.entered;
    }
    EXPECT_FALSE(Meny::AskReal(QStringLiteral("Längd"), 1.5, 0, 2)); // cancelled
}

TEST_F(MenyTest, QuestionsEndWithAQuestionMarkAndAreSafeUnanswered) {
    EXPECT_FALSE(Meny::AskYesNo(QStringLiteral("Ska kartan tas bort")));
    EXPECT_EQ(said.last(), QStringLiteral("Ask: Ska kartan tas bort?"));
}
