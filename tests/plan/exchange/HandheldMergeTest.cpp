// fastighet.xml goes out, is changed as a handheld changes it, and comes back.
#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/StandRows.h"
#include "plan/data/property/Stands.h"
#include "plan/exchange/handheld/StandMerge.h"
#include "plan/exchange/xml/FplXmlExport.h"
#include "plan/exchange/xml/TXMLReader.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/rtf/Rtf.h"

#include <gtest/gtest.h>
#include <random>

#include "tests/plan/runs/Ekbacken.h"

namespace {

class HandheldMergeTest : public Ekbacken {
protected:
    // The element of a stand of parcel 1, from "<bestand " on.
    qsizetype standAt(const char* number) const {
        const qsizetype found = xml.indexOf(";1;" + QByteArray(number) + ";0;0;");
        EXPECT_GE(found, 0) << number;
        return xml.lastIndexOf("<bestand ", found);
    }
    void mark(const char* number, const QByteArray& attributes) { xml.insert(standAt(number) + 9, attributes + ' '); }
    // Gives an attribute of a stand another value, or a first one.
    void set(const char* number, const QByteArray& name, const QByteArray& value) {
        const qsizetype stand = standAt(number), end = xml.indexOf('>', stand),
                        at = xml.indexOf(" " + name + "=\"", stand);
        if (at < 0 || at > end)
            return mark(number, name + "=\"" + value + '"');
        const qsizetype from = at + name.size() + 3;
        xml.replace(from, xml.indexOf('"', from) - from, value);
    }
    void goOut(bool plainTexts = true) {
        LongRun run(QStringLiteral("ut"));
        ASSERT_TRUE(
            FplXmlExport::writeForHandheld(file("support.xml"), file("fastighet.xml"), plainTexts, plan(), run));
        xml = Files::readAll(file("fastighet.xml")).value_or(QByteArray());
    }
    Merged comeBack(bool changesOnly) {
        Files::writeAll(file("fastighet.xml"), xml);
        back = readFastighet(file("fastighet.xml"), changesOnly).value_or(HandheldFile());
        return mergeStands(back, plan()).value_or(Merged{.changed = -1});
    }
    // Every record of a register, by its key.
    std::map<QByteArray, QByteArray> rows(const Table& table) {
        std::map<QByteArray, QByteArray> all;
        for (RegisterWalk walk(table); walk.next();)
            all[QByteArray::number(walk.position())] = walk.record().toByteArray();
        return all;
    }
    Avd stand(const char* number) {
        EXPECT_TRUE(LocateAvd({QStringLiteral("1"), QString::fromLatin1(number)}, plan()));
        return stands().row<Avd>();
    }

    QByteArray xml;
    HandheldFile back;
};

} // namespace

TEST_F(HandheldMergeTest, WhatWasNotChangedStaysAsItIs) {
    stands().first();
    ASSERT_TRUE(SparaFritext(0, QStringLiteral("{\\rtf1\\ansi {\\b Fet} & r\\'f6d\\par med mer}"), plan()));
    stands().edit();
    stands().editRow<Avd>().EKOBLAD.set(u"5F \"9a\"");
    stands().editRow<Avd>().PRI[0] = -1; // overdue
    stands().post();
    plan().TableHIS.first();
    plan().TableHIS.edit();
    plan().TableHIS.editRow<Historik>().NOTERING.set(u"Röjt \"vid ån\" & bron");
    plan().TableHIS.post();
    const auto before = std::tuple(rows(stands()), rows(plan().TableTLG), rows(plan().TableHIS));
    for (const auto& [plainTexts, changesOnly] : {std::pair(true, true), {true, false}, {false, false}}) {
        goOut(plainTexts);
        const Merged merged = comeBack(changesOnly);
        EXPECT_EQ(merged.changed + merged.added + merged.deleted, 0);
        EXPECT_EQ(merged.problems.join(u'|').toStdString(), "");
        EXPECT_EQ(back.stands.size(), changesOnly ? 0U : size_t(plan().AvdAntal()));
    }
    EXPECT_TRUE(std::tuple(rows(stands()), rows(plan().TableTLG), rows(plan().TableHIS)) == before);
}

TEST_F(HandheldMergeTest, TheVolumeThatSomebodyGivesCountsAndTheOtherFollows) {
    for (const bool counted : {false, true}) // the stand's, or per hectare
        for (const bool given : {false, true}) {
            ASSERT_TRUE(LocateAvd({"1", "1"}, plan()));
            stands().edit();
            stands().editRow<Avd>().M3SKTYP = counted;
            stands().post();
            goOut();
            const int volume = 150 + 10 * counted;
            set("1", given ? "voltot" : "volha", QByteArray::number(given ? volume * 7.3 : volume));
            mark("1", given ? "changed_fields=\"voltot\"" : "changed_fields=\"volha\"");
            for (const bool changesOnly : {true, false}) { // the file still has the old one
                comeBack(changesOnly);
                const Avd now = stand("1");
                EXPECT_EQ(now.VOLHA, volume) << counted << given << changesOnly;
                EXPECT_NEAR(now.VOLTOT, volume * 7.3, 0.5);
                EXPECT_NEAR(now.UTGV[0], volume * 7.3, 0.5); // a final felling
            }
        }
}

TEST_F(HandheldMergeTest, MarkedFieldsWinAndNothingElseChanges) {
    ASSERT_TRUE(LocateAvd({"1", "1"}, plan()));
    stands().edit();
    for (int slot = 0; slot < 2; ++slot) {
        Avd& row = stands().editRow<Avd>();
        row.CUT[slot] = 5, row.COSTVARATG[slot] = 300, row.TIMATG[slot] = 8;
    }
    stands().post();
    goOut();
    const Avd first = stand("1"), second = stand("2");
    set("1", "alder", "93");
    set("1", "hkl", "31"); // an old code
    set("1", "cut2", "6");
    mark("1", "changed_fields=\"alder,hkl,cut2\"");
    set("1", "areal", "99"); // not marked
    set("2", "hojd", "21.7");
    set("2", "gyta", "24");
    mark("2", "changed_fields=\"hojd,gyta\"");
    stands().setFilter(
        [](QByteArrayView record) { return rowOf<Avd>(record).ALDER > 500; }); // what the selection hides is there
    stands().setFiltered(true);
    const Merged merged = comeBack(true);
    stands().setFiltered(false);
    EXPECT_EQ(merged.problems.join(u'|').toStdString(), "");
    EXPECT_EQ(merged.changed, 2);
    Avd wanted = first;
    wanted.ALDER = 93;
    wanted.HKL.set(u"G1");
    wanted.CUT[1] = 6, wanted.COSTVARATG[1] = 0, wanted.TIMATG[1] = 0; // they were the old measure's
    plan().basis().calculate(wanted);
    wanted.SENASTDATUM.set(QDate::currentDate());
    const Avd now = stand("1");
    EXPECT_EQ(memcmp(&now, &wanted, sizeof now), 0);
    const Avd other = stand("2");
    EXPECT_EQ(other.HOJD, 217);
    for (int n = 0; n < 6; ++n) { // its species follow
        EXPECT_EQ(other.HTSL[n], second.TSL[n] > 0 ? 217 : 0);
        EXPECT_FLOAT_EQ(other.GYTSL[n], 24.0F * second.TSL[n] / 100);
        EXPECT_EQ(other.DIAMTSL[n], second.DIAMTSL[n]);
    }
    goOut();
    set("2", "hojd", "19");
    mark("2", "changed_fields=\"hojd\"");
    comeBack(false);
    EXPECT_EQ(stand("2").HTSL[0], 190) << "also when all stands are fetched";
}

TEST_F(HandheldMergeTest, AStandsShortNoteFollowsItsCommentFromTheForest) {
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    stands().edit();
    stands().editRow<Avd>().NOT.set(u" Spara ekar");
    stands().post();
    goOut();
    EXPECT_EQ(comeBack(false).changed, 0);
    const QByteArray longer(100, 'x');
    QByteArray before = "Spara ekar";
    for (const QByteArray& text :
         {QByteArray("Avverka i juli"), longer, QByteArray("Spara\nekar"), QByteArray("Klart")}) {
        goOut();
        const qsizetype note = xml.indexOf("<![CDATA[" + before, standAt("2")) + 9;
        xml.replace(note, before.size(), text).insert(xml.lastIndexOf("category", note), "changed=\"1\" ");
        EXPECT_EQ(comeBack(true).changed, 1);
        EXPECT_EQ(stand("2").NOT.text().trimmed(), QString::fromUtf8(text.left(80)).replace('\n', ' '));
        EXPECT_EQ(LasFritext(11, plan()), text == "Avverka i juli" ? QString() : QString::fromUtf8(text));
        before = text;
    }
}

// Under the names that the export writes, and under the register's own.
TEST_F(HandheldMergeTest, OneSpeciesFigureBringsTheOthers) {
    for (const char* name : {"tslheight2", "htsl2"}) {
        stands().first();
        stands().edit();
        Avd& row = stands().editRow<Avd>();
        for (int n = 0; n < 2; ++n)
            row.HTSL[n] = qint16(200 + n), row.DIAMTSL[n] = qint16(300 + n), row.STAMTSL[n] = 100, row.GYTSL[n] = 5.5f;
        stands().post();
        goOut();
        const Avd before = stand("1");
        set("1", "tslheight2", "25");
        set("1", "hojd", "22"); // the handheld's own mean
        mark("1", "changed_fields=\"" + QByteArray(name) + ",hojd\"");
        comeBack(true);
        const Avd now = stand("1");
        EXPECT_EQ(now.HOJD, 220);
        EXPECT_EQ(now.HTSL[0], 200);
        EXPECT_EQ(now.HTSL[1], 250);
        EXPECT_EQ(now.DIAMTSL[1], 301);
        EXPECT_EQ(now.STAMTSL[0], 100);
        EXPECT_EQ(now.GYTSL[1], 5.5f);
        EXPECT_EQ(now.TSL[1], before.TSL[1]);
    }
}

TEST_F(HandheldMergeTest, NewAndDeletedStandsComeWithTheirNotes) {
    stands().first();
    stands().edit();
    stands().editRow<Avd>().HTSL[1] = 187; // not the stand's mean
    stands().post();
    goOut();
    const StandKey gone = StandKey::of(stand("2"));
    ASSERT_TRUE(SparaFritext(4, gone, QStringLiteral("Uggla"), plan()));
    QByteArray added = xml.mid(standAt("1"), xml.indexOf("</bestand>", standAt("1")) + 10 - standAt("1"));
    added.replace(";1;1;0;0;", ";1;901;0;0;").replace("avdnr=\"1\"", "avdnr=\"901\"");
    added = added.left(added.indexOf('>') + 1) + "<texter><text category=\"notering\" changed=\"1\"><![CDATA[Ny & " +
            "bl\xC3\xB6t]]></text></texter></bestand>";
    added.insert(9, "changed_fields=\"alder\" ");
    xml.insert(standAt("3"), added + QByteArray(added).replace("901", "902").replace("\"alder\"", "\"hojd\""));
    set("902", "hojd", "15");
    mark("2", "_deleted_=\"1\"");
    stands().setFilter([](QByteArrayView) { return false; }); // hides every stand from its user, none from the merge
    stands().setFiltered(true);
    for (const int count : {1, 0}) {
        const Merged merged = comeBack(true);
        EXPECT_EQ(merged.problems.join(u'|').toStdString(), "");
        EXPECT_EQ(merged.added, 2 * count);
        EXPECT_EQ(merged.deleted, count);
        EXPECT_EQ(merged.changed, 0);
    }
    stands().setFiltered(false);
    EXPECT_EQ(stand("902").HTSL[1], 150); // a copy, but for its height
    const Avd row = stand("901");
    EXPECT_EQ(row.AREAL, stand("1").AREAL); // all that the handheld knows, not the marked field alone
    EXPECT_EQ(row.HTSL[1], 187);
    stand("901");
    EXPECT_EQ(LasFritext(0, plan()), QStringLiteral("Ny & blöt"));
    EXPECT_FALSE(LocateAvd({"1", "2"}, plan()));
    EXPECT_FALSE(RegisterWalk(plan().TableTLG).find(gone.values()));

    const QByteArray sent = withoutMarks(back, {});
    EXPECT_FALSE(sent.contains("changed"));
    EXPECT_FALSE(sent.contains("_deleted_"));
    EXPECT_EQ(sent.count("<bestand "), xml.count("<bestand ") - 1);
    EXPECT_EQ(withoutMarks(back, {0, 1, 2}), xml);
}

TEST_F(HandheldMergeTest, LayersLeaveTheDeviceWithTheirStand) {
    stands().first();
    const StandKey main = StandKey::of(stands().row<Avd>());
    {
        StandRows rows(plan());
        for (const QString layer : {"1", "2"})
            rows.store(rows.newStand(main.with(StandKey::AVDSKIKT, layer)));
        rows.commit();
    }
    goOut();
    const auto count = xml.count("<bestand ");
    mark("1", "_deleted_=\"1\"");
    xml.insert(xml.indexOf("<bestand ", standAt("1") + 1) + 9, "changed_fields=\"alder\" "); // a layer
    const Merged merged = comeBack(true);
    EXPECT_EQ(std::tuple(merged.deleted, merged.added, merged.changed), std::tuple(1, 0, 0));
    EXPECT_FALSE(LocateAvd({"1", "1"}, plan()));
    xml = withoutMarks(back, {});
    EXPECT_EQ(xml.count("<bestand "), count - 3);
    EXPECT_EQ(comeBack(false).added, 0);
}

TEST_F(HandheldMergeTest, PastMeasuresComeWithAllStandsAndOnlyOnce) {
    goOut();
    const QByteArray measure = "<atgard hiskod=\"%1\" areal=\"2.5\" hisdate=\"2023-10-01\" enhet=\"2\" >"
                               "<![CDATA[R\xC3\xB6jt]]></atgard>";
    const qsizetype end = xml.indexOf("</bestand>", standAt("1"));
    xml.insert(end, "<historik>" + QByteArray(measure).replace("%1", "5") + QByteArray(measure).replace("%1", "5") +
                        QByteArray(measure).replace("%1", "x") + "</historik>");
    EXPECT_EQ(comeBack(true).changed, 0);
    const qint64 before = plan().TableHIS.recordCount();
    for (const int count : {1, 0}) {
        const Merged merged = comeBack(false);
        EXPECT_EQ(merged.changed, count);
        EXPECT_TRUE(merged.problems.value(0).startsWith("Historikuppgift ignorerad -- \r\nÅtgärd 0 för bestånd "));
        EXPECT_EQ(merged.passedOver.size(), 1U);
        EXPECT_EQ(plan().TableHIS.recordCount(), before + 2); // two equal ones are two
    }
    ASSERT_TRUE(plan().TableHIS.locate({"HISDATE", "HISKOD"}, {QDate(2023, 10, 1), 5}));
    EXPECT_EQ(plan().TableHIS.row<Historik>().NOTERING.text(), QStringLiteral("Röjt"));
}

TEST_F(HandheldMergeTest, WhatIsNoValueIsNamedAndStaysOnTheDevice) {
    goOut();
    const Avd before = stand("1");
    set("1", "alder", "ung");
    set("1", "tsl1", "700");
    set("1", "hkl", "Q9");
    set("1", "h100", "X99");
    set("1", "vegtyp", "nan");
    set("1", "malklass", "2");
    set("1", "agoslag", "99");
    mark("1", "changed_fields=\"alder,tsl1,hkl,h100,vegtyp,malklass,agoslag\"");
    QByteArray other = "<bestand objekt=\"9;9;9;9;1;1;0;0;0;0\" changed_fields=\"alder\" alder=\"7\" />";
    xml.insert(standAt("1"), other);
    xml.insert(standAt("2"), "<bestand objekt=\"1;0;1;0;1;;0;0;0;0\" changed_fields=\"alder\" alder=\"7\" />");
    const qint64 count = plan().AvdAntal();
    const Merged merged = comeBack(true);
    EXPECT_EQ(merged.problems.size(), 8) << merged.problems.join(u'|').toStdString();
    EXPECT_EQ(merged.problems.value(0), QStringLiteral("Kunde inte skapa nya beståndet 9;9;9;9;1;1;0;0;0;0"));
    EXPECT_EQ(merged.passedOver, (std::vector<size_t>{0, 1, 2}));
    EXPECT_EQ(plan().AvdAntal(), count);
    const Avd now = stand("1");
    EXPECT_EQ(now.MALKLASS, 2);
    EXPECT_EQ(
        std::tuple(now.ALDER, now.TSL[0], now.HKL.text(), now.H100.text(), now.VEGTYP, now.AGOSLAG),
        std::tuple(before.ALDER, before.TSL[0], before.HKL.text(), before.H100.text(), before.VEGTYP, before.AGOSLAG));
}

TEST_F(HandheldMergeTest, ADamagedFileCountsUpToItsFault) {
    goOut();
    mark("1", "changed_fields=\"alder\"");
    set("1", "alder", "93");
    const QByteArray whole = xml;
    const qsizetype second = standAt("2");
    const std::pair<QByteArray, size_t> damaged[] = {{whole.left(second), 1},            // cut between two elements
                                                     {whole.left(second + 40), 1},       //
                                                     {whole.left(standAt("1") + 40), 0}, //
                                                     {whole + whole.right(30), 1},       // the end of a longer file
                                                     {QByteArray(whole).replace("alder=\"93\"", "alder='93'"), 0},
                                                     {"\x01\x02 slump", 0},
                                                     {{}, 0}};
    for (const auto& [bytes, count] : damaged) {
        Files::writeAll(file("fastighet.xml"), bytes);
        const auto read = readFastighet(file("fastighet.xml"), true);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->stands.size(), count);
        EXPECT_FALSE(read->problem.isEmpty()) << bytes.right(50).toStdString();
    }
    Files::writeAll(file("fastighet.xml"), whole);
    EXPECT_TRUE(readFastighet(file("fastighet.xml"), true)->problem.isEmpty());
    EXPECT_FALSE(readFastighet(file("saknas.xml"), true));
}

TEST_F(HandheldMergeTest, StandsChangePlacesButTakeNoOthersNumber) {
    goOut();
    const auto renumber = [&](const char* from, const char* to) {
        set(from, "avdnr", to);
        mark(from, "changed_fields=\"avdnr\"");
    };
    const Avd three = stand("3"), four = stand("4");
    renumber("3", "4");
    renumber("4", "3");
    renumber("5", "7"); // that stays where it is
    const Merged merged = comeBack(true);
    EXPECT_EQ(merged.problems.size(), 1) << merged.problems.join(u'|').toStdString();
    EXPECT_EQ(merged.passedOver, std::vector<size_t>{2});
    EXPECT_EQ(stand("3").AREAL, four.AREAL);
    EXPECT_EQ(stand("4").AREAL, three.AREAL);
    EXPECT_TRUE(LocateAvd({"1", "5"}, plan()));
    const QByteArray sent = withoutMarks(back, merged.passedOver, merged.newNames);
    EXPECT_LT(sent.indexOf(";1;4;0;0;"), sent.indexOf(";1;3;0;0;"));
    EXPECT_EQ(sent.count("changed_fields"), 1);
}

// Whatever comes, it is read to some end, and what is kept of it is a part of it.
TEST_F(HandheldMergeTest, NoFileHarmsTheReader) {
    goOut();
    mark("1", "changed_fields=\"alder,tslheight2,cut1\"");
    mark("2", "_deleted_=\"1\"");
    std::minstd_rand chance(7);
    const QByteArray whole = xml.left(6000) + xml.right(400), signs = "<>/\"'=&;! ?-[]\r\n\xC3";
    for (int round = 0; round < 300; ++round) {
        QByteArray bytes = whole;
        for (int change = 0; change < 1 + round % 5 && bytes.size() > 100; ++change) {
            const auto at = qsizetype(chance() % size_t(bytes.size() - 60));
            switch (chance() % 4) {
            case 0:
                bytes[at] = signs[qsizetype(chance() % size_t(signs.size()))];
                break;
            case 1:
                bytes.remove(at, qsizetype(chance() % 50));
                break;
            case 2:
                bytes.insert(at, bytes.mid(qsizetype(chance() % size_t(bytes.size())), 50));
                break;
            default:
                bytes.truncate(at + 60);
            }
        }
        Files::writeAll(file("fastighet.xml"), bytes);
        const auto read = readFastighet(file("fastighet.xml"), round % 2);
        ASSERT_TRUE(read);
        ASSERT_LE(withoutMarks(*read, {}).size(), bytes.size());
        if (round % 10 == 0)
            mergeStands(*read, plan());
    }
}

TEST(HandheldFileTest, ReadsOldKeysAndSaysWhereAFaultIs) {
    QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("a.xml"));
    const QByteArray head = "<?xml version=\"1.0\" ?>\r\n<!-- - > -->\r\n";
    Files::writeAll(path, head + "<gsy version=\"1.00\" ignore_changed_fields=\"1\">\r\n"
                                 "<bestand objekt=\"a;b;c;1;2;0;0\" alder=\"1\"/></gsy>");
    const auto file = readFastighet(path, true);
    ASSERT_EQ(file->stands.size(), 1U);
    EXPECT_TRUE(file->all);
    EXPECT_EQ(file->stands[0].key.part(StandKey::IDTYP) + file->stands[0].key.part(StandKey::AVDNR),
              QStringLiteral("02"));
    EXPECT_EQ(file->stands[0].objekt, QStringLiteral("0;a;b;c;1;2;0;0;0;0"));
    Files::writeAll(path, head + "<gsy a='1'>");
    EXPECT_EQ(readFastighet(path, true)->problem, QStringLiteral("rad 3, kolumn: 8, tecken: 39, 0000002D"));
}
