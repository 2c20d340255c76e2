// The legends window and the rectangle window over the sample map.
#include "MapWindowFixture.h"
#include "maplib/drawfile/FrmLegen.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapEdit.h"
#include "maplib/store/MapStore.h"
#include "plan/mapedit/windows/FrmRekt.h"
#include "plan/mapwindow/legend/LegendLists.h"
#include "plan/mapwindow/legend/TFormLegender.h"
#include "platform/base/Text.h"
#include "tests/support/InWindow.h"

#include <QPushButton>
#include <QTabWidget>
#include <QTableWidget>

namespace {

class Legends : public MapWindow {
protected:
    QString file(const QString& name) { return home->filePath("Ekbacken/" + name); }
    static void press(QDialog& window, const char* button) { window.findChild<QPushButton*>(button)->click(); }
};

} // namespace

TEST_F(Legends, ALegendGoesIntoTheMapAndOut) {
    const auto frames = [] { return std::distance(mapStore().lines(2).begin(), mapStore().lines(2).end()); };
    inWindow([&](QDialog& form) {
        auto* files = form.findChild<QTableWidget*>("StringGridLegfil");
        ASSERT_EQ(files->rowCount(), 4);
        EXPECT_EQ(files->item(1, 1)->text(), "60 * 141");
        files->selectRow(1);
        user.answer(Answer::Yes).answer(Answer::Yes).answer(Answer::Yes);
        press(form, "ButtonLegfilTillKarta");
        EXPECT_EQ(frames(), 2) << user.said().join('|').toStdString();
        press(form, "ButtonLegfilFranKarta");
        EXPECT_EQ(frames(), 0);
        form.reject();
    });
    FrmLegen::ShowLegends();
    EXPECT_EQ(user.last(), "Ask: Ta bort \"ATGARD.LEG\" från kartan.");
}

TEST_F(Legends, APlaceIsPointedOutInTheMap) {
    Text::writeLines(file("TEMA.LEG"), {"", "0 0 R2 20 10"});
    inWindow([&](QDialog& form) {
        auto* files = form.findChild<QTableWidget*>("StringGridLegfil");
        files->selectRow(3);
        EXPECT_FALSE(form.findChild<QPushButton*>("ButtonLegfilTillKarta")->isEnabled());
        press(form, "ButtonPekaUtbredning");
    });
    FrmLegen::ShowLegends();
    TFormRektangel& rectangle = FrmRekt::window();
    ASSERT_TRUE(rectangle.isVisible());
    const QPoint corner = pixel({24500, 5000}), opposite = pixel({27000, 6500});
    QTimer::singleShot(50, [&] { QTest::mouseClick(map(), Qt::LeftButton, {}, opposite); });
    QTest::mouseClick(map(), Qt::LeftButton, {}, corner);
    QTRY_VERIFY_WITH_TIMEOUT(rectangle.rectangle().x1 > rectangle.rectangle().x0, 2000);
    inWindow([&](QDialog& form) { form.reject(); }); // it comes back
    rectangle.findChild<QPushButton*>("BitBtnOk")->click();
    const auto placed = FrmLegen::ReadPlacement(file("TEMA.LEG"));
    ASSERT_TRUE(placed);
    EXPECT_NEAR(placed->x0, 24500, 60);
    EXPECT_NEAR(placed->y1, 6500, 60);
    EXPECT_EQ(Text::readLines(file("TEMA.LEG")).lines.value(1), "0 0 R2 20 10");
}

TEST_F(Legends, TextsOfTheMapAreWrittenBack) {
    inWindow([&](QDialog& form) {
        auto* texts = form.findChild<QTableWidget*>("StringGridStyrTexter");
        ASSERT_EQ(texts->item(4, 2)->text(), "%Kommun%");
        texts->item(4, 1)->setText("Nybro");
        texts->item(4, 0)->setText("I:");
        texts->item(5, 1)->setText({}); // stays as it is
        user.answer(Answer::Yes);
        press(form, "ButtonUppdateraKartTexter");
        form.reject();
    });
    FrmLegen::ShowLegends();
    const auto texts = LegendLists::controlTexts();
    EXPECT_EQ(texts[4].text, "Nybro");
    EXPECT_EQ(texts[4].caption, "I:");
    EXPECT_EQ(texts[5].text, "Jönköpings län");
    EXPECT_EQ(LegendLists::find(LegendLists::Search::MapText, "nybro").size(), 1u);
    EXPECT_EQ(LegendLists::find(LegendLists::Search::RegisterText, "%Kom").size(), 1u);
}

TEST_F(Legends, ATextThatStandsTwiceIsChangedInEitherRow) {
    constexpr int legend = 6;
    MapEdit edit;
    for (const Ref<TextGroup> group : edit.objects<TextGroup>(ObjectType::Text, legend))
        if (edit.find(group)->name.startsWith("%Kommun%"))
            edit.add(ObjectType::Text, legend, TextGroup(*edit.find(group)));
    edit.commit();
    inWindow([&](QDialog& form) {
        form.findChild<QTableWidget*>("StringGridStyrTexter")->item(4, 1)->setText("Nybro");
        user.answer(Answer::Yes);
        press(form, "ButtonUppdateraKartTexter");
        form.reject();
    });
    FrmLegen::ShowLegends();
    EXPECT_EQ(LegendLists::find(LegendLists::Search::MapText, "Nybro").size(), 2u);
}

TEST(Rectangles, AreTakenHoldOfByCornersAndMiddles) {
    using FrmRekt::Handle;
    const Box r{100, 100, 300, 200};
    const struct {
        Node at;
        Handle handle;
        Node to;
        std::optional<Box> made;
    } cases[] = {
        {{102, 99}, Handle::TopLeft, {50, 60}, Box{50, 60, 300, 200}},
        {{301, 150}, Handle::Right, {400, 10}, Box{100, 100, 400, 200}},
        {{200, 203}, Handle::Bottom, {0, 250}, Box{100, 100, 300, 250}},
        {{150, 100}, Handle::Whole, {160, 110}, Box{110, 110, 310, 210}},
        {{150, 150}, Handle::Whole, {160, 150}, std::nullopt}, // level: more often a slip
        {{10, 10}, Handle::None, {20, 30}, Box{10, 10, 20, 30}},
        {{10, 10}, Handle::None, {10, 30}, std::nullopt},
        {{298, 198}, Handle::BottomRight, {50, 50}, Box{50, 50, 100, 100}}, // turned over
    };
    for (const auto& [at, handle, to, made] : cases) {
        EXPECT_EQ(FrmRekt::handleAt(r, at, 5), handle) << at.x << ' ' << at.y;
        EXPECT_EQ(FrmRekt::moved(r, handle, at, to), made) << at.x << ' ' << at.y;
    }
}
