// The editor of plot settings files ("P_"): a page a section, made from the table of the plot's keys.
#pragma once

#include <QStringList>

namespace PlotFIns {

// A new file when `spec` is empty. `spec` is the file opened or saved last.
bool EditSettingsFile(QString& spec);
// Edits format, layout and fonts as somebody else keeps them, the section `front` first. True after "Ok".
bool EditSections(char front, QStringList& lines);

} // namespace PlotFIns
