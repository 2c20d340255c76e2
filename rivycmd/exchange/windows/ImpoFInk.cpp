#include "rivycmd/exchange/windows/ImpoFInk.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "ui_ImpoFInk.h"

TFormImpoInkorPara::TFormImpoInkorPara(const TInkorPara& input, bool withSheet, const QString& folder)
    : ui_(std::make_unique<Ui::ImpoFInk>()), before_(input), folder_(folder) {
    ui_->setupUi(this);
    types_ = {ui_->CheckBoxPunkter, ui_->CheckBoxLinjer, ui_->CheckBoxYtor, ui_->CheckBoxText, ui_->CheckBoxSymboler};
    for (std::size_t i = 0; i < types_.size(); ++i)
        types_[i]->setChecked(input.types[i]);
    ui_->PanelTop->setVisible(withSheet);
    ui_->CheckBoxNyttDelblad->setChecked(!input.sheet.isEmpty());
    if (!input.sheet.isEmpty())
        ui_->EditDelblad->setText(input.sheet);
    ui_->CheckBoxAttribut->setChecked(input.attributes);
    ui_->EditTabell->setValue(input.table);
    ui_->EditOversattning->setValue(input.conversion);
    ui_->EditInFil->setText(input.file);

    for (QCheckBox* box : findChildren<QCheckBox*>())
        connect(box, &QCheckBox::toggled, this, &TFormImpoInkorPara::SetEnabled1);
    for (QLineEdit* edit : {ui_->EditDelblad, ui_->EditInFil})
        connect(edit, &QLineEdit::textChanged, this, &TFormImpoInkorPara::SetEnabled1);
    connect(ui_->ButtonInFil, &QToolButton::clicked, this, [this] {
        const QString chosen = messages().openFile(windowTitle(), Paths::resolve(folder_), {});
        if (!chosen.isEmpty())
            ui_->EditInFil->setText(chosen);
    });
    connect(ui_->BitBtnOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_->BitBtnAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    SetEnabled1();
}

TFormImpoInkorPara::~TFormImpoInkorPara() = default;

void TFormImpoInkorPara::SetEnabled1() {
    const bool own = ui_->CheckBoxNyttDelblad->isChecked(), attributes = ui_->CheckBoxAttribut->isChecked();
    ui_->EditDelblad->setVisible(own);
    for (QWidget* control : std::initializer_list<QWidget*>{ui_->LabelTabell, ui_->EditTabell, ui_->LabelOversattning,
                                                            ui_->EditOversattning})
        control->setVisible(attributes);
    faults_.clear();
    if (own)
        faults_.require(*ui_->EditDelblad, ProjUtil::ParseSheetNumber(ui_->EditDelblad->text().trimmed()).has_value(),
                        QStringLiteral("Ska vara ett delblad, till exempel 0101"));
    faults_.require(*ui_->GroupBoxUrval,
                    std::any_of(types_.begin(), types_.end(), [](QCheckBox* box) { return box->isChecked(); }),
                    QStringLiteral("Välj vad som ska läsas in"));
    const QString file = ui_->EditInFil->text().trimmed();
    faults_.require(*ui_->EditInFil, !file.isEmpty() && !file.contains(u'\''),
                    file.isEmpty() ? QStringLiteral("Filen saknas") : QStringLiteral("Får inte innehålla '"));
    ui_->BitBtnOk->setEnabled(!faults_.first());
}

TInkorPara TFormImpoInkorPara::input() const {
    TInkorPara input = before_;
    for (std::size_t i = 0; i < types_.size(); ++i)
        input.types[i] = types_[i]->isChecked();
    if (!ui_->PanelTop->isHidden())
        input.sheet = ui_->CheckBoxNyttDelblad->isChecked() ? ui_->EditDelblad->text().trimmed() : QString();
    input.attributes = ui_->CheckBoxAttribut->isChecked();
    input.table = ui_->EditTabell->value();
    input.conversion = ui_->EditOversattning->value();
    input.file = ui_->EditInFil->text().trimmed();
    return input;
}

bool ImpoFInk::EditInputRun(TInkorPara& input, bool withSheet, const QString& folder) {
    TFormImpoInkorPara form(input, withSheet, folder);
    if (!UbeUtils::ExecForm(form))
        return false;
    input = form.input();
    return true;
}
