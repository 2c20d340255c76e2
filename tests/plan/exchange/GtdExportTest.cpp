#include "common/records/PlanRecords.h"
#include "plan/data/property/FreeTexts.h"
#include "plan/exchange/gtd/ExportGtd.h"
#include "plan/exchange/gtd/GtdKeys.h"
#include "platform/base/FileError.h"
#include "platform/base/LongRun.h"
#include "platform/base/Text.h"

#include <QRegularExpression>
#include <QSet>
#include <gtest/gtest.h>

#include "tests/plan/runs/Ekbacken.h"

namespace {

class GtdExportTest : public Ekbacken {
protected:
    QStringList written(FplData::Stands which, bool rtf = false) {
        const QString path = home->filePath(QStringLiteral("ut.gtd"));
        EXPECT_TRUE(FplData::writeGtd(path, which, rtf, plan(), run));
        return Text::readLines(path).lines;
    }
    LongRun run{QStringLiteral("Export")};
};

QStringList keysOf(const QStringList& lines, const QString& key) {
    return lines.filter(QRegularExpression(u'^' + key + u';'));
}

} // namespace

TEST_F(GtdExportTest, AStandsFiguresBecomeLines) {
    stands().first();
    stands().edit();
    Avd& stand = stands().editRow<Avd>();
    for (int i = 0; i < 5; ++i)
        stand.BKOD[i] = i == 2 ? 7 : 0;
    for (int i = 0; i < 4; ++i)
        stand.CUT[i] = i == 2 ? 5 : 0;
    stand.TYP[2].set(u"H");
    stand.BUDGETATG[2] = false;
    stand.PRI[2] = 2, stand.UTGP[2] = 30, stand.ATGAREAL[2] = 100;
    stand.AVDRKOD[0] = 3, stand.AREALAVDRAGHAPROC[0] = 12.5, stand.HAPROC[0] = true;
    stand.AVDRKOD[1] = stand.AVDRKOD[2] = 0;
    stand.NOT.set(u"Spara \"eken\"");
    stands().recordTouched();
    stands().post();
    ASSERT_TRUE(SparaFritext(0, QStringLiteral("Å\nä \"ö\""), plan()));
    SparaFritext(11, {}, plan());
    plan().TableFAST.edit();
    plan().TableFAST.editRow<Fast>().DIAMTYP = 5;
    plan().TableFAST.post();

    const QStringList lines = written(FplData::Stands::Current);
    EXPECT_EQ(lines.mid(0, 4), (QStringList{"APPLIK;\"Gransyn\"", "IDTYP;0", "VER;2.37", "ANTOBJ;1"}));
    EXPECT_EQ(keysOf(lines, "OBJEKT").size(), 1);
    EXPECT_EQ(keysOf(lines, "BESK"), QStringList("BESK;0;0;7;0;0"));
    EXPECT_EQ(keysOf(lines, "ATGARD").value(0), "ATGARD;5;3;2;30;40;100;33;\"\"");
    EXPECT_EQ(keysOf(lines, "AVDRAG"), QStringList("AVDRAG;12.500;3;33"));
    EXPECT_TRUE(lines.contains(QStringLiteral("FRITEXT;0;\"Å\";\"ä 'ö'\""))) << lines.join('\n').toStdString();
    EXPECT_TRUE(lines.contains(QStringLiteral("FRITEXT;7;\"Spara 'eken'\"")));
    EXPECT_TRUE(lines.contains(QStringLiteral("DIAM_5;0;%1").arg(stands().row<Avd>().DIAM)));
}

TEST_F(GtdExportTest, TheWholePlanBringsTheCodesItUses) {
    const QStringList lines = written(FplData::Stands::All);
    EXPECT_EQ(keysOf(lines, "OBJEKT").size(), plan().AvdAntal());
    EXPECT_EQ(lines.count(QString()), plan().AvdAntal());
    QStringList species;
    for (const QString& line : keysOf(lines, "TRADSLAG"))
        species += line.section(u';', 1, 1);
    QStringList sorted = species;
    sorted.sort(); // as texts
    EXPECT_GT(species.size(), 3);
    EXPECT_EQ(species, sorted);
    EXPECT_EQ(keysOf(lines, "ATGARDSKOD").size(), plan().TableCUT.recordCount());
    qint64 past = 0;
    for (RegisterWalk walk(plan().TableHIS.path(), Historik::definition()); walk.next();)
        ++past;
    EXPECT_EQ(lines.filter(QRegularExpression("^ATGARD;\\d+;8;\\d{8};")).size(), past);
    // But for two that this program adds, every key is one that readers know.
    QSet<QString> unknown;
    for (const QString& line : lines)
        unknown.insert(line.section(u';', 0, 0));
    for (const RGTDKey& known : gtdKeys)
        unknown.remove(QString::fromLatin1(known.key));
    EXPECT_EQ(unknown, (QSet<QString>{"", "TELEFON", "SKIKT"}));
}

TEST_F(GtdExportTest, SaysThatAFileCannotBeMade) {
    try {
        FplData::writeGtd(home->path(), FplData::Stands::All, true, plan(), run);
        ADD_FAILURE();
    } catch (const FileError& error) {
        EXPECT_EQ(error.text(), QStringLiteral("Kunde inte öppna \"%1\" för skrivning (-1)!").arg(home->path()));
    }
}
