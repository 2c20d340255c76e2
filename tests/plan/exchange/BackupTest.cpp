#include "plan/exchange/backup/Backup.h"
#include "plan/exchange/backup/FrmBackup.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/registers/RecordManager.h"
#include "tests/plan/runs/Ekbacken.h"

#include <QComboBox>
#include <QLabel>
#include <QProcess>
#include <QPushButton>

namespace {

class BackupTest : public Ekbacken {
protected:
    QStringList all() { return Backup::files(home->path(), "Ekbacken", {.years = {"2024"}}); }
    QString run(const QString& program, const QStringList& arguments) {
        QProcess process;
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(program, arguments);
        process.waitForFinished();
        return QString::fromUtf8(process.readAll());
    }
    // The stands of the property in another project folder.
    QString standsIn(const QString& folder) {
        PlanApp::giveBack(PlanApp::current());
        PlanSession& session = PlanApp::take();
        EXPECT_TRUE(session.data.OppnaAllaReg(folder, "Ekbacken", "2024")) << says.last().toStdString();
        return column("VOLHA");
    }
    QTemporaryDir away;
};

TEST_F(BackupTest, APropertyOpensFromItsArchiveAlsoWhenItWasBeingEditedMeanwhile) {
    for (const QString ending : {"zip", "CAB"}) {
        const QString before = column("VOLHA"), archive = away.filePath("kopia." + ending), to = away.filePath(ending);
        Register editor;
        ASSERT_EQ(editor.open(stands().path(), stands().definition()), RegisterStatus::Ok);
        RegisterTransaction half(editor); // a change that never comes to its end
        ASSERT_EQ(editor.first(), RegisterStatus::Ok);
        QByteArray record = editor.record();
        reinterpret_cast<Avd*>(record.data())->VOLHA = 999;
        ASSERT_EQ(editor.update(record), RegisterStatus::Ok);

        ASSERT_TRUE(Backup::pack(home->path(), all(), archive)) << says.last().toStdString();
        ASSERT_TRUE(Files::makeFolder(to));
        const QString said =
            ending == "zip" ? run("unzip", {archive, "-d", to}) : run("cabextract", {"-d", to, archive});
        EXPECT_FALSE(QString(said).remove("no errors").contains("error", Qt::CaseInsensitive)) << said.toStdString();
        EXPECT_TRUE(QFile::exists(to + "/Ekbacken/Ekba0101.KAR"));
        EXPECT_EQ(standsIn(to), before);
        open();
    }
}

TEST_F(BackupTest, HasAPropertysOwnCodesAndWhatHandheldsCallItsStandsBy) {
    for (const char* name : {"landuse.btr", "NYNUMMER.btr"}) {
        ASSERT_TRUE(Files::writeAll(file(name), ""));
        EXPECT_TRUE(all().contains(QStringLiteral("Ekbacken/") + name, Qt::CaseInsensitive)) << name;
    }
}

TEST_F(BackupTest, AStoppedOrFailedBackupLeavesTheOldArchive) {
    const QString archive = away.filePath("kopia.zip");
    ASSERT_TRUE(Files::writeAll(archive, "gammal"));
    says.cancelAfter(2);
    EXPECT_FALSE(Backup::pack(home->path(), all(), archive));
    EXPECT_FALSE(Backup::pack(home->path(), {"Ekbacken/finns inte"}, archive));
    EXPECT_FALSE(says.last().isEmpty());
    EXPECT_EQ(Files::readAll(archive), "gammal");
    EXPECT_EQ(QDir(away.path()).entryList(QDir::Files), QStringList{"kopia.zip"});

    const QString copied = away.filePath(all().front());
    ASSERT_TRUE(Files::makeFolder(QFileInfo(copied).path()) && Files::writeAll(copied, "gammal"));
    says.cancelAfter(2);
    EXPECT_FALSE(Backup::copy(home->path(), all(), away.path()));
    EXPECT_EQ(Files::readAll(copied), "gammal");
}

TEST_F(BackupTest, AStickFromElsewhereWithALinkInItEmptiesNoFolderOfTheUsers) {
    const QString mine = home->filePath("Mina/papper/brev.txt");
    ASSERT_TRUE(Files::makeFolder(QFileInfo(mine).path()) && Files::writeAll(mine, "kära"));
    ASSERT_TRUE(QFile::link(home->filePath("Mina"), away.filePath("kopia~TMP")));
    EXPECT_TRUE(Backup::copy(home->path(), all(), away.path())) << says.last().toStdString();
    EXPECT_TRUE(QFile::exists(mine));
}

TEST_F(BackupTest, WhatAColleagueChangesMeanwhileComesWholeOrNotAtAll) {
    const QStringList selections{"Ekbacken/Gallra.urv", "Ekbacken/Spara.urv"};
    const auto write = [&](const char* text) {
        for (const QString& name : selections)
            ASSERT_TRUE(Files::writeAll(home->filePath(name), text));
    };
    write("old");
    says.cancelAfter(1 << 30); // asks the user at every step
    bool written = false;
    setEventPump([&] {
        if (!written && QFile::exists(away.filePath("kopia~TMP/" + selections.front())))
            write("new"), written = true;
    });
    EXPECT_TRUE(Backup::copy(home->path(), all(), away.path())) << says.last().toStdString();
    setEventPump({});
    for (const QString& name : selections)
        EXPECT_EQ(Files::readAll(away.filePath(name)), "new") << name.toStdString();
    EXPECT_EQ(QDir(away.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList{"Ekbacken"});
}

TEST_F(BackupTest, ADamagedPropertyNeverTakesThePlaceOfAWholeCopy) {
    const QString archive = away.filePath("kopia.zip"), stands = file("AV22024.btr");
    ASSERT_TRUE(Backup::pack(home->path(), all(), archive));
    const auto good = Files::readAll(archive);
    PlanApp::giveBack(PlanApp::current());
    QByteArray bytes = *Files::readAll(stands);
    bytes.replace(bytes.size() / 2, 40000, QByteArray(40000, '\x5a')); // a few pages
    ASSERT_TRUE(Files::writeAll(stands, bytes));
    for (const auto copy : {Backup::pack, Backup::copy})
        EXPECT_THROW(copy(home->path(), all(), copy == Backup::pack ? archive : away.path(), Backup::Registers::Whole),
                     Backup::Damaged);
    EXPECT_EQ(Files::readAll(archive), good);
    EXPECT_FALSE(QFile::exists(away.filePath("Ekbacken/AV22024.btr")));

    const QString other = away.filePath("skadad.zip");
    says.answer(Answer::Yes).answer(Answer::Yes).input(other); // replace it; then save what there is elsewhere
    inWindow([&](QDialog& window) {
        window.findChild<QComboBox*>("cbFiles")->setCurrentText(archive);
        window.findChild<QPushButton*>("btnOk")->click();
        EXPECT_TRUE(window.findChild<QLabel*>("lResult")->text().endsWith(other));
        window.close();
    });
    SakerhetskopieraFastighet(home->path(), "Ekbacken");
    EXPECT_TRUE(says.said().join(u' ').contains("AV22024.btr"));
    EXPECT_EQ(Files::readAll(archive), good);
    EXPECT_TRUE(run("unzip", {"-l", other}).contains("AV22024.btr"));
    PlanApp::take();
}

TEST_F(BackupTest, TheWindowCopiesIntoAFolderButNeverOverTheProperty) {
    PlanApp::giveBack(PlanApp::current());
    const QString property = home->path();
    inWindow([&](QDialog& window) {
        const auto press = [&] { window.findChild<QPushButton*>("btnOk")->click(); };
        auto* files = window.findChild<QComboBox*>("cbFiles");
        files->setCurrentText(away.path());
        press();
        EXPECT_TRUE(QFile::exists(away.filePath("Ekbacken.zip"))) << "an archive lies in the folder that is typed";
        window.findChild<QAbstractButton*>("bCompress")->click();
        files->setCurrentText(property);
        press();
        EXPECT_TRUE(says.last().contains("Välj en annan mapp")) << says.last().toStdString();
        files->setCurrentText(away.path());
        press();
        window.close();
    });
    SakerhetskopieraFastighet(property, "Ekbacken");
    EXPECT_EQ(Files::readAll(away.filePath("Ekbacken/KART.INI")), Files::readAll(file("KART.INI")));
    EXPECT_TRUE(QFile::exists(away.filePath("Ekbacken/AV22024.btr")));
    SakerhetskopieraFastighet(property, "Finns inte");
    EXPECT_TRUE(says.last().contains("befintlig fastighet_!"));
    PlanApp::take();
}

} // namespace
