#include "maplib/dialogs/settings/FrmSparO.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Dates.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "ui_FrmSparO.h"

#include <QFileInfo>
#include <QHeaderView>

TFormSparaOppna::TFormSparaOppna(bool open, const QString& info, const QString& folder, const QString& fileName,
                                 const QString& pattern)
    : ui_(std::make_unique<Ui::FrmSparO>()), open_(open), folder_(folder), pattern_(pattern) {
    ui_->setupUi(this);
    resize(480, 380);
    const QString name = Paths::nameOf(fileName);
    setWindowTitle(open             ? QStringLiteral("Öppna")
                   : name.isEmpty() ? QStringLiteral("Spara som")
                                    : QStringLiteral("Spara \"%1\" Som").arg(name));
    ui_->ButtonOppna->setText(open ? QStringLiteral("&Öppna") : QStringLiteral("&Spara"));
    ui_->LabelInfo->setText(info);
    ui_->LabelInfo->setStyleSheet(QStringLiteral("font-weight: bold"));
    ui_->LabelMapp->setText(folder);
    ui_->Edit1->setReadOnly(open);
    if (!open)
        ui_->Edit1->setFocus();
    ui_->ListView1->setHeaderLabels({QStringLiteral("Namn"), QStringLiteral("Datum")});
    ui_->ListView1->header()->resizeSection(0, 240);
    ui_->ListView1->sortByColumn(0, Qt::AscendingOrder);
    FillList();
    ui_->Edit1->setText(name);
    if (name.isEmpty() && open && ui_->ListView1->topLevelItemCount() == 1) {
        ui_->ListView1->setCurrentItem(ui_->ListView1->topLevelItem(0));
        ui_->Edit1->setText(ui_->ListView1->topLevelItem(0)->text(0));
    }
    connect(ui_->ListView1, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
        if (item)
            ui_->Edit1->setText(item->text(0));
    });
    connect(ui_->ListView1, &QTreeWidget::itemDoubleClicked, ui_->ButtonOppna, &QPushButton::click);
    connect(ui_->Edit1, &QLineEdit::textChanged, this, &TFormSparaOppna::UpdateControls);
    connect(ui_->ButtonOppna, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_->ButtonAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui_->ButtonTaBort, &QPushButton::clicked, this, &TFormSparaOppna::ButtonTaBortClick);
    UpdateControls();
}

TFormSparaOppna::~TFormSparaOppna() = default;

QString TFormSparaOppna::path() const {
    const QString name = ui_->Edit1->text().trimmed();
    return Paths::join(folder_, Paths::extensionOf(name).isEmpty() ? name + Paths::extensionOf(pattern_) : name);
}

void TFormSparaOppna::FillList() {
    ui_->ListView1->clear();
    for (const QString& file : Paths::find(folder_, pattern_))
        new QTreeWidgetItem(ui_->ListView1, {Paths::nameOf(file), Dates::isoDateTime(QFileInfo(file).lastModified())});
}

void TFormSparaOppna::UpdateControls() {
    const bool valid = FrmSparO::IsValidFileName(ui_->Edit1->text().trimmed());
    ui_->ButtonOppna->setEnabled(valid);
    ui_->ButtonTaBort->setEnabled(valid);
}

void TFormSparaOppna::ButtonTaBortClick() {
    if (!messages().confirm(QStringLiteral("Ta bort ") + path()))
        return;
    if (!Files::remove(path()))
        messages().error(path() + QStringLiteral(" kunde inte tas bort."));
    FillList();
    ui_->Edit1->clear();
}

bool FrmSparO::IsValidFileName(const QString& name) {
    return Paths::isPlainName(name) && ProjUtil::IsValidFileName(QString(name).remove(u'.'));
}

bool FrmSparO::AskFileName(bool open, const QString& info, const QString& folder, QString& fileName,
                           const QString& pattern) {
    TFormSparaOppna form(open, info, folder, fileName, pattern);
    if (!UbeUtils::ExecForm(form))
        return false;
    fileName = form.path();
    return true;
}
