// "Styr rubriker": what a person is asked for the parameters of a settings file.
#include "maplib/dialogs/UbeUtilsViews.h"
#include "rivycmd/cmd/window/CmdGrund.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QPushButton>
#include <QTableWidget>
#include <QVBoxLayout>

bool CmdStyrR::EditPromptHeadings(QStringList& prompts, int count) {
    QDialog form;
    form.setObjectName(QStringLiteral("TFormCmdStyrRubriker"));
    form.setWindowTitle(QStringLiteral("Styr rubriker"));
    auto* grid = new QTableWidget(count, 2);
    grid->setObjectName(QStringLiteral("StringGridStyrRubriker"));
    grid->setHorizontalHeaderLabels({QStringLiteral("Nr"), QStringLiteral("Rubrik")});
    grid->verticalHeader()->hide();
    grid->horizontalHeader()->resizeSection(0, 40);
    grid->horizontalHeader()->setStretchLastSection(true);
    for (int i = 0; i < count; ++i) {
        auto* number = new QTableWidgetItem(QString::number(i + 1));
        number->setFlags(Qt::ItemIsEnabled);
        grid->setItem(i, 0, number);
        const QString prompt = prompts.value(i);
        grid->setItem(i, 1, new QTableWidgetItem(prompt == QLatin1String("-") ? QString() : prompt));
    }
    grid->setCurrentCell(0, 1);
    auto* buttons = new QDialogButtonBox;
    buttons->addButton(QStringLiteral("Ok"), QDialogButtonBox::AcceptRole)->setObjectName(QStringLiteral("BitBtnOk"));
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &form, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &form, &QDialog::reject);
    auto* column = new QVBoxLayout(&form);
    column->addWidget(grid, 1);
    column->addWidget(buttons);
    form.resize(420, 320);
    if (!UbeUtils::ExecForm(form))
        return false;
    prompts.clear();
    for (int i = 0; i < count; ++i) {
        const QString prompt = grid->item(i, 1)->text().trimmed();
        prompts += prompt.isEmpty() ? QStringLiteral("-") : prompt;
    }
    return true;
}
