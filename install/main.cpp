// byggsam SOURCE NEW PROGRAMFOLDER: makes the installation in the folder NEW and brings it into the program folder.
#include "install/Builder.h"
#include "platform/base/Delivery.h"
#include "platform/base/Paths.h"

#include <QDir>
#include <QGuiApplication>
#include <cstdio>

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    Paths::nameRuntimeFolder();
    const QGuiApplication application(argc, argv);
    const QStringList arguments = QGuiApplication::arguments();
    if (arguments.size() != 4 || QDir(arguments[2]).exists()) {
        std::fprintf(stderr, "byggsam SOURCE NEW PROGRAMFOLDER, where NEW does not exist\n");
        return 2;
    }
    const Place place{arguments[1], arguments[2]};
    QString doing;
    try {
        for (const Step& step : steps) {
            doing = QString::fromUtf8(step.makes);
            step.run(place);
        }
        doing = arguments[3];
        const QStringList left = deliver(place.target, arguments[3]);
        if (!left.isEmpty())
            std::printf("Worked in or open, so left as it is: %s\n"
                        "Delete it in %s and build again to get the new one.\n",
                        qUtf8Printable(left.join(QStringLiteral(", "))), qUtf8Printable(arguments[3]));
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: %s\n", qUtf8Printable(doing), error.what());
        return 1;
    }
    return 0;
}
