#include "rapskriv/windows/printsort.h"

TFormSortering::TFormSortering(QWidget* owner) : QDialog(owner) {
    ui_.setupUi(this);
    connect(ui_.buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui_.buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

bool TFormSortering::edit(const QStringList& fields, int& field, Qt::SortOrder& order) {
    const int before = ui_.ComboBoxSort->currentIndex();
    ui_.ComboBoxSort->clear();
    ui_.ComboBoxSort->addItems(fields);
    ui_.ComboBoxSort->setCurrentIndex(before >= 0 && before < fields.size() ? before : 0);
    if (exec() != QDialog::Accepted)
        return false;
    field = ui_.ComboBoxSort->currentIndex();
    order = ui_.rbFallande->isChecked() ? Qt::DescendingOrder : Qt::AscendingOrder;
    return true;
}
