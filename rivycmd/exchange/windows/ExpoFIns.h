// The editor of export settings files ("E_").
#pragma once

#include <QString>
#include <QStringList>

namespace ExpoFIns {

// A new file when `spec` is empty. `spec` is the file opened or saved last.
bool EditExportSettings(QString& spec);
// The sections #FORMAT, #PARA and #KAPNING of a run that is being put together; `front` is the letter of the first to
// be seen. True after "Ok".
bool EditExportSections(char front, QStringList& lines);

} // namespace ExpoFIns
