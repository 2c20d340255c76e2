#include "plan/stands/property/FastigOppna.h"

#include "common/Project.h"
#include "maplib/dialogs/GrundOppna.h"
#include "maplib/dialogs/MapListViews.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "plan/data/property/PropertyFiles.h"
#include "platform/base/Log.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/Icons.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QScopeGuard>
#include <QToolButton>
#include <QTreeWidget>

std::function<void(const TActProjPara&)> backupProperty;

namespace {

QString captionOf(const QTreeWidget* list) {
    const auto chosen = list->selectedItems();
    return chosen.isEmpty() ? QString() : chosen.first()->text(0);
}

class TFormFastigOppna : public TFormGrundOppna {
public:
    TFormFastigOppna();

private:
    // A choice was made and has become the active project; the lists follow.
    void show(const PropertyChoice& choice);
    void projectChosen();
    void propertyChosen(Qt::CaseSensitivity sensitivity);
    void yearChosen();
    void updateControls();
    void showLabels();
    void popup(const QPoint& at);
    void accept() override;
    bool eventFilter(QObject* object, QEvent* event) override;

    QLabel *LabelProjKata, *LabelProjTitel, *LabelFastighet, *LabelAr, *LabelHinder;
    QToolButton* ButtonRaderaAr;
    QPushButton* ButtonOK;
    bool browsing_ = false; // false while the lists are being filled
};

TFormFastigOppna::TFormFastigOppna() {
    setObjectName(QStringLiteral("FormFastigOppna"));
    setWindowTitle(QStringLiteral("Öppna fastighet"));
    LabelLeft->setText(QStringLiteral("Projekt:"));
    LabelMitt->setText(QStringLiteral("&Fastigheter:"));
    LabelRight->setText(QStringLiteral("Planår:"));
    SpeedButtonVisaRight->setToolTip(QStringLiteral("Visa planår"));
    SpeedButtonVisaRight->setIcon(icon(QStringLiteral("calendar")));
    ListViewMitt->setHeaderLabels({QStringLiteral("Mapp"), QStringLiteral("Fastighet")});
    ListViewMitt->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
    ListViewRight->setHeaderHidden(true);
    ButtonRaderaAr = new QToolButton;
    ButtonRaderaAr->setObjectName(QStringLiteral("ButtonRaderaAr"));
    ButtonRaderaAr->setText(QStringLiteral("Radera år..."));
    ButtonRaderaAr->setEnabled(false);
    top->addWidget(ButtonRaderaAr);

    auto* chosen = new QFormLayout;
    bottom->addLayout(chosen);
    const auto label = [](const char* name) {
        auto* made = new QLabel;
        made->setObjectName(QString::fromLatin1(name));
        made->setTextInteractionFlags(Qt::TextSelectableByMouse);
        return made;
    };
    LabelProjKata = label("LabelProjKata");
    LabelProjTitel = label("LabelProjTitel");
    LabelFastighet = label("LabelFastighet");
    LabelAr = label("LabelAr");
    QFont bold = font();
    bold.setBold(true);
    for (QLabel* each : {LabelFastighet, LabelAr})
        each->setFont(bold);
    auto* project = new QHBoxLayout;
    project->addWidget(LabelProjKata);
    project->addSpacing(12);
    project->addWidget(LabelProjTitel, 1);
    chosen->addRow(QStringLiteral("Projekt:"), project);
    chosen->addRow(QStringLiteral("Fastighet:"), LabelFastighet);
    chosen->addRow(QStringLiteral("Planår:"), LabelAr);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    ButtonOK = buttons->button(QDialogButtonBox::Ok);
    ButtonOK->setObjectName(QStringLiteral("ButtonOK"));
    buttons->button(QDialogButtonBox::Cancel)->setObjectName(QStringLiteral("ButtonAvbryt"));
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    LabelHinder = label("LabelHinder"); // why there is no OK
    LabelHinder->setWordWrap(true);
    auto* last = new QHBoxLayout;
    last->addWidget(LabelHinder, 1);
    last->addWidget(buttons);
    bottom->addLayout(last);

    connect(TreeViewLeft, &QTreeWidget::currentItemChanged, this,
            [this] { guarded(QStringLiteral("TreeViewLeftChange"), [&] { projectChosen(); }); });
    connect(ListViewMitt, &QTreeWidget::itemSelectionChanged, this,
            [this] { LabelFastighet->setText(captionOf(ListViewMitt)); });
    connect(ListViewMitt, &QTreeWidget::itemClicked, this, [this] { propertyChosen(Qt::CaseSensitive); });
    connect(ListViewRight, &QTreeWidget::itemSelectionChanged, this, [this] { yearChosen(); });
    ListViewMitt->installEventFilter(this);
    for (QTreeWidget* list : {ListViewMitt, ListViewRight})
        connect(list, &QTreeWidget::itemDoubleClicked, this, [this] { accept(); });
    connect(this, &TFormGrundOppna::panelsChanged, this, [this] { updateControls(); });
    ListViewMitt->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(ListViewMitt, &QWidget::customContextMenuRequested, this, [this](const QPoint& at) { popup(at); });

    const QString base = ProjUtil::LastProjectFolder();
    ProjUtil::ShowProjectTree(ProjUtil::LoadProjectTree(base.isEmpty() ? activeProject().projectFolder : base),
                              TreeViewLeft);
    show(ValjProjekt(ProjUtil::ActiveProject().projectFolder));
    UbeUtils::SetTreeIcons(TreeViewLeft, QStringLiteral("Projekt.ico"));
    showLeft(ListViewMitt->topLevelItemCount() == 0);
    showRight(false);
    browsing_ = true;
    RestoreFormPos(this, false);
    ListViewMitt->setFocus();
}

void TFormFastigOppna::show(const PropertyChoice& choice) {
    const QSignalBlocker properties(ListViewMitt), years(ListViewRight);
    // What is listed already stays: the second click of a double click means the same item.
    bool listed = ListViewMitt->topLevelItemCount() == int(choice.properties.size());
    for (int i = 0; listed && i < ListViewMitt->topLevelItemCount(); ++i) {
        const QTreeWidgetItem* item = ListViewMitt->topLevelItem(i);
        const PropertyLine& property = choice.properties[size_t(i)];
        listed = item->text(0) == property.name && item->text(1) == property.title;
    }
    if (!listed) {
        ListViewMitt->clear();
        for (const PropertyLine& property : choice.properties)
            new QTreeWidgetItem(ListViewMitt, {property.name, property.title});
    }
    if (choice.property >= 0)
        ListViewMitt->setCurrentItem(ListViewMitt->topLevelItem(choice.property));
    UbeUtils::SetListIcons(activeProject().projectFolder, ListViewMitt, QStringLiteral("Fastig.ico"));
    ListViewRight->clear();
    for (const QString& year : choice.years)
        new QTreeWidgetItem(ListViewRight, {year});
    if (choice.year >= 0)
        ListViewRight->setCurrentItem(ListViewRight->topLevelItem(choice.year));
    showLabels();
    updateControls();
}

void TFormFastigOppna::showLabels() {
    const QTreeWidgetItem* node = TreeViewLeft->currentItem();
    const auto [folder, title] = UbeUtils::SplitValueComment(node ? node->text(0) : QString());
    LabelProjKata->setText(folder);
    LabelProjTitel->setText(title);
    LabelFastighet->setText(captionOf(ListViewMitt));
    LabelAr->setText(activeProject().year);
}

void TFormFastigOppna::projectChosen() {
    if (browsing_ && TreeViewLeft->currentItem()) {
        RememberChoice(activeProject());
        show(ValjProjekt(UbeUtils::SplitValueComment(TreeViewLeft->currentItem()->text(0)).value));
    }
    showLabels();
}

void TFormFastigOppna::propertyChosen(Qt::CaseSensitivity sensitivity) {
    const QString property = captionOf(ListViewMitt);
    if (!property.isEmpty() && property.compare(activeProject().property, sensitivity) != 0)
        show(BytaFastig(activeProject().projectFolder, property));
    updateControls();
}

void TFormFastigOppna::yearChosen() {
    activeProject().year = captionOf(ListViewRight);
    showLabels();
    updateControls();
}

void TFormFastigOppna::updateControls() {
    const TActProjPara& chosen = activeProject();
    ButtonOK->setEnabled(!chosen.projectFolder.isEmpty() && !chosen.property.isEmpty() && !chosen.year.isEmpty());
    const QString folder = Paths::join(chosen.projectFolder, chosen.property);
    LabelHinder->setText(ButtonOK->isEnabled() || chosen.property.isEmpty() ? QString()
                         : Paths::folderExists(folder) ? QStringLiteral("Fastigheten har inget planår.")
                                                       : QStringLiteral("Mappen finns inte längre: ") + folder);
    ButtonRaderaAr->setVisible(!PanelRight->isHidden() && ListViewRight->topLevelItemCount() > 1);
}

void TFormFastigOppna::popup(const QPoint& at) {
    TActProjPara property = activeProject();
    property.property = captionOf(ListViewMitt);
    QMenu menu;
    menu.setObjectName(QStringLiteral("PopupMenuKartor"));
    QAction* backup = menu.addAction(QStringLiteral("&Säkerhetskopia..."), this, [&] {
        if (const int year = SokPlanar(property.projectFolder, property.property))
            property.year = QString::number(year);
        backupProperty(property);
    });
    backup->setEnabled(backupProperty && !property.property.isEmpty()); // also one that is open: it is copied whole
    menu.addSeparator();
    menu.addAction(QStringLiteral("Ta bort fastighet"))->setEnabled(false);
    menu.addAction(QStringLiteral("Uppdatera fastighetslistan"))->setEnabled(false);
    menu.exec(ListViewMitt->viewport()->mapToGlobal(at));
}

// A property that was only marked, not clicked, is the choice all the same.
void TFormFastigOppna::accept() {
    propertyChosen(Qt::CaseSensitive);
    if (ButtonOK->isEnabled())
        TFormGrundOppna::accept();
}

bool TFormFastigOppna::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::KeyRelease)
        guarded(QStringLiteral("ListViewMittKeyUp"), [&] { propertyChosen(Qt::CaseInsensitive); });
    return TFormGrundOppna::eventFilter(object, event);
}

} // namespace

bool StartOppnaFastighet() {
    Log(QStringLiteral("Tänker öppna \"ÖppnaFastighet\""));
    const TActProjPara before = activeProject();
    const ProjUtil::TActProjPara mapProject = ProjUtil::ActiveProject();
    auto putBack = qScopeGuard([&] {
        activeProject() = before;
        ProjUtil::ActiveProject() = mapProject;
    });
    if (const TActProjPara made = TakeNewProperty(); Paths::folderExists(made.projectFolder)) {
        ProjUtil::ActiveProject().projectFolder = made.projectFolder;
        if (!made.property.isEmpty())
            RememberChoice(made);
    }
    TFormFastigOppna dialog;
    const bool chosen = dialog.exec() == QDialog::Accepted;
    SaveFormPos(&dialog);
    if (!chosen)
        return false;
    putBack.dismiss();
    Log(QStringLiteral("Anropar UppdateraStartuppLista(%1, %2)").arg(activeProject().property, activeProject().year));
    RememberChoice(activeProject());
    return true;
}
