#include "SmallRegister.h"
#include "platform/base/Files.h"
#include "platform/registers/RegisterWalk.h"
#include <QDir>
#include <QFile>
#include <QtEndian>
#include <csignal>
#include <numeric>
#include <sqlite3.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

TEST_F(SmallRegister, KeysSortAsTheirSegmentsSay) {
    add(tree("10", 2, "Gran", 1.5, {2024, 2, 1}, true));
    add(tree("2", -3, "Asp", -1, {2023, 12, 31}));
    add(tree("1", 2, "Björk", 20.25, {2024, 1, 30}, true));
    add(tree("7", 2, "Al", 1.5));
    EXPECT_EQ(walk(reg, 0), "1 2 7 10");  // right-adjusted
    EXPECT_EQ(walk(reg, 1), "2 1 10 7");  // negative first, areas descending, equal keys as they were added
    EXPECT_EQ(walk(reg, 2), "7 2 1 10");  // no date first
    EXPECT_EQ(walk(reg, 3), "7 2 1 10");  // not active, then by name
    EXPECT_EQ(walk(reg, -1), "10 2 1 7"); // as in the file
    QString backwards;
    for (RegisterStatus s = reg.last(1); s == RegisterStatus::Ok; s = reg.previous())
        backwards += nr(reg);
    EXPECT_EQ(backwards, "71012");
}

TEST_F(SmallRegister, QuestionsAnswerWithTheKnownStatuses) {
    for (const char* number : {"1", "3", "5"})
        add(tree(number, QString(number).toInt() / 2));
    EXPECT_EQ(int(reg.insert(tree("3"))), 5);
    EXPECT_EQ(int(reg.equal(0, {"4"})), 4);
    EXPECT_EQ(int(reg.equal(0, {"12345"})), 4);
    EXPECT_EQ(nr(reg), "5"); // a question without an answer leaves the cursor alone
    EXPECT_EQ(int(reg.next()), 9);
    EXPECT_EQ(int(reg.insert(QByteArray(39, ' '))), 22);
    EXPECT_EQ(int(reg.goTo(99)), 43);
    EXPECT_EQ(int(reg.first(7)), 6);

    const auto expect = [&](RegisterStatus got, const char* found) {
        EXPECT_EQ(got, RegisterStatus::Ok);
        EXPECT_EQ(nr(reg), found);
    };
    expect(reg.greater(0, {"3"}), "5");
    expect(reg.greater(0, {"3"}, true), "3");
    expect(reg.greater(0, {"2"}, true), "3");
    expect(reg.less(0, {"3"}), "1");
    expect(reg.less(0, {"3"}, true), "3");
    expect(reg.less(0, {"4"}, true), "3");
    expect(reg.equal(1, {1}), "3"); // the first segment alone
    expect(reg.next(), "5");
    EXPECT_EQ(reg.less(0, {"1"}), RegisterStatus::End);

    Register other;
    EXPECT_EQ(int(other.first()), 3);
    EXPECT_EQ(int(other.open(folder.filePath("none.btr"), treeDefinition())), 12);
    EXPECT_EQ(int(Register::create(path, treeDefinition())), 59);
}

TEST_F(SmallRegister, PositionsSurviveAndAreNeverUsedAgain) {
    add(tree("1"));
    add(tree("2"));
    add(tree("3"));
    const qint64 third = reg.position();
    ASSERT_EQ(reg.remove(), RegisterStatus::Ok);
    EXPECT_EQ(reg.previous(), RegisterStatus::Ok); // goes on from where the record was
    EXPECT_EQ(nr(reg), "2");
    const qint64 second = reg.position();
    ASSERT_EQ(reg.update(tree("9")), RegisterStatus::Ok); // a new key, the same place
    add(tree("4"));
    EXPECT_GT(reg.position(), third);
    EXPECT_EQ(reg.goTo(third), RegisterStatus::InvalidPosition);
    ASSERT_EQ(reg.goTo(second), RegisterStatus::Ok);
    EXPECT_EQ(nr(reg), "9");
    EXPECT_EQ(reg.count(), 3);
    EXPECT_EQ(reg.positions(0), (std::vector<qint64>{1, reg.position() + 2, second}));
}

TEST_F(SmallRegister, VariableTailsKeepTheirLength) {
    const FieldDefinition& text = treeDefinition().fields[7];
    QByteArray record = tree("1");
    EXPECT_TRUE(text.setText(record, u"Blåbär\r\nunder granarna"));
    add(record);
    add(tree("2"));
    ASSERT_EQ(reg.first(), RegisterStatus::Ok);
    EXPECT_EQ(text.text(reg.record()), "Blåbär\r\nunder granarna");
    EXPECT_EQ(reg.record().size(), 40 + 22);
    EXPECT_EQ(reg.insert(tree("3") + QByteArray(101, 'x')), RegisterStatus::WrongLength);
}

TEST_F(SmallRegister, AnotherProgramsChangeIsNotOverwritten) {
    add(tree("1", 1));
    add(tree("2", 1));
    ASSERT_EQ(reg.first(), RegisterStatus::Ok);
    const pid_t child = fork();
    if (child == 0) {
        // Its own connection: the parent's was opened before the fork and is not touched here.
        const QString link = path + "2";
        (void)!symlink(qPrintable(path), qPrintable(link));
        Register mine;
        const bool ok = mine.open(link, treeDefinition()) == RegisterStatus::Ok && mine.first() == RegisterStatus::Ok &&
                        mine.update(tree("1", 7)) == RegisterStatus::Ok && mine.next() == RegisterStatus::Ok &&
                        mine.remove() == RegisterStatus::Ok;
        _exit(ok ? 0 : 1);
    }
    int result = -1;
    waitpid(child, &result, 0);
    ASSERT_EQ(result, 0);
    EXPECT_EQ(int(reg.update(tree("1", 3))), 80);
    EXPECT_EQ(reg.reread(), RegisterStatus::Ok);
    EXPECT_EQ(treeDefinition().fields[1].integer(reg.record()), 7);
    EXPECT_EQ(reg.update(tree("1", 3)), RegisterStatus::Ok);
    EXPECT_EQ(reg.count(), 1);
}

TEST_F(SmallRegister, TransactionsNestAndCanBeTakenBack) {
    add(tree("1"));
    Register other; // another cursor of the program sees and joins the transaction
    ASSERT_EQ(other.open(path, treeDefinition()), RegisterStatus::Ok);
    {
        RegisterTransaction outer(reg);
        add(tree("2"));
        EXPECT_EQ(walk(other), "1 2");
        {
            RegisterTransaction inner(other);
            ASSERT_EQ(other.insert(tree("3")), RegisterStatus::Ok);
        }
        EXPECT_EQ(walk(reg), "1 2");
        ASSERT_EQ(outer.commit(), RegisterStatus::Ok);
    }
    {
        RegisterTransaction forgotten(reg);
        ASSERT_EQ(reg.clear(), RegisterStatus::Ok);
        EXPECT_EQ(reg.count(), 0);
    }
    EXPECT_EQ(reg.count(), 2);
    EXPECT_EQ(int(reg.end()), 39);
}

TEST_F(SmallRegister, AKilledProgramLeavesEveryFinishedTransaction) {
    reg.close();
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    const pid_t child = fork();
    if (child == 0) {
        Register mine;
        if (mine.open(path, treeDefinition()) != RegisterStatus::Ok)
            _exit(1);
        for (int pair = 0;; ++pair) { // two records a transaction
            RegisterTransaction transaction(mine);
            if (mine.insert(tree(QString::number(2 * pair))) != RegisterStatus::Ok ||
                mine.insert(tree(QString::number(2 * pair + 1))) != RegisterStatus::Ok ||
                transaction.commit() != RegisterStatus::Ok)
                _exit(1);
            (void)!write(ends[1], &pair, sizeof(pair));
        }
    }
    int pair = 0;
    while (pair < 200 && read(ends[0], &pair, sizeof(pair)) == sizeof(pair)) {
    }
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    close(ends[1]);
    while (read(ends[0], &pair, sizeof(pair)) == sizeof(pair)) {
    }
    close(ends[0]);
    ASSERT_GE(pair, 200);
    ASSERT_EQ(reg.open(path, treeDefinition()), RegisterStatus::Ok);
    // All that was reported, at most the one that was just finished besides, and no half pair.
    EXPECT_GE(reg.count(), 2 * (pair + 1));
    EXPECT_LE(reg.count(), 2 * (pair + 2));
    EXPECT_EQ(reg.count() % 2, 0);
    EXPECT_EQ(reg.equal(0, {QString::number(2 * pair + 1)}), RegisterStatus::Ok);
}

TEST_F(SmallRegister, SeveralFilesAreWrittenAsOneWheneverTheProgramIsKilled) {
    add(tree("1", 0));
    const QString second = folder.filePath("andra.btr"), third = folder.filePath("tredje.btr");
    ASSERT_EQ(reg.copyTo(second), RegisterStatus::Ok);
    ASSERT_EQ(reg.copyTo(third), RegisterStatus::Ok);
    reg.close();
    const QString paths[] = {path, second, third};
    int least = 0;
    for (int round = 0; round < 15; ++round) {
        int written[2];
        ASSERT_EQ(pipe(written), 0);
        const pid_t child = fork();
        if (child == 0) {
            Register all[3];
            for (int i = 0; i < 3; ++i)
                if (all[i].open(paths[i], treeDefinition()) != RegisterStatus::Ok)
                    _exit(1);
            for (int number = least + 1;; ++number) {
                RegisterTransaction together(all[1], {&all[0], &all[2]});
                for (Register& one : all)
                    if (one.first() != RegisterStatus::Ok || one.update(tree("1", number)) != RegisterStatus::Ok)
                        _exit(1);
                if (together.commit() != RegisterStatus::Ok || ::write(written[1], "x", 1) != 1)
                    _exit(1);
            }
        }
        char once = 0;
        ASSERT_EQ(read(written[0], &once, 1), 1);
        usleep(useconds_t(7919 * round % 30000));
        kill(child, SIGKILL);
        int result = 0;
        waitpid(child, &result, 0);
        ASSERT_TRUE(WIFSIGNALED(result));
        for (const int end : written)
            close(end);
        QList<int> numbers;
        for (const QString& each : paths) {
            Register one;
            ASSERT_EQ(one.open(each, treeDefinition()), RegisterStatus::Ok);
            ASSERT_EQ(one.first(), RegisterStatus::Ok);
            numbers << int(treeDefinition().fields[1].integer(one.record()));
        }
        ASSERT_EQ(numbers, QList<int>(3, numbers[0])) << "round " << round;
        ASSERT_GT(numbers[0], least); // what was said to be written is there
        least = numbers[0];
    }
}

TEST_F(SmallRegister, ATransactionTakesInMoreFilesAndGivesThemBackWhole) {
    const QString second = folder.filePath("andra.btr");
    ASSERT_EQ(Register::create(second, treeDefinition()), RegisterStatus::Ok);
    Register other, beside;
    ASSERT_EQ(other.open(second, treeDefinition()), RegisterStatus::Ok);
    add(tree("1"));
    {
        RegisterTransaction outer(reg);
        add(tree("2"));
        {
            RegisterTransaction inner(reg, {&other});
            ASSERT_EQ(other.takeRowsOf(reg), RegisterStatus::Ok);
            ASSERT_EQ(inner.commit(), RegisterStatus::Ok);
        }
        beside.openBeside(other);
        EXPECT_EQ(walk(beside), "1 2"); // every cursor of the program meets what was written
    }
    EXPECT_EQ(walk(reg) + "|" + walk(beside), "1|");
    ASSERT_EQ(other.takeRowsOf(reg), RegisterStatus::WrongMode); // only within one transaction

    RegisterTransaction mine(reg), its(other);
    EXPECT_EQ(RegisterTransaction(reg, {&other}).status(), RegisterStatus::WrongMode); // each has its own already
}

// A walk that stops before the end must not look like one that reached it.
TEST_F(SmallRegister, AWalkOverADamagedFileEndsWithAnError) {
    {
        RegisterTransaction all(reg);
        for (int i = 0; i < 500; ++i)
            add(tree(QString::number(i), 0, "Gran") + QByteArray(100, 'x'));
        ASSERT_EQ(all.commit(), RegisterStatus::Ok);
    }
    reg.close();
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QByteArray bytes = file.readAll();
    ASSERT_TRUE(file.seek(bytes.lastIndexOf("Gran") & ~4095) && file.write(QByteArray(4096, '\x55')) == 4096);
    file.close();
    ASSERT_EQ(reg.open(path, treeDefinition()), RegisterStatus::Ok);
    int rows = 0;
    EXPECT_THROW(for (RegisterWalk walk(reg); walk.next();)++ rows, RegisterError);
    EXPECT_GT(rows, 0);
    Table table(treeDefinition());
    table.open(path);
    EXPECT_THROW(table.lookup("NAMN", "Ek", "NR"), RegisterError);
    EXPECT_THROW(RegisterWalk(folder.filePath("none.btr"), treeDefinition()).next(), RegisterError);
}

TEST_F(SmallRegister, AWalkGoesOnPastARecordWhoseBytesSayAnotherKey) {
    for (const char* number : {"1", "2", "3"})
        add(tree(number));
    sqlite3* db = nullptr;
    ASSERT_EQ(sqlite3_open(qPrintable(path), &db), SQLITE_OK);
    ASSERT_EQ(sqlite3_exec(db, "UPDATE record SET data = (SELECT data FROM record WHERE id = 1) WHERE id = 2", nullptr,
                           nullptr, nullptr),
              SQLITE_OK);
    sqlite3_close(db);
    QString numbers;
    int rows = 0;
    for (RegisterWalk walk(reg); walk.next() && ++rows < 9;)
        numbers += treeDefinition().fields[0].text(walk.record()).trimmed();
    EXPECT_EQ(numbers, "113");
}

// One byte of the index is wrong: some records are there, but no walk by that key comes to them.
TEST_F(SmallRegister, ADamagedIndexDoesNotHideRecords) {
    for (const char* number : {"1", "2", "3", "4"})
        add(tree(number));
    reg.close();
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QByteArray good = file.readAll();
    const QByteArray key = treeDefinition().keyOf(0, QByteArrayView(tree("1")));
    int whole = 0, refused = 0;
    for (qsizetype at = good.indexOf(key); at >= 0; at = good.indexOf(key, at + 1)) {
        ASSERT_TRUE(file.seek(at) && file.write("\xff", 1) == 1 && file.flush());
        int rows = 0;
        try {
            ASSERT_EQ(reg.open(path, treeDefinition()), RegisterStatus::Ok);
            for (RegisterWalk walk(reg); walk.next();)
                ++rows;
            EXPECT_EQ(rows, 4) << at;
            ++whole;
        } catch (const RegisterError& error) {
            EXPECT_EQ(error.status(), RegisterStatus::IoError);
            ++refused;
        }
        reg.close();
        ASSERT_TRUE(file.seek(at) && file.write(good.mid(at, 1)) == 1 && file.flush());
    }
    EXPECT_GT(refused, 0);
    EXPECT_GT(whole, 0); // what does not concern the index hinders nobody
}

TEST_F(SmallRegister, AFullDiskLosesNothingThatWasThere) {
    add(tree("1"));
    reg.close();
    const pid_t child = fork();
    if (child == 0) {
        // Files of this process may not grow any further, as on a full disk.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{rlim_t(QFile(path).size() + 20000), RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &limit);
        Register mine;
        if (mine.open(path, treeDefinition()) != RegisterStatus::Ok || mine.begin() != RegisterStatus::Ok)
            _exit(1);
        RegisterStatus status = RegisterStatus::Ok;
        for (int i = 2; i < 100000 && status == RegisterStatus::Ok; ++i)
            status = mine.insert(tree(QString::number(i % 9000 + 2), 0, QString::number(i)) + QByteArray(100, 'x'));
        if (status == RegisterStatus::Ok && mine.end() == RegisterStatus::Ok)
            _exit(2);
        mine.abort();
        _exit(mine.count() == 1 && mine.first() == RegisterStatus::Ok ? 0 : 3);
    }
    int result = -1;
    waitpid(child, &result, 0);
    EXPECT_EQ(WEXITSTATUS(result), 0);
    ASSERT_EQ(reg.open(path, treeDefinition()), RegisterStatus::Ok);
    EXPECT_EQ(walk(reg), "1");
}

TEST_F(SmallRegister, ForeignAndDamagedFilesAreRefusedAndLeftAsTheyWere) {
    add(tree("1", 0, QString(12, 'x')));
    reg.close();
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray good = file.readAll();
    const auto refused = [&](const QByteArray& bytes, RegisterStatus expected) {
        const QString name = folder.filePath("bad.btr");
        QFile bad(name);
        EXPECT_TRUE(bad.open(QIODevice::WriteOnly) && bad.write(bytes) == bytes.size());
        bad.close();
        Register r;
        RegisterStatus status = r.open(name, treeDefinition());
        if (status == RegisterStatus::Ok)
            status = r.first();
        EXPECT_EQ(status, expected) << r.errorText().toStdString();
        r.close();
        if (expected == RegisterStatus::NotARegister && !bytes.isEmpty()) {
            EXPECT_EQ(Register::create(name, treeDefinition(), true), expected);
        }
        EXPECT_TRUE(bad.open(QIODevice::ReadOnly));
        EXPECT_TRUE(bad.readAll() == bytes);
    };
    refused("", RegisterStatus::NotARegister);
    refused(QByteArray(5000, 'a'), RegisterStatus::NotARegister);
    refused(good.left(4096) + QByteArray(good.size() - 4096, '\x55'), RegisterStatus::IoError);
    refused(good.left(6000), RegisterStatus::IoError);

    RecordDefinition longer = treeDefinition();
    longer.length = 41;
    EXPECT_EQ(reg.open(path, longer), RegisterStatus::WrongLength);
    EXPECT_TRUE(reg.errorText().contains("trad.btr") && reg.errorText().contains("TRAD"));
}

// A killed program's journal names a file that goes when the change has been taken back.
TEST_F(SmallRegister, AJournalFromElsewhereDeletesNoneOfTheUsersFiles) {
    add(tree("1"));
    reg.close();
    const QString mine = folder.filePath("mine.txt");
    ASSERT_TRUE(Files::writeAll(mine, "mine"));
    QFile journal(path + "-journal");
    ASSERT_TRUE(journal.open(QIODevice::WriteOnly));
    const auto number = [](quint32 value) {
        value = qToBigEndian(value);
        return QByteArray(reinterpret_cast<const char*>(&value), 4);
    };
    constexpr int page = 4096, sector = 512;
    const QByteArray mark("\xd9\xd5\x05\xf9\x20\xa1\x63\xd7"), name = mine.toUtf8();
    journal.write(
        (mark + number(0) + number(0) + number(quint32(QFile(path).size() / page)) + number(sector) + number(page))
            .leftJustified(sector, '\0'));
    journal.write(number(0x40000000 / page + 1) + name + number(quint32(name.size())) +
                  number(quint32(std::accumulate(name.begin(), name.end(), 0))) + mark);
    journal.close();
    EXPECT_EQ(reg.open(path, treeDefinition()), RegisterStatus::IoError);
    EXPECT_TRUE(QFile::exists(mine));
}

TEST_F(SmallRegister, NothingIsWrittenThroughALinkThatLeadsOutOfItsFolder) {
    add(tree("1"));
    ASSERT_TRUE(QDir(folder.path()).mkdir("theirs"));
    const QString link = folder.filePath("theirs/trad.btr"), beside = folder.filePath("theirs/a.btr");
    ASSERT_TRUE(QFile::link(path, link));
    ASSERT_EQ(Register::create(beside, treeDefinition()), RegisterStatus::Ok);
    Register theirs, own;
    ASSERT_EQ(own.open(beside, treeDefinition()), RegisterStatus::Ok);
    ASSERT_EQ(theirs.open(link, treeDefinition()), RegisterStatus::Ok);
    EXPECT_EQ(walk(theirs), "1");
    EXPECT_EQ(theirs.insert(tree("2")), RegisterStatus::ReadOnly);
    EXPECT_EQ(RegisterTransaction(own, {&theirs}).status(), RegisterStatus::ReadOnly);
    EXPECT_EQ(walk(reg), "1");
}

TEST_F(SmallRegister, ModesKeepWhatTheyPromise) {
    add(tree("1"));
    Register other;
    EXPECT_EQ(other.open(path, treeDefinition(), RegisterMode::Exclusive), RegisterStatus::WrongMode);
    ASSERT_EQ(other.open(path, treeDefinition(), RegisterMode::ReadOnly), RegisterStatus::Ok);
    ASSERT_EQ(other.first(), RegisterStatus::Ok);
    EXPECT_EQ(int(other.remove()), 46);
    other.close();
    reg.close();
    ASSERT_EQ(other.open(path, treeDefinition(), RegisterMode::Exclusive), RegisterStatus::Ok);
    EXPECT_EQ(int(reg.open(path, treeDefinition())), 88);
}

TEST_F(SmallRegister, AReplacedFileIsTheNewOne) {
    add(tree("1"));
    const QString fresh = folder.filePath("fresh.btr");
    ASSERT_EQ(Register::create(fresh, treeDefinition()), RegisterStatus::Ok);
    ASSERT_EQ(rename(qPrintable(fresh), qPrintable(path)), 0);
    Register other;
    ASSERT_EQ(other.open(path, treeDefinition()), RegisterStatus::Ok);
    EXPECT_EQ(other.count(), 0);
    // Created anew over an open one, it is emptied for all.
    ASSERT_EQ(other.insert(tree("5")), RegisterStatus::Ok);
    ASSERT_EQ(Register::create(path, treeDefinition(), true), RegisterStatus::Ok);
    EXPECT_EQ(other.first(), RegisterStatus::End);
}
