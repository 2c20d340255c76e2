// Widths of form fields in digits: a control says in its .ui file with the property `chars` how much it shows, and is
// as wide as its typeface makes that. So a form keeps its columns in every text size. A combo with `arrowInside` is as
// wide as a plain field of so many digits.
#pragma once

class QColor;
class QWidget;

void setFieldWidths(QWidget* form); // again after a change of font; 0 characters: as wide as there is room

// Bold, and in a colour when it has one. Without a style sheet, which would hold on to the size of its text.
void emphasise(QWidget* text, bool bold, QColor color);
