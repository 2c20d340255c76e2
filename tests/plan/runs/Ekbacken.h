// The sample property, opened in the current session from a copy of the installation.
#pragma once

#include "common/records/Avd.h"
#include "common/records/Fast.h"
#include "plan/data/property/PlanSession.h"
#include "platform/base/Messages.h"
#include "platform/registers/RegisterWalk.h"
#include "tests/support/InWindow.h"
#include "tests/support/TestSupport.h"

#include <QDir>

class Ekbacken : public ::testing::Test {
protected:
    void SetUp() override {
        home = TestSupport::copyOfInstallation();
        open();
    }
    void open() {
        activeProject() = {
            .programFolder = home->path(), .projectFolder = home->path(), .property = "Ekbacken", .year = "2024"};
        PlanSession& session = PlanApp::take();
        ASSERT_TRUE(session.data.OppnaAllaReg(home->path(), "Ekbacken", "2024")) << says.last().toStdString();
        session.project = activeProject();
    }
    void TearDown() override { PlanApp::giveBack(PlanApp::current()); }

    TDataModule1& plan() { return DataModule1(); }
    Table& stands() { return plan().TableAVD; }
    const Fast& property() { return plan().TableFAST.row<Fast>(); }
    QString file(const QString& name) { return home->filePath("Ekbacken/" + name); }
    // Field values of all stands in key order, joined by blanks.
    QString column(const QString& field) {
        QStringList values;
        for (RegisterWalk walk(stands()); walk.next();)
            values << stands().field(field).definition().text(walk.record()).trimmed();
        return values.join(u' ');
    }

    std::unique_ptr<QTemporaryDir> home;
    ScriptedMessages says;
};
