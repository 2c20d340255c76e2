// "Kopiera sömlös bakgrund": the picture tiles of a map go to a handheld, into a folder of their own.
#pragma once

#include <QString>

namespace ExportSeamlessToPDA {

void Run(const QString& caption); // the device is chosen first; the caption is the menu's

} // namespace ExportSeamlessToPDA
