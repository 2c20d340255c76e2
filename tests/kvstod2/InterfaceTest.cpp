// The library as its hosts meet it: through the C interface, with files in a property's folder.
#include "kvstod2/Host.h"

#include "common/StandKey.h"
#include "common/records/PlanRecords.h"
#include "platform/base/Text.h"
#include "platform/registers/RecordManager.h"
#include "tests/kvstod2/Property.h"

#include <QFile>
#include <QStringList>
#include <cmath>
#include <cstring>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

QStringList said;

class Interface : public testing::Test {
protected:
    Property property;

    Interface() {
        said.clear();
        kvSetMessageHandler([](void*, int, const char* caption, const char* text) {
            said += QString::fromUtf8(caption) + ": " + QString::fromUtf8(text);
        });
        EXPECT_EQ(setPaths(), 0);
    }
    ~Interface() override { kvSetMessageHandler(nullptr); }

    int setPaths() const {
        return SetPaths(property.programFolder().toUtf8().data(), property.programFolder().toUtf8().data(), "Ekbacken",
                        "AV22024.btr");
    }
    int calculateAll() {
        EXPECT_EQ(CalculateStart(nullptr, &property.fast, 0), 0);
        StandKey before;
        for (auto stand = property.stands.rbegin(); stand != property.stands.rend(); ++stand) {
            const StandKey key = StandKey::of(*stand);
            EXPECT_EQ(CalculateAvd(nullptr, &*stand, KvPrepareAndCheck | (key.sameStand(before) ? 0 : KvNewStand)), 0);
            before = key;
        }
        EXPECT_EQ(MapAtgardsLegend(1.0, 3, 6), 0);
        return CalculateStop(nullptr, &property.fast, 0);
    }
    template <class Row> std::vector<Row> rows(const char* name) const {
        Register reg;
        EXPECT_EQ(reg.open(property.folder() + '/' + name, Row::definition(), RegisterMode::ReadOnly),
                  RegisterStatus::Ok)
            << name;
        std::vector<Row> result;
        for (RegisterStatus status = reg.first(); status == RegisterStatus::Ok; status = reg.next())
            result.push_back(reg.row<Row>());
        return result;
    }
    void create(const char* name, const RecordDefinition& definition, const std::vector<QByteArray>& records) const {
        Register reg;
        EXPECT_EQ(Register::create(property.folder() + '/' + name, definition, true), RegisterStatus::Ok);
        EXPECT_EQ(reg.open(property.folder() + '/' + name, definition), RegisterStatus::Ok);
        for (const QByteArray& record : records)
            EXPECT_EQ(reg.insert(record), RegisterStatus::Ok);
    }
};

} // namespace

TEST_F(Interface, CalculatesAPropertyIntoRegistersAndLegends) {
    const QString placed = property.folder() + "/AGOSLAG.LEG";
    ASSERT_TRUE(Text::writeLines(placed, {"Placering=1450000;6346000;1450500;6345500", "0 0 R1 1 1"}));
    property.fast.FELLOG = true;
    property.fast.LEGSIZEAGO = 2;
    property.stand("1", "5").AREAL = 0;
    ASSERT_EQ(calculateAll(), 0);

    EXPECT_TRUE(property.fast.CALCOK);
    EXPECT_EQ(+property.fast.ANTALAVD, 39) << "a stand without area is left out";
    EXPECT_NEAR(property.fast.TOTALAREAL, 180.1 - 1.8 - 12.2, 0.1);
    EXPECT_GT(+property.fast.TILLVAXTHA, 3);
    EXPECT_GT(rows<Resultat>("RESULTAT.btr").size(), 100u);

    const auto messages = rows<Omnumrering>("FELLOG.btr");
    EXPECT_EQ(int(messages.size()), +property.fast.ANTALFEL);
    const auto fault = std::find_if(messages.begin(), messages.end(),
                                    [](const Omnumrering& row) { return row.NOTERING.text().startsWith("F01"); });
    ASSERT_NE(fault, messages.end());
    EXPECT_EQ(fault->AVDNR1.number(), 5);
    EXPECT_TRUE(said.isEmpty()) << said.join('\n').toStdString();

    const Text::Lines legend = Text::readLines(placed);
    EXPECT_TRUE(legend.lines.first().startsWith("Placering=1450000"));
    EXPECT_TRUE(legend.lines.contains("  3   5 T0F3.5 Skogsmark")) << legend.lines.join('\n').toStdString();
    EXPECT_FALSE(legend.lines.filter("Åkermark").isEmpty());
    EXPECT_EQ(legend.lines.filter("Naturvård orörd").size(), 1) << "the pattern that lies over its colour";
    EXPECT_EQ(legend.lines.filter(" Y45 ").size(), 1);
    EXPECT_FALSE(Text::readLines(property.folder() + "/ATGARD.LEG").lines.filter("Röjning").isEmpty());
    EXPECT_TRUE(QFile::exists(property.folder() + "/BUDGET.LEG"));
}

TEST_F(Interface, SaysWhatIsWrongWithAStand) {
    EXPECT_EQ(SetFastBuf(nullptr, &property.fast), 0);
    Avd stand = property.stand("1", "1");
    EXPECT_EQ(KollAvd(&stand, nullptr), 0);
    stand.TSL[0] = 50;
    EXPECT_EQ(KollAvd(&stand, nullptr), 1);
    ASSERT_EQ(said.size(), 1);
    EXPECT_EQ(said[0], "Felmeddelande: 1[1]: Felkod = F06\nTrädslagsandelarna blir 85 och inte 100");

    // Into the log instead: once, however often the stand is saved.
    property.fast.FELLOG = true;
    SetFastBuf(nullptr, &property.fast);
    KollAvd(&stand, nullptr);
    KollAvd(&stand, nullptr);
    EXPECT_EQ(said.size(), 1);
    EXPECT_EQ(rows<Omnumrering>("FELLOG.btr").size(), 1u);
}

TEST_F(Interface, GoesOnWithNumbersWhenACodeRegisterIsMissing) {
    EXPECT_STREQ(hrQueryFilename(3), "descript");
    EXPECT_EQ(hrQueryPath(9), nullptr);
    EXPECT_EQ(hrSetPath(6, ""), 0);
    const QByteArray missing = property.folder().toUtf8() + "/egna.btr";
    EXPECT_EQ(hrSetPath(2, missing.data()), 1);
    EXPECT_STREQ(hrQueryPath(2), missing.data());
    ASSERT_EQ(said.size(), 1);
    EXPECT_TRUE(said[0].contains("TREESLAG"));
    ASSERT_EQ(calculateAll(), 0);
    double volume = 0;
    for (const Resultat& row : rows<Resultat>("RESULTAT.btr"))
        if (row.TYPE == 4 && row.LABEL1.text() == "2")
            volume = row.VOLUMEM3;
    EXPECT_GT(volume, 5000);
}

TEST_F(Interface, AnOwnCodeRegisterOfThePropertyIsUsed) {
    ASSERT_TRUE(QFile::copy(property.registers() + "/cutting.btr", property.folder() + "/cutting.btr"));
    ASSERT_TRUE(Text::writeLines(property.folder() + "/helpreg.ini", {"[KVCUT]", "standard=cutting.btr"}));
    ASSERT_EQ(setPaths(), 0);
    EXPECT_EQ(QString::fromUtf8(hrQueryPath(1)), property.folder() + "/cutting.btr");
    EXPECT_EQ(QString::fromUtf8(hrQueryPath(0)), property.registers() + "/bonitet.btr");
}

TEST_F(Interface, RenumbersRegistersByTheTable) {
    property.store();
    const StandKey old = StandKey::of(property.stand("1", "1"));
    const StandKey now = old.with(StandKey::SKIFTE, u"7").with(StandKey::AVDNR, u"101");
    QByteArray pair = Omnumrering::definition().emptyRecord();
    old.store(pair.data());
    now.store(pair.data() + StandKey::length);
    create("NUMMER.btr", Omnumrering::definition(), {pair});

    const auto text = [](const StandKey& key, int type, const char* words) {
        QByteArray record = Tillreg::definition().emptyRecord();
        record.resize(sizeof(Tillreg));
        key.store(record.data());
        reinterpret_cast<Tillreg*>(record.data())->TYP = qint16(type);
        return record + words;
    };
    const StandKey parcel = old.with(StandKey::AVDNR, u"0");
    create("FRITEXT.btr", Tillreg::definition(),
           {text(old, 0, "{\\rtf1 Spara \\'e5karkanten}"), text(parcel, 1, "Hemskiftet")});

    for (const char* temporary : {"AVD", "TILLREG"})
        EXPECT_EQ(CreateBtrvFile(nullptr, "plan", temporary,
                                 (property.folder() + (temporary[0] == 'A' ? "/AVD.TMP" : "/TLG.TMP")).toUtf8().data()),
                  0);
    EXPECT_EQ(OmnumreringAvd(nullptr), int(property.stands.size()));
    EXPECT_EQ(OmnumreringHis(nullptr), 0) << "there is no history register";
    EXPECT_EQ(OmnumreringTlg(nullptr), 2);

    int found = 0;
    for (const Avd& stand : rows<Avd>("AVD.TMP"))
        found += StandKey::of(stand) == now;
    EXPECT_EQ(found, 1);
    for (const Tillreg& row : rows<Tillreg>("TLG.TMP"))
        EXPECT_EQ(row.SKIFTE.number(), 7) << "the parcel's name goes with its stands";

    EXPECT_EQ(CloneFritext(property.folder().toUtf8().data()), 2);
    Register plain;
    ASSERT_EQ(plain.open(property.folder() + "/PLAINTXT.btr", Tillreg::definition()), RegisterStatus::Ok);
    QByteArrayList texts;
    for (RegisterStatus status = plain.first(); status == RegisterStatus::Ok; status = plain.next())
        texts += plain.record().sliced(sizeof(Tillreg));
    EXPECT_THAT(texts, testing::UnorderedElementsAre("Spara \xE5karkanten", "Hemskiftet"));
}

TEST_F(Interface, RefusesWhatItCannotUse) {
    char bytes[100] = {};
    EXPECT_NE(CalculateAvdEx(nullptr, bytes, sizeof bytes, 0), 0);
    EXPECT_NE(SetDataBuf(nullptr, nullptr), 0);
    EXPECT_NE(CalculateStop(nullptr, &property.fast, 0), 0) << "nothing was started";
    EXPECT_NE(CreateBtrvFile(nullptr, "plan", "AVD", (property.folder() + "/no/such/folder/x.btr").toUtf8().data()), 0);
    EXPECT_TRUE(said.last().startsWith("Databasfel"));
    EXPECT_EQ(FixaDiam(nullptr, 0, "G28", 8.9, 1), 0);
    EXPECT_EQ(FixaDiam(nullptr, 60, " ", 8.9, 1), 0);
    EXPECT_NEAR(FixaDiam(nullptr, 60, "G28", 8.9, 1), 210, 15);
}

TEST_F(Interface, NamesTheEconomicMapSheet) {
    char text[16];
    EXPECT_EQ(Ekoblad(1450576, 6346520, text, sizeof text), 5);
    EXPECT_STREQ(text, "5F 9a");
    EXPECT_EQ(Ekoblad(0, 0, text, sizeof text), 0);
}
