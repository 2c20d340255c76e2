#include "plan/data/RunPlan.h"

#include "kvstod2/kvstod2.h"
#include "plan/data/MainForm.h"
#include "plan/data/StartFile.h"
#include "plan/data/Version.h"
#include "platform/base/Dates.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/Icons.h"
#include "platform/widgets/WindowHost.h"

#include <QDateTime>
#include <QLocale>

int RunPlan(int argc, char** argv, void (*addCommands)()) {
    const QString separatorBefore = QLocale::system().decimalPoint();
    const VersionInfo& version = GetVersionInfo();
    Application app(argc, argv, version.product);
    app.setApplicationVersion(QStringLiteral("%1.%2.%3.%4").arg(version.major).arg(version.minor).arg(version.release).arg(version.build));
    app.setWindowIcon(icon(QStringLiteral("stand")));
    SingleInstance instance(version.product);
    if (!instance.first())
        return 0;
    // The support library writes into the same log.
    traceLog().forward([](const QString& line) { DBGMessage(0, line.toUtf8().constData()); });
    Log(QStringLiteral("%1 %2 %3 %4 DecimalSeparator \"%5\" \"%6\"")
            .arg(version.product, version.text(), Dates::isoDateTime(QDateTime::currentDateTime()),
                 Paths::startFolder(), separatorBefore, QLocale().decimalPoint()));

    installWindowHost([](const QString& text) {
        if (TMainForm* form = MainForm())
            form->VisaStatus(text);
    });
    LoadStartFile();
    addCommands();
    TMainForm form;
    QObject::connect(&instance, &SingleInstance::raised, &form, [&form] { bringToFront(&form); });
    form.show();
    const int result = app.exec();
    BtrvStopp();
    Log(QStringLiteral("Programmet avslutas"));
    traceLog().forward({});
    return result;
}
