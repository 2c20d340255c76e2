// Paradox tables, made and read back by pxlib.
#include "kvstod2/exchange/paradox/Rebuild.h"
#include "kvstod2/exchange/paradox/Table.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "tests/kvstod2/PcSkog.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QRandomGenerator>
#include <gtest/gtest.h>

namespace {

class Paradox : public testing::Test {
protected:
    std::unique_ptr<QTemporaryDir> home = TestSupport::scratchHome();
    QString path = home->filePath("T.DB");
    void SetUp() override {
        PcSkog::makeTable(path,
                          {"id:I", "Namn :A10", "kort:S", "tal:N", "ja:L", "dag:D", "text:M20", "nr:+", "stort:B"}, 1,
                          {{{"id", "1"},
                            {"Namn ", "Åsa"},
                            {"kort", "-7"},
                            {"tal", "-2.5"},
                            {"ja", "1"},
                            {"dag", "2024-02-29"},
                            {"text", "Kort"},
                            {"nr", "1"},
                            {"stort", "68503000123"}},
                           {{"id", "5"}, {"text", QString(3000, u'å')}, {"nr", "2"}}});
    }
    void save(px::Table& table) {
        FileSwap swap(home->path());
        QString error;
        ASSERT_TRUE(table.file().save(swap, &error)) << error.toStdString();
        swap.commit();
    }
};

// Whether `work` is refused, and why.
QString refusal(const std::function<void()>& work) {
    try {
        work();
        return "no";
    } catch (const px::invalid_value& e) {
        return QString("%1/%2 %3").arg(e.valueType).arg(e.fieldType).arg(e.reason);
    }
}

} // namespace

TEST_F(Paradox, ValuesAreReadAsTheyAreStored) {
    px::Table table(path);
    ASSERT_TRUE(table.IsOpen()) << table.error().toStdString();
    const struct {
        const char *field, *text;
        qint64 whole;
    } cases[] = {{"ID", "1", 1},      {"namn", "Åsa", 0}, {"kort", "-7", -7},
                 {"tal", "-2.5", -2}, {"ja", "true", 1},  {"dag", "2024-02-29", 20240229},
                 {"text", "Kort", 0}, {"nr", "1", 1},     {"stort", "68503000123", 68503000123}};
    for (const auto& one : cases) {
        EXPECT_EQ(table.Field(one.field).GetText(), QString(one.text));
        EXPECT_EQ(table.Field(one.field).GetInt64(), one.whole) << one.field;
    }
    EXPECT_EQ(table.Field("tal").GetInt(), -3) << "rounded down, not cut";
    ASSERT_TRUE(table.NextRecord());
    EXPECT_EQ(table.Field("text").GetText(), QString(3000, u'å'));
    EXPECT_EQ(table.Field("ja").GetText() + table.Field("tal").GetText() + table.Field("dag").GetText(), "false00");
    EXPECT_FALSE(table.NextRecord());
    EXPECT_FALSE(table.Post());
    EXPECT_THROW(table.Field("saknas"), px::fieldname_error);
    EXPECT_FALSE(px::Table(home->filePath("none.db")).IsOpen());
}

TEST_F(Paradox, ValuesThatDoNotFitAreRefused) {
    px::Table table(path);
    ASSERT_TRUE(table.NewRecord());
    const auto set = [&](const char* field, const auto& setter) {
        return refusal([&] { setter(table.Field(field)); });
    };
    EXPECT_EQ(set("kort", [](px::TableField f) { f.SetInt(40000); }), "4/3 value didn't fit in a short, overflow");
    EXPECT_EQ(set("kort", [](px::TableField f) { f.SetInt(-40000); }), "4/3 value didn't fit in a short, underflow");
    EXPECT_EQ(set("kort", [](px::TableField f) { f.SetDouble(32767.5); }), "6/3 value didn't fit in a short, overflow");
    EXPECT_EQ(set("tal", [](px::TableField f) { f.SetInt64(1); }), "254/6 ");
    EXPECT_EQ(set("tal", [](px::TableField f) { f.SetInt(1); }), "no");
    EXPECT_EQ(set("tal", [](px::TableField f) { f.SetText("1"); }), "1/6 ");
    EXPECT_EQ(set("namn", [](px::TableField f) { f.SetInt64(12345678901); }), "254/1 Number didn't fit in field");
    EXPECT_EQ(set("namn", [](px::TableField f) { f.SetText("tolv tecken!"); }), "no");
    EXPECT_EQ(table.Field("namn").GetText(), "tolv tecke");
}

TEST_F(Paradox, NewRowsAndMemosStandBesideTheOldOnes) {
    const QByteArrayList before = PcSkog::storedRows(path);
    const QByteArray memos = *Files::readAll(home->filePath("T.mb"));
    {
        px::Table table(path);
        for (int i = 0; i < 3000; ++i) {
            table.NewRecord();
            table.Field("id").SetInt(i % 2 ? 10 + i : -i);
            table.Field("namn").SetText(QString::number(i));
            table.Field("text").SetText(QString(i % 100 == 0 ? 5000 : i % 90, QChar(u'a' + i % 26)));
            table.Field("dag").SetDate(QDateTime(QDate(2026, 1, 1), QTime(12, 0)));
            table.Field("stort").SetInt64(-i);
            EXPECT_FALSE(table.KeyTaken());
            ASSERT_TRUE(table.Post());
        }
        table.NewRecord();
        table.Field("id").SetInt(5);
        EXPECT_TRUE(table.KeyTaken());
        save(table);
    }
    EXPECT_TRUE(QFile::exists(home->filePath("T.PX")));
    const auto rows = PcSkog::read(path);
    ASSERT_EQ(rows.size(), 3002u);
    for (size_t i = 1; i < rows.size(); ++i)
        ASSERT_LT(rows[i - 1]["id"].toInt(), rows[i]["id"].toInt());
    for (const PcSkog::Row& row : rows) {
        if (row["dag"] != "2026-01-01")
            continue;
        const int i = row["Namn "].toInt();
        ASSERT_EQ(row["text"], QString(i % 100 == 0 ? 5000 : i % 90, QChar(u'a' + i % 26)));
        ASSERT_EQ(row["stort"].toInt(), -i);
        ASSERT_EQ(row["nr"].toInt(), 3 + i);
    }
    const QByteArrayList now = PcSkog::storedRows(path);
    for (const QByteArray& row : before)
        EXPECT_TRUE(now.contains(row));
    EXPECT_EQ(Files::readAll(home->filePath("T.MB")).value_or("").mid(4096, memos.size() - 4096), memos.mid(4096));
}

TEST_F(Paradox, RebuildingSortsAndPartsDoubles) {
    PcSkog::makeTable(path, {"namn:A10", "text:M12"}, 1,
                      {{{"namn", "öl"}, {"text", "andra anteckningen"}},
                       {{"namn", "Al"}},
                       {{"namn", "ål"}},
                       {{"namn", "öl"}, {"text", "samma nyckel, annan text"}}});
    const QByteArray old = *Files::readAll(path);
    QString error;
    ASSERT_TRUE(RebuildParadoxTable(path, &error)) << error.toStdString();
    QStringList names;
    for (const PcSkog::Row& row : PcSkog::read(path))
        names += row["namn"] + row["text"];
    EXPECT_EQ(names, QStringList({"Al", "ål", "ölandra anteckningen"}));
    EXPECT_EQ(PcSkog::read(home->filePath("KEYVIOL.DB")).at(0)["text"], "samma nyckel, annan text");
    EXPECT_EQ(Files::readAll(home->filePath("Backup.Db")), old);
    EXPECT_EQ(PcSkog::read(home->filePath("Backup.Db")).size(), 4u);

    const QByteArray now = *Files::readAll(path);
    Files::writeAll(home->filePath("T.X01"), "index");
    EXPECT_FALSE(RebuildParadoxTable(path, &error));
    EXPECT_TRUE(error.contains("T.X01"));
    EXPECT_EQ(Files::readAll(path), now);
}

TEST_F(Paradox, DamagedTablesAreRefusedOrRead) {
    const QByteArray table = *Files::readAll(path), memos = *Files::readAll(home->filePath("T.mb"));
    const auto write = [](const QString& name, const QByteArray& content) {
        QFile file(name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    };
    QRandomGenerator random(7);
    for (int i = 0; i < 800; ++i) {
        QByteArray bytes = table, notes = memos;
        for (int n = random.bounded(1, 6); n > 0; --n) {
            bytes[random.bounded(i % 2 ? 0x90 : int(bytes.size()))] = char(random.bounded(256));
            notes[random.bounded(int(notes.size()))] = char(random.bounded(256));
        }
        if (i % 10 == 0)
            bytes.truncate(random.bounded(int(bytes.size())));
        write(path, bytes);
        write(home->filePath("T.mb"), notes);
        px::Table read(path);
        for (; !read.AtEnd(); read.NextRecord())
            for (int field = 0; field < read.FieldCount(); ++field)
                read.FieldAt(field).GetText();
        if (read.IsOpen() && i % 100 == 0) { // what can be read can be written
            read.NewRecord();
            read.Post();
            FileSwap swap(home->path());
            QString error;
            read.file().save(swap, &error);
        }
    }
}
