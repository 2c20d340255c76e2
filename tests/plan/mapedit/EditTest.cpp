#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/edit/MapView.h"
#include "plan/mapedit/edit/OptionKeys.h"
#include "plan/mapedit/edit/PointerHelp.h"

#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"

#include <QLabel>
#include <gtest/gtest.h>
#include <stdexcept>

namespace {

struct View : MapView {
    View() { installMapView(this); }
    ~View() override { installMapView(nullptr); }
    Box visible() const override { return {0, 0, 100, 100}; }
    double unitsPerPixel() const override { return units; }
    void centre(Node at, double to) override {
        centred << QStringLiteral("%1,%2 %3").arg(at.x).arg(at.y).arg(units = to);
    }
    void redraw() override {}
    void refresh(const Box&) override {}
    void setPointerMode(PointerMode) override {}
    bool run(const QString& word, int code) override { return MapCommands::run(word, code); }
    double units = 1;
    QStringList centred;
};

TEST(Edit, smallObjectsAreBroughtClose) {
    View map;
    map.units = 12;
    {
        const EnlargedScope house({1000, 1000, 1240, 1480}); // 20 x 40 pixels
        EXPECT_EQ(map.centred, QStringList("1120,1240 4"));
    }
    EXPECT_EQ(map.centred.last(), "50,50 12");
    const EnlargedScope stand({0, 0, 2400, 2400});
    EXPECT_EQ(map.centred.size(), 2);
}

TEST(Edit, aCommandChosenInTheMiddleEndsTheToolAndGoesAfterIt) {
    ScriptedMessages user;
    EditSession edit;
    QStringList done;
    EXPECT_FALSE(edit.defer([] {})); // nothing to wait for
    EXPECT_TRUE(edit.run([&] {
        EXPECT_TRUE(edit.live());
        EXPECT_FALSE(edit.run([&] { done << "second tool"; }));
        EXPECT_TRUE(edit.defer([&] { done << "first command"; }));
        EXPECT_FALSE(edit.live());
        EXPECT_TRUE(edit.defer([&] {
            done << "command";
            EXPECT_FALSE(edit.running());
            EXPECT_TRUE(edit.run([&] { done << "its tool"; }));
        }));
        done << "tool";
    }));
    EXPECT_EQ(done, (QStringList{"tool", "command", "its tool"}));
    EXPECT_EQ(user.said(), (QStringList{"Error: Can't start edit", "Error: Editeringen ej rätt avslutad."}));
}

TEST(Edit, aFailingToolOrCommandLeavesNoEditBehind) {
    ScriptedMessages user;
    EditSession edit;
    edit.run([&] {
        edit.defer([] { throw std::runtime_error("command"); });
        throw std::runtime_error("tool");
    });
    EXPECT_EQ(user.said(), (QStringList{"Error: tool", "Error: command"}));
    int runs = 0;
    EXPECT_TRUE(edit.run([&] { ++runs; }));
    EXPECT_EQ(runs, 1);
}

TEST(Edit, aCommandAsksForWhatItNeeds) {
    int runs = 0;
    MapCommands::add({.name = "RitaAllt", .word = "#RITALLT", .run = [&] { ++runs; }});
    EXPECT_FALSE(MapCommands::run("#RITALLT")); // no map
    const View view;
    EXPECT_TRUE(MapCommands::run("#RITALLT"));
    EXPECT_FALSE(MapCommands::run("#RITAINGET"));
    editSession().run([&] {
        EXPECT_TRUE(MapCommands::run("RitaAllt"));
        EXPECT_EQ(runs, 1);
    });
    EXPECT_EQ(runs, 2);
    int given = 0; // by a menu field or an action file
    MapCommands::add({.name = "RITLINJE", .word = "#RITLINJE", .runWithCode = [&](int code) { given = code; }});
    EXPECT_TRUE(mapView()->run("#RITLINJE", 35));
    EXPECT_EQ(given, 35);
    EXPECT_TRUE(mapView()->run("#RITLINJE"));
    EXPECT_EQ(given, -1);
}

TEST(DrawingOptions, changeByTheirLetter) {
    TDrawOptions options;
    std::vector<std::pair<bool, bool>> grid;
    for (int i = 0; i < 3; ++i) {
        EXPECT_TRUE(ToggleOptionKey(options, 'G'));
        grid.emplace_back(options.grid, options.gridLocked);
    }
    EXPECT_EQ(grid, (std::vector<std::pair<bool, bool>>{{true, false}, {true, true}, {false, false}}));
    for (const int scope : {2, 0, 1}) {
        ToggleOptionKey(options, 'S');
        EXPECT_EQ(options.searchScope, scope);
    }
    EXPECT_FALSE(ToggleOptionKey(options, 'X'));
}

TEST(ButtonMenu, saysWhatEachInputMeans) {
    struct Menu : TFormGrundKnappMeny {
        void pointerModeSet() override {}
        void finish() override {}
        void mapClicked(Node) override {}
        void inputWithoutClick() override {}
    } menu;
    const auto shown = [&] {
        QStringList texts;
        for (const char* name : {"LabelVit", "LabelRod", "LabelGron", "LabelBla", "LabelGul"}) {
            const auto* label = menu.findChild<QLabel*>(name);
            texts << (label->isHidden() ? "(hidden)" : label->text());
        }
        return texts.join(" | ");
    };
    menu.SetButtonLabels({"Rak", "Avsluta", {}, ButtonLabels::none, "Klar"});
    EXPECT_EQ(shown(), "Rak | Avsluta | --\"-- |  | Klar");
    menu.SetButtonLabels({"Rak", "Avsluta"});
    EXPECT_EQ(shown(), "Rak | Avsluta | --\"-- | --\"-- | (hidden)");
}

} // namespace
