// Attribute records on their way out of the map and into it.
#include "maplib/MapSession.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "rivycmd/exchange/AttributeConversion.h"
#include "rivycmd/exchange/ExchangeObject.h"
#include "rivycmd/exchange/export/RecordOrder.h"
#include "tests/maplib/store/AddObject.h"
#include "tests/support/Print.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class RecordsOut : public testing::Test {
protected:
    // Stands with parcel, number and area; the number is the label.
    void SetUp() override {
        const QString path = folder_.filePath(QStringLiteral("IaTEST.INS"));
        ASSERT_TRUE(Text::writeLines(
            path, {"#A", "*", "Y5-", "JF--2,5;2;3;J;", "%s/%s;1;2", "%s %.2f;2;3", "ATTRI1:Skifte;1-4;4s;;1",
                   "ATTRI2:Nummer;5-10;-6s;;7", "ATTRI3:Areal;11-18;f;;2,5;S", "CONV1F:Namn;Detalj;;S;9;0",
                   "CONV1F:Nr;Attribut;D2;S;6;0", "CONV1F:Yta;Attribut;3;F;8;2", "CONV1F:Form;Format;;S;5;0",
                   "CONV2F:Annat;X;;F;8;2", "CONV3F:Fel;Attribut;9;S;1;0"}));
        RivData::map().program.attributes = true;
        LagraKod::LoadAttributeDefs({}); // forgets what was read before
        LagraKod::LoadAttributeDefs(path);
        LagraKod::SetupAttributeCodes(QStringLiteral("*"));
    }
    static void area(int code, int parcel, const char* number, int flags = 2) {
        auto fields = LagraKod::Definition(0)->fields;
        fields[0].value = QString::number(parcel);
        fields[1].value = QString::fromLatin1(number);
        TAttriRec record;
        record.setBytes(LagraKod::BuildAttributeData(0, fields));
        record.style = {quint8(flags), 25};
        Area stand;
        stand.rings.emplace_back().nodes = {{0, 0}, {10, 0}, {0, 10}, {0, 0}};
        stand.attributes = {record};
        addObject(code, std::move(stand));
    }

    QTemporaryDir folder_;
    MapSession map_;
    SessionScope scope_{map_};
    ScriptedMessages said_;
};

} // namespace

TEST_F(RecordsOut, ObjectsComeInTheOrderOfTheirKeysAndNoneIsLost) {
    area(5, 2, "1");
    area(9, 1, "2", 34); // its label is hidden
    area(6, 1, "2");
    area(5, 1, "1");
    const auto order = [](const char* filter) {
        QStringList seen;
        for (const KeyedObject& one :
             objectsByKey(ObjectType::Area, 0, RecordFilter(*LagraKod::Definition(0), QString::fromLatin1(filter))))
            seen += Text::decode(one.key).trimmed() + u':' + QString::number(one.code);
        return seen.join(u' ');
    };
    EXPECT_EQ(order(""), QStringLiteral("11:5 12:6 12:9 21:5"));
    EXPECT_EQ(order("2=2"), QStringLiteral("12:6 12:9"));
    EXPECT_EQ(order("1-4=   2"), QStringLiteral("21:5"));
    EXPECT_EQ(order("1-4<   2"), QStringLiteral("11:5 12:6 12:9"));
    for (const char* wrong : {"1-4=2", "2<2", "9=2", "2", "=2"})
        EXPECT_THROW(order(wrong), ExchangeError) << wrong;
}

TEST_F(RecordsOut, WhatComesInGoesOutAgain) {
    AttributeConversion conversion(*LagraKod::Definition(0), 1);
    EXPECT_EQ(conversion.nameItem(), 1); // "D2" holds the code's name
    const auto record = conversion.record({"namn", "42", "7.25", "ABC"});
    ASSERT_TRUE(record);
    EXPECT_EQ(record->style, (AttributeStyle{6, 25, 'A', 'B', 'C'}));
    // Nothing is left from the row before.
    EXPECT_EQ(conversion.record({"namn", "42"})->style, (AttributeStyle{6, 25}));
    EXPECT_FALSE(conversion.record({"namn"}));

    QStringList file{QStringLiteral("Volym;0;F;5;0"), QStringLiteral("DATA:"), QStringLiteral("key=1")};
    conversion.addOutside(1, file);
    EXPECT_EQ(file.size(), 1);
    EXPECT_EQ(conversion.nameItem(), 2); // moved along
    const auto values = [&](const TAttriRec* of) {
        QStringList out;
        for (const ConversionItem& item : conversion.items())
            out += item.target + u'=' + conversion.value(item, of);
        return out.join(u' ');
    };
    EXPECT_EQ(values(&*record), QStringLiteral("Namn= Volym= Nr=42 Yta=7.250000 Form=ABC"));
    EXPECT_EQ(values(nullptr), QStringLiteral("Namn= Volym= Nr= Yta=0.000000 Form="));

    EXPECT_TRUE(AttributeConversion(*LagraKod::Definition(0), 7).items().empty());
    EXPECT_THROW(AttributeConversion(*LagraKod::Definition(0), 3), ExchangeError);
}
