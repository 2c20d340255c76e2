#include "rivycmd/exchange/windows/ExportPage.h"

#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/settings/KontFSel.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "rivycmd/exchange/export/ExpoFrm.h"
#include "rivycmd/exchange/export/ExpoKomm.h"
#include "rivycmd/exchange/windows/ExpoFIns.h"
#include "rivycmd/exchange/windows/ExpoFUtk.h"
#include "rivycmd/exchange/windows/RunList.h"
#include "ui_ExpoFrm.h"

ExportPage::ExportPage(ExportRun& run) : ui_(std::make_unique<Ui::ExpoFrm>()), run_(run), job_(run.job()) {
    ui_->setupUi(this);
    if (job_.sheets.kind == TDelbladUrval::None)
        job_.sheets.kind = TDelbladUrval::Current;
    FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, job_.sheets);
    FrmSelek::FillChoices(*ui_->ComboBoxEnkelSelekt);
    ui_->ComboBoxAvanceradSelekt->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("Sd"), 0, true));
    ui_->CheckBoxAvanceradSelekt->setChecked(!job_.simpleSelection);
    QComboBox* codes = job_.simpleSelection ? ui_->ComboBoxEnkelSelekt : ui_->ComboBoxAvanceradSelekt;
    codes->setCurrentIndex(job_.codes == ExportJob::File ? codes->findText(job_.selection, Qt::MatchFixedString)
                                                         : int(job_.codes));
    ui_->EditUtMapp->setText(RunList::folder(job_.folder));
    RunList::fill(*ui_->ComboBoxEgnaUtkor, *ui_->CheckBoxEgenDefinierade, QStringLiteral("Eu"), run.links());
    showOutput(TUtkorPara::parse(job_.outputs.value(0)).value_or(TUtkorPara()));

    lists_ = std::make_unique<SectionLists>(
        SectionLists::Run{
            'E', [this](char section) { return ExpoKomm::DescribeExportSettings(job_, section); },
            [this](char section) { return ExpoKomm::WriteExportSection(job_, section); },
            [this](const QStringList& lines) { return SettingsKeys::readSections('E', ExpoKomm::Keys(), job_, lines); },
            ExpoFIns::EditExportSections},
        std::vector<SectionLists::List>{{'f', ui_->ComboBoxFormat, ui_->ButtonFormat},
                                        {'p', ui_->ComboBoxParametrar, ui_->ButtonParametrar},
                                        {'a', ui_->ComboBoxUtbredning, ui_->ButtonUtbredning}},
        run.links());
    lists_->changed = [this] { UpdateControls(); };

    for (QCheckBox* box : findChildren<QCheckBox*>())
        connect(box, &QCheckBox::toggled, this, &ExportPage::UpdateControls);
    for (QLineEdit* edit : {ui_->EditUtMapp, ui_->EditUrval, ui_->EditFilnamn})
        connect(edit, &QLineEdit::textChanged, this, &ExportPage::UpdateControls);
    for (QComboBox* combo : {ui_->ComboBoxEnkelSelekt, ui_->ComboBoxAvanceradSelekt, ui_->ComboBoxEgnaUtkor})
        connect(combo, &QComboBox::currentIndexChanged, this, &ExportPage::UpdateControls);
    connect(ui_->ComboBoxDelblad, &QComboBox::activated, this, [this](int item) {
        job_.sheets.kind = TDelbladUrval::Kind(item + 1);
        FrmBlaUr::EditDelbladUrval(false, true, ui_->ComboBoxDelblad, job_.sheets);
    });
    connect(ui_->ButtonDelbladSkikt, &QToolButton::clicked, this,
            [this] { FrmBlaUr::EditDelbladUrval(true, true, ui_->ComboBoxDelblad, job_.sheets); });
    connect(ui_->ButtonSelekt, &QToolButton::clicked, this, [this] {
        if (ui_->CheckBoxAvanceradSelekt->isChecked())
            KontFSel::FillSettingsCombo(QStringLiteral("Sd"), ui_->ComboBoxAvanceradSelekt);
        else
            FrmSelek::EditChoice(*ui_->ComboBoxEnkelSelekt);
    });
    connect(ui_->ButtonUtMapp, &QToolButton::clicked, this, [this] {
        const QString chosen = messages().chooseFolder(run_.caption(), Paths::resolve(ui_->EditUtMapp->text()));
        if (!chosen.isEmpty())
            ui_->EditUtMapp->setText(chosen);
    });
    connect(ui_->ButtonUtkorPara, &QToolButton::clicked, this, &ExportPage::ButtonUtkorParaClick);
    UpdateControls();
}

ExportPage::~ExportPage() = default;

void ExportPage::showOutput(const TUtkorPara& output) {
    const QString text = output.toText();
    ownSheets_ = text.section(u';', 0, 0);
    ui_->EditUrval->setText(text.section(u';', 1, 1).trimmed());
    ui_->EditFilnamn->setText(output.name);
}

ExportPage::Outputs ExportPage::outputs() const {
    return ui_->CheckBoxEgenDefinierade->isChecked() ? OfFile : job_.outputs.size() > 1 ? Given : One;
}

QString ExportPage::line() const {
    return ownSheets_ + u';' + ui_->EditUrval->text() + u';' + ui_->EditFilnamn->text().trimmed();
}

ExportJob ExportPage::chosen() const {
    ExportJob job = job_;
    job.simpleSelection = !ui_->CheckBoxAvanceradSelekt->isChecked();
    const QComboBox* codes = job.simpleSelection ? ui_->ComboBoxEnkelSelekt : ui_->ComboBoxAvanceradSelekt;
    const bool file = !job.simpleSelection || codes->currentIndex() > 1;
    job.codes = file ? ExportJob::File : ExportJob::Codes(std::max(codes->currentIndex(), 0));
    job.selection = file ? codes->currentText() : QString();
    job.folder = ui_->EditUtMapp->text().trimmed();
    if (outputs() == OfFile)
        job.outputs = RunList::rows(QStringLiteral("Eu"), ui_->ComboBoxEgnaUtkor->currentText(), u"EXPORT");
    else if (outputs() == One)
        job.outputs = {line()};
    return job;
}

QString ExportPage::missing() const {
    const ExportJob job = chosen();
    if (job.codes == ExportJob::File && job.selection.isEmpty())
        return QStringLiteral(" Selektering");
    if (job.outputs.isEmpty() || !TUtkorPara::parse(job.outputs.first()))
        return QStringLiteral(" Urval");
    return job.folder.isEmpty() ? QStringLiteral(" Ut mapp") : QString();
}

bool ExportPage::confirmStart(const QString& caption) {
    return messages().confirm(QStringLiteral("Starta exporten"), caption);
}

void ExportPage::take() {
    run_.job() = chosen();
}

QStringList ExportPage::settings() const {
    ExportJob job = chosen();
    job.folder = KommTolk::PortableFolder(job.folder);
    const QStringList lines = lists_->sections() + ExpoKomm::WriteExportSection(job, 'k'),
                      outputs = ExpoKomm::WriteExportSection(job, 'u');
    return lines + (this->outputs() == OfFile
                        ? QStringList{outputs.first() + u'#' + ui_->ComboBoxEgnaUtkor->currentText(), QString()}
                        : outputs);
}

void ExportPage::UpdateControls() {
    const bool advanced = ui_->CheckBoxAvanceradSelekt->isChecked();
    ui_->ComboBoxAvanceradSelekt->setVisible(advanced);
    ui_->ComboBoxEnkelSelekt->setVisible(!advanced);
    const Outputs which = outputs();
    ui_->CheckBoxEgenDefinierade->setVisible(which != Given);
    ui_->ComboBoxEgnaUtkor->setVisible(which == OfFile);
    for (QWidget* control :
         std::initializer_list<QWidget*>{ui_->LabelUrval, ui_->EditUrval, ui_->LabelFilnamn, ui_->EditFilnamn})
        control->setVisible(which == One);
    const QString name = ui_->EditFilnamn->text().trimmed();
    ui_->LabelHelpText->setText(which == Given          ? QStringLiteral("Enligt lista")
                                : which == OfFile       ? QString()
                                : name.isEmpty()        ? QStringLiteral("Delblad uppdelat")
                                : name.startsWith(u'*') ? QStringLiteral("Objekt uppdelat")
                                                        : QString());
    if (changed)
        changed();
}

void ExportPage::ButtonUtkorParaClick() {
    if (outputs() != One)
        return RunList::tell(outputs() == OfFile ? ui_->ComboBoxEgnaUtkor->currentText() : QString(),
                             QStringLiteral("Innehåller följande utkörningar:"), chosen().outputs);
    TUtkorPara output = TUtkorPara::parse(line()).value_or(TUtkorPara());
    if (ExpoFUtk::EditOutput(output, false))
        showOutput(output);
}
