#include "rapskriv/windows/PrintReportAtgardshistorik.h"

#include "common/CodeLists.h"
#include "platform/widgets/Icons.h"
#include "ui_DatumVal.h"

#include <QPushButton>
#include <algorithm>

TPrintReportFrmAtgardshistorik::TPrintReportFrmAtgardshistorik(const HistoryChoice& choice, QWidget* owner)
    : QDialog(owner) {
    ui_.setupUi(this);
    ui_.EditFran->setText(choice.from.toString(Qt::ISODate));
    ui_.EditTill->setText(choice.to.toString(Qt::ISODate));
    QListWidget* classes = ui_.CheckListBoxKlasser;
    const QStringList names = CodeLists::CuttingClasses().mid(0, 32);
    for (int i = 0; i < names.size(); ++i) {
        auto* item = new QListWidgetItem(i == 0 ? QStringLiteral("Ingen åtgärd") : names[i], classes);
        item->setFlags(Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsUserCheckable);
        item->setCheckState(choice.classes >> i & 1 ? Qt::Checked : Qt::Unchecked);
    }
    classes->setFlow(QListView::TopToBottom);
    classes->setWrapping(true);
    classes->setResizeMode(QListView::Adjust);
    classes->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    classes->setMinimumSize(2 * classes->sizeHintForColumn(0) + 24, // two columns
                            classes->sizeHintForRow(0) * ((classes->count() + 1) / 2) + 2 * classes->frameWidth() + 4);
    QPushButton* ok = ui_.buttonBox->button(QDialogButtonBox::Ok);
    const auto follow = [this, ok] { ok->setEnabled(this->choice().classes != 0); };
    connect(classes, &QListWidget::itemChanged, this, follow);
    connect(classes, &QListWidget::itemDoubleClicked, this, [classes] {
        for (int i = 0; i < classes->count(); ++i)
            classes->item(i)->setCheckState(classes->item(i)->checkState() == Qt::Checked ? Qt::Unchecked
                                                                                          : Qt::Checked);
    });
    follow();
    connect(ui_.ButtonAlla, &QPushButton::clicked, this, [this] { setAll(true); });
    connect(ui_.ButtonInga, &QPushButton::clicked, this, [this] { setAll(false); });
    const std::pair<QLineEdit*, QToolButton*> dates[] = {{ui_.EditFran, ui_.ButtonFran},
                                                         {ui_.EditTill, ui_.ButtonTill}};
    for (const auto& [field, button] : dates) {
        button->setIcon(icon(QStringLiteral("calendar")));
        connect(field, &QLineEdit::editingFinished, this, [this, field = field] { left(field); });
        connect(button, &QToolButton::clicked, this, [this, field = field] {
            PickDate(field);
            left(field);
        });
    }
    connect(ui_.buttonBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(ui_.buttonBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

HistoryChoice TPrintReportFrmAtgardshistorik::choice() const {
    HistoryChoice made{ParseDate(ui_.EditFran->text()), ParseDate(ui_.EditTill->text()), 0};
    for (int i = 0; i < ui_.CheckListBoxKlasser->count(); ++i)
        if (ui_.CheckListBoxKlasser->item(i)->checkState() == Qt::Checked)
            made.classes |= quint32(1) << i;
    return made;
}

void TPrintReportFrmAtgardshistorik::setAll(bool chosen) {
    for (int i = 0; i < ui_.CheckListBoxKlasser->count(); ++i)
        ui_.CheckListBoxKlasser->item(i)->setCheckState(chosen ? Qt::Checked : Qt::Unchecked);
}

void TPrintReportFrmAtgardshistorik::left(QLineEdit* field) {
    if (ParseDate(ui_.EditFran->text()) <= ParseDate(ui_.EditTill->text()))
        return;
    QLineEdit* other = field == ui_.EditFran ? ui_.EditTill : ui_.EditFran;
    other->setText(field->text());
}

void TPrintReportFrmAtgardshistorik::PickDate(QLineEdit* field) {
    QDate date = ParseDate(field->text());
    ChooseDate(date, this);
    field->setText(date.toString(Qt::ISODate));
}

bool EditAtgardshistorik(HistoryChoice& choice, QWidget* owner) {
    TPrintReportFrmAtgardshistorik dialog(choice, owner);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    choice = dialog.choice();
    return true;
}

bool ChooseDate(QDate& date, QWidget* owner) {
    QDialog dialog(owner);
    Ui::FormDatum ui;
    ui.setupUi(&dialog);
    ui.MonthCalendar->setSelectedDate(date);
    QObject::connect(ui.buttonBox, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(ui.buttonBox, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    if (dialog.exec() != QDialog::Accepted)
        return false;
    date = ui.MonthCalendar->selectedDate();
    return true;
}
