// The sample map plotted by the settings files that ship with the installation, read by other programs.
#include "tests/rivycmd/Program.h"

namespace {

class SampleMap : public Program {
protected:
    static QString output(const QString& program, const QStringList& arguments) {
        QProcess process;
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(program, arguments);
        process.waitForFinished(60000);
        return QString::fromUtf8(process.readAll()).simplified();
    }
};

} // namespace

TEST_F(SampleMap, IsPlottedByEverySettingsFileThatShips) {
    const struct {
        const char *run, *file, *format, *lake; // the lake's colour, where the map has it
    } cases[] = {
        {"P_BILD", "Ekbacken.bmp", "BMP", "203 229 255"},
        {"P_BILD8", "Ekbacken_8.bmp", "BMP", "19"},
        {"P_JPEG", "Ekbacken.jpg", "JPEG", "20"},
        {"P_TIFF", "Ekbacken.tif", "GTiff", "203 229 255"},
        {"P_GIF", "Ekbacken.gif", "GIF", "19"},
        {"P_EPS", "Ekbacken.EPS", nullptr, nullptr},
        {"P_SVART", "Ekbacken_SV.EPS", nullptr, nullptr},
        {"P_VAGGKARTA", "VAGGKARTA/Ekbacken.EPS", nullptr, nullptr},
        {"P_AI", "Ekbacken.ai", "", nullptr},
        {"P_HPGL", "EkbaSVAR.HPG", "", nullptr},
        {"P_HPGL2", "Ekbacken.HPG", "", nullptr},
    };
    QStringList shipped = QDir(path(QStringLiteral("RITVY.UBE"))).entryList({QStringLiteral("P_*.INS")});
    shipped.removeAll(QStringLiteral("P_PLOTTA.INS")); // opens the plot window
    for (const auto& [run, name, format, lake] : cases) {
        const Result result = start({QString::fromLatin1(run)});
        EXPECT_EQ(result.code, 0) << run << '\n' << result.page.toStdString();
        const QString file = path(QStringLiteral("PLOTFILE/") + QString::fromLatin1(name));
        EXPECT_TRUE(result.page.contains(QStringLiteral("Skrivet: ") + file)) << run;
        shipped.removeAll(QString::fromLatin1(run) + QStringLiteral(".INS"));
        if (format && !*format) // other tests read them
            continue;
        if (!format) { // bbox tells of every page what is on it
            const QString box = output(QStringLiteral("gs"),
                                       {QStringLiteral("-q"), QStringLiteral("-dSAFER"), QStringLiteral("-dNOPAUSE"),
                                        QStringLiteral("-dBATCH"), QStringLiteral("-sDEVICE=bbox"), file});
            EXPECT_TRUE(box.startsWith(QStringLiteral("%%BoundingBox: "))) << run << box.toStdString();
            continue;
        }
        const QString info = output(QStringLiteral("gdalinfo"), {file});
        for (const QString& says : {QStringLiteral("Driver: ") + QString::fromLatin1(format),
                                    QStringLiteral("Size is 2942, 1906"), QStringLiteral("Pixel Size = (1.0000")})
            EXPECT_TRUE(info.contains(says)) << run << info.toStdString();
        const QString seen =
            output(QStringLiteral("gdallocationinfo"), {QStringLiteral("-valonly"), QStringLiteral("-geoloc"), file,
                                                        QStringLiteral("1451350"), QStringLiteral("6346380")});
        EXPECT_TRUE(seen.startsWith(QString::fromLatin1(lake))) << run << ' ' << seen.toStdString();
    }
    EXPECT_EQ(shipped, QStringList()) << "not tried";
}

TEST_F(SampleMap, ABatchPlotsItsOpenMapAndGoesOn) {
    write(QStringLiteral("P_DEL.INS"), QStringLiteral("UTFORMAT: PostScript\nFILVAL: '0101'\nSTARTDIREKT:"));
    write(QStringLiteral("P_FEL.INS"),
          QStringLiteral("UTFORMAT: PostScript\nFILVAL: '*'\nManerFil: 'R BORTA'\nSTARTDIREKT:"));
    write(QStringLiteral("B_PLOT.INS"),
          QStringLiteral("BASKAT: Ekbacken FILVAL: '0101' AVBRYT_VID_FEL: N\n#COMMANDS\nLOADMAP:\nPLOT: 'R DEL'\n"
                         "PLOT: 'R FEL'\nSAVEMAP:\nSTARTDIREKT:"));
    const auto objects = [&] {
        return start({QStringLiteral("K_RAKNA")}).page.split(u'\n').filter(QStringLiteral("objekt fanns totalt."));
    };
    const QStringList before = objects();
    const Result result = start({QStringLiteral("B_PLOT")});
    EXPECT_EQ(result.code, 1);
    EXPECT_TRUE(result.page.contains(QStringLiteral("Delblad:    0101")));
    EXPECT_TRUE(result.page.contains(QStringLiteral("FEL: Kunde ej läsa in manerfil: R BORTA")));
    EXPECT_FALSE(result.page.contains(QStringLiteral("Minnet tomt"))) << result.page.toStdString();
    EXPECT_FALSE(bytes(QStringLiteral("PLOTFILE/Ekbacken.EPS")).isEmpty());
    EXPECT_EQ(before.size(), 1);
    EXPECT_EQ(objects(), before);
}
