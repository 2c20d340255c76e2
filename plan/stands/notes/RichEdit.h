// The editor of notes and property texts. Formatted text only: no pictures or embedded objects, and nothing is ever
// loaded from outside the text.
#pragma once

#include <QTextEdit>

class TDataModule1;

// Edits the file when there is one of that name, else the text of `box`. True after "OK": `box` then holds the text.
bool RedigeraText(const QString& fileName, QTextEdit* box);

// Edits and stores a free text of the open property's current stand, or of the property: FreeTexts.h has the types.
// What others have written there meanwhile is not lost.
void editFreeText(int type, TDataModule1& plan);

// Shows a stored text, plain or RTF, and gives it back as it is stored: "" for a text of blanks only.
void showRichText(QTextEdit& box, const QString& stored);
QString storedRichText(const QTextEdit& box);
