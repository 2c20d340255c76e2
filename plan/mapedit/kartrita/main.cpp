// kartrita KARTA SKRIPT: draws on a map with the tools of the map window, without the window. KARTA is a map as kardump
// writes it, or "-" for an empty one; what a script says is told in plan/mapedit/tools/PassScript.h. Labels, questions
// and messages go to stderr as they come, the map to stdout as kardump writes it.
#include "maplib/store/LagraFil.h"
#include "plan/mapedit/tools/PassScript.h"

#include <QFile>
#include <QGuiApplication>
#include <cstdio>
#include <stdexcept>

static QString read(const char* name) {
    QString error;
    const auto bytes = Files::readAll(QFile::decodeName(name), &error);
    if (!bytes)
        throw std::runtime_error(std::string(name) + ": " + error.toStdString());
    return QString::fromUtf8(*bytes);
}

int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv); // letters are measured
    if (argc != 3) {
        fprintf(stderr, "kartrita KARTA SKRIPT\n");
        return 1;
    }
    try {
        QString error;
        if (qstrcmp(argv[1], "-") != 0 && !LagraFil::ReadText(read(argv[1]), error))
            throw std::runtime_error(std::string(argv[1]) + ": " + error.toStdString());
        runPassScript(read(argv[2]), [](const QString& said) { fprintf(stderr, "%s\n", qUtf8Printable(said)); });
        const QByteArray map = LagraFil::WriteText().toUtf8();
        fwrite(map.constData(), 1, size_t(map.size()), stdout);
        return 0;
    } catch (const std::exception& fault) {
        fprintf(stderr, "kartrita: %s\n", fault.what());
        return 1;
    }
}
