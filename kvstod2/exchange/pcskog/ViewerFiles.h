// pcSKOG's map viewer, and the codes of its places.
#pragma once

#include <QString>

// Unpacks the viewer beside the map of the last export and tells it which property that is.
void CopySkogviewFiles();

// Counties, municipalities and parishes into an ini file, section "lkf". False when there were none.
bool DumpPlaceCodes(const QString& path);
