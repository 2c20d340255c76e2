#include "platform/base/Messages.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/LongRun.h"

#include <QRegularExpression>
#include <QTemporaryDir>
#include <gtest/gtest.h>

static QString s(const char* text) {
    return QString::fromUtf8(text);
}

TEST(Messages, AScriptAnswersInTurnAndKeepsWhatWasSaid) {
    ScriptedMessages script;
    script.answer(Answer::Yes).input(s("Åsen")).choose(2);
    EXPECT_EQ(messages().ask(s("Spara?")), Answer::Yes);
    EXPECT_EQ(messages().ask(s("Radera?"), Answer::Cancel), Answer::Cancel) << "the safe answer when none is left";
    EXPECT_FALSE(messages().confirm(s("Säkert?")));
    EXPECT_EQ(messages().inputText({}, s("Namn"), {}), s("Åsen"));
    EXPECT_FALSE(messages().inputText({}, s("Namn"), {}));
    int value = 7;
    EXPECT_FALSE(AskInteger({}, s("Antal"), value));
    EXPECT_EQ(value, 7);
    script.input(s("12")).input(s("tolv"));
    EXPECT_TRUE(AskInteger({}, s("Antal"), value));
    EXPECT_EQ(value, 12);
    EXPECT_TRUE(AskInteger({}, s("Antal"), value));
    EXPECT_EQ(value, 0);
    EXPECT_EQ(messages().chooseFromList({}, {}, {}), 2);
    traceLog().takeLines();
    ShowError(s("Fel fil"));
    EXPECT_EQ(script.last(), s("Error: Fel fil"));
    EXPECT_EQ(traceLog().takeLines(), QStringList{s("Error\r\nFel fil")});
    EXPECT_EQ(script.said().size(), 10);
}

TEST(Messages, AnUnattendedRunGivesTheSafeAnswer) {
    QStringList said;
    installMessages(std::make_unique<UnattendedMessages>(
        [&](UnattendedMessages::Kind kind, const QString& text) { said += QString::number(int(kind)) + text; }));
    testing::internal::CaptureStderr();
    messages().error(s("Ingen karta"));
    EXPECT_EQ(messages().ask(s("Skriva över?"), Answer::No), Answer::No);
    messages().status(s("Läser"));
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "FEL: Ingen karta\nSkriva över? Nej\n");
    EXPECT_EQ(said, (QStringList{s("0Ingen karta"), s("3Skriva över? Nej"), s("4Läser")}));
    installMessages({});
}

TEST(LongRun, TheUserStopsTheOutermostRun) {
    ScriptedMessages script;
    script.cancelAfter(3);
    LongRun outer(s("Beräknar"), 10);
    int steps = 0;
    do {
        ++steps;
        LongRun inner(s("Del"), 100);
        EXPECT_TRUE(inner.step(50)) << "an inner run does not count for the outer";
    } while (outer.step());
    EXPECT_EQ(steps, 3);
    LongRun late(s("Mer"));
    EXPECT_TRUE(late.cancelled());
    EXPECT_TRUE(LongRun::active());
}

TEST(LongRun, EventsPassNowAndThen) {
    int pumped = 0;
    setEventPump([&] {
        ++pumped;
        LongRun other(s("Ur en händelse"));
        other.cancelled();
    });
    {
        ScriptedMessages script;
        script.cancelAfter(5);
        LongRun run(s("Beräknar"));
        while (run.step())
            ;
    }
    setEventPump({});
    EXPECT_EQ(pumped, 5);
    EXPECT_FALSE(LongRun::active());
}

TEST(Log, LinesScopesAndSwitches) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(s("plan.log")), ini = folder.filePath(s("plan.ini"));
    LogFile log;
    log.open(path);
    { const LogScope scope(log, s("Räkna(1)")); }
    log.close();
    const QString text = QString::fromUtf8(Files::readAll(path).value_or(""));
    EXPECT_TRUE(
        QRegularExpression(s("^>>Räkna\\(1\\)\n<<Räkna\\(1\\)\\. \\d+ \\d+\\.\\d{6}\n$")).match(text).hasMatch())
        << text.toStdString();

    ASSERT_TRUE(Files::writeAll(ini, "[development]\r\nlogging buffer=4\r\n"));
    log.open(path, ini);
    log.writeLine(s("en"));
    EXPECT_EQ(*Files::readAll(path), "") << "kept in the buffer";
    log.flush();
    EXPECT_EQ(*Files::readAll(path), "en\n");

    ASSERT_TRUE(Files::writeAll(ini, "[development]\r\nlogging=0\r\n"));
    log.open(path, ini);
    EXPECT_FALSE(log.active());
    log.open(folder.filePath(s("none/plan.log")));
    log.writeLine(s("ingen ser"));
    EXPECT_FALSE(log.active());
}
