// The program with the sample property and its map open side by side.
#include "common/records/Avd.h"
#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/MapHistory.h"
#include "maplib/store/SheetFile.h"
#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/MapKeys.h"
#include "plan/data/property/OtherYears.h"
#include "plan/data/property/StandRows.h"
#include "plan/data/property/Stands.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/edit/ToolState.h"
#include "plan/mapedit/windows/FrmAttri.h"
#include "plan/mapwindow/bridge/rivysupport.h"
#include "plan/mapwindow/forest/ArealBerakning.h"
#include "plan/mapwindow/forest/ForestMap.h"
#include "plan/mapwindow/forest/MapExport.h"
#include "plan/mapwindow/forest/SkogInfo.h"
#include "plan/mapwindow/forest/StandAreaWalk.h"
#include "plan/mapwindow/forest/StandNumbers.h"
#include "plan/mapwindow/forest/viewsko.h"
#include "plan/mapwindow/theme/FrmTemaK.h"
#include "plan/mapwindow/window/LineEnds.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Files.h"
#include "platform/base/Ini.h"
#include "platform/base/Messages.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "platform/registers/Db3.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/widgets/TableNavigator.h"
#include "tests/kvstod2/PcSkog.h"
#include "tests/maplib/store/AddObject.h"
#include "tests/support/InWindow.h"
#include "tests/support/OwnProperty.h"
#include "tests/support/TestSupport.h"

#include <QCheckBox>
#include <QDir>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QTest>
#include <gtest/gtest.h>

void add_stands_commands();
void add_mapwindow_commands();

namespace {

// The support library has settings of its own and reads their place once.
const QTemporaryDir settingsFolder;
const QString settingsFile = settingsFolder.filePath("settings.ini");
const bool named = qputenv("GRANSYN_SETTINGS", settingsFile.toUtf8());

class Forest : public testing::Test {
protected:
    void SetUp() override {
        home = TestSupport::copyOfInstallation();
        activeProject() = property();
        MainCommands::clear();
        mainHooks() = {};
        add_stands_commands();
        add_mapwindow_commands();
        main = std::make_unique<TMainForm>();
        main->show();
        main->openProperty(activeProject());
        ASSERT_TRUE(AktuelltAvdFonster()) << user.said().join('\n').toStdString();
        ASSERT_TRUE(viewsko::OpenSkogKarta()) << user.said().join('\n').toStdString();
        map = viewsko::window();
        map->resize(900, 700);
        map->showWholeInWindow();
        user.clear();
    }
    void TearDown() override {
        if (mapStore().changed)
            user.answer(Answer::No);
        ViewMain::CloseMapWindow();
        delete ViewMain::window();
        main.reset();
        installStandMap(nullptr);
        mainHooks() = {};
        MainCommands::clear();
    }
    virtual TActProjPara property() {
        return {home->path(), home->path(), QStringLiteral("Ekbacken"), QStringLiteral("0101"), QStringLiteral("2024")};
    }
    TDataModule1& plan() { return map->plan()->data; }
    StandKey current() { return StandKey(HelaNyckel(plan())); }
    void click(Node at) {
        map->centre(at);
        QTest::mouseClick(map->canvas().viewport(), Qt::LeftButton, {}, map->graf().WindowToScreen(at).toPoint());
    }
    struct Found {
        std::optional<StandKey> stand;
        Node inside;
        int code;
    };
    static std::vector<Found> areas() {
        std::vector<Found> all;
        for (int code = 0; code < 200; ++code)
            for (const Area& area : mapStore().areas(code))
                if (const auto place = AreaShapes::innerPoint(AreaShapes::ringsOf(area)))
                    all.push_back({StandAreaWalk::keyOf(area.attributes), *place, code});
        return all;
    }
    std::unique_ptr<QTemporaryDir> home;
    ScriptedMessages user;
    std::unique_ptr<TMainForm> main;
    TViewFormSkog* map = nullptr;
};

class OwnForest : public Forest {
protected:
    TActProjPara property() override { return OwnProperty::make(home->path()); }
};

} // namespace

TEST_F(Forest, AClickShowsTheStandAndNothingElseDoesHarm) {
    EXPECT_EQ(map->info().markedStand(), current()); // the map has just been opened
    int stands = 0, others = 0;
    for (const Found& area : areas()) {
        const StandKey before = current();
        const auto there = StandAreaWalk::at(area.inside);
        click(area.inside);
        if (area.stand) {
            ASSERT_EQ(there, area.stand);
            EXPECT_EQ(current(), *area.stand);
            EXPECT_EQ(map->info().markedStand(), area.stand);
            ++stands;
        } else if (!there) {
            EXPECT_EQ(current(), before);
            ++others;
        }
    }
    EXPECT_GT(stands, 25);
    EXPECT_GT(others, 2);
    EXPECT_EQ(user.said(), QStringList());
    EXPECT_FALSE(mapStore().changed);
}

TEST_F(Forest, AClickOnAThemesPatternShowsTheStandAlsoWhenItHasGotAnotherNumber) {
    const StandKey one = current(), three = one.with(StandKey::AVDNR, u"3");
    const std::vector<Found> before = areas();
    const Node inOne = std::ranges::find(before, one, &Found::stand)->inside;
    StandColours theme;
    theme.copy(one, one.with(StandKey::AVDSKIKT, u"9"), 97);
    theme.commit();
    ASSERT_TRUE(BytNycklar({{one, three}, {three, one}}, plan()));
    click(inOne);
    EXPECT_EQ(current(), three);
}

TEST_F(Forest, TheNextStandIsMarkedAndCentred) {
    map->centre({0, 0}, 8);
    for (int i = 0; i < 5; ++i) {
        main->step(1);
        ASSERT_EQ(map->info().markedStand(), current());
        const Node place = *StandAreaWalk::numberPlace(current());
        EXPECT_TRUE(map->visible().contains(place));
    }
    map->showWholeInWindow();
    map->picture();
    if (const QString path = qEnvironmentVariable("PICTURES"); !path.isEmpty())
        map->grab().save(path + QStringLiteral("/marked.png"));
}

TEST_F(Forest, StandsWithNewNumbersKeepTheirAreasWhileTheMapIsOpen) {
    const StandKey from = current(), to = from.with(StandKey::AVDNR, u"777");
    const size_t before = mapStore().areasWithKey({from.bytes(), StandKey::length}).size();
    ASSERT_GT(before, 0u);
    standMap().colourStands({from}, 141); // unsaved work
    ASSERT_TRUE(BytNycklar({{from, to}}, plan())) << user.last().toStdString();
    EXPECT_EQ(mapStore().areasWithKey({from.bytes(), StandKey::length}).size(), 0u);
    const auto after = mapStore().areasWithKey({to.bytes(), StandKey::length});
    ASSERT_EQ(after.size(), before);
    EXPECT_EQ(after.front().code, 141);
    EXPECT_TRUE(map->save());
    EXPECT_EQ(mapStore().areasWithKey({to.bytes(), StandKey::length}).size(), before);
}

TEST_F(Forest, NumbersThatAColleagueHasChangedAreFollowedWithoutLeavingTheMap) {
    const StandKey one = current(), three = one.with(StandKey::AVDNR, u"3");
    const auto area = [&](const StandKey& key) {
        RegisterWalk walk(plan().TableAVD);
        EXPECT_TRUE(walk.find(key.values()));
        return walk.row<Avd>().AREAL;
    };
    const std::vector<Found> before = areas();
    const Node inOne = std::ranges::find(before, one, &Found::stand)->inside;
    const float ofOne = area(one), ofThree = area(three);
    {
        Register stands;
        ASSERT_EQ(stands.open(plan().TableAVD.path(), Avd::definition()), RegisterStatus::Ok);
        renameStands(stands, {{one, three}, {three, one}});
        QTest::qWait(5); // its sheet is another one than that which was read
        MapKeys::renumber(sheetFile().path(), {{one, three}, {three, one}});
    }
    click(inOne);
    EXPECT_EQ(current(), three);
    EXPECT_TRUE(MapCommands::run("UppdateraArealer"));
    EXPECT_NEAR(area(three), ofOne, 0.2);
    EXPECT_NEAR(area(one), ofThree, 0.2);
}

TEST_F(Forest, ColoursOfASelectionAreNoReasonToKeepAnOldMap) {
    TDataModule1 colleague;
    ASSERT_TRUE(colleague.OppnaAllaReg(home->path(), "Ekbacken", "2024"));
    MapKeys::setWindow({}); // he is not in this program
    StandKey there = current(), other = there.with(StandKey::AVDNR, u"3");
    const std::vector<Found> before = areas();
    const Node inside = std::ranges::find(before, there, &Found::stand)->inside;
    const auto changePlaces = [&] {
        QTest::qWait(5); // the sheet is another one than that which was read
        EXPECT_TRUE(BytNycklar({{there, other}, {other, there}}, colleague));
        std::swap(there, other);
    };
    const auto coloured = [&] {
        return mapStore().areasWithKey({there.bytes(), StandKey::length}).front().code == 141;
    };

    standMap().blank();
    standMap().colourStands({there}, 141);
    EXPECT_TRUE(LineEnds::mark({inside})); // no change either
    changePlaces();
    click(inside);
    EXPECT_EQ(current(), there);
    changePlaces();
    standMap().colourStands({there}, 141); // by today's numbers, before one looks at the map
    EXPECT_EQ(StandAreaWalk::at(inside), there);
    EXPECT_TRUE(coloured());
    changePlaces();
    EXPECT_TRUE(map->askToSave()) << "there is nothing to save any more";
    EXPECT_EQ(StandAreaWalk::at(inside), there);
    standMap().colourStands({there}, 141);
    changePlaces();
    EXPECT_TRUE(MapCommands::run("Spara"));
    EXPECT_TRUE(map->findChild<QLabel*>("StatusPanel1")->text().endsWith("lästes in på nytt.")) << "it was not saved";
    EXPECT_EQ(user.said(), QStringList());

    standMap().colourStands({other}, 91);
    changePlaces();
    standMap().colourStands({there}, 141);
    EXPECT_TRUE(user.last().endsWith("Färgerna från tidigare urval finns inte kvar."));
    EXPECT_TRUE(map->save() && map->reload());
    EXPECT_TRUE(coloured()) << "they are stored like anything else";
    user.answer(Answer::Yes); // the sheet becomes ours
    MapChange line;
    line.add(90, Line({{3000, 1000}, {4000, 2000}}));
    EXPECT_TRUE(line.commit());
    standMap().colourStands({there}, 105);
    QTest::qWait(5);
    Files::writeAll(sheetFile().path(), *Files::readAll(sheetFile().path()));
    user.answer(Answer::Cancel);
    click(inside);
    EXPECT_TRUE(user.last().startsWith("Ask: Kartan Ekbacken 0101 har ändrats av ett annat program"));
}

TEST_F(Forest, WhoWantsAPictureOfASelectionIsToldThatItsColoursAreGone) {
    standMap().colourStands({current()}, 141);
    QTest::qWait(5);
    Files::writeAll(sheetFile().path(), *Files::readAll(sheetFile().path())); // a colleague has stored the map
    click({-1, -1});
    EXPECT_EQ(user.said(), QStringList());
    EXPECT_TRUE(MapCommands::run("SkapaJpg"));
    EXPECT_TRUE(user.said().front().endsWith("Färgerna från tidigare urval finns inte kvar."));
    user.clear();
    EXPECT_TRUE(MapCommands::run("SkapaJpg"));
    EXPECT_TRUE(user.said().front().startsWith("Ask: Vill Du endast skapa en skärmdump?"));
}

TEST_F(Forest, AreasComeFromTheMapLessTheRoads) {
    const ArealBerakning::Outcome outcome = ArealBerakning::UpdateFromMap(ArealBerakning::Mode::Areas, plan());
    EXPECT_TRUE(outcome.complete);
    // By the rings' corners, which is another way than the map's own.
    const auto hectares = [](const StandKey& key) {
        double sum = 0;
        for (const auto& found : mapStore().areasWithKey({key.bytes(), StandKey::length})) {
            double area = 0;
            bool outer = true;
            for (const Nodes& ring : AreaShapes::ringsOf(*mapStore().find(found.area))) {
                double twice = 0;
                for (size_t i = 1; i < ring.size(); ++i)
                    twice += double(ring[i - 1].x) * ring[i].y - double(ring[i].x) * ring[i - 1].y;
                area += (std::exchange(outer, false) ? 1 : -1) * std::abs(twice) / 2;
            }
            sum += area;
        }
        return sum * RivData::UnitGround() * RivData::UnitGround() / 10000;
    };
    double taken = 0, listed = 0;
    for (RegisterWalk walk(plan().TableAVD); walk.next();) {
        const StandKey key = StandKey::ofRecord(walk.record());
        const double gross = hectares(key), net = double(walk.row<Avd>().AREAL);
        if (key.layer() != 0 || gross == 0)
            continue;
        EXPECT_LE(net, gross * 1.005 + 0.01) << key.text().toStdString();
        EXPECT_GT(net, gross * 0.8) << key.text().toStdString();
        taken += gross - net;
    }
    const QStringList lines = Text::readLines(FastighetsFil(QStringLiteral("linj0101.are"), plan().project())).lines;
    ASSERT_GT(lines.size(), 1);
    EXPECT_EQ(lines[0], QStringLiteral("\"Skifte\",\"Nummer\",\"Namn\",\"Areal(ha)\",\"Längd(m)\",\"Bredd(m)\""));
    for (const QString& line : lines.mid(1))
        listed += line.section(u',', 3, 3).toDouble();
    EXPECT_NEAR(taken, listed, 0.05 + taken * 0.05);
    EXPECT_EQ(ArealBerakning::UpdateFromMap(ArealBerakning::Mode::Areas, plan()).changed, 0);
}

TEST_F(Forest, AStandHasWhatAllSheetsHaveOfIt) {
    ArealBerakning::Outcome outcome;
    const auto area = [&] {
        outcome = ArealBerakning::UpdateFromMap(ArealBerakning::Mode::Areas, plan());
        EXPECT_TRUE(outcome.complete);
        EXPECT_TRUE(FindHelaNyckel(current().text(), plan()));
        const Avd& stand = plan().TableAVD.row<Avd>();
        EXPECT_NEAR(+stand.VOLTOT, stand.VOLHA * stand.AREAL, 1);
        return float(stand.AREAL);
    };
    const auto change = [&](const std::function<void(Nodes&)>& outline) {
        MapEdit edit;
        for (const auto& found : mapStore().areasWithKey({current().bytes(), StandKey::length}))
            for (Ring& ring : edit.change(found.area)->rings) {
                outline(ring.nodes.edit());
                ring.changed();
            }
        return edit.commit();
    };
    const float one = area();
    ASSERT_GT(one, 1);
    RivData::map().sheet(1, 2) = RivData::map().currentSheet();
    ASSERT_TRUE(DefFiler::SaveSheetIndex());
    const QString second = home->filePath("Ekbacken/Ekba0102.KAR");
    ASSERT_TRUE(Files::copy(sheetFile().path(), second));
    EXPECT_NEAR(area(), one, 0.01); // a layer upon the same ground
    EXPECT_TRUE(outcome.twins.isEmpty());
    ASSERT_TRUE(change([](Nodes& nodes) {
        for (Node& node : nodes)
            node.x += 100000;
    }));
    EXPECT_NEAR(area(), 2 * one, 0.11);
    EXPECT_EQ(outcome.twins, QStringList("1/1"));
    // What is left of a stand that was larger when the layer was made.
    ASSERT_TRUE(change([](Nodes& nodes) {
        Box box;
        for (const Node node : nodes)
            box.add(node);
        const qint32 side = (box.y1 - box.y0) / 5, x = (box.x0 + box.x1) / 2 - 100000, y = box.y0 + 3 * side;
        nodes = {{x, y}, {x, y}, {x, y}, {x, y}, {x, y}};
        nodes[1].x = nodes[2].x += side;
        nodes[2].y = nodes[3].y += side;
    }));
    EXPECT_LT(area(), one / 2);
    ASSERT_TRUE(Files::writeAll(second, "x"));
    EXPECT_THROW(area(), RegisterError); // half a stand is no answer
}

TEST_F(Forest, ADeviatingPartThatSomebodyHasDrawnOutlivesTheThemes) {
    const auto found = mapStore().areasWithKey({current().bytes(), StandKey::length}).front();
    const StandKey part = current().with(StandKey::AVDSKIKT, u"3");
    Area drawn = *mapStore().find(found.area);
    part.store(drawn.attributes.front().data.data());
    addObject(found.code, std::move(drawn));
    const StandKey copy = current().with(StandKey::AVDSKIKT, u"8");
    StandColours theme;
    theme.copy(current(), copy, found.code);
    theme.commit();
    StandNumbers::SetFont({.millimetres = 3, .bold = true}); // of stands
    StandAreaWalk::ResetThemeAreas();
    EXPECT_EQ(mapStore().areasWithKey({part.bytes(), StandKey::length}).size(), 1u);
    EXPECT_EQ(mapStore().areasWithKey({copy.bytes(), StandKey::length}).size(), 0u);
}

TEST_F(Forest, ALegendsColoursAreNoStands) {
    FrmTemaK::ShowLegend(QStringLiteral("AGOSLAG.LEG"), plan());
    ASSERT_TRUE(mapStore().changed && map->save());
    EXPECT_EQ(MapKeys::looseAreas(map->property(), plan().PropertyKeyHead()), 0);
}

TEST_F(Forest, LayersFollowTheirStandAndWhatTheMapLacksStaysAsItIs) {
    const auto change = [&](const StandKey& key, const std::function<void(Avd&)>& as) {
        StandRows rows(plan());
        RegisterWalk there(rows.stands);
        QByteArray record = there.find(key.values()) ? there.record().toByteArray() : rows.newStand(key);
        as(*reinterpret_cast<Avd*>(record.data()));
        rows.store(record);
        rows.commit();
    };
    const auto stand = [&](const StandKey& key) {
        RegisterWalk there(plan().TableAVD);
        EXPECT_TRUE(there.find(key.values())) << key.text().toStdString();
        return there.row<Avd>();
    };
    const StandKey first = current();
    StandKey layer = first, unmapped = first;
    layer.set(StandKey::AVDSKIKT, QStringLiteral("1"));
    unmapped.set(StandKey::AVDNR, QStringLiteral("999"));
    change(layer, [](Avd& row) { row.SAMAREALHUVUDAVD = true; });
    change(unmapped, [](Avd& row) {
        row.AREAL = 4;
        row.KOORDX1 = 1450123;
    });
    // Deductions in hectares of a stand that had no area yet.
    change(first, [](Avd& row) {
        row.AREAL = 0;
        row.VERSION = 0;
        row.HAPROC[0] = true;
        row.PROCD[0] = 0.5F;
    });
    const ArealBerakning::Outcome outcome = ArealBerakning::UpdateFromMap(ArealBerakning::Mode::Areas, plan());
    EXPECT_TRUE(outcome.complete && outcome.missing.contains("1/999"));
    EXPECT_TRUE(ArealBerakning::UpdateFromMap(ArealBerakning::Mode::Coordinates, plan()).complete);
    EXPECT_GT(float(stand(first).AREAL), 7);
    EXPECT_EQ(float(stand(first).PROCD[0]), 0.5F);
    EXPECT_NEAR(float(stand(layer).AREAL), float(stand(first).AREAL), 0.51); // the net area
    EXPECT_EQ(float(stand(unmapped).AREAL), 4);
    EXPECT_EQ(qint32(stand(unmapped).KOORDX1), 1450123);
}

TEST_F(Forest, AnExportEmptiesNoFolderOfOurs) {
    const TActProjPara property = map->property();
    const QString exported = home->filePath("EXPOFILE/KARTA");
    ASSERT_TRUE(Files::makeFolder(exported) && Files::writeAll(exported + "/ytor.dbf", "x"));
    for (const QString& folder : {home->path(), home->filePath("Ekbacken"), home->filePath("RITVY.UBE"),
                                  QFileInfo(home->path()).path(), QString()})
        EXPECT_FALSE(MapExport::ClearDestinationDirectory(folder, property)) << folder.toStdString();
    EXPECT_TRUE(QFile::exists(sheetFile().path()));
    const QTemporaryDir elsewhere;
    ASSERT_TRUE(Files::writeAll(elsewhere.filePath("brev.txt"), "x"));
    EXPECT_FALSE(MapExport::ClearDestinationDirectory(elsewhere.path(), property)); // not without a yes
    EXPECT_TRUE(QFile::exists(elsewhere.filePath("brev.txt")));
    EXPECT_TRUE(MapExport::ClearDestinationDirectory(exported, property));
    EXPECT_TRUE(QDir(exported).isEmpty());
}

TEST_F(Forest, StandsGetTheirPlaceOnTheMap) {
    EXPECT_TRUE(ArealBerakning::UpdateFromMap(ArealBerakning::Mode::Coordinates, plan()).complete);
    const StandKey key = current();
    ASSERT_TRUE(FindHelaNyckel(key.text(), plan()));
    const Avd& stand = plan().TableAVD.row<Avd>();
    const Node there = RivData::ToInternalInt({double(stand.KOORDX1), double(stand.KOORDY1)});
    EXPECT_EQ(StandAreaWalk::at(there), key);
}

TEST_F(Forest, NumbersChangeTheirLetters) {
    StandNumbers::SetFont({.millimetres = 30, .bold = false, .italic = true});
    const StandNumbers::Font font = StandNumbers::CurrentFont();
    EXPECT_DOUBLE_EQ(font.millimetres, 25.5);
    EXPECT_TRUE(font.italic && !font.bold && !font.underline);
    const Node before = *StandAreaWalk::numberPlace(current());
    StandNumbers::SetFont({.millimetres = 2});
    StandNumbers::MoveHalfALetter();
    const Node after = *StandAreaWalk::numberPlace(current());
    EXPECT_GT(after.x, before.x);
    EXPECT_LT(after.y, before.y);
}

TEST_F(Forest, ThemeColoursLeaveNothingBehind) {
    const StandKey key = current(), copy = key.with(StandKey::AVDSKIKT, u"5");
    const auto count = [] { return areas().size(); };
    const size_t before = count();
    StandColours map;
    map.copy(key, copy, 60);
    map.label(key, QStringLiteral("GA "));
    map.commit();
    EXPECT_GT(count(), before);
    standMap().blank(); // as before a selection gets its colour
    EXPECT_EQ(count(), before);
    for (const Found& area : areas())
        EXPECT_EQ(area.stand.has_value() && area.code > 0, area.stand && area.code == StandAreaWalk::StandardYtkod());
}

TEST_F(Forest, StepsThroughTheRegisterOrByNumber) {
    viewsko::setStepsThroughRegister(true);
    const StandKey first = current();
    const auto second = viewsko::stepStand(first, 1);
    ASSERT_TRUE(second);
    EXPECT_EQ(current(), *second);
    EXPECT_EQ(viewsko::stepStand(*second, -1), first);
    viewsko::setStepsThroughRegister(false);
    const StandKey numbered = first.with(StandKey::AVDNR, u"41");
    EXPECT_EQ(viewsko::stepStand(numbered, 1)->part(StandKey::AVDNR), QStringLiteral("42"));
    EXPECT_FALSE(viewsko::stepStand(first.with(StandKey::AVDNR, u"-1"), 1));
}

// Areas are drawn one after another: the first gets the shown stand's key, the next ones are counted on.
TEST_F(OwnForest, NewAreasBelongToTheOpenProperty) {
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    TfmAttribut attributes(nullptr);
    constexpr int plain = 42, boundary = 3;
    EXPECT_EQ(toolState().code(ObjectType::Area), plain);
    EXPECT_EQ(toolState().code(ObjectType::Line), boundary);
    attributes.ShowAttributes(ObjectType::Area, plain, false);
    ASSERT_TRUE(attributes.prepare());
    const auto key = [&] { return StandKey::ofRecord(attributes.data()); };
    EXPECT_EQ(key(), current());
    EXPECT_EQ(key().propertyHead(), plan().PropertyKeyHead());
    QStringList numbers;
    for (int i = 0; i < 3; ++i) {
        attributes.StepCounter(true);
        EXPECT_EQ(key().propertyHead(), plan().PropertyKeyHead());
        numbers += key().part(StandKey::AVDNR);
    }
    EXPECT_EQ(numbers, (QStringList{"3", "4", "5"}));
    EXPECT_EQ(current().part(StandKey::AVDNR), "3"); // the register's last
    // A line in between, and the numbers go on; another stand, and they begin there.
    const auto afterLine = [&] {
        attributes.ShowAttributes(ObjectType::Line, boundary, false);
        attributes.ShowAttributes(ObjectType::Area, plain, false);
        return attributes.prepare() ? key().part(StandKey::AVDNR) : QString();
    };
    EXPECT_EQ(afterLine(), "5");
    ASSERT_TRUE(LocateAvd({"1", "2"}, plan()));
    EXPECT_EQ(afterLine(), "2");
    ASSERT_TRUE(LocateAvd({"1", "1"}, plan()) && attributes.prepare()); // also while areas are drawn
    EXPECT_EQ(key().part(StandKey::AVDNR), "1");
    attributes.StepCounter(true);
    attributes.StepCounter(true);
    attributes.findChild<QPushButton*>("ButtonDefault")->click();
    EXPECT_EQ(key().part(StandKey::AVDNR), "3"); // the shown stand
    // A lake that was masked out of a stand is not called by the stand's key.
    constexpr int lake = 195;
    toolState().current.area = mapStore().areasWithKey({current().bytes(), StandKey::length}).front().area;
    attributes.ShowAttributes(ObjectType::Area, lake, true);
    EXPECT_TRUE(attributes.data().isEmpty());
}

TEST_F(OwnForest, AStandGetsASecondAreaOnlyWhenItIsMeant) {
    user.answer(Answer::Yes); // the map's lock
    ASSERT_TRUE(mapMayChange() && LocateAvd({"1", "1"}, plan()));
    TfmAttribut attributes(nullptr);
    constexpr int plain = 42;
    attributes.ShowAttributes(ObjectType::Area, plain, false);
    attributes.show();
    ASSERT_TRUE(attributes.prepare());
    const auto make = [&](std::optional<Answer> answer = {}) { // without one the area gets no number when it is asked
        if (answer)
            user.answer(*answer);
        Area area;
        area.rings.emplace_back(Nodes{{100, 100}, {200, 100}, {200, 200}, {100, 100}});
        toolState().current.area = addObject(plain, std::move(area));
        attributes.ApplyToObject(ObjectType::Area);
        const auto key = StandAreaWalk::keyOf(mapStore().find(toolState().current.area)->attributes);
        return key ? key->part(StandKey::AVDNR) : QString();
    };
    QString status;
    Meny::setStatusReceiver([&](const QString& text) { status = text; });
    EXPECT_EQ(make(Answer::Cancel), "");
    EXPECT_TRUE(user.last().startsWith("Ask: Bestånd 1 har redan en yta på kartan.")) << user.last().toStdString();
    EXPECT_EQ(make(Answer::Yes), "4"); // the register has three
    EXPECT_EQ(make(), "5");            // and so on
    attributes.findChild<QPushButton*>("ButtonDefault")->click();
    EXPECT_EQ(make(Answer::No), "1");
    EXPECT_EQ(status, "Bestånd 1 har nu 2 ytor på kartan.");
    EXPECT_EQ(make(), "1"); // agreed already
    Meny::setStatusReceiver({});
}

TEST_F(OwnForest, ANumberGoesBackWithItsArea) {
    user.answer(Answer::Yes); // the map's lock
    ASSERT_TRUE(mapMayChange() && LocateAvd({"1", "2"}, plan()));
    MapEdit bare;
    for (const auto& found : mapStore().areasWithKey({current().bytes(), StandKey::length}))
        bare.remove(found.area);
    bare.commit();
    TfmAttribut attributes(nullptr);
    constexpr int plain = 42;
    attributes.ShowAttributes(ObjectType::Area, plain, false);
    attributes.show();
    ASSERT_TRUE(attributes.prepare());
    {
        const MapStep step;
        Area area;
        area.rings.emplace_back(Nodes{{100, 100}, {200, 100}, {200, 200}, {100, 100}});
        toolState().current.area = addObject(plain, std::move(area));
        attributes.ApplyToObject(ObjectType::Area);
        attributes.StepCounter(true);
    }
    const auto numbers = [&] { return attributes.counter() + u' ' + current().part(StandKey::AVDNR); };
    EXPECT_EQ(numbers(), "3 3");
    EXPECT_TRUE(MapCommands::run("Angra"));
    EXPECT_EQ(numbers(), "2 2"); // with the stand window
    EXPECT_TRUE(MapCommands::run("GorOm"));
    EXPECT_EQ(numbers(), "3 3");
    // An older area's, too.
    attributes.ShowAttributes(ObjectType::Area, plain, true);
    EXPECT_EQ(attributes.counter(), "2");
    attributes.findChild<QPushButton*>("ButtonTaBort")->click();
    attributes.findChild<QPushButton*>("ButtonAndra")->click();
    EXPECT_TRUE(MapCommands::run("Angra"));
    EXPECT_EQ(attributes.counter(), "2");

    // The way back ends when stands are made of the areas, not when somebody only looks which ones there are.
    ASSERT_TRUE(MapCommands::run("GorOm") && MapCommands::run("Spara"));
    std::vector<StandMap::Area> found;
    EXPECT_TRUE(standMap().standAreas(found));
    EXPECT_NE(mapHistory().lastStep(), 0u);
    standMap().areasGetStands();
    EXPECT_EQ(mapHistory().lastStep(), 0u);
}

TEST_F(OwnForest, AStandThatIsMissingIsNamed) {
    const StandKey gone = keyOf({"1", "2"}, plan());
    ASSERT_TRUE(RaderaBestand({gone.text()}, plan()));
    for (const Found& area : areas())
        if (area.stand == gone)
            click(area.inside);
    EXPECT_EQ(user.last(), "Info: Skifte 1 bestånd 2 saknas.");
}

TEST_F(Forest, ColoursAreKnownWhileTheMapIsClosed) {
    ASSERT_TRUE(standMap().close());
    ASSERT_FALSE(standMap().isShown());
    const std::vector<int> codes = standMap().areaCodes();
    ASSERT_GT(codes.size(), 20u);
    QImage sample(40, 20, QImage::Format_RGB32);
    QPainter painter(&sample);
    standMap().paintAreaCode(painter, 105, sample.rect());
    EXPECT_NE(sample.pixel(20, 10), 0xffffffffu);
    std::vector<StandMap::Area> areas;
    EXPECT_TRUE(standMap().standAreas(areas));
    EXPECT_GT(areas.size(), 25u);
}

TEST_F(Forest, AJobGetsTheMapAsItIsOnTheScreen) {
    const QString script = QStringLiteral("K_KOPIA.INS"), copy = home->filePath(QStringLiteral("kopia.kar"));
    {
        CIni jobs(home->filePath(QStringLiteral("impexp.map")));
        jobs.setValue(script, QStringLiteral("1"), QStringLiteral("cp %FASTIGHET%/Ekba0101.KAR %PROGRAM%/kopia.kar"));
    }
    const TActProjPara property = map->property();
    map->centre(*StandAreaWalk::numberPlace(current()), 4);
    const Box seen = map->visible();
    standMap().colourStands({current()}, 141);
    EXPECT_FALSE(rivysupport::RunScript(script, {}, property)); // who does not save starts no job
    EXPECT_FALSE(QFile::exists(copy));
    EXPECT_TRUE(mapStore().changed);
    user.answer(Answer::Yes);
    EXPECT_TRUE(rivysupport::RunScript(script, {}, property)) << user.last().toStdString();
    EXPECT_EQ(Files::readAll(copy), Files::readAll(sheetFile().path()));
    EXPECT_FALSE(mapStore().changed);
    ASSERT_TRUE(map->mapPresent());
    EXPECT_NEAR(map->visible().x0, seen.x0, 2);
    EXPECT_NEAR(map->visible().y1, seen.y1, 2);
    EXPECT_EQ(mapStore().areasWithKey({current().bytes(), StandKey::length}).front().code, 141);
}

TEST_F(Forest, AnExportGetsTheSectionThatIsGiven) {
    const QString script = QStringLiteral("E_Mapinfo.ins"), list = home->filePath("Ekbacken/UTSNITT.LST");
    CIni(home->filePath(QStringLiteral("impexp.map")))
        .setValue(script, QStringLiteral("1"), QStringLiteral("cp %FASTIGHET%/UTSNITT.LST %PROGRAM%/utsnitt.txt"));
    const auto exportSection = [&] {
        inWindow([](QDialog& dialog) {
            dialog.findChild<QCheckBox*>("UtsnittCheckbox")->setChecked(true);
            dialog.accept();
        });
        MapExport::ExportFromRIVY(MapExport::Mapinfo, plan());
    };
    exportSection();
    EXPECT_EQ(user.last(), "Error: Det finns inget utsnitt. Ange ett utsnitt i kartan först.");
    RivData::map().clip = {ProjUtil::MapFolder(), 1000, 2000, 11000, 12000};
    exportSection();
    EXPECT_EQ(Text::readLines(home->filePath("utsnitt.txt")).lines.value(0),
              "1;1450100.000;6345700.000;1451100.000;6346700.000");
    EXPECT_FALSE(QFile::exists(list)); // its name held for the job only
    EXPECT_TRUE(Text::readLines(home->filePath("RITVY.UBE/E_Mapinfo.INS")).lines.contains("KapRekt: E '1'"));
}

TEST_F(Forest, ThePropertyGoesIntoPcSkogWithItsMap) {
    Settings::setFile(settingsFile);
    ASSERT_TRUE(QFile::copy(TestSupport::installationFolder() + "/rivycmd", home->filePath("rivycmd")));
    PcSkog::install(home->path());
    for (const MainCommand& command : std::vector(MainCommands::all()))
        if (command.name == QLatin1String("pcSkog1"))
            command.run();
    EXPECT_EQ(user.said(), QStringList{"Info: Export till pcSKOG är klar!"});
    const QStringList made = QDir(home->filePath("Map")).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    ASSERT_EQ(made.size(), 1);
    RDb3File drawn;
    ASSERT_TRUE(drawn.open(home->filePath("Map/" + made[0] + "/skogview/ytor.dbf"), true));
    QMap<QStringList, int> ids;
    const auto number = [&](const char* field) { return QString::number(drawn.integer(field)); };
    for (int i = 0; drawn.goTo(i); ++i)
        ids.insert({number("skifte"), number("avdnr"), number("avdnrdel")}, drawn.integer("id"));
    int linked = 0;
    for (const PcSkog::Row& stand : PcSkog::read(home->filePath("Plan/avd.db")))
        if (const QStringList key{stand["skiftenr"], stand["avdnr"], stand["avdnrdel"]};
            stand["fastid"] == made[0] && ids.contains(key)) {
            EXPECT_EQ(stand["skogviewid"].toInt(), ids[key]) << qUtf8Printable(key.join(u'/'));
            ++linked;
        }
    EXPECT_GT(linked, 25);
}
