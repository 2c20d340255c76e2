#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/project/UbeUtils.h"
#include "rivycmd/check/FunctionTable.h"
#include "rivycmd/check/windows/KontFIns.h"
#include "rivycmd/cmd/window/FieldsForm.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

bool KontFPara::EditParameters(const CheckFunction& function, QString& parameters) {
    CheckParameters para;
    // As the run reads them, or as they stand when a macro is among them.
    const bool valid = KontKomm::ParseParameters(function, parameters, para);
    QDialog form;
    form.setObjectName(QStringLiteral("TFormKontPara_") + function.title());
    form.setWindowTitle(function.title() + QStringLiteral(" - ") + function.text());
    auto* page = new QWidget;
    FieldsForm fields(*page, [&](Fields& f) { function.fields(f, para); });
    fields.show(valid ? QStringList() : UbeUtils::SplitColumns(parameters));
    auto* buttons = new QDialogButtonBox;
    QPushButton* ok = buttons->addButton(QStringLiteral("Ok"), QDialogButtonBox::AcceptRole);
    ok->setObjectName(QStringLiteral("BitBtnOk"));
    buttons->addButton(QStringLiteral("Avbryt"), QDialogButtonBox::RejectRole);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &form, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &form, &QDialog::reject);
    auto* column = new QVBoxLayout(&form);
    column->addWidget(page, 1);
    column->addWidget(buttons);
    Faults faults;
    const auto check = [&] {
        faults.clear();
        fields.check(faults);
        ok->setEnabled(!faults.first());
    };
    fields.changed = check;
    check();
    if (!UbeUtils::ExecForm(form))
        return false;
    const QString before = parameters;
    parameters =
        fields.hasMacros() ? fields.texts().join(QStringLiteral(" ; ")) : KontKomm::FunctionParameters(function, para);
    return parameters != before;
}
