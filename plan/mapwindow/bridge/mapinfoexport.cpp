#include "plan/mapwindow/bridge/mapinfoexport.h"

#include "plan/mapwindow/bridge/rivysupport.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>

static constexpr struct {
    const char *name, *text, *script;
    int number;
} rows[] = {{"Mapinfo", "&Mapinfo", "E_Mapinfo.ins", 1},
            {"Landinfo", "&Landinfo", "E_Landinfo.ins", 2},
            {"LandinfoForest", "Landinfo &Forest", "E_Landinfo_Forest.ins", 5},
            {"Lots", "L&ots", "E_Lots.ins", 3},
            {"PocketGIS", "&PocketGIS", "E_PocketGIS.ins", 4},
            {"Timbertrack", "&Timbertrack", "E_Timbertrack.ins", 6}};

TfrmMapinfoExport::TfrmMapinfoExport() {
    setObjectName(QStringLiteral("frmMapinfoExport"));
    setWindowTitle(QStringLiteral("Mapinfoexport"));
    auto* column = new QVBoxLayout(this);
    auto* group = new QGroupBox(QStringLiteral("Exportera till"));
    auto* list = new QVBoxLayout(group);
    column->addWidget(group);
    bool any = false;
    for (size_t i = 0; i < targets_.size(); ++i) {
        auto* button = targets_[i] = new QRadioButton(QString::fromLatin1(rows[i].text));
        button->setObjectName(QString::fromLatin1(rows[i].name));
        button->setEnabled(rivysupport::InsFileExists(QString::fromLatin1(rows[i].script)));
        button->setChecked(i == 0 && button->isEnabled());
        any = any || button->isEnabled();
        list->addWidget(button);
    }
    UtsnittCheckbox = new QCheckBox(QStringLiteral("Enbart &utsnitt"));
    UtsnittCheckbox->setObjectName(QStringLiteral("UtsnittCheckbox"));
    column->addWidget(UtsnittCheckbox);
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(QStringLiteral("Ok"), QDialogButtonBox::AcceptRole)->setEnabled(any);
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole);
    column->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

ExportTarget TfrmMapinfoExport::target() const {
    ExportTarget chosen{1, UtsnittCheckbox->isChecked()};
    for (size_t i = 0; i < targets_.size(); ++i)
        if (targets_[i]->isEnabled() && targets_[i]->isChecked())
            chosen.number = rows[i].number;
    return chosen;
}

std::optional<ExportTarget> mapinfoexport::AskExportTarget() {
    TfrmMapinfoExport dialog;
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.target()) : std::nullopt;
}
