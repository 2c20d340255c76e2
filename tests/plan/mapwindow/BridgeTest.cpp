#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivDef.h"
#include "maplib/definitions/SheetIndex.h"
#include "maplib/state/RivData.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/NewProperty.h"
#include "plan/mapwindow/bridge/ImpExpMap.h"
#include "plan/mapwindow/bridge/SkapaNyKarta.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "tests/support/InWindow.h"
#include "tests/support/TestSupport.h"

#include <QElapsedTimer>
#include <QLineEdit>
#include <QProcess>
#include <QSignalSpy>
#include <gtest/gtest.h>

namespace {

class Bridge : public testing::Test {
protected:
    Bridge() {
        // The copy has no programs.
        CIni map(path(QStringLiteral("impexp.map")));
        map.setValue(QStringLiteral("common"), QStringLiteral("rivycmd"),
                     TestSupport::installationFolder() + QStringLiteral("/rivycmd"));
    }
    QString path(const QString& name) const { return home_->filePath(name); }
    void script(const QString& name, const QString& command, const QString& number = QStringLiteral("1")) {
        CIni map(path(QStringLiteral("impexp.map")));
        map.setValue(name, number, command);
    }
    TActProjPara property(const QString& project, const QString& name) const {
        return {home_->path(), project, name, QStringLiteral("0101"), QStringLiteral("2025")};
    }
    std::unique_ptr<QTemporaryDir> home_ = TestSupport::copyOfInstallation();
    ScriptedMessages said_;
};

using Words = QStringList;

} // namespace

TEST_F(Bridge, ANameStaysOneWordWhateverItHolds) {
    const QString name = QStringLiteral("Å & \"Äng\" 50%INS%");
    script(QStringLiteral("A.INS"),
           QStringLiteral("%RIVYCMD% K_A \"två ord\" %fastighetsnamn% x%väst%y %QUERYFILE;Öppna en "
                          "fil;.shp;Shape|*.shp% %borta%"));
    ImpExpMap map(QStringLiteral("A.INS"), property(home_->path(), name), QStringLiteral("väst=13,\"öst=1 4\""));
    said_.input(QStringLiteral("/a b/c;d.shp"));
    ASSERT_TRUE(map.ask());
    const auto commands = map.commands();
    ASSERT_EQ(commands.size(), 1u);
    EXPECT_EQ(commands[0].program, TestSupport::installationFolder() + QStringLiteral("/rivycmd"));
    EXPECT_EQ(commands[0].arguments, (Words{"K_A", "två ord", name, "x13y", "/a b/c;d.shp", "%borta%"}));
}

TEST_F(Bridge, TheBatchFileIsARecordOfTheCommands) {
    TActProjPara here = property(QStringLiteral("/Mina projekt"), QStringLiteral("Ek"));
    const ImpExpMap map(QStringLiteral("B.INS"), here, QStringLiteral("\"namn=a b\""));
    const struct {
        const char *text, *expanded;
    } cases[] = {{"copy x%FASTIGHET%\\*.shp ut", "copy \"x/Mina projekt/Ek\\*.shp\" ut"},
                 {"copy \"%PROJEKT%\" %PROJEKT%", "copy \"/Mina projekt\" \"/Mina projekt\""},
                 {"rem %namn% %INS%", "rem a b B.INS"},
                 {"100 % av %%", "100 % av %%"}};
    for (const auto& [text, expanded] : cases)
        EXPECT_EQ(map.ExpandMacros(QString::fromUtf8(text), true), QString::fromUtf8(expanded));
    const QStringList batch = map.batch();
    ASSERT_EQ(batch.size(), 2);
    EXPECT_EQ(batch[0], QStringLiteral("CD \"%1\"").arg(home_->path()));
    EXPECT_EQ(batch[1], QStringLiteral("echo Done >\"%1/impexp.flg\"").arg(home_->path()));
}

TEST_F(Bridge, WhoChoosesNoFileStartsNoJob) {
    script(QStringLiteral("O_A.INS"), QStringLiteral("touch %PROGRAM%/startad %QUERYFILE;Öppna;.shp;*.shp%"));
    EXPECT_FALSE(
        rivysupport::RunScript(QStringLiteral("O_A.INS"), {}, property(home_->path(), QStringLiteral("Ekbacken"))));
    EXPECT_TRUE(Paths::fileExists(path(QStringLiteral("rivycmd.bat"))));
    EXPECT_FALSE(Paths::fileExists(path(QStringLiteral("startad"))));
}

TEST_F(Bridge, SaysWhatHinderedAJob) {
    const TActProjPara here = property(home_->path(), QStringLiteral("Ekbacken"));
    EXPECT_FALSE(rivysupport::RunImportScript(QStringLiteral("O_BORTA.ins"), here));
    EXPECT_TRUE(said_.last().contains(QStringLiteral("O_BORTA.ins"))) << said_.last().toStdString();
    EXPECT_FALSE(rivysupport::RunScript(QStringLiteral("X.INS"), {}, here));
    EXPECT_TRUE(said_.last().contains(QStringLiteral("[X.INS]"))) << said_.last().toStdString();
    script(QStringLiteral("X.INS"), QStringLiteral("%RIVYCMD% K_SAKNAS"));
    EXPECT_FALSE(rivysupport::RunScript(QStringLiteral("X.INS"), {}, here));
    EXPECT_TRUE(said_.last().contains(QStringLiteral("K_SAKNAS.ins does not exists."))) << said_.last().toStdString();
    script(QStringLiteral("X.INS"), QStringLiteral("%PROGRAM%\\borta.exe"));
    EXPECT_FALSE(rivysupport::RunScript(QStringLiteral("X.INS"), {}, here));
    EXPECT_TRUE(said_.last().contains(QStringLiteral("borta"))) << said_.last().toStdString();
}

TEST_F(Bridge, AJobKeepsItsMapWhenAnotherWindowOpensOne) {
    const TActProjPara here = property(home_->path(), QStringLiteral("Ekbacken"));
    ASSERT_TRUE(rivysupport::WriteStartIni(QStringLiteral("Annan"), here, path(QStringLiteral("annan.ini"))));
    script(QStringLiteral("X.INS"), QStringLiteral("cp %PROGRAM%/annan.ini %PROGRAM%/RIVYSTAR.INI"));
    script(QStringLiteral("X.INS"), QStringLiteral("%RIVYCMD% K_RAKNA"), QStringLiteral("2"));
    EXPECT_TRUE(rivysupport::RunScript(QStringLiteral("X.INS"), {}, here)) << said_.last().toStdString();
    EXPECT_EQ(Paths::find(home_->path(), QStringLiteral("RIVYSTAR*")).size(), 1);
}

TEST_F(Bridge, AJobThatHangsIsStopped) {
    said_.cancelAfter(2);
    const MapJob::Result result = MapJob().run({{QStringLiteral("sleep"), {QStringLiteral("600")}},
                                                {QStringLiteral("touch"), {path(QStringLiteral("sedan"))}}},
                                               home_->path(), QStringLiteral("Sover"));
    EXPECT_TRUE(result.stopped);
    EXPECT_FALSE(result.done());
    EXPECT_FALSE(Paths::fileExists(path(QStringLiteral("sedan"))));
}

TEST_F(Bridge, ANewPropertyGetsAMapWhereverItsProjectLies) {
    for (const QString& project : {home_->path(), path(QStringLiteral("Norra skogen"))}) {
        QString error;
        const QString name = QStringLiteral("N. Åsen 2:7 m.fl. (50%)");
        ASSERT_TRUE(PropertyMaker::create({.projectFolder = project, .name = name, .year = 2025, .county = 1}, &error))
            << error.toStdString();
        const TActProjPara made = property(project, PropertyMaker::folderName(name));
        ASSERT_FALSE(MapKeys::hasMap(made));
        said_.answer(Answer::Yes);
        inWindow([](QDialog& window) {
            const auto edit = [&](const char* name) { return window.findChild<QLineEdit*>(QString::fromLatin1(name)); };
            edit("ewest")->setText(QStringLiteral("1450"));
            edit("esouth")->setText(QStringLiteral("6344"));
            window.accept(); // not yet
            EXPECT_TRUE(window.isVisible());
            Q_EMIT edit("ewest")->editingFinished();
            Q_EMIT edit("esouth")->editingFinished();
            EXPECT_EQ(edit("eeast")->text() + edit("enorth")->text(), QStringLiteral("14556349"));
            window.accept();
        });
        EXPECT_TRUE(SkapaNyKarta::offerMap(made)) << said_.last().toStdString();
        EXPECT_TRUE(MapKeys::hasMap(made));
    }
}

// Made by another user, whose program folder this one does not see.
TEST_F(Bridge, AProjectOfAnotherInstallationHasItsExports) {
    const QString project = path(QStringLiteral("Planer"));
    QString error;
    ASSERT_TRUE(PropertyMaker::createProject(project, &error)) << error.toStdString();
    const QString file = project + QStringLiteral("/RIVDEF.DAT");
    auto def = *RivDefFile::read(*Files::readAll(file));
    def.projects = {QStringLiteral("."), QStringLiteral("/home/anna/gransyn")};
    ASSERT_TRUE(Files::writeAll(file, def.write()));
    ASSERT_TRUE(Files::rename(path(QStringLiteral("Ekbacken")), project + QStringLiteral("/Ekbacken")));
    EXPECT_TRUE(
        rivysupport::RunImportScript(QStringLiteral("E_Mapinfo.ins"), property(project, QStringLiteral("Ekbacken"))))
        << said_.last().toStdString();
    EXPECT_FALSE(Paths::find(project + QStringLiteral("/EXPOFILE/Ekbacken"), QStringLiteral("avd.mid")).isEmpty());
}

// Whose west side is one of the grid that maps have today lies there. While it holds nothing it can be made anew.
TEST_F(Bridge, AMapsGridFollowsFromItsPlace) {
    QString error;
    const QString project = path(QStringLiteral("Norra skogen"));
    for (const char* name : {"Ett", "Två"})
        ASSERT_TRUE(PropertyMaker::create(
            {.projectFolder = project, .name = QString::fromUtf8(name), .year = 2025, .county = 1}, &error))
            << error.toStdString();
    const TActProjPara made = property(project, QStringLiteral("Två"));
    const auto place = [](int west) {
        return [west](QDialog& window) {
            window.findChild<QLineEdit*>(QStringLiteral("ewest"))->setText(QString::number(west));
            window.findChild<QLineEdit*>(QStringLiteral("eeast"))->setText(QString::number(west + 5));
            window.findChild<QLineEdit*>(QStringLiteral("esouth"))->setText(QStringLiteral("6360"));
            window.findChild<QLineEdit*>(QStringLiteral("enorth"))->setText(QStringLiteral("6365"));
            window.accept();
        };
    };
    const auto falseEasting = [&] {
        MapState map;
        EXPECT_TRUE(SheetIndex::read(
            Files::readAll(DefFiler::SheetIndexPath(made.projectFolder, made.property)).value_or(QByteArray()), map));
        return map.projection.falseEasting;
    };
    said_.answer(Answer::Yes);
    inWindow(place(1500));
    ASSERT_TRUE(SkapaNyKarta::offerMap(made)) << said_.last().toStdString();
    EXPECT_EQ(falseEasting(), 1500000);
    said_.answer(Answer::Yes);
    inWindow([&](QDialog& window) {
        for (const auto& [name, km] : {std::pair("ewest", 500), {"eeast", 6360}, {"esouth", 505}, {"enorth", 6365}})
            window.findChild<QLineEdit*>(QLatin1String(name))->setText(QString::number(km));
        window.accept();
        EXPECT_TRUE(window.isVisible()); // 5860 km wide: not without a yes
        place(500)(window);
    });
    SkapaNyKarta::makeAnew(made);
    EXPECT_EQ(falseEasting(), 500000) << said_.last().toStdString();

    // What a colleague has drawn in that grid comes in, and its areas get stands' keys: the free numbers from the
    // north.
    const QString areas = path(QStringLiteral("bestånd.shp")), drawn = path(QStringLiteral("bestånd.json"));
    QStringList features;
    for (const int north : {6361000, 6362000, 6361500})
        features +=
            QStringLiteral("{\"type\":\"Feature\",\"properties\":{\"id\":null},\"geometry\":{\"type\":\"Polygon\","
                           "\"coordinates\":[[[501000,%1],[501000,%2],[501200,%2],[501000,%1]]]}}")
                .arg(north)
                .arg(north + 200);
    ASSERT_TRUE(Files::writeAll(
        drawn, ("{\"type\":\"FeatureCollection\",\"features\":[" + features.join(u',') + "]}").toUtf8()));
    ASSERT_EQ(QProcess::execute(QStringLiteral("ogr2ogr"), {"-a_srs", "EPSG:3006", areas, drawn}), 0);
    said_.input(areas);
    EXPECT_TRUE(rivysupport::RunImportScript(QStringLiteral("O_SHAPE_LINES.ins"), made)) << said_.last().toStdString();
    StandKey key(QStringLiteral("   1           0        2      0     1             4 0 0   0   0"));
    const QString head = key.propertyHead();
    EXPECT_EQ(MapKeys::looseAreas(made, head), 3);
    constexpr int plain = 42;
    MapKeys::tieLooseAreas(
        made, head, [&] { return key.set(StandKey::AVDNR, QString::number(key.number(StandKey::AVDNR) + 1)); }, plain);
    EXPECT_EQ(MapKeys::looseAreas(made, head), 0);
    QStringList numbers;
    for (const MapKeys::Area& area : MapKeys::areas(made)) {
        numbers += area.key.part(StandKey::AVDNR);
        EXPECT_EQ(area.areaCode, plain);
    }
    numbers.sort();
    EXPECT_EQ(numbers, (Words{"5", "6", "7"}));
    // Another property's keys are none of ours.
    EXPECT_EQ(MapKeys::looseAreas(made, QString(head).replace(u'2', u'3')), 3);

    // A second sheet is not looked at when the property's stands lie on the first, and the map stays as it is.
    MapState map;
    const QString index = DefFiler::SheetIndexPath(made.projectFolder, made.property);
    ASSERT_TRUE(SheetIndex::read(*Files::readAll(index), map));
    map.sheet(1, 2) = map.sheet(1, 1);
    ASSERT_TRUE(Files::writeAll(index, SheetIndex::write(map)));
    const QString first = Paths::resolve(FastighetsFil(QStringLiteral("Två0101.KAR"), made));
    ASSERT_TRUE(Files::copy(first, QString(first).replace(QStringLiteral("0101"), QStringLiteral("0102"))));
    EXPECT_EQ(MapKeys::looseElsewhere(made, QString(head).replace(u'2', u'3')), Words{"0102"});
    EXPECT_EQ(MapKeys::looseElsewhere(made, head), Words());
    SkapaNyKarta::makeAnew(made);
    EXPECT_TRUE(said_.last().contains(QStringLiteral("0101, 0102"))) << said_.last().toStdString();
}

TEST_F(Bridge, ADefinitionsFileGetsItsFolder) {
    const QString file = path(QStringLiteral("RIVDEF.DAT")), folder = QStringLiteral("/annan mapp");
    const QByteArray before = *Files::readAll(file);
    EXPECT_TRUE(rivysupport::SetDefDatFolder(file, home_->path()));
    EXPECT_EQ(*Files::readAll(file), before); // "." is that folder
    auto def = *RivDefFile::read(before);
    const struct {
        QStringList projects, after;
    } cases[] = {{{}, {folder}}, {{"/a"}, {folder}}, {{"/a", "/b", "/c"}, {folder, folder, "/c"}}};
    for (const auto& [projects, after] : cases) {
        def.projects = projects;
        ASSERT_TRUE(Files::writeAll(file, def.write()));
        EXPECT_TRUE(rivysupport::SetDefDatFolder(file, folder));
        EXPECT_EQ(*Files::readAll(path(QStringLiteral("RIVDEF.bak"))), def.write());
        def.projects = after;
        EXPECT_EQ(*Files::readAll(file), def.write());
    }
    EXPECT_FALSE(rivysupport::SetDefDatFolder(file, QString(300, u'a')));
    EXPECT_EQ(*Files::readAll(file), def.write());
    ASSERT_TRUE(Files::writeAll(file, def.write().first(30)));
    EXPECT_FALSE(rivysupport::SetDefDatFolder(file, folder));
}
