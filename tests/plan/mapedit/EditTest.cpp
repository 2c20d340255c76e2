#include "plan/mapedit/edit/EditSession.h"
#include "plan/mapedit/edit/KnappMen.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapedit/edit/MapView.h"

#include "platform/base/Messages.h"

#include <QLabel>
#include <gtest/gtest.h>
#include <stdexcept>

namespace {

struct View : MapView {
    View() { installMapView(this); }
    ~View() override { installMapView(nullptr); }
    Box visible() const override { return {0, 0, 100, 100}; }
    double unitsPerPixel() const override { return 1; }
    void centre(Node, int) override {}
    void redraw() override {}
    void refresh(const Box&) override {}
    void setPointerMode(PointerMode) override {}
    bool run(const QString& word) override { return MapCommands::run(word); }
};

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
