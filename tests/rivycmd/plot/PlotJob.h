// Plot jobs inside the test program, on a copy of the installation.
#pragma once

#include "platform/base/Files.h"
#include "platform/base/Text.h"
#include "rivycmd/cmd/FormCmd.h"
#include "rivycmd/cmd/RunState.h"
#include "rivycmd/cmd/RunTable.h"
#include "tests/support/TestSupport.h"

#include <QDir>
#include <QImage>
#include <QProcess>
#include <gtest/gtest.h>

void add_plot_runs();

class PlotJob : public testing::Test {
protected:
    struct Result {
        int code;
        QString page;
    };
    PlotJob() {
        if (!Runs::ofLetter(u'P'))
            add_plot_runs();
    }
    ~PlotJob() override { runState() = {}; }

    // Runs a settings file of the lines; sections are #FORMAT, #KARTA and #UTKORNING with the sample map and PLOTFILE.
    Result plot(const QString& format, const QString& rest = {}) {
        return run(QStringLiteral("#FORMAT ;\n%1\n#KARTA ;\nBASKAT: Ekbacken FILVAL: '*'\n#UTKORNING ;\n"
                                  "TillFil: J 'PLOTFILE'\n%2\nSTARTDIREKT:")
                       .arg(format, rest));
    }
    Result run(const QString& settings) {
        EXPECT_TRUE(Text::writeLines(home->filePath(QStringLiteral("RITVY.UBE/P_TEST.INS")), settings.split(u'\n')));
        runState() = {};
        QStringList page;
        runState().output = [&](const QString& line) { page += line; };
        const int code = FormCmd::RunJob({QStringLiteral("P_TEST")}, {});
        return {code, page.join(u'\n')};
    }
    QString file(const QString& name) const { return home->filePath(QStringLiteral("PLOTFILE/") + name); }
    QByteArray bytes(const QString& name) const { return Files::readAll(file(name)).value_or(QByteArray()); }
    QStringList files() const { return QDir(home->filePath(QStringLiteral("PLOTFILE"))).entryList(QDir::Files); }

    std::unique_ptr<QTemporaryDir> home = TestSupport::copyOfInstallation();
};

// A PostScript file as Ghostscript shows it, `pixelMm` a pixel; null with its words in the test's output.
inline QImage rendered(const QString& file, double pixelMm) {
    const QString picture = file + QStringLiteral(".png");
    QProcess gs;
    gs.setProcessChannelMode(QProcess::MergedChannels);
    gs.start(QStringLiteral("gs"),
             {QStringLiteral("-q"), QStringLiteral("-dSAFER"), QStringLiteral("-dNOPAUSE"), QStringLiteral("-dBATCH"),
              QStringLiteral("-dUseFastColor=true"), QStringLiteral("-dEPSCrop"), QStringLiteral("-dTextAlphaBits=4"),
              QStringLiteral("-dGraphicsAlphaBits=4"), QStringLiteral("-sDEVICE=png16m"),
              QStringLiteral("-r%1").arg(25.4 / pixelMm), QStringLiteral("-sOutputFile=") + picture, file});
    gs.waitForFinished(60000);
    EXPECT_EQ(gs.readAll(), QByteArray());
    return QImage(picture);
}
