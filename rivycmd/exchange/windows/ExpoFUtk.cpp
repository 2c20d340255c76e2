#include "rivycmd/exchange/windows/ExpoFUtk.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "ui_ExpoFUtk.h"

using As = TUtkorPara::As;

TFormExpoUtkorPara::TFormExpoUtkorPara(const TUtkorPara& output, bool withSheets)
    : ui_(std::make_unique<Ui::ExpoFUtk>()), before_(output) {
    ui_->setupUi(this);
    types_ = {{ui_->CheckBoxPunkter, ui_->ComboBoxPunkter, {As::Itself, As::Lines, As::Texts}},
              {ui_->CheckBoxLinjer, nullptr, {As::Itself}},
              {ui_->CheckBoxYtor, ui_->ComboBoxYtor, {As::Itself, As::Lines, As::Points}},
              {ui_->CheckBoxText, ui_->ComboBoxText, {As::Itself, As::Lines}},
              {ui_->CheckBoxSymboler, ui_->ComboBoxSymboler, {As::Itself, As::Texts}}};
    attributes_ = {ui_->RadioAttribut0, ui_->RadioAttribut1, ui_->RadioAttribut2, ui_->RadioAttribut3};
    for (std::size_t i = 0; i < types_.size(); ++i) {
        const auto& [box, as, items] = types_[i];
        box->setChecked(output.as[i] != As::No);
        const auto chosen = std::find(items.begin(), items.end(), output.as[i]);
        if (as && chosen != items.end())
            as->setCurrentIndex(int(chosen - items.begin()));
    }
    attributes_[output.attributes]->setChecked(true);
    ui_->CheckBoxEgenAttribut->setChecked(output.conversion >= 0);
    ui_->EditTabell->setValue(output.table);
    ui_->EditOversattning->setValue(output.conversion);
    ui_->EditFilter->setText(output.filter);
    (output.name.isEmpty()  ? ui_->RadioUtfil0
     : output.filePerCode() ? ui_->RadioUtfil1
                            : ui_->RadioUtfil2)
        ->setChecked(true);
    ui_->EditFilnamn->setText(output.filePerCode() ? QString() : output.name);
    ui_->PanelTop->setVisible(withSheets);
    ui_->CheckBoxNyttDelblad->setChecked(output.sheets.has_value());
    sheets_.kind = TDelbladUrval::Current;
    sheets_ = output.sheets.value_or(sheets_);
    FrmBlaUr::EditDelbladUrval(false, false, ui_->ComboBoxDelblad, sheets_);

    for (QAbstractButton* button : findChildren<QAbstractButton*>())
        connect(button, &QAbstractButton::toggled, this, &TFormExpoUtkorPara::UpdateControls);
    for (QLineEdit* edit : {ui_->EditFilter, ui_->EditFilnamn})
        connect(edit, &QLineEdit::textChanged, this, &TFormExpoUtkorPara::UpdateControls);
    connect(ui_->ComboBoxDelblad, &QComboBox::activated, this,
            [this](int item) { sheets_.kind = TDelbladUrval::Kind(item + 1); });
    connect(ui_->ButtonDelbladSkikt, &QToolButton::clicked, this,
            [this] { FrmBlaUr::EditDelbladUrval(true, false, ui_->ComboBoxDelblad, sheets_); });
    connect(ui_->BitBtnOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_->BitBtnAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    UpdateControls();
}

TFormExpoUtkorPara::~TFormExpoUtkorPara() = default;

void TFormExpoUtkorPara::UpdateControls() {
    ui_->GroupBoxDelblad->setVisible(ui_->CheckBoxNyttDelblad->isChecked());
    bool any = false;
    for (const auto& [box, as, items] : types_) {
        any |= box->isChecked();
        if (as)
            as->setVisible(box->isChecked());
    }
    const bool records = ui_->RadioAttribut1->isChecked() || ui_->RadioAttribut3->isChecked(),
               table = records || ui_->CheckBoxEgenAttribut->isChecked(), named = ui_->RadioUtfil2->isChecked();
    ui_->CheckBoxEgenAttribut->setVisible(!records);
    for (QWidget* control : std::initializer_list<QWidget*>{ui_->LabelTabell, ui_->EditTabell, ui_->LabelOversattning,
                                                            ui_->EditOversattning})
        control->setVisible(table);
    for (QWidget* control : std::initializer_list<QWidget*>{ui_->LabelFilter, ui_->EditFilter})
        control->setVisible(records);
    ui_->EditFilnamn->setVisible(named);

    faults_.clear();
    faults_.require(*ui_->GroupBoxUrval, any, QStringLiteral("Välj vad som ska exporteras"));
    const QString name = ui_->EditFilnamn->text().trimmed(), filter = ui_->EditFilter->text();
    if (named)
        faults_.require(*ui_->EditFilnamn, !name.isEmpty() && !name.contains(u'\''),
                        name.isEmpty() ? QStringLiteral("Filen behöver ett namn")
                                       : QStringLiteral("Får inte innehålla '"));
    if (records)
        faults_.require(*ui_->EditFilter, !filter.contains(u';') && !filter.contains(u'\''),
                        QStringLiteral("Får inte innehålla ; eller '"));
    ui_->BitBtnOk->setEnabled(!faults_.first());
}

TUtkorPara TFormExpoUtkorPara::output() const {
    TUtkorPara output = before_;
    for (std::size_t i = 0; i < types_.size(); ++i) {
        const auto& [box, as, items] = types_[i];
        output.as[i] = !box->isChecked() ? As::No : items[std::size_t(as ? as->currentIndex() : 0)];
    }
    for (std::size_t i = 0; i < attributes_.size(); ++i)
        if (attributes_[i]->isChecked())
            output.attributes = TUtkorPara::Attributes(i);
    output.table = ui_->EditTabell->value();
    output.conversion = ui_->EditOversattning->isHidden() ? -1 : ui_->EditOversattning->value();
    output.filter = ui_->EditFilter->isHidden() ? QString() : ui_->EditFilter->text().trimmed();
    output.name = ui_->RadioUtfil0->isChecked()   ? QString()
                  : ui_->RadioUtfil1->isChecked() ? QStringLiteral("*")
                                                  : ui_->EditFilnamn->text().trimmed();
    if (!ui_->PanelTop->isHidden())
        output.sheets = ui_->CheckBoxNyttDelblad->isChecked() ? std::optional(sheets_) : std::nullopt;
    return output;
}

bool ExpoFUtk::EditOutput(TUtkorPara& output, bool withSheets) {
    TFormExpoUtkorPara form(output, withSheets);
    if (!UbeUtils::ExecForm(form))
        return false;
    output = form.output();
    return true;
}
