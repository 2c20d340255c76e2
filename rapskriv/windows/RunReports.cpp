#include "rapskriv/windows/RunReports.h"

#include "kvstod2/kvstod2.h"
#include "platform/base/Files.h"
#include "platform/base/Log.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/Icons.h"
#include "platform/widgets/WindowHost.h"
#include "rapskriv/windows/printset.h"

namespace {

// Tells other programs that the report printer is running.
class Marker {
public:
    Marker() : path_(Paths::join(Paths::programFolder(), QStringLiteral("rapskriv.1"))) { Files::writeAll(path_, {}); }
    ~Marker() { Files::remove(path_); }
    Marker(const Marker&) = delete;
    Marker& operator=(const Marker&) = delete;

private:
    QString path_;
};

} // namespace

int RunReports(int argc, char** argv) {
    const QString name = QStringLiteral("GSY Rapporter");
    Application app(argc, argv, name);
    app.setWindowIcon(icon(QStringLiteral("print")));
    SingleInstance instance(name);
    if (!instance.first())
        return 0;
    traceLog().forward([](const QString& line) { DBGMessage(0, line.toUtf8().constData()); });
    installWindowHost();
    const Marker marker;
    int result = 0;
    {
        TForm1 form;
        QObject::connect(&instance, &SingleInstance::raised, &form, [&form] {
            form.ReadActFast();
            bringToFront(&form);
        });
        form.show();
        result = app.exec();
    }
    traceLog().forward({});
    return result;
}
