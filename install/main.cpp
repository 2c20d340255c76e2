// byggsam SOURCE TARGET [STEP ...]: all steps, or those named.
#include "install/Builder.h"

#include <QGuiApplication>
#include <cstdio>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    if (arguments.size() < 3) {
        std::fprintf(stderr, "byggsam SOURCE TARGET [STEP ...]\n");
        for (const Step& step : steps)
            std::fprintf(stderr, "  %-14s %s\n", step.name, step.makes);
        return 2;
    }
    const QStringList wanted = arguments.sliced(3);
    for (const Step& step : steps) {
        if (!wanted.isEmpty() && !wanted.contains(QString::fromUtf8(step.name)))
            continue;
        try {
            step.run({arguments[1], arguments[2]});
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s: %s\n", step.name, error.what());
            return 1;
        }
    }
    return 0;
}
