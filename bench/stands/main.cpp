// What it costs to step to the next stand of a register of 10,000 with every page filled, beside reading the record
// alone; and to open such a property. Painting is the window system's and is measured apart.
#include "common/CodeRegisters.h"
#include "common/records/Avd.h"
#include "plan/data/MainForm.h"
#include "plan/data/property/NewProperty.h"
#include "plan/stands/standwindow/FplAvd.h"
#include "platform/base/Files.h"
#include "platform/base/Settings.h"
#include "platform/registers/Table.h"
#include "platform/widgets/Application.h"

#include <QTabWidget>
#include <QTemporaryDir>
#include <chrono>
#include <cstdio>

void add_stands_commands();

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QTemporaryDir home;
    qputenv("GRANSYN_HOME", home.path().toUtf8());
    Settings::setFile(home.filePath(QStringLiteral("settings.ini")));
    Application app(argc, argv, QStringLiteral("bench"));
    using Clock = std::chrono::steady_clock;
    const auto milliseconds = [](Clock::time_point from) {
        return std::chrono::duration<double, std::milli>(Clock::now() - from).count();
    };
    constexpr int count = 10000, steps = 300;

    QString error;
    Files::makeFolder(home.filePath(QStringLiteral("helpreg")));
    Files::makeFolder(home.filePath(QStringLiteral("plan")));
    if (!CodeRegisters::build(QStringLiteral(GRANSYN_SOURCE_DIR "/install/registers"),
                              home.filePath(QStringLiteral("helpreg")), &error) ||
        !PropertyMaker::create({.projectFolder = home.path(), .name = QStringLiteral("Stor"), .year = 2024}, &error)) {
        std::printf("%s\n", qPrintable(error));
        return 1;
    }
    activeProject().programFolder = activeProject().projectFolder = home.path();
    activeProject().property = QStringLiteral("Stor");
    activeProject().year = QStringLiteral("2024");
    {
        Register stands;
        if (stands.open(FastighetsFil(AvdFilnamn(activeProject().year)), Avd::definition()) != RegisterStatus::Ok)
            return 1;
        RegisterTransaction all(stands);
        QByteArray record = Avd::definition().emptyRecord();
        for (int number = 1; number <= count; ++number) {
            StandKey key;
            key.set(StandKey::IDTYP, u"1").set(StandKey::REGION, u"0").set(StandKey::FASTID, u"1");
            key.set(StandKey::UPPDRAG, u"0").set(StandKey::SKIFTE, QString::number(number / 500 + 1));
            key.set(StandKey::AVDNR, QString::number(number % 500 + 1)).set(StandKey::AVDDEL, u"0");
            key.set(StandKey::AVDSKIKT, u"0").set(StandKey::TRAKT, u"0").set(StandKey::KOD, u"0").store(record.data());
            Avd& stand = *reinterpret_cast<Avd*>(record.data());
            stand.AREAL = float(1 + number % 70 / 10.0);
            stand.ALDER = qint16(number % 120);
            stand.H100.set(number % 3 ? QStringLiteral("T24") : QStringLiteral("G28"));
            stand.VOLHA = qint16(number % 400);
            stand.TSL[0] = qint16(number % 100), stand.TSL[1] = qint16(100 - number % 100);
            stand.TSLKOD[0] = 1, stand.TSLKOD[1] = 2;
            stand.CUT[0] = qint16(number % 9);
            stand.BKOD[0] = qint16(number % 20);
            if (stands.insert(record) != RegisterStatus::Ok)
                return 1;
        }
        if (all.commit() != RegisterStatus::Ok)
            return 1;
    }

    add_stands_commands();
    TMainForm main;
    main.show();
    auto from = Clock::now();
    main.openProperty(activeProject());
    app.processEvents();
    std::printf("open a property of %d stands    %8.1f ms\n", count, milliseconds(from));
    TFormMdiFplAvd* window = AktuelltAvdFonster();
    if (!window)
        return 1;

    Table alone(Avd::definition());
    alone.open(window->stands().path());
    from = Clock::now();
    for (int step = 0; step < steps; ++step)
        alone.next();
    const double reading = milliseconds(from) / steps;

    auto* pages = window->control<QTabWidget>(QStringLiteral("PageControl1"));
    double slowest = 0;
    for (int page = 0; page < pages->count(); ++page) {
        if (!pages->isTabVisible(page))
            continue;
        pages->setCurrentIndex(page);
        app.processEvents();
        double worst = 0;
        from = Clock::now();
        for (int step = 0; step < steps; ++step) {
            const auto one = Clock::now();
            main.step(1);
            worst = std::max(worst, milliseconds(one));
        }
        const double each = milliseconds(from) / steps;
        slowest = std::max(slowest, each);
        from = Clock::now();
        for (int step = 0; step < 20; ++step) {
            main.step(-1);
            app.processEvents();
        }
        std::printf("next stand, %s %8.2f ms  worst %6.2f  painted %6.2f\n",
                    qPrintable(pages->tabText(page).remove(u'&').trimmed().leftJustified(20)), each, worst,
                    milliseconds(from) / 20);
    }
    std::printf("reading the record alone           %8.3f ms, %.0f times less\n", reading, slowest / reading);
}
