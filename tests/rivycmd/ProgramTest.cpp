#include "tests/rivycmd/Program.h"

#include <QElapsedTimer>
#include <QThread>

namespace {

const QString cleaning = QStringLiteral("SELEKT: E -\nTABORTOBJEKT: -\nSLASAMLINJER: 'Ja ; 5000'\nSTARTDIREKT:");

} // namespace

TEST_F(Program, CountsTheSampleMap) {
    const auto before = mapFiles();
    const Result result = start({QStringLiteral("K_RAKNA")});
    EXPECT_EQ(result.code, 0);
    EXPECT_TRUE(result.page.contains(QStringLiteral("\nY144   1    12.23 ha   ; Vatten\n")));
    EXPECT_TRUE(result.page.contains(QStringLiteral(" objekt fanns totalt.\n")));
    EXPECT_TRUE(result.page.contains(QStringLiteral("Skrivet: ") + path(QStringLiteral("Ekbacken/KONTROLL.LOG"))));
    EXPECT_EQ(mapFiles(), before);
}

TEST_F(Program, TellsByItsExitCodeHowItWent) {
    const QString project = QStringLiteral("RITVY.UBE/");
    const struct {
        const char *file, *text, *says;
        int code;
    } cases[] = {
        {"K_SAKNAS", nullptr, "K_SAKNAS.ins does not exists.", 1},
        {"X_FEL", "", "Can not open ", 1},
        {"E_UT", "", "Can not open ", 1}, // no such run yet
        {"K_ORD", "BASKAT: Ekbacken\nOKÄND: 1", "FEL: KOMMANDOFIL FEL.  Rad: 2\r\nOKÄND: 1", 1},
        {"K_KARTA", "BASKAT: Borta", "FEL: Karta saknas.", 1},
        {"K_MACRO", "BASKAT: %BORTA%", "FEL: Styrparameter", 1},
        {"K_SELEKT", "SELEKT: E 'P BORTA'\nKOLLAOBJEKT: Nej\nSTARTDIREKT:", "FEL: Kunde ej läsa in: R BORTA", 1},
        {"K_BLAD", "FILVAL: '0909' SELEKT: E -\nSTARTDIREKT:", "OBS!! Inga delblad hittades.", 2},
        {"K_SENARE", "SNAPPA_PUNKTER: '1;1;1;1;J;N;N;N'\nSTARTDIREKT:", "FEL: SNAPPA_PUNKTER finns inte", 1},
        {"K_PARA", "DING_NOD: 200\nSTARTDIREKT:", "FEL: DING_NOD ; 200", 1},
        {"K_LISTA", "DING_NOD: 200\nKOLLAOBJEKT: Nej\nSTARTDIREKT:", "FEL : DING_NOD ; 200\n", 1},
        {"K_BYTA", "BYTAOBJEKT: -\nSTARTDIREKT:", "FEL: Funktionen kräver avancerad selektering", 1},
        {"K_MENY", "KOLLAOBJEKT: Nej\nSTARTMENY:", "OBS!! Körningen väntar", 2},
        {"K_TOM", "#NOTERING\nKarta: x", "", 0},
        {"B_FEL", "#COMMANDS\nSAVEMAP:\nSTARTDIREKT:", "FEL: Minnet tomt", 1},
        {"B_ORD", "#COMMANDS\nNÅGOT ANNAT\nSTARTDIREKT:", "FEL: NÅGOT ANNAT", 1},
        {"B_SJALV", "#COMMANDS\nBATCH: 'P SJALV'\nSTARTDIREKT:", "FEL: BATCH: 'P SJALV'", 1},
        {"B_RIT", "#COMMANDS\nRIT_FRAN_FIL: a\nSTARTDIREKT:", "FEL: RIT_FRAN_FIL finns inte", 1},
        {"B_VARN", "#COMMANDS\nKONTROLL: 'P BLAD'\nSTARTDIREKT:", "OBS!! Inga delblad hittades.", 2},
    };
    const auto before = mapFiles();
    for (const auto& [file, text, says, code] : cases)
        if (text)
            write(QString::fromUtf8(file) + QStringLiteral(".INS"), QString::fromUtf8(text));
    for (const auto& [file, text, says, code] : cases) {
        QFile::remove(path(QStringLiteral("RivyCmd.log")));
        const Result result = start({QString::fromUtf8(file)});
        EXPECT_EQ(result.code, code) << file;
        EXPECT_TRUE(result.page.contains(QString::fromUtf8(says))) << file << '\n' << result.page.toStdString();
        EXPECT_EQ(QFile::exists(path(QStringLiteral("RivyCmd.log"))), code == 1) << file;
    }
    EXPECT_EQ(mapFiles(), before);
}

TEST_F(Program, ADamagedMapStaysAsItIs) {
    write(QStringLiteral("K_STAD.INS"), cleaning);
    const QByteArray whole = bytes(sheet);
    ASSERT_TRUE(Files::writeAll(path(sheet), whole.first(whole.size() / 2)));
    const auto before = mapFiles();
    const Result result = start({QStringLiteral("K_STAD")});
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Kunde ej läsa in: ")));
    EXPECT_EQ(mapFiles(), before);
}

TEST_F(Program, ALockedMapIsLeftAlone) {
    write(QStringLiteral("K_STAD.INS"), cleaning);
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("Ekbacken/Ekba0101.$AR")), "eva\nannan-dator\n4711\n"));
    const auto before = mapFiles();
    const Result result = start({QStringLiteral("K_STAD")});
    EXPECT_EQ(result.code, 2);
    EXPECT_TRUE(result.page.contains(QStringLiteral("Låst av annan användare")));
    EXPECT_EQ(mapFiles(), before);
}

TEST_F(Program, CleaningChangesOnlyTheSheetAndLeavesNoLock) {
    write(QStringLiteral("K_STAD.INS"), cleaning);
    auto before = mapFiles();
    const Result result = start({QStringLiteral("K_STAD")});
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_TRUE(result.page.contains(QStringLiteral("Skrivet: ") + path(sheet)));
    auto after = mapFiles();
    EXPECT_NE(after.take(QStringLiteral("Ekba0101.KAR")), before.take(QStringLiteral("Ekba0101.KAR")));
    EXPECT_EQ(after, before);
}

TEST_F(Program, ABatchSavesOnlyWhenAllHasGoneWell) {
    const QString batch =
        QStringLiteral("BASKAT: ekbacken FILVAL: '0101'\n#COMMANDS\nLOADMAP:\nKONTROLL: 'R STAD'\n%1SAVEMAP:\n"
                       "KONTROLL: 'R RAKNA'\nSTARTDIREKT:");
    write(QStringLiteral("K_STAD.INS"), cleaning);
    write(QStringLiteral("B_FEL.INS"), batch.arg(QStringLiteral("KONTROLL: 'R BORTA'\n")));
    write(QStringLiteral("B_BRA.INS"), batch.arg(QString()));
    const auto before = mapFiles();
    Result result = start({QStringLiteral("B_FEL")});
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("Avbrutet pga fel")));
    EXPECT_TRUE(result.page.contains(QStringLiteral("OBS!! Ekba0101.KAR var ändrad och stängdes utan att sparas.")));
    EXPECT_EQ(mapFiles(), before);

    result = start({QStringLiteral("B_BRA")});
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_TRUE(result.page.contains(QStringLiteral("Körning: 2")));
    EXPECT_NE(bytes(sheet), before[QStringLiteral("Ekba0101.KAR")]);
    EXPECT_EQ(mapFiles().keys(), before.keys());
    EXPECT_EQ(start({QStringLiteral("B_STADA")}).code, 0);
}

TEST_F(Program, ABatchHandsLinesToTheShell) {
    write(QStringLiteral("B_SKAL.INS"), QStringLiteral("#COMMANDS\nDOS: 'printf' %1% '>' 'ut.txt'\nSTARTDIREKT:"));
    EXPECT_EQ(start({QStringLiteral("B_SKAL"), QStringLiteral("två ord")}).code, 0);
    QElapsedTimer waited;
    waited.start();
    while (bytes(QStringLiteral("ut.txt")).size() < 8 && waited.elapsed() < 20000)
        QThread::msleep(10);
    EXPECT_EQ(bytes(QStringLiteral("ut.txt")), "två ord");
    EXPECT_EQ(start({QStringLiteral("B_SKAL"), QStringLiteral("$(date)")}).code, 1);
}

TEST_F(Program, MakesAMapThatTheNextJobOpens) {
    const QStringList job{QStringLiteral("K_KVKARTA"), QStringLiteral("Norra"), QStringLiteral("1450"),
                          QStringLiteral("1453"),      QStringLiteral("6344"),  QStringLiteral("6347")};
    EXPECT_EQ(start(job).code, 0);
    EXPECT_TRUE(bytes(QStringLiteral("KARTOR.LST")).contains("Norra"));
    const QByteArray index = bytes(QStringLiteral("Norra/Norr0000"));

    write(QStringLiteral("K_NORRA.INS"),
          QStringLiteral(
              "BASKAT: Norra\nSKAPADELBLAD: '0102;1453;1456;6344;6347' SKAPADELBLAD: 'E Byn;1451;1452;6345;6346'\n"
              "KOLLAOBJEKT: Nej\nSTARTDIREKT:"));
    const Result result = start({QStringLiteral("K_NORRA")});
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_TRUE(result.page.contains(QStringLiteral("Inget utfört eller hittat.")));
    EXPECT_NE(bytes(QStringLiteral("Norra/Norr0000")), index);
    EXPECT_TRUE(bytes(QStringLiteral("Norra/DELBLAD.LST")).contains("0102"));
    EXPECT_TRUE(bytes(QStringLiteral("Norra/UTSNITT.LST")).contains("Byn"));

    // Nobody is there to say that it may be made anew.
    const QByteArray changed = bytes(QStringLiteral("Norra/Norr0000"));
    EXPECT_EQ(start(job).code, 1);
    EXPECT_EQ(bytes(QStringLiteral("Norra/Norr0000")), changed);
    for (const char* name : {"../Ute", "a/b", "..", "C:x"}) {
        QStringList outside = job;
        outside[1] = QString::fromUtf8(name);
        EXPECT_EQ(start(outside).code, 1) << name;
    }
    EXPECT_FALSE(QDir(home->path() + QStringLiteral("/../Ute")).exists());
}

TEST_F(Program, NeedsAProjectAndAJob) {
    EXPECT_EQ(start({}).code, 0);
    EXPECT_TRUE(bytes(QStringLiteral("RivyCmd.log")).contains("The program must been started with parameters."));
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("RivyCmd.run")), "x"));
    ASSERT_TRUE(Files::remove(path(QStringLiteral("RIVDEF.DAT"))));
    EXPECT_EQ(start({QStringLiteral("K_RAKNA")}).code, 1);
    EXPECT_TRUE(bytes(QStringLiteral("RivyCmd.log")).contains("Fel i filerna RIVYSTAR.INI / RIVDEF.DAT"));
    EXPECT_FALSE(QFile::exists(path(QStringLiteral("RivyCmd.run"))));
}

TEST_F(Program, AFileElsewhereStandsForTheMapsOwn) {
    const QString named = path(QStringLiteral("K_UT.ins")), own = path(QStringLiteral("Ekbacken/K_UT.INS"));
    ASSERT_TRUE(Files::writeAll(named, "OKÄND: 1") && Files::writeAll(own, "KOLLAOBJEKT: Nej STARTDIREKT:"));
    EXPECT_EQ(start({named}).code, 0);
    EXPECT_TRUE(bytes(QStringLiteral("RivyCmd.log")).contains((named + QStringLiteral(" körs ") + own).toLatin1()));
}

TEST_F(Program, WithoutAStartFileTheProgramFolderIsTheProject) {
    const QTemporaryDir elsewhere;
    EXPECT_EQ(start({QStringLiteral("k_rakna.txt")}, elsewhere.path()).code, 0);
    ASSERT_TRUE(Files::remove(path(QStringLiteral("KARTOR.LST"))));
    const Result result = start({QStringLiteral("K_RAKNA")}, elsewhere.path());
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Karta ej angiven.")));
}
