// What a table costs beside the bare database: walking 100,000 stands by key, posting 10,000 changed ones in one
// transaction. Promised: at most twice the time, and memory that does not grow with the register.
#include "bench/Seconds.h"
#include "common/records/Avd.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/registers/Table.h"
#include <QFile>
#include <QTemporaryDir>
#include <algorithm>
#include <cstdio>
#include <random>
#include <sqlite3.h>

static long residentKilobytes() {
    QFile status("/proc/self/status");
    if (!status.open(QIODevice::ReadOnly))
        return 0;
    const QByteArray text = status.readAll();
    return text.mid(text.indexOf("VmRSS:") + 6, 15).trimmed().split(' ').first().toLong();
}

int main(int argc, char** argv) {
    const int stands = argc > 1 ? atoi(argv[1]) : 100000, posts = stands / 10;
    QTemporaryDir folder;
    const QString path = folder.filePath("AV22024.btr");
    if (Register::create(path, Avd::definition()) != RegisterStatus::Ok)
        return 1;
    {
        // Stands come in no order of their own.
        std::vector<int> numbers(static_cast<size_t>(stands));
        for (int i = 0; i < stands; ++i)
            numbers[size_t(i)] = i;
        std::shuffle(numbers.begin(), numbers.end(), std::mt19937(1));
        Register reg;
        if (reg.open(path, Avd::definition()) != RegisterStatus::Ok)
            return 1;
        RegisterTransaction transaction(reg);
        QByteArray record = Avd::definition().emptyRecord();
        for (const int number : numbers) {
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            stand.AVDNR.set(QString::number(number));
            stand.AREAL = float(number % 97);
            if (reg.insert(record) != RegisterStatus::Ok)
                return 1;
        }
        if (transaction.commit() != RegisterStatus::Ok)
            return 1;
    }

    sqlite3* db = nullptr;
    sqlite3_open(path.toUtf8().constData(), &db);
    double sum = 0;
    const auto bareWalk = [&] {
        sqlite3_stmt* query = nullptr;
        sqlite3_prepare_v2(db, "SELECT data FROM record ORDER BY key0", -1, &query, nullptr);
        while (sqlite3_step(query) == SQLITE_ROW)
            sum += static_cast<const Avd*>(sqlite3_column_blob(query, 0))->AREAL;
        sqlite3_finalize(query);
    };
    const auto barePosts = [&] {
        sqlite3_stmt *query = nullptr, *update = nullptr;
        sqlite3_exec(db, "BEGIN IMMEDIATE", nullptr, nullptr, nullptr);
        sqlite3_prepare_v2(db, "SELECT id, data FROM record ORDER BY key0 LIMIT ?1", -1, &query, nullptr);
        sqlite3_prepare_v2(db, "UPDATE record SET data = ?1 WHERE id = ?2", -1, &update, nullptr);
        sqlite3_bind_int(query, 1, posts);
        while (sqlite3_step(query) == SQLITE_ROW) {
            Avd stand;
            memcpy(&stand, sqlite3_column_blob(query, 1), sizeof(stand));
            stand.VOLTOT = stand.VOLTOT + 1;
            sqlite3_bind_blob(update, 1, &stand, sizeof(stand), SQLITE_STATIC);
            sqlite3_bind_int64(update, 2, sqlite3_column_int64(query, 0));
            sqlite3_step(update);
            sqlite3_reset(update);
        }
        sqlite3_finalize(query);
        sqlite3_finalize(update);
        sqlite3_exec(db, "COMMIT", nullptr, nullptr, nullptr);
    };

    Table table(Avd::definition());
    table.open(path);
    const auto tableWalk = [&] {
        for (table.first(); !table.eof(); table.next())
            sum += table.row<Avd>().AREAL;
    };
    const auto cursorWalk = [&] {
        for (RegisterWalk walk(table); walk.next();)
            sum += walk.row<Avd>().AREAL;
    };
    const auto tablePosts = [&] {
        RegisterTransaction transaction(table.cursor());
        table.first();
        for (int i = 0; i < posts; ++i, table.next()) {
            table.edit();
            Avd& stand = table.editRow<Avd>();
            stand.VOLTOT = stand.VOLTOT + 1;
            table.post();
        }
        if (transaction.commit() != RegisterStatus::Ok)
            exit(1);
    };

    // Alternating, the best of five: the machine has other things to do.
    const auto best = [](const std::function<void()>& one, const std::function<void()>& two) {
        std::pair<double, double> least(1e9, 1e9);
        for (int round = 0; round < 5; ++round) {
            least.first = std::min(least.first, seconds(one));
            least.second = std::min(least.second, seconds(two));
        }
        return least;
    };
    const long before = residentKilobytes();
    const auto [bare, walked] = best(bareWalk, tableWalk);
    printf("%d stands by key: table %.0f ms, bare database %.0f ms, ratio %.2f (at most 2)\n", stands, walked * 1000,
           bare * 1000, walked / bare);
    const auto [again, looked] = best(bareWalk, cursorWalk);
    printf("%d stands by key: walk %.0f ms, bare database %.0f ms, ratio %.2f\n", stands, looked * 1000, again * 1000,
           looked / again);
    const auto [stored, posted] = best(barePosts, tablePosts);
    printf("%d posts in one transaction: table %.0f ms, bare database %.0f ms, ratio %.2f (at most 2)\n", posts,
           posted * 1000, stored * 1000, posted / stored);
    printf("memory grew by %ld KB over all of it, the register has %lld KB\n", residentKilobytes() - before,
           QFile(path).size() / 1024);
    sqlite3_close(db);
    return sum > 0 ? 0 : 1;
}
