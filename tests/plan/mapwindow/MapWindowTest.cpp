#include "MapWindowFixture.h"

#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/SheetFile.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/windows/FrmDigKn.h"
#include "plan/mapedit/windows/FrmRekt.h"
#include "plan/mapwindow/bridge/SheetsAside.h"
#include "plan/mapwindow/window/PointerButtons.h"
#include "platform/base/Paths.h"
#include "tests/maplib/store/AddObject.h"
#include "tests/support/Hands.h"

#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>

namespace {

using Mouse = Qt::MouseButton;

int coloured(const QImage& picture) {
    int count = 0;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            count += picture.pixel(x, y) != 0xffffffffu;
    return count;
}

TEST_F(MapWindow, showsTheWholeMapOfTheProperty) {
    const QImage picture = window->picture();
    EXPECT_GT(coloured(picture), picture.width() * picture.height() / 4);
    EXPECT_TRUE(window->windowTitle().startsWith("Ekbacken - 0101")) << window->windowTitle().toStdString();
    const Box sheet = window->sheetExtent(), seen = window->visible();
    EXPECT_TRUE(seen.x0 <= sheet.x0 && seen.y0 <= sheet.y0 && seen.x1 >= sheet.x1 && seen.y1 >= sheet.y1);
    EXPECT_TRUE(window->findChild<QLabel*>("LabelSkala")->text().startsWith("1:"));
}

TEST_F(MapWindow, zoomsAboutThePointerAndPansWithIt) {
    const QPoint at(300, 200);
    const Node place = window->graf().ScreenToMap(at);
    const double units = window->unitsPerPixel();
    Hands::turnWheel(map(), 1, Qt::ShiftModifier, at);
    EXPECT_EQ(window->unitsPerPixel(), units / 2);
    EXPECT_EQ(pixel(place), at);
    const Box before = window->visible();
    Hands::turnWheel(map(), -1, {}, at);
    EXPECT_NEAR(window->visible().y0 - before.y0, 20 * window->unitsPerPixel(), 1);

    const Node held = window->graf().ScreenToMap({400, 300}); // and what the hand has taken follows it
    drag({400, 300}, {431, 280});
    EXPECT_EQ(pixel(held), QPoint(431, 280));

    Hands::press(window, Qt::Key_Minus);
    EXPECT_EQ(window->unitsPerPixel(), units);
}

TEST_F(MapWindow, aRectangleIsPulledUpAndByItsHandles) {
    window->zoomStep(true);
    TFormRektangel& rectangle = FrmRekt::window();
    rectangle.ask("Ange utsnitt", {}, Box{0, 0, 0, 0});
    const Box view = window->visible();
    const auto pull = [&](QPoint from, QPoint to) {
        QTimer::singleShot(50, [&, to] { // the tool waits for it
            QTest::mouseMove(map(), to);
            QTest::mouseRelease(map(), Qt::LeftButton, {}, to);
        });
        QTest::mousePress(map(), Qt::LeftButton, {}, from);
        QTest::mouseMove(map(), (from + to) / 2);
    };
    const auto onScreen = [&] {
        const Box& box = rectangle.rectangle();
        return QRect(pixel({box.x0, box.y0}), pixel({box.x1, box.y1}));
    };
    pull({200, 150}, {400, 350});
    EXPECT_EQ(onScreen(), QRect(QPoint(200, 150), QPoint(400, 350)));
    pull({400, 250}, {500, 300});
    EXPECT_EQ(onScreen(), QRect(QPoint(200, 150), QPoint(500, 350)));
    EXPECT_EQ(window->visible(), view);
    Hands::press(window, Qt::Key_Escape);
    EXPECT_FALSE(rectangle.isVisible());

    const Box& last = rectangle.rectangle();
    window->centre({(last.x0 + last.x1) / 2, (last.y0 + last.y1) / 2});
    while (window->visible().contains({last.x0, last.y0}))
        window->zoomStep(true);
    rectangle.ask("Ange utsnitt", {});
    EXPECT_TRUE(window->visible().contains({last.x0, last.y0})); // not moved unseen
    rectangle.close();

    window->picture();
    const QImage without = map()->grab().toImage();
    rectangle.ask("Ange utsnitt", {});
    EXPECT_NE(map()->grab().toImage(), without);
    QTimer::singleShot(50, &rectangle, &QWidget::close); // while it waits for the other corner
    QTest::mouseClick(map(), Qt::LeftButton, {}, pixel({last.x0, last.y0}));
    QTRY_VERIFY_WITH_TIMEOUT(!rectangle.isVisible(), 2000);
    EXPECT_EQ(map()->grab().toImage(), without);
}

TEST_F(MapWindow, quickZoomComesBackToTheSameView) {
    const Box before = window->visible();
    QTest::mouseClick(map(), Qt::LeftButton, {}, {300, 200});
    EXPECT_TRUE(MapCommands::run("SnabbForstoring1"));
    EXPECT_EQ(window->unitsPerPixel(), 1);
    EXPECT_FALSE(MapCommands::run("SnabbForstoring9"));
    EXPECT_TRUE(MapCommands::run("SnabbForstoringAv"));
    EXPECT_EQ(window->visible(), before);
    EXPECT_FALSE(MapCommands::run("SnabbForstoringAv"));
}

TEST_F(MapWindow, aChangedMapIsNeitherLostNorSavedUnasked) {
    const QString file = Paths::resolve(sheetFile().path());
    const QByteArray before = Files::readAll(file).value();
    addObject(90, Line({{1000, 1000}, {2000, 2000}}));
    for (const int stays : {-1, 1, 2}) { // "JA utan att lagra" is asked about once more
        user.choose(stays);
        window->close();
        EXPECT_TRUE(window->isVisible());
    }
    TActProjPara other = activeProject();
    other.property = "KV_MALL";
    EXPECT_FALSE(window->openMap(other));
    EXPECT_EQ(user.last(), "Ask: Kartan Ekbacken 0101 ändrat. Spara");
    EXPECT_EQ(Files::readAll(file), before);
    EXPECT_TRUE(sheetFile().mayChange(false));
    EXPECT_TRUE(MapCommands::run("#LAGRA"));
    EXPECT_NE(Files::readAll(file), before);
    window->close();
    EXPECT_FALSE(window->isVisible());
    EXPECT_FALSE(window->mapPresent());
    EXPECT_EQ(mapView(), nullptr);
}

TEST_F(MapWindow, aMapThatCannotBeReadLeavesTheWindowEmpty) {
    user.clear();
    QTest::mouseMove(map(), {300, 200});
    const auto* north = window->findChild<QLabel*>("LabelNord");
    QTRY_COMPARE_WITH_TIMEOUT(north->text().left(2), "N ", 2000);
    TActProjPara other = activeProject();
    other.property = "KV_MALL";
    other.sheet = "0707";
    EXPECT_FALSE(window->openMap(other));
    EXPECT_EQ(north->text(), "") << "a place in the other map";
    EXPECT_EQ(user.last(), "Error: Kartbladet 0707 saknas.");
    EXPECT_FALSE(window->mapPresent());
    EXPECT_FALSE(MapCommands::run("#UPPDATERA_SKARM"));
    ASSERT_TRUE(Files::remove(Paths::resolve(Paths::join(home->path(), "Ekbacken", "Ekba0000"))));
    EXPECT_FALSE(window->openMap(activeProject()));
    EXPECT_EQ(user.last(), "Error: Fel vid inläsning av \"0000\" filen.");
}

TEST_F(MapWindow, wordsReachTheirCommand) {
    window->setFilledAreas(false);
    window->ExecuteCommand("#RITALLT");
    EXPECT_TRUE(window->filledAreas());
    window->ExecuteCommand("#RITALLTLIN/PUN");
    EXPECT_TRUE(window->filledAreas());
    window->ExecuteCommand("#HAMTABUFFERT");
    window->ExecuteCommand({});
    EXPECT_EQ(user.said().size(), 0);
    window->ExecuteCommand("#DANSA");
    EXPECT_EQ(user.last(), "Error: Kommandot #DANSA utförs ej.");
}

TEST_F(MapWindow, whatWasDoneIsTakenBackAndDoneAgain) {
    const auto bytes = [] {
        ByteWriter file;
        LagraFil::WriteKar(file, false);
        return file.data();
    };
    const auto draw = [&](int x) {
        const Line line({{x, 10000}, {x + 60, 10050}});
        addObject(7, line);
        window->refresh(line.box());
        QCoreApplication::processEvents(); // the user sees it
    };
    std::vector<QByteArray> states{bytes()};
    for (int i = 0; i < 25; ++i) {
        draw(15000 + 100 * i);
        states.push_back(bytes());
        if (i == 9) {
            EXPECT_TRUE(window->save());
        }
        if (i == 12) { // a job that reads the sheet, and one that writes it
            user.answer(Answer::Yes);
            EXPECT_TRUE(SheetsAside());
        }
    }
    user.answer(Answer::Yes); // the sheet has been given away: it must be ours again
    for (size_t i = states.size() - 1; i-- > 0;) {
        Hands::press(window, Qt::CTRL | Qt::Key_Z);
        ASSERT_TRUE(bytes() == states[i]) << i;
    }
    Hands::press(window, Qt::CTRL | Qt::Key_Z);
    EXPECT_TRUE(bytes() == states.front());
    for (size_t i = 1; i < states.size(); ++i)
        Hands::press(window, Qt::CTRL | Qt::Key_Y);
    EXPECT_TRUE(bytes() == states.back());

    ASSERT_TRUE(window->save());
    ASSERT_TRUE(window->reload()); // another one's file
    const QByteArray read = bytes();
    user.answer(Answer::Yes);
    EXPECT_TRUE(MapCommands::run("Angra"));
    EXPECT_TRUE(bytes() == read);
}

TEST_F(MapWindow, whatHasChangedIsDrawnAloneAsInAWholePicture) {
    window->centre({15000, 10000}, 1);
    for (int i = 0; i < 2; ++i)
        Hands::press(window, Qt::Key_Minus);
    const QImage before = window->picture();
    const Line line({{15000, 10000}, {15060, 10050}, {15100, 9950}});
    addObject(7, line);
    window->refresh(line.box());
    const QImage part = window->picture();
    EXPECT_NE(part, before);
    window->redraw();
    EXPECT_EQ(part, window->picture());

    // Lines over what is there: the colours of the areas stay.
    window->ExecuteCommand("#RITALLTLIN/PUN");
    EXPECT_GT(coloured(window->picture()), coloured(part) * 9 / 10);
}

TEST_F(MapWindow, followsAFileThatAnotherProgramHasWritten) {
    const QString file = Paths::resolve(sheetFile().path());
    const auto lines = [] { return std::distance(mapStore().lines(90).begin(), mapStore().lines(90).end()); };
    const auto otherProgram = [&] {
        MapSession own;
        const SessionScope scope(own);
        sheetFile().setPath(file);
        LagraFil::LoadMap();
        addObject(90, Line({{1000, 1000}, {2000, 2000}}));
        EXPECT_TRUE(LagraFil::SaveMap());
    };
    const auto turnTo = [&] {
        window->activateWindow();
        QEvent event(QEvent::ActivationChange);
        QCoreApplication::sendEvent(window, &event);
        QTest::qWait(1);
    };
    ASSERT_TRUE(QTest::qWaitForWindowActive(window));
    const Box seen = window->visible();
    otherProgram();
    turnTo();
    EXPECT_EQ(lines(), 1);
    EXPECT_EQ(window->visible(), seen);

    addObject(90, Line({{3000, 1000}, {4000, 2000}}));
    for (const Answer answer : {Answer::Cancel, Answer::No}) {
        otherProgram();
        user.answer(answer);
        turnTo();
        EXPECT_TRUE(user.last().startsWith("Ask: Kartan Ekbacken 0101 har ändrats av ett annat program"));
        EXPECT_EQ(lines(), 2);
        const qsizetype said = user.said().size();
        turnTo(); // asked once
        EXPECT_EQ(user.said().size(), said);
    }
    otherProgram();
    user.answer(Answer::Cancel);
    EXPECT_FALSE(window->save());
    const qsizetype said = user.said().size();
    turnTo(); // when the question has gone
    EXPECT_EQ(user.said().size(), said);
    user.answer(Answer::No);

    // What the user begins is another matter in a map that has become another one.
    EXPECT_TRUE(window->save());
    otherProgram();
    EXPECT_FALSE(mapMayChange());
    EXPECT_EQ(lines(), 3);
    EXPECT_TRUE(mapMayChange());
    otherProgram();
    MapChange line; // only new things go in all the same
    line.add(90, Line({{5000, 1000}, {6000, 2000}}));
    EXPECT_TRUE(line.commit());
    EXPECT_EQ(lines(), 5);
}

struct Tool : TFormGrundKnappMeny {
    QStringList got;
    void pointerModeSet() override {}
    void finish() override {}
    void mapClicked(Node) override {
        edit([this](ToolIo& io) {
            io.labels({"Sätt", "Ångra", "Grön", "Blå", "Klar"});
            for (ToolInput input = io.next(); input.kind != ToolInput::Ended; input = io.next())
                if (input.kind == ToolInput::Pressed) {
                    io.rubberBand({RubberBand::Line, input.at});
                    got << QString::number(input.button) + (input.yellow ? "!" : "");
                    if (input.yellow)
                        return;
                }
            got << "ended";
        });
    }
    void inputWithoutClick() override { mapClicked({}); }
};

TEST_F(MapWindow, aCommandChosenWhileAnotherOneWaitsGetsTheStepWindow) {
    TFormDigKnappar& steps = FrmDigKn::window();
    const auto command = [](ToolIo& io) {
        while (io.next().kind != ToolInput::Ended)
            ;
    };
    steps.start("Skala", command);
    QTimer menu; // once the first one waits
    QObject::connect(&menu, &QTimer::timeout, [&] {
        if (editSession().defer([&] { steps.start("Vrida", command); }))
            menu.stop();
    });
    menu.start(0);
    QTest::mouseClick(map(), Qt::LeftButton, {}, {100, 100});
    EXPECT_TRUE(steps.isVisible());
    EXPECT_EQ(window->pointerMode(), PointerMode::Digitise);
    steps.close();
    EXPECT_EQ(window->pointerMode(), PointerMode::Pan);
}

TEST_F(MapWindow, aToolGetsItsInputsUntilItsEnd) {
    Tool tool;
    window->setTool(PointerMode::Draw, &tool);
    window->setPointerMode(PointerMode::Draw);
    // Once the tool waits: input that comes before would be nobody's.
    const std::function<void(std::function<void()>)> later = [&](const std::function<void()>& work) {
        QTimer::singleShot(0, window, [&later, work] { editSession().running() ? work() : later(work); });
    };
    later([&] {
        QTest::mouseClick(map(), Qt::RightButton, {}, {200, 200});
        EXPECT_TRUE(window->canvas().hasOverlay("Verktyg 2"));
        Hands::press(window, Qt::Key_3);
        QTest::mouseClick(map(), Qt::LeftButton, Qt::ShiftModifier, {250, 200});
    });
    QTest::mouseClick(map(), Qt::LeftButton, {}, {100, 100});
    EXPECT_EQ(tool.got, (QStringList{"1", "4", "3", "2!"}));
    EXPECT_FALSE(window->canvas().hasOverlay("Verktyg 2"));

    tool.got.clear();
    later([&] { Hands::press(window, Qt::Key_Escape); });
    QTest::mouseClick(map(), Qt::LeftButton, {}, {100, 100});
    EXPECT_EQ(tool.got, (QStringList{"1", "ended"}));

    // A word that comes while a tool works ends it, and is done then: "Spara" stores what the tool has kept.
    tool.got.clear();
    later([&] {
        addObject(7, Line({{15000, 10000}, {15060, 10050}}));
        window->ExecuteCommand("#LAGRA");
        EXPECT_TRUE(mapStore().changed);
    });
    QTest::mouseClick(map(), Qt::LeftButton, {}, {100, 100});
    EXPECT_EQ(tool.got, (QStringList{"1", "ended"}));
    EXPECT_FALSE(mapStore().changed);
    window->setTool(PointerMode::Draw, nullptr);
}

TEST(PointerButtons, areTheColoursOfAPuck) {
    const PointerButton white{}, red{ToolInput::Red}, green{ToolInput::Green}, blue{ToolInput::Blue},
        end{ToolInput::Red, true};
    EXPECT_EQ(twoButtonMouse(Mouse::LeftButton, {}), white);
    EXPECT_EQ(twoButtonMouse(Mouse::LeftButton, Qt::ControlModifier), red);
    EXPECT_EQ(twoButtonMouse(Mouse::LeftButton, Qt::ShiftModifier), end);
    EXPECT_EQ(twoButtonMouse(Mouse::MiddleButton, {}), red);
    EXPECT_EQ(twoButtonMouse(Mouse::RightButton, Qt::ControlModifier), green);
    EXPECT_EQ(twoButtonMouse(Mouse::RightButton, {}), blue);
    const struct {
        Mouse released, held;
        std::optional<PointerButton> is;
    } three[] = {
        {Mouse::LeftButton, Mouse::NoButton, white},    {Mouse::LeftButton, Mouse::MiddleButton, blue},
        {Mouse::LeftButton, Mouse::RightButton, {}},    {Mouse::MiddleButton, Mouse::NoButton, red},
        {Mouse::MiddleButton, Mouse::LeftButton, blue}, {Mouse::MiddleButton, Mouse::RightButton, end},
        {Mouse::RightButton, Mouse::NoButton, green},   {Mouse::RightButton, Mouse::MiddleButton, end},
        {Mouse::RightButton, Mouse::LeftButton, {}},
    };
    for (const auto& [released, held, is] : three)
        EXPECT_EQ(threeButtonMouse(released, held), is) << released << " " << held;
}

TEST_F(MapWindow, whatLiesInARectangleIsMoved) {
    constexpr int code = 98;
    RivData::SelectAll();
    const Box seen = window->visible();
    const Node middle{(seen.x0 + seen.x1) / 2, (seen.y0 + seen.y1) / 2};
    const qint32 part = (seen.x1 - seen.x0) / 20;
    addObject(code, Line({middle, {middle.x + part, middle.y}}));
    const auto lines = [](int of) {
        std::vector<Nodes> all;
        for (const Line& line : mapStore().lines(of))
            all.push_back(line.nodes);
        return all;
    };
    user.answer(Answer::Yes); // the map is this program's to change
    ASSERT_TRUE(MapCommands::run("BlockFlytta"));
    TFormRektangel& rectangle = FrmRekt::window();
    const QPoint corner = pixel({middle.x - part / 2, middle.y - part / 2}),
                 opposite = pixel({middle.x + 2 * part, middle.y + 2 * part});
    QTimer::singleShot(50, [&, opposite] { QTest::mouseClick(map(), Qt::LeftButton, {}, opposite); });
    QTest::mouseClick(map(), Qt::LeftButton, {}, corner);
    QTRY_VERIFY_WITH_TIMEOUT(rectangle.rectangle().x1 > rectangle.rectangle().x0, 2000);
    rectangle.findChild<QPushButton*>("BitBtnOk")->click();
    const QPoint place = pixel({middle.x - 4 * part, middle.y - 4 * part});
    QTest::mouseMove(map(), place);
    QTest::mouseClick(map(), Qt::LeftButton, {}, place);
    ASSERT_EQ(lines(code).size(), 1u) << user.said().join('\n').toStdString();
    EXPECT_LT(lines(code).front().front().x, middle.x - 2 * part);
}

} // namespace
