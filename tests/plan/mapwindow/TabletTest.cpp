#include "MapWindowFixture.h"

#include "maplib/state/RivData.h"
#include "maplib/state/TabletSettings.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/devices/DigBord.h"
#include "plan/mapedit/windows/FrmValjM.h"
#include "platform/base/Settings.h"
#include "tests/plan/mapedit/PlayedTablet.h"
#include "tests/support/PseudoTerminal.h"

#include <QTimer>

namespace {

class TabletAtMap : public MapWindow {
protected:
    void SetUp() override {
        addToolRows();
        MapWindow::SetUp();
        user.answer(Answer::Yes); // the map's lock
    }
    void connectTablet(int type) {
        TDigbordPara& settings = tabletSettings().tablet;
        settings.type = type;
        settings.maxX = settings.maxY = settings.menuY = 4000;
        settings.port = 7;
        played = {type, settings.maxY};
        port = std::make_unique<PseudoTerminal>();
        Settings::setText(Settings::root + QStringLiteral("\\Serial"), QStringLiteral("COM7"), port->name());
        QTimer puck; // lies on it
        QObject::connect(&puck, &QTimer::timeout, [this] { port->write(played.packet(2000, 2000)); });
        puck.start(10);
        EXPECT_TRUE(window->tablet().use(true)) << user.said().join('\n').toStdString();
    }
    struct Step {
        std::function<void()> act;
        std::optional<TabletReading> read = {}; // by which the program has heard it
    };
    // A tool waits within the event that began it, so what follows comes from the event loop.
    void act(const std::vector<Step>& steps) {
        QEventLoop loop;
        QTimer line; // takes its time on a busy machine
        size_t next = 0;
        QObject::connect(&line, &QTimer::timeout, window, [&] {
            const std::optional<TabletReading> awaited = next ? steps[next - 1].read : std::nullopt;
            const TabletReading& last = digBord().last();
            if (awaited && (last.x != awaited->x || last.y != awaited->y || last.button != awaited->button))
                return;
            if (next == steps.size())
                line.stop();
            // behind what the program has still to do with the step before
            QMetaObject::invokeMethod(
                window, next < steps.size() ? steps[next].act : [&] { loop.quit(); }, Qt::QueuedConnection);
            ++next;
        });
        line.start(1);
        loop.exec();
    }
    Step move(int x, int y) {
        return {[=, this] { port->write(played.packet(x, y)); }, TabletReading{x, y, -1}};
    }
    Step press(int x, int y, int buttons) {
        return {[=, this] { port->write(played.press(x, y, buttons)); }, TabletReading{x, y, buttons}};
    }
    size_t lines(int code) const {
        const auto all = mapStore().lines(code);
        return size_t(std::distance(all.begin(), all.end()));
    }
    PlayedTablet played;
    std::unique_ptr<PseudoTerminal> port;
};

TEST_F(TabletAtMap, everyLayoutDrawsTheSameLine) {
    constexpr int code = 3, white = 1;
    window->setPointerMode(PointerMode::Pan);
    std::optional<Nodes> first;
    for (int type = 0; type < 5; ++type) {
        connectTablet(type);
        const size_t before = lines(code);
        ASSERT_TRUE(MapCommands::run("#RITLINJE", code));
        act({press(1500, 1500, white), press(2500, 1500, white), press(2500, 2500, white), {[this] {
                 window->EndOperation();
             }}}); // keeps it
        ASSERT_EQ(lines(code), before + 1) << type << user.said().join('\n').toStdString();
        const Nodes drawn = mapStore().lines(code).begin()->nodes;
        if (!first)
            first = drawn;
        EXPECT_EQ(drawn.size(), 3u);
        EXPECT_EQ(drawn, *first) << type;
        window->tablet().use(false);
    }
}

TEST_F(TabletAtMap, thePuckChoosesInAMenu) {
    constexpr int white = 1, step = 300; // counts, 7.6 mm
    connectTablet(1);
    int chosen = -1;
    const auto menu = [&] { chosen = FrmValjM::ShowChoiceMenu({}, {{"Rita"}, {"Spara"}, {"Skriv ut"}, {"Gå ur"}}); };
    act({{[&] { QTimer::singleShot(0, menu); }},
         move(2000, 2000),
         move(2000, 2000 + step),
         move(2000, 2000 + 2 * step),
         move(2000, 2000 + step),
         press(2000, 2000 + step, white)});
    EXPECT_EQ(chosen, 1);
}

TEST_F(TabletAtMap, aPulledCableLeavesTheMouse) {
    connectTablet(1);
    EXPECT_TRUE(window->canvas().hasOverlay("Digbord"));
    port->pull();
    QTest::qWait(50);
    EXPECT_FALSE(digBord().isOpen());
    EXPECT_FALSE(window->canvas().hasOverlay("Digbord"));
    EXPECT_TRUE(user.last().contains("Programmet ställer om till mus.")) << user.last().toStdString();
}

} // namespace
