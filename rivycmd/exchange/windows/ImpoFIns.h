// The editor of import settings files ("O_").
#pragma once

#include <QString>
#include <QStringList>

namespace ImpoFIns {

// A new file when `spec` is empty. `spec` is the file opened or saved last.
bool EditImportSettings(QString& spec);
// The sections #FORMAT, #PARA and #KAPNING of a run that is being put together; `front` is the letter of the first to
// be seen. True after "Ok".
bool EditImportSections(char front, QStringList& lines);

} // namespace ImpoFIns
