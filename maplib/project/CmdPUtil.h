// Lines and sections of settings files. A section begins with a heading line "#Karta ; note"; "#Karta ;#R Skog" takes
// its lines from another file.
#pragma once

#include "platform/base/Text.h"

#include <QString>
#include <QStringList>
#include <optional>

namespace CmdPUtil {

// A settings file's lines. They are written in code page 1252, but editors of today save UTF-8: what is valid as such
// is taken for it.
Text::Lines ReadSettings(const QString& path);

// The next word of a line from `at` on (0-based, moved past it): in upper case, or as it stands between single quotes.
// Nothing when the line is used up; '' gives an empty text.
std::optional<QString> NextToken(qsizetype& at, const QString& line);
// The next word that ends with ":", without it.
std::optional<QString> NextKey(qsizetype& at, const QString& line);

bool IsHeading(const QString& line);
int DeepestLinkLevel(const QStringList& lines); // the highest level that the headings' links name; 0 without links

// The page of a heading in the editor of a run ('E', 'K', ...): its second letter but for two exceptions.
char SectionLetter(char run, const QString& heading);
int MaxParameterNumber(const QStringList& lines); // the highest n of %n%; 0 without any
// Takes the section "#STYR..." out of the lines and returns its lines that are not empty.
QStringList ExtractStyrSection(QStringList& lines);

} // namespace CmdPUtil
