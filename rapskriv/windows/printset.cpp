#include "rapskriv/windows/printset.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "platform/base/Ini.h"
#include "platform/base/Log.h"
#include "platform/base/LongRun.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "platform/report/ReportOutput.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "rapskriv/windows/PrintReportAtgardshistorik.h"
#include "rapskriv/windows/PrintVal.h"
#include "rapskriv/windows/Printers.h"
#include "rapskriv/windows/Unit2.h"
#include "rapskriv/windows/printsort.h"

#include <QCloseEvent>
#include <QDir>
#include <QPrintDialog>
#include <QShortcut>
#include <QStatusBar>
#include <algorithm>

namespace {

const QString mainReport = QStringLiteral("Mainp.rpt");
const QString user = QStringLiteral("SOFTWARE\\Kvistrama\\Gransyn"), library = QStringLiteral("Report Library");
const QString section = QStringLiteral("PrintReport"), plainText = QStringLiteral("Fritext som text");

QString iniFile() {
    return Paths::join(Paths::programFolder(), QStringLiteral("KVISTRAMA.INI"));
}

// The user's own folder, else that of the installation, else the program folder.
QString reportFolder() {
    const QString own = Settings::text(user, library);
    const QString folder = own.isEmpty() ? CIni(iniFile()).value(section, library) : own;
    return Paths::resolve(QDir::isAbsolutePath(folder) ? folder : Paths::join(Paths::programFolder(), folder));
}

int numberOf(const QListWidgetItem* item) {
    return item->data(Qt::UserRole).toInt();
}

} // namespace

TForm1::TForm1() : panel1_(new QLabel), panel2_(new QLabel) {
    setObjectName(QStringLiteral("Form1"));
    auto* centre = new QWidget(this);
    ui_.setupUi(centre);
    centre->setObjectName(QStringLiteral("Form1Panel"));
    setCentralWidget(centre);
    panel1_->setObjectName(QStringLiteral("StatusPanel1")), panel2_->setObjectName(QStringLiteral("StatusPanel2"));
    panel1_->setMinimumWidth(110);
    statusBar()->addWidget(panel1_);
    statusBar()->addWidget(panel2_, 1);
    for (QPushButton* narrow : {ui_.BitBtnAdd, ui_.BitBtnTaBort, ui_.ButtonAlla})
        narrow->setFixedWidth(narrow->fontMetrics().horizontalAdvance(QStringLiteral("Alla")) + 24);
    for (QListWidget* list : {ui_.ListBoxInbyggda, ui_.ListBoxValda}) // the longest name fits
        list->setMinimumWidth(list->fontMetrics().horizontalAdvance(summaryNames()[11]) + 24);
    value_ = std::make_unique<TFormValue>(this);
    sorting_ = std::make_unique<TFormSortering>(this);

    connect(ui_.BitBtnAdd, &QPushButton::clicked, this, &TForm1::add);
    connect(ui_.BitBtnTaBort, &QPushButton::clicked, this, &TForm1::take);
    connect(ui_.ListBoxInbyggda, &QListWidget::itemActivated, this, &TForm1::add);
    connect(ui_.ListBoxValda, &QListWidget::itemActivated, this, &TForm1::take);
    connect(ui_.ButtonAlla, &QPushButton::clicked, this, [this] {
        for (int i = 1; i <= PrintFlags::summaries; ++i)
            flags_.set(i, true);
        FixaPrintListor();
    });
    connect(ui_.rbEnkel, &QRadioButton::clicked, this, [this] { quickChoice(3); });
    connect(ui_.rbNormal, &QRadioButton::clicked, this, [this] { quickChoice(5); });
    connect(ui_.ExternaRapporter, &QComboBox::currentIndexChanged, this, &TForm1::chooseReport);
    for (QCheckBox* box : {ui_.flgTradslagsvisaVarden, ui_.flgDiam, ui_.flgHojd, ui_.flgGyta, ui_.flgStam})
        connect(box, &QCheckBox::clicked, this, [this] { speciesOptions(true); });
    connect(ui_.flgEgnaAnteckningar, &QCheckBox::clicked, this, [this](bool on) {
        if (on && !ui_.rbEnRad->isChecked() && !ui_.rbTreRader->isChecked())
            ui_.rbEnRad->setChecked(true);
        UpdateOptionControls();
    });
    connect(ui_.Foretag, &QListWidget::currentRowChanged, this, [this](int row) { words_.logos.choose(row); });
    connect(ui_.ButtonSkrivUt, &QPushButton::clicked, this, &TForm1::ButtonSkrivUtClick);
    connect(ui_.ButtonInstallning, &QPushButton::clicked, this, &TForm1::ButtonInstallningClick);
    connect(ui_.ButtonAvbryt, &QPushButton::clicked, this, &QWidget::close);
    new QShortcut(Qt::Key_Escape, this, [this] { close(); });
    connect(ui_.Button4, &QPushButton::clicked, this, [] { UbeUtils::ShowHelp(QStringLiteral("GRANSYN1.HLP")); });

    LoadIniSettings();
    status(QStringLiteral("Välj"));
    folder_ = reportFolder();
    LasRapporter(folder_);
    QString error;
    if (!words_.logos.load(HelpregDir(), &error))
        ShowError(QStringLiteral("Gick inte att öppna%1\n%2")
                      .arg(error, Paths::join(HelpregDir(), QStringLiteral("reduvuzo.mdb"))));
    for (const LogoTable::Company& company : words_.logos.companies())
        ui_.Foretag->addItem(company.name);
    ui_.Foretag->setCurrentRow(0);
    ui_.Foretag->setVisible(!words_.logos.companies().empty());
    ui_.LabelForetag->setVisible(!words_.logos.companies().empty());
    ui_.Foretag->setMaximumHeight(ui_.Foretag->fontMetrics().height() * 4);
    ReadActFast();
}

TForm1::~TForm1() = default;

void TForm1::LoadIniSettings() {
    const QString stored = CIni(iniFile()).value(section, plainText);
    if (!stored.isEmpty())
        ui_.flgFormat->setChecked(stored == QLatin1String("0"));
    RestoreFormPos(this);
}

void TForm1::SaveIniSettings() {
    CIni ini(iniFile());
    ini.setValue(section, plainText, ui_.flgFormat->isChecked() ? QStringLiteral("0") : QStringLiteral("1"));
    SaveFormPos(this);
}

void TForm1::closeEvent(QCloseEvent* event) {
    if (preview_)
        preview_->close();
    SaveIniSettings();
    event->accept();
}

// ---- the lists -----------------------------------------------------------------------------------------------------

void TForm1::LasRapporter(const QString& folder) {
    const QSignalBlocker quiet(ui_.ExternaRapporter);
    ui_.ExternaRapporter->clear();
    ui_.ExternaRapporter->addItem(QString(8, u' ')); // the main report
    QStringList files;
    for (const QString& path : Paths::find(folder, QStringLiteral("*.rpt")))
        if (const QString name = Paths::nameOf(path); !name.startsWith(u'.') && !Text::sameText(name, mainReport))
            files << name;
    std::sort(files.begin(), files.end(), [](const QString& a, const QString& b) { return Text::compare(a, b) < 0; });
    const auto shown = [](const QString& file) { return file.section(u'.', 0, 0); };
    for (const QString& file : files) { // names that would look alike are shown whole
        const auto alike = std::count_if(files.begin(), files.end(), [&](const QString& other) {
            return Text::sameText(shown(other), shown(file));
        });
        ui_.ExternaRapporter->addItem(alike > 1 ? file : shown(file), file);
    }
}

QString TForm1::currentReport() const {
    return ui_.ExternaRapporter->currentIndex() > 0 ? ui_.ExternaRapporter->currentData().toString() : mainReport;
}

void TForm1::ReadActFast() {
    const TActProjPara project = PublishedProject();
    if (open_ && project.projectFolder == words_.project().projectFolder &&
        project.property == words_.project().property && project.year == words_.project().year) {
        words_.takeSelection();
        return;
    }
    QString error;
    open_ = words_.open(project, &error);
    words_.takeSelection();
    if (!open_)
        ShowError(error);
    setWindowTitle(open_ ? QStringLiteral("Rapporter för ") + words_.caption() : QStringLiteral("Rapporter"));
    flags_ = open_ ? words_.lastFlags() : PrintFlags();
    showFlags();
    chooseReport(ui_.ExternaRapporter->currentIndex());
}

void TForm1::showFlags() {
    ui_.flgEjNaturklass->setChecked(flags_.is(PrintFlags::NoNatureClass));
    const int lines = flags_.at(PrintFlags::OwnNotes);
    ui_.flgEgnaAnteckningar->setChecked(lines != 0);
    ui_.rbEnRad->setChecked(lines == 1);
    ui_.rbTreRader->setChecked(lines == 2);
    ui_.flgHistorik->setChecked(flags_.is(PrintFlags::History));
    ui_.flgAktuelltUrval->setChecked(flags_.is(PrintFlags::CurrentSelection));
    ui_.flgSidnumrering->setChecked(flags_.is(PrintFlags::PageNumbers));
    ui_.flgDatum->setChecked(flags_.is(PrintFlags::Date));
    ui_.flgLogotype->setChecked(flags_.is(PrintFlags::Logo));
}

void TForm1::FixaPrintListor() {
    ui_.ListBoxInbyggda->clear();
    ui_.ListBoxValda->clear();
    for (int i = 1; i <= PrintFlags::summaries; ++i) {
        auto* item = new QListWidgetItem(summaryNames()[i]);
        item->setData(Qt::UserRole, i);
        (flags_.is(i) ? ui_.ListBoxValda : ui_.ListBoxInbyggda)->addItem(item);
    }
    UpdateOptionControls();
}

void TForm1::chooseReport(int item) {
    const bool main = item <= 0;
    for (QWidget* each : std::initializer_list<QWidget*>{ui_.ListBoxInbyggda, ui_.ListBoxValda, ui_.BitBtnAdd,
                                                         ui_.BitBtnTaBort, ui_.ButtonAlla, ui_.Rubrik, ui_.LabelRubrik})
        each->setEnabled(main);
    FixaPrintListor();
    if (main)
        return;
    ui_.ListBoxValda->clear();
    ui_.ListBoxValda->addItem(ui_.ExternaRapporter->itemText(item));
    UpdateOptionControls();
}

void TForm1::quickChoice(int last) {
    flags_ = PrintFlags();
    for (int i = 1; i <= last; ++i)
        flags_.set(i, true);
    ui_.ExternaRapporter->setCurrentIndex(0);
    chooseReport(0);
}

void TForm1::add() {
    const QListWidget& list = *ui_.ListBoxInbyggda;
    const int row = std::max(list.currentRow(), 0);
    if (list.count() == 0)
        return;
    flags_.set(numberOf(list.item(row)), true);
    FixaPrintListor();
    ui_.ListBoxInbyggda->setCurrentRow(std::min(row, list.count() - 1));
}

void TForm1::take() {
    const QListWidget& list = *ui_.ListBoxValda;
    const int row = std::max(list.currentRow(), 0);
    if (list.count() == 0)
        return;
    if (const int number = numberOf(list.item(row)))
        flags_.set(number, false);
    FixaPrintListor();
    ui_.ListBoxValda->setCurrentRow(std::min(row, list.count() - 1));
}

// ---- options -------------------------------------------------------------------------------------------------------

void TForm1::UpdateOptionControls() {
    const QString report = currentReport();
    const auto is = [&](const char* name) { return Text::sameText(report, QString::fromUtf8(name)); };
    const bool list = isStandList(report), whole = is("Beståndslista (LA4).rpt"),
               planned = is("Planerade åtgärder (LA4).rpt"), budget = is("Budget lista (LA4).rpt");
    for (QWidget* each : std::initializer_list<QWidget*>{ui_.flgDiam, ui_.flgHojd, ui_.flgGyta, ui_.flgStam,
                                                         ui_.flgHistorik, ui_.flgTradslagsvisaVarden, ui_.LabelBestand})
        each->setEnabled(whole);
    ui_.GroupBoxTillval->setEnabled(list || budget);
    ui_.flgAktuelltUrval->setEnabled(list || budget);
    for (QWidget* each : {ui_.flgSortering, ui_.flgNaturvard, ui_.flgEjNaturklass})
        each->setEnabled(list && !planned);
    ui_.flgEgnaAnteckningar->setEnabled(list);
    for (QWidget* each : {ui_.rbEnRad, ui_.rbTreRader})
        each->setEnabled(list && ui_.flgEgnaAnteckningar->isChecked());
    speciesOptions(false);
    ui_.ButtonSkrivUt->setEnabled(open_ && ui_.ListBoxValda->count() > 0);
}

void TForm1::speciesOptions(bool clicked) {
    const bool species = ui_.flgTradslagsvisaVarden->isEnabled() && ui_.flgTradslagsvisaVarden->isChecked();
    const std::pair<QCheckBox*, QCheckBox*> measures[] = {{ui_.flgDiam, ui_.flgTslDiam},
                                                          {ui_.flgHojd, ui_.flgTslHojd},
                                                          {ui_.flgGyta, ui_.flgTslGyta},
                                                          {ui_.flgStam, ui_.flgTslStam}};
    for (const auto& [stand, own] : measures) {
        own->setEnabled(species && stand->isChecked());
        if (clicked && !own->isEnabled())
            own->setChecked(false);
    }
}

PrintChoices TForm1::choices() const {
    const auto on = [](const QAbstractButton* box) { return box->isChecked() && box->isEnabled(); };
    PrintChoices made;
    if (ui_.ExternaRapporter->currentIndex() > 0)
        made.report = currentReport();
    for (int i = 1; i <= PrintFlags::summaries; ++i)
        if (flags_.is(i))
            made.summaries.push_back(i);
    made.heading = ui_.Rubrik->text();
    made.pageNumbers = ui_.flgSidnumrering->isChecked(), made.date = ui_.flgDatum->isChecked();
    made.logo = ui_.flgLogotype->isChecked(), made.keepFormat = ui_.flgFormat->isChecked();
    made.currentSelection = on(ui_.flgAktuelltUrval), made.natureOnly = on(ui_.flgNaturvard);
    made.sorting = on(ui_.flgSortering), made.history = on(ui_.flgHistorik);
    made.noNatureClass = on(ui_.flgEjNaturklass);
    made.noteLines = on(ui_.flgEgnaAnteckningar) ? (ui_.rbTreRader->isChecked() ? 2 : 1) : 0;
    made.stand = {on(ui_.flgDiam), on(ui_.flgHojd), on(ui_.flgGyta), on(ui_.flgStam)};
    made.species = {on(ui_.flgTslDiam), on(ui_.flgTslHojd), on(ui_.flgTslGyta), on(ui_.flgTslStam)};
    made.bySpecies = on(ui_.flgTradslagsvisaVarden);
    return made;
}

bool TForm1::valuation(ValuationParts& parts) {
    return value_->edit(parts);
}
bool TForm1::history(HistoryChoice& choice) {
    return EditAtgardshistorik(choice, this);
}
bool TForm1::sorting(const QStringList& fields, int& field, Qt::SortOrder& order) {
    return sorting_->edit(fields, field, order);
}

// ---- printing ------------------------------------------------------------------------------------------------------

void TForm1::status(const QString& first, const QString& second) {
    panel1_->setText(first);
    panel2_->setText(second);
    statusBar()->repaint();
}

void TForm1::ButtonSkrivUtClick() {
    struct Quiet { // whatever happens, the window ends as it began
        TForm1* form;
        ~Quiet() { form->status(QStringLiteral("Välj")); }
    } const quiet{this};
    if (preview_)
        preview_->close();
    job_.reset();
    if (ui_.flgAktuelltUrval->isEnabled() && ui_.flgAktuelltUrval->isChecked() && !words_.followSelection()) {
        ShowError(QStringLiteral("Urvalet har ändrats. Öppna rapporterna på nytt från Gransyn."));
        return;
    }
    status(QStringLiteral("Vänta.."), QStringLiteral("Läser in tillgängliga rapporter"));
    PrintRun run(words_, folder_, choices(), *this);
    std::unique_ptr<PrintJob> job =
        run.prepare([this](const QString& text) { status(QStringLiteral("Vänta.."), text); });
    if (!job)
        return;
    status(QStringLiteral("Vänta.."), QStringLiteral("Läser in antal sidor"));
    {
        LongRun progress(QStringLiteral("Skriver Rapport"));
        const WaitCursor hourglass;
        if (job->layOut(progress) == 0)
            return;
    }
    job_ = std::move(job);
    status(QStringLiteral("Vänta.."), QStringLiteral("Startar utskrift"));
    if (ui_.rbSkrivare->isChecked()) {
        if (!printer_)
            printer_ = currentPrinter();
        if (printer_)
            printer_->setCopyCount(ui_.Kopior->value());
        printReport(*job_, printer_.get());
        ui_.LabelSkrivare->setText(printer_ ? printer_->printerName() : QString());
        job_.reset();
        return;
    }
    preview_ = std::make_unique<TUtskrift>(*job_, printer_);
    connect(preview_.get(), &TUtskrift::closed, this, [this] { job_.reset(); });
    preview_->showMaximized();
}

void TForm1::ButtonInstallningClick() {
    if (preview_)
        preview_->close();
    job_.reset();
    if (!printer_)
        printer_ = currentPrinter();
    if (!printer_) {
        ShowInfo(QStringLiteral("Datorn har ingen skrivare. \"Skrivare\" frågar då efter en PDF-fil att skriva till."));
        return;
    }
    if (QPrintDialog(printer_.get(), this).exec() == QDialog::Accepted)
        ui_.LabelSkrivare->setText(printer_->printerName());
}
