// A pick list with quick answers to what a code is called.
#pragma once

#include "platform/registers/Choices.h"

class Field;

class CodeList {
public:
    void set(Choices choices);
    const Choices& choices() const { return choices_; }
    QString textOf(qint64 code) const; // the code's digits where the list has no text, nothing for 0

private:
    Choices choices_;
    std::vector<QString> texts_; // by code
};

// The field then shows its code as the list's text and takes a text, the start of one or a number; another text is
// refused. The list must live as long as the field.
void showAsText(Field& field, const CodeList& list);
// Columns as wide as the list's texts, within reason, unless somebody has chosen another width.
void widenFor(Field& field, const CodeList& list);
