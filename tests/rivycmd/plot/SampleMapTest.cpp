// The sample map plotted by the settings files that ship with the installation, read by other programs.
#include "tests/rivycmd/Program.h"

#include <QImage>

namespace {

class SampleMap : public Program {
protected:
    QString plotted(const QString& name) const { return path(QStringLiteral("PLOTFILE/") + name); }
    static QString output(const QString& program, const QStringList& arguments) {
        QProcess process;
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(program, arguments);
        process.waitForFinished(60000);
        return QString::fromUtf8(process.readAll());
    }
};

} // namespace

TEST_F(SampleMap, BecomesAPictureThatKnowsItsPlace) {
    const struct {
        const char *run, *file, *colours, *water;
    } cases[] = {{"P_BILD", "Ekbacken.bmp", "ColorInterp=Red", "203\n229\n255\n"},
                 {"P_BILD8", "Ekbacken_8.bmp", "0: 255,255,255,255", "19\n"}};
    for (const auto& [run, file, colours, waterColour] : cases) {
        const Result result = start({QString::fromLatin1(run)});
        EXPECT_EQ(result.code, 0) << result.page.toStdString();
        const QString info = output(QStringLiteral("gdalinfo"), {plotted(QString::fromLatin1(file))});
        for (const char* says : {"Driver: BMP", "Size is 2406, 1906", "Pixel Size = (1.0000", colours})
            EXPECT_TRUE(info.contains(QString::fromLatin1(says))) << says << '\n' << info.toStdString();
        // The farm's biggest lake, where the map has it.
        const QString water =
            output(QStringLiteral("gdallocationinfo"),
                   {QStringLiteral("-valonly"), QStringLiteral("-geoloc"), plotted(QString::fromLatin1(file)),
                    QStringLiteral("1451350"), QStringLiteral("6346380")});
        EXPECT_EQ(water, QString::fromLatin1(waterColour));
    }
}
