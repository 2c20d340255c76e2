// Batches inside the test program, where a person may stop them.
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "rivycmd/cmd/FormCmd.h"
#include "rivycmd/cmd/RunState.h"
#include "rivycmd/cmd/RunTable.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

void add_cmd_runs();
void add_exchange_runs();

namespace {

class Batch : public testing::Test {
protected:
    Batch() {
        if (!Runs::ofLetter(u'B')) {
            add_cmd_runs();
            add_exchange_runs();
        }
    }
    ~Batch() override { runState() = {}; }

    void write(const QString& name, const QString& text) const {
        ASSERT_TRUE(Text::writeLines(home->filePath(name), text.split(u'\n')));
    }
    // The sheet as a batch saves it in the end, whatever its commands have said.
    QByteArray saved(const QString& commands) {
        EXPECT_TRUE(Files::writeAll(sheet, delivered));
        write("RITVY.UBE/B_TEST.INS",
              "AVBRYT_VID_FEL: N\n#COMMANDS\nLOADMAP:\n" + commands + "\nSAVEMAP:\nSTARTDIREKT:");
        runState() = {};
        page.clear();
        runState().output = [this](const QString& line) { page += line + u'\n'; };
        FormCmd::RunJob({"B_TEST"}, {});
        return Files::readAll(sheet).value_or(QByteArray());
    }

    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();
    const QString sheet = home->filePath("Ekbacken/Ekba0101.KAR");
    const QByteArray delivered = Files::readAll(sheet).value_or(QByteArray());
    QString page;
};

} // namespace

// The batch goes on, and saves.
TEST_F(Batch, AJobThatFailsOrOnlyLooksLeavesTheSheetAsItWas) {
    constexpr int few = 20;
    QString lines;
    for (int i = 0; i < 2 * few; ++i) {
        lines += QStringLiteral("3\n%1 6345000\n%1 6345100\nEND\n").arg(1451000 + i);
        if (i == 0)
            write("en.gen", lines + "END");
    }
    write("flera.gen", lines + "END");
    const QString import = "INFORMAT: GEN NYA_KODER: 2 -1 3 -1 -1 -1 INKAT: '%ACTPROJKAT%' SELEKT: A 'R IMPORT'\n"
                           "RENSA_BASFIL: %1\nIMPORT: ';L;en.gen'\n%2\nSTARTDIREKT:";
    write("RITVY.UBE/O_EN.INS", import.arg("N", ""));
    for (const char* clear : {"J", "S", "N"})
        write(QStringLiteral("RITVY.UBE/O_STOPP%1.INS").arg(clear), import.arg(clear, "IMPORT: ';L;flera.gen'"));
    write("RITVY.UBE/E_KLIPP.INS", "UTFORMAT: GEN KapRekt: K 1451.000 1451.200 6345.000 6345.200 FILVAL: '0101'\n"
                                   "EXPORT: ';L;ut'\nUTKAT: '%ACTPROJKAT%'\nSTARTDIREKT:");

    const QByteArray before = saved("IMPORT: 'R EN'");
    EXPECT_NE(before, delivered);
    ScriptedMessages person;
    person.cancelAfter(few);
    for (const auto& [job, says] : {std::pair{"IMPORT: 'R STOPPJ'", "FEL: Importen avbröts."},
                                    {"IMPORT: 'R STOPPS'", "FEL: Importen avbröts."},
                                    {"IMPORT: 'R STOPPN'", "FEL: Importen avbröts."},
                                    {"EXPORT: 'R KLIPP'", "Utfil: "}}) {
        EXPECT_EQ(saved("IMPORT: 'R EN'\n" + QString(job)), before) << job;
        EXPECT_TRUE(page.contains(says)) << page.toStdString();
        EXPECT_EQ(page.count("Felet är på kommandorad"), page.contains("FEL: ") ? 1 : 0) << page.toStdString();
        EXPECT_FALSE(page.contains("utan att sparas") || page.contains("Minnet tomt")) << page.toStdString();
    }
}
