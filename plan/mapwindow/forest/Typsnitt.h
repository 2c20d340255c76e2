// "Typsnitt för beståndsnummer": the letters of the stands' numbers.
#pragma once

#include "plan/mapwindow/forest/StandNumbers.h"

#include <QDialog>

class QCheckBox;
class QLineEdit;

class TfrmBestandsnummertypsnitt : public QDialog {
public:
    explicit TfrmBestandsnummertypsnitt(const StandNumbers::Font& font);
    StandNumbers::Font chosen() const;

private:
    QLineEdit* EditHojd;
    QCheckBox *CheckBoxFet, *CheckBoxKursiv, *CheckBoxUnderstruken;
};
