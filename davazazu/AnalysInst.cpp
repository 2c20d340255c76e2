#include "davazazu/AnalysInst.h"

#include "platform/registers/Table.h"
#include "platform/widgets/TableGrid.h"
#include "ui_AnalysInst.h"

void ChooseColumns(TableGrid& grid, const Table& results, QWidget* owner) {
    QDialog dialog(owner);
    Ui::FormAnalysInst ui;
    ui.setupUi(&dialog);
    const QStringList shown = grid.columns();
    for (const auto& field : results.fields()) {
        auto* item = new QListWidgetItem(field->displayLabel(), ui.CheckListBox1);
        item->setData(Qt::UserRole, field->name());
        item->setCheckState(shown.contains(field->name()) ? Qt::Checked : Qt::Unchecked);
    }
    QObject::connect(ui.buttonBox, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    dialog.exec();
    QStringList chosen;
    for (int i = 1; i < ui.CheckListBox1->count(); ++i) // the first field numbers the rows and is no column
        if (const QListWidgetItem* item = ui.CheckListBox1->item(i); item->checkState() == Qt::Checked)
            chosen << item->data(Qt::UserRole).toString();
    grid.setColumns(chosen);
}
