// Which pages of a report to print, and how many of each.
#pragma once

#include "ui_Prntopt.h"

#include <QDialog>

class TFrmPrintOptions : public QDialog {
    Q_OBJECT
public:
    TFrmPrintOptions(int pages, QWidget* owner);
    int first() const { return ui_.EdtStart->value(); }
    int last() const { return ui_.EdtStop->value(); }
    int copies() const { return ui_.EditKopior->value(); }

private:
    Ui::FrmPrintOptions ui_;
};
