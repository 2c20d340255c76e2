// The installation as the build has made it: every map program finds its definitions, and the sample map lies on them.
#include "common/MapAreaCodes.h"
#include "common/StandKey.h"
#include "common/records/Avd.h"
#include "maplib/MapSession.h"
#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/OpenMap.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapStore.h"
#include "maplib/store/SheetFile.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "platform/registers/RegisterWalk.h"
#include "tests/support/Print.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>
#include <set>

namespace {

class Installation : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(ProjUtil::LoadStartSettings(home_->filePath(QStringLiteral("RIVYSTAR.INI"))));
        ASSERT_TRUE(DefFiler::LoadProject(home_->path()));
        ASSERT_EQ(DefFiler::LoadActiveMap(), DefFiler::Lack::Nothing);
        LagraKod::SetupAttributeCodes(QStringLiteral("*"));
    }
    void TearDown() override { EXPECT_EQ(said_.said(), QStringList()); }

    std::unique_ptr<QTemporaryDir> home_ = TestSupport::copyOfInstallation();
    MapSession map_;
    SessionScope scope_{map_};
    ScriptedMessages said_;
};

} // namespace

TEST_F(Installation, EveryCodeThatAPlanUsesHasItsColour) {
    std::set<int> codes{MapAreaCodes::selection, MapAreaCodes::forest, MapAreaCodes::bareLand};
    for (int code = MapAreaCodes::broadleafDominance; code <= MapAreaCodes::layerUnder; ++code)
        codes.insert(code);
    for (int group = 0; group < 7; ++group)
        for (int stage = 0; stage < 3; ++stage)
            codes.insert(MapAreaCodes::species(group, stage));
    for (int use = 1; use <= 14; ++use)
        codes.insert(MapAreaCodes::landUse(use));
    for (int kind = 0; kind < MapAreaCodes::measureKinds; ++kind)
        for (const int due : {-1, 0, 1})
            codes.insert(MapAreaCodes::measure(kind) + due);
    for (int code : codes)
        EXPECT_TRUE(LagraMan::HasNamedDefinition(ObjectType::Area, code)) << code;
    EXPECT_EQ(LagraMan::Set()->para.themeAreaCode, MapAreaCodes::noPattern);
    std::set<int> chosen; // yellow, red, purple, blue, turquoise, green, grey: where areas are transparent
    for (const int code : {91, 93, 94, 95, 96, 97, 99})
        chosen.insert(LagraMan::GetDefinition(ObjectType::Area, code)->Pen[0].Color);
    EXPECT_EQ(chosen.size(), 7u);

    const auto order = DefFiler::DrawList();
    for (int code : codes)
        EXPECT_TRUE(order.listed[int(ObjectType::Area)][code]) << code;
}

TEST_F(Installation, TheSampleMapIsKeyedToItsStands) {
    ASSERT_EQ(ProjUtil::ActiveProject().mapName, QStringLiteral("Ekbacken"));
    sheetFile().setPath(ProjUtil::SheetFileName(1, 1));
    ASSERT_EQ(LagraFil::LoadMap(), LagraFil::LoadResult::Loaded);

    std::set<QString> stands;
    const Box sheet = RivData::map().sheet(1, 1).extent();
    for (int code = 0; code <= 194; ++code) {
        for (const Area& area : mapStore().areas(code)) {
            EXPECT_TRUE(sheet.contains(area.rings.front().nodes.front()));
            int definition = LagraKod::DefinitionOfCode(ObjectType::Area, code);
            const QByteArray key = LagraKod::DataOf(area.attributes, definition);
            ASSERT_EQ(key.size(), 64);
            EXPECT_TRUE(stands.insert(Text::decode(key)).second);
            EXPECT_FALSE(LagraKod::TextOf(area.attributes, ObjectType::Area, code).isEmpty());
        }
    }
    EXPECT_EQ(stands.size(), 36u);

    // Each stand of the register has its area, and carries what the calculation made of it.
    std::set<QString> registered;
    RegisterWalk walk(home_->filePath(QStringLiteral("Ekbacken/AV22024.btr")), Avd::definition());
    while (walk.next()) {
        const Avd& stand = walk.row<Avd>();
        if (StandKey::of(stand).layer() == 0)
            registered.insert(StandKey::of(stand).text());
        EXPECT_GT(stand.MAPAGOKOD, 0) << stand.AVDNR.text().toStdString();
        EXPECT_TRUE(stand.VOLHA == 0 || stand.TILLV > 0) << stand.AVDNR.text().toStdString();
    }
    EXPECT_EQ(registered, stands);
    // Two kilometres of grid are two kilometres on the ground.
    EXPECT_DOUBLE_EQ(RivData::UnitGround(), 0.1);
    EXPECT_DOUBLE_EQ(RivData::ToWorld({20000, 10000}).x, 1452000);
    EXPECT_DOUBLE_EQ(RivData::ToWorld({20000, 10000}).y, 6345900);
}

TEST_F(Installation, TheProjectListsItsMapsAndNothingElse) {
    const auto maps = RivWUtil::LoadProjectMaps(ProjUtil::ActiveProject().projectFolder);
    ASSERT_TRUE(maps);
    EXPECT_EQ(*maps,
              (QStringList{QStringLiteral("Ekbacken ;Ekbacken 1:4"), QStringLiteral("KV_MALL ;Mall för nya kartor")}));
}

TEST_F(Installation, SwedishTextsHaveLettersAndWidths) {
    const StrokeFont& font = DefFiler::LetterFont();
    EXPECT_TRUE(font.ansi);
    EXPECT_GT(font.referenceHeight, 400);
    const LetterStyleWidths& widths = LagraTxt::Widths().fonts[0][0];
    for (int code = 33; code < 256; ++code) {
        if (code == 0x7f || code == 0x81 || code == 0x8d || code == 0x8f || code == 0x90 || code == 0x9d ||
            code == 0xa0 || code == 0xad)
            continue; // nothing to see
        const Nodes& glyph = font.glyphs[code];
        ASSERT_GE(glyph.size(), 3u) << code;
        EXPECT_EQ(glyph.back().y, 0) << code;
        EXPECT_GT(widths.widths[code], 0) << code;
    }
    // A ring lies above its letter, and the letter keeps its width.
    const auto top = [&](char32_t letter) {
        int y = 0;
        for (const Node& node : font.glyphs[quint8(Text::encode(QString::fromUcs4(&letter, 1))[0])])
            y = std::min(y, node.y);
        return y;
    };
    EXPECT_LT(top(U'Å'), top(U'A') - 40);
    EXPECT_LT(top(U'ö'), top(U'o') - 40);
    EXPECT_EQ(font.glyphs[quint8('A')].back().x, font.glyphs[0xc5].back().x);
}

TEST_F(Installation, AnotherMapIsOpenedBesideTheOneThatIsOpen) {
    MapState& own = RivData::map();
    own.selection.setAll(false);
    own.para.scale = 12345;
    const MapState before = own;
    {
        const OpenMap other({home_->path(), QStringLiteral("KV_MALL"), {}});
        EXPECT_EQ(other.error(), QString());
        const SessionScope there(other.session());
        EXPECT_EQ(RivData::map().para.scale, 10000);
        int forest = MapAreaCodes::forest;
        EXPECT_TRUE(LagraMan::HasNamedDefinition(ObjectType::Area, forest));
        EXPECT_NE(RivData::map().selection, before.selection);
        RivData::map().selection.setAll(true);
    }
    EXPECT_EQ(RivData::map().selection, before.selection);
    EXPECT_EQ(RivData::map().para.scale, 12345);
    EXPECT_EQ(ProjUtil::ActiveProject().mapName, QStringLiteral("Ekbacken"));
    EXPECT_FALSE(OpenMap({home_->path(), QStringLiteral("Borta"), {}}).error().isEmpty());
}
