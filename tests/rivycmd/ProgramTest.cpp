#include "tests/rivycmd/Program.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/state/RivData.h"

#include <QElapsedTimer>
#include <QThread>

namespace {

const QStringList newMap{QStringLiteral("K_KVKARTA"), QStringLiteral("Norra"), QStringLiteral("1450"),
                         QStringLiteral("1453"),      QStringLiteral("6344"),  QStringLiteral("6347")};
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
        {"K_ORD", "BASKAT: Ekbacken\nOKÄND: 1", "FEL: KOMMANDOFIL FEL.  Rad: 2\r\nOKÄND: 1", 1},
        {"K_KARTA", "BASKAT: Borta", "FEL: Karta saknas.", 1},
        {"K_MACRO", "BASKAT: %BORTA%", "FEL: Styrparameter", 1},
        {"K_SELEKT", "SELEKT: E 'P BORTA'\nKOLLAOBJEKT: Nej\nSTARTDIREKT:", "FEL: Kunde ej läsa in: R BORTA", 1},
        {"K_BLAD", "FILVAL: '0909' SELEKT: E -\nSTARTDIREKT:", "OBS!! Inga delblad hittades.", 2},
        {"K_PARA", "DING_NOD: 200\nSTARTDIREKT:", "FEL: DING_NOD ; 200", 1},
        {"K_LISTA", "DING_NOD: 200\nKOLLAOBJEKT: Nej\nSTARTDIREKT:", "FEL : DING_NOD ; 200\n", 1},
        {"K_BYTA", "BYTAOBJEKT: -\nSTARTDIREKT:", "FEL: Funktionen kräver avancerad selektering", 1},
        {"K_BYTLISTA", "KOLLAOBJEKT: Nej\nBYTAOBJEKT: -\nSTARTDIREKT:", "FEL: Funktionen kräver avancerad selektering",
         1},
        {"K_MENY", "KOLLAOBJEKT: Nej\nSTARTMENY:", "OBS!! Körningen väntar", 2},
        {"K_TOM", "#NOTERING\nKarta: x", "OBS!! Inställningsfilen startar ingenting", 2},
        {"K_KOLON", "KOLLAOBJEKT: Nej\nSTARTDIREKT", "OBS!! Inställningsfilen startar ingenting", 2},
        {"K_SEL", "SELEKT: A 'R BORTA'\nKOLLAOBJEKT: Nej\nSTARTDIREKT:", "FEL : Kan ej läsa selektfilen.\nFEL:", 1},
        {"B_FEL", "#COMMANDS\nSAVEMAP:\nSTARTDIREKT:", "FEL: Minnet tomt", 1},
        {"B_ORD", "#COMMANDS\nNÅGOT ANNAT\nSTARTDIREKT:", "FEL: NÅGOT ANNAT", 1},
        {"B_SJALV", "#COMMANDS\nBATCH: 'P SJALV'\nSTARTDIREKT:", "FEL: BATCH: 'P SJALV'", 1},
        {"B_RIT", "#COMMANDS\nRIT_FRAN_FIL: a\nSTARTDIREKT:", "A\" saknas.", 0},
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

TEST_F(Program, AMapsLogIsNoLinkToAFileOfTheUsers) {
    ASSERT_TRUE(Files::writeAll(path(QStringLiteral("mine.txt")), "mine"));
    ASSERT_TRUE(QFile::link(path(QStringLiteral("mine.txt")), path(QStringLiteral("Ekbacken/MIN.LOG"))));
    write(QStringLiteral("K_LOGG.INS"), QStringLiteral("LOGFIL: 'MIN.LOG' KOLLAOBJEKT: Nej\nSTARTDIREKT:"));
    EXPECT_TRUE(start({QStringLiteral("K_LOGG")}).page.contains(QStringLiteral("Can not save to logfile")));
    EXPECT_EQ(bytes(QStringLiteral("mine.txt")), "mine");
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
    const QByteArray old = before.take(QStringLiteral("Ekba0101.KAR"));
    EXPECT_NE(after.take(QStringLiteral("Ekba0101.KAR")), old);
    EXPECT_EQ(bytes(sheet + QStringLiteral(".FORE")), old); // the way back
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
    EXPECT_TRUE(result.page.contains(QStringLiteral("\nEkba0101.KAR var ändrad och stängdes utan att sparas.")));
    EXPECT_EQ(mapFiles(), before);

    result = start({QStringLiteral("B_BRA")});
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_TRUE(result.page.contains(QStringLiteral("Körning: 2")));
    EXPECT_NE(bytes(sheet), before[QStringLiteral("Ekba0101.KAR")]);
    EXPECT_EQ(mapFiles().keys(), before.keys());
    EXPECT_EQ(start({QStringLiteral("B_STADA")}).code, 0);
}

// Changes that a batch never meant to keep are no reason to warn; those that it still worked on are.
TEST_F(Program, ABatchWarnsOnlyOfChangesThatItMayHaveWanted) {
    write(QStringLiteral("K_STAD.INS"), cleaning);
    write(QStringLiteral("K_ALLA.INS"), QStringLiteral("FILVAL: '*' SELEKT: E -\nKOLLAOBJEKT: Nej\nSTARTDIREKT:"));
    const QString batch = QStringLiteral("#COMMANDS\nLOADMAP:\nKONTROLL: 'R STAD'\n%1STARTDIREKT:");
    write(QStringLiteral("B_BARA.INS"), batch.arg(QString()));
    write(QStringLiteral("B_MER.INS"), batch.arg(QStringLiteral("KONTROLL: 'R ALLA'\n")));
    for (const auto& [job, code] : {std::pair{"B_BARA", 0}, {"B_MER", 2}}) {
        const Result result = start({QLatin1String(job)});
        EXPECT_EQ(result.code, code) << job << result.page.toStdString();
        EXPECT_TRUE(result.page.contains(QStringLiteral("var ändrad och stängdes utan att sparas."))) << job;
    }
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

TEST_F(Program, AValueWithABlankIsOneWordForTheShell) {
    write(QStringLiteral("B_SKAL.INS"), QStringLiteral("#COMMANDS\nDOS: 'touch' \"%1%\" 'klart'\nSTARTDIREKT:"));
    EXPECT_EQ(start({QStringLiteral("B_SKAL"), QStringLiteral("två ord")}).code, 0);
    QElapsedTimer waited;
    waited.start();
    while (!QFile::exists(path(QStringLiteral("klart"))) && waited.elapsed() < 20000)
        QThread::msleep(10);
    EXPECT_TRUE(QFile::exists(path(QStringLiteral("två ord"))));
    EXPECT_FALSE(QFile::exists(path(QStringLiteral("ord"))));
}

// What a job on another map has in memory must never be taken for the map that a batch goes back to.
TEST_F(Program, ABatchOverTwoMapsKeepsEachMapsSheets) {
    ASSERT_EQ(start(newMap).code, 0);
    const auto indexOf = [&](const QString& file) {
        MapState index;
        EXPECT_TRUE(SheetIndex::read(bytes(file), index));
        return index;
    };
    const QString own = QStringLiteral("Ekbacken/Ekba0000");
    const MapState before = indexOf(own);
    const RivData::WorldRect rect{before.para.origin.x + 100, before.para.origin.y - 900, before.para.origin.x + 900,
                                  before.para.origin.y - 100};
    write(QStringLiteral("K_NORRA.INS"), QStringLiteral("BASKAT: Norra\nSKAPADELBLAD: '0102;1453;1456;6344;6347'"));
    write(QStringLiteral("K_EGET.INS"), QStringLiteral("SKAPADELBLAD: '0909;%1;%2;%3;%4'")
                                            .arg(rect.west / 1000, 0, 'f', 3)
                                            .arg(rect.east / 1000, 0, 'f', 3)
                                            .arg(rect.south / 1000, 0, 'f', 3)
                                            .arg(rect.north / 1000, 0, 'f', 3));
    write(QStringLiteral("B_TVA.INS"), QStringLiteral("#COMMANDS\nLOADMAP:\nKONTROLL: 'R NORRA'\nBASKAT: Ekbacken\n"
                                                      "KONTROLL: 'R EGET'\nSTARTDIREKT:"));
    const Result result = start({QStringLiteral("B_TVA")});
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    const MapState after = indexOf(own);
    EXPECT_EQ(after.para.origin.x, before.para.origin.x);
    EXPECT_EQ(after.sheet(1, 1), before.sheet(1, 1));
    EXPECT_FALSE(after.sheet(1, 2).exists);
    EXPECT_TRUE(after.sheet(9, 9).exists);
}

TEST_F(Program, ANewEmptyMapIsAMap) {
    ASSERT_EQ(start(newMap).code, 0);
    write(QStringLiteral("B_NORRA.INS"),
          QStringLiteral("BASKAT: Norra FILVAL: '0101'\n#COMMANDS\nLOADMAP:\n"
                         "KONTROLL: 'R RENSA'\nSAVEMAP:\nKONTROLL: 'R RAKNA'\nSTARTDIREKT:"));
    const Result result = start({QStringLiteral("B_NORRA")});
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
}

// "TABORTOBJEKT" removes what is not selected: with a misspelt head that would be the whole sheet.
TEST_F(Program, AMisspeltHeadRemovesNothing) {
    write(QStringLiteral("SaFEL.INS"), QStringLiteral("TABORTOBJEKTT\nY144\nSLUT"));
    write(QStringLiteral("SaBRA.INS"), QStringLiteral("TABORTOBJEKT\nY144\nSLUT"));
    for (const char* file : {"FEL", "BRA"})
        write(QStringLiteral("K_%1.INS").arg(QLatin1String(file)),
              QStringLiteral("SELEKT: A 'P %1'\nTABORTOBJEKT: -\nSTARTDIREKT:").arg(QLatin1String(file)));
    const auto before = mapFiles();
    const Result result = start({QStringLiteral("K_FEL")});
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Ingen rubrik i selektfilen nämner TABORTOBJEKT")));
    EXPECT_EQ(mapFiles(), before);
    EXPECT_EQ(start({QStringLiteral("K_BRA")}).code, 0);
    EXPECT_NE(mapFiles(), before);
}

TEST_F(Program, SettingsFilesMayBeUtf8AndNamedAsTheShellCompletesThem) {
    const QString text = QStringLiteral("SELEKT: E 'P FÅNGÖ'\nKOLLAOBJEKT: Nej\nSTARTDIREKT:");
    for (const char* mark : {"", "\xEF\xBB\xBF"}) {
        ASSERT_TRUE(Files::writeAll(path(QStringLiteral("RITVY.UBE/K_UTF.INS")), mark + text.toUtf8()));
        const Result result = start({QStringLiteral("RITVY.UBE/K_UTF.INS")});
        EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Kunde ej läsa in: R FÅNGÖ")))
            << result.page.toStdString();
    }
}

TEST_F(Program, AJobWhosePageNobodyReadsSavesAllTheSame) {
    write(QStringLiteral("K_STAD.INS"), cleaning);
    const QByteArray before = bytes(sheet);
    QProcess shell;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(QStringLiteral("GRANSYN_HOME"), home->path());
    shell.setProcessEnvironment(environment);
    shell.setWorkingDirectory(home->path());
    shell.start(QStringLiteral("sh"),
                {QStringLiteral("-c"), TestSupport::installationFolder() + QStringLiteral("/rivycmd K_STAD | true")});
    ASSERT_TRUE(shell.waitForFinished(60000));
    EXPECT_NE(bytes(sheet), before);
}

TEST_F(Program, WhereNothingCanBeWrittenOnlyJobsThatChangeAreRefused) {
    write(QStringLiteral("K_STAD.INS"), cleaning);
    write(QStringLiteral("K_SE.INS"), QStringLiteral("SELEKT: E -\nKOLLAOBJEKT: Nej\nSTARTDIREKT:"));
    makeReadOnly();
    Result result = start({QStringLiteral("K_SE")});
    EXPECT_EQ(result.code, 0) << result.page.toStdString();
    EXPECT_TRUE(result.page.contains(QStringLiteral(" objekt fanns totalt.")));
    result = start({QStringLiteral("K_STAD")});
    EXPECT_EQ(result.code, 2);
    EXPECT_TRUE(result.page.contains(QStringLiteral(" kan inte skrivas"))) << result.page.toStdString();
    EXPECT_FALSE(result.page.contains(QStringLiteral("Låst")));
}

TEST_F(Program, MakesAMapThatTheNextJobOpens) {
    const QStringList& job = newMap;
    EXPECT_EQ(start(job).code, 0);
    EXPECT_TRUE(bytes(QStringLiteral("KARTOR.LST")).contains("Norra"));
    EXPECT_FALSE(bytes(QStringLiteral("Norra/DELBLAD.LST")).contains("Mall"));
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
    EXPECT_TRUE(bytes(QStringLiteral("RivyCmd.log")).contains((named + QStringLiteral(" körs ") + own).toUtf8()));
}

TEST_F(Program, StartedElsewhereItWorksOnTheMapThatIsOpen) {
    ASSERT_EQ(start(newMap).code, 0);
    const QString open = path(QStringLiteral("RIVYSTAR.INI"));
    ASSERT_TRUE(Text::writeLines(
        open, {QStringLiteral("ScreenStartPara="), QStringLiteral(".;."), QStringLiteral(".=Norra;0101")}));
    const QTemporaryDir elsewhere;
    Result result = start({QStringLiteral("K_RAKNA")}, elsewhere.path());
    EXPECT_TRUE(result.page.contains(QStringLiteral("Karta: Norra"))) << result.page.toStdString();

    // Without a start file the program folder is the project.
    ASSERT_TRUE(Files::remove(open));
    result = start({QStringLiteral("k_rakna.txt")}, elsewhere.path());
    EXPECT_TRUE(result.page.contains(QStringLiteral("Karta: Ekbacken"))) << result.page.toStdString();
    ASSERT_TRUE(Files::remove(path(QStringLiteral("KARTOR.LST"))));
    result = start({QStringLiteral("K_RAKNA")}, elsewhere.path());
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Karta ej angiven.")));
}
