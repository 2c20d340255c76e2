// A folder plays the handheld: the property goes there with its map and comes back.
#include "plan/exchange/handheld/Handheld.h"
#include "maplib/project/FIOce.h"
#include "maplib/store/KarFile.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/NewProperty.h"
#include "plan/data/property/StandRows.h"
#include "plan/data/property/Stands.h"
#include "plan/exchange/handheld/PPC.h"
#include "platform/base/FileSwap.h"
#include "platform/base/Files.h"
#include "platform/base/Settings.h"

#include <gtest/gtest.h>

#include "tests/plan/runs/Ekbacken.h"

namespace {

// The support library has settings of its own and reads their place once.
const QTemporaryDir settingsFolder;
const bool named = qputenv("GRANSYN_SETTINGS", settingsFolder.filePath("settings.ini").toUtf8());

// Its n-th change of a file fails, as on a full card; when it was unplugged, all later ones do.
struct Fault {
    int writesLeft = -1; // -1: none
    bool unplugged = false;
};
class FailingDevice : public FolderDevice {
public:
    FailingDevice(const QString& folder, Fault& fault) : FolderDevice(folder), fault_(fault) {}
    bool write(const QString& path, QByteArrayView bytes) override {
        const bool fails = fault_.writesLeft == 0;
        fault_.writesLeft -= !(fails && fault_.unplugged);
        return !fails && FolderDevice::write(path, bytes);
    }

private:
    Fault& fault_;
};

class HandheldTest : public Ekbacken {
protected:
    QDir device;
    Fault fault;

    void SetUp() override {
        Ekbacken::SetUp();
        device.setPath(home->filePath("device/Ritvy"));
        put("kartor.lst", "Norrskog ; Norrskog 2:1\r\nekbacken ; gammal\r\n");
        Files::makeFolder(home->filePath("device/pdx"));
        Files::writeAll(home->filePath("device/pdx/Pelvind.ini"), "[paths]\r\nrivy=\\Ritvy\r\n");
        FIOce::setDeviceMaker([this] { return std::make_unique<FailingDevice>(home->filePath("device"), fault); });
    }
    void TearDown() override {
        FIOce::setDeviceMaker({});
        Ekbacken::TearDown();
    }
    void put(const QString& name, const QByteArray& bytes) {
        Files::makeFolder(QFileInfo(device.filePath(name)).path());
        ASSERT_TRUE(Files::writeAll(device.filePath(name), bytes));
    }
    QByteArray get(const QString& name) { return Files::readAll(device.filePath(name)).value_or("none"); }
    bool goOut() { return PPC::Export(*openDesktopSync(), plan()); }
    bool comeBack(bool changesOnly = true) { return PPC::Import(*openDesktopSync(), changesOnly, plan()); }
    std::map<QString, QByteArray> all(const QDir& folder) {
        std::map<QString, QByteArray> files;
        for (const QFileInfo& file : folder.entryInfoList(QDir::Files | QDir::Hidden))
            files[file.fileName()] = Files::readAll(file.filePath()).value_or("none");
        return files;
    }
    void changeInForest(const QByteArray& age) {
        QByteArray xml = get("Ekbacken/fastighet.xml");
        const qsizetype at = xml.indexOf("alder=\"");
        xml.replace(at, xml.indexOf('"', at + 7) + 1 - at, "alder=\"" + age + "\" changed_fields=\"alder\"");
        put("Ekbacken/fastighet.xml", xml);
    }
    // The handheld has taken an area away.
    static QByteArray drawnOn(const QByteArray& sheet) {
        MapContents map;
        QString error;
        ByteReader old(sheet);
        EXPECT_TRUE(KarFile::read(old, map, error));
        std::find_if(map.areas.begin(), map.areas.end(), [](const auto& some) { return !some.empty(); })->pop_back();
        ByteWriter changed;
        KarFile::write(changed, map);
        return changed.data();
    }
    int age() {
        stands().first();
        return stands().row<Avd>().ALDER;
    }
    // Stand 1/1 once more, as a new one.
    void addInForest(const QByteArray& number, const QByteArray& age) {
        QByteArray xml = get("Ekbacken/fastighet.xml");
        const qsizetype at = xml.indexOf("<bestand ", xml.indexOf(";1;1;0;0;") - 60);
        QByteArray added = xml.mid(at, xml.indexOf("</bestand>", at) + 10 - at);
        added.replace(";1;1;0;0;", ";1;" + number + ";0;0;").replace("avdnr=\"1\"", "avdnr=\"" + number + '"');
        const qsizetype value = added.indexOf(" alder=\"") + 8;
        added.replace(value, added.indexOf('"', value) - value, age);
        put("Ekbacken/fastighet.xml", xml.insert(at, added.insert(9, "changed_fields=\"alder\" ")));
    }
    void drawInForest(const StandKey& stand) { // one more area
        MapContents map;
        QString error;
        const QByteArray sheet = get("Ekbacken/Ekba0101.KAR");
        ByteReader old(sheet);
        ASSERT_TRUE(KarFile::read(old, map, error));
        const auto some = std::find_if(map.areas.begin() + 1, map.areas.end(), [](const auto& areas) {
            return !areas.empty() && !areas.front().attributes.empty() &&
                   MapKeys::isStand(areas.front().attributes.front());
        });
        ASSERT_NE(some, map.areas.end());
        some->push_back(some->front());
        stand.store(some->back().attributes.front().data.data());
        some->back().attributes.front().anchor.x += 5;
        ByteWriter changed;
        KarFile::write(changed, map);
        put("Ekbacken/Ekba0101.KAR", changed.data());
    }
    void addHere(const QString& number, int age, const QString& note) {
        ASSERT_TRUE(InfogaAvd({"1", number}, plan())) << says.last().toStdString();
        stands().edit();
        stands().editRow<Avd>().ALDER = qint16(age);
        stands().editRow<Avd>().NOT.set(note);
        stands().post();
    }
    // Age and comment of a stand.
    QString of(const QString& number) {
        return LocateAvd({"1", number}, plan()) ? QStringLiteral("%1 %2")
                                                      .arg(stands().row<Avd>().ALDER)
                                                      .arg(stands().row<Avd>().NOT.text().trimmed())
                                                : QStringLiteral("none");
    }
    QString questions() { return says.said().filter("Ask: ").join(u'|'); }
};

} // namespace

TEST_F(HandheldTest, ThePropertyGoesOutAndComesBack) {
    ASSERT_TRUE(goOut()) << says.last().toStdString();
    EXPECT_EQ(says.last(), QStringLiteral("Info: Ekbacken ligger nu klar att använda i handdatorn."));
    EXPECT_EQ(get("Ekbacken/Ekba0101.KAR"), Files::readAll(file("Ekba0101.KAR")));
    EXPECT_EQ(get("Ekbacken/Ekba0000"), Files::readAll(file("Ekba0000")));
    EXPECT_TRUE(get("Ekbacken/iahand.ins").contains("#A"));
    EXPECT_TRUE(get("Ekbacken/support.xml").startsWith("<?xml"));
    EXPECT_TRUE(get("kartor.lst").startsWith("Norrskog ; Norrskog 2:1\r\nEkbacken ; "));
    EXPECT_FALSE(get("kartor.lst").contains("gammal"));
    ASSERT_TRUE(device.rename("kartor.lst", "Kartor.lst"));
    ASSERT_TRUE(goOut());
    EXPECT_EQ(device.entryList(QDir::Files), QStringList{"Kartor.lst"});

    changeInForest("77");
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_EQ(says.last(), QStringLiteral("Info: Har läst in kartfilerna och uppdaterat beståndsuppgifter."));
    EXPECT_EQ(says.status(), QStringLiteral("1 bestånd ändrade, 0 nya, 0 borttagna"));
    EXPECT_EQ(age(), 77);
    EXPECT_FALSE(get("Ekbacken/fastighet.xml").contains("changed_fields"));
    EXPECT_EQ(get("Ekbacken/fastighet.xml"), Files::readAll(file("fastighet.xml")));
    EXPECT_FALSE(QDir(file("Handdator~")).exists());
}

// The same through the support library, which finds the map folder.
TEST_F(HandheldTest, APortableDeviceIsAFolderThatTheSettingsName) {
    Settings::setFile(settingsFolder.filePath("settings.ini"));
    Settings::setText(Settings::root + "\\Portabla enheter", "Surfplatta", home->filePath("device"));
    const auto open = [] { return openPortable("folder:Surfplatta", "Surfplatta"); };
    ASSERT_TRUE(open()) << says.last().toStdString();
    ASSERT_TRUE(PPC::Export(*open(), plan())) << says.last().toStdString();
    changeInForest("78");
    ASSERT_TRUE(PPC::Import(*open(), false, plan())) << says.last().toStdString();
    EXPECT_EQ(age(), 78);
    EXPECT_FALSE(get("Ekbacken/fastighet.xml").contains("changed_fields"));
    EXPECT_TRUE(open()->makeFolder("Raster\\Anpassad\\Höst"));
    EXPECT_TRUE(open()->send(file("KART.INI"), "Raster\\Anpassad\\Höst", "a.jpg"));
    EXPECT_EQ(open()->files("Raster\\Anpassad\\Höst", "*.jpg"), QStringList{"a.jpg"});
    EXPECT_FALSE(open()->send(file("KART.INI"), "Raster", "..\\b.jpg"));
    EXPECT_TRUE(open()->removeFolder("Raster\\Anpassad\\Höst"));
    EXPECT_FALSE(device.exists("Raster/Anpassad/Höst"));
    EXPECT_TRUE(device.exists("Raster/Anpassad"));
}

TEST_F(HandheldTest, WhatCannotBeSentLeavesTheDeviceAsItWas) {
    ASSERT_TRUE(goOut());
    stands().first();
    stands().edit();
    stands().editRow<Avd>().ALDER = 12;
    stands().post();
    device.remove("Ekbacken/Ekba0101.KAR");
    put("kartor.lst", "");
    const auto list = all(device), files = all(device.filePath("Ekbacken")), here = all(QDir(file("")));
    int failures = 0;
    for (fault.writesLeft = 0; !goOut(); fault.writesLeft = ++failures) {
        EXPECT_TRUE(all(device) == list && all(device.filePath("Ekbacken")) == files) << failures;
        EXPECT_TRUE(all(QDir(file(""))) == here);
        ASSERT_LT(failures, 20);
    }
    EXPECT_GE(failures, 3); // the sheet, the stands, the list of maps
}

TEST_F(HandheldTest, WorkInTheForestIsNotReplacedUnseen) {
    ASSERT_TRUE(goOut());
    changeInForest("77");
    const QByteArray changed = get("Ekbacken/fastighet.xml");
    EXPECT_FALSE(goOut());
    EXPECT_EQ(get("Ekbacken/fastighet.xml"), changed);
    says.answer(Answer::Yes);
    EXPECT_TRUE(goOut());
    EXPECT_FALSE(get("Ekbacken/fastighet.xml").contains("changed_fields"));

    put("Ekbacken/Ekba0101.KAR", get("Ekbacken/Ekba0101.KAR") + "drawn there");
    Files::setTime(device.filePath("Ekbacken/Ekba0101.KAR"), QDateTime(QDate(2010, 1, 1), {})); // its clock is wrong
    EXPECT_FALSE(goOut());
    EXPECT_TRUE(says.last().contains("inte har hämtats hit: Ekba0101.KAR.")) << says.last().toStdString();
}

TEST_F(HandheldTest, ADamagedFileKeepsItsMarksOnTheDevice) {
    ASSERT_TRUE(goOut());
    changeInForest("77");
    put("Ekbacken/fastighet.xml", get("Ekbacken/fastighet.xml").chopped(20));
    const QByteArray cut = get("Ekbacken/fastighet.xml");
    EXPECT_FALSE(comeBack());
    EXPECT_TRUE(says.last().startsWith("Warning: Felaktig XML i fastighet.xml\r\nrad ")) << says.last().toStdString();
    EXPECT_EQ(age(), 77);
    EXPECT_EQ(get("Ekbacken/fastighet.xml"), cut);

    device.remove("Ekbacken/fastighet.xml");
    EXPECT_FALSE(comeBack());
    EXPECT_EQ(says.last(), QStringLiteral("Error: Ekbacken finns inte i handdatorn. Skicka den dit först."));
    device.removeRecursively(); // pulled
    EXPECT_FALSE(comeBack());
    EXPECT_EQ(says.last(), QStringLiteral("Error: Handdatorn svarar inte. Anslut den och försök igen."));
}

TEST_F(HandheldTest, SheetsDrawnHereSinceAreAskedFor) {
    ASSERT_TRUE(goOut());
    const QByteArray mine = Files::readAll(file("Ekba0101.KAR")).value(), stamps = get("Ekbacken/kartblad.lst");
    const QByteArray other = drawnOn(mine);
    ASSERT_NE(mine, other);
    put("Ekbacken/Ekba0101.KAR", other);
    Files::setTime(file("Ekba0101.KAR"), QDateTime::currentDateTime().addSecs(5));
    says.answer(Answer::No);
    EXPECT_TRUE(comeBack());
    EXPECT_TRUE(says.said().filter("Ekba0101.KAR").join(u' ').startsWith("Ask: Kartan har ändrats här"));
    EXPECT_EQ(Files::readAll(file("Ekba0101.KAR")), mine);
    says.clear();
    EXPECT_TRUE(comeBack()); // again
    EXPECT_FALSE(says.said().filter("Ask").isEmpty());
    EXPECT_EQ(Files::readAll(file("Ekba0101.KAR")), mine);

    Files::setTime(file("Ekba0101.KAR"), QDateTime::currentDateTime().addSecs(-5000)); // not touched since
    says.clear();
    EXPECT_TRUE(comeBack());
    EXPECT_TRUE(says.said().filter("Ask").isEmpty());
    EXPECT_EQ(Files::readAll(file("Ekba0101.KAR")), other);

    put("Ekbacken/Ekba0101.KAR", mine); // a second handheld, on which nobody has drawn
    put("Ekbacken/kartblad.lst", stamps);
    EXPECT_TRUE(comeBack());
    EXPECT_TRUE(says.said().filter("Ask").isEmpty());
    EXPECT_EQ(Files::readAll(file("Ekba0101.KAR")), other);

    put("Ekbacken/Ekba0101.KAR", mine.first(mine.size() / 2));
    EXPECT_TRUE(comeBack());
    EXPECT_EQ(Files::readAll(file("Ekba0101.KAR")), other);
    EXPECT_FALSE(says.said().filter("skadade").isEmpty());
}

TEST_F(HandheldTest, AStandThatGetsANewNumberInTheForestTakesItsMapAlong) {
    ASSERT_TRUE(goOut());
    QByteArray xml = get("Ekbacken/fastighet.xml");
    const qsizetype at = xml.indexOf(" avdnr=\"1\"");
    xml.replace(at, 10, " avdnr=\"88\" changed_fields=\"avdnr\"");
    put("Ekbacken/fastighet.xml", xml);
    stands().first();
    const StandKey old = StandKey::of(stands().row<Avd>()), now = old.with(StandKey::AVDNR, u"88");
    const auto areasOf = [&](const StandKey& key) {
        const auto areas = MapKeys::areas(plan().project());
        return std::count_if(areas.begin(), areas.end(), [&](const auto& area) { return area.key == key; });
    };
    const auto count = areasOf(old);
    ASSERT_GT(count, 0);
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_EQ(areasOf(old), 0);
    EXPECT_EQ(areasOf(now), count);
    EXPECT_TRUE(FindHelaNyckel(now.text(), plan()));
    EXPECT_EQ(get("Ekbacken/Ekba0101.KAR"), Files::readAll(file("Ekba0101.KAR")));
    says.clear();
    ASSERT_TRUE(comeBack(false));
    EXPECT_EQ(says.said().size(), 1) << says.said().join(u'|').toStdString();
    EXPECT_EQ(says.status(), QStringLiteral("0 bestånd ändrade, 0 nya, 0 borttagna"));
}

TEST_F(HandheldTest, WhatWasWrittenInTheForestFindsItsStandUnderItsNewNumber) {
    ASSERT_TRUE(goOut());
    stands().first();
    const StandKey first = StandKey::of(stands().row<Avd>());
    stands().next();
    const StandKey second = StandKey::of(stands().row<Avd>()), third = second.with(StandKey::AVDNR, u"901");
    const auto areasOf = [&](const StandKey& key) {
        const auto areas = MapKeys::areas(plan().project());
        return std::count_if(areas.begin(), areas.end(), [&](const auto& area) { return area.key == key; });
    };
    const auto ageOf = [&](const StandKey& key) {
        EXPECT_TRUE(FindHelaNyckel(key.text(), plan()));
        return int(stands().row<Avd>().ALDER);
    };
    const int other = ageOf(second);
    const auto areas = areasOf(first);
    ASSERT_TRUE(BytNycklar({{first, second}, {second, third}}, plan())) << says.last().toStdString();
    changeInForest("77");
    put("Ekbacken/Ekba0101.KAR", drawnOn(get("Ekbacken/Ekba0101.KAR")));
    says.answer(Answer::Yes); // to the map
    for (const bool changesOnly : {true, false}) {
        ASSERT_TRUE(comeBack(changesOnly)) << says.last().toStdString();
        EXPECT_EQ(ageOf(second), 77);
        EXPECT_EQ(ageOf(third), other);
        EXPECT_EQ(areasOf(second), areas);
        EXPECT_EQ(areasOf(first), 0);
    }
    EXPECT_EQ(says.said().filter("Ask").size(), 1) << says.said().join(u'|').toStdString();
}

TEST_F(HandheldTest, WhileAnotherProgramHasTheFolderNoStandChanges) {
    ASSERT_TRUE(goOut());
    changeInForest("77");
    {
        const FileSwap other(file(""));
        EXPECT_FALSE(comeBack());
        EXPECT_TRUE(says.last().contains("håller på med filerna")) << says.last().toStdString();
        EXPECT_TRUE(says.last().endsWith("Inget är ändrat.")) << says.last().toStdString();
        EXPECT_NE(age(), 77);
    }
    {
        Files::Lock colleague;
        ASSERT_EQ(colleague.take(file("Handdator~.LCK")), Files::Lock::State::Taken);
        for (const bool out : {false, true}) {
            EXPECT_FALSE(out ? goOut() : comeBack());
            EXPECT_TRUE(says.last().contains("hämtar från en handdator")) << says.last().toStdString();
        }
    }
    EXPECT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_EQ(age(), 77);
}

TEST_F(HandheldTest, AnUnpluggedDeviceLosesNoNewNumber) {
    stands().first();
    StandKey key = StandKey::of(stands().row<Avd>());
    const auto areas = [&] {
        const auto all = MapKeys::areas(plan().project());
        return std::count_if(all.begin(), all.end(), [&](const auto& area) { return area.key == key; });
    };
    const auto count = areas();
    for (const int sent : {0, 1}) {
        ASSERT_TRUE(goOut()) << says.last().toStdString();
        const QByteArray old = " avdnr=\"" + key.part(StandKey::AVDNR).toUtf8() + '"';
        key.set(StandKey::AVDNR, QString::number(88 + sent));
        put("Ekbacken/fastighet.xml",
            get("Ekbacken/fastighet.xml")
                .replace(old, " avdnr=\"" + key.part(StandKey::AVDNR).toUtf8() + "\" changed_fields=\"avdnr\""));
        fault = {.writesLeft = sent, .unplugged = true};
        EXPECT_FALSE(comeBack());
        EXPECT_EQ(says.said().filter("Den svarar inte").size(), sent); // what was sent cannot be taken back
        says.clear();
        fault = {};
        EXPECT_TRUE(comeBack()) << says.last().toStdString();
        EXPECT_EQ(areas(), count) << sent;
        EXPECT_TRUE(FindHelaNyckel(key.text(), plan()));
    }
}

TEST_F(HandheldTest, WhatIsNotThePropertysChangesNothing) {
    ASSERT_TRUE(goOut());
    changeInForest("77");
    device.remove("Ekbacken/Ekba0000");
    const auto here = all(QDir(file("")));
    const QByteArray others = get("Ekbacken/fastighet.xml").replace("objekt=\"1;0;1;", "objekt=\"1;0;7;");
    const QByteArray lastYears = get("Ekbacken/fastighet.xml").replace(" ar=\"2024\"", " ar=\"2023\"");
    for (const QByteArray& bytes :
         {QByteArray(), QByteArray("\x01\x02 slump"), others, lastYears, QByteArray("<html><p>Logga in</p></html>")}) {
        put("Ekbacken/fastighet.xml", bytes);
        EXPECT_FALSE(comeBack(false));
        EXPECT_TRUE(says.last().endsWith("Inget är ändrat.")) << says.last().toStdString();
        EXPECT_TRUE(all(QDir(file(""))) == here);
        EXPECT_EQ(get("Ekbacken/fastighet.xml"), bytes);
    }
}

TEST_F(HandheldTest, WhatWasDoneHereSinceIsReplacedOnlyAfterAQuestion) {
    const auto setAge = [&](const char* number, int years) {
        ASSERT_TRUE(LocateAvd({"1", number}, plan()));
        stands().edit();
        stands().editRow<Avd>().ALDER = qint16(years);
        stands().post();
    };
    const auto ages = [&](const char* number) {
        return LocateAvd({"1", number}, plan()) ? int(stands().row<Avd>().ALDER) : -1;
    };
    ASSERT_TRUE(goOut());
    setAge("1", 31);
    setAge("2", 32);
    ASSERT_TRUE(LocateAvd({"1", "3"}, plan()));
    stands().remove();
    changeInForest("77"); // stand 1
    const QByteArray changed = get("Ekbacken/fastighet.xml");

    ASSERT_TRUE(comeBack());
    EXPECT_TRUE(questions().contains(": 1 bestånd ändrat.")) << questions().toStdString();
    EXPECT_EQ(ages("1"), 31);
    EXPECT_TRUE(get("Ekbacken/fastighet.xml").contains("changed_fields")); // can be fetched another time
    says.clear();
    ASSERT_TRUE(comeBack(false));
    EXPECT_TRUE(questions().contains(": 2 bestånd ändrade, 1 borttaget.")) << questions().toStdString();
    EXPECT_EQ(ages("2"), 32);
    EXPECT_EQ(ages("3"), -1);

    // Another device has had the property since: nobody knows what this one got.
    put("Ekbacken/kartblad.lst", get("Ekbacken/kartblad.lst").replace("fastighet.xml;", "fastighet.xml;0"));
    put("Ekbacken/fastighet.xml", changed);
    says.clear();
    says.answer(Answer::Yes);
    ASSERT_TRUE(comeBack());
    EXPECT_TRUE(questions().contains("Det går inte att se")) << questions().toStdString();
    EXPECT_EQ(ages("1"), 77);
    EXPECT_EQ(ages("2"), 32);

    says.clear(); // changed in the forest once more, and not here
    changeInForest("78");
    ASSERT_TRUE(comeBack());
    EXPECT_EQ(questions().toStdString(), "");
    EXPECT_EQ(ages("1"), 78);
    says.answer(Answer::Yes);
    ASSERT_TRUE(comeBack(false));
    EXPECT_NE(ages("2"), 32);
    EXPECT_NE(ages("3"), -1);
}

// The first import spreads the mean over the species; the second brings one species' figure, and so all of them.
TEST_F(HandheldTest, WhatAnImportHasDoneIsNoChangeHere) {
    ASSERT_TRUE(goOut());
    const auto change = [&](const QByteArray& name, const QByteArray& value) {
        QByteArray xml = get("Ekbacken/fastighet.xml");
        const qsizetype at = xml.indexOf(' ' + name + "=\"");
        ASSERT_GE(at, 0) << name.toStdString();
        xml.replace(at, xml.indexOf('"', at + name.size() + 3) + 1 - at,
                    ' ' + name + "=\"" + value + "\" changed_fields=\"" + name + '"');
        put("Ekbacken/fastighet.xml", xml);
    };
    change("hojd", "21.7");
    ASSERT_TRUE(comeBack());
    change("tslheight1", "25");
    ASSERT_TRUE(comeBack());
    stands().first();
    EXPECT_EQ(stands().row<Avd>().HTSL[0], 250);
    EXPECT_EQ(says.said().filter("Ask: ").join(u'|').toStdString(), "");
}

TEST_F(HandheldTest, OfTwoNewStandsWithOneNumberTheChosenOneIsThere) {
    const StandKey first = keyOf({"1", "1"}, plan());
    ASSERT_TRUE(BytNycklar({{first, first.with(StandKey::TRAKT, u"A7")}}, plan()));
    ASSERT_TRUE(goOut());
    addInForest("901", "55"); // of that trakt, too
    stands().last();
    const qint64 count = plan().AvdAntal();
    addHere("901", 9, "Skrivbordet");
    for (const bool theirs : {false, false, true}) { // asked for until the handheld's is taken
        says.clear();
        if (theirs)
            says.answer(Answer::Yes);
        ASSERT_TRUE(comeBack()) << says.last().toStdString();
        EXPECT_TRUE(questions().contains(": 1 nytt med samma nummer som ett nytt i handdatorn."));
        EXPECT_EQ(of("901").trimmed(), theirs ? "55" : "9 Skrivbordet"); // one or the other, no mixture
        EXPECT_EQ(plan().AvdAntal(), count + 1);
    }
    says.clear();
    ASSERT_TRUE(comeBack());
    EXPECT_EQ(questions(), "");
}

TEST_F(HandheldTest, ANumberThatIsUsedAgainBringsNothingToTheNewStand) {
    ASSERT_TRUE(goOut());
    changeInForest("77"); // 1/1
    const QString key = keyOf({"1", "1"}, plan()).text();
    ASSERT_TRUE(RaderaBestand({key}, plan()));
    addHere("1", 9, "Ny");
    for (const bool changesOnly : {true, false}) {
        says.clear();
        EXPECT_FALSE(comeBack(changesOnly));
        EXPECT_TRUE(says.said().join(u'|').contains("Bestånd 1 i skifte 1 är borttaget här"))
            << says.said().join(u'|').toStdString();
        EXPECT_EQ(of("1"), "9 Ny");
    }
    // While nobody has the number, the deleted one may come back, and is what the handheld means from then on.
    ASSERT_TRUE(RaderaBestand({key}, plan()));
    says.clear();
    says.answer(Answer::Yes);
    ASSERT_TRUE(comeBack()) << says.said().join(u'|').toStdString();
    EXPECT_TRUE(questions().contains(": 1 borttaget."));
    EXPECT_TRUE(of("1").startsWith("77"));
    changeInForest("78");
    ASSERT_TRUE(comeBack()) << says.said().join(u'|').toStdString();
    EXPECT_TRUE(of("1").startsWith("78"));
}

TEST_F(HandheldTest, AStandThatIsDeletedInAnotherPlanYearGetsItsNotesInThisOne) {
    ASSERT_TRUE(goOut());
    ASSERT_TRUE(Files::copy(stands().path(), file("AV22031.btr")));
    ASSERT_TRUE(plan().OppnaAllaReg(home->path(), "Ekbacken", "2031")) << says.last().toStdString();
    ASSERT_TRUE(RaderaBestand({keyOf({"1", "1"}, plan()).text()}, plan()));
    ASSERT_TRUE(plan().OppnaAllaReg(home->path(), "Ekbacken", "2024")) << says.last().toStdString();
    changeInForest("77");
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_TRUE(of("1").startsWith("77"));
}

TEST_F(HandheldTest, ANewStandFromTheForestKeepsANumberThatADeskStandHasLeft) {
    ASSERT_TRUE(goOut());
    addHere("901", 9, "Skrivbordet");
    ASSERT_TRUE(BytNycklar({{keyOf({"1", "901"}, plan()), keyOf({"1", "950"}, plan())}}, plan()));
    addInForest("901", "55");
    for (const char* age : {"55", "56"}) {
        ASSERT_TRUE(comeBack()) << says.said().join(u'|').toStdString();
        EXPECT_EQ(questions(), "");
        EXPECT_EQ(of("901").trimmed(), age);
        EXPECT_EQ(of("950"), "9 Skrivbordet");
        QByteArray xml = get("Ekbacken/fastighet.xml");
        const qsizetype at = xml.lastIndexOf("<bestand ", xml.indexOf(";1;901;0;0;"));
        put("Ekbacken/fastighet.xml",
            xml.insert(at + 9, "changed_fields=\"alder\" ").replace(" alder=\"55\"", " alder=\"56\""));
    }
}

TEST_F(HandheldTest, ANewStandThatGotAnotherNumberInTheForestIsOneStand) {
    ASSERT_TRUE(goOut());
    addInForest("901", "55");
    drawInForest(keyOf({"1", "1"}, plan()).with(StandKey::AVDNR, u"901"));
    put("Ekbacken/fastighet.xml", get("Ekbacken/fastighet.xml")
                                      .replace("avdnr=\"901\"", "avdnr=\"902\"")
                                      .replace("changed_fields=\"alder\"", "changed_fields=\"alder,avdnr\""));
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    const qint64 count = plan().AvdAntal();
    put("Ekbacken/fastighet.xml",
        get("Ekbacken/fastighet.xml").replace("alder=\"55\"", "alder=\"56\" changed_fields=\"alder\""));
    says.clear();
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_EQ(questions(), "");
    EXPECT_EQ(of("902").trimmed(), "56");
    EXPECT_EQ(plan().AvdAntal(), count);
    const auto areas = MapKeys::areas(plan().project());
    const auto isIts = [&](const MapKeys::Area& area) { return area.key == keyOf({"1", "902"}, plan()); };
    EXPECT_EQ(std::count_if(areas.begin(), areas.end(), isIts), 1);
}

TEST_F(HandheldTest, TwoHandheldsComeHomeOneAfterTheOther) {
    ASSERT_TRUE(goOut());
    const QString there = device.filePath("Ekbacken"), other = home->filePath("andra");
    ASSERT_TRUE(Files::copyInto(there, other));
    const auto takeOther = [&] { return Files::emptyFolder(there) && Files::copyInto(other, there); };
    addInForest("901", "55");
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    ASSERT_TRUE(takeOther());
    changeInForest("77");
    says.clear();
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_EQ(questions(), "") << "what the first one brought is in other stands";
    EXPECT_EQ(age(), 77);

    ASSERT_TRUE(takeOther());
    addInForest("901", "56");
    says.clear();
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_TRUE(questions().contains(": 1 nytt med samma nummer som ett nytt i handdatorn."))
        << questions().toStdString();
    EXPECT_TRUE(of("901").startsWith("55"));
}

TEST_F(HandheldTest, APropertyOfTheSameNameIsNoticed) {
    ASSERT_TRUE(goOut());
    changeInForest("77");
    const QString other = home->filePath("Annan/Ekbacken");
    ASSERT_TRUE(Files::makeFolder(other));
    put("Ekbacken/kartblad.lst", get("Ekbacken/kartblad.lst").replace(file("").toLatin1(), other.toLatin1()));
    for (const bool out : {false, true}) {
        says.clear();
        EXPECT_FALSE(out ? goOut() : comeBack());
        EXPECT_TRUE(questions().contains(other)) << questions().toStdString();
    }
    EXPECT_NE(age(), 77);
    says.answer(Answer::Yes); // it is a copy of this one
    for (const bool again : {false, true}) {
        says.clear();
        EXPECT_TRUE(comeBack()) << says.last().toStdString();
        EXPECT_EQ(questions().isEmpty(), again);
    }
    EXPECT_EQ(age(), 77);

    const QString link = home->filePath("Planer"); // the same folder
    ASSERT_TRUE(QFile::link(home->path(), link));
    for (const QString& before : {link + "/Ekbacken", home->filePath("Borta/Ekbacken")}) {
        put("Ekbacken/kartblad.lst", get("Ekbacken/kartblad.lst").replace(file("").toLatin1(), before.toLatin1()));
        says.clear();
        EXPECT_TRUE(comeBack()) << says.last().toStdString();
        EXPECT_EQ(questions(), "");
    }
}

TEST_F(HandheldTest, ARestoredPlanThatHasOlderNumbersIsNoticed) {
    const StandKey first = keyOf({"1", "1"}, plan()), second = keyOf({"1", "2"}, plan());
    ASSERT_TRUE(BytNycklar({{first, second}, {second, first}}, plan()));
    ASSERT_TRUE(goOut());
    changeInForest("77");
    ASSERT_TRUE(BytNycklar({{first, second}, {second, first}}, plan()));
    ASSERT_TRUE(Files::remove(file("NYNUMMER.btr"))); // as it was before
    EXPECT_FALSE(comeBack());
    EXPECT_TRUE(questions().contains("säkerhetskopia")) << questions().toStdString();
    EXPECT_NE(age(), 77);
}

// Whatever has become of the list on the device: its stands have the numbers that they were sent with.
TEST_F(HandheldTest, WithoutItsListADeviceHasTheNumbersOfTheLastSending) {
    const StandKey first = keyOf({"1", "1"}, plan()), second = keyOf({"1", "2"}, plan());
    ASSERT_TRUE(BytNycklar({{first, second}, {second, first}}, plan()));
    ASSERT_TRUE(goOut());
    changeInForest("77");
    put("Ekbacken/kartblad.lst", "");
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_EQ(questions(), "");
    EXPECT_EQ(age(), 77);
}

TEST_F(HandheldTest, AnAreaOfTheForestsMapNeverGoesToAStandThatGotItsNumberSince) {
    ASSERT_TRUE(goOut());
    QByteArray xml = get("Ekbacken/fastighet.xml");
    put("Ekbacken/fastighet.xml",
        xml.insert(xml.lastIndexOf("<bestand ", xml.indexOf(";1;2;0;0;")) + 9, "_deleted_=\"1\" "));
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    const StandKey second = keyOf({"1", "2"}, plan());
    const auto areas = [&] {
        const auto all = MapKeys::areas(plan().project());
        return std::count_if(all.begin(), all.end(), [&](const MapKeys::Area& area) { return area.key == second; });
    };
    addHere("2", 9, "Ny");
    ASSERT_TRUE(BytNycklar({{second, keyOf({"1", "902"}, plan())}, {keyOf({"1", "3"}, plan()), second}}, plan()));
    const auto count = areas();
    put("Ekbacken/Ekba0101.KAR", drawnOn(get("Ekbacken/Ekba0101.KAR")));
    says.answer(Answer::Yes);
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_EQ(areas(), count);
}

TEST_F(HandheldTest, AMapFromTheForestFollowsNewNumbersOfStandsThatWereNotSent) {
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).AVDNR.text().trimmed() == u"1"; });
    stands().setFiltered(true);
    ASSERT_TRUE(goOut()) << says.last().toStdString();
    stands().setFiltered(false);
    const StandKey third = keyOf({"1", "3"}, plan()), fifth = keyOf({"1", "5"}, plan());
    const auto areasOf = [&](const StandKey& key) {
        std::vector<int> codes;
        for (const MapKeys::Area& area : MapKeys::areas(plan().project()))
            if (area.key == key)
                codes.push_back(area.areaCode);
        return codes;
    };
    ASSERT_TRUE(BytNycklar({{third, fifth}, {fifth, third}}, plan()));
    const auto ofThird = areasOf(third), ofFifth = areasOf(fifth);
    ASSERT_NE(ofThird, ofFifth);
    put("Ekbacken/Ekba0101.KAR", drawnOn(get("Ekbacken/Ekba0101.KAR")));
    says.answer(Answer::Yes);
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_EQ(areasOf(third), ofThird);
    EXPECT_EQ(areasOf(fifth), ofFifth);
}

// "Uppdatera arealer" would give the older stand its land.
TEST_F(HandheldTest, AnAreaOfANewStandDoesNotGoToAnOlderOneThatWasNotSent) {
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).AVDNR.text().trimmed() == u"1"; });
    stands().setFiltered(true);
    ASSERT_TRUE(goOut()) << says.last().toStdString();
    stands().setFiltered(false);
    const StandKey second = keyOf({"1", "2"}, plan());
    const auto areas = [&] {
        const auto all = MapKeys::areas(plan().project());
        return std::count_if(all.begin(), all.end(), [&](const MapKeys::Area& area) { return area.key == second; });
    };
    const auto count = areas();
    addInForest("2", "55");
    drawInForest(second);
    EXPECT_FALSE(comeBack());
    EXPECT_EQ(areas(), count);
}

// It was sent under another number, or not at all.
TEST_F(HandheldTest, ANewStandFromTheForestNeverTakesTheNumberOfAnOlderOne) {
    for (const bool isSelection : {false, true}) {
        says.clear();
        const QString number = isSelection ? "2" : "901";
        if (isSelection) {
            stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).AVDNR.text().trimmed() == u"1"; });
            stands().setFiltered(true);
        }
        says.answer(Answer::Yes); // what the first round has left there
        ASSERT_TRUE(goOut()) << says.last().toStdString();
        stands().setFiltered(false);
        if (!isSelection) {
            ASSERT_TRUE(BytNycklar({{keyOf({"1", "3"}, plan()), keyOf({"1", "901"}, plan())}}, plan()));
        }
        const QString older = of(number);
        const qint64 count = plan().AvdAntal();
        addInForest(number.toLatin1(), "55");
        for (const bool changesOnly : {true, false}) {
            says.clear();
            says.answer(Answer::Yes);
            EXPECT_FALSE(comeBack(changesOnly));
            EXPECT_TRUE(says.said().join(u'|').contains("Bestånd " + number + " i skifte 1 är nytt i handdatorn"))
                << says.said().join(u'|').toStdString();
            EXPECT_EQ(of(number), older);
            EXPECT_EQ(plan().AvdAntal(), count);
        }
        ASSERT_TRUE(BytNycklar({{keyOf({"1", number}, plan()), keyOf({"1", "95" + number}, plan())}}, plan()));
        says.clear();
        ASSERT_TRUE(comeBack()) << says.said().join(u'|').toStdString();
        EXPECT_EQ(questions(), "");
        EXPECT_TRUE(of(number).startsWith("55"));
        EXPECT_EQ(of("95" + number), older);
    }
}

TEST_F(HandheldTest, ABrokenSendingIsKnownAndMendedByTheNext) {
    ASSERT_TRUE(goOut());
    stands().first();
    stands().edit();
    stands().editRow<Avd>().ALDER = 12;
    stands().post();
    fault = {.writesLeft = 1, .unplugged = true};
    EXPECT_FALSE(goOut());
    fault = {};
    put("Ekbacken/fastighet.$$$~TMP", "half");
    EXPECT_FALSE(comeBack());
    EXPECT_TRUE(says.last().startsWith("Ask: Den senaste sändningen")) << says.last().toStdString();
    ASSERT_TRUE(goOut());
    EXPECT_TRUE(says.last().endsWith("Nu är allt på plats.")) << says.last().toStdString();
    EXPECT_FALSE(device.exists("Ekbacken/fastighet.$$$~TMP"));
    says.clear();
    EXPECT_TRUE(comeBack());
    EXPECT_EQ(says.said().filter("Ask: ").size(), 0);
}

TEST_F(HandheldTest, ASelectionIsNamedAsSuch) {
    stands().setFilter([](QByteArrayView record) { return rowOf<Avd>(record).ALDER > 100; });
    stands().setFiltered(true);
    ASSERT_TRUE(goOut());
    EXPECT_TRUE(says.last().endsWith(" av 40 bestånd (urvalet).")) << says.last().toStdString();
}

TEST_F(HandheldTest, ANewCardOrPhoneGetsItsMapFolder) {
    Settings::setFile(settingsFolder.filePath("settings.ini"));
    const QString card = home->filePath("kort"), phone = home->filePath("telefon");
    ASSERT_TRUE(Files::makeFolder(card + "/Ritvy") && Files::makeFolder(phone));
    const auto drive = openDrive(card, "Kort");
    EXPECT_FALSE(drive->FindDeviceFolders()); // no folder is wanted, and no file pointed at
    says.answer(Answer::Yes);
    ASSERT_TRUE(drive->FindDeviceFolders()) << says.last().toStdString();
    EXPECT_EQ(Files::readAll(card + "/Ritvy/kartor.lst"), QByteArray());
    EXPECT_EQ(mapListOn(card), card + "/Ritvy/kartor.lst");

    Settings::setText(Settings::root + "\\Portabla enheter", "Telefon", phone);
    EXPECT_FALSE(openPortable("folder:Telefon", "Telefon"));
    EXPECT_TRUE(says.last().startsWith("Ask: Ritvy not found on Telefon")) << says.last().toStdString();
    says.answer(Answer::Yes);
    const auto portable = openPortable("folder:Telefon", "Telefon");
    ASSERT_TRUE(portable) << says.last().toStdString();
    EXPECT_TRUE(PPC::Export(*portable, plan())) << says.last().toStdString();
    EXPECT_TRUE(QFile::exists(phone + "/Ritvy/Ekbacken/kartblad.lst"));

    QDir(card).removeRecursively(); // pulled
    EXPECT_FALSE(drive->FindDeviceFolders());
    EXPECT_EQ(says.last(), "Error: Kort svarar inte. Anslut enheten och försök igen.");
}

TEST_F(HandheldTest, APropertyFromElsewhereWithALinkInItEmptiesNoFolderOfTheUsers) {
    const QString mine = home->filePath("Mina/brev.txt");
    ASSERT_TRUE(Files::makeFolder(QFileInfo(mine).path()) && Files::writeAll(mine, "kära"));
    ASSERT_TRUE(QFile::link(home->filePath("Mina"), file("Handdator~")));
    ASSERT_TRUE(goOut()) << says.last().toStdString();
    changeInForest("41");
    EXPECT_TRUE(comeBack()) << says.last().toStdString();
    EXPECT_TRUE(QFile::exists(mine));
}

// The second property of a project in a folder of its own, with a number and a year of its own.
TEST_F(HandheldTest, AnyPropertyTravels) {
    const QString projects = home->filePath("Planer");
    for (const char* name : {"Norra", "Södra"}) {
        QString why;
        ASSERT_TRUE(PropertyMaker::create({.projectFolder = projects, .name = name, .year = 2025}, &why))
            << why.toStdString();
    }
    PlanApp::giveBack(PlanApp::current());
    activeProject() = {.programFolder = home->path(), .projectFolder = projects, .property = "Södra", .year = "2025"};
    PlanSession& session = PlanApp::take();
    ASSERT_TRUE(session.data.OppnaAllaReg(projects, "Södra", "2025")) << says.last().toStdString();
    session.project = activeProject();
    ASSERT_TRUE(InfogaAvd({"1", "1"}, plan())) << says.last().toStdString();
    stands().edit();
    stands().editRow<Avd>().ALDER = 40;
    stands().post();

    ASSERT_TRUE(goOut()) << says.last().toStdString();
    QByteArray xml = get("Södra/fastighet.xml");
    ASSERT_TRUE(xml.contains("alder=\"40\""));
    put("Södra/fastighet.xml", xml.replace("alder=\"40\"", "alder=\"41\" changed_fields=\"alder\""));
    says.clear();
    ASSERT_TRUE(comeBack()) << says.last().toStdString();
    ASSERT_TRUE(LocateAvd({"1", "1"}, plan()));
    EXPECT_EQ(stands().row<Avd>().ALDER, 41);
    EXPECT_EQ(says.said().filter("Ask: ").size(), 0);
}
