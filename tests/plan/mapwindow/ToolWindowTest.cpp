#include "MapWindowFixture.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/StandStep.h"
#include "plan/mapedit/edit/ToolState.h"
#include "tests/support/Hands.h"

#include <QAbstractButton>
#include <QEventLoop>
#include <QLabel>
#include <QMouseEvent>
#include <QTableWidget>
#include <QTimer>

namespace {

// A tool waits within the click that began it, so the user goes on from the event loop.
class ToolsInWindow : public MapWindow {
protected:
    using Steps = std::vector<std::function<void()>>;
    void SetUp() override {
        addToolRows();
        stepStandKey = {}; // no forest map
        MapWindow::SetUp();
        user.answer(Answer::Yes); // the map's lock
        toolState().code(ObjectType::Line) = code;
        ASSERT_TRUE(MapCommands::run("#RITLINJE"));
        before_ = count();
    }
    void act(const Steps& steps) {
        QEventLoop loop;
        std::function<void(size_t)> step = [&](size_t i) {
            if (i == steps.size())
                return loop.quit();
            QTimer::singleShot(0, [&step, i] { step(i + 1); });
            steps[i]();
        };
        QTimer::singleShot(0, [&] { step(0); });
        loop.exec();
    }
    std::function<void()> click(int x, int y, Qt::MouseButton button = Qt::LeftButton) {
        return [=, this] { QTest::mouseClick(map(), button, {}, {x, y}); };
    }
    std::function<void()> key(Qt::Key key) {
        return [=, this] { Hands::press(window, key); };
    }
    static size_t count() {
        const auto lines = mapStore().lines(code);
        return size_t(std::distance(lines.begin(), lines.end()));
    }
    size_t drawn() const { return count() - before_; }
    static size_t nodes() { return mapStore().lines(code).begin()->nodes.size(); }

    static constexpr int code = 1;

private:
    size_t before_ = 0;
};

TEST_F(ToolsInWindow, aKeyThatOnlyGoesUpHereIsNoCommand) {
    QTest::keyRelease(window, Qt::Key_Y); // it answered a question, or closed another window
    Hands::press(window, Qt::CTRL | Qt::Key_Y);
    EXPECT_EQ(toolState().kind, ObjectType::Line);
    Hands::press(window, Qt::Key_Y);
    EXPECT_EQ(toolState().kind, ObjectType::Area);
}

TEST_F(ToolsInWindow, aToolOpensWhereTheUserHasPutIt) {
    auto* tool = window->findChild<QWidget*>("FormRitaVerktyg");
    ASSERT_TRUE(tool);
    const QPoint first = tool->pos(), chosen = first + QPoint(-150, 90);
    for (const QPoint place : {first, chosen}) {
        tool->move(place);
        tool->close();
        tool->move(0, 0);
        ASSERT_TRUE(MapCommands::run("#RITLINJE"));
        EXPECT_EQ(tool->pos(), place);
    }
}

TEST_F(ToolsInWindow, aLineInWorkIsNeverLost) {
    act({click(100, 100), click(200, 100), click(200, 200), click(0, 0, Qt::RightButton)});
    EXPECT_EQ(drawn(), 1u);
    EXPECT_EQ(nodes(), 3u);
    act({click(100, 150), click(200, 150), key(Qt::Key_Escape)});
    EXPECT_EQ(drawn(), 2u);
    act({click(100, 170), click(200, 170), [] { MapCommands::run("UppdateraBildskarm"); }});
    EXPECT_EQ(drawn(), 3u);
    act({click(100, 190), [] { MapCommands::run("Angra"); }}); // takes back its one place, not the line before
    EXPECT_EQ(drawn(), 3u);
    act({click(100, 180), click(200, 180), [&] { MapCommands::run("#RITYT"); }});
    EXPECT_EQ(drawn(), 4u);
    EXPECT_EQ(toolState().kind, ObjectType::Area); // the command went when the line stood
    EXPECT_FALSE(editSession().running());
}

TEST_F(ToolsInWindow, clicksThatComeFasterThanTheProgramWorksAreNotLost) {
    act({click(100, 100),
         [this] {
             click(200, 100)();
             click(200, 200)();
             window->EndOperation();
             click(100, 250)();
         },
         click(200, 250), key(Qt::Key_Escape)});
    ASSERT_EQ(drawn(), 2u);
    EXPECT_EQ(nodes(), 2u); // newest first
    EXPECT_EQ(std::next(mapStore().lines(code).begin())->nodes.size(), 3u);
}

TEST_F(ToolsInWindow, standsDrawnOneAfterAnotherGetTheNextNumber) {
    const auto press = [](const char* name) {
        for (QWidget* widget : QApplication::allWidgets())
            if (widget->objectName() == QLatin1String(name))
                return qobject_cast<QAbstractButton*>(widget)->click();
        ADD_FAILURE() << name;
    };
    constexpr int forest = 100;
    ASSERT_TRUE(MapCommands::run("#RITYT", forest));
    press("SpeedButtonAttribut");
    press("ButtonDefault");
    const QPoint at = pixel({26000, 9000}); // empty ground
    const auto draw = [&](int x) {
        act({click(at.x() + x, at.y()), click(at.x() + x + 40, at.y()), click(at.x() + x + 40, at.y() + 40),
             key(Qt::Key_Escape)});
    };
    draw(0);
    press("UpDown1Upp");
    draw(50);
    const auto numbers = [] {
        QStringList all;
        for (const Area& area : mapStore().areas(forest))
            all += area.attributes.empty() ? QString()
                                           : QString::fromLatin1(area.attributes[0].bytes().sliced(38, 14).trimmed());
        return all;
    };
    EXPECT_EQ(numbers(), (QStringList{"2", "1"}));
    freeStandKey = [](QByteArray key) {
        QTest::qWait(1); // as while the user is asked
        return std::optional(key.replace(38, 14, QByteArray("3").rightJustified(14)));
    };
    user.answer(Answer::Yes);
    draw(100);
    freeStandKey = {};
    EXPECT_EQ(numbers(), (QStringList{"3", "2", "1"}));
    const auto fetch = [&] { QTest::mouseClick(map(), Qt::LeftButton, Qt::ShiftModifier, at + QPoint(130, 10)); };
    auto* values = window->findChild<QTableWidget*>("DrawGrid1");
    const QStringList said = user.said();
    act({fetch, [&] { values->activateWindow(); },
         [&] {
             values->setFocus();
             values->setCurrentCell(5, 1);
             QTest::keyClick(values, Qt::Key_4); // it opens the cell, and is no button of the tool
         },
         [&] {
             Hands::type("9");
             Hands::press(Qt::Key_F6);
             EXPECT_EQ(numbers(), (QStringList{"49", "2", "1"})); // what is typed is saved, too
         },
         key(Qt::Key_Escape)});
    EXPECT_TRUE(MapCommands::run("Angra"));
    act({fetch, [&] { Hands::press(values, Qt::Key_Delete); }, key(Qt::Key_Escape)});
    EXPECT_EQ(user.said(), said); // the keys were meant for the number, not for the area
    EXPECT_EQ(numbers(), (QStringList{"3", "2", "1"}));
    EXPECT_TRUE(MapCommands::run("Angra")); // a stand goes together with its number
    EXPECT_EQ(numbers(), (QStringList{"2", "1"}));
    EXPECT_TRUE(MapCommands::run("Angra"));
    EXPECT_EQ(numbers(), QStringList{"1"});

    QString& map = ProjUtil::ActiveProject().mapName;
    const QString own = std::exchange(map, QStringLiteral("Annan")); // its numbers begin anew
    press("SpeedButtonAttribut");
    press("SpeedButtonAttribut");
    draw(50);
    map = own;
    EXPECT_EQ(numbers(), (QStringList{"", "1"}));
}

TEST_F(ToolsInWindow, areasAreCodedInSightOfTheirNumber) {
    ASSERT_TRUE(MapCommands::run("#KODSATT"));
    auto* attributes = window->findChild<QWidget*>("fmAttribut");
    ASSERT_TRUE(attributes && attributes->isVisible());
    attributes->close();
    bool shown = false;
    act({[this] {
             QTest::mouseClick(map(), Qt::RightButton, Qt::ControlModifier, {300, 300});
         }, // "Flytta kod"
         [&] { shown = attributes->isVisible(); }, key(Qt::Key_Escape)});
    EXPECT_TRUE(shown);
}

TEST_F(ToolsInWindow, symbolsThatNobodyWouldSeeAreRefused) {
    ASSERT_TRUE(MapCommands::run("#SYMBHANT"));
    const auto place = [&](const QString& symbols) {
        toolState().lettering(true).text = symbols;
        act({click(300, 300), click(350, 300)});
    };
    for (const char* wrong : {"999", "1 999", "gran"}) {
        place(QString::fromLatin1(wrong));
        EXPECT_TRUE(user.last().endsWith("finns ej")) << wrong << ' ' << user.last().toStdString();
    }
    EXPECT_FALSE(mapStore().hasObjects(ObjectType::Symbol, toolState().code(ObjectType::Symbol)));
    place("1");
    EXPECT_TRUE(mapStore().hasObjects(ObjectType::Symbol, toolState().code(ObjectType::Symbol)));
}

TEST_F(ToolsInWindow, showsWhatIsToCome) {
    QString length, leg;
    QImage before, shown;
    act({click(300, 300), [&] { before = map()->grab().toImage(); },
         [&] {
             QMouseEvent move(QEvent::MouseMove, {400, 300}, map()->mapToGlobal(QPointF(400, 300)), Qt::NoButton,
                              Qt::NoButton, {});
             QApplication::sendEvent(map(), &move);
         },
         [] {},
         [&] {
             length = window->findChild<QLabel*>("StatusPanel1")->text();
             leg = window->findChild<QLabel*>("LabelLangd")->text();
         },
         click(400, 300), [&] { shown = map()->grab().toImage(); }, key(Qt::Key_Escape)});
    EXPECT_TRUE(length.startsWith("Längd: ")) << length.toStdString();
    const double mm = 100 * window->unitsPerPixel() * RivData::UnitMm();
    EXPECT_EQ(leg, QString::number(mm, 'f', 1).replace('.', ',') + " mm");
    EXPECT_NE(before.pixel(350, 300), shown.pixel(350, 300));
    EXPECT_EQ(drawn(), 1u);
}

TEST_F(ToolsInWindow, theMapMovesInTheMiddleOfALine) {
    Node first;
    act({[&] {
             first = window->graf().ScreenToMap({300, 300});
             click(300, 300)();
         },
         [&] { window->zoomStep(true, QPointF(300, 300)); },
         [&] {
             drag({500, 400}, {400, 300});
         },
         click(350, 350), click(0, 0, Qt::RightButton)});
    ASSERT_EQ(drawn(), 1u);
    EXPECT_EQ(mapStore().lines(code).begin()->nodes.front(), first);
    EXPECT_EQ(nodes(), 2u); // dragging the map is no click
}

} // namespace
