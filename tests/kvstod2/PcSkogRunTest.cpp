// Whole exports of Ekbacken into pcSKOG's tables, read back by pxlib.
#include "common/StandKey.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "kvstod2/exchange/pcskog/MapLink.h"
#include "kvstod2/exchange/pcskog/PcSkogExporter.h"
#include "kvstod2/exchange/pcskog/Places.h"
#include "kvstod2/exchange/pcskog/ViewerFiles.h"
#include "kvstod2/session/Library.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "platform/registers/Db3.h"
#include "platform/registers/RecordManager.h"
#include "tests/kvstod2/PcSkog.h"
#include "tests/support/FullDisk.h"
#include "tests/support/TestSupport.h"
#include "tests/support/ZipFile.h"

#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <functional>
#include <gtest/gtest.h>

namespace {

class PcSkogRunTest : public testing::Test {
protected:
    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();
    QStringList said;
    Fast property;

    PcSkogRunTest() {
        PcSkog::install(home->path());
        ForgetPcSkogPlaces();
        Library& library = Library::instance();
        library.onMessage = [this](void*, Library::Kind, const QString& caption, const QString& text) {
            said += caption + ": " + text;
        };
        EXPECT_EQ(library.setPaths(home->path(), home->path(), "Ekbacken", "AV22024.btr"), RegisterStatus::Ok);
        Register reg;
        EXPECT_EQ(reg.open(home->filePath("Ekbacken/FAST2.btr"), Fast::definition()), RegisterStatus::Ok);
        EXPECT_EQ(reg.first(), RegisterStatus::Ok);
        property = reg.row<Fast>();
        library.setProperty(property);
    }
    ~PcSkogRunTest() override { Library::instance().onMessage = nullptr; }

    bool run(const QString& templateName = "GSYMall") {
        PcSkogExporter exporter(templateName);
        return RunPcSkogExport(exporter);
    }
    QString plan(const QString& table) const { return home->filePath("Plan/" + table); }
    // The rows of the property that the last run made.
    std::vector<PcSkog::Row> ours(const QString& table) const {
        std::vector<PcSkog::Row> rows = PcSkog::read(plan(table));
        std::erase_if(rows, [](const PcSkog::Row& row) { return row["fastid"].toInt() != pcSkogRun().fastid; });
        return rows;
    }
    std::vector<PcSkog::Row> ours(const QString& table, int parcel, int number, int layer = 0) const {
        std::vector<PcSkog::Row> rows = ours(table);
        std::erase_if(rows, [&](const PcSkog::Row& row) {
            return row["skiftenr"].toInt() != parcel || row["avdnr"].toInt() != number || row["skikt"].toInt() != layer;
        });
        return rows;
    }
    QStringList errors() const { return Text::readLines(home->filePath("pcskog-export-errors.txt")).lines; }
    // Name and content of every file that pcSKOG has.
    QMap<QString, QByteArray> planFiles() const {
        QMap<QString, QByteArray> files;
        for (const QString& name : QDir(home->filePath("Plan")).entryList(QDir::Files))
            files.insert(name, Files::readAll(plan(name)).value_or("?"));
        return files;
    }

    // What a harmful case kept beforehand, and the settings.
    static void restore(const QDir& folder) {
        for (const char* name : {"Plan", "Ekbacken", "pcskogsys.x"}) {
            QProcess::execute("rm", {"-rf", folder.filePath(name)});
            QFile::rename(folder.filePath(QString("kept") + name), folder.filePath(name));
        }
        Settings::setText("SOFTWARE\\pcskog\\plancenter", "MapDataDB", folder.filePath("Map"));
    }

    template <class Row> void change(const QString& file, const std::function<void(Row&)>& edit) {
        Register reg;
        ASSERT_EQ(reg.open(home->filePath("Ekbacken/" + file), Row::definition()), RegisterStatus::Ok);
        for (RegisterStatus status = reg.first(); status == RegisterStatus::Ok; status = reg.next()) {
            QByteArray record = reg.record();
            edit(*reinterpret_cast<Row*>(record.data()));
            ASSERT_EQ(reg.update(record), RegisterStatus::Ok);
        }
    }
    void changeStand(int parcel, int number, int layer, const std::function<void(Avd&)>& edit) {
        change<Avd>("AV22024.btr", [&](Avd& stand) {
            if (stand.SKIFTE.number() == parcel && stand.AVDNR.number() == number && stand.AVDSKIKT.number() == layer)
                edit(stand);
        });
    }
    void addNote(int parcel, int number, int type, const QByteArray& text) {
        Register stands, notes;
        ASSERT_EQ(stands.open(home->filePath("Ekbacken/AV22024.btr"), Avd::definition()), RegisterStatus::Ok);
        ASSERT_EQ(notes.open(home->filePath("Ekbacken/FRITEXT.btr"), Tillreg::definition()), RegisterStatus::Ok);
        for (RegisterStatus status = stands.first(); status == RegisterStatus::Ok; status = stands.next()) {
            const StandKey key = StandKey::of(stands.row<Avd>());
            if (key.number(StandKey::SKIFTE) != parcel || key.number(StandKey::AVDNR) != number || key.layer() != 0)
                continue;
            QByteArray record(sizeof(Tillreg), '\0');
            key.store(record.data());
            reinterpret_cast<Tillreg*>(record.data())->TYP = qint16(type);
            ASSERT_EQ(notes.insert(record + text), RegisterStatus::Ok);
        }
    }
};

QString decimal(float value) {
    return value == 0 ? "0" : QString::number(QString::number(value, 'g', 7).toDouble(), 'g', 15);
}

} // namespace

TEST_F(PcSkogRunTest, APropertyStandsBesideTheOnesThatWereThere) {
    QMap<QString, QByteArrayList> before;
    for (const QString& table : PcSkogPlanTables())
        before.insert(table, PcSkog::storedRows(plan(table)));
    ASSERT_TRUE(run()) << errors().join('\n').toStdString();
    EXPECT_TRUE(errors().isEmpty());
    EXPECT_TRUE(said.isEmpty());
    for (const QString& table : PcSkogPlanTables()) {
        const QByteArrayList now = PcSkog::storedRows(plan(table));
        for (const QByteArray& row : before[table])
            EXPECT_TRUE(now.contains(row)) << table.toStdString();
    }

    const PcSkog::Row fastigh = ours("fastigh.db").at(0);
    EXPECT_EQ(fastigh["fastnamn"], "Ekbacken 1:4");
    EXPECT_EQ(fastigh["socken"], "Bäckseda");
    EXPECT_EQ(fastigh["lan"], "Jönköping");
    EXPECT_EQ(fastigh["skogsvardsplan"], "Grön") << "the template's own settings come along";
    EXPECT_EQ(fastigh["fastid"], "685030001");
    EXPECT_EQ(ours("planset.db").at(0)["kodord"], "LSÅld");
    EXPECT_EQ(ours("sv2files.db").at(0)["path"], home->filePath("Map/685030001/skogview/"));
    EXPECT_EQ(ours("skifte.db").at(1)["skiftetxt"], "Åskiftet");
    EXPECT_TRUE(ours("fastkom.db").at(0)["kommentar"].contains("småländska höglandet"));
    EXPECT_EQ(ours("besthist.db").at(0)["notering"], "Stubbarna behandlade mot rotröta");

    const CIni ownWords(home->filePath("pcskogsys.x"));
    size_t stands = 0;
    change<Avd>("AV22024.btr", [&](const Avd& stand) {
        const int layer = stand.AVDSKIKT.number();
        if (layer > 3)
            return;
        ++stands;
        const auto rows = ours("avd.db", stand.SKIFTE.number(), stand.AVDNR.number(), SkiktCode(layer));
        ASSERT_EQ(rows.size(), 1u);
        const PcSkog::Row& row = rows[0];
        EXPECT_EQ(row["areal"], decimal(stand.AREAL));
        EXPECT_EQ(row["m3skha"].toInt(), +stand.VOLHA);
        EXPECT_EQ(row["mhojd"], QString::number(stand.HOJD / 10.0));
        const HelpRegisters::Description* description = Library::instance().registers().description(stand.BKOD[0]);
        EXPECT_EQ(ownWords.value("beskrivningskod", row["beskod1"], row["beskod1"]),
                  description ? description->text : QString());
        if (layer == 0 && row["agoslag"] == "1") {
            EXPECT_EQ(row["hkl"], stand.HKL.text());
            EXPECT_EQ(row["alder"].toInt(), stand.HKL.text() == "K1" ? 0 : +stand.ALDER);
        }
    });
    EXPECT_EQ(ours("avd.db").size(), stands);

    ASSERT_TRUE(run());
    EXPECT_EQ(ours("fastigh.db").at(0)["fastnamn"], "Ekbacken 1:4(2)") << "once more";
    EXPECT_EQ(pcSkogRun().fastid, 685030002);
    EXPECT_EQ(ours("avd.db").size(), stands);
}

TEST_F(PcSkogRunTest, FiguresFollowPcSkogsRules) {
    changeStand(1, 1, 0, [](Avd& stand) {
        stand.HKL.set(u"K1"), stand.ALDER = 25;
        stand.AREAL = 2.9f, stand.PROCD[0] = 0.29f, stand.PROCD[1] = 0.1f;
        stand.KOORDX1 = 987, stand.KOORDY1 = 1203;
        stand.CUT[0] = 999, stand.CUT[1] = 0, stand.CUT[2] = 2, stand.CUT[3] = 888;
        stand.PRI[2] = 7, stand.UTGV[2] = 12.9f, stand.TYP[2].set(u"G");
    });
    changeStand(1, 2, 0, [](Avd& stand) {
        const int shares[] = {60, 20, 20}, species[] = {5, 2, 6}, mm[] = {201, 300, 100}, dm[] = {180, 200, 160};
        for (int i = 0; i < 6; ++i) {
            const bool used = i < 3;
            stand.TSL[i] = used ? shares[i] : 0, stand.TSLKOD[i] = used ? species[i] : 0;
            stand.DIAMTSL[i] = used ? mm[i] : 0, stand.HTSL[i] = used ? dm[i] : 0, stand.STAMTSL[i] = used ? 250 : 0;
            stand.GYTSL[i] = used ? 5.35f : 0;
        }
    });
    addNote(1, 2, 0, "Spara ekarna vid \xE5n");
    addNote(1, 2, 4, "{\\rtf1\\ansi H\\'e5ltr\\'e4d\\par finns}");
    ASSERT_TRUE(run());

    const PcSkog::Row stand = ours("avd.db", 1, 1).at(0);
    EXPECT_EQ(stand["alder"], "0");
    EXPECT_EQ(stand["agoslag"], "1");
    EXPECT_EQ(stand["impha"] + ' ' + stand["impproc"] + ' ' + stand["svavdragha1"], "0.29 10 0.1");
    EXPECT_EQ(stand["kartx"] + ' ' + stand["avdx"] + ' ' + stand["karty"] + ' ' + stand["avdy"], "9 87 12 3");
    EXPECT_EQ(stand["uttagm3sk"], "12.9");
    EXPECT_TRUE(ours("tsl.db", 1, 1).empty()) << "no species without an age";
    const auto measures = ours("atg.db", 1, 1);
    ASSERT_EQ(measures.size(), 1u);
    EXPECT_EQ(measures[0]["atgnr"] + ' ' + measures[0]["prioritet"] + ' ' + measures[0]["atgar"] + ' ' +
                  measures[0]["uttagm3sk"] + ' ' + measures[0]["atgtyp"] + ' ' + measures[0]["atgard"],
              "1 4 2030 12 Grundförslag 20");
    EXPECT_EQ(errors().mid(0, 3),
              QStringList({"Avdelning 1/1.0, 0", "Åtgärd nummer 1 har en felaktig kod 999... Åtgärden ignoreras",
                           "Åtgärd nummer 4 har en felaktig kod 888... Åtgärden ignoreras"}));
    EXPECT_EQ(errors().size(), 4);
    EXPECT_EQ(errors().last(), "Kartkatalog är " + home->filePath("Map/685030001/skogview/"));

    // Both alders are unknown to pcSKOG, and one to it.
    const auto species = ours("tsl.db", 1, 2);
    ASSERT_EQ(species.size(), 2u);
    EXPECT_EQ(species[0]["tslk"] + ' ' + species[0]["tradford"] + ' ' + species[0]["dgv"] + ' ' + species[0]["mhojd"] +
                  ' ' + species[0]["stamant"] + ' ' + species[0]["grundyta"],
              "0 80 15 17 500 10");

    const PcSkog::Row notes = ours("avdkom.db", 1, 2).at(0);
    EXPECT_EQ(notes["txtkommentar"], "Spara ekarna vid ån");
    EXPECT_TRUE(notes["kommentar"].startsWith("{\\rtf1\\ansi\\ansicpg1252") && notes["kommentar"].endsWith("vid ån}"));
    EXPECT_EQ(notes["txtkommentarg"], "Hålträd\nfinns");
    EXPECT_EQ(notes["gkommentar"], "{\\rtf1\\ansi H\\'e5ltr\\'e4d\\par finns}");
}

TEST_F(PcSkogRunTest, StandsThatAreOneToPcSkogAreNamed) {
    changeStand(1, 2, 0, [](Avd& stand) { stand.AVDNR.set(u"1"), stand.TRAKT.set(u"2"); });
    ASSERT_TRUE(run());
    EXPECT_EQ(ours("avd.db", 1, 1).size(), 1u);
    EXPECT_EQ(errors().value(0), "Avdelning 1/1.0, 0");
    EXPECT_TRUE(errors().value(1).contains("samma nummer"));
}

TEST_F(PcSkogRunTest, WhatFailsIsNamedAndChangesNothing) {
    const auto without = [&](const QString& table, const QString& field) {
        QStringList fields = PcSkog::fieldsOf(table);
        fields.removeIf([&](const QString& one) { return one.startsWith(field + ':'); });
        QFile::remove(plan(table));
        PcSkog::makeTable(plan(table), fields, 5, {});
    };
    const auto patch = [&](const QString& name, qsizetype at, char byte) {
        QByteArray bytes = *Files::readAll(plan(name));
        bytes[at] = byte;
        Files::writeAll(plan(name), bytes);
    };
    const struct {
        const char* what;
        std::function<void()> harm;
        const char* line;
    } cases[] = {
        {"no template", [&] { QFile::remove(plan("fastigh.db")); }, "Hittade inte mallen 'GSYMall' i pcSkog."},
        {"cut", [&] { QFile(plan("avd.db")).resize(2100); }, "avdelningsregister skulle öppnas"},
        {"encrypted", [&] { patch("avd.db", 0x25, 7); }, "krypterad"},
        {"no memos", [&] { QFile::remove(plan("avdkom.mb")); }, "avdkom.mb saknas"},
        {"a ring of blocks", [&] { patch("avd.db", 2048, 1); }, "hänger inte ihop"},
        {"read-only", [&] { QFile::setPermissions(plan("tsl.db"), QFile::ReadOwner); }, "tsl.db är skrivskyddad"},
        {"no field", [&] { without("avd.db", "hkl"); }, "unknown fieldname \"hkl\""},
        {"no place", [&] { property.SOCKENKOD = 0, property.SOCKENNAMN.set(u""); }, "LKS måste anges"},
        {"a value too large", [&] { changeStand(2, 3, 0, [](Avd& s) { s.KOORDX1 = -99, s.AVDNR.set(u"40000"); }); },
         "Avdelning 2/40000.0, 0\nVärdet 40000 får inte plats i fältet avdnr i pcSkogs tabell avd.db"},
        {"no history", [&] { QFile::remove(home->filePath("Ekbacken/HISTORIK.btr")); }, "historiken skulle öppnas"},
        {"no map folder", [&] { Settings::setText("SOFTWARE\\pcskog\\plancenter", "MapDataDB", "Map"); }, "MapDataDB"},
        {"no settings", [&] { QFile::remove(home->filePath("pcskogsys.x")); }, "pcskogsys.x tom eller saknas"},
    };
    for (const auto& one : cases) {
        const Fast whole = property;
        const QDir folder(home->path());
        for (const char* name : {"Plan", "Ekbacken", "pcskogsys.x"})
            QProcess::execute("cp", {"-a", folder.filePath(name), folder.filePath(QString("kept") + name)});
        one.harm();
        ForgetPcSkogPlaces();
        Library::instance().setProperty(property);
        const auto before = planFiles();
        EXPECT_FALSE(run()) << one.what;
        EXPECT_TRUE(errors().join('\n').contains(one.line)) << one.what << ": " << errors().join('\n').toStdString();
        EXPECT_TRUE(planFiles() == before) << one.what;
        property = whole;
        PcSkogRunTest::restore(folder);
    }
    Library::instance().setProperty(property);
    ForgetPcSkogPlaces();
    EXPECT_TRUE(run()) << errors().join('\n').toStdString();
    EXPECT_TRUE(errors().isEmpty());
}

TEST_F(PcSkogRunTest, StoppingKeepsTheTables) {
    const auto before = planFiles();
    ScriptedMessages user;
    user.cancelAfter(20);
    EXPECT_FALSE(run());
    EXPECT_TRUE(errors().isEmpty());
    EXPECT_TRUE(planFiles() == before);
}

TEST_F(PcSkogRunTest, AFullDiskIsSaidOnceAndChangesNothing) {
    const auto before = planFiles();
    {
        FullDisk disk(4000);
        EXPECT_FALSE(run());
    }
    EXPECT_TRUE(planFiles() == before);
    ASSERT_EQ(said.size(), 1);
    EXPECT_TRUE(said[0].startsWith("pcSkog-export: Databasfel, avbryter exporten."));
}

TEST_F(PcSkogRunTest, AreasAndStandsGetTheSameNumbers) {
    ASSERT_TRUE(run());
    const QString folder = PcSkogMapFolder(pcSkogRun().fastid), map = folder + "ytor.dbf";
    EXPECT_FALSE(LinkMapToStands());
    EXPECT_TRUE(said.value(0).startsWith("pcSKOG-export: Hittade inte alla nödvändiga fält"));
    ASSERT_TRUE(Files::makeFolder(folder));
    ASSERT_TRUE(RDb3File::create(map, {"ID,N,6,0", "SKIFTE,N,4,0", "AVDNR,N,6,0", "AVDNRDEL,N,4,0"}));
    RDb3File areas;
    ASSERT_TRUE(areas.open(map));
    // As they lie in the map: two areas of stand 1/18, which has a part of its own in the plan.
    const int numbers[][2] = {{2, 1}, {1, 18}, {1, 1}, {1, 18}, {1, 999}};
    for (const auto& [parcel, number] : numbers) {
        areas.append();
        areas.setInteger("SKIFTE", parcel), areas.setInteger("AVDNR", number), areas.setInteger("AVDNRDEL", 0);
    }
    ASSERT_TRUE(areas.close());
    const QString other = ours("avd.db", 1, 2).at(0)["skogviewid"];

    ASSERT_TRUE(LinkMapToStands()) << said.last().toStdString();
    ASSERT_TRUE(areas.open(map, true));
    QList<int> ids;
    for (int i = 0; areas.goTo(i); ++i)
        ids += areas.integer("id");
    areas.close();
    EXPECT_EQ(ids, QList<int>({4, 2, 1, 2, 3}));
    EXPECT_EQ(ours("avd.db", 1, 1).at(0)["skogviewid"], "1");
    EXPECT_EQ(ours("avd.db", 1, 18).at(0)["skogviewid"], "2");
    EXPECT_EQ(ours("avd.db", 1, 18, 4).at(0)["skogviewid"], "2") << "all layers and parts of a stand";
    EXPECT_EQ(ours("avd.db", 2, 1).at(0)["skogviewid"], "4");
    EXPECT_EQ(ours("avd.db", 1, 2).at(0)["skogviewid"], other) << "it has no area";
    EXPECT_EQ(PcSkog::read(plan("avd.db")).at(0)["skogviewid"], "1") << "another property's stand";
    const auto before = planFiles();
    EXPECT_TRUE(LinkMapToStands());
    EXPECT_TRUE(planFiles() == before);

    QFile(map).resize(QFileInfo(map).size() - 30);
    EXPECT_FALSE(LinkMapToStands());
    EXPECT_TRUE(said.last().contains("ytor.dbf är kortare")) << said.last().toStdString();
}

TEST_F(PcSkogRunTest, TheViewerIsToldWhichPropertyItShows) {
    ASSERT_TRUE(run());
    const QString folder = PcSkogMapFolder(pcSkogRun().fastid);
    CopySkogviewFiles();
    EXPECT_FALSE(QFile::exists(folder + "fast.dat")) << "there is no viewer";
    makeZip(Paths::resolve(SkogviewZipPath()), {{"skogview/viewer.txt", "pcSKOG\n"}});
    CopySkogviewFiles();
    EXPECT_EQ(Files::readAll(folder + "skogview/viewer.txt"), QByteArray("pcSKOG\n"));
    const CIni ini(folder + "fast.dat");
    EXPECT_EQ(ini.value("FastInfo", "FastId"), QString::number(pcSkogRun().fastid));
    EXPECT_EQ(ini.value("FastInfo", "FastNamn"), "Ekbacken 1:4");

    ASSERT_TRUE(DumpPlaceCodes(home->filePath("lkf.txt")));
    const CIni places(home->filePath("lkf.txt"));
    EXPECT_EQ(places.keys("lkf"), QStringList({"06", "0617", "061701", "061702", "0680", "12", "1280", "128001"}));
    EXPECT_EQ(places.value("lkf", "061702"), "Åsenhöga");
}

TEST(PcSkogCodes, AreTranslatedOneByOne) {
    const std::pair<int, int> layers[] = {{0, 0}, {1, 1}, {2, 3}, {3, 4}, {5, 4}, {7, 0}, {-1, 0}};
    for (const auto& [own, theirs] : layers)
        EXPECT_EQ(SkiktCode(own), theirs) << own;
    const std::pair<int, int> vegetation[] = {{0, 0},   {1, 85},  {3, 80}, {5, 50}, {14, 5},
                                              {15, 80}, {16, 85}, {17, 0}, {24, 0}};
    for (const auto& [own, theirs] : vegetation)
        EXPECT_EQ(VegtypCode(own), theirs) << own;
    PcSkogExporter exporter("x");
    exporter.codes.siteRanges = {{"G", {12, 36}}, {"T", {12, 32}}};
    const std::pair<const char*, const char*> sites[] = {{"S28", "G28"}, {"T40", "T32"}, {"T8", "T12"}, {"B", "B"},
                                                         {"E20", "E0"},  {"IMP", "IMP"}, {"", ""},      {"G24", "G24"}};
    for (const auto& [own, theirs] : sites)
        EXPECT_EQ(SiteIndexText(exporter, own), theirs) << own;
}
