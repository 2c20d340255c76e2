#include "platform/base/Files.h"
#include "platform/base/Lock.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "tests/support/TestSupport.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QSysInfo>
#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

class PathsTest : public testing::Test {
protected:
    QTemporaryDir folder;
    QString at(const char* name) const { return folder.filePath(QString::fromUtf8(name)); }
    void put(const char* name, const char* text = "x") {
        ASSERT_TRUE(Files::makeFolder(Paths::folderOf(at(name))));
        ASSERT_TRUE(Files::writeAll(at(name), text));
    }
};
using FilesTest = PathsTest;

TEST_F(PathsTest, NamesAreFoundWhateverTheirCase) {
    put("ritvy.ube/K_RAKNA.INS");
    put("Fäbodar/Åsen.urv");
    put("a/B.txt");
    ASSERT_TRUE(QFile::copy(at("a/B.txt"), at("a/b.TXT")));
    EXPECT_EQ(Paths::resolve(at("RITVY.UBE\\K_RAKNA.ins")), at("ritvy.ube/K_RAKNA.INS"));
    EXPECT_EQ(Paths::resolve(at("FÄBODAR/åsen.URV")), at("Fäbodar/Åsen.urv"));
    EXPECT_EQ(Paths::resolve(at("A/b.TXT")), at("a/b.TXT")) << "an exact name wins";
    EXPECT_EQ(Paths::resolve(at("A/./x/../B.txt")), at("a/B.txt"));
    EXPECT_EQ(Paths::resolve(at("Ritvy.ube/New/File.dat")), at("ritvy.ube/New/File.dat"))
        << "what is new keeps its case";
    EXPECT_EQ(Paths::resolve(QStringLiteral("some.txt")), QDir(Paths::startFolder()).filePath("some.txt"));
    EXPECT_EQ(Paths::resolve(QStringLiteral("~/Planer~/a")), QDir::homePath() + QStringLiteral("/Planer~/a"));
    EXPECT_FALSE(Paths::fileExists(QStringLiteral("C:\\Windows\\win.ini")));
    EXPECT_FALSE(Files::makeFolder(QStringLiteral("C:\\Gransyn\\x")));
    EXPECT_FALSE(Paths::fileExists(at("a")));
    EXPECT_TRUE(Paths::folderExists(at("A\\")));
    EXPECT_TRUE(Paths::samePath(at("A/b.txt"), at("a\\b.txt")));
}

TEST_F(PathsTest, FoldersAreSearchedByMask) {
    for (const char* name : {"b.URV", "Å.urv", "a.Urv", "AV22024.BTR", "utan"})
        put(name);
    EXPECT_EQ(Paths::find(folder.path(), QStringLiteral("*.urv")),
              (QStringList{at("a.Urv"), at("b.URV"), at("Å.urv")}));
    EXPECT_EQ(Paths::find(folder.path(), QStringLiteral("av?????.btr;*.urv")).size(), 4);
    EXPECT_EQ(Paths::find(folder.path(), QStringLiteral("*.*")).size(), 5);
    EXPECT_TRUE(Paths::find(at("none"), QStringLiteral("*")).isEmpty());
    EXPECT_EQ(Paths::findInFolders(QStringLiteral("B.urv"), {at("none"), QString(), folder.path()}), at("b.URV"));
}

TEST_F(PathsTest, WhatPeopleCallAThingBecomesAFileName) {
    const struct {
        const char *text, *name;
    } cases[] = {{"Stora Åsen 2:7", "Stora Åsen 2-7"},
                 {"  a/b \\ c ", "a-b - c"},
                 {"Norra ; Södra=1", "Norra - Södra-1"},
                 {"Dödsboet efter A.", "Dödsboet efter A"},
                 {"..", "?"},
                 {"nul", "?"},
                 {" ", "?"}};
    for (const auto& [text, name] : cases)
        EXPECT_EQ(Paths::plainName(QString::fromUtf8(text), QStringLiteral("?")), QString::fromUtf8(name));
}

TEST_F(PathsTest, PartsOfAPath) {
    const QString path = QStringLiteral("C:\\a.b\\c.tar.txt");
    EXPECT_EQ(Paths::folderOf(path), QStringLiteral("C:\\a.b\\"));
    EXPECT_EQ(Paths::nameOf(path), QStringLiteral("c.tar.txt"));
    EXPECT_EQ(Paths::extensionOf(path), QStringLiteral(".txt"));
    EXPECT_EQ(Paths::stemOf(path), QStringLiteral("c.tar"));
    EXPECT_EQ(Paths::withExtension(QStringLiteral("a.b/c"), QStringLiteral(".x")), QStringLiteral("a.b/c.x"));
    EXPECT_EQ(Paths::join(QStringLiteral("a\\"), QStringLiteral("\\b")), QStringLiteral("a\\b"));
    EXPECT_EQ(Paths::join(QStringLiteral("/"), QStringLiteral("b")), QStringLiteral("/b"));
    EXPECT_EQ(Paths::join(QStringLiteral("/a"), QString(), QStringLiteral("b")), QStringLiteral("/a/b"));
    for (const QStringView good : {u"Åsen 1_2.urv", u"a..b", u"console"})
        EXPECT_TRUE(Paths::isPlainName(good)) << good.toString().toStdString();
    for (const QStringView bad : {u"", u"..", u".", u"a/b", u"a\\b", u"C:x", u"nul", u"Com1.txt", u"a\nb"})
        EXPECT_FALSE(Paths::isPlainName(bad)) << bad.toString().toStdString();
}

TEST_F(FilesTest, AFileIsReplacedWholeOrNotAtAll) {
    put("a.txt", "old");
    {
        Files::AtomicWriter writer(at("A.TXT"));
        EXPECT_TRUE(writer.write("new"));
        EXPECT_EQ(*Files::readAll(at("a.txt")), "old");
    }
    EXPECT_EQ(*Files::readAll(at("a.txt")), "old") << "no commit";
    put("a.txt~", "an editor's");
    put("a.txt~TMP", "what a program left that was killed");
    Files::AtomicWriter one(at("a.txt")), two(at("a.txt"));
    one.write("one");
    two.write("two!");
    EXPECT_TRUE(one.commit());
    EXPECT_EQ(*Files::readAll(at("a.txt")), "one");
    EXPECT_TRUE(two.commit());
    EXPECT_EQ(*Files::readAll(at("a.txt")), "two!");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList({"a.txt", "a.txt~"})) << "nothing else is left";
    EXPECT_EQ(*Files::readAll(at("a.txt~")), "an editor's");
    EXPECT_FALSE(Files::writeAll(at("none/a.txt"), "x"));
}

TEST_F(FilesTest, NothingIsWrittenThroughALinkThatLeadsOutOfItsFolder) {
    put("mine.txt", "mine");
    QDir(folder.path()).mkdir(QStringLiteral("theirs"));
    put("theirs/log.txt", "log");
    QFile::link(at("mine.txt"), at("theirs/out.txt"));
    QFile::link(at("nothing.txt"), at("theirs/new.txt"));
    QFile::link(at("theirs/log.txt"), at("theirs/within.txt"));
    QFile::link(at("mine.txt"), at("theirs/log.txt~TMP"));
    EXPECT_FALSE(Files::writeAll(at("theirs/out.txt"), "x"));
    EXPECT_FALSE(Files::writeAll(at("theirs/new.txt"), "x"));
    EXPECT_TRUE(Files::writeAll(at("theirs/within.txt"), "new"));
    QFile::link(at("mine.txt"), at("theirs/a.lck~TMP"));
    QFile::link(at("mine.txt"), at("theirs/b.lck"));
    Files::Lock lock;
    EXPECT_EQ(lock.take(at("theirs/b.lck"), Files::Lock::fromAnybody), Files::Lock::State::Failed);
    EXPECT_EQ(lock.take(at("theirs/a.lck"), Files::Lock::fromAnybody), Files::Lock::State::Taken);
    EXPECT_EQ(*Files::readAll(at("mine.txt")), "mine");
    EXPECT_FALSE(QFile::exists(at("nothing.txt")));
    EXPECT_EQ(*Files::readAll(at("theirs/log.txt")), "new");
    QFile::link("/dev/zero", at("theirs/endless"));
    EXPECT_FALSE(Files::readAll(at("theirs/endless")));
    QFile::link(folder.path(), at("theirs/work"));
    EXPECT_TRUE(Files::removeFolder(at("theirs/work")));
    EXPECT_TRUE(QFile::exists(at("mine.txt")));
}

// Runs `work` in a child that may write no more than `limit` bytes to a file, as on a disk that fills up.
template <class F> static int inChildWithSmallDisk(rlim_t limit, F work) {
    const pid_t child = fork();
    if (child == 0) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit size{limit, limit};
        setrlimit(RLIMIT_FSIZE, &size);
        _exit(work());
    }
    int status = -1;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

TEST_F(FilesTest, AFullDiskIsSaidAndLeavesTheOldFile) {
    put("a.dat", "old");
    for (const int size : {5000, 500000}) { // found at the flush, and already while writing
        const int result = inChildWithSmallDisk(4096, [&] {
            Files::AtomicWriter writer(at("a.dat"));
            for (int i = 0; i < size; i += 100)
                writer.write(QByteArray(100, 'x'));
            return !writer.commit() && writer.error().contains(QStringLiteral("isken")) ? 7 : 1; // full, or its limit
        });
        EXPECT_EQ(result, 7);
    }
    EXPECT_EQ(*Files::readAll(at("a.dat")), "old");
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files).size(), 1);
}

TEST_F(FilesTest, AStampTellsOfAnyChange) {
    const auto none = Files::Stamp::of(at("a.dat"));
    put("a.dat", "one");
    const auto was = Files::Stamp::of(at("A.DAT"));
    EXPECT_NE(was, none);
    EXPECT_EQ(was, Files::Stamp::of(at("a.dat")));
    const timespec soonAfter[2] = {{0, UTIME_OMIT}, {was.time / 1'000'000'000, (was.time + 1000) % 1'000'000'000}};
    ASSERT_EQ(utimensat(AT_FDCWD, at("a.dat").toLocal8Bit().constData(), soonAfter, 0), 0);
    EXPECT_NE(was, Files::Stamp::of(at("a.dat"))) << "of the same size, and a microsecond later";
}

TEST_F(FilesTest, FoldersAreCopiedAndEmptied) {
    put("from/a.btr", "1");
    put("from/b.txt", "2");
    put("from/under/c.txt", "3");
    put("to/A.BTR", "old");
    EXPECT_EQ(Files::copyInto(at("from/*.btr"), at("to")), 1);
    EXPECT_EQ(*Files::readAll(at("to/a.btr")), "1");
    EXPECT_EQ(Paths::find(at("to"), QStringLiteral("*")).size(), 1) << "replaced under its own name";
    EXPECT_EQ(Files::copyInto(at("from"), at("new/deep")), 2);
    EXPECT_EQ(Files::copyInto(at("from/b.txt"), at("to")), 1);
    QString error;
    EXPECT_FALSE(Files::copyInto(at("from/none.txt"), at("to"), &error));
    EXPECT_EQ(error, QStringLiteral("Filen eller mappen finns inte"));
    {
        ScriptedMessages user;
        user.cancelAfter(1);
        EXPECT_FALSE(Files::copyInto(at("from"), at("stopped")));
    }

    QFile::setPermissions(at("to/b.txt"), QFile::ReadOwner);
    EXPECT_TRUE(Files::emptyFolder(at("to")));
    EXPECT_TRUE(Paths::find(at("to"), QStringLiteral("*")).isEmpty());
    EXPECT_TRUE(Files::emptyFolder(at("made"))) << "a missing folder is made";
    EXPECT_TRUE(Files::removeFolder(at("new/deep")));
    EXPECT_FALSE(Files::removeFolder(at("from"))) << "its subfolder stays";
    EXPECT_TRUE(Paths::fileExists(at("from/under/c.txt")));
    EXPECT_TRUE(Files::remove(at("never there")));
}

TEST_F(FilesTest, InTheFolderOfAGroupColleaguesMayChangeWhatOneMakes) {
    const mode_t before = umask(022);
    for (const int rights : {0775, 0755}) {
        const QString shared = at("folder") + QString::number(rights, 8);
        const QByteArray name = QFile::encodeName(shared);
        ASSERT_TRUE(Files::makeFolder(shared) && chmod(name.constData(), mode_t(rights)) == 0);
        const bool another = chown(name.constData(), uid_t(-1), 4711) == 0; // a group that is not its maker's first
        ASSERT_TRUE(Files::makeFolder(shared + "/in/deep"));
        for (const char* text : {"made", "replaced"})
            ASSERT_TRUE(Files::writeAll(shared + "/in/deep/a.txt", text));
        for (const char* made : {"/in", "/in/deep", "/in/deep/a.txt"}) {
            EXPECT_EQ(QFileInfo(shared + made).permission(QFile::WriteGroup), rights == 0775) << made;
            EXPECT_EQ(QFileInfo(shared + made).groupId() == 4711, another && rights == 0775) << made;
        }
    }
    umask(before);
}

TEST_F(FilesTest, RenamingReplacesAndChangesCase) {
    put("a.txt", "1");
    put("b.txt", "2");
    EXPECT_TRUE(Files::rename(at("A.txt"), at("B.txt")));
    EXPECT_EQ(*Files::readAll(at("b.txt")), "1");
    EXPECT_TRUE(Files::rename(at("b.txt"), at("B.TXT")));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList{QStringLiteral("B.TXT")});
    EXPECT_FALSE(Files::rename(at("none"), at("c.txt")));
}

TEST(Bytes, ReadingPastTheEndIsKeptInMind) {
    ByteWriter out;
    out.u8(200);
    out.i16(-2);
    out.i32(-3);
    out.f64(1.5);
    ByteReader in(out.data());
    EXPECT_EQ(in.u8(), 200);
    EXPECT_EQ(in.i16(), -2);
    EXPECT_EQ(in.i32(), -3);
    EXPECT_EQ(in.f64(), 1.5);
    EXPECT_TRUE(in.atEnd() && !in.failed());
    in.seek(12);
    EXPECT_EQ(in.u32(), 0u);
    EXPECT_TRUE(in.failed());
    in.seek(0);
    EXPECT_EQ(in.u8(), 0) << "failed for good";
    for (const qsizetype count : {qsizetype(-1), qsizetype(16), std::numeric_limits<qsizetype>::max()}) {
        ByteReader bad(out.data());
        EXPECT_TRUE(bad.bytes(count).isEmpty());
        EXPECT_TRUE(bad.failed());
    }
}
