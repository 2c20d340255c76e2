// Pick lists: texts for people, codes for registers.
#pragma once

#include <QString>
#include <QStringList>
#include <QVariant>
#include <vector>

// One line of a pick list and what is stored for it.
struct Choice {
    QString text;
    QVariant code;  // a number, or a text such as a site index
    QString remark; // shown beside the text in the open list
};
using Choices = std::vector<Choice>;
Choices choicesByPosition(const QStringList& texts); // the position is the code

// What a typed text means in a pick list: the line equal to it, else the number typed, else the line that begins with
// it; `nearest` also takes the one that begins with as much of it as any does. Case does not count. An empty text is the
// code 0 or "". Nothing when no line fits.
QVariant codeOfText(const Choices& choices, const QString& text, bool nearest = false);
