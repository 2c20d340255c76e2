// kardump FILE [OUT]: a map file as text, or the text as a map file again, whichever FILE is not. See KarText.h.
#include "maplib/store/KarText.h"

#include <QFile>
#include <cstdio>

static int fail(const QString& text) {
    fprintf(stderr, "kardump: %s\n", qUtf8Printable(text));
    return 1;
}

int main(int argc, char** argv) {
    if (argc < 2 || argc > 3)
        return fail(QStringLiteral("kardump KARTFIL [TEXTFIL]  eller  kardump TEXTFIL KARTFIL"));
    const QString name = QFile::decodeName(argv[1]);
    QString error;
    const auto bytes = Files::readAll(name, &error);
    if (!bytes)
        return fail(name + QStringLiteral(": ") + error);

    MapContents map;
    QByteArray result;
    if (bytes->startsWith("\x03\x80") || bytes->isEmpty()) {
        ByteReader file(*bytes);
        if (!KarFile::read(file, map, error))
            return fail(name + QStringLiteral(": ") + error);
        result = KarText::fromMap(map).toUtf8();
    } else {
        if (!KarText::toMap(QString::fromUtf8(*bytes), map, error))
            return fail(name + QStringLiteral(": ") + error);
        ByteWriter file;
        KarFile::write(file, map);
        result = file.data();
    }
    if (argc == 2)
        fwrite(result.constData(), 1, size_t(result.size()), stdout);
    else if (!Files::writeAll(QFile::decodeName(argv[2]), result, &error))
        return fail(QFile::decodeName(argv[2]) + QStringLiteral(": ") + error);
    return 0;
}
