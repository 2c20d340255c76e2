// The list of devices: phones and tablets, memory cards, and the old kind of handheld. One click chooses.
#pragma once

#include "plan/exchange/handheld/Handheld.h"

namespace MTPForm {

// Null when the user has chosen none, or after a message. `caption` is the menu's, with its "&".
std::unique_ptr<Handheld> QueryDevice(const QString& caption);

// The open property goes to the chosen device, or comes back from it (PPC.h).
void ExportToDevice(const QString& caption);
void ImportFromDevice(const QString& caption, bool changesOnly);

} // namespace MTPForm
