// The windows that choose sheets, extents, extracts and transformations.
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/extents/FrmUtbre.h"
#include "maplib/dialogs/extents/FrmUtsni.h"
#include "maplib/dialogs/places/FrmTrans.h"
#include "maplib/dialogs/settings/FrameLista.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "tests/support/InWindow.h"
#include "tests/support/TestSupport.h"

#include <QComboBox>
#include <QDir>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTableWidget>

namespace {

class Extents : public testing::Test {
protected:
    Extents() {
        auto& project = ProjUtil::ActiveProject();
        project.projectFolder = home_->path();
        project.mapName = QStringLiteral("SKOG");
        QDir(home_->path()).mkpath(QStringLiteral("SKOG"));
        MapState& map = RivData::map();
        map.para = {20, 0.05, 10000, 10000, {1360000, 6210000}};
        map.updateResolution(); // half a metre
        TDelbladRec& sheet = map.sheet(1, 1);
        sheet.exists = true;
        sheet.x0 = sheet.y0 = 0;
        sheet.w = sheet.h = 10000;
    }
    template <class Widget> static Widget& in(QWidget& window, const char* name) {
        auto* found = window.findChild<Widget*>(QLatin1String(name));
        EXPECT_TRUE(found) << name;
        return *found;
    }
    static void picture(QWidget& window) {
        if (const QByteArray folder = qgetenv("GRANSYN_PICTURES"); !folder.isEmpty())
            window.grab().save(QString::fromLocal8Bit(folder) + u'/' + window.objectName() + QStringLiteral(".png"));
    }
    std::unique_ptr<QTemporaryDir> home_ = TestSupport::scratchHome();
    MapSession session_;
    SessionScope scope_{session_};
    ScriptedMessages said_;
};

} // namespace

TEST_F(Extents, SheetsAreChosenByRowAndColumn) {
    TDelbladUrval sheets;
    sheets.kind = TDelbladUrval::Current;
    QComboBox combo;
    inWindow([&](QDialog& window) {
        in<QRadioButton>(window, "RadioDelblad3").click();
        auto& ok = in<QPushButton>(window, "BitBtnOk");
        auto& row = in<QLineEdit>(window, "EditFranRad");
        row.setText(QStringLiteral("11"));
        EXPECT_FALSE(ok.isEnabled());
        row.setText(QStringLiteral("3"));
        picture(window);
        ok.click();
    });
    EXPECT_TRUE(FrmBlaUr::EditDelbladUrval(true, false, &combo, sheets));
    EXPECT_EQ(sheets.kind, TDelbladUrval::Range);
    EXPECT_EQ(sheets.fromRow, 3);
    EXPECT_EQ(combo.currentText(), QStringLiteral("Intervall 3-1,1-1"));
}

TEST_F(Extents, AnExtentSaysWhatItCoversOnPaper) {
    TUtbredning extent;
    extent.runLetter = 'P';
    extent.kind = 'M';
    inWindow([&](QDialog& window) {
        EXPECT_EQ(in<QRadioButton>(window, "RadioKapning0").text(), QStringLiteral("&Hela - inkl linjebredder"));
        in<QRadioButton>(window, "RadioKapning4").click();
        const std::pair<const char*, const char*> sides[]{
            {"EditKoordV", "1361"}, {"EditKoordO", "1362,5"}, {"EditKoordS", "6202"}, {"EditKoordN", "6201"}};
        for (const auto& [name, text] : sides)
            in<QLineEdit>(window, name).setText(QLatin1String(text));
        EXPECT_FALSE(in<QPushButton>(window, "BitBtnOk").isEnabled()); // north lies south of south
        in<QLineEdit>(window, "EditKoordN").setText(QStringLiteral("6203"));
        EXPECT_EQ(in<QLabel>(window, "LabelStorlek").text(), QStringLiteral("150 × 100 mm på kartan i 1:10000"));
        picture(window);
        in<QPushButton>(window, "BitBtnOk").click();
    });
    EXPECT_TRUE(FrmUtbre::EditUtbredning(true, nullptr, extent));
    EXPECT_EQ(extent.kind, 'K');
    EXPECT_EQ(extent.east, 1362500);
}

TEST_F(Extents, ExtractsAreKeptCopiedAndChosen) {
    QString name = QStringLiteral("Byn");
    Box rect{2000, 4000, 6000, 8000};
    inWindow([&](QDialog& window) { in<QPushButton>(window, "ButtonOppna").click(); });
    EXPECT_FALSE(FrmUtsni::EditUtsnitt(false, true, name, rect));
    EXPECT_EQ(FrmUtsni::FindUtsnitt(QStringLiteral("Byn")), rect);

    inWindow([&](QDialog& window) {
        auto& grid = in<QTableWidget>(window, "DrawGridUtsnitt");
        ASSERT_EQ(grid.rowCount(), 1);
        EXPECT_EQ(grid.item(0, 1)->text(), "200,0"); // millimetres in the map's scale
        grid.item(0, 3)->setText(grid.item(0, 3)->text());
        in<QSpinBox>(window, "EditAntHoger").setValue(3);
        in<QSpinBox>(window, "EditAntNerat").setValue(2);
        in<QPushButton>(window, "ButtonKopiera").click();
        QStringList names;
        for (int i = 0; i < grid.rowCount(); ++i)
            names += grid.item(i, 0)->text();
        EXPECT_EQ(names, (QStringList{"Byn_0_0", "Byn_0_1", "Byn_1_0", "Byn_1_1", "Byn_2_0", "Byn_2_1"}));
        picture(window);
        said_.answer(Answer::No); // to saving what has just been made
        in<QPushButton>(window, "ButtonOppna").click();
        EXPECT_TRUE(window.isVisible());
        EXPECT_EQ(grid.rowCount(), 1);
        in<QLineEdit>(window, "EditNamn").setText(QStringLiteral("Byn"));
        Q_EMIT in<QLineEdit>(window, "EditNamn").textEdited({});
        in<QPushButton>(window, "ButtonKopiera").click();
        said_.answer(Answer::Yes);
        in<QPushButton>(window, "ButtonOppna").click();
    });
    EXPECT_TRUE(FrmUtsni::EditUtsnitt(true, false, name, rect));
    EXPECT_EQ(name, "Byn_0_0");
    EXPECT_EQ(rect, (Box{2000, 4000, 6000, 8000}));
    EXPECT_EQ(FrmUtsni::FindUtsnitt(QStringLiteral("Byn_1_0"))->x0, 6000);
}

TEST(FrameLista, ColumnsKeepTheirPlaces) {
    const struct {
        const char* row;
        int column, columns;
        const char *text, *changed;
    } cases[] = {
        {"a;b", 2, 3, "c", "a;b;c"},   {"a", 2, 3, "c", "a;;c"},        {"a;b;c;d", 1, 2, "x;y", "a;x;y"},
        {"a;b;c", 0, 3, "x", "x;b;c"}, {"a;b;c", 1, 3, "x;y", nullptr},
    };
    for (const auto& [row, column, columns, text, changed] : cases)
        EXPECT_EQ(TFrameLista::WithCell(QLatin1String(row), column, columns, QLatin1String(text)),
                  changed ? std::optional(QString::fromLatin1(changed)) : std::nullopt)
            << row << column;
    EXPECT_EQ(TFrameLista::Cell(QStringLiteral("a;b;c"), 1, 2), "b;c");
}

TEST_F(Extents, ATransformationIsFittedToPointsAndKeptUntilOk) {
    // The grid has moved a kilometre east and 500 m north, and the fourth point lies 10 m off.
    const auto fill = [](QDialog& window, int pairs, double off) {
        for (int i = 1; i <= pairs; ++i) {
            const double x = 1361 + i % 2, y = 6205 + i / 3;
            const auto set = [&](const char* end, double km) {
                in<QLineEdit>(window, qPrintable(QStringLiteral("EditAffin%1%2").arg(i).arg(QLatin1String(end))))
                    .setText(QString::number(km, 'f', 3));
            };
            set("FranVO", x), set("FranSN", y), set("TillVO", x + 1 + (i == 4 ? off : 0)), set("TillSN", y + 0.5);
        }
    };
    TTransformPara affinity;
    const TTransformPara before = affinity;
    inWindow([&](QDialog& window) {
        EXPECT_EQ(in<QLineEdit>(window, "EditA0").text(), QStringLiteral("0,0"));
        in<QLineEdit>(window, "EditA1").clear();
        EXPECT_FALSE(in<QPushButton>(window, "BitBtnOk").isEnabled());
    }); // closed without "Ok"
    EXPECT_FALSE(FrmTrans::EditAffinity(affinity));
    EXPECT_EQ(affinity, before);

    inWindow([&](QDialog& window) {
        in<QRadioButton>(window, "RadioGroupTyp1").click();
        in<QRadioButton>(window, "RadioGroupAffin1").click();
        EXPECT_TRUE(in<QLineEdit>(window, "EditAffin4FranVO").isHidden());
        fill(window, 3, 0);
        EXPECT_EQ(in<QLabel>(window, "LabelSkalaVO").text(), QStringLiteral("1:10000"));
        in<QPushButton>(window, "BitBtnOk").click();
    });
    EXPECT_TRUE(FrmTrans::EditAffinity(affinity));
    EXPECT_NEAR(affinity.p[0], 2000, 1e-3); // half-metre units
    EXPECT_NEAR(affinity.p[3], -1000, 1e-3);
    EXPECT_NEAR(affinity.p[1], 1, 1e-6);

    // In the map somebody points out a place meanwhile.
    FrmTrans::Choice choice;
    inWindow([&](QDialog& window) {
        in<QRadioButton>(window, "RadioGroupTyp1").click();
        in<QRadioButton>(window, "RadioGroupAffin2").click();
        fill(window, 4, 0.01);
        EXPECT_TRUE(in<QLabel>(window, "LabelFel4VO").text().startsWith(u'V'));
        picture(window);
        in<QPushButton>(window, "ButtonAffin3Peka").click();
    });
    EXPECT_TRUE(FrmTrans::ChooseTransformation(choice));
    EXPECT_EQ(choice.point, 3);
    EXPECT_EQ(choice.points, 4);
    choice.wanted.points.source[2] = {1361000, 6206000};
    inWindow([&](QDialog& window) {
        EXPECT_EQ(in<QLineEdit>(window, "EditAffin3FranVO").text(), QStringLiteral("1361,000"));
        EXPECT_EQ(in<QLineEdit>(window, "EditAffin4TillVO").text(), QStringLiteral("1362,010"));
    });
    EXPECT_FALSE(FrmTrans::ChooseTransformation(choice));
}
