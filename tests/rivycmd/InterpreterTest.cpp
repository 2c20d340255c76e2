// The grammar of settings files, seen through what a run is told.
#include "maplib/MapSession.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "rivycmd/cmd/CommandLine.h"
#include "rivycmd/cmd/KommTolk.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <gtest/gtest.h>

namespace {

// Writes down what it is told. PAIR takes two values, FLAG none, BAD refuses its value.
struct Recorder : SettingsHooks {
    QStringList told;

    void section(char letter, const QString& link) override { told += QStringLiteral("§%1%2").arg(letter).arg(link); }
    Key startKey(const QString& key) override {
        if (key != QLatin1String("FLAG"))
            return Key::TakesValues;
        told += key;
        return Key::Complete;
    }
    Value value(const QString& key, const QString& value, int number) override {
        told += QStringLiteral("%1%2=%3").arg(key).arg(number).arg(value);
        return {.ok = key != QLatin1String("BAD"), .wantsMore = key == QLatin1String("PAIR") && number == 1};
    }
    std::optional<QString> macro(const QString& name) override {
        return name == QLatin1String("OWN") ? std::optional(QStringLiteral("own")) : std::nullopt;
    }
    void command(const QString& line) override { told += line; }
    void start(bool now, bool) override { told += now ? QStringLiteral("start") : QStringLiteral("show"); }
};

class Interpreter : public testing::Test {
protected:
    void SetUp() override {
        runState() = {};
        runState().para.interactive = false;
        KommTolk::ResetMessages(&page);
        auto& project = ProjUtil::ActiveProject();
        project.projectFolder = home->path();
        project.mapName = QStringLiteral("Norra");
        ProjUtil::ProjectLevels() = {home->path()};
        QDir(home->path()).mkpath(QStringLiteral("RITVY.UBE"));
    }
    void TearDown() override { runState() = {}; }

    QString read(const QString& text, char run = 'K', const QStringList& arguments = {}) {
        Recorder recorder;
        const QStringList lines = text.split(u'\n');
        const auto end = KommTolk::InterpretCommandFile(run, QStringLiteral("x"), arguments, recorder, &lines);
        return recorder.told.join(u'|') + (end == KommTolk::End::Done   ? QString()
                                           : end == KommTolk::End::Menu ? QStringLiteral("|menu")
                                                                        : QStringLiteral("|failed"));
    }

    std::unique_ptr<QTemporaryDir> home = TestSupport::scratchHome();
    ScriptedMessages said;
    MapSession map;
    SessionScope scope{map};
    RunReport page;
};

} // namespace

TEST_F(Interpreter, TellsKeysSectionsAndValues) {
    const struct {
        const char *text, *told;
    } cases[] = {
        {"PAIR: 'A b' c", "PAIR1=A b|PAIR2=C"},
        {"FLAG: å: 'ö' ; X: '' fritt Y: 1", "FLAG|Å1=ö|X1="},
        {"; X: 1", "X1=1"},
        {"fri text X: 1", ""},
        {"PAIR: 1", "PAIR1=1|failed"},
        {"BAD: 1\nX: 1", "BAD1=1|failed"},
        {"BLAD: x ; FYRA: abcdef X: %BLAD%%FYRA%-%OWN%", "X1=XABCD-own"},
        {"X: %NONE%", "|failed"},
        {"X: 100%", "|failed"},
        {"BLAD: a BLAD: '%%' X: 1", "|failed"},
        {"DELBLAD: 2,4 KOL: 10 X: '%RAD%%SKIKT%'", "X1=210"},
        {"DELBLAD: 11", "|failed"},
        {"KOL: 0", "|failed"},
        {"X: 1 STARTDIREKT: X: 2 STARTDIREKT:", "X1=1|start|X1=2|start"},
        {"X: 1 STARTMENY: X: 2\nX: 3", "X1=1|menu"},
        {"#KARTA ; kommentar\n#NOTERING ;\nKarta: gammal\n#FUNKTIONER\nX: 1\n#STYRRUBRIKER\nVäst: km",
         "§k|§n|§f|X1=1|§s"},
    };
    for (const auto& [text, told] : cases)
        EXPECT_EQ(read(QString::fromUtf8(text)), QString::fromUtf8(told)) << text;
}

TEST_F(Interpreter, NamesTheLineThatIsWrong) {
    read(QStringLiteral("X: 1\nBAD: 2"));
    EXPECT_EQ(runState().errorText, QStringLiteral("KOMMANDOFIL FEL.  Rad: 2\r\nBAD: 2"));
    EXPECT_EQ(page.lines(), QStringList{QStringLiteral("FEL: ") + runState().errorText});
}

TEST_F(Interpreter, WithoutAPersonNothingGoesOnAfterALook) {
    EXPECT_EQ(read(QStringLiteral("INTERAKTIVT: STARTDIREKT:")), QStringLiteral("show|failed"));
    said.answer(Answer::Yes);
    EXPECT_EQ(read(QStringLiteral("INTERAKTIVT: STARTDIREKT:")), QStringLiteral("show|start"));
}

TEST_F(Interpreter, ArgumentsAreWordsUnlessQuoted) {
    const auto parameter = [](const QStringList& arguments, int n) {
        return KommTolk::Parameter(arguments, n).value_or(QStringLiteral("-"));
    };
    EXPECT_EQ(parameter({"12", "'a", "and", "b'", "c"}, 2), "a and b");
    EXPECT_EQ(parameter({"12", "'a", "and", "b'", "c"}, 3), "c");
    EXPECT_EQ(parameter({"'abc'"}, 1), "abc");
    EXPECT_EQ(parameter({"a \"b\" c"}, 1), "a \"b\" c");
    EXPECT_EQ(parameter({"'a", "b"}, 1), "a b");
    EXPECT_EQ(parameter({"a"}, 2), "-");
    EXPECT_EQ(read(QStringLiteral("X: %2% Y: %1%"), 'K', {"a b", "Ö"}), QStringLiteral("X1=Ö|Y1=a b"));
    EXPECT_EQ(read(QStringLiteral("X: %1%"), 'K', {"skog%20karta.shp"}), QStringLiteral("X1=skog%20karta.shp"));
    EXPECT_EQ(read(QStringLiteral("X: %1%"), 'K', {"%2%", "50%"}), QStringLiteral("X1=50%"));
    EXPECT_EQ(read(QStringLiteral("X: %1%"), 'K', {"%1%"}), QStringLiteral("|failed")); // would never end
}

TEST_F(Interpreter, SectionsCanLieInOtherFiles) {
    const QString linked = home->filePath(QStringLiteral("RITVY.UBE/EkSTANDARD.INS"));
    ASSERT_TRUE(Text::writeLines(linked, {QStringLiteral("#KARTA"), QStringLiteral("X: 1")}));
    EXPECT_EQ(read(QStringLiteral("#KARTA ;#R STANDARD\nY: 2"), 'E'), QStringLiteral("§kR STANDARD|X1=1|Y1=2"));
    ASSERT_TRUE(Text::writeLines(linked, {QStringLiteral("#KARTA ;#R MER"), QStringLiteral("X: 1")}));
    EXPECT_EQ(read(QStringLiteral("#KARTA ;#R STANDARD"), 'E'), QStringLiteral("§kR STANDARD|X1=1"));
    EXPECT_EQ(page.lines().last(), QStringLiteral("OBS!! En länk i en länkad fil följs inte: #KARTA ;#R MER"));
    ASSERT_TRUE(Text::writeLines(linked, {QStringLiteral("BAD: 1")}));
    EXPECT_EQ(read(QStringLiteral("#KARTA ;#R STANDARD"), 'E'), QStringLiteral("§kR STANDARD|BAD1=1|failed"));
    EXPECT_EQ(runState().errorText, QStringLiteral("Fel i filen :") + linked);
    EXPECT_EQ(read(QStringLiteral("#KARTA ;#R SAKNAS"), 'E'), QStringLiteral("§kR SAKNAS|failed"));
    EXPECT_TRUE(runState().errorText.endsWith(QStringLiteral("EkSAKNAS.INS\" saknas.")));
}

TEST_F(Interpreter, TheLogLiesInTheMapUnlessItSaysWhere) {
    const QString inMap = home->filePath(QStringLiteral("Norra/A.LOG"));
    const struct {
        QString value, file;
    } cases[] = {{QStringLiteral("a.log"), inMap},
                 {QStringLiteral("'norra\\A.LOG'"), inMap},
                 {QStringLiteral("'/tmp/x.log'"), QStringLiteral("/tmp/x.log")},
                 {QStringLiteral("-"), {}}};
    for (const auto& [value, file] : cases) {
        read(QStringLiteral("LOGFIL: ") + value);
        EXPECT_EQ(runState().para.logFileName, file);
        EXPECT_EQ(runState().para.logFileGiven, !file.isEmpty());
    }
}

TEST_F(Interpreter, ExpandedWordsOfCommandsKeepTheirBlanksAndCase) {
    const QString start = QStringLiteral("#COMMANDS\n");
    EXPECT_EQ(read(start + QStringLiteral("EXPORT: 'P Ut' %1% %9% x\nSTARTDIREKT:\nefter"), 'B', {"Min mapp"}),
              QStringLiteral("EXPORT: 'P Ut' 'Min mapp' X"));
    EXPECT_EQ(read(start + QStringLiteral("PLOT: %1%"), 'B', {"Per's"}), QStringLiteral("PLOT: \"Per's\"|menu"));
    const auto command = CommandLine::parse(QStringLiteral("först PLOT: \"Per's\" 'P A b' c"));
    ASSERT_TRUE(command);
    EXPECT_EQ(command->name, "PLOT");
    EXPECT_EQ(command->arguments, (QStringList{"Per's", "P A b", "C"}));
}

TEST_F(Interpreter, ValuesCannotAddCommandsToTheShell) {
    const QString line = QStringLiteral("#COMMANDS\nDOS: 'cp' %1% b\nSTARTDIREKT:");
    EXPECT_EQ(read(line, 'B', {"min fil.txt"}), QStringLiteral("DOS: cp \"min fil.txt\" B"));
    for (const char* value : {"a;rm b", "$(x)", "`x`", "a\nb", "a\"b", "a'b", "a|b", "a&b", "a>b", "a\\"})
        EXPECT_TRUE(read(line, 'B', {QString::fromUtf8(value)}).endsWith(QStringLiteral("|failed"))) << value;
}

TEST_F(Interpreter, TheFirstErrorAndWarningCount) {
    for (const char* line : {"OBS!! a", "FEL : x", "FEL: b", "FEL: c", "OBS!! d"})
        page.add(QString::fromUtf8(line));
    RunReport batch;
    runState().para.copyTo = &batch;
    KommTolk::TransferMessages();
    KommTolk::TransferMessages();
    EXPECT_EQ(runState().errorText, " b");
    EXPECT_EQ(runState().warningText, " a");
    EXPECT_EQ(batch.lines(), page.lines());
}
