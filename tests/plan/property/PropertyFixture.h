// A program folder with code registers and a new property in it, opened in the current session.
#pragma once

#include "common/CodeRegisters.h"
#include "common/records/Avd.h"
#include "plan/data/property/NewProperty.h"
#include "plan/data/property/PlanSession.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "tests/support/TestSupport.h"

#include <QDirIterator>
#include <gtest/gtest.h>

class PropertyTest : public ::testing::Test {
protected:
    // Made once, copied for each test.
    static const QTemporaryDir& model() {
        static const std::unique_ptr<QTemporaryDir> made = [] {
            auto folder = TestSupport::scratchHome();
            QString error;
            EXPECT_TRUE(Files::makeFolder(folder->filePath("helpreg")) && Files::makeFolder(folder->filePath("plan")));
            EXPECT_TRUE(CodeRegisters::build(TestSupport::sourceFolder() + "/install/registers",
                                             folder->filePath("helpreg"), &error))
                << error.toStdString();
            EXPECT_TRUE(PropertyMaker::create({.projectFolder = folder->path(),
                                               .name = "Lillskog",
                                               .year = 2024,
                                               .title = "Lillskog 1:2",
                                               .county = 6},
                                              &error))
                << error.toStdString();
            return folder;
        }();
        return *made;
    }
    void SetUp() override {
        const QDir from(model().path());
        home = TestSupport::scratchHome();
        activeProject() = {};
        activeProject().programFolder = home->path();
        for (QDirIterator files(from.path(), QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
            const QString to = home->filePath(from.relativeFilePath(files.next()));
            QDir().mkpath(QFileInfo(to).path());
            QFile::copy(files.filePath(), to);
        }
        ASSERT_TRUE(open());
    }
    void TearDown() override { PlanApp::giveBack(PlanApp::current()); }

    bool open() { return plan().OppnaAllaReg(home->path(), "Lillskog", "2024"); }
    TDataModule1& plan() { return DataModule1(); }
    Table& stands() { return plan().TableAVD; }
    const Avd& stand() { return stands().row<Avd>(); }

    std::unique_ptr<QTemporaryDir> home;
    ScriptedMessages says;
};
