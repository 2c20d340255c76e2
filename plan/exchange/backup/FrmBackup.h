// "Säkerhetskopiering": a property into an archive or a folder, and the archive into a letter.
#pragma once

#include <QString>

// An error box when the project has no such property.
void SakerhetskopieraFastighet(const QString& projectFolder, const QString& property);
