#include "plan/data/MainForm.h"

#include "plan/data/MainCommands.h"
#include "plan/data/StartFile.h"
#include "plan/data/Version.h"
#include "plan/data/property/PlanSession.h"
#include "platform/base/Log.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/registers/RegisterWalk.h"
#include "platform/registers/Table.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"
#include "platform/widgets/MdiWindows.h"
#include "platform/widgets/TableNavigator.h"

#include <QAction>
#include <QCloseEvent>
#include <QFrame>
#include <QLabel>
#include <QMdiArea>
#include <QMenu>
#include <QMenuBar>
#include <QProcess>
#include <QPushButton>
#include <QScreen>
#include <QStatusBar>
#include <QTimer>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>

static QPointer<TMainForm> mainForm;

TMainForm* MainForm() {
    return mainForm;
}

MainHooks& mainHooks() {
    static MainHooks hooks;
    return hooks;
}

TMainForm::TMainForm() : area_(new QMdiArea), windows_(new MdiWindows(area_)) {
    mainForm = this;
    FormCreate();
}

TMainForm::~TMainForm() {
    MainCommands::setPropertyIsOpen({});
    windows_->disconnect(this); // the inner windows go after this window's own parts
}

void TMainForm::FormCreate() {
    Log(QStringLiteral("TMainForm.FormCreate.0"));
    setObjectName(QStringLiteral("MainForm"));
    setWindowTitle(GetVersionInfo().product);
    setWindowIcon(icon(QStringLiteral("stand")));
    area_->setObjectName(QStringLiteral("mdiArea"));
    area_->setBackground(desktopIsDark() ? palette().color(QPalette::Window).darker(120) : QColor(0xe4, 0xe9, 0xe2));
    area_->setActivationOrder(QMdiArea::ActivationHistoryOrder);
    area_->installEventFilter(this);
    setCentralWidget(area_);
    connect(windows_, &MdiWindows::activated, this, [this](QWidget* form) {
        if (!form && windows_->forms().isEmpty()) {
            DBNavigator->setTable(nullptr);
            SpeedButtonAngra->setEnabled(false);
            DBNavigator->show();
            SpeedButtonFormTabell->setChecked(false);
            for (int panel = 0; panel < 5; ++panel)
                setStatus(panel, {});
        }
        refreshCommands();
        showStartPanel();
    });

    // Whoever comes back from another program sees what has been stored there.
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive && !QApplication::activeModalWidget())
            followOthers();
    });

    DBNavigator = new TableNavigator;
    DBNavigator->setObjectName(QStringLiteral("DBNavigator"));
    DBNavigator->onInsert = [] { mainHooks().insertStand(); };
    DBNavigator->onDelete = [this] { TaBortAktuelltBestand(false); };
    using Button = TableNavigator::Button;
    QList<Button> buttons{Button::First, Button::Prior, Button::Next, Button::Last};
    if (mainHooks().insertStand)
        buttons += Button::Insert;
    if (mainHooks().deleteStand)
        buttons += Button::Delete;
    DBNavigator->setVisibleButtons(buttons << Button::Post << Button::Refresh); // undo has a button of its own
    connect(DBNavigator, &TableNavigator::clicked, this, [this] { Q_EMIT navigated(); });

    SpeedButtonAngra = new QToolButton;
    SpeedButtonAngra->setObjectName(QStringLiteral("SpeedButtonAngra"));
    SpeedButtonAngra->setIcon(icon(QStringLiteral("undo")));
    SpeedButtonAngra->setToolTip(QStringLiteral("Ångra ändringarna i beståndet"));
    SpeedButtonAngra->setEnabled(false);
    connect(SpeedButtonAngra, &QToolButton::clicked, this, [this] {
        guarded(QStringLiteral("SpeedButtonAngra"), [&] { mainHooks().undoStand(); });
        Q_EMIT navigated();
    });

    SpeedButtonFormTabell = new QToolButton;
    SpeedButtonFormTabell->setObjectName(QStringLiteral("SpeedButtonFormTabell"));
    SpeedButtonFormTabell->setIcon(icon(QStringLiteral("table")));
    SpeedButtonFormTabell->setToolTip(QStringLiteral("Formulär / Tabell"));
    SpeedButtonFormTabell->setCheckable(true);

    for (size_t panel = 0; panel < panels_.size(); ++panel) {
        panels_[panel] = new QLabel;
        panels_[panel]->setObjectName(QStringLiteral("panel%1").arg(panel));
        panels_[panel]->setMinimumWidth(panel == 1 ? 40 : 90);
        panels_[panel]->setFrameStyle(QFrame::Panel | QFrame::Sunken);
        panels_[panel]->setIndent(4);
        statusBar()->addWidget(panels_[panel], panel == 0 ? 3 : panel == 1 ? 0 : 2);
    }
    buildMenus();
    showStartPanel();
    // At first as high as the screen, so that the stands' table has room below the form, and at its edge, so that the
    // map has room beside it.
    const QRect free = screen()->availableGeometry();
    const int width = int(1180 * std::max(1.0, font().pointSizeF() / 9)); // all pages of the form side by side
    setGeometry(QRect(free.topLeft(), QSize(width, std::clamp(free.height(), 800, 1100))));
    RestoreFormPos(this);
    MainCommands::setPropertyIsOpen([this] { return DBNavigator->table() && DBNavigator->table()->isOpen(); });

    // The open-property dialog comes up by itself once the window stands.
    QTimer::singleShot(200, this, [this] { openAtStart(); });
}

void TMainForm::openAtStart() {
    if (mainHooks().chooseProperty && windows_->forms().isEmpty() && isVisible())
        MenuOppnaClick();
}

// --- menus and toolbar -----------------------------------------------------------------------------------------------

void TMainForm::buildMenus() {
    // Their letters are none of those that the pages of the stand window have, so that Alt and a letter always does the
    // same.
    menus_ = new CommandMenus(*this, MainCommands::all(),
                              {QStringLiteral("Ark&iv"), QStringLiteral("&Bestånd"), QStringLiteral("Fasti&ghet"),
                               QStringLiteral("&Urval"), QStringLiteral("Ka&rta"), QStringLiteral("V&ärdering"),
                               QStringLiteral("Register"), QStringLiteral("Verkt&yg"), QStringLiteral("F&önster"),
                               QStringLiteral("H&jälp")},
                              2);
    menus_->refreshed = [this] { SpeedButtonFormTabell->setEnabled(MainCommands::propertyIsOpen()); };
    QList<QAction*> tools;
    for (const CommandMenus::Tool& tool : menus_->tools())
        tools += tool.action;
    if (QMenu* file = menuBar()->findChild<QMenu*>(QStringLiteral("menuArkiv"))) {
        auto* recent = new QMenu(QStringLiteral("&Senast öppnade"), file);
        recent->setObjectName(QStringLiteral("menuSenaste"));
        recent->setToolTipsVisible(true);
        const auto fill = [this, recent] {
            recent->clear();
            int number = 0;
            for (const TActProjPara& property : RecentProperties()) {
                QAction* action = recent->addAction(QStringLiteral("&%1 ").arg(++number) +
                                                    RecentName(property).replace(u'&', QStringLiteral("&&")));
                action->setToolTip(property.projectFolder);
                connect(action, &QAction::triggered, this,
                        [this, property] { guarded(QStringLiteral("MenuSenaste"), [&] { openProperty(property); }); });
            }
            recent->setEnabled(number > 0 && mainHooks().createStandWindow);
        };
        connect(file, &QMenu::aboutToShow, this, fill);
        fill();
        QAction* after = file->findChild<QAction*>(QStringLiteral("MenuRapporter"));
        file->insertMenu(after, recent);
    }
    if (QMenu* windows = menuBar()->findChild<QMenu*>(QStringLiteral("menuFönster")))
        windows_->listIn(windows);

    auto* bar = new QToolBar(QStringLiteral("Verktygsfält"));
    bar->setObjectName(QStringLiteral("ToolBar"));
    bar->setMovable(false);
    bar->setIconSize(QSize(20, 20));
    bar->setContextMenuPolicy(Qt::PreventContextMenu);
    // Opening first, then the way through the stands, then the rest.
    if (!tools.isEmpty())
        bar->addAction(tools.takeFirst());
    bar->addSeparator();
    // In a place of its own: a toolbar shows its widgets again whenever it lays itself out.
    auto* place = new QWidget;
    auto* row = new QHBoxLayout(place);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(DBNavigator);
    QSizePolicy keepsPlace = DBNavigator->sizePolicy();
    keepsPlace.setRetainSizeWhenHidden(true);
    DBNavigator->setSizePolicy(keepsPlace);
    bar->addWidget(place);
    bar->addWidget(SpeedButtonAngra);
    bar->addWidget(SpeedButtonFormTabell);
    bar->addSeparator();
    bar->addActions(tools);
    addToolBar(bar);
    refreshCommands();
}

void TMainForm::refreshCommands() {
    if (menus_)
        menus_->refresh();
}

void TMainForm::UppdateraFilterKnapp() {
    refreshCommands();
}

// --- what the user sees without a property ---------------------------------------------------------------------------

void TMainForm::showStartPanel() {
    if (startPanel_)
        startPanel_->deleteLater();
    startPanel_ = nullptr;
    if (!windows_->forms().isEmpty())
        return;
    startPanel_ = new QFrame(area_);
    startPanel_->setObjectName(QStringLiteral("PanelStart"));
    startPanel_->setStyleSheet(
        QStringLiteral("#PanelStart { background: palette(base); border: 1px solid palette(mid); }"));
    auto* column = new QVBoxLayout(startPanel_);
    column->setContentsMargins(32, 24, 32, 24);
    column->setSpacing(6);
    auto* head = new QHBoxLayout;
    auto* picture = new QLabel;
    picture->setPixmap(icon(QStringLiteral("stand")).pixmap(40, 40));
    auto* title = new QLabel(GetVersionInfo().product);
    QFont big = font();
    big.setPointSizeF(big.pointSizeF() * 2);
    title->setFont(big);
    head->addWidget(picture);
    head->addWidget(title, 1);
    column->addLayout(head);
    column->addSpacing(8);
    if (mainHooks().chooseProperty) {
        auto* open = new QPushButton(icon(QStringLiteral("open")), QStringLiteral("Öppna fastighet..."));
        open->setObjectName(QStringLiteral("btnOppnaFastighet"));
        connect(open, &QPushButton::clicked, this,
                [this] { guarded(QStringLiteral("PanelStart"), [&] { MenuOppnaClick(); }); });
        column->addWidget(open, 0, Qt::AlignLeft);
    }
    if (const auto recent = RecentProperties(); !recent.isEmpty() && mainHooks().createStandWindow) {
        column->addSpacing(8);
        column->addWidget(new QLabel(QStringLiteral("Senast öppnade")));
        int number = 0;
        for (const TActProjPara& property : recent) {
            auto* link = new QToolButton;
            link->setObjectName(QStringLiteral("btnSenaste%1").arg(++number));
            link->setText(RecentName(property).replace(u'&', QStringLiteral("&&")));
            link->setToolTip(property.projectFolder);
            link->setAutoRaise(true);
            link->setIcon(icon(QStringLiteral("property")));
            link->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
            connect(link, &QToolButton::clicked, this,
                    [this, property] { guarded(QStringLiteral("PanelStart"), [&] { openProperty(property); }); });
            column->addWidget(link);
        }
    }
    startPanel_->adjustSize();
    startPanel_->show();
    eventFilter(area_, nullptr);
}

bool TMainForm::eventFilter(QObject* object, QEvent* event) {
    if (object == area_ && startPanel_ && (!event || event->type() == QEvent::Resize))
        startPanel_->move((area_->width() - startPanel_->width()) / 2, (area_->height() - startPanel_->height()) / 3);
    return event && QMainWindow::eventFilter(object, event);
}

void TMainForm::setStatus(int panel, const QString& text) {
    panels_.at(size_t(panel))->setText(text);
    if (panel == 0)
        lasting_ = text;
}

void TMainForm::VisaStatus(const QString& text) {
    panels_[0]->setText(text.isEmpty() ? lasting_ : text);
    panels_[0]->repaint();
}

// --- properties ------------------------------------------------------------------------------------------------------

bool TMainForm::StangaAlla() {
    return windows_->closeAll();
}

void TMainForm::MenuOppnaClick() {
    if (!mainHooks().chooseProperty || !StangaAlla())
        return;
    try {
        Log(QStringLiteral("Anropar StartOppnaFastighet"));
        if (mainHooks().chooseProperty())
            openProperty(activeProject());
    } catch (const std::exception& error) {
        Log(QStringLiteral("Main::MenuOppnaClick: Exception ") + QString::fromUtf8(error.what()));
        messages().error(QString::fromUtf8(error.what()));
    }
    refreshCommands();
    showStartPanel();
}

// What is being written in the stand window in front.
void TMainForm::storeStand() {
    if (Table* table = DBNavigator->table(); table && table->isEditing())
        table->post();
}

void TMainForm::openProperty(const TActProjPara& property) {
    const TActProjPara before = activeProject();
    if (!Paths::folderExists(Paths::join(property.projectFolder, property.property))) {
        ForgetRecentProperty(property);
        SaveStartFile();
        ShowError(
            QStringLiteral("Fastigheten %1 finns inte längre i %2").arg(property.property, property.projectFolder));
        showStartPanel();
        return;
    }
    storeStand();
    WaitCursor hourglass;
    activeProject() = property;
    QWidget* stands = mainHooks().createStandWindow ? mainHooks().createStandWindow() : nullptr;
    if (!stands) {
        activeProject() = before;
        return;
    }
    RememberOpenedProperty();
    if (!windows_->forms().contains(stands))
        windows_->add(stands);
    refreshCommands();
}

bool TMainForm::followOthers() {
    const Table& stands = DataModule1().TableAVD;
    const qint64 shown = stands.position();
    if (!DataModule1().catchUp())
        return true;
    Q_EMIT navigated();
    if (!shown || stands.position() == shown)
        return true;
    if (!RegisterWalk(stands).goTo(shown))
        messages().info(QStringLiteral("Någon annan har tagit bort beståndet som visades. Nu visas ett annat."));
    return false;
}

bool TMainForm::TaBortAktuelltBestand(bool quiet) {
    if (!followOthers())
        return false;
    const bool gone = mainHooks().deleteStand && mainHooks().deleteStand(quiet);
    if (gone)
        Q_EMIT navigated();
    return gone;
}

void TMainForm::step(int direction) {
    Table* table = DBNavigator->table();
    if (!table || !table->isOpen() || !mayMove())
        return;
    if (!mainHooks().stepByNumber || !mainHooks().stepByNumber(direction))
        direction > 0 ? table->next() : table->previous();
    Q_EMIT navigated();
}

bool TMainForm::mayMove() {
    if (DBNavigator->isVisibleTo(this))
        return true;
    if (mainHooks().mendFirst)
        mainHooks().mendFirst();
    return false;
}

// --- the other programs ----------------------------------------------------------------------------------------------

// Each is a single program of its kind: starting it again brings the running one to the front.
void TMainForm::startSideProgram(const QString& name) {
    auto* process = new QProcess(this);
    process->setWorkingDirectory(Paths::programFolder());
    connect(process, &QProcess::errorOccurred, this, [name, process](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart) {
            ShowError(QStringLiteral("Programmet %1 kunde inte startas.").arg(name));
            process->deleteLater();
        }
    });
    connect(process, &QProcess::finished, this, [name, process](int code) {
        Log(QStringLiteral("%1 avslutades med %2").arg(name).arg(code));
        process->deleteLater();
    });
    process->start(Paths::sideProgram(name), {});
}

void TMainForm::printReports() {
    storeStand();
    if (mainHooks().beforePrint)
        mainHooks().beforePrint();
    startSideProgram(QStringLiteral("rapskriv"));
}

void TMainForm::showAnalysis() {
    startSideProgram(QStringLiteral("davazazu"));
}

bool TMainForm::canPrintReports() const {
    return Paths::fileExists(Paths::sideProgram(QStringLiteral("rapskriv")));
}

bool TMainForm::canAnalyse() const {
    return Paths::fileExists(Paths::sideProgram(QStringLiteral("davazazu")));
}

void TMainForm::closeEvent(QCloseEvent* event) {
    if (!StangaAlla()) {
        event->ignore();
        return;
    }
    SaveStartFile();
    SaveFormPos(this);
    event->accept();
}
