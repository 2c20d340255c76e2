// Message boxes and the Escape key of long loops, for library code that has no window. The words go through
// messages(), so an unattended run reports them and gives the safe answer.
#pragma once

#include <QString>
#include <functional>

namespace MyDialog {

void ShowError(const QString& text);
bool AskYesNo(const QString& text);
void ShowStatus(const QString& text); // a passing line, "" takes it away
// A window that shows the status texts in place of the host.
void setStatusReceiver(std::function<void(const QString&)> receiver);

void SetAbortQuestion(const QString& text); // "Avbryt" at start
// Asks the question when Escape was pressed since the last call; `abort` then holds the answer, else it is left alone.
void CheckAbort(bool& abort);

} // namespace MyDialog
