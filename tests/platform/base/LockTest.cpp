#include "platform/base/Lock.h"
#include "platform/base/Files.h"

#include <QDir>
#include <QSysInfo>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <random>
#include <sys/wait.h>
#include <unistd.h>

using Files::Lock;
using enum Lock::State;

class LockTest : public testing::Test {
protected:
    const QTemporaryDir folder;
    const QString path = folder.filePath("Ekba0101.$AR");
    QStringList files() const { return QDir(folder.path()).entryList(QDir::Files); }
    // A program that takes the lock, and what it does with it.
    template <class Work> pid_t inOtherProgram(Work work) {
        const pid_t child = fork();
        if (child == 0) {
            work();
            _exit(0); // nothing is tidied up
        }
        return child;
    }
};

TEST_F(LockTest, OneHasItUntilItIsGivenBack) {
    Lock first, second;
    EXPECT_EQ(first.take(path), Taken);
    EXPECT_EQ(second.take(folder.filePath("ekba0101.$ar"), Lock::fromAnybody), HeldByOther);
    EXPECT_TRUE(Lock::whoHas(path).endsWith("på datorn " + QSysInfo::machineHostName()));
    EXPECT_EQ(second.take(folder.filePath("none/a.lck")), Failed);
    second = std::move(first);
    EXPECT_FALSE(first.held());
    EXPECT_EQ(files(), QStringList{"Ekba0101.$AR"});
    second.release();
    EXPECT_TRUE(files().isEmpty());
}

TEST_F(LockTest, WhatNoLivingProgramHoldsCanBeTakenOver) {
    const QByteArray host = QSysInfo::machineHostName().toLatin1(), running = QByteArray::number(getppid());
    const struct {
        QByteArray text;
        bool ended;
        QString who;
    } cases[] = {
        {"eva\r\n" + host + "\r\n" + running + "\r\n", true, "eva på datorn " + host}, // its number is another's
        {"eva\r\n" + host + "\r\n", false, "eva på datorn " + host},
        {"eva\r\nkontoret\r\n17\r\n", false, "eva på datorn kontoret"},
        {"", false, "någon annan"}};
    for (const auto& left : cases) {
        ASSERT_TRUE(Files::writeAll(path, left.text));
        EXPECT_EQ(Lock::whoHas(path), left.who);
        Lock lock;
        EXPECT_EQ(lock.take(path), left.ended ? Taken : HeldByOther) << left.text.data();
        lock.release();
        ASSERT_TRUE(Files::writeAll(path, left.text));
        EXPECT_EQ(lock.take(path, Lock::fromAnybody), Taken) << left.text.data();
        lock.leave();
        EXPECT_EQ(lock.take(path), HeldByOther);
        EXPECT_EQ(lock.take(path, Lock::fromAnybody), Taken);
    }
}

TEST_F(LockTest, AProgramKilledAtAnyMomentKeepsNobodyOut) {
    std::mt19937 random(1);
    for (int round = 0; round < 60; ++round) {
        const pid_t other = inOtherProgram([&] {
            for (Lock lock;; lock.release())
                lock.take(path);
        });
        usleep(random() % 3000);
        kill(other, SIGKILL);
        waitpid(other, nullptr, 0);
        Lock lock;
        ASSERT_EQ(lock.take(path), Taken) << round << ' ' << Files::readAll(path).value_or("none").toStdString();
    }
}

// Each adds one to a number in a file, so that two at the same time would lose some.
TEST_F(LockTest, ManyProgramsTakeTurns) {
    constexpr int programs = 4, turns = 150;
    const QString number = folder.filePath("number");
    ASSERT_TRUE(Files::writeAll(number, "0"));
    for (int i = 0; i < programs; ++i)
        inOtherProgram([&] {
            for (int turn = 0; turn < turns; ++turn) {
                Lock lock;
                while (lock.take(path) != Taken)
                    usleep(100);
                Files::writeAll(number, QByteArray::number(Files::readAll(number)->toInt() + 1));
            }
        });
    while (wait(nullptr) > 0) {
    }
    EXPECT_EQ(Files::readAll(number), QByteArray::number(programs * turns));
}
