// A register with a field of every kind, for the tests of this room.
#pragma once

#include "platform/registers/RecordManager.h"
#include "platform/registers/Table.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>

inline const RecordDefinition& treeDefinition() {
    static const RecordDefinition definition = [] {
        RecordDefinition d;
        d.name = "TRAD";
        d.length = 40;
        d.longestTail = 100;
        const auto add = [&](const char* name, FieldType type, int offset, int size) {
            FieldDefinition f;
            f.name = f.label = name, f.type = type, f.offset = offset, f.size = size;
            d.fields.push_back(f);
            return &d.fields.back();
        };
        add("NR", FieldType::String, 0, 4)->rightAdjusted = true;
        add("KOD", FieldType::Smallint, 4, 2);
        add("NAMN", FieldType::String, 6, 12);
        add("AREAL", FieldType::Float, 18, 4)->decimals = 1;
        add("DATUM", FieldType::Date, 22, 4);
        add("AKTIV", FieldType::Boolean, 26, 1);
        add("VOLYM", FieldType::Integer, 27, 4);
        add("TEXT", FieldType::Memo, 40, 0)->longest = 100;
        d.keys = {{"nr", {{0, false}}, false},
                  {"kod", {{1, false}, {3, true}}, true}, // AREAL descending
                  {"datum", {{4, false}}, true},
                  {"aktiv", {{5, false}, {2, false}}, true}};
        return d;
    }();
    return definition;
}

class SmallRegister : public testing::Test {
protected:
    void SetUp() override {
        path = folder.filePath("trad.btr");
        ASSERT_EQ(Register::create(path, treeDefinition()), RegisterStatus::Ok);
        ASSERT_EQ(reg.open(path, treeDefinition()), RegisterStatus::Ok);
    }
    static QByteArray tree(const QString& nr, int kod = 0, const QString& namn = {}, double areal = 0,
                           const QDate& datum = {}, bool aktiv = false) {
        QByteArray record = treeDefinition().emptyRecord();
        const std::vector<FieldDefinition>& f = treeDefinition().fields;
        EXPECT_TRUE(f[0].setText(record, nr) && f[1].setNumber(record, kod) && f[2].setText(record, namn) &&
                    f[3].setNumber(record, areal) && f[4].setDate(record, datum) && f[5].setNumber(record, aktiv));
        return record;
    }
    void add(const QByteArray& record) { ASSERT_EQ(reg.insert(record), RegisterStatus::Ok); }
    static QString nr(const Register& r) { return treeDefinition().fields[0].text(r.record()).trimmed(); }
    static QString walk(Register& r, int key = 0) {
        QString all;
        for (RegisterStatus s = r.first(key); s == RegisterStatus::Ok; s = r.next())
            all += nr(r) + ' ';
        return all.trimmed();
    }

    QTemporaryDir folder;
    QString path;
    Register reg;
};
