// Which parts of the valuation to print. Keeps its choices as long as the program runs.
#pragma once

#include "rapskriv/run/PrintRun.h"
#include "ui_PrintVal.h"

#include <QDialog>

class TFormValue : public QDialog {
    Q_OBJECT
public:
    explicit TFormValue(QWidget* owner);
    bool edit(ValuationParts& parts); // false: cancelled

private:
    Ui::FormValue ui_;
};
