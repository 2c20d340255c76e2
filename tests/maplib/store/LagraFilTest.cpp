#include "StoreFixture.h"
#include "tests/support/TestSupport.h"

#include "maplib/store/MapSearch.h"
#include "maplib/store/SheetFile.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Paths.h"

#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <random>

namespace {

QByteArray hex(const char* text) {
    return QByteArray::fromHex(text);
}

// One of each kind, as the format lays it down.
const QByteArray sample = hex("0380 2100 0400 0100 00 00"   // signature, version, header length, attributes, width, OEM
                              "0000"                        // extension block
                              "0000 0000"                   // lines: highest code, block
                              "0100 0200 0300 0400 0180") + // (1,2) (3,4)
                          hex("5000 01") +
                          QByteArray("NYCKEL").leftJustified(64, '\0') +
                          hex("0700 0000 0800 0000 02 14 5f 00 00 00 00 0180 0000" // anchor, style, chain, end
                              "0280"
                              "0000 0000 0500 0600 0180 0180 0000 0180" // point (5,6) without direction
                              "0000 0000 0000 0000 0900 0000 0900 0900 0000 0000 0180 0000 0280 0000 0380" // area
                              "0100 0100 0000" // texts: mode 1
                              "31 31") +
                          QByteArray("EKBACKEN") + hex("31 0000000000000000 30") + // eight letters need two chunks
                          hex("31 31 0219 c5 6e 00 000000 30"                      // own style, "Ån"
                              "0100 0200 0300 0400 0500 0600 2c00" // places; spread 0, bent, alignment 5
                              "0100 0100 0180 0000 30 0000 30"
                              "0000 ffff"); // symbols: none

const QString sampleText = "linje 0 1,2 3,4 attribut \"NYCKEL\" flagga=1 ankare 7,8 stil 2,20,95,0,0,0,0\n"
                           "punkt 0 5,6\n"
                           "yta 0 0,0 9,0 9,9 0,0\n"
                           "text 0 \"EKBACKEN\" plats \"Ån\" 1,2 3,4 5,6 läge=5 egen=2,25 böjd längs 1,1\n";

class MapFileTest : public MapTest {
protected:
    void SetUp() override {
        name = folder.filePath("ABCD0101.KAR");
        sheetFile().setPath(name);
        RivData::map().program.attributes = true;
    }
    void put(const QByteArray& bytes) const {
        QFile file(name);
        file.open(QFile::WriteOnly);
        file.write(bytes);
    }
    QByteArray onDisk() const { return Files::readAll(name).value_or(QByteArray()); }

    QTemporaryDir folder;
    QString name;
};

TEST_F(MapFileTest, ReadsAndWritesTheFormatByteForByte) {
    put(sample);
    ASSERT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Loaded) << messages.last().toStdString();
    EXPECT_FALSE(mapStore().changed);
    EXPECT_EQ(text(), sampleText);
    mapStore().changed = true;
    EXPECT_TRUE(LagraFil::SaveMap());
    EXPECT_EQ(onDisk().toHex(' '), sample.toHex(' '));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList{"ABCD0101.KAR"});
}

TEST_F(MapFileTest, TheSampleMapComesBackUnchanged) {
    const auto source = Files::readAll(TestSupport::sourceFolder() + "/install/sample/Ekbacken.txt");
    ASSERT_TRUE(source);
    MapContents map;
    QString error;
    ASSERT_TRUE(KarText::toMap(QString::fromUtf8(*source), map, error)) << error.toStdString();
    ByteWriter file;
    ASSERT_GT(KarFile::write(file, map), 100);
    put(file.data());
    RivData::map().wide = map.wide;
    for (int round = 0; round < 2; ++round) { // each turns the order round
        mapStore().clear();
        ASSERT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Loaded);
        mapStore().changed = true;
        ASSERT_TRUE(LagraFil::SaveMap());
        EXPECT_EQ(onDisk() == file.data(), round == 1);
    }
}

TEST_F(MapFileTest, OlderVersionsHoldOemTextsAndAnOlderAttributeBlock) {
    QByteArray old =
        hex("0380 1f00 0100 0000 0000 0000 0100 0200 0300 0400 0180 1c00") + QByteArray(28, 'x') +
        hex("0280 ffff ffff 0000 0000 31 31 8f 6e 00 0000000000 30"
            "31 31 8f 6e 00 0000000000 30 0100 0200 0300 0400 0500 0600 0800 0180 0000 30 0000 30 0000 ffff");
    put(old);
    ASSERT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Loaded) << messages.last().toStdString();
    EXPECT_EQ(text(), "linje 0 1,2 3,4\ntext 0 \"Ån\" plats \"Ån\" 1,2 3,4 5,6 läge=1\n");
}

TEST_F(MapFileTest, ACoordinateTooLargeForTheSheetWidensTheFile) {
    const QString map = "linje 3 0,0 70000,40000 glapp 5,5 streck=-40000 6,6\n";
    load(map);
    mapStore().changed = true;
    ASSERT_TRUE(LagraFil::SaveMap());
    EXPECT_EQ(onDisk().at(8), 1);
    mapStore().clear();
    ASSERT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Loaded);
    EXPECT_EQ(text(), map);
}

TEST_F(MapFileTest, SwitchedOffAttributesAreKeptAndWrittenBack) {
    put(sample);
    RivData::map().program.attributes = false;
    LagraFil::LoadMap();
    mapStore().changed = true;
    ASSERT_TRUE(LagraFil::SaveMap());
    EXPECT_TRUE(onDisk().contains("NYCKEL"));
}

TEST_F(MapFileTest, AnEmptyMapLeavesNoFileButNeverInPlaceOfOneThatCouldNotBeRead) {
    put(sample);
    LagraFil::LoadMap();
    mapStore().clear();
    EXPECT_TRUE(LagraFil::SaveMap());
    EXPECT_FALSE(QFile::exists(name));
    EXPECT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Missing);

    const QByteArray damaged = sample.first(60);
    put(damaged);
    EXPECT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Failed);
    addObject(1, Line({{1, 1}, {2, 2}}));
    EXPECT_FALSE(LagraFil::SaveMap());
    EXPECT_TRUE(messages.last().contains("gick EJ att lagra"));
    EXPECT_TRUE(mapStore().changed);
    EXPECT_EQ(onDisk(), damaged);
}

TEST_F(MapFileTest, SheetsThatWereLoadedTogetherAreNotSavedIntoOne) {
    put(sample);
    LagraFil::LoadMap();
    const QString second = folder.filePath("ABCD0102.KAR");
    ASSERT_TRUE(Files::writeAll(second, sample));
    sheetFile().setPath(second);
    LagraFil::LoadMap();
    mapStore().changed = true;
    EXPECT_FALSE(LagraFil::SaveMap());
    EXPECT_TRUE(messages.last().contains("ABCD0102.KAR")) << messages.last().toStdString();
    EXPECT_EQ(Files::readAll(second), sample);
    EXPECT_TRUE(LagraFil::SaveMap(true)); // when that is meant
    EXPECT_GT(Files::readAll(second)->size(), sample.size());
    mapStore().clear();
    LagraFil::LoadMap();
    mapStore().changed = true;
    EXPECT_TRUE(LagraFil::SaveMap());
}

TEST_F(MapFileTest, ARingWithoutNodesIsLeftOut) {
    const QByteArray ring = hex("0000 0000 0900 0000 0900 0900");
    QByteArray damaged = sample;
    damaged.insert(damaged.indexOf(ring), hex("0180 0000"));
    put(damaged);
    ASSERT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Loaded);
    EXPECT_EQ(MapSearch::areaAround({8, 3}).code, 0); // a click there
    EXPECT_EQ(text(), sampleText);
}

TEST_F(MapFileTest, ATextThatBeginsWithATabKeepsItsLetters) {
    TextPlacement tabbed;
    tabbed.text = "\tEkbacken";
    addObject(ObjectType::Text, 0, {{}, {tabbed}, {}});
    EXPECT_TRUE(text().contains("\"Ekbacken\"")) << text().toStdString();
}

TEST_F(MapFileTest, TransferLinesWaitWhereASheetIsLocked) {
    RivData::map().sheet(1, 1) = {true, 0, 0, 100, 100, 1, 4, {}, {}, 0};
    LagraMan::Set()->para.transferLineCode = 30;
    addObject(30, Line({{5, 5}, {6, 6}}));
    LagraFil::SaveTransferLines();
    RivData::map().program.fileLocking = true;
    RivData::map().fileActive = false;
    QFile lock(folder.filePath("ABCD0101.$AR"));
    lock.open(QFile::WriteOnly);
    lock.close();
    LagraFil::LoadTransferLines();
    EXPECT_TRUE(mapStore().lines(30).empty());
    LagraFil::SaveTransferLines(); // on to the next sheet
    lock.remove();
    LagraFil::LoadTransferLines();
    EXPECT_FALSE(mapStore().lines(30).empty());
    sheetFile().giveBack();
}

TEST_F(MapFileTest, AFailedSaveKeepsTheOldFileAndTheChange) {
    put(sample);
    LagraFil::LoadMap();
    mapStore().changed = true;
    QDir(folder.path()).mkdir("ABCD0101.KA$"); // where the new file would be written
    EXPECT_FALSE(LagraFil::SaveMap());
    EXPECT_TRUE(mapStore().changed);
    EXPECT_EQ(onDisk(), sample);
}

TEST_F(MapFileTest, AMapThatAnotherHoldsIsNotOverwritten) {
    put(sample);
    RivData::map().program.fileLocking = true;
    RivData::map().fileActive = false;
    QFile lock(folder.filePath("ABCD0101.$AR"));
    lock.open(QFile::WriteOnly);
    lock.close();
    LagraFil::LoadMap();
    mapStore().clear();
    EXPECT_FALSE(LagraFil::SaveMap());
    EXPECT_EQ(onDisk(), sample);
    lock.remove();
    EXPECT_TRUE(LagraFil::SaveMap()); // free again: taken and saved
    EXPECT_TRUE(lock.exists());
    sheetFile().giveBack();
    EXPECT_FALSE(lock.exists());
}

TEST_F(MapFileTest, AMapSavedByItsFormerHolderIsNotOverwritten) {
    put(sample);
    RivData::map().program.fileLocking = true;
    RivData::map().fileActive = false;
    LagraFil::LoadMap();
    const QByteArray theirs = sample + QByteArray(2, '\0');
    put(theirs); // saved and left by the other program
    addObject(1, Line({{1, 1}, {2, 2}}));
    for (int attempt = 0; attempt < 2; ++attempt)
        EXPECT_FALSE(LagraFil::SaveMap());
    EXPECT_EQ(onDisk(), theirs);
    EXPECT_FALSE(RivData::map().fileActive);
}

TEST_F(MapFileTest, TheLockOfAProgramThatHasEndedIsTakenOver) {
    RivData::map().program.fileLocking = true;
    const QString lock = folder.filePath("ABCD0101.$AR");
    QProcess ended;
    ended.start("true", {});
    const qint64 process = ended.processId();
    ended.waitForFinished();
    const QByteArray holder = "eva\r\n" + QSysInfo::machineHostName().toLatin1() + "\r\n" + QByteArray::number(process);
    for (const bool allowed : {false, true}) {
        RivData::map().fileActive = false;
        ASSERT_TRUE(Files::writeAll(lock, holder));
        if (!allowed)
            messages.answer(Answer::No); // without a user the answer is yes
        EXPECT_EQ(sheetFile().mayChange(false), allowed);
        EXPECT_EQ(Files::readAll(lock) == holder, !allowed);
    }
}

TEST_F(MapFileTest, DamagedFilesAreRefusedWithTheirNameAndChangeNothing) {
    struct {
        const char* what;
        QByteArray bytes;
    } const cases[] = {
        {"cut in a line", sample.first(20)},
        {"cut before the end", sample.first(sample.size() - 1)},
        {"overlong", sample + "xx"},
        {"no map file", "Hej hej"},
        {"too old", hex("0380 1e00 0000")},
        {"too new", hex("0380 2200 0400 0000 0000")},
        {"negative lengths", hex("0380 2100 f0ff 0000 0000 f0ff 0000")},
        {"highest code without end", hex("0380 2100 0400 0000 0000 0000 ff7f") + QByteArray(4000, '\0')}};
    const QString before = "linje 9 1,1 2,2\n";
    for (const auto& c : cases) {
        mapStore().clear();
        load(before);
        put(c.bytes);
        EXPECT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Failed) << c.what;
        EXPECT_TRUE(messages.last().contains("ABCD0101.KAR")) << c.what;
        EXPECT_EQ(text(), before) << c.what;
    }
}

TEST_F(MapFileTest, RandomDamageNeverReadsPastTheEnd) {
    std::mt19937 random(7);
    for (int i = 0; i < 20000; ++i) {
        QByteArray bytes = sample;
        for (int n = 1 + int(random() % 4); n > 0; --n)
            bytes[qsizetype(random() % size_t(bytes.size()))] = char(random());
        bytes.truncate(qsizetype(random() % size_t(bytes.size())) + 1);
        const QByteArray exact(bytes.constData(), bytes.size()); // its own allocation: a checker sees a step outside
        ByteReader file(exact);
        MapContents map;
        QString error;
        if (KarFile::read(file, map, error)) {
            ByteWriter again; // what could be read can be written and read again
            KarFile::write(again, map);
            ByteReader second(again.data());
            MapContents same;
            EXPECT_TRUE(KarFile::read(second, same, error)) << exact.toHex().toStdString();
        }
    }
}

TEST(KarTextTest, SaysWhereATextIsWrong) {
    MapContents map;
    QString error;
    EXPECT_FALSE(KarText::toMap("karta\n# kommentar\nlinje 400 1,1 2,2\n", map, error));
    EXPECT_EQ(error, "Rad 3: här väntas objektkod");
    EXPECT_FALSE(KarText::toMap("yta 3 1,1 x\n", map, error));
    EXPECT_EQ(error, "Rad 1: här väntas radens slut");
}

TEST_F(MapTest, TransferLinesGoAlongToTheNextSheet) {
    LagraMan::Set()->para.transferLineCode = 30;
    TDelbladRec& sheet = RivData::map().sheet(1, 1);
    sheet = {};
    sheet.exists = true;
    sheet.x0 = sheet.y0 = 0;
    sheet.w = sheet.h = 100;
    sheet.m = 1;
    load("linje 1 1,1 2,2\n");
    addObject(30, Line({{5, 5}, {6, 6}}));
    addObject(30, Line({{5, 5}, {100, 6}})); // reaches the sheet's edge
    EXPECT_EQ(text(), "linje 1 1,1 2,2\n");  // never in a file
    LagraFil::SaveTransferLines();
    mapStore().clear();
    LagraFil::LoadTransferLines();
    ASSERT_FALSE(mapStore().lines(30).empty());
    EXPECT_EQ(mapStore().lines(30).begin()->nodes.back(), (Node{6, 6}));
    EXPECT_EQ(std::distance(mapStore().lines(30).begin(), mapStore().lines(30).end()), 1);
}

} // namespace
