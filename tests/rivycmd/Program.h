// The built program on a copy of the installation: what a script sees of it.
#pragma once

#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QMap>
#include <QProcess>
#include <gtest/gtest.h>

class Program : public testing::Test {
protected:
    struct Result {
        int code;
        QString page;
    };
    Result start(const QStringList& arguments, const QString& folder = {}) {
        QProcess program;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QStringLiteral("GRANSYN_HOME"), home->path());
        program.setProcessEnvironment(environment);
        program.setWorkingDirectory(folder.isEmpty() ? home->path() : folder);
        program.start(TestSupport::installationFolder() + QStringLiteral("/rivycmd"), arguments);
        if (!program.waitForFinished(60000) || program.exitStatus() != QProcess::NormalExit)
            return {-1, {}};
        return {program.exitCode(), QString::fromUtf8(program.readAllStandardOutput())};
    }
    QString path(const QString& name) const { return home->filePath(name); }
    void write(const QString& name, const QString& text) const {
        ASSERT_TRUE(Text::writeLines(path(QStringLiteral("RITVY.UBE/") + name), text.split(u'\n')));
    }
    QByteArray bytes(const QString& name) const { return Files::readAll(path(name)).value_or(QByteArray("-")); }
    // Every file of the sample map but its logs.
    QMap<QString, QByteArray> mapFiles() const {
        QMap<QString, QByteArray> files;
        for (const QString& name : QDir(path(map)).entryList(QDir::Files | QDir::Hidden))
            if (!name.endsWith(QStringLiteral(".LOG")))
                files[name] = bytes(map + u'/' + name);
        return files;
    }
    const QString map = QStringLiteral("Ekbacken"), sheet = QStringLiteral("Ekbacken/Ekba0101.KAR");
    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();
};
