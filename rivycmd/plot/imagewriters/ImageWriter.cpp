#include "rivycmd/plot/imagewriters/ImageWriter.h"

#include "platform/base/Paths.h"
#include "rivycmd/plot/PlotError.h"
#include "rivycmd/plot/imagewriters/Formats.h"

std::unique_ptr<ImageWriter> ImageWriter::create(const QString& path, const ImageLook& look) {
    const QString extension = Paths::extensionOf(path).toLower();
    if (extension == QLatin1String(".bmp"))
        return writeBmp(path, look);
    if (extension == QLatin1String(".jpg"))
        return writeJpeg(path, look);
    if (extension == QLatin1String(".gif"))
        return writeGif(path, look);
    if (extension == QLatin1String(".tif"))
        return writeTiff(path, look);
    throw PlotError(QStringLiteral("Okänt bildformat: ") + path);
}
