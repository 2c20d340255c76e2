#include "plan/data/CodeRegisterWindow.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/widgets/TableGrid.h"
#include "platform/widgets/TableNavigator.h"
#include "tests/plan/property/PropertyFixture.h"
#include "tests/support/InWindow.h"

#include <QLineEdit>
#include <QTableWidget>

TEST_F(PropertyTest, AMeasureIsChosenByLookingForItsName) {
    int code = 2;
    inWindow([](QDialog& window) {
        auto* grid = window.findChild<TableGrid*>();
        EXPECT_EQ(grid->table()->field(u"ATGNAMN").asText(), "Gallring"); // stands on what was there
        window.findChild<QLineEdit*>("EditSok")->setText("blädn");
        EXPECT_EQ(grid->model()->rowCount(), 1);
        window.accept();
    });
    EXPECT_TRUE(ValjAtgard(code));
    EXPECT_EQ(code, 10);
    inWindow([](QDialog& window) { window.reject(); });
    EXPECT_FALSE(ValjAtgard(code));
    EXPECT_EQ(code, 10);

    QString site = "T24";
    inWindow([](QDialog& window) {
        window.findChild<TableGrid*>()->table()->next();
        window.accept();
    });
    EXPECT_TRUE(ValjBonitet(site));
    EXPECT_EQ(site, "T25");
}

TEST_F(PropertyTest, CodesRunWithoutGapsAndChangesAreKnownEverywhere) {
    const auto press = [](QDialog& window, TableNavigator::Button button) {
        window.findChild<TableNavigator*>()->press(button);
    };
    inWindow([&](QDialog& window) {
        Table& species = *window.findChild<TableGrid*>()->table();
        const qint64 rows = species.recordCount();
        says.answer(Answer::Yes);
        EXPECT_THROW(press(window, TableNavigator::Delete), RegisterError); // not the last one
        EXPECT_EQ(species.recordCount(), rows);
        press(window, TableNavigator::Insert);
        EXPECT_EQ(species.field(u"KOD").asInteger(), rows + 1);
        species.field(u"NAMN").setText(u"Idegran");
        species.field(u"SUMMA").setEditText("Gran");
    });
    VisaKodregister(CodeRegister::TREESLAG); // closing stores the row
    Field& field = stands().field(u"TSLKOD1");
    EXPECT_EQ(plan().choicesOf(field)->back().text, "Idegran");
}

TEST_F(PropertyTest, PricesByQualityAndDiameterAreEditedBesideTheirAssortment) {
    inWindow([](QDialog& window) {
        auto* prices = window.findChild<QTableWidget*>();
        Table& assortments = *window.findChild<TableGrid*>()->table();
        EXPECT_EQ(prices->item(1, 3)->text(), assortments.field(u"PRIS_KVAL_DIAM_214").editText());
        prices->item(1, 3)->setText("999");
        EXPECT_EQ(assortments.field(u"PRIS_KVAL_DIAM_214").asInteger(), 999);
        assortments.next();
        EXPECT_NE(prices->item(1, 3)->text(), "999");
        assortments.previous();
        EXPECT_EQ(prices->item(1, 3)->text(), "999");
    });
    VisaKodregister(CodeRegister::SORTIM);
}
