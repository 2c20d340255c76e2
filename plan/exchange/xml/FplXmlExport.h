// The open plan as XML: in one file with everything for other systems, or in two for the handheld, which edits
// fastighet.xml and sends it back. Only the stands that the selection shows; nobody's place in them moves.
#pragma once

#include "plan/data/property/PlanSession.h"

class LongRun;

namespace FplXmlExport {

// Asks where to. False when the user has stopped; files are then as they were, as after a FileError or RegisterError.
bool ExportXml(TDataModule1& plan);

// The same without a window. `plainTexts`: notes without RTF, those of past measures in elements of their own.
bool writePlan(const QString& path, TDataModule1& plan, LongRun& run);
bool writeForHandheld(const QString& support, const QString& property, bool plainTexts, TDataModule1& plan,
                      LongRun& run);

} // namespace FplXmlExport
