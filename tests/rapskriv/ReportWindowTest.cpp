// The window "Rapporter" as a person uses it, and what a run leaves in the property's register.
#include "common/Project.h"
#include "common/StandKey.h"
#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "common/records/PlanRecords.h"
#include "platform/base/Messages.h"
#include "platform/base/Settings.h"
#include "platform/registers/RegisterWalk.h"
#include "rapskriv/windows/PrintReportAtgardshistorik.h"
#include "rapskriv/windows/printset.h"
#include "tests/support/Hands.h"
#include "tests/support/InWindow.h"
#include "tests/support/TestSupport.h"

#include <QApplication>
#include <QFile>
#include <QLabel>
#include <QPrinterInfo>

namespace {

class ReportWindow : public testing::Test {
protected:
    ReportWindow() {
        TActProjPara project;
        project.programFolder = project.projectFolder = home->path(), project.property = "Ekbacken",
        project.year = "2024";
        PublishProject(project);
    }
    template <class Widget> Widget* control(TForm1& form, const char* name) {
        auto* found = form.findChild<Widget*>(name);
        EXPECT_TRUE(found) << name;
        return found;
    }
    static QStringList lines(const QListWidget* list) {
        QStringList texts;
        for (int i = 0; i < list->count(); ++i)
            texts << list->item(i)->text();
        return texts;
    }
    Fast stored() {
        RegisterWalk walk(home->filePath("Ekbacken/FAST2.btr"), Fast::definition());
        EXPECT_TRUE(walk.next());
        return walk.row<Fast>();
    }
    void change(const std::function<void(Fast&)>& work) {
        Register fast;
        ASSERT_EQ(fast.open(home->filePath("Ekbacken/FAST2.btr"), Fast::definition()), RegisterStatus::Ok);
        ASSERT_EQ(fast.first(), RegisterStatus::Ok);
        QByteArray record = fast.record();
        work(*reinterpret_cast<Fast*>(record.data()));
        ASSERT_EQ(fast.update(record), RegisterStatus::Ok);
    }

    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();
    ScriptedMessages says;
};

} // namespace

TEST_F(ReportWindow, QuickChoicesAndListsFollowOneAnother) {
    TForm1 form;
    EXPECT_EQ(form.windowTitle(), "Rapporter för Ekbacken 1:4, 2024");
    auto* chosen = control<QListWidget>(form, "ListBoxValda");
    control<QRadioButton>(form, "rbNormal")->click();
    EXPECT_EQ(lines(chosen),
              QStringList({"Fastighetsuppgifter", "Arealer", "Virkesförråd", "Åldersklasser", "Huggningsklasser"}));
    control<QPushButton>(form, "BitBtnTaBort")->click();
    EXPECT_EQ(lines(chosen).size(), 4);
    control<QPushButton>(form, "ButtonAlla")->click();
    EXPECT_EQ(lines(chosen).size(), 12);
    EXPECT_EQ(control<QListWidget>(form, "ListBoxInbyggda")->count(), 0);

    auto* reports = control<QComboBox>(form, "ExternaRapporter");
    EXPECT_EQ(reports->count(), 23); // the first is the main report
    reports->setCurrentText("Budget lista (LA4)");
    EXPECT_EQ(lines(chosen), QStringList("Budget lista (LA4)"));
    EXPECT_TRUE(control<QCheckBox>(form, "flgAktuelltUrval")->isEnabled());
    EXPECT_FALSE(control<QCheckBox>(form, "flgSortering")->isEnabled());
    reports->setCurrentText("Beståndslista (LA4)");
    auto* species = control<QCheckBox>(form, "flgTradslagsvisaVarden");
    EXPECT_TRUE(species->isEnabled());
    species->click();
    control<QCheckBox>(form, "flgTslDiam")->click();
    EXPECT_TRUE(form.choices().species.diam);
    control<QCheckBox>(form, "flgDiam")->click(); // without the stand's there is none of its species
    EXPECT_FALSE(control<QCheckBox>(form, "flgTslDiam")->isChecked());
    EXPECT_EQ(says.said(), QStringList());
}

TEST_F(ReportWindow, ARunStoresItsChoicesAndNothingElse) {
    change([](Fast& fast) { fast.PRINTFLAGG.set(QString(33, '0') + "2001000"); });
    TForm1 form;
    EXPECT_TRUE(control<QRadioButton>(form, "rbTreRader")->isChecked());
    EXPECT_TRUE(control<QCheckBox>(form, "flgSidnumrering")->isChecked());
    control<QRadioButton>(form, "rbEnkel")->click();
    change([](Fast& fast) { fast.AGARE.set(u"Karin Ny"); }); // in plan, meanwhile
    form.ButtonSkrivUtClick();
    ASSERT_TRUE(form.job());
    EXPECT_TRUE(form.job()->text(0).contains("Karin Ny"));
    EXPECT_EQ(stored().AGARE.text(), "Karin Ny");
    EXPECT_EQ(stored().PRINTFLAGG.text(), "111" + QString(26, '0') + "A" + QString(6, '0') + "1000");

    control<QComboBox>(form, "ExternaRapporter")->setCurrentText("Tom Sida");
    form.ButtonSkrivUtClick();
    EXPECT_EQ(stored().PRINTFLAGG.text().left(30), QString(29, '0') + "A");
    EXPECT_EQ(says.said(), QStringList());
}

TEST_F(ReportWindow, PrintsTheStandsThatWereChosenHereAndNotAColleagues) {
    const auto choose = [&](int parcel, const QString& note = {}) { // in `plan`
        const QString file = home->filePath("Ekbacken/PRFILTER.BTR");
        QFile::remove(file);
        Register chosen;
        ASSERT_EQ(Register::create(file, Omnumrering::definition()), RegisterStatus::Ok);
        ASSERT_EQ(chosen.open(file, Omnumrering::definition()), RegisterStatus::Ok);
        for (RegisterWalk walk(home->filePath("Ekbacken/AV22024.btr"), Avd::definition()); walk.next();)
            if (const StandKey key = StandKey::ofRecord(walk.record()); key.number(StandKey::SKIFTE) == parcel) {
                QByteArray row = Omnumrering::definition().emptyRecord();
                key.store(row.data());
                reinterpret_cast<Omnumrering*>(row.data())->NOTERING.set(note);
                ASSERT_EQ(chosen.insert(row), RegisterStatus::Ok);
            }
    };
    choose(2);
    TForm1 form;
    choose(1); // by the colleague
    control<QComboBox>(form, "ExternaRapporter")->setCurrentText("Enkel lista (LA4)");
    control<QCheckBox>(form, "flgAktuelltUrval")->setChecked(true);
    for (const char* parcel : {"Åskiftet", "Hemskiftet"}) {
        form.ButtonSkrivUtClick();
        ASSERT_TRUE(form.job());
        for (const char* name : {"Åskiftet", "Hemskiftet"})
            EXPECT_EQ(form.job()->text(0).contains(QString::fromUtf8(name)),
                      QLatin1String(name) == QLatin1String(parcel))
                << name;
        form.ReadActFast(); // the same one prints again
    }
    PublishSelection("own"); // in the window beside, while this one stays open
    choose(2, "own");
    form.ButtonSkrivUtClick();
    ASSERT_TRUE(form.job());
    EXPECT_TRUE(form.job()->text(0).contains("Åskiftet"));
    PublishSelection("next");
    choose(1, "a colleague's");
    form.ButtonSkrivUtClick();
    EXPECT_FALSE(form.job());
    EXPECT_TRUE(says.said().join(u' ').contains("Urvalet har ändrats"));
}

TEST_F(ReportWindow, APropertyWithoutThePlanYearPrintsNothing) {
    TForm1 form;
    control<QRadioButton>(form, "rbEnkel")->click();
    change([](Fast& fast) { fast.YEAR = 2019; });
    const QString before = stored().PRINTFLAGG.text();
    form.ButtonSkrivUtClick();
    EXPECT_FALSE(form.job());
    EXPECT_TRUE(says.last().contains("2024"));
    EXPECT_EQ(stored().PRINTFLAGG.text(), before);
}

TEST_F(ReportWindow, RaisedAfterAnotherPropertyWasOpenedItPrintsThatOne) {
    TForm1 form;
    TActProjPara none;
    PublishProject(none);
    form.ReadActFast();
    EXPECT_TRUE(says.last().contains("Ingen fastighet är öppen"));
    EXPECT_FALSE(control<QPushButton>(form, "ButtonSkrivUt")->isEnabled());
}

TEST_F(ReportWindow, WithoutAPrinterAPdfIsAskedFor) {
    TForm1 form;
    control<QRadioButton>(form, "rbEnkel")->click();
    control<QRadioButton>(form, "rbSkrivare")->click();
    says.input(home->filePath("plan.pdf"));
    form.ButtonSkrivUtClick();
    EXPECT_EQ(QFile::exists(home->filePath("plan.pdf")), QPrinterInfo::availablePrinterNames().isEmpty());
}

TEST_F(ReportWindow, ThePreviewsKeysWorkAfterAButtonWasPressed) {
    TForm1 form;
    control<QRadioButton>(form, "rbNormal")->click();
    form.ButtonSkrivUtClick();
    QWidget* preview = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (window->objectName() == "Utskrift")
            preview = window;
    ASSERT_TRUE(preview);
    const auto page = [&] { return preview->findChild<QLabel*>("LabelSida")->text(); };
    auto* next = preview->findChild<QPushButton*>("NextPageButton");
    next->setFocus();
    next->click();
    EXPECT_EQ(page(), "Sida 2");
    for (const auto& [key, shown] : {std::pair(Qt::Key_Home, "Sida 1"), {Qt::Key_PageDown, "Sida 2"}}) {
        Hands::press(next, key);
        EXPECT_EQ(page(), shown);
    }
    Hands::press(next, Qt::Key_Escape);
    EXPECT_FALSE(form.job());
}

TEST_F(ReportWindow, CancellingTheOptionsPrintsNothing) {
    TForm1 form;
    for (const char* report : {"KVValue", "Historik"}) {
        control<QComboBox>(form, "ExternaRapporter")->setCurrentText(report);
        inWindow([](QDialog& dialog) { dialog.reject(); });
        form.ButtonSkrivUtClick();
        EXPECT_FALSE(form.job()) << report;
    }
}

TEST_F(ReportWindow, TheHistoryDialogKeepsDatesInOrderAndWantsAClass) {
    HistoryChoice choice{QDate(2020, 1, 1), QDate(2024, 6, 30), 0};
    inWindow([](QDialog& dialog) {
        auto* ok = dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok);
        EXPECT_FALSE(ok->isEnabled());
        dialog.findChild<QPushButton*>("ButtonAlla")->click();
        EXPECT_TRUE(ok->isEnabled());
        auto* to = dialog.findChild<QLineEdit*>("EditTill");
        to->setText("190512");
        Q_EMIT to->editingFinished();
        EXPECT_EQ(ParseDate(dialog.findChild<QLineEdit*>("EditFran")->text()), QDate(2019, 5, 12));
        ok->click();
    });
    EXPECT_TRUE(EditAtgardshistorik(choice, nullptr));
    EXPECT_EQ(choice.to, QDate(2019, 5, 12));
    EXPECT_NE(choice.classes, 0u);
    EXPECT_EQ(SaveHistorikSettings(choice, 31).size(), 31);
    EXPECT_EQ(LoadHistorikSettings(31, 2024).classes, choice.classes);
}

TEST(ReportDates, AreReadAsPeopleTypeThem) {
    const QDate today = QDate::currentDate(), day(2024, 3, 9);
    const std::pair<const char*, QDate> cases[] = {
        {"20240309", day},   {"240309", day},   {"2024-03-09", day},
        {" 2024-3-9 ", day}, {"9/3 2024", day}, {"0309", QDate(today.year(), 3, 9)},
        {"20241399", today}, {"i går", today},  {"", today}};
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(ParseDate(text), expected) << text;
}

TEST(ReportDates, TheHistoryIsFirstProposedFromThePlansYearOn) {
    const QTemporaryDir nothingChosenYet;
    Settings::setFile(nothingChosenYet.filePath("settings.ini"));
    EXPECT_EQ(LoadHistorikSettings(31, 2024).from, QDate(2024, 1, 1));
    EXPECT_EQ(LoadHistorikSettings(31, 2024).to, QDate::currentDate());
}
