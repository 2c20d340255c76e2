// Step 7 of the export: stands with their notes, measures, history and species.
#pragma once

class PcSkogExporter;

// False with a line in the error list, or without one when the user has stopped.
bool copy_fastighet(PcSkogExporter& exporter);
