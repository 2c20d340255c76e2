#include "rivycmd/exchange/windows/ExportPage.h"

#include "maplib/dialogs/codes/FrmSelek.h"
#include "maplib/dialogs/extents/FrmBlaUr.h"
#include "maplib/dialogs/settings/KontFSel.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "rivycmd/exchange/export/ExpoFrm.h"
#include "rivycmd/exchange/export/ExpoKomm.h"
#include "rivycmd/exchange/windows/ExpoFIns.h"
#include "rivycmd/exchange/windows/ExpoFUtk.h"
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
    outputs_ = std::make_unique<RunRows>(
        RunRows::Controls{ui_->CheckBoxEgenDefinierade, ui_->ComboBoxEgnaUtkor, ui_->EditUtMapp, ui_->EditUrval,
                          ui_->EditFilnamn, ui_->ButtonUtMapp, ui_->LabelUrval, ui_->LabelFilnamn, ui_->LabelHelpText},
        QStringLiteral("Eu"), QStringLiteral("EXPORT"), run, job_.folder, job_.outputs);
    outputs_->show(TUtkorPara::parse(job_.outputs.value(0)).value_or(TUtkorPara()).toText());
    lists_ = std::make_unique<SectionLists>(
        sectionsOf('E', job_, ExpoKomm::Keys(), ExpoKomm::DescribeExportSettings, ExpoKomm::WriteExportSection,
                   ExpoFIns::EditExportSections),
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
            FrmSelek::EditForRun(*ui_->ComboBoxEnkelSelekt);
    });
    connect(ui_->ButtonUtkorPara, &QToolButton::clicked, this, &ExportPage::ButtonUtkorParaClick);
    UpdateControls();
}

ExportPage::~ExportPage() = default;

ExportJob ExportPage::chosen() const {
    ExportJob job = job_;
    job.simpleSelection = !ui_->CheckBoxAvanceradSelekt->isChecked();
    const QComboBox* codes = job.simpleSelection ? ui_->ComboBoxEnkelSelekt : ui_->ComboBoxAvanceradSelekt;
    const bool file = !job.simpleSelection || codes->currentIndex() > 1;
    job.codes = file ? ExportJob::File : ExportJob::Codes(std::max(codes->currentIndex(), 0));
    job.selection = file ? codes->currentText() : QString();
    job.folder = outputs_->folder();
    job.outputs = outputs_->rows();
    return job;
}

QString ExportPage::missing() const {
    const ExportJob job = chosen();
    if (job.codes == ExportJob::File && job.selection.isEmpty())
        return QStringLiteral(" Selektering");
    if (job.outputs.isEmpty() || !TUtkorPara::parse(job.outputs.first()))
        return QStringLiteral(" Urval");
    if (job.format->oneKind && !TUtkorPara::parse(job.outputs.first())->oneKind())
        return QStringLiteral(" Urval: formatet tar bara en manértyp");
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
    job.logFile = RunRows::logFile();
    return lists_->sections() + ExpoKomm::WriteExportSection(job, 'k') +
           outputs_->section(ExpoKomm::WriteExportSection(job, 'u'));
}

void ExportPage::UpdateControls() {
    const bool advanced = ui_->CheckBoxAvanceradSelekt->isChecked();
    ui_->ComboBoxAvanceradSelekt->setVisible(advanced);
    ui_->ComboBoxEnkelSelekt->setVisible(!advanced);
    const QString name = ui_->EditFilnamn->text().trimmed();
    outputs_->update(name.isEmpty()          ? QStringLiteral("Delblad uppdelat")
                     : name.startsWith(u'*') ? QStringLiteral("Objekt uppdelat")
                                             : QString());
    if (changed)
        changed();
}

void ExportPage::ButtonUtkorParaClick() {
    if (!outputs_->single())
        return outputs_->tell(QStringLiteral("Innehåller följande utkörningar:"));
    TUtkorPara output = TUtkorPara::parse(outputs_->rows().first()).value_or(TUtkorPara());
    if (ExpoFUtk::EditOutput(output, false))
        outputs_->show(output.toText());
}
