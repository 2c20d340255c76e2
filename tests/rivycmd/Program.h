// The built program on a copy of the installation: what a script sees of it.
#pragma once

#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QMap>
#include <QProcess>
#include <gtest/gtest.h>
#include <unistd.h>

class Program : public testing::Test {
protected:
    struct Result {
        int code;
        QString page;
    };
    Result start(const QStringList& arguments, const QString& folder = {}) {
        QProcess program;
        if (mayOnlyRead && geteuid() == 0)
            program.setChildProcessModifier([] {
                constexpr uid_t nobody = 65534;
                if (setgid(nobody) != 0 || setuid(nobody) != 0)
                    _exit(99);
            });
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QStringLiteral("GRANSYN_HOME"), home->path());
        program.setProcessEnvironment(environment);
        program.setWorkingDirectory(folder.isEmpty() ? home->path() : folder);
        program.start(TestSupport::installationFolder() + QStringLiteral("/rivycmd"), arguments);
        if (!program.waitForFinished(60000) || program.exitStatus() != QProcess::NormalExit)
            return {-1, {}};
        return {program.exitCode(), QString::fromUtf8(program.readAllStandardOutput())};
    }
    // For a user who may read everything and write nothing.
    void makeReadOnly() {
        mayOnlyRead = true;
        ASSERT_EQ(QProcess::execute(QStringLiteral("chmod"), {"-R", "a+rX,a-w", home->path()}), 0);
    }
    void TearDown() override {
        if (mayOnlyRead)
            QProcess::execute(QStringLiteral("chmod"), {"-R", "u+w", home->path()});
    }
    QString path(const QString& name) const { return home->filePath(name); }
    void write(const QString& name, const QString& text) const {
        ASSERT_TRUE(Text::writeLines(path(QStringLiteral("RITVY.UBE/") + name), text.split(u'\n')));
    }
    QByteArray bytes(const QString& name) const { return Files::readAll(path(name)).value_or(QByteArray("-")); }
    // Every file of the sample map but its logs and what a run keeps of those that it replaces.
    QMap<QString, QByteArray> mapFiles() const {
        QMap<QString, QByteArray> files;
        for (const QString& name : QDir(path(map)).entryList(QDir::Files | QDir::Hidden))
            if (!name.endsWith(QStringLiteral(".LOG")) && !name.contains(QStringLiteral("FORE")))
                files[name] = bytes(map + u'/' + name);
        return files;
    }
    bool mayOnlyRead = false;
    const QString map = QStringLiteral("Ekbacken"), sheet = QStringLiteral("Ekbacken/Ekba0101.KAR");
    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();
};
