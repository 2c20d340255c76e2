// Every file that the map library reads, as the installation has it, cut, lengthened and with random bytes in it.
#include "maplib/MapSession.h"
#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapStore.h"
#include "maplib/store/SheetFile.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "tests/support/TestSupport.h"

#include <QFile>
#include <gtest/gtest.h>
#include <random>

namespace {

class DamagedFiles : public testing::Test {
protected:
    void SetUp() override {
        const QString home = Paths::programFolder();
        ASSERT_TRUE(ProjUtil::LoadStartSettings(Paths::join(home, QStringLiteral("RIVYSTAR.INI"))));
        ProjUtil::ActiveProject().mapName = QStringLiteral("Ekbacken");
        ASSERT_TRUE(DefFiler::LoadProject(home)) << said.last().toStdString();
        ASSERT_EQ(DefFiler::LoadActiveMap(), DefFiler::Lack::Nothing);
    }
    static void put(const QString& path, const QByteArray& bytes) {
        QFile file(Paths::resolve(path));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(bytes);
    }

    std::unique_ptr<QTemporaryDir> home_ = TestSupport::copyOfInstallation();
    MapSession map_;
    SessionScope scope_{map_};
    ScriptedMessages said;
};

} // namespace

TEST_F(DamagedFiles, AreReadWithinTheirBoundsAndTheWholeFileIsReadAgain) {
    const auto setting = [](const char* kind, const char* spec) {
        return ProjUtil::SettingsFilePath(QLatin1String(kind), QLatin1String(spec));
    };
    const QString fonts = DefFiler::FontsFolder();
    const QString selection = setting("S_", "K VAL");
    ByteWriter codes;
    codes.i32(2);
    for (const int count : Codes::count) {
        codes.i16(count);
        codes.zeros(count);
    }
    codes.zeros(5);
    put(selection, codes.data());
    sheetFile().setPath(ProjUtil::SheetFileName(1, 1));

    const auto symbology = [path = setting("M_", "P SKOG")] {
        LagraMan::ForgetLoadedManer();
        return LagraMan::LoadManer(path);
    };
    const auto attributes = [path = setting("Ia", "P SKOG")] {
        LagraKod::LoadAttributeDefs({}); // forgets what was read before
        LagraKod::LoadAttributeDefs(path);
        LagraKod::SetupAttributeCodes(QStringLiteral("*"));
        return LagraKod::HasAttributeDefs();
    };
    const auto map = [] {
        mapStore().clear();
        return LagraFil::LoadMap() == LagraFil::LoadResult::Loaded;
    };
    const struct {
        QString path;
        std::function<bool()> read;
        bool cutIsSeen; // a shorter file is always an error
    } cases[]{
        {Paths::join(Paths::programFolder(), "RIVDEF.DAT"), [] { return DefFiler::LoadRivDef(); }, true},
        {DefFiler::SheetIndexPath(Paths::programFolder(), "Ekbacken"), DefFiler::LoadSheetIndex, false},
        {setting("M_", "P SKOG"), symbology, true},
        {setting("Ia", "P SKOG"), attributes, false},
        {Paths::join(fonts, "TEXTFON2.DAT"), [] { return DefFiler::LoadRivDef(); }, true},
        {Paths::join(fonts, "SYM.DAT"), [] { return DefFiler::LoadSymbolLibrary(); }, true},
        {Paths::join(fonts, "BOKSTBR2.TAB"), [&] { return LagraTxt::LoadLetterWidths(fonts, {}); }, true},
        {sheetFile().path(), map, false}, // older ones end before their symbols
        {selection, [] { return RivUrval::LoadCodeSelection("K VAL", RivData::map().selection); }, true},
    };
    std::mt19937 random(11);
    for (const auto& c : cases) {
        const QByteArray good = Files::readAll(c.path).value_or(QByteArray());
        ASSERT_GT(good.size(), 100) << c.path.toStdString();
        ASSERT_TRUE(c.read()) << c.path.toStdString() << ' ' << said.last().toStdString();
        const auto at = [&] { return qsizetype(random() % size_t(good.size())); };
        for (int i = 0; i < 40; ++i) {
            // An empty map is a map, and older ones end before their texts.
            put(c.path, good.first(good.size() / 20 + at() * 17 / 20));
            EXPECT_FALSE(c.read() && c.cutIsSeen) << c.path.toStdString();
            put(c.path, good + good.first(at()));
            c.read();
        }
        for (int i = 0; i < 200; ++i) {
            QByteArray bytes = good;
            for (int n = 1 << random() % 8; n > 0; --n)
                bytes[at()] = char(random());
            put(c.path, bytes);
            c.read();
        }
        put(c.path, good);
        EXPECT_TRUE(c.read()) << c.path.toStdString() << ' ' << said.last().toStdString();
    }
}
