#include "platform/base/FileSwap.h"
#include "platform/base/FileError.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

#ifdef Q_OS_UNIX
#include <sys/wait.h>
#include <unistd.h>

class FileSwapTest : public testing::Test {
protected:
    bool write(const char* name, const char* text) { return Files::writeAll(at(name), text); }
    QString at(const char* name) const { return folder.filePath(QString::fromLatin1(name)); }
    QString contents() const {
        QStringList all;
        for (const QString& name : QDir(folder.path()).entryList(QDir::Files, QDir::Name))
            if (!name.endsWith(QLatin1String(".LCK")))
                all << name + u'=' + QString::fromLatin1(Files::readAll(folder.filePath(name)).value_or("?"));
        return all.join(u' ');
    }
    // A table replaced, one removed, one that was not there before.
    void swapThree(FileSwap& swap) {
        ASSERT_TRUE(write("A.TMP", "new") && write("C.TMP", "new"));
        swap.replace(at("A.db"), at("A.TMP"), at("A.DEL"));
        swap.replace(at("B.db"));
        swap.replace(at("C.db"), at("C.TMP"));
    }
    void dieHalfway() {
        const pid_t other = fork();
        if (other == 0) {
            FileSwap swap(folder.path());
            swapThree(swap);
            _exit(0); // without any tidying up
        }
        waitpid(other, nullptr, 0);
    }
    const QTemporaryDir folder;
};

TEST_F(FileSwapTest, AllFilesChangeOrNone) {
    const QString before = QStringLiteral("A.db=old B.db=old notes.OLD=mine");
    ASSERT_TRUE(write("A.db", "old") && write("B.db", "old") && write("notes.OLD", "mine"));
    dieHalfway();
    ASSERT_TRUE(write("FILBYTE.LCK", "")); // killed while it took the folder
    EXPECT_TRUE(contents().startsWith("A.db=new ")) << contents().toStdString();
    EXPECT_TRUE(FileSwap::recover(folder.path()));
    EXPECT_EQ(contents(), before);
    EXPECT_FALSE(FileSwap::recover(folder.path()));
    {
        FileSwap swap(folder.path());
        swapThree(swap);
        EXPECT_THROW(swap.replace(at("A.db"), at("none")), FileError);
        EXPECT_THROW(swap.replace(QDir::tempPath() + "/A.db", at("C.db")), FileError);
    }
    EXPECT_EQ(contents(), before);

    FileSwap swap(folder.path());
    swapThree(swap);
    swap.commit();
    EXPECT_EQ(contents(), "A.DEL=old A.db=new C.db=new notes.OLD=mine");
}

TEST_F(FileSwapTest, AFolderThatTakesNoFilesIsNotCalledBusy) {
    try {
        FileSwap swap(at("none"));
        ADD_FAILURE();
    } catch (const FileError& error) {
        EXPECT_TRUE(error.text().contains("kan inte skrivas")) << error.text().toStdString();
    }
}

TEST_F(FileSwapTest, WhatDiedOnAnotherComputerIsTakenBackWhenAPersonSaysSo) {
    ASSERT_TRUE(write("A.db", "old") && write("B.db", "old"));
    dieHalfway();
    ASSERT_TRUE(write("FILBYTE.LCK", "eva\r\nSKOGSDATORN\r\n77\r\n"));
    ScriptedMessages person;
    EXPECT_FALSE(FileSwap::recover(folder.path()));
    EXPECT_TRUE(person.last().contains("SKOGSDATORN"));
    person.clear();
    EXPECT_FALSE(FileSwap::recover(folder.path(), false));
    EXPECT_TRUE(person.said().isEmpty()) << "has just been answered";
    try {
        FileSwap swap(folder.path());
        ADD_FAILURE();
    } catch (const FileError& error) {
        EXPECT_TRUE(error.text().contains("SKOGSDATORN"));
    }
    person.answer(Answer::Yes);
    EXPECT_TRUE(FileSwap::recover(folder.path()));
    EXPECT_EQ(contents(), "A.db=old B.db=old");
}
#endif
