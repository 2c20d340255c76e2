// kartbild KARTA BILD [BREDD [VÄST SYD ÖST NORD]] [--exakt]: a map as a picture, BREDD pixels wide, whole or the
// rectangle given in metres. KARTA is a map of the program folder, or the folder of any other. For looking at symbology
// and drawing without a window.
#include "maplib/draw/MapPicture.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "platform/base/WholeFile.h"

#include <QGuiApplication>
#include <cstdio>

static int fail(const QString& text) {
    std::fprintf(stderr, "kartbild: %s\n", qUtf8Printable(text));
    return 1;
}

int main(int argc, char** argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    Paths::nameRuntimeFolder();
    const QGuiApplication app(argc, argv);
    QStringList words = app.arguments().mid(1);
    const bool exact = words.removeAll(QStringLiteral("--exakt")) > 0;
    if (words.size() < 2 || (words.size() > 3 && words.size() != 7))
        return fail(QStringLiteral("kartbild KARTA BILD [BREDD [VÄST SYD ÖST NORD]] [--exakt]"));

    constexpr int largest = 20000;
    const int width = words.size() > 2 ? words[2].toInt() : 1500;
    if (width < 1 || width > largest)
        return fail(QStringLiteral("fel storlek"));
    const QString project = Paths::folderOf(words[0]);
    MapPicture::Request request{project.isEmpty() ? Paths::programFolder() : Paths::resolve(project),
                                Paths::nameOf(words[0]),
                                {width, largest},
                                {},
                                !exact};
    const auto metres = [&words](int i) {
        return PointD{Numbers::parseOr(words[i], 0), Numbers::parseOr(words[i + 1], 0)};
    };
    if (words.size() == 7)
        request.corners = {metres(3), metres(5)};
    QString error;
    const QImage picture = MapPicture::draw(request, &error);
    if (picture.isNull())
        return fail(error);
    WholeFile file(words[1]);
    const QByteArray format = Paths::extensionOf(words[1]).mid(1).toLatin1();
    return picture.save(&file, format.constData()) && file.commit()
               ? 0
               : fail(QStringLiteral("%1 kan inte skrivas. %2").arg(words[1], file.error()));
}
