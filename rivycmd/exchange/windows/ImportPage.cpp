#include "rivycmd/exchange/windows/ImportPage.h"

#include "maplib/dialogs/settings/KontFSel.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/RivData.h"
#include "platform/base/Messages.h"
#include "platform/base/Numbers.h"
#include "platform/base/Paths.h"
#include "rivycmd/cmd/FrmKarLa.h"
#include "rivycmd/exchange/import/ImpoFrm.h"
#include "rivycmd/exchange/import/ImpoKomm.h"
#include "rivycmd/exchange/import/ImportIn.h"
#include "rivycmd/exchange/windows/ImpoFInk.h"
#include "rivycmd/exchange/windows/ImpoFIns.h"
#include "ui_ImpoFrm.h"

ImportPage::ImportPage(ImportRun& run) : ui_(std::make_unique<Ui::ImpoFrm>()), run_(run), job_(run.job()) {
    ui_->setupUi(this);
    clear_ = {ui_->RadioRensa0, ui_->RadioRensa1, ui_->RadioRensa2}; // by ImportJob::Clear
    clear_[std::size_t(job_.clear)]->setChecked(true);
    ui_->EditDelblad->setText(job_.sheet);
    ui_->ComboBoxDetaljtabell->addItem(QStringLiteral("<Ingen tabell>"));
    ui_->ComboBoxDetaljtabell->addItems(ProjUtil::ListSettingsFiles(QStringLiteral("Sd"), 0, true));
    ui_->ComboBoxDetaljtabell->setCurrentIndex(
        std::max(0, ui_->ComboBoxDetaljtabell->findText(job_.codeFile, Qt::MatchFixedString)));
    ui_->CheckBoxSkapaKarta->setChecked(job_.createMap);
    ui_->CheckBoxSkapaDelblad->setChecked(job_.createSheet);
    ui_->EditKartMapp->setText(job_.newMap.isEmpty() ? ProjUtil::ActiveProject().mapName : job_.newMap);
    ui_->EditTryckskala->setText(Numbers::formatFixed(job_.printScale, 0));
    ui_->EditUpplosning->setText(Numbers::formatFixedSv(job_.resolution, 5));
    inputs_ = std::make_unique<RunRows>(
        RunRows::Controls{ui_->CheckBoxEgenDefinierade, ui_->ComboBoxEgnaInkor, ui_->EditInMapp, ui_->EditUrval,
                          ui_->EditFilnamn, ui_->ButtonInMapp, ui_->LabelUrval, ui_->LabelFilnamn, ui_->LabelHelpText},
        QStringLiteral("Oi"), QStringLiteral("IMPORT"), run, job_.folder, job_.inputs);
    inputs_->show(TInkorPara::parse(job_.inputs.value(0)).value_or(TInkorPara()).toText());
    lists_ = std::make_unique<SectionLists>(
        sectionsOf('O', job_, ImpoKomm::Keys(), ImpoKomm::DescribeImportSettings, ImpoKomm::WriteImportSection,
                   ImpoFIns::EditImportSections),
        std::vector<SectionLists::List>{{'f', ui_->ComboBoxFormat, ui_->ButtonFormat},
                                        {'p', ui_->ComboBoxParametrar, ui_->ButtonParametrar},
                                        {'a', ui_->ComboBoxUtbredning, ui_->ButtonUtbredning}},
        run.links());
    lists_->changed = [this] { UpdateControls(); };

    for (QCheckBox* box : findChildren<QCheckBox*>())
        connect(box, &QCheckBox::toggled, this, &ImportPage::UpdateControls);
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textChanged, this, &ImportPage::UpdateControls);
    connect(ui_->ComboBoxEgnaInkor, &QComboBox::currentIndexChanged, this, &ImportPage::UpdateControls);
    connect(ui_->ButtonSelekt, &QToolButton::clicked, this, [this] {
        QComboBox* tables = ui_->ComboBoxDetaljtabell;
        KontFSel::FillSettingsCombo(QStringLiteral("Sd"), tables);
        tables->insertItem(0, QStringLiteral("<Ingen tabell>"));
    });
    connect(ui_->ButtonInkorPara, &QToolButton::clicked, this, &ImportPage::ButtonInkorParaClick);
    connect(ui_->ButtonKollaInlasningen, &QPushButton::clicked, this, &ImportPage::ButtonKollaInlasningenClick);
    UpdateControls();
}

ImportPage::~ImportPage() = default;

ImportJob ImportPage::chosen() const {
    ImportJob job = job_;
    job.sheet = ui_->EditDelblad->text().trimmed();
    job.codeFile = ui_->ComboBoxDetaljtabell->currentIndex() > 0 ? ui_->ComboBoxDetaljtabell->currentText() : QString();
    job.folder = inputs_->folder();
    job.inputs = inputs_->rows();
    for (std::size_t i = 0; i < clear_.size(); ++i)
        if (clear_[i]->isChecked())
            job.clear = int(i);
    job.createMap = ui_->CheckBoxSkapaKarta->isChecked();
    job.createSheet = ui_->CheckBoxSkapaDelblad->isChecked();
    if (job.createMap) {
        job.newMap = ui_->EditKartMapp->text().trimmed();
        job.printScale = Numbers::parse(ui_->EditTryckskala->text()).value_or(job.printScale);
        job.resolution = Numbers::parse(ui_->EditUpplosning->text()).value_or(job.resolution);
    }
    return job;
}

bool ImportPage::confirmStart(const QString& caption) {
    return messages().confirm(QStringLiteral("Starta Importen"), caption);
}

void ImportPage::take() {
    run_.job() = chosen();
}

QStringList ImportPage::settings() const {
    ImportJob job = chosen();
    job.folder = KommTolk::PortableFolder(job.folder);
    job.logFile = RunRows::logFile();
    return lists_->sections() + ImpoKomm::WriteImportSection(job, 'k') +
           inputs_->section(ImpoKomm::WriteImportSection(job, 'u'));
}

// ---- what is missing ----

void ImportPage::miss(const QString& what) {
    if (missing_.isEmpty())
        missing_ = u' ' + what;
}

void ImportPage::UpdateControls() {
    missing_.clear();
    faults_.clear();
    updateCreation();
    updateSheet(ui_->CheckBoxSkapaKarta->isChecked() || ui_->CheckBoxSkapaDelblad->isChecked());
    updateInputs();
    ui_->ButtonKollaInlasningen->setEnabled(missing_.isEmpty());
    if (changed)
        changed();
}

void ImportPage::updateCreation() {
    const bool map = ui_->CheckBoxSkapaKarta->isChecked();
    for (QWidget* control : std::initializer_list<QWidget*>{ui_->LabelKartMapp, ui_->EditKartMapp, ui_->LabelTryckskala,
                                                            ui_->EditTryckskala, ui_->LabelUpplosning,
                                                            ui_->EditUpplosning, ui_->LabelKartanSkapas})
        control->setVisible(map);
    if (!map)
        return;
    const QString name = ui_->EditKartMapp->text().trimmed();
    if (!faults_.require(*ui_->EditKartMapp, ProjUtil::IsValidFileName(name),
                         QStringLiteral("Namnet saknas eller går inte att använda")))
        miss(QStringLiteral("Kart mapp"));
    const bool scale = faults_.number(*ui_->EditTryckskala, 1, 999999999),
               resolution = faults_.number(*ui_->EditUpplosning, 0.00001, 9999999);
    if (!scale || !resolution)
        miss(scale ? QStringLiteral("Upplösning") : QStringLiteral("Tryckskala"));
    ui_->LabelKartanSkapas->setText(FrmKarLa::MapExists(name) ? QStringLiteral("Kartan skapas OM!")
                                                              : QStringLiteral("Kartan skapas!"));
}

void ImportPage::updateSheet(bool creating) {
    const auto sheet = ProjUtil::ParseSheetNumber(ui_->EditDelblad->text().trimmed());
    const bool defined = sheet && (creating || RivData::SheetExists(sheet->row, sheet->column));
    ui_->LabelDelbladInfo->setText(!sheet     ? QStringLiteral("Fel!")
                                   : creating ? QStringLiteral("Skapas!")
                                   : !defined ? QStringLiteral("Ej def!")
                                              : QString());
    if (!faults_.require(*ui_->EditDelblad, defined, QStringLiteral("Kartan har inget sådant delblad")))
        miss(QStringLiteral("Delblad"));
    const bool there = sheet && Paths::fileExists(ProjUtil::SheetFileName(sheet->row, sheet->column));
    ui_->RadioGroupRensa->setVisible(there);
    ui_->RadioGroupRensa->setEnabled(!creating);
    if (creating)
        ui_->RadioRensa0->setChecked(true);
}

void ImportPage::updateInputs() {
    ImportJob job = chosen();
    const auto input = TInkorPara::parse(job.inputs.value(0));
    if (!inputs_->single()) {
        inputs_->update({});
        if (!input || input->file.isEmpty())
            miss(QStringLiteral("Inkörning"));
        return;
    }
    const QString file = ui_->EditFilnamn->text().trimmed();
    job.input.file = file;
    const QString path = ImportIn::pattern(job);
    const bool there = !file.isEmpty() && !Paths::find(Paths::folderOf(path), Paths::nameOf(path)).isEmpty();
    inputs_->update(there ? QString() : QStringLiteral("Fil saknas!"));
    if (!there)
        miss(file.isEmpty() ? QStringLiteral("Filnamn") : u'"' + file + QStringLiteral("\" Fil saknas!"));
    else if (!faults_.require(*ui_->EditUrval, input.has_value(),
                              QStringLiteral("P punkter, L linjer, Y ytor, T texter, S symboler")))
        miss(QStringLiteral("Urval"));
    else if (job.format->oneKind && !input->oneKind())
        miss(QStringLiteral("Urval: formatet tar bara en manértyp"));
}

// ---- buttons ----

void ImportPage::ButtonInkorParaClick() {
    if (!inputs_->single())
        return inputs_->tell(QStringLiteral("Innehåller följande inkörningar:"));
    TInkorPara input = TInkorPara::parse(inputs_->rows().first()).value_or(TInkorPara());
    if (!ImpoFInk::EditInputRun(input, false, inputs_->folder()))
        return;
    if (const QString folder = Paths::folderOf(input.file); !folder.isEmpty()) {
        ui_->EditInMapp->setText(folder);
        input.file = Paths::nameOf(input.file);
    }
    inputs_->show(input.toText());
}

void ImportPage::ButtonKollaInlasningenClick() {
    take();
    run_.setChecking(true);
    start();
    run_.setChecking(false);
}
