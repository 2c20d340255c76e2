// A map that is opened from nothing but its place.
#include "maplib/definitions/OpenMap.h"
#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivDef.h"
#include "maplib/draw/MapPicture.h"
#include "maplib/state/RivData.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "tests/maplib/store/AddObject.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>

namespace {

class OpenedMap : public testing::Test {
protected:
    // A project of its own with the sample's map, under another program folder.
    QString projectApart() {
        const QString project = home_->filePath(QStringLiteral("Planer")), file = QStringLiteral("/RIVDEF.DAT");
        auto definitions = *RivDefFile::read(*Files::readAll(home_->path() + file));
        definitions.projects = {QStringLiteral("."), QStringLiteral("/home/anna/gransyn")};
        EXPECT_TRUE(Files::makeFolder(project) && Files::writeAll(project + file, definitions.write()));
        EXPECT_TRUE(Files::rename(home_->filePath(map_), project + u'/' + map_));
        return project;
    }
    QImage picture(const QString& project) {
        QString error;
        const QImage image = MapPicture::draw({project, map_, {600, 600}}, &error);
        EXPECT_EQ(image.isNull(), !error.isEmpty()) << error.toStdString();
        return image;
    }

    const QString map_ = QStringLiteral("Ekbacken");
    std::unique_ptr<QTemporaryDir> home_ = TestSupport::copyOfInstallation();
    ScriptedMessages said_;
};

} // namespace

TEST_F(OpenedMap, LooksTheSameWhereverItsProjectLies) {
    const QImage whole = picture(home_->path());
    ASSERT_FALSE(whole.isNull());
    EXPECT_EQ(picture(projectApart()), whole);
    EXPECT_EQ(said_.said(), QStringList());
}

TEST_F(OpenedMap, SaysWhatIsMissing) {
    const auto error = [&](const QString& map, const QString& sheet) {
        return OpenMap({home_->path(), map, sheet}).error();
    };
    EXPECT_EQ(error(map_, QStringLiteral("0101")), QString());
    EXPECT_EQ(error(map_, QStringLiteral("0102")), QStringLiteral("Kartbladet 0102 saknas."));
    EXPECT_EQ(error(QStringLiteral("Borta"), {}), QStringLiteral("Fel vid inläsning av \"0000\" filen."));
    ASSERT_TRUE(Files::writeAll(home_->filePath(QStringLiteral("Ekbacken/Ekba0101.KAR")), "trasig"));
    EXPECT_TRUE(error(map_, QStringLiteral("*")).contains(QStringLiteral("Ekba0101.KAR: ")));
    ASSERT_TRUE(Files::remove(home_->filePath(QStringLiteral("RIVDEF.DAT"))));
    EXPECT_EQ(error(map_, {}), QStringLiteral("Fel vid inläsning av filen \"rivdef.dat\"."));
    EXPECT_EQ(said_.said(), QStringList());
}

// Each in a program of its own, with the sheets' locks and without.
TEST_F(OpenedMap, TwoPlannersLoseNothingOfEachOther) {
    const QString file = home_->filePath(QStringLiteral("RIVDEF.DAT"));
    const MapPlace place{home_->path(), map_, QStringLiteral("0101")};
    const auto draw = [](const OpenMap& map) {
        const SessionScope here(map.session());
        addObject(90, Line({{1000, 1000}, {2000, 2000}}));
    };
    const auto drawn = [](const OpenMap& map) {
        const SessionScope here(map.session());
        return std::distance(mapStore().lines(90).begin(), mapStore().lines(90).end());
    };
    int before = 0;
    for (const bool locks : {true, false}) {
        auto definitions = *RivDefFile::read(*Files::readAll(file));
        definitions.block[RivDefFile::Program][77] = locks;
        ASSERT_TRUE(Files::writeAll(file, definitions.write()));
        OpenMap mine(place);
        for (int times = 0; locks && times < 3; ++times)
            said_.answer(Answer::Yes); // the sheet is to be hers, mine, and mine
        {
            OpenMap hers(place);
            EXPECT_TRUE(hers.take());
            draw(hers);
            EXPECT_EQ(mine.take(), !locks);
            EXPECT_TRUE(hers.save());
        }
        draw(mine);
        EXPECT_TRUE(mine.take());
        EXPECT_TRUE(mine.changedByOthers());
        EXPECT_FALSE(mine.save());
        ASSERT_TRUE(mine.readAgain());
        EXPECT_EQ(drawn(mine), before + 1);
        draw(mine);
        EXPECT_TRUE(mine.save());
        EXPECT_FALSE(mine.changedByOthers());
        before += 2;
        EXPECT_EQ(drawn(OpenMap(place)), before);
    }
}

TEST_F(OpenedMap, TheIndexThatAnotherHasWrittenIsNotReplaced) {
    const MapPlace place{home_->path(), map_, {}};
    const OpenMap mine(place), hers(place);
    const auto save = [](const OpenMap& map, double scale) {
        const SessionScope here(map.session());
        RivData::map().para.scale = scale;
        return DefFiler::SaveSheetIndex();
    };
    EXPECT_TRUE(save(hers, 5000));
    EXPECT_TRUE(save(hers, 2000));
    EXPECT_FALSE(save(mine, 20000));
    const OpenMap now(place);
    EXPECT_EQ(now.session().part<MapState>().para.scale, 2000);
}
