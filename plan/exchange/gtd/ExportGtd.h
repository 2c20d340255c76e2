// The open plan, or its current stand alone, as a file of general inventory data (GTD): a line for each figure, a key
// and its values between ";". Texts in code page 1252.
#pragma once

#include "plan/data/property/PlanSession.h"

class LongRun;

namespace FplData {

enum class Stands { All, Current }; // all: those that the selection shows

// Asks where to. `rtf`: free texts keep their formatting. What was written before a stop or an error stays.
void ExportGtd(Stands which, bool rtf, TDataModule1& plan);

// The same without a window; false when the user has stopped. Throws FileError and RegisterError.
bool writeGtd(const QString& path, Stands which, bool rtf, TDataModule1& plan, LongRun& run);

} // namespace FplData
