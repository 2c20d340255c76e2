#include "MapWindowFixture.h"

#include "maplib/draw/RitaText.h"
#include "maplib/state/RivData.h"
#include "plan/mapwindow/print/FrmPrint.h"
#include "plan/mapwindow/print/PictureFile.h"
#include "platform/base/Files.h"
#include "platform/base/Paths.h"
#include "tests/maplib/store/AddObject.h"
#include "tests/support/FullDisk.h"
#include "tests/support/InWindow.h"

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QProcess>
#include <QPushButton>
#include <QRadioButton>

namespace {

PrintPlan planOf(QSizeF section, QSize page) {
    PrintPlan plan;
    plan.section = {{1000, 2000}, section};
    plan.page = page;
    plan.dpi = 254; // ten pixels a millimetre; a map unit of 0.01 mm is a tenth of one at the map's scale
    return plan;
}

TEST(PrintPlan, aSmallSectionStandsInTheMiddleAndALargeOneIsCut) {
    PrintPlan plan = planOf({10000, 5000}, {2000, 1000});
    plan.plan();
    EXPECT_TRUE(plan.possible && plan.smallerThanPage() && !plan.largerThanPage());
    EXPECT_EQ(plan.pageAt(0, 0).place, QRect(500, 250, 1000, 500));
    EXPECT_EQ(plan.pageAt(0, 0).origin, QPointF(1000 - 5000, 2000 - 2500));
    EXPECT_EQ(plan.fitScale, 5000);
    plan.scale = 2000;
    plan.plan();
    EXPECT_TRUE(plan.largerThanPage());
    EXPECT_EQ(plan.pageAt(0, 0).place, QRect(0, 0, 2000, 1000));
    EXPECT_EQ(plan.pageAt(0, 0).origin, QPointF(1000, 2000));
}

TEST(PrintPlan, pagesOverlapAndJoin) {
    PrintPlan plan = planOf({30000, 15000}, {2000, 1000});
    plan.severalPages = true;
    plan.overlapMm = 10;
    plan.plan();
    ASSERT_TRUE(plan.possible);
    EXPECT_EQ(plan.columns, 2);
    EXPECT_EQ(plan.rows, 2);
    const auto first = plan.pageAt(0, 0), second = plan.pageAt(1, 1);
    EXPECT_EQ(second.origin - first.origin, QPointF(19000, 9000)); // a page less the overlap
    EXPECT_EQ(first.place.right() + second.place.width() - 100 - first.place.left() + 1, 3000);
    plan.overlapMm = 60; // more than half a page's height
    plan.plan();
    EXPECT_FALSE(plan.possible);
    plan.overlapMm = 0;
    plan.scale = 140; // too many pages
    plan.plan();
    EXPECT_FALSE(plan.possible);
}

class Paper : public MapWindow {
protected:
    void SetUp() override {
        MapWindow::SetUp();
        mapStore().clear();
    }
    static void write(Node at, Node towards) {
        MapText text;
        text.placement.text = QStringLiteral("TEXT");
        RitaText::SetTextPlacement(text, at, towards, towards != Node(), false, false, 5);
        addObject(ObjectType::Text, 0, {{}, {text.placement}, {}});
    }
    QImage printed() { // at 1:10 000, ten pixels a millimetre
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFormat(QPrinter::PdfFormat);
        const QString pdf = home->filePath("karta.pdf"), picture = home->filePath("karta.png");
        printer.setOutputFileName(pdf);
        PrintPlan plan;
        plan.section = {0, 0, 15000, 20000};
        plan.dpi = printer.resolution();
        plan.page = printer.pageLayout().paintRectPixels(printer.resolution()).size();
        plan.unitMm = RivData::UnitMm();
        plan.mapScale = RivData::MapScale();
        plan.scale = 10000;
        plan.plan();
        EXPECT_TRUE(plan.possible);
        EXPECT_TRUE(FrmPrint::print(printer, plan, *window)) << user.said().join('\n').toStdString();
        EXPECT_EQ(QProcess::execute(
                      "gs", {"-q", "-dBATCH", "-dNOPAUSE", "-sDEVICE=png16m", "-r254", "-sOutputFile=" + picture, pdf}),
                  0);
        return QImage(picture);
    }
};

TEST_F(Paper, lengthsAreTrueAndTextsThere) {
    addObject(96, Line({{2000, 5000}, {12000, 5000}})); // a kilometre
    write({7000, 9000}, {});
    const QImage page = printed();
    int left = page.width(), right = 0, line = 0, below = 0;
    for (int y = 0; y < page.height(); ++y)
        for (int x = 0; x < page.width(); ++x)
            if (qGray(page.pixel(x, y)) < 128)
                left = std::min(left, x), right = std::max(right, x), line = line ? line : y, below = y;
    EXPECT_NEAR(right - left, 1000, 3); // 100 mm
    EXPECT_NEAR(below - line, 400, 40);
}

TEST_F(Paper, hasTheOtherSheetsThatTheWindowShows) {
    addObject(96, Line({{2000, 5000}, {12000, 5000}}));
    ViewMain::drawing().layers = [other = MapLayer::current()](bool areas) {
        return std::vector{other, MapLayer::current(areas)};
    };
    mapStore().clear();
    const QImage page = printed();
    int dark = 0;
    for (int y = 0; y < page.height(); ++y)
        for (int x = 0; x < page.width(); ++x)
            dark += qGray(page.pixel(x, y)) < 128;
    EXPECT_GT(dark, 1000);
}

TEST_F(Paper, nothingRunsOutOfItsSection) {
    RivData::DrawOptions().grid = true; // drawn last
    const QImage page = printed();
    const auto inked = [&](int x, int y) { return qGray(page.pixel(x, y)) < 200; };
    int left = page.width(), right = 0, thickest = 0;
    for (int y = 0; y < page.height(); ++y)
        for (int x = 0, run = 0; x < page.width(); ++x) {
            if (inked(x, y)) {
                ++run, left = std::min(left, x), right = std::max(right, x);
                continue;
            }
            if (run < 100) // a column's
                thickest = std::max(thickest, run);
            run = 0;
        }
    EXPECT_NEAR(right - left, 1500, 3);
    EXPECT_NEAR(thickest, 2, 1); // 0.2 mm
}

TEST_F(Paper, turnedTextsKeepTheLettersOfTheirFont) {
    const auto ink = [this] {
        const QImage page = printed();
        double all = 0;
        for (int y = 0; y < page.height(); ++y)
            for (int x = 0; x < page.width(); ++x)
                all += 255 - qGray(page.pixel(x, y));
        return all;
    };
    write({7000, 9000}, {});
    const double level = ink();
    mapStore().clear();
    write({7000, 9000}, {7000, 5000});
    EXPECT_NEAR(ink() / level, 1, 0.03);
}

TEST_F(Paper, aFullDiskLeavesTheOldPdf) {
    printed();
    const auto old = Files::readAll(home->filePath("karta.pdf"));
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(home->filePath("karta.pdf"));
    PrintPlan plan = planOf({15000, 20000}, printer.pageLayout().paintRectPixels(printer.resolution()).size());
    plan.dpi = printer.resolution();
    plan.plan();
    {
        const FullDisk full;
        EXPECT_FALSE(FrmPrint::print(printer, plan, *window));
    }
    EXPECT_TRUE(user.last().contains("karta.pdf kan inte sparas")) << user.last().toStdString();
    EXPECT_EQ(Files::readAll(home->filePath("karta.pdf")), old);
}

TEST_F(MapWindow, picturesAreNoLargerThanTheDrawingArea) {
    const Box all = window->drawingArea();
    window->centre({12000, 9000}, 0.1);
    const QImage whole = window->pictureOf(all), screen = window->pictureOf(window->visible());
    const double most = RivData::map().display.sheetMemory * 1e6;
    EXPECT_LE(double(whole.width()) * whole.height(), most);
    EXPECT_GT(double(whole.width()) * whole.height(), most / 2);
    EXPECT_NEAR(screen.width(), window->graf().window().width(), 20);
}

TEST_F(MapWindow, aJpegLiesWhereTheMapLies) {
    const QString file = home->filePath("bild.jpg");
    const Box area{1000, 2000, 5000, 4000};
    const QImage picture = window->pictureOf(area);
    const double metres = window->unitsPerPixel() * RivData::UnitGround();
    ASSERT_TRUE(SaveImageAsJpeg(file, picture, metres, RivData::ToWorld({1000, 2000})));
    QProcess gdal;
    gdal.start("gdalinfo", {file});
    ASSERT_TRUE(gdal.waitForFinished());
    const QString said = gdal.readAll();
    const PointD corner = RivData::ToWorld({1000, 2000});
    const auto origin = said.section("Origin = (", 1).section(')', 0, 0).split(',');
    ASSERT_EQ(origin.size(), 2) << said.toStdString();
    EXPECT_NEAR(origin[0].toDouble(), corner.x, metres);
    EXPECT_NEAR(origin[1].toDouble(), corner.y, metres);
    EXPECT_FALSE(SaveImageAsJpeg(home->filePath("saknas/bild.jpg"), picture, metres, corner));
}

TEST_F(MapWindow, ADumpOfTheScreenHasNoGroundBesideTheMap) {
    window->resize(1200, 500);
    window->showWholeInWindow();
    inWindow([](QDialog& dialog) {
        const auto* size = dialog.findChild<QLabel*>("LabelUtsnitt");
        const QString seen = size->text();
        dialog.findChild<QRadioButton*>("RadioHelaKartan")->click();
        EXPECT_EQ(seen, size->text());
        dialog.reject();
    });
    EXPECT_TRUE(MapCommands::run("SkrivUt"));
}

TEST_F(MapWindow, thePrintDialogRefusesWhatIsNoScale) {
    const QRectF all(0, 0, 24000, 19000);
    TFormPrinta dialog({all, all, QRectF()}, window);
    auto* ok = dialog.findChild<QPushButton*>();
    for (QPushButton* button : dialog.findChildren<QPushButton*>())
        if (button->text().contains("OK"))
            ok = button;
    const struct {
        const char* scale;
        bool good;
    } cases[] = {{"10000", true}, {"12500,5", true}, {"0", false}, {"-5", false}, {"tio", false}, {"", false}};
    for (const auto& [scale, good] : cases) {
        dialog.findChild<QLineEdit*>("EditSkala")->setText(scale);
        EXPECT_EQ(ok->isEnabled(), good) << scale;
    }
    // Nothing is cut off unless the user wants it so.
    auto* pages = dialog.findChild<QCheckBox*>("CheckBoxFleraSidor");
    auto* field = dialog.findChild<QLineEdit*>("EditSkala");
    field->setText("1000");
    EXPECT_TRUE(pages->isChecked());
    field->setText("1000000");
    EXPECT_FALSE(pages->isChecked());
    field->setText("1000");
    pages->click();
    field->setText("900");
    EXPECT_FALSE(pages->isChecked());
}

} // namespace
