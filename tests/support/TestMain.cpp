#include "platform/base/Paths.h"
#include "platform/base/Settings.h"

#include <QApplication>
#include <QLocale>
#include <QTemporaryDir>
#include <gtest/gtest.h>

int main(int argc, char** argv) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    testing::InitGoogleTest(&argc, argv);
    QLocale::setDefault(QLocale(QLocale::Swedish, QLocale::Sweden));
    Paths::nameRuntimeFolder();
    QApplication app(argc, argv);
    // No test may touch the user's own settings or the installation by accident.
    QTemporaryDir home;
    Paths::setProgramFolder(home.path());
    Settings::setFile(home.filePath(QStringLiteral("settings.ini")));
    return RUN_ALL_TESTS();
}
