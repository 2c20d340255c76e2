// The map window on a copy of the sample property, shown without a screen.
#pragma once

#include "maplib/project/ProjUtil.h"
#include "plan/mapedit/edit/MapCommands.h"
#include "plan/mapwindow/window/ViewMain.h"
#include "plan/mapwindow/window/WindowCommands.h"
#include "platform/base/Messages.h"
#include "tests/support/TestSupport.h"

#include <QTest>
#include <gtest/gtest.h>

class MapWindow : public testing::Test {
protected:
    void SetUp() override {
        home = TestSupport::copyOfInstallation();
        activeProject().programFolder = activeProject().projectFolder = home->path();
        activeProject().property = QStringLiteral("Ekbacken");
        ViewMain::setMaker({});
        ViewMain::drawing() = {};
        addWindowCommands();
        window = &ViewMain::make();
        window->resize(900, 700);
        window->show();
        ASSERT_TRUE(window->openMap(activeProject())) << user.said().join('\n').toStdString();
        window->picture();
    }
    void TearDown() override {
        user.choose(1).answer(Answer::Yes); // what has changed is not saved
        window->close();
        delete window;
        ProjUtil::state() = {};
    }
    QWidget* map() { return window->canvas().viewport(); }
    QPoint pixel(Node at) { return window->graf().WindowToScreen(at).toPoint(); }
    void drag(QPoint from, QPoint to) {
        QTest::mousePress(map(), Qt::LeftButton, {}, from);
        QTest::mouseMove(map(), (from + to) / 2);
        QTest::mouseMove(map(), to);
        QTest::mouseRelease(map(), Qt::LeftButton, {}, to);
    }

    std::unique_ptr<QTemporaryDir> home;
    ScriptedMessages user;
    TVIEWFORM* window = nullptr;
};
