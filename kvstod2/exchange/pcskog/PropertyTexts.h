// Steps 4 to 6 of the export: the template's settings, the parcels' names and the property's own texts.
#pragma once

class PcSkogExporter;

bool clone_installningar(PcSkogExporter& exporter); // false with a line in the error list
// What they cannot read is named in the error list; the export goes on.
void copy_skiftesnamn(PcSkogExporter& exporter);
void copy_fastighetskommentar(PcSkogExporter& exporter);
