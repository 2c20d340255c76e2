#include "Recorder.h"
#include "maplib/draw/Grafikli.h"
#include "maplib/draw/RitaLinj.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/RitaYta.h"
#include "maplib/draw/ToolScript.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"

#include <gtest/gtest.h>

namespace {

class Tools : public testing::Test {
protected:
    Tools() {
        RivData::map().unitMm = 1;
        TManerDef line(ObjectType::Line), area(ObjectType::Area);
        line.Code = 4;
        line.LineKind = 1;
        line.DashLength = 3;
        line.GapLength = 1;
        area.Border = true;
        LagraMan::Set()->add(line);
        LagraMan::Set()->add(area);
        LagraMan::RebuildLevelTables(*LagraMan::Set());
    }
    // A line from click to click, as it will stand there; what the user has when it ends.
    static Line draw(ToolIo& io, int code) {
        io.codeChosen(ObjectType::Line, code);
        io.labels({QStringLiteral("Första punkten"), QStringLiteral("Avsluta")});
        const ToolInput first = io.next();
        Line line;
        if (!first.is(ToolInput::White))
            return line;
        line.nodes = {first.at};
        io.labels({QStringLiteral("Nästa punkt"), QStringLiteral("Avsluta")});
        for (ToolInput to = io.pick(first.at); to.is(ToolInput::White); to = io.pick(to.at)) {
            line.nodes.edit().push_back(to.at);
            io.show(Sketch([&] {
                RitaLinj::SelectLineCode(code);
                RitaLinj::DrawLine(Line(line.nodes));
            }));
        }
        return line;
    }

    MapSession map_;
    SessionScope scope_{map_};
    Grafikli::Scope keep_;
};

TEST_F(Tools, aToolTalksWithAScriptAndEndsWithIt) {
    ToolScript user("vit 0,0; pek 5,5; vit 10,0\nröd 1,1; vit 99,99");
    EXPECT_EQ(draw(user, 4).nodes, (Nodes{{0, 0}, {10, 0}}));
    EXPECT_EQ(user.meanings(), (QStringList{"Första punkten", "Nästa punkt"}));
    EXPECT_EQ(user.codes, (std::vector<std::pair<ObjectType, int>>{{ObjectType::Line, 4}}));
    EXPECT_EQ(user.band.kind, RubberBand::None);
    EXPECT_EQ(user.inputs.size(), 1u); // the next tool's
    Recorder out;
    user.shown.replay(out);
    EXPECT_EQ(out.strokesAlongX(), "0-3 4-7 8-10");

    ToolScript leaves("vit 0,0; vit 10,0"); // the end counts as red, and the line stays
    EXPECT_EQ(draw(leaves, 4).nodes.size(), 2u);
    ToolIo nobody;
    EXPECT_TRUE(draw(nobody, 4).nodes.empty());

    ToolScript gone;
    EXPECT_THROW(while (true) gone.next(), std::logic_error);
    EXPECT_THROW(ToolScript("vitt 1,2"), std::invalid_argument);
}

// Wherever the last picture has been.
TEST_F(Tools, aSketchHoldsLabelsToo) {
    Grafikli::SetView(true, 0, 0, 100, 100, 1, 0, 0);
    EXPECT_FALSE(Sketch([] { RitaText::DrawLabel(QStringLiteral("12"), {2, 25}, {5000, 5000}); }).empty());
}

TEST_F(Tools, aSketchIsTheDrawingItself) {
    Area square;
    square.rings.emplace_back(Nodes{{0, 0}, {20, 0}, {20, 20}, {0, 20}, {0, 0}});
    const auto drawing = [&] {
        RitaYta::SelectAreaCode(0);
        RitaYta::DrawArea(square);
        RitaLinj::SelectLineCode(4);
        RitaLinj::DrawLine(Line({{0, 0}, {9, 0}}));
        Grafikli::DrawCircle(true, 3, 4, 5);
        Grafikli::DrawQuad(false, {QPointF(0, 0), QPointF(1, 0), QPointF(1, 1), QPointF(0, 1)});
        TextRun name;
        name.text = "Ekbacken";
        name.baseLeft = {7, 8};
        Grafikli::TextOut(name);
    };
    Recorder direct, again;
    direct.pens = again.pens = true;
    RitaLinj::SelectLineCode(0);
    const double dash = RitaLinj::state().style.dash;
    const Sketch sketch(drawing);
    EXPECT_EQ(RitaLinj::state().style.dash, dash);
    EXPECT_FALSE(Grafikli::DriverMode());
    sketch.replay(again);
    Grafikli::SetDriver(&direct);
    drawing();
    EXPECT_GT(direct.lines.size(), 15);
    EXPECT_EQ(again.all(), direct.all());
}

} // namespace
