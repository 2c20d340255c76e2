#include "plan/stands/property/BerekFlagg.h"
#include "plan/stands/property/FastighetEgenskaper.h"
#include "plan/stands/property/PlaceLists.h"

#include "plan/data/property/FreeTexts.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Files.h"
#include "tests/plan/runs/Ekbacken.h"
#include "tests/support/Hands.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>
#include <QSpinBox>
#include <QTabWidget>
#include <QTableWidget>
#include <QTextEdit>

TEST(BerekFlaggTest, SettingsKeepTheirPlaces) {
    EXPECT_EQ(BerekFlagg::with("3", 5, 12), "3   C");
    EXPECT_EQ(BerekFlagg::with("", 1, 99), "Z");
    EXPECT_EQ(BerekFlagg::with("", 1, -1), "0");
    PropertySettings::AgeClasses ages; // 10, 10, 20, 120
    EXPECT_EQ(BerekFlagg::withAgeClasses("", ages).trimmed(), "AAK3C");
    // A saved property has all places; the theme legend's is 2, a 0 there would be the smallest.
    EXPECT_EQ(BerekFlagg::complete("", 1), "1" + QString(25, '0') + "2" + QString(27, '0'));
    EXPECT_EQ(BerekFlagg::complete(QString(26, ' ') + "4", 3).mid(26, 1), "4");
}

TEST(PlaceListsTest, PlacesAreFoundByCountyAndName) {
    const auto home = TestSupport::scratchHome();
    Files::writeAll(home->filePath("lkf.ini"), "[lkf]\r\n06=L\xe4n\r\n0600=Hela l\xe4net\r\n0685=Vetlanda\r\n"
                                               "068503=B\xe4"
                                               "ckseda\r\n12=Sk\xe5ne\r\n1280=Malm\xf6\r\nnonsense\r\n7=x\r\n");
    const PlaceLists lists(home->filePath("lkf.ini"));
    EXPECT_TRUE(lists.available());
    ASSERT_EQ(lists.municipalities(6).size(), 1u);
    EXPECT_EQ(PlaceLists::codeOf(lists.municipalities(6), "VETLANDA "), 85);
    EXPECT_EQ(PlaceLists::codeOf(lists.parishes(6, 85), "Bäckseda"), 3);
    EXPECT_EQ(lists.municipalities(11).front().name, "Malmö"); // counties 11 and 12 are one today
    EXPECT_TRUE(lists.parishes(6, 0).empty());
    EXPECT_FALSE(PlaceLists(home->filePath("none.ini")).available());
}

class PropertyWindowTest : public Ekbacken {
protected:
    void set(const char* field, const QVariant& value) {
        plan().TableFAST.edit();
        plan().TableFAST.field(QString(field)).setValue(value);
        plan().TableFAST.post();
    }
    QByteArray record() { return plan().TableFAST.record().toByteArray(); }
};

TEST_F(PropertyWindowTest, LookingAndSparaEjChangeNothing) {
    set("KOMMUNKOD", 0);
    set("KOMMUNNAMN", "Ingenstans"); // no such place: it stays
    const auto before = record();
    inWindow([&](QDialog& window) {
        EXPECT_EQ(window.findChild<QComboBox*>("cbKommunNamn")->currentIndex(), -1);
        window.findChild<QLineEdit*>("DBEditAGARE")->setFocus();
        window.findChild<QLineEdit*>("DBEditAGARE")->setText("Någon annan");
        window.findChild<QDoubleSpinBox*>("edBreddgrad")->setValue(60);
        window.findChild<QPushButton*>("btnSparaEJ")->click();
    });
    EXPECT_FALSE(VisaFastighetsEgenskaper());
    EXPECT_TRUE(record() == before);
}

TEST_F(PropertyWindowTest, EscapeAsksOnlyWhereSomethingWouldBeLost) {
    set("KOMMUNKOD", 0); // found by its name when the window opens
    set("KOMMUNNAMN", "VETLANDA");
    for (const char* changed : {"", "edBreddgrad", "DBEditAGARE", "cbFargOF"}) {
        inWindow([&](QDialog& window) {
            auto* pages = window.findChild<QTabWidget*>("PageControl1");
            for (int page = 0; page < pages->count(); ++page)
                pages->setCurrentIndex(page);
            if (auto* number = window.findChild<QDoubleSpinBox*>(changed))
                number->setValue(60);
            if (auto* list = window.findChild<QComboBox*>(changed))
                list->setCurrentIndex(list->currentIndex() + 1);
            if (auto* text = window.findChild<QLineEdit*>(changed))
                Hands::type(text, "Berg");
            says.clear();
            window.reject();
            EXPECT_EQ(says.said().size(), *changed ? 1 : 0) << changed;
            EXPECT_EQ(window.isVisible(), *changed != 0); // the safe answer is no
            window.findChild<QPushButton*>("btnSparaEJ")->click();
        });
        VisaFastighetsEgenskaper();
    }
}

TEST_F(PropertyWindowTest, SparaKeepsTheEditsAndPacksTheSettings) {
    set("KOMMUNKOD", 0);
    set("KOMMUNNAMN", "VETLANDA");
    inWindow([&](QDialog& window) {
        EXPECT_EQ(window.findChild<QComboBox*>("cbKommunNamn")->currentText(), "Vetlanda");
        EXPECT_EQ(window.findChild<QComboBox*>("cbSockennamn")->currentText(), "Bäckseda");
        EXPECT_FALSE(window.findChild<QComboBox*>("DBComboBoxKODSYSTEM")->isEnabled()); // there are stands
        auto* breakAge = window.findChild<QSpinBox*>("edBrytpunkt");
        breakAge->setValue(25);
        Q_EMIT breakAge->editingFinished();
        EXPECT_EQ(breakAge->value(), 30); // a whole class
        window.findChild<QRadioButton*>("rbFarger1")->click();
        EXPECT_FALSE(window.findChild<QLineEdit*>("DBEditLEGINTERVALL1")->isEnabled());
        window.findChild<QCheckBox*>("cbAtgardskoder")->click();
        window.findChild<QPushButton*>("btnSpara")->click();
    });
    EXPECT_TRUE(VisaFastighetsEgenskaper()); // a code register was switched
    EXPECT_TRUE(HarEgetKodregister(CodeRegister::KVCUT, plan()));
    EXPECT_FALSE(HarEgetKodregister(CodeRegister::BESKRIV, plan()));
    EXPECT_EQ(property().KOMMUNKOD, 85);
    EXPECT_EQ(property().BREDDGRAD, 572);
    EXPECT_EQ(property().BEREKFLAGG.text().size(), 54);
    EXPECT_EQ(PropertySettings::speciesColours(property()), 1);
    EXPECT_EQ(PropertySettings::ageClasses(property()).breakAge, 30);
    EXPECT_EQ(TemaLegendStorlek(plan()), 2);
}

TEST_F(PropertyWindowTest, StandsAreOfferedANewKeyOfTheirProperty) {
    inWindow([](QDialog& window) {
        auto* region = window.findChild<QLineEdit*>("DBEditREGION");
        region->setFocus();
        region->selectAll();
        Hands::type(region, "17");
        window.findChild<QPushButton*>("btnSpara")->click();
    });
    VisaFastighetsEgenskaper();
    EXPECT_TRUE(says.last().contains("fastighetens gamla nyckel")) << says.last().toStdString();
}

TEST_F(PropertyWindowTest, AnotherCountyBringsItsLatitudeAndPlaces) {
    inWindow([&](QDialog& window) {
        auto* county = window.findChild<QComboBox*>("DBLookupComboBoxLan");
        county->setCurrentIndex(county->findText("Kalmar", Qt::MatchStartsWith));
        Q_EMIT county->activated(county->currentIndex());
        EXPECT_EQ(says.last(), "Info: Breddgrader och höjd överhavet ändras");
        auto* municipality = window.findChild<QComboBox*>("cbKommunNamn");
        EXPECT_GE(municipality->findText("Vimmerby"), 0);
        EXPECT_EQ(municipality->findText("Vetlanda"), -1);
        municipality->setCurrentText("Vimmerby");
        Q_EMIT municipality->activated(municipality->currentIndex());
        window.findChild<QPushButton*>("btnSpara")->click();
    });
    VisaFastighetsEgenskaper();
    EXPECT_EQ(property().KOMMUNNAMN.text(), "Vimmerby");
    EXPECT_EQ(property().SOCKENNAMN.text(), ""); // Bäckseda is a parish of Vetlanda
    EXPECT_EQ(property().BREDDGRAD, 572);
}

TEST_F(PropertyWindowTest, PriorityScaleGoesBackWhenTheStandsAreNotTranslated) {
    for (const bool done : {false, true}) {
        inWindow([&](QDialog& window) {
            auto* scale = window.findChild<QComboBox*>("DBComboBoxPRIORITET");
            EXPECT_EQ(scale->currentText(), "1-3");
            scale->setCurrentIndex(scale->findText("1-10"));
            Q_EMIT scale->activated(scale->currentIndex());
            inWindow([&](QDialog& translation) {
                done ? translation.findChild<QPushButton*>("btnGo")->click() : translation.reject();
            });
            window.findChild<QPushButton*>("btnSpara")->click();
        });
        VisaFastighetsEgenskaper();
        EXPECT_EQ(property().PRIORITET, done);
    }
}

TEST_F(PropertyWindowTest, FilesOfThePropertyShowTheirPages) {
    set("MULTIPLAN", 2);
    QFile::remove(file("FASTID.LST"));
    inWindow([&](QDialog& window) {
        EXPECT_TRUE(says.last().startsWith("Warning: Fastigheten anger att det skall finnas flera nycklar."));
        auto* pages = window.findChild<QTabWidget*>("PageControl1");
        EXPECT_FALSE(pages->isTabVisible(6));
    });
    VisaFastighetsEgenskaper();
    Files::writeAll(file("FASTID.LST"), "\"0\",\"1\",\"0\"\r\n\"0\",\"2\",\"0\"\r\n");
    Files::writeAll(file("linj0101.are"), "\"Skifte\",\"Nummer\",\"Namn\",\"Areal(ha)\"\r\n1,2,\"V\xe4g\",1.72\r\n");
    inWindow([&](QDialog& window) {
        auto* keys = window.findChild<QListWidget*>("ListBoxNycklar");
        EXPECT_EQ(keys->currentRow(), 0);
        Q_EMIT keys->itemClicked(keys->item(1));
        const auto* lines = window.findChild<QTableWidget*>("StringGridLinjer");
        EXPECT_EQ(lines->item(1, 2)->text() + ' ' + lines->item(1, 3)->text(), "Väg 1,72");
        window.findChild<QPushButton*>("btnSpara")->click();
    });
    VisaFastighetsEgenskaper();
    EXPECT_EQ(property().FASTID.text().trimmed(), "2");
}

TEST_F(PropertyWindowTest, TextsOfThePropertyAreWrittenInTheEditor) {
    inWindow([&](QDialog& window) {
        auto* box = window.findChild<QTextEdit*>("RichEdit25");
        EXPECT_TRUE(box->toPlainText().startsWith("Jämn avverkning"));
        inWindow([](QDialog& editor) {
            editor.findChild<QTextEdit*>("Editor")->setPlainText("Mer ek.");
            editor.accept();
        });
        Hands::press(box, Qt::Key_Return);
        EXPECT_EQ(box->toPlainText(), "Mer ek.");
    });
    VisaFastighetsEgenskaper();
    EXPECT_TRUE(LasFritext(25, plan()).contains("Mer ek."));
}
