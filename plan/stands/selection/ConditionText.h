// A condition while it is written by clicks: where the cursor stands and what is put in there.
#pragma once

#include <QString>

// What helps against a fault that the language of conditions or formulas has found at a place of `text`, as a sentence
// of its own; empty: the fault says enough.
QString faultHelp(const QString& fault, const QString& text, int place);

// Whether OCH or ELLER stands in it. Without parentheses all that follows a sign is taken for the value.
bool joinsConditions(const QString& text);

struct ConditionText {
    QString text;
    int cursor = 0;

    // At the cursor. With `joined`, a new operand is put behind the parentheses that the cursor stands in, and OCH
    // before it where one is needed. "\b" takes away the character before the cursor.
    void InfogaText(const QString& inserted, bool joined = false);
    // The word that a sign or value would belong to: "(Areal|)" and "(Areal >|)".
    QString wordBefore() const;
};
