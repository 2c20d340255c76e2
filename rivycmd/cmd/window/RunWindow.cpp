#include "rivycmd/cmd/window/RunWindow.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/settings/CmdSpara.h"
#include "maplib/dialogs/settings/GrundIns.h"
#include "maplib/project/CmdPUtil.h"
#include "maplib/project/ProjUtil.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"
#include "rivycmd/cmd/Run.h"
#include "rivycmd/cmd/SheetsBefore.h"
#include "rivycmd/cmd/window/RunPage.h"

#include <QFontDatabase>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

namespace {

template <class Control, class... Args> Control* named(const char* name, Args&&... args) {
    auto* control = new Control(std::forward<Args>(args)...);
    control->setObjectName(QLatin1String(name));
    return control;
}

QPlainTextEdit* page(const char* name) {
    auto* memo = named<QPlainTextEdit>(name);
    memo->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    memo->setLineWrapMode(QPlainTextEdit::NoWrap);
    return memo;
}

} // namespace

RunWindow::RunWindow(Run& run, bool mayStart) : run_(run), mayStart_(mayStart) {
    setWindowTitle(run.spec().isEmpty() ? run.caption() : run.caption() + QStringLiteral(" - ") + run.spec());
    setObjectName(QStringLiteral("TForm") + run.caption());
    resize(720, 520);

    labelKarta_ = named<QLabel>("LabelKarta");
    labelDelblad_ = named<QLabel>("LabelDelblad");
    auto* head = new QHBoxLayout;
    head->addWidget(new QLabel(QStringLiteral("Karta:")));
    head->addWidget(labelKarta_);
    head->addSpacing(24);
    head->addWidget(new QLabel(QStringLiteral("Delblad:")));
    head->addWidget(labelDelblad_);
    head->addStretch();

    commands_ = page("MemoKommandon");
    result_ = page("MemoResultat");
    result_->setReadOnly(true);
    pages_ = named<QTabWidget>("PageControl1");
    windows_ = runWindowsOf(run.letter());
    if (windows_ && windows_->page) {
        page_ = windows_->page(run).release();
        page_->changed = [this] {
            touched_ = true;
            update();
        };
        page_->start = [this] { start(); };
        pages_->addTab(page_, run.caption());
        commands_->setParent(this);
        commands_->hide();
    } else {
        pages_->addTab(commands_, QStringLiteral("Kommandon"));
    }
    pages_->addTab(result_, QStringLiteral("Resultat"));
    pages_->setTabVisible(1, mayStart || !page_);

    log_ = named<QPushButton>("ButtonLagraLogfil", QStringLiteral("Lagra i logfil"));
    logName_ = named<QLineEdit>("EditLogFilnamn", run.logFile());
    save_ = named<QPushButton>("ButtonSparaInst", page_ ? QStringLiteral("Spara som inställningsfil...")
                                                        : QStringLiteral("Ändra inställningsfilen..."));
    start_ = named<QPushButton>("ButtonStarta", QStringLiteral("&Starta"));
    again_ = named<QPushButton>("ButtonNyKorning", QStringLiteral("Ny &körning"));
    back_ = named<QPushButton>("ButtonAngraKorning", QStringLiteral("Ån&gra körningen"));
    close_ = named<QPushButton>("ButtonStang", QStringLiteral("Stäng"));
    auto* help = named<QPushButton>("ButtonHjalp", QStringLiteral("&Hjälp"));
    const QString topic = page_ ? page_->helpTopic() : QStringLiteral("Bat_filer");
    help->setVisible(!topic.isEmpty());
    auto* buttons = new QHBoxLayout;
    buttons->addWidget(log_);
    buttons->addWidget(logName_, 1);
    buttons->addStretch();
    missing_ = named<QLabel>("LabelSaknas");
    buttons->addWidget(missing_);
    buttons->addWidget(save_);
    buttons->addWidget(start_);
    buttons->addWidget(back_);
    buttons->addWidget(again_);
    buttons->addWidget(close_);
    buttons->addWidget(help);

    auto* column = new QVBoxLayout(this);
    column->addLayout(head);
    column->addWidget(pages_, 1);
    column->addLayout(buttons);

    const QStringList description = run.description();
    commands_->setPlainText(description.join(u'\n'));
    commands_->setReadOnly(!run.setDescription(description));
    result_->setPlainText(run.report().lines().join(u'\n'));
    pages_->setCurrentIndex(mayStart && !run.report().lines().isEmpty() ? 1 : 0);
    run.report().added = [this](const QString& line) { result_->appendPlainText(line); };

    connect(pages_, &QTabWidget::currentChanged, this, &RunWindow::update);
    connect(start_, &QPushButton::clicked, this, &RunWindow::ButtonStartaClick);
    connect(save_, &QPushButton::clicked, this, &RunWindow::MenuSparaSomInstallningsfilClick);
    connect(again_, &QPushButton::clicked, this, &RunWindow::ButtonNyKorningClick);
    connect(back_, &QPushButton::clicked, this, &RunWindow::ButtonAngraKorningClick);
    connect(log_, &QPushButton::clicked, this, &RunWindow::ButtonLagraLogfilClick);
    connect(close_, &QPushButton::clicked, this, &QDialog::reject);
    connect(help, &QPushButton::clicked, this, [topic] { UbeUtils::ShowHelp(QStringLiteral("Rivy"), topic); });
    update();
}

RunWindow::~RunWindow() {
    if (!mayStart_ && touched_) // the settings file goes on with what was changed
        page_->take();
    run_.report().added = runState().output;
}

void RunWindow::update() {
    const bool result = pages_->currentIndex() == 1;
    labelKarta_->setText(ProjUtil::ActiveProject().mapName);
    labelDelblad_->setText(ProjUtil::ActiveProject().sheet);
    log_->setVisible(result);
    logName_->setVisible(result);
    start_->setVisible(mayStart_ && !result);
    const QString missing = page_ ? page_->missing() : QString();
    start_->setEnabled(missing.isEmpty());
    missing_->setText(missing.isEmpty() || result ? QString() : QStringLiteral("Saknas:") + missing);
    save_->setVisible(mayStart_ && windows_ && windows_->edit && !result);
    save_->setEnabled(missing.isEmpty()); // what is wrong would be saved as it was before
    again_->setVisible(mayStart_ && result);
    const bool changed = !SheetsBefore::ofThisRun().isEmpty(); // what an earlier run has left is not this one's
    back_->setVisible(mayStart_ && result && changed && !SheetsBefore::kept(ProjUtil::MapFolder()).isEmpty());
}

void RunWindow::ButtonStartaClick() {
    if (page_ ? !page_->confirmStart(windowTitle())
              : !messages().confirm(QStringLiteral("Starta körningen"), windowTitle()))
        return;
    if (page_)
        page_->take();
    else if (!commands_->isReadOnly())
        run_.setDescription(commands_->toPlainText().split(u'\n'));
    start();
}

void RunWindow::start() {
    touched_ = false;
    runState().para.errorFlag = false;
    result_->clear();
    log_->setEnabled(true);
    pages_->setCurrentIndex(1);
    {
        const WaitCursor wait;
        run_.startOnce();
    }
    update();
    close_->setFocus(); // Enter would take the run back
    if (runState().para.errorFlag)
        messages().info(QStringLiteral("Se felmeddelande i listan."), windowTitle());
}

void RunWindow::ButtonAngraKorningClick() {
    const QString folder = ProjUtil::MapFolder();
    const QStringList files = SheetsBefore::kept(folder);
    if (!messages().confirm(QStringLiteral("Ska kartan bli som före den senaste körningen? Det gäller ") +
                                files.join(QStringLiteral(", ")),
                            windowTitle()))
        return;
    const QString problem = SheetsBefore::takeBack(folder);
    if (problem.isEmpty()) {
        for (const QString& file : files)
            runState().noteWritten(Paths::resolve(Paths::join(folder, file)));
        KommTolk::LoadBaseMap(true); // its index may be among them
        run_.report().add(QStringLiteral("Körningen är ångrad."));
    } else {
        messages().error(problem, windowTitle());
    }
    update();
}

void RunWindow::ButtonNyKorningClick() {
    pages_->setCurrentIndex(0);
}

void RunWindow::MenuSparaSomInstallningsfilClick() {
    QString spec = run_.spec();
    if (page_ && !save(spec))
        return;
    if (windows_->edit(spec) && !page_)
        messages().info(QStringLiteral("Ändringar i filen gäller från nästa start."), windowTitle());
}

bool RunWindow::save(QString& spec) {
    const QString kind = QString(QLatin1Char(run_.letter())) + u'_';
    const QStringList lines = page_->settings();
    if (!CmdSpara::AskSettingsName(run_.caption(), kind, spec, CmdPUtil::DeepestLinkLevel(lines)))
        return false;
    if (!TfmGrundIns::WriteSettings(ProjUtil::SettingsFilePath(kind, spec), lines))
        return false;
    touched_ = false;
    return true;
}

void RunWindow::reject() {
    const QString missing = page_ && touched_ ? page_->missing() : QString();
    if (!mayStart_ && !missing.isEmpty()) { // else what was there before would run
        messages().error(QStringLiteral("Saknas:") + missing, windowTitle());
        return;
    }
    if (mayStart_ && touched_ && windows_->edit) {
        const Answer answer = messages().ask(QStringLiteral("Ska det som är valt sparas som inställningsfil?"),
                                             Answer::No, true, windowTitle());
        QString spec = run_.spec();
        if (answer == Answer::Yes && !missing.isEmpty())
            messages().error(QStringLiteral("Saknas:") + missing, windowTitle());
        if (answer == Answer::Cancel || (answer == Answer::Yes && (!missing.isEmpty() || !save(spec))))
            return;
    }
    QDialog::reject();
}

void RunWindow::ButtonLagraLogfilClick() {
    log_->setEnabled(false);
    KommTolk::AppendLog(&run_.report().lines(), logName_->text());
}

TFormMainCmd::TFormMainCmd(const QString& problem, const QString& state) {
    setWindowTitle(QStringLiteral("Ritvy Cmd"));
    auto* close = named<QPushButton>("ButtonClose", QStringLiteral("Close"));
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    auto* column = new QVBoxLayout(this);
    column->addWidget(named<QLabel>("LabelInfo", state));
    column->addWidget(named<QLabel>("LabelError", problem));
    column->addWidget(close, 0, Qt::AlignRight);
}
