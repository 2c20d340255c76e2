#include "maplib/dialogs/FrmOppna.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/places/FrmTrans.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/project/UbeUtils.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "rivycmd/check/FunctionTable.h"
#include "rivycmd/check/windows/KontFIns.h"
#include "rivycmd/cmd/window/FieldsForm.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

// Another map and one of its sheets, as the parameters name them: nothing for what is the active one.
static bool chooseMap(CheckParameters& para) {
    auto& other = para.other;
    const auto& project = ProjUtil::ActiveProject();
    FrmOppna::Choice choice{other.folder, other.map.isEmpty() ? project.mapName : other.map, other.sheet};
    if (!FrmOppna::ChooseMap({}, choice))
        return false;
    const bool here = ProjUtil::SameFolder(choice.projectFolder, project.projectFolder);
    other.folder = here ? QString() : choice.projectFolder;
    other.map = here && Text::sameText(choice.map, project.mapName) ? QString() : choice.map;
    other.sheet = choice.sheet;
    return true;
}

bool KontFPara::EditParameters(const CheckFunction& function, QString& parameters) {
    if (!function.hasParameters()) {
        messages().info(QStringLiteral("Funktionen har inga parametrar"), function.title());
        return false;
    }
    CheckParameters para;
    // As the run reads them, or as they stand when a macro is among them.
    const bool valid = KontKomm::ParseParameters(function, parameters, para);
    if (valid && function.is(u"TRANSFORMERA")) {
        const QString before = parameters;
        if (FrmTrans::EditAffinity(para.transformation.affinity))
            parameters = KontKomm::FunctionParameters(function, para);
        return parameters != before;
    }
    if (!valid && function.is(u"LASIN") && parameters.contains(u'%')) { // its window has no room for them
        messages().info(QStringLiteral("Kapningen innehåller styrparametrar och ändras under \"Visa som text\"."));
        return false;
    }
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
    Faults faults;
    const auto check = [&] {
        faults.clear();
        fields.check(faults);
        ok->setEnabled(!faults.first());
    };
    fields.changed = check;
    const auto choice = [&](const char* name, const QString& text, auto choose) {
        auto* button = new QPushButton(text);
        button->setObjectName(QString::fromLatin1(name));
        button->setAutoDefault(false);
        column->addWidget(button, 0, Qt::AlignLeft);
        QObject::connect(button, &QPushButton::clicked, &form, [&, choose] {
            if (!choose())
                return;
            fields.show({});
            check();
        });
    };
    if (function.is(u"LASIN"))
        choice("ButtonAnnanKarta", QStringLiteral("&Hämta från annan karta..."), [&] { return chooseMap(para); });
    if (function.is(u"SET_ATTRIBUT"))
        choice("ButtonSelekt", QStringLiteral("Välj &koder..."),
               [&] { return FrmSelek::ShowSelection(false, para.attributes.selection); });
    column->addWidget(buttons);
    check();
    if (!UbeUtils::ExecForm(form))
        return false;
    const QString before = parameters;
    parameters =
        fields.hasMacros() ? fields.texts().join(QStringLiteral(" ; ")) : KontKomm::FunctionParameters(function, para);
    return parameters != before;
}
