#include "rapskriv/windows/Prntopt.h"

TFrmPrintOptions::TFrmPrintOptions(int pages, QWidget* owner) : QDialog(owner) {
    ui_.setupUi(this);
    ui_.EdtStart->setMaximum(pages);
    ui_.EdtStop->setMaximum(pages);
    ui_.EdtStop->setValue(pages);
    connect(ui_.EdtStart, &QSpinBox::valueChanged, ui_.EdtStop, &QSpinBox::setMinimum);
    connect(ui_.buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui_.buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}
