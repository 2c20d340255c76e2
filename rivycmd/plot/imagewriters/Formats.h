// The picture formats; see ImageWriter.h.
#pragma once

#include "rivycmd/plot/imagewriters/ImageWriter.h"

std::unique_ptr<ImageWriter> writeBmp(const QString& path, const ImageLook& look);
std::unique_ptr<ImageWriter> writeJpeg(const QString& path, const ImageLook& look);
std::unique_ptr<ImageWriter> writeGif(const QString& path, const ImageLook& look);
std::unique_ptr<ImageWriter> writeTiff(const QString& path, const ImageLook& look);
