#include "maplib/dialogs/extents/FrmBlaUr.h"

#include "maplib/definitions/RivUrval.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/settings/CmdSpara.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/FileError.h"
#include "platform/base/Messages.h"
#include "platform/base/Text.h"
#include "ui_FrmBlaUr.h"

namespace {

QString captionOf(const QRadioButton* button) {
    return button->text().remove(u'&');
}

// The saved list's own sheets; empty when its file is gone.
QString savedSheets(const QString& spec) {
    try {
        return spec.isEmpty() ? QString() : RivUrval::ReadListFile(spec).trimmed();
    } catch (const FileError& error) {
        messages().error(error.text());
        return {};
    }
}

} // namespace

TFormDelbladUrval::TFormDelbladUrval(const TDelbladUrval& selection, bool counts)
    : ui_(std::make_unique<Ui::FrmBlaUr>()), selection_(selection) {
    ui_->setupUi(this);
    kinds_ = {ui_->RadioDelblad1, ui_->RadioDelblad2, ui_->RadioDelblad3, ui_->RadioDelblad4,
              ui_->RadioDelblad5, ui_->RadioDelblad6, ui_->RadioDelblad7};
    if (counts) {
        ui_->RadioDelblad1->setText(ui_->RadioDelblad1->text() + QStringLiteral(" > ") +
                                    ProjUtil::ActiveProject().sheet);
        ui_->RadioDelblad7->hide();
    }
    ShowRecord();
    for (QRadioButton* kind : kinds_)
        connect(kind, &QRadioButton::clicked, this, [this, kind] {
            if (kind == ui_->RadioDelblad5)
                FillSavedList(true);
            ReadControls();
        });
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textChanged, this, &TFormDelbladUrval::ReadControls);
    connect(ui_->ComboBoxEgenDefi, &QComboBox::activated, this, [this] {
        FillSavedList(false);
        ReadControls();
    });
    connect(ui_->ButtonSparaEgen, &QPushButton::clicked, this, &TFormDelbladUrval::ButtonSparaEgenClick);
    connect(ui_->BitBtnOk, &QPushButton::clicked, this, &QDialog::accept);
    connect(ui_->BitBtnAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    connect(ui_->BitBtnHjalp, &QPushButton::clicked, this,
            [] { UbeUtils::ShowHelp(QStringLiteral("Rivy"), QStringLiteral("Delblad_urval")); });
    ReadControls();
}

TFormDelbladUrval::~TFormDelbladUrval() = default;

void TFormDelbladUrval::ShowRecord() {
    filling_ = true;
    kinds_[std::size_t(std::clamp<int>(selection_.kind, 1, 7) - 1)]->setChecked(true);
    ui_->EditFranRad->setText(QString::number(selection_.fromRow));
    ui_->EditTillRad->setText(QString::number(selection_.toRow));
    ui_->EditFranKol->setText(QString::number(selection_.fromColumn));
    ui_->EditTillKol->setText(QString::number(selection_.toColumn));
    if (selection_.kind == TDelbladUrval::SavedList)
        FillSavedList(true);
    ui_->EditEnstaka->setText(selection_.list);
    ui_->EditParaNr->setText(selection_.parameter);
    filling_ = false;
}

void TFormDelbladUrval::FillSavedList(bool reload) {
    const bool before = std::exchange(filling_, true);
    if (reload) {
        ui_->ComboBoxEgenDefi->clear();
        ui_->ComboBoxEgenDefi->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("Dd")));
        ui_->ComboBoxEgenDefi->setCurrentText(selection_.savedList);
    }
    selection_.savedList = ui_->ComboBoxEgenDefi->currentText();
    selection_.list = savedSheets(selection_.savedList);
    ui_->EditEnstaka->setText(selection_.list);
    filling_ = before;
}

void TFormDelbladUrval::ReadControls() {
    if (filling_)
        return;
    using Kind = TDelbladUrval::Kind;
    for (std::size_t i = 0; i < kinds_.size(); ++i)
        if (kinds_[i]->isChecked())
            selection_.kind = Kind(i + 1);
    const Kind kind = selection_.kind;
    const bool list = kind == Kind::List || kind == Kind::SavedList;
    ui_->LabelMakerade->setVisible(kind == Kind::Marked);
    ui_->GroupBoxIntervall->setVisible(kind == Kind::Range);
    ui_->EditEnstaka->setVisible(list);
    ui_->EditEnstaka->setReadOnly(kind == Kind::SavedList);
    ui_->ButtonSparaEgen->setVisible(kind == Kind::List);
    ui_->ComboBoxEgenDefi->setVisible(kind == Kind::SavedList);
    ui_->EditParaNr->setVisible(kind == Kind::Parameter);

    faults_.clear();
    if (kind == Kind::Range) {
        const std::pair<QLineEdit*, int*> numbers[]{{ui_->EditFranRad, &selection_.fromRow},
                                                    {ui_->EditTillRad, &selection_.toRow},
                                                    {ui_->EditFranKol, &selection_.fromColumn},
                                                    {ui_->EditTillKol, &selection_.toColumn}};
        for (const auto& [edit, to] : numbers)
            if (double value = 0; faults_.number(*edit, 1, 10, value))
                *to = qRound(value);
    } else if (list) {
        selection_.list = ui_->EditEnstaka->text().trimmed();
        faults_.require(*ui_->EditEnstaka, selection_.list.size() > 3 && !selection_.list.contains(u'\''),
                        QStringLiteral("Minst ett delblad: rad och kolumn med två siffror var, 0101"));
    } else if (kind == Kind::Parameter) {
        selection_.parameter = ui_->EditParaNr->text().trimmed();
        faults_.require(*ui_->EditParaNr,
                        selection_.parameter.size() == 1 && selection_.parameter[0] >= u'1' &&
                            selection_.parameter[0] <= u'9',
                        QStringLiteral("En siffra från 1 till 9"));
    }
    ui_->ButtonSparaEgen->setEnabled(!faults_.first());
    ui_->BitBtnOk->setEnabled(!faults_.first());
}

void TFormDelbladUrval::ButtonSparaEgenClick() {
    const QString kind = QStringLiteral("Dd");
    QString spec, error;
    if (CmdSpara::AskSettingsName({}, kind, spec) &&
        !Text::writeLines(ProjUtil::SettingsFilePath(kind, spec), {selection_.list}, Text::CodePage::Ansi1252, &error))
        messages().error(ProjUtil::SettingsFilePath(kind, spec) + QStringLiteral(" kunde ej sparas.\n") + error);
}

bool FrmBlaUr::EditDelbladUrval(bool show, bool counts, QComboBox* combo, TDelbladUrval& selection) {
    TFormDelbladUrval form(selection, counts);
    const bool changed = show && UbeUtils::ExecForm(form);
    if (changed)
        selection = form.selection();
    else if (selection.kind == TDelbladUrval::SavedList)
        selection.list = savedSheets(selection.savedList);
    if (!combo || (show && !changed))
        return changed;
    QStringList items;
    for (const char* name : {"RadioDelblad1", "RadioDelblad2", "RadioDelblad3", "RadioDelblad4", "RadioDelblad5",
                             "RadioDelblad6", "RadioDelblad7"})
        items += captionOf(form.findChild<QRadioButton*>(QLatin1String(name)));
    const TDelbladUrval& s = selection;
    items[2] += QStringLiteral(" %1-%2,%3-%4").arg(s.fromRow).arg(s.toRow).arg(s.fromColumn).arg(s.toColumn);
    items[3] += u' ' + s.list;
    items[4] += u' ' + s.savedList;
    items[6] += u' ' + s.parameter;
    if (counts) {
        items.removeLast();
        if (s.kind > TDelbladUrval::Current && s.kind <= items.size()) {
            RivUrval::LoadSelectedSheets(false, selection);
            items[s.kind - 1] += QStringLiteral(" > %1 st").arg(selection.count);
        }
    }
    const QSignalBlocker quiet(combo);
    combo->clear();
    combo->addItems(items);
    combo->setCurrentIndex(s.kind - 1);
    return changed;
}
