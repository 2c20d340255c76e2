// The editor of notes and property texts. Formatted text only: no pictures or embedded objects, and nothing is ever
// loaded from outside the text.
#pragma once

#include <QTextEdit>

// Edits the file when there is one of that name, else the text of `box`. True after "OK": `box` then holds the text.
bool RedigeraText(const QString& fileName, QTextEdit* box);

// Shows a stored text, plain or RTF, and gives it back as it is stored: "" for a text of blanks only.
void showRichText(QTextEdit& box, const QString& stored);
QString storedRichText(const QTextEdit& box);
