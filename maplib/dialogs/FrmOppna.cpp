#include "maplib/dialogs/FrmOppna.h"

#include "maplib/dialogs/GrundOppna.h"
#include "maplib/dialogs/MapListViews.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "platform/base/Paths.h"
#include "platform/widgets/Application.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QScopeGuard>
#include <QToolButton>
#include <QTreeWidget>

namespace {

class TFormOppnaKarta : public TFormGrundOppna {
public:
    TFormOppnaKarta(const FrmOppna::Panes& panes, const FrmOppna::Choice& choice);

private:
    void loadProjects();
    void loadMaps();
    void hideWhatIsGiven(const FrmOppna::Panes& panes);
    void showProject();
    void projectChosen();
    void mapChosen();
    void askForSheet();
    void sheetChosen();
    void UpdateControls();
    void accept() override;

    QLabel *LabelProjKata, *LabelProjTitel, *LabelKarta, *LabelDelblad;
    QPushButton* ButtonOK;
    bool browsing_ = false; // false while the lists are being filled
};

ProjUtil::TActProjPara& active() {
    return ProjUtil::ActiveProject();
}

// "EKBACKEN ; Ekbacken 1:4"
QString chosenLine(const QTreeWidget* list) {
    const QTreeWidgetItem* item = list->selectedItems().value(0);
    if (!item)
        return {};
    return item->text(1).isEmpty() ? item->text(0) : item->text(0) + QStringLiteral(" ; ") + item->text(1);
}

TFormOppnaKarta::TFormOppnaKarta(const FrmOppna::Panes& panes, const FrmOppna::Choice& choice) {
    setObjectName(QStringLiteral("FormOppnaKarta"));
    setWindowTitle(QStringLiteral("Öppna karta"));
    LabelLeft->setText(QStringLiteral("Projekt:"));
    LabelMitt->setText(QStringLiteral("Kartor:"));
    LabelRight->setText(QStringLiteral("Delblad:"));
    SpeedButtonVisaRight->setToolTip(QStringLiteral("Visa delblad"));
    ListViewMitt->setHeaderLabels({QStringLiteral("Mapp"), QStringLiteral("Titel")});
    ListViewRight->setHeaderLabels({QStringLiteral("Fil"), QStringLiteral("Titel")});
    for (QTreeWidget* list : {ListViewMitt, ListViewRight}) {
        list->header()->setSectionResizeMode(0, QHeaderView::ResizeToContents);
        list->sortByColumn(0, Qt::AscendingOrder);
        list->setSortingEnabled(true);
    }

    auto* chosen = new QFormLayout;
    bottom->addLayout(chosen);
    const auto label = [](const char* name) {
        auto* made = new QLabel;
        made->setObjectName(QString::fromLatin1(name));
        made->setTextFormat(Qt::PlainText);
        made->setTextInteractionFlags(Qt::TextSelectableByMouse);
        return made;
    };
    LabelProjKata = label("LabelProjKata");
    LabelProjTitel = label("LabelProjTitel");
    LabelKarta = label("LabelKarta");
    LabelDelblad = label("LabelDelblad");
    QFont bold = font();
    bold.setBold(true);
    LabelKarta->setFont(bold);
    auto* project = new QHBoxLayout;
    project->addWidget(LabelProjKata);
    project->addSpacing(12);
    project->addWidget(LabelProjTitel, 1);
    chosen->addRow(QStringLiteral("Projekt:"), project);
    chosen->addRow(QStringLiteral("Karta:"), LabelKarta);
    chosen->addRow(QStringLiteral("Delblad:"), LabelDelblad);
    chosen->setRowVisible(LabelKarta, panes.maps || panes.sheets);
    chosen->setRowVisible(LabelDelblad, panes.sheets);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    ButtonOK = buttons->button(QDialogButtonBox::Ok);
    ButtonOK->setObjectName(QStringLiteral("ButtonOK"));
    buttons->button(QDialogButtonBox::Cancel)->setObjectName(QStringLiteral("ButtonAvbryt"));
    bottom->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &TFormOppnaKarta::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    const bool projects = panes.projects && ProjUtil::ProjectLevelCount() > 0;
    if (projects)
        loadProjects();
    else
        loadMaps();
    if (!choice.map.isEmpty() || !projects)
        RivWUtil::FillSheetList(active().projectFolder, choice.map, choice.sheet, ListViewRight, ListViewMitt);
    active().sheet = !panes.sheets && choice.sheet.isEmpty() ? QStringLiteral("0101") : choice.sheet;
    hideWhatIsGiven({projects, panes.maps, panes.sheets});
    showProject();
    UpdateControls();

    connect(TreeViewLeft, &QTreeWidget::currentItemChanged, this,
            [this] { guarded(QStringLiteral("TreeViewLeftChange"), [&] { projectChosen(); }); });
    connect(ListViewMitt, &QTreeWidget::itemSelectionChanged, this,
            [this] { guarded(QStringLiteral("ListViewMittChange"), [&] { mapChosen(); }); });
    connect(ListViewRight, &QTreeWidget::itemSelectionChanged, this, [this] { sheetChosen(); });
    for (QTreeWidget* list : {ListViewMitt, ListViewRight})
        connect(list, &QTreeWidget::itemDoubleClicked, this, [this] { accept(); });
    browsing_ = true;
    (panes.maps ? ListViewMitt : panes.sheets ? ListViewRight : TreeViewLeft)->setFocus();
}

void TFormOppnaKarta::loadProjects() {
    ProjUtil::ShowProjectTree(ProjUtil::LoadProjectTree(ProjUtil::LastProjectFolder()), TreeViewLeft);
    RivWUtil::FillMapList(TreeViewLeft, ListViewMitt, ListViewRight);
    UbeUtils::SetTreeIcons(TreeViewLeft, QStringLiteral("Projekt.ico"));
}

void TFormOppnaKarta::loadMaps() {
    const QString& project = active().projectFolder;
    if (ProjUtil::ProjectLevelCount() > 0)
        UbeUtils::LoadListView(Paths::join(project, RivWUtil::mapList), ListViewMitt);
    else
        RivWUtil::LoadProjectMaps(project, ListViewMitt);
    UbeUtils::SetListIcons(project, ListViewMitt, QStringLiteral("Karta.ico"));
}

void TFormOppnaKarta::hideWhatIsGiven(const FrmOppna::Panes& panes) {
    if (!panes.projects) {
        SpeedButtonVisaLeft->hide();
        showLeft(false);
    }
    if (!panes.maps) {
        for (QWidget* gone :
             std::initializer_list<QWidget*>{SpeedButtonList, SpeedButtonReport, SpeedButtonVisaRight, PanelMitt})
            gone->hide();
    }
    if (!panes.sheets) {
        SpeedButtonVisaRight->hide();
        showRight(false);
    }
}

void TFormOppnaKarta::showProject() {
    const QTreeWidgetItem* node = TreeViewLeft->currentItem();
    const auto [folder, title] = UbeUtils::SplitValueComment(node ? node->text(0) : active().projectFolder);
    LabelProjKata->setText(folder);
    LabelProjTitel->setText(title);
}

void TFormOppnaKarta::projectChosen() {
    showProject();
    if (!browsing_ || !TreeViewLeft->currentItem())
        return;
    browsing_ = false;
    const auto again = qScopeGuard([this] { browsing_ = true; });
    ProjUtil::StoreProjectEntry(active().mapName, active().sheet);
    active().projectFolder = LabelProjKata->text();
    RivWUtil::FillMapList(TreeViewLeft, ListViewMitt, ListViewRight);
    askForSheet();
}

void TFormOppnaKarta::mapChosen() {
    if (!browsing_)
        return;
    browsing_ = false;
    const auto again = qScopeGuard([this] { browsing_ = true; });
    const QTreeWidgetItem* map = ListViewMitt->selectedItems().value(0);
    if (map && map->text(0) != active().mapName) {
        RivWUtil::FillSheetList(active().projectFolder, {}, {}, ListViewRight, ListViewMitt);
        askForSheet();
    }
    UpdateControls();
}

// Which sheet of another map is meant, nobody knows yet.
void TFormOppnaKarta::askForSheet() {
    if (!PanelRight->isHidden()) {
        ListViewRight->setCurrentItem(nullptr);
        active().sheet.clear();
    }
    UpdateControls();
}

void TFormOppnaKarta::sheetChosen() {
    if (!browsing_)
        return;
    const QTreeWidgetItem* sheet = ListViewRight->selectedItems().value(0);
    active().sheet = sheet ? sheet->text(0) : QString();
    UpdateControls();
}

void TFormOppnaKarta::UpdateControls() {
    const QTreeWidgetItem* map = ListViewMitt->selectedItems().value(0);
    LabelKarta->setText(map && map->text(0) == active().mapName ? chosenLine(ListViewMitt) : active().mapName);
    LabelDelblad->setText(chosenLine(ListViewRight).isEmpty() ? active().sheet : chosenLine(ListViewRight));
    ButtonOK->setEnabled(!active().projectFolder.isEmpty() && !active().mapName.isEmpty() && !active().sheet.isEmpty());
}

void TFormOppnaKarta::accept() {
    if (ButtonOK->isEnabled())
        TFormGrundOppna::accept();
}

} // namespace

bool FrmOppna::ChooseMap(const Panes& panes, Choice& choice) {
    const auto putBack = qScopeGuard([project = active(), levels = ProjUtil::ProjectLevels()] {
        active() = project;
        ProjUtil::ProjectLevels() = levels;
    });
    if (!choice.projectFolder.isEmpty())
        active().projectFolder = choice.projectFolder;
    if (TFormOppnaKarta dialog(panes, choice); dialog.exec() != QDialog::Accepted)
        return false;
    choice = {active().projectFolder, active().mapName, active().sheet};
    return true;
}
