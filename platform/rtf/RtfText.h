// How text is written inside RTF.
#pragma once

#include <QString>

namespace RtfText {

QString hex(char byte); // \'e5
// One UTF-16 unit: as it is, as a byte of code page 1252, or as \uN with "?" for readers without Unicode.
QString escaped(char16_t c);
// A name in a font table, where braces, backslashes and semicolons would end it.
QString name(const QString& text);
// Whether `next` would be read as part of the control word that `rtf` ends in, or as its delimiter.
bool wouldJoin(const QString& rtf, char16_t next);

} // namespace RtfText
