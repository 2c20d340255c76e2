// What a stand list of 10,000 stands costs from its report file to the finished PDF, beside painting the same texts
// onto the PDF alone: at most 1.5 times as long. Its peak memory: at most twice that of 100 stands.
//
//     bench_report [REPORTS [REPORT]]      REPORTS: the folder of the report files
#include "bench/LargeProperty.h"
#include "common/CodeRegisters.h"
#include "platform/base/Files.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Settings.h"
#include "platform/report/ReportOutput.h"
#include "rapskriv/run/PrintRun.h"

#include <QGuiApplication>
#include <QProcess>
#include <sys/resource.h>

namespace {

struct Silent : ReportQuestions {
    bool valuation(ValuationParts&) override { return true; }
    bool history(HistoryChoice&) override { return true; }
    bool sorting(const QStringList&, int&, Qt::SortOrder&) override { return true; }
};

bool fillStands(const QTemporaryDir& home, int count) {
    QString error;
    Files::makeFolder(home.filePath("helpreg"));
    if (!CodeRegisters::build(GRANSYN_SOURCE_DIR "/install/registers", home.filePath("helpreg"), &error) ||
        !openLargeProperty(home, count))
        return false;
    Register stands;
    if (stands.open(FastighetsFil("AV22024.btr", DataModule1().project()), Avd::definition()) != RegisterStatus::Ok)
        return false;
    RegisterTransaction all(stands);
    for (RegisterStatus status = stands.stepFirst(); status == RegisterStatus::Ok; status = stands.stepNext()) {
        QByteArray record = stands.record();
        Avd& stand = *reinterpret_cast<Avd*>(record.data());
        stand.H100.set(u"G28"), stand.HKL.set(u"G2"), stand.MALKLASS = 1;
        stand.VOLHA = 180, stand.VOLTOT = 180 * stand.AREAL, stand.DIAM = 180, stand.HOJD = 170;
        stand.GYTA = 24, stand.STAM = 900, stand.TILLV = 8.1f;
        stand.TSL[0] = 70, stand.TSLKOD[0] = 2, stand.TSL[1] = 30, stand.TSLKOD[1] = 1;
        stand.CUT[0] = 2, stand.PRI[0] = 2, stand.UTGP[0] = 30, stand.UTGV[0] = stand.VOLTOT * 0.3f;
        if (stands.update(record) != RegisterStatus::Ok)
            return false;
    }
    DataModule1().StangAllaReg();
    return all.commit() == RegisterStatus::Ok;
}

int measure(int count, const QString& reports, const QString& report) {
    const QTemporaryDir home;
    Settings::setFile(home.filePath("settings.ini"));
    const ScriptedMessages quiet;
    if (!fillStands(home, count))
        return 1;
    PlanWords words;
    QString error;
    TActProjPara project;
    project.programFolder = project.projectFolder = home.path(), project.property = "Storskog", project.year = "2024";
    if (!words.open(project, &error))
        return 1;
    Silent questions;
    PrintChoices choices;
    choices.report = report;
    std::unique_ptr<PrintJob> job;
    const QString pdf = home.filePath("lista.pdf");
    double whole = 1e9, painted = 1e9; // the best of three: others use the machine, too
    for (int i = 0; i < 3; ++i)
        whole = std::min(whole, processorSeconds([&] {
                             PrintRun run(words, reports, choices, questions);
                             job = run.prepare([](const QString&) {});
                             LongRun progress("");
                             if (job && job->layOut(progress))
                                 ReportOutput::savePdf(*job, pdf, &error);
                         }));
    if (!job || !job->pages())
        return 1;
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    for (int i = 0; i < 3; ++i)
        painted = std::min(painted, processorSeconds([&] { ReportOutput::savePdf(*job, pdf, &error); }));
    std::printf("%d %d %.3f %.3f %ld\n", count, job->pages(), whole, painted, used.ru_maxrss / 1024);
    return 0;
}

} // namespace

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    const QStringList words = app.arguments();
    if (words.value(1) == "--measure")
        return measure(words[2].toInt(), words[3], words[4]);
    const QString reports = words.value(1, GRANSYN_SOURCE_DIR "/rapskriv/reports"),
                  report = words.value(2, "Enkel lista (LA4).rpt");
    QStringList results[2];
    for (int i = 0; i < 2; ++i) { // each in a program of its own, for the memory's sake
        QProcess child;
        child.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        child.start(words[0], {"--measure", i ? "10000" : "100", reports, report});
        child.waitForFinished(-1);
        results[i] = QString::fromUtf8(child.readAllStandardOutput()).split(' ');
        if (results[i].size() != 5)
            return 1;
    }
    std::printf("10,000 stands on %s pages: %s s, %.2f times painting alone; %.2f times the memory of 100 stands\n",
                qPrintable(results[1][1]), qPrintable(results[1][2]),
                results[1][2].toDouble() / results[1][3].toDouble(),
                results[1][4].toDouble() / results[0][4].toDouble());
    return 0;
}
