// What the map window's picture is made of.
#include "MapWindowFixture.h"
#include "maplib/definitions/DefFiler.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarFile.h"
#include "maplib/store/KarText.h"
#include "maplib/store/LagraFil.h"
#include "maplib/store/MapStore.h"
#include "plan/mapwindow/dialogs/DialogRows.h"
#include "plan/mapwindow/dialogs/FrmBytBl.h"
#include "plan/mapwindow/raster/FrameRasBakgrund.h"
#include "plan/mapwindow/raster/PictureParts.h"
#include "plan/mapwindow/window/LineEnds.h"
#include "plan/mapwindow/window/RedrawModes.h"
#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "tests/support/InWindow.h"

#include <QDir>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QPushButton>

namespace {

using RedrawModes::Mode;

class DrawingMode : public MapWindow {
protected:
    static constexpr Node empty{28000, 12000}; // where the sample map has nothing

    void SetUp() override {
        RedrawModes::settings() = {};
        MapWindow::SetUp();
        addDialogRows();
        // A second sheet that lies over the first one, with a building on its empty ground.
        sheet("0102", "yta 197 27000,11000 29000,11000 29000,13000 27000,13000 27000,11000\n");
        TDelbladRec& second = RivData::map().sheet(1, 2);
        second = RivData::map().currentSheet();
        second.layer = 2;
        ASSERT_TRUE(DefFiler::SaveSheetIndex());
    }
    void sheet(const QString& number, const QString& objects) {
        MapContents map;
        QString error;
        ASSERT_TRUE(KarText::toMap("karta bred\n" + objects, map, error)) << error.toStdString();
        ByteWriter bytes;
        KarFile::write(bytes, map);
        Files::writeAll(home->filePath("Ekbacken/Ekba" + number + ".KAR"), bytes.data());
    }
    QColor colourAt(Node at) {
        window->redraw();
        const QImage picture = window->picture();
        const QPointF place = window->graf().WindowToScreen(at);
        return picture.pixelColor((place * picture.width() / window->graf().window().width()).toPoint());
    }
};

} // namespace

TEST_F(DrawingMode, SheetsOfTheMapAreDrawnTogether) {
    EXPECT_EQ(colourAt(empty), Qt::white);
    for (const bool layered : {true, false}) {
        RedrawModes::settings().layered = layered;
        RedrawModes::setMode(Mode::Sheets);
        EXPECT_LT(colourAt(empty).lightness(), 100) << layered;
        RivData::map().sheet(1, 2).layer = -2; // not chosen
        EXPECT_EQ(colourAt(empty), Qt::white);
        RivData::map().sheet(1, 2).layer = 2;
        RedrawModes::setMode(Mode::OpenSheet);
        EXPECT_EQ(colourAt(empty), Qt::white);
    }
    EXPECT_TRUE(mapStore().areas(197).begin() != mapStore().areas(197).end());
    EXPECT_FALSE(mapStore().changed);
}

TEST_F(DrawingMode, ADrawListNamesSheetsAndCodes) {
    const struct {
        const char* list;
        bool building;
    } cases[] = {{"KAR;;0102;;", true}, {"KAR;;0102;NL7;", false}, {"- - KOD 1 2 Y197", true}, {"XYZ;;0102;;", false}};
    for (const auto& [list, building] : cases) {
        Text::writeLines(home->filePath("Ekbacken/R_TEST.INS"), {QString::fromUtf8(list)});
        RedrawModes::settings().drawList = "K TEST";
        RedrawModes::setMode(Mode::DrawList);
        EXPECT_EQ(colourAt(empty) != QColor(Qt::white), building) << list;
    }
    EXPECT_EQ(RedrawModes::PlotLogLineToSpec("- KARTA LOG 3 4 P1"), "KAR;KARTA;*3,4;;P1");
    const auto line = RedrawModes::ParseRedrawSpec("- KARTA LOG 3 4 P1");
    ASSERT_TRUE(line);
    EXPECT_EQ(line->map, "KARTA");
    EXPECT_EQ(line->sheets.fromRow * 10 + line->sheets.toColumn, 34);
    EXPECT_EQ(RedrawModes::status(false), "Uppritat med ritlistan: R_TEST  Utan ytor.");
}

TEST_F(DrawingMode, APlotLogShowsTextsToo) {
    RedrawModes::setMode(Mode::PlotLog);
    const QImage title = window->pictureOf({23500, 300, 28600, 1300});
    int dark = 0;
    for (int y = 0; y < title.height(); ++y)
        for (int x = 0; x < title.width(); ++x)
            dark += qGray(title.pixel(x, y)) < 100;
    EXPECT_GT(dark, 50);
}

TEST_F(DrawingMode, TheGridsLinesHaveNoJoints) { // though a picture is drawn in strips
    mapStore().clear();
    RivData::DrawOptions().grid = true;
    window->redraw();
    const QImage picture = window->picture();
    int lines = 0;
    for (int x = 0; x < picture.width(); ++x) {
        int dark = 0;
        for (int y = 0; y < picture.height(); ++y)
            dark += qGray(picture.pixel(x, y)) < 150;
        EXPECT_TRUE(dark < picture.height() / 2 || dark == picture.height()) << x << ": " << dark;
        lines += dark == picture.height();
    }
    EXPECT_GT(lines, 1);
}

// An aerial photo of some kilometres would take gigabytes.
TEST(Pictures, AreHeldAsFineAsTheyAreLookedAt) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("flyg.jpg");
    QImage whole(1603, 1201, QImage::Format_RGB32);
    for (int y = 0; y < whole.height(); ++y)
        for (int x = 0; x < whole.width(); ++x)
            whole.setPixel(x, y, qRgb(x / 7, y / 5, (x / 40 + y / 40) % 2 * 200));
    ASSERT_TRUE(whole.save(file, nullptr, 100));
    constexpr qint64 most = 200'000;
    PictureParts pictures;
    // Where the picture lies in a view of 300 x 200: all of it, closer and closer, beside the part seen last, on paper.
    const QRectF places[] = {{10, 10, 260, 180},        {-300, -200, 900, 700},   {-1000, -700, 1603, 1201},
                             {-1290, -990, 1603, 1201}, {-1500, -40, 1603, 1201}, {-9000, -6000, 16030, 12010}};
    for (const QRectF& at : places) {
        QImage seen(300, 200, QImage::Format_RGB32), plain = seen;
        seen.fill(Qt::white), plain.fill(Qt::white);
        QPainter painter(&seen), other(&plain);
        pictures.paint(painter, file, at, most);
        other.setRenderHint(QPainter::SmoothPixmapTransform);
        other.drawImage(at, whole.scaled(at.size().toSize().boundedTo(whole.size()), Qt::IgnoreAspectRatio,
                                         Qt::SmoothTransformation));
        double difference = 0;
        for (int y = 0; y < seen.height(); ++y)
            for (int x = 0; x < seen.width(); ++x)
                difference += std::abs(qGray(seen.pixel(x, y)) - qGray(plain.pixel(x, y)));
        EXPECT_LT(difference / (300 * 200), 3) << at.x();
        EXPECT_LE(pictures.heldPixels(), most);
    }
    QImage paper(1603, 1201, QImage::Format_RGB32); // more than may be held
    QPainter painter(&paper);
    pictures.paint(painter, file, paper.rect(), most);
    EXPECT_LE(pictures.heldPixels(), most);
    for (const QPoint at : {QPoint(5, 5), QPoint(1000, 900), QPoint(1600, 1190)})
        EXPECT_NEAR(qRed(paper.pixel(at)), qRed(whole.pixel(at)), 9) << at.x();
}

TEST_F(DrawingMode, APictureLiesUnderTheMap) {
    QImage red(100, 100, QImage::Format_RGB32);
    red.fill(Qt::red);
    red.save(home->filePath("Ekbacken/flyg.jpg"), nullptr, 100);
    // From 200 m west to 200 m east of the place, 4 m a pixel.
    const PointD at = RivData::ToWorld({double(empty.x), double(empty.y)});
    Text::writeLines(home->filePath("Ekbacken/flyg.jgw"),
                     {"4", "0", "0", "-4", QString::number(at.x - 198, 'f', 1), QString::number(at.y + 198, 'f', 1)});
    RasterBackground::current() = RasterBackground::ParseRasterSetting("A-;flyg.jgw;");
    EXPECT_EQ(RasterBackground::fault(RasterBackground::current()), "");
    EXPECT_GT(colourAt(empty).red(), 240);
    EXPECT_LT(colourAt(empty).green(), 20);
    EXPECT_EQ(colourAt({empty.x, empty.y + 2500}), Qt::white);
    EXPECT_NE(colourAt({16000, 16000}).green(), 0); // a stand lies over it

    const TRasterInfo typed{true, false, "flyg.jpg", {}, 1452500, 6346000, 0.5};
    EXPECT_EQ(RasterBackground::ParseRasterSetting(RasterBackground::SettingsText(typed)), typed);
    RasterBackground::current() = {};
    EXPECT_EQ(colourAt(empty), Qt::white);
}

TEST_F(DrawingMode, PicturesForOthersHaveFinerTilesThanTheWindow) {
    const PointD at = RivData::ToWorld({double(empty.x), double(empty.y)});
    TRasterCache cache;
    for (const auto& [level, colour] : {std::pair(RasterLevel::Overview, Qt::red), {RasterLevel::Detail, Qt::blue}}) {
        cache.tiles[size_t(level)] = {{at.x - 50, at.y - 50, at.x + 50, at.y + 50}};
        QImage tile(100, 100, QImage::Format_RGB32);
        tile.fill(colour);
        ASSERT_TRUE(tile.save(RasterUtil::TileFileName(home->filePath("Ekbacken"), level, 0), nullptr, 100));
    }
    ASSERT_TRUE(RasterUtil::WriteRasterDat(home->filePath("Ekbacken"), cache));
    RasterBackground::current().active = RasterBackground::current().fitted = true;
    EXPECT_GT(colourAt(empty).red(), 200);
    const QImage exact = window->pictureOf({empty.x - 300, empty.y - 300, empty.x + 300, empty.y + 300});
    EXPECT_GT(QColor(exact.pixel(exact.rect().center())).blue(), 200);
    RasterBackground::current() = {};
}

TEST_F(DrawingMode, SaysThatTilesAreDamaged) {
    RasterBackground::current().active = RasterBackground::current().fitted = true;
    Files::writeAll(home->filePath("Ekbacken/RASTER.DAT"), QByteArray(900, '\x5a'));
    EXPECT_TRUE(window->reload());
    EXPECT_TRUE(user.said().join(' ').contains("RASTER.DAT är skadad")) << user.said().join('\n').toStdString();
    RasterBackground::current() = {};
}

TEST_F(DrawingMode, AnotherSheetBecomesTheOpenOne) {
    const auto change = [](int from, int to) {
        inWindow([=](QDialog& form) {
            auto* list = form.findChild<QListWidget*>("ListBoxSkikt");
            EXPECT_EQ(list->currentRow(), from);
            list->setCurrentRow(to);
            form.accept();
        });
        EXPECT_TRUE(FrmBytBl::RunBytDelblad());
    };
    change(0, 1);
    EXPECT_EQ(window->property().sheet, "0102");
    EXPECT_EQ(std::distance(mapStore().areas(197).begin(), mapStore().areas(197).end()), 1);
    EXPECT_NE(colourAt({5000, 11000}), Qt::white); // the former one is still seen beneath

    change(1, 0);
    EXPECT_NE(colourAt({5000, 11000}), Qt::white);
    EXPECT_NE(colourAt(empty), Qt::white);
    RedrawModes::settings().over = {{home->path(), "Ekbacken", {{1, 1}}}}; // when another map was the open one
    mapStore().clear();
    EXPECT_EQ(colourAt({5000, 11000}), Qt::white) << "an open sheet is drawn as it is";
    RedrawModes::setMode(Mode::Sheets); // has the kept sheet among its own
    EXPECT_EQ(RedrawModes::layers(true).size(), 2u);
    RedrawModes::setMode(Mode::OpenSheet);
    for (const char* said : {"Aktuellt delblad uppritad.  Utan ytor.", "Aktuellt delblad uppritad."}) {
        EXPECT_TRUE(MapCommands::run("FarglagdaYtor"));
        EXPECT_EQ(window->findChild<QLabel*>("StatusPanel1")->text(), said);
        EXPECT_EQ(colourAt(empty), Qt::white);
    }
}

TEST_F(DrawingMode, FlagsShowWhereLinesOfOtherSheetsEnd) {
    const int code = LagraFil::TransferCode();
    ASSERT_GE(code, 0);
    sheet("0102", "linje 35 27000,11000 27500,11500\nlinje 35 1000,1000 2000,1000 2000,2000 1000,1000\n");
    const Nodes ends = RedrawModes::lineEnds();
    EXPECT_EQ(ends, (Nodes{{27000, 11000}, {27500, 11500}})); // a closed line has none
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(LineEnds::mark(ends));
        const auto flags = mapStore().lines(code);
        EXPECT_EQ(std::distance(flags.begin(), flags.end()), 2);
    }
    EXPECT_FALSE(mapStore().changed);
    LineEnds::clear();
    EXPECT_FALSE(mapStore().hasObjects(ObjectType::Line, code));
}

TEST_F(DrawingMode, TilesAreMadeOfPicturesInAFolder) {
    QImage red(400, 300, QImage::Format_RGB32);
    red.fill(Qt::red);
    ASSERT_TRUE(QDir(home->path()).mkdir("Foton"));
    red.save(home->filePath("Foton/flyg.jpg"), nullptr, 100);
    Text::writeLines(home->filePath("Foton/flyg.jgw"), {"5", "0", "0", "-5", "1451000", "6346500"});
    TFrameRasBakgrund page;
    user.input(home->filePath("Foton/flyg.jpg"));
    page.findChild<QPushButton*>("ButtonValjFil")->click();
    EXPECT_EQ(page.info().north, 6346500) << "as the file beside the picture says";
    page.LoadInfo(RasterBackground::ParseRasterSetting("AC;"));
    EXPECT_FALSE(page.IsValid());
    user.input(home->filePath("Foton"));
    page.findChild<QPushButton*>("ButtonSkapaKartanpassade")->click();
    ASSERT_TRUE(page.IsValid()) << user.said().join("; ").toStdString();
    RasterBackground::current() = page.info();
    EXPECT_GT(colourAt(empty).red(), 240);
    EXPECT_LT(colourAt(empty).green(), 20);
    RasterBackground::current() = {};
}
