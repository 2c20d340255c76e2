// Small text helpers that every part of the map library uses. Those that fill lists and trees are in
// maplib/dialogs/UbeUtilsViews.h.
#pragma once

#include <QString>
#include <QStringList>
#include <optional>

namespace UbeUtils {

// A text whose bytes were read in the wrong one of the code pages 1252 and 850.
QString OemToAnsi(const QString& text);

bool IsBlank(const QString& text); // empty or blanks only

// A number with comma or point that lies within min..max.
std::optional<double> StrToFloatRange(const QString& text, double min, double max);

// "K Skog ; huvudkarta" -> "K Skog" and "huvudkarta". Only the blanks next to the first ";" go.
struct ValueComment {
    QString value, comment;
};
ValueComment SplitValueComment(const QString& text);
// The line at every ";", as list and tree views show it.
QStringList SplitColumns(const QString& line);

bool PathExists(const QString& path); // file or folder
// A menu caption as a window's title: without its "&" and its trailing dots.
QString CleanCaption(const QString& caption);

// The lines of a list file; none when it is missing. A file still in the old code page 850 is rewritten in 1252 once.
QStringList LoadListFile(const QString& path);

} // namespace UbeUtils
