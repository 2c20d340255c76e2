// The main window with a small property open in a stand window: parcel 1 with the stands 1, 2 and 12, parcel 2 with
// stand 1; each 4 hectares, 60 years, T24, pine and spruce by halves.
#pragma once

#include "plan/data/MainCommands.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/Stands.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/registers/Table.h"
#include "tests/plan/property/PropertyFixture.h"
#include "tests/support/Hands.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QTest>

void add_stands_commands();

class StandWindowTest : public PropertyTest {
protected:
    void SetUp() override {
        PropertyTest::SetUp();
        TaBortAktuelltBestand(true, plan());
        for (const auto& [parcel, number] : {std::pair("1", "1"), {"1", "2"}, {"1", "12"}, {"2", "1"}}) {
            ASSERT_TRUE(InfogaAvd({QString::fromLatin1(parcel), QString::fromLatin1(number)}, plan()));
            stands().edit();
            Avd& stand = stands().editRow<Avd>();
            stand.AREAL = 4;
            stand.AGOSLAG = 0;
            stand.ALDER = 60;
            stand.H100.set(QStringLiteral("T24"));
            stand.VOLHA = 150;
            stand.VOLTOT = 600;
            stand.DIAM = 200, stand.HOJD = 150, stand.GYTA = 22, stand.STAM = 1000;
            stand.TSL[0] = stand.TSL[1] = 50;
            stand.TSLKOD[0] = 1, stand.TSLKOD[1] = 2;
            stands().post();
        }
        const TActProjPara project = plan().project();
        PlanApp::giveBack(PlanApp::current());
        activeProject() = project;
        MainCommands::clear();
        mainHooks() = {};
        add_stands_commands();
        main = std::make_unique<TMainForm>();
        main->show();
        main->openProperty(project);
        window = AktuelltAvdFonster();
        ASSERT_TRUE(window);
        ASSERT_TRUE(QTest::qWaitForWindowActive(main.get()));
    }
    void TearDown() override {
        main.reset();
        mainHooks() = {};
        MainCommands::clear();
    }

    QWidget* control(const char* name) {
        auto* found = window->control(QString::fromLatin1(name));
        EXPECT_TRUE(found) << name;
        return found;
    }
    QString text(const char* name) { return control(name)->property("text").toString(); }
    // Writes into a field as a person does and stays in it.
    void type(const char* name, const char* text) {
        QWidget* field = control(name);
        field->setFocus();
        if (auto* line = qobject_cast<QLineEdit*>(field))
            line->selectAll();
        if (auto* combo = qobject_cast<QComboBox*>(field); combo && combo->lineEdit())
            combo->lineEdit()->selectAll();
        if (*text)
            Hands::type(field, QString::fromUtf8(text));
        else
            Hands::press(field, Qt::Key_Delete);
    }
    void enter() { Hands::press(Qt::Key_Return); }
    QString place() { return stand().SKIFTE.text().trimmed() + u'/' + stand().AVDNR.text().trimmed(); }

    std::unique_ptr<TMainForm> main;
    TFormMdiFplAvd* window = nullptr;
};
