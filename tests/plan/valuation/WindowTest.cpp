#include "plan/data/property/Calculation.h"
#include "plan/valuation/windows/Assets.h"
#include "plan/valuation/windows/ValueInt.h"
#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "platform/widgets/TableGrid.h"
#include "tests/plan/valuation/Valued.h"
#include "tests/support/Hands.h"

#include <QAction>
#include <QComboBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QTabWidget>
#include <QTableWidget>

class ValuationWindow : public Valued {
protected:
    // Works in the valuation window, as opened from the menu.
    void open(const std::function<void(QDialog&)>& work) {
        inWindow(work);
        ValueInt::Visa();
    }
    static void press(QWidget& window, const char* button) {
        auto* found = window.findChild<QPushButton*>(button);
        ASSERT_TRUE(found) << button;
        found->click();
    }
    static void command(QWidget& window, const char* name) {
        auto* found = window.findChild<QAction*>(name);
        ASSERT_TRUE(found) << name;
        found->trigger();
    }
    static QLineEdit& edit(QWidget& window, const char* name) { return *window.findChild<QLineEdit*>(name); }
    static QString page(QWidget& window) {
        return window.findChild<QTabWidget*>("pageCalculate")->currentWidget()->objectName();
    }
};

TEST_F(ValuationWindow, ValuesAPropertyAndRefusesWhatCannotBeValued) {
    const double before = sum();
    open([&](QDialog& window) {
        EXPECT_EQ(edit(window, "edInterest").text(), "3,00");
        for (const char* nonsense : {"abc", "", "-4"}) {
            edit(window, "edInterest").setText(nonsense);
            press(window, "btnCalculate");
            EXPECT_TRUE(says.last().contains("inget tal")) << nonsense;
        }
        edit(window, "edInterest").setText("2.5");
        for (const char* cost : {"edKostnadYta", "edKostnadVolym"}) {
            edit(window, cost).setText("2,5");
            press(window, "btnCalculate");
            EXPECT_TRUE(says.last().contains("inget helt antal")) << cost;
            window.reject(); // it is not kept as another sum, either
            EXPECT_TRUE(window.isVisible());
            edit(window, cost).setText("0");
        }
        EXPECT_EQ(sum(), before);
        press(window, "btnCalculate");
        EXPECT_EQ(page(window), "sheetResultat");
        EXPECT_GT(sum(), before * 1.1);
        auto* grid = window.findChild<TableGrid*>("gridResultat");
        EXPECT_EQ(grid->model()->index(0, 0).data().toString(), "Hela skogen");
        EXPECT_EQ(grid->columnOf("Netto"), 2);
        window.findChild<QComboBox*>("cbVisa")->setCurrentText("Bestånd, nuvärden");
        EXPECT_EQ(grid->model()->index(0, 0).data().toString(), "1/1");
        EXPECT_EQ(grid->model()->index(0, 1).data().toString(), "Tall");

        plan().TableFAST.edit();
        plan().TableFAST.field(u"CALCOK").setBoolean(false);
        plan().TableFAST.post();
        QFile::remove(file("RESULTAT.btr"));
        press(window, "btnCalculate");
        EXPECT_TRUE(says.last().contains("måste den beräknas först"));
    });
    open([&](QDialog& window) { EXPECT_EQ(edit(window, "edInterest").text(), "2,50") << "kept in the protocol"; });
}

// Each property has its own settings; the county chooses the region to begin with.
TEST_F(ValuationWindow, ANewPropertyBeginsWithItsCountysRegion) {
    const auto region = [](QDialog& window) {
        for (const auto* button : window.findChild<QWidget*>("radioOmrade")->findChildren<QRadioButton*>())
            if (button->isChecked())
                return button->text();
        return QString();
    };
    for (const auto& [county, name] : {std::pair(24, "Norra"), {20, "Mellan"}, {12, "Södra"}, {0, "Södra"}}) {
        QFile::remove(file("default.mv"));
        plan().TableFAST.edit();
        plan().TableFAST.field(u"LANKOD").setInteger(county);
        plan().TableFAST.post();
        open([&](QDialog& window) {
            EXPECT_EQ(region(window), name) << county;
            EXPECT_EQ(edit(window, "edInterest").text(), "5,00");
            window.findChild<QWidget*>("radioOmrade")->findChildren<QRadioButton*>()[1]->setChecked(true);
        });
        open([&](QDialog& window) { EXPECT_EQ(region(window), "Mellan") << "what is chosen stays"; });
    }
}

// What fields and other land are worth comes from the calculation.
TEST_F(ValuationWindow, LandThatHasGotAnotherUseIsCalculatedFirst) {
    const auto isValued = [this] {
        says.clear();
        open([&](QDialog& window) { press(window, "btnCalculate"); });
        return !says.said().join('\n').contains("Beräkna fastigheten först");
    };
    change("1", "1", [](Avd& stand) { stand.VOLHA = 100, stand.ALDER = 70; });
    EXPECT_TRUE(isValued());
    change("1", "1", [](Avd& stand) { stand.AGOSLAG = 4, stand.LANDUSEGRUPP = 2; });
    EXPECT_FALSE(isValued());
    LongRun run("Beräkning");
    BeraknaFastighet(plan(), false, run);
    EXPECT_TRUE(isValued());
    change("1", "13", [](Avd& stand) { stand.AREAL = 2; });
    EXPECT_FALSE(isValued());
}

TEST_F(ValuationWindow, SettingsBegunAnewStandOverNoOldFile) {
    const QByteArray before = *Files::readAll(file("default.mv"));
    open([&](QDialog& window) {
        command(window, "mnuNyaInstallningar");
        EXPECT_EQ(edit(window, "edInterest").text(), "5,00");
        press(window, "btnCalculate");
    });
    EXPECT_EQ(*Files::readAll(file("default.mv")), before);
    open([&](QDialog& window) { EXPECT_EQ(edit(window, "edInterest").text(), "3,00"); });
}

TEST_F(ValuationWindow, ALetterThatAPropertyNamesAsItsFilesStaysAsItIsAndTheUserIsTold) {
    const QByteArray text = "Hej Eva!\r\n";
    for (const char* letter : {"brev.txt", "svar.txt"})
        ASSERT_TRUE(Files::writeAll(home->filePath(letter), text));
    Text::writeLines(file("mvfiler.ini"), {"[filer]", "Protokoll=" + home->filePath("brev.txt"),
                                           "Utbytesmall=" + home->filePath("svar.txt")});
    says.clear();
    open([&](QDialog& window) {
        press(window, "btnCalculate");
        press(window, "btnCalculate");
    });
    EXPECT_EQ(says.said().filter("brev.txt").size(), 1) << says.said().join('\n').toStdString();
    EXPECT_EQ(says.said().filter("svar.txt").size(), 1) << says.said().join('\n').toStdString();
    for (const char* letter : {"brev.txt", "svar.txt"})
        EXPECT_EQ(Files::readAll(home->filePath(letter)), text) << letter;

    open([&](QDialog& window) {
        edit(window, "edInterest").setText("4");
        for (const char* chosen : {"Mitt.mv", "brev.txt"}) { // what holds something else is not chosen
            says.input(home->filePath(chosen));
            command(window, "mnuSparaInstallningarSom");
        }
        edit(window, "edInterest").setText("4.5");
    });
    open([&](QDialog& window) { EXPECT_EQ(edit(window, "edInterest").text(), "4,50"); });
}

// Dearer planting in a template of one's own makes bare land worth less, and the choice stays.
TEST_F(ValuationWindow, AClonedTemplateIsUsedAndRemembered) {
    const double before = values()["1/25.0"];
    open([&](QDialog& window) {
        inWindow([&](QDialog& editor) {
            says.input(home->filePath("default.sm"));
            command(editor, "mnuKlona");
            EXPECT_TRUE(says.last().contains("som används"));
            says.input(home->filePath("för dyr.sm")).answer(Answer::Yes).input(home->filePath("dyr.sm"));
            command(editor, "mnuKlona");
            EXPECT_EQ(editor.windowTitle(), "Skötselmall - [dyr.sm]");

            auto* sites = editor.findChild<QListWidget*>("lbSI");
            sites->setCurrentItem(sites->findItems("G28", Qt::MatchExactly).value(0));
            command(editor, "mnuAgeRemove"); // soil preparation
            EXPECT_EQ(edit(editor, "edAge").text(), "2");
            edit(editor, "edCost").setFocus();
            edit(editor, "edCost").clear();
            Hands::type(&edit(editor, "edCost"), "19000");
            says.input("G40");
            command(editor, "mnuSICopy");
            EXPECT_EQ(edit(editor, "edSI").text(), "G40");
            EXPECT_EQ(sites->currentItem()->text(), "G40");
        });
        command(window, "mnuMallEdit");
        press(window, "btnCalculate");
    });
    EXPECT_LT(values()["1/25.0"], before - 3000);
    EXPECT_TRUE(QFile::exists(home->filePath("default.sm")));
    measures.read(home->filePath("dyr.sm"), AtgardKlassLista(plan()));
    EXPECT_EQ(measures.rows("G40").size(), measures.rows("G28").size());
    EXPECT_EQ(measures.rows("G28")[0].cost, -19000);
    open([&](QDialog&) { EXPECT_TRUE(MVData::filer().skotselmall.endsWith("dyr.sm")); });
}

TEST_F(ValuationWindow, AWrongSumOfSharesIsRed) {
    open([](QDialog& window) {
        auto* grid = window.findChild<QTableWidget*>("gridExchange");
        const auto isRed = [&] {
            return grid->item(5, 6)->background().color().red() > 150 &&
                   grid->item(5, 6)->background().style() != Qt::NoBrush;
        };
        EXPECT_EQ(grid->item(5, 6)->text(), "100");
        EXPECT_FALSE(isRed());
        const int share = grid->item(0, 6)->text().toInt();
        grid->item(0, 6)->setText(QString::number(share + 20));
        EXPECT_EQ(grid->item(5, 6)->text(), "120");
        EXPECT_TRUE(isRed());
        grid->item(0, 6)->setText(QString::number(share));
        EXPECT_FALSE(isRed());
    });
}

TEST_F(ValuationWindow, ValueTypesAndBudgetItemsShareAWindow) {
    const auto texts = [](QDialog& window) {
        QStringList found;
        const QAbstractItemModel& model = *window.findChild<TableGrid*>()->model();
        for (int row = 0; row < model.rowCount(); ++row)
            found << model.index(row, 1).data().toString();
        return found;
    };
    inWindow([&](QDialog& window) {
        EXPECT_EQ(window.windowTitle(), "Budgetposter");
        EXPECT_EQ(texts(window), QStringList({"Grusning av skogsbilvägen", "Skogsförsäkring"}));
        press(window, "btnTaBort");
    });
    ValueTypes::VisaBudgetposter();
    const QByteArray items = Files::readAll(file("BPOSTER2.DBF")).value_or("");
    EXPECT_TRUE(items.contains("Skogsf"));
    EXPECT_FALSE(items.contains("Grusning")) << "deleted items leave the file";
    inWindow([&](QDialog& window) {
        EXPECT_EQ(texts(window).size(), 2);
        press(window, "btnNy");
        edit(window, "edText").setFocus();
        Hands::type(&edit(window, "edText"), "Båthus");
        edit(window, "edNettoFast").setFocus();
        edit(window, "edNettoFast").selectAll();
        Hands::type(&edit(window, "edNettoFast"), "90000");
    });
    ValueTypes::VisaVardeslag();
    value();
    std::map<QString, double> worth;
    for (const Resvarde& row : rows(0, 1))
        worth[row.LABEL1.text()] = net(row);
    EXPECT_EQ(worth["Båthus"], 90000);
}
