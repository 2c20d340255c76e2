#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivWUtil.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapStore.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

namespace {

class MapLists : public testing::Test {
protected:
    MapLists() : home_(TestSupport::scratchHome()), project(home_->path()) {
        ProjUtil::ActiveProject().projectFolder = project;
    }
    QString in(const char* map, const char* file) const {
        return Paths::join(project, QString::fromLatin1(map), QString::fromLatin1(file));
    }
    // A map with the sheets 0101 and 0203.
    void makeMap(const char* name) {
        MapSession making;
        making.part<ProjectState>() = ProjUtil::state();
        const SessionScope scope(making);
        ProjUtil::ActiveProject().mapName = QString::fromLatin1(name);
        Files::makeFolder(ProjUtil::MapFolder());
        DefFiler::DefaultSheetIndex();
        RivData::map().sheet(2, 3) = RivData::map().sheet(1, 1);
        ASSERT_TRUE(DefFiler::SaveSheetIndex());
    }
    std::unique_ptr<QTemporaryDir> home_;
    QString project;
    ScriptedMessages said;
    MapSession session_;
    SessionScope scope_{session_};
};

} // namespace

TEST_F(MapLists, AProjectIsLookedThroughForItsMaps) {
    makeMap("SKOG");
    makeMap("akern");
    Files::makeFolder(in("RITVY.UBE", ""));
    Text::writeLines(in("SKOG", "KART.INI"), {"Titel=Stora skogen"});
    Text::writeLines(in("SKOG", "DELBLAD.LST"), {"0303 ; borta", "x", "0203 ; Norr"});
    Files::makeFolder(in("GAMMAL", ""));
    Files::writeAll(in("GAMMAL", "GAMM0000"), QByteArray(200, 'x'));
    RivData::map().sheet(5, 5).exists = true;

    const QStringList maps{"akern", "GAMMAL ;*", "SKOG ;Stora skogen"};
    EXPECT_EQ(RivWUtil::LoadProjectMaps(project), maps);
    EXPECT_EQ(Text::readLines(Paths::join(project, QStringLiteral("Kartor.lst"))).lines, maps);
    EXPECT_EQ(Text::readLines(in("SKOG", "DELBLAD.LST")).lines, (QStringList{"0101 ; ", "0203 ; Norr"}));
    EXPECT_FALSE(Paths::fileExists(in("GAMMAL", "DELBLAD.LST")));
    EXPECT_TRUE(RivData::SheetExists(5, 5)); // the open map is as it was
    EXPECT_FALSE(RivData::SheetExists(2, 3));

    Files::remove(in("akern", "DELBLAD.LST"));
    Files::makeFolder(in("akern", "DELBLAD.LST")); // one map's list that cannot be written
    EXPECT_EQ(RivWUtil::LoadProjectMaps(project), maps);
    EXPECT_TRUE(said.last().startsWith(QStringLiteral("Warning: "))) << said.last().toStdString();

    EXPECT_FALSE(RivWUtil::LoadProjectMaps(in("saknas", "")));
    EXPECT_TRUE(said.last().endsWith(QStringLiteral(" finns ej")));
}

TEST_F(MapLists, KeysOfAMap) {
    makeMap("SKOG");
    ProjUtil::ActiveProject().mapName = QStringLiteral("SKOG");
    Text::writeLines(in("SKOG", "kart.ini"), {"Titel=Skogen", "Maner=R Gammal"});
    EXPECT_TRUE(RivWUtil::WriteKartIniKey(QStringLiteral("Maner="), QStringLiteral(" P Skog ")));
    const QStringList lines = Text::readLines(in("SKOG", "KART.INI")).lines;
    EXPECT_EQ(lines, (QStringList{"Titel=Skogen", "Maner=P Skog", "PlotlogSvartVit=", "PlotlogFarg=", "Plotlog4Film=",
                                  "PlotlogFlerFilm=", "RitLista=", "Raster=", "Attribut="}));
    EXPECT_FALSE(RivWUtil::WriteKartIniKey(QStringLiteral("Okand"), {}));
    EXPECT_EQ(said.last(), QStringLiteral("Error: Fel i eller gammal KART.INI. Lagra om i Kartegenskaperna"));
    EXPECT_EQ(Text::readLines(in("SKOG", "KART.INI")).lines, lines);
}
