#include "maplib/definitions/LagraKod.h"
#include "maplib/MapSession.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "tests/maplib/store/AddObject.h"
#include "tests/support/Print.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class Attributes : public testing::Test {
protected:
    void load(const QStringList& lines, const QString& sheet = QStringLiteral("*")) {
        const QString path = folder_.filePath(QStringLiteral("IaTEST.INS"));
        ASSERT_TRUE(Text::writeLines(path, lines));
        RivData::map().program.attributes = true;
        LagraKod::LoadAttributeDefs({}); // forgets what was read before
        LagraKod::LoadAttributeDefs(path);
        LagraKod::SetupAttributeCodes(sheet);
    }
    // Stands with parcel, number and area; the number is the label.
    static QStringList stands() {
        return {QStringLiteral("Bestånd i tre fält"),
                QStringLiteral("#A"),
                QStringLiteral("*"),
                QStringLiteral("Y5-"),
                QStringLiteral("JF--2,5;2;3;J;"),
                QStringLiteral("%s/%s;1;2"),
                QStringLiteral("%s %.2f;2;3"),
                QStringLiteral("ATTRI1:Skifte;1-4;4s;;1"),
                QStringLiteral("ATTRI2:Nummer;5-10;-6s;;7"),
                QStringLiteral("ATTRI3:Areal;11-18;f;;2,5;S")};
    }
    static AttributeRecords records(int parcel, const char* number, int flags = 2, Node anchor = {0, 0}) {
        auto fields = LagraKod::Definition(0)->fields;
        fields[0].value = QString::number(parcel);
        fields[1].value = QString::fromLatin1(number);
        AttributeRecords records;
        LagraKod::PutData(records, 0, LagraKod::BuildAttributeData(0, fields));
        records.front().style = {quint8(flags), 25};
        records.front().anchor = anchor;
        return records;
    }
    static void area(int code, AttributeRecords records) {
        Area area;
        area.rings.emplace_back(Nodes{{0, 0}, {10, 0}, {0, 0}});
        area.attributes = std::move(records);
        addObject(code, std::move(area));
    }

    QTemporaryDir folder_;
    MapSession map_;
    SessionScope scope_{map_};
    ScriptedMessages said_;
};

} // namespace

TEST_F(Attributes, FieldsLieWhereTheirDefinitionSays) {
    load(stands());
    EXPECT_EQ(LagraKod::DefinitionOfCode(ObjectType::Area, 4), -1);
    EXPECT_EQ(LagraKod::DefinitionOfCode(ObjectType::Area, 199), 0);
    const AttributeDefinition& d = *LagraKod::Definition(0);
    EXPECT_EQ(d.keyLength, 10);
    EXPECT_EQ(d.recordLength, 18);
    EXPECT_EQ(d.flags, 6);
    EXPECT_EQ(d.height, 25);
    EXPECT_EQ(d.fieldNumber, 3);
    EXPECT_FALSE(d.fields[2].editable);

    AttributeRecords stand = records(3, "17");
    int definition = 0;
    const QByteArray data = LagraKod::DataOf(stand, definition);
    EXPECT_EQ(data.first(10), QByteArray("   317    "));
    EXPECT_EQ(LagraKod::TextOf(stand, ObjectType::Area, 5), QStringLiteral("17 2.5")); // 2.50 without its zero
    EXPECT_EQ(LagraKod::DisplayText(d, 0, data), QStringLiteral("3/17"));
    LagraKod::PutData(stand, 0, {});
    EXPECT_TRUE(stand.empty());
    RivData::map().program.attributes = false;
    EXPECT_FALSE(LagraKod::HasAttributeDefs());
}

TEST_F(Attributes, AnAreaIsFoundByItsLabel) {
    load(stands());
    const AttributeRecords first = records(1, "1");
    EXPECT_TRUE(LagraKod::StartsWith(first, ObjectType::Area, 5, "   11     "));
    EXPECT_EQ(LagraKod::ShortTextOf(first, ObjectType::Area, 5), QStringLiteral("1/1"));
    area(5, first);
    area(6, records(1, "2", 2, {500, 500}));
    area(6, records(1, "3", 34, {100, 100})); // its label is not shown
    const auto nearest = LagraKod::FindNearestAnchor({110, 110}, true);
    ASSERT_TRUE(nearest);
    EXPECT_EQ(nearest->code, 6);
    EXPECT_EQ(mapStore().find(nearest->area)->attributes.front().anchor, (Node{100, 100}));
    EXPECT_EQ(LagraKod::FindNearestAnchor({110, 110}, false)->code, 5);
}

TEST_F(Attributes, ValuesKeepToTheirBytes) {
    const struct {
        const char* format;
        int length;
        const char* value;
        QByteArray bytes;
    } cases[]{{"4s", 4, "AB", "  AB"},
              {"-4s", 4, " AB ", "AB  "},
              {"", 3, "ABCDE", "ABC"},
              {"d", 2, "65538", QByteArray("\2\0", 2)},
              {"d", 4, "-1", "\xff\xff\xff\xff"},
              {"f", 4, "1,5", QByteArray("\0\0\xc0\x3f", 4)},
              {"f", 4, "ett", QByteArray(4, '\0')}};
    for (const auto& c : cases) {
        QByteArray data;
        LagraKod::PutFieldValue({{}, 3, c.length, QLatin1String(c.format), {}, {}, true}, data, QLatin1String(c.value));
        EXPECT_EQ(data, QByteArray(2, '\0') + c.bytes) << c.format << ' ' << c.value;
    }
    QByteArray data;
    LagraKod::PutFieldValue({{}, 60, 20, QStringLiteral("-20s"), {}, {}, true}, data, QStringLiteral("ABCDEFGH"));
    EXPECT_EQ(data.size(), 64);
}

TEST_F(Attributes, BlocksCountBySheetAndTheFirstKeepsACode) {
    QStringList lines;
    for (const char* head : {"0102|L1-3", "*|L2 P", "*|L1-9"}) {
        const QStringList parts = QString::fromLatin1(head).split(u'|');
        lines << QStringLiteral("#A") << parts[0] << parts[1] << QStringLiteral(";1") << QStringLiteral("%s;1")
              << QStringLiteral("%s;1") << QStringLiteral("ATTRI1:A;1-4;4s;;");
    }
    load(lines, QStringLiteral("0101"));
    EXPECT_EQ(LagraKod::DefinitionOfCode(ObjectType::Line, 2), 0);
    EXPECT_EQ(LagraKod::DefinitionOfCode(ObjectType::Line, 3), 1);
    EXPECT_EQ(LagraKod::Definition(0)->block, 1);
    EXPECT_EQ(LagraKod::DefinitionOfBlock(2), 1);
    EXPECT_EQ(LagraKod::DefinitionOfBlock(0), -1); // not for this sheet

    lines[13] = QStringLiteral("ATTRI1:A;61-65;4s;;"); // beyond the 64 bytes
    load(lines);
    EXPECT_TRUE(LagraKod::Definition(0));
    EXPECT_FALSE(LagraKod::Definition(1));
    EXPECT_TRUE(said_.last().endsWith(QStringLiteral("Rad:8 och framåt. Det kommer inte fungera.")))
        << said_.last().toStdString();
}

TEST_F(Attributes, DataMayAskForTheNextDefinition) {
    QStringList lines;
    for (const char* head : {"L1|;1;;;1=#65|%s A;1", "L2|;1;;;|%s B;1"}) {
        const QStringList parts = QString::fromLatin1(head).split(u'|');
        lines << QStringLiteral("#A") << QStringLiteral("*") << parts[0] << parts[1] << parts[2] << parts[2]
              << QStringLiteral("ATTRI1:A;1-4;-4s;;");
    }
    load(lines);
    AttributeRecords line;
    LagraKod::PutData(line, 0, "XY  ");
    EXPECT_EQ(LagraKod::TextOf(line, ObjectType::Line, 1), QStringLiteral("XY A"));
    LagraKod::PutData(line, 0, "AY  ");
    EXPECT_EQ(LagraKod::TextOf(line, ObjectType::Line, 1), QStringLiteral("AY B"));
}
