// The lines of code translation files ("Sd", "Sm"), which exports and imports read each in their own way:
//
//     CASE SENSITIVE
//     L12 "Stor väg"
//     -P7 Brunn
#pragma once

#include <QString>

namespace CodeFile {

// The next word from `at` on, which moves behind it: it ends at a blank outside double quotes, and the quotes stay. One
// of the letters `alone` between quotes is that letter, "" is one quote, and a word that begins with ";" is empty.
QString nextWord(const QString& line, qsizetype& at, QStringView alone);
QString upperOutsideQuotes(const QString& text);
// "NAMN2 "x"" gives x.
QString secondName(const QString& line);

} // namespace CodeFile
