#include "maplib/dialogs/GrundOppna.h"

#include "platform/widgets/Icons.h"

#include <QButtonGroup>
#include <QHeaderView>
#include <QLabel>
#include <QSplitter>
#include <QToolButton>
#include <QTreeWidget>
#include <QVBoxLayout>

TFormGrundOppna::TFormGrundOppna(QWidget* parent) : QDialog(parent) {
    const auto button = [this](const char* name, const char* picture, const QString& hint) {
        auto* made = new QToolButton;
        made->setObjectName(QString::fromLatin1(name));
        made->setIcon(icon(QString::fromLatin1(picture)));
        made->setToolTip(hint);
        made->setCheckable(true);
        made->setChecked(true);
        made->setAutoRaise(true);
        made->setFocusPolicy(Qt::NoFocus);
        top->addWidget(made);
        return made;
    };
    auto* column = new QVBoxLayout(this);
    top = new QHBoxLayout;
    column->addLayout(top);
    SpeedButtonVisaLeft = button("SpeedButtonVisaLeft", "project", QStringLiteral("Visa projekt"));
    SpeedButtonList = button("SpeedButtonList", "stand", QStringLiteral("Visa bara namn"));
    SpeedButtonReport = button("SpeedButtonReport", "table", QStringLiteral("Visa namn och titel"));
    SpeedButtonVisaRight = button("SpeedButtonVisaRight", "next", QStringLiteral("Visa listan till höger"));
    top->addStretch();
    auto* styles = new QButtonGroup(this);
    styles->addButton(SpeedButtonList);
    styles->addButton(SpeedButtonReport);
    SpeedButtonReport->setChecked(true);

    splitter_ = new QSplitter;
    splitter_->setObjectName(QStringLiteral("PanelSplit"));
    splitter_->setChildrenCollapsible(false);
    column->addWidget(splitter_, 1);
    const auto pane = [this](QWidget*& panel, QLabel*& label, QTreeWidget*& view, const char* side, const char* name) {
        panel = new QWidget;
        panel->setObjectName(QStringLiteral("Panel") + QString::fromLatin1(side));
        view = new QTreeWidget;
        view->setObjectName(QString::fromLatin1(name));
        label = new QLabel;
        label->setBuddy(view);
        auto* rows = new QVBoxLayout(panel);
        rows->setContentsMargins(0, 0, 0, 0);
        rows->addWidget(label);
        rows->addWidget(view, 1);
        splitter_->addWidget(panel);
    };
    pane(PanelLeft, LabelLeft, TreeViewLeft, "Left", "TreeViewLeft");
    pane(PanelMitt, LabelMitt, ListViewMitt, "Mitt", "ListViewMitt");
    pane(PanelRight, LabelRight, ListViewRight, "Right", "ListViewRight");
    TreeViewLeft->setHeaderHidden(true);
    for (QTreeWidget* list : {ListViewMitt, ListViewRight}) {
        list->setRootIsDecorated(false);
        list->setAllColumnsShowFocus(true);
    }
    bottom = new QVBoxLayout;
    column->addLayout(bottom);

    connect(SpeedButtonVisaLeft, &QToolButton::toggled, this, &TFormGrundOppna::showLeft);
    connect(SpeedButtonVisaRight, &QToolButton::toggled, this, &TFormGrundOppna::showRight);
    connect(SpeedButtonList, &QToolButton::toggled, this, [this](bool namesOnly) {
        ListViewMitt->setHeaderHidden(namesOnly);
        for (int i = 1; i < ListViewMitt->columnCount(); ++i)
            ListViewMitt->setColumnHidden(i, namesOnly);
    });
    resize(640, 420);
}

void TFormGrundOppna::showLeft(bool show) {
    SpeedButtonVisaLeft->setChecked(show);
    PanelLeft->setVisible(show);
    ArrangePanels();
}

void TFormGrundOppna::showRight(bool show) {
    SpeedButtonVisaRight->setChecked(show);
    PanelRight->setVisible(show);
    ArrangePanels();
}

void TFormGrundOppna::ArrangePanels() {
    const bool left = !PanelLeft->isHidden(), right = !PanelRight->isHidden();
    const int width = splitter_->width(), part = left && right ? width / 4 : width / 2;
    splitter_->setSizes({left ? part : 0, width - part * (left + right), right ? part : 0});
    Q_EMIT panelsChanged();
}

void TFormGrundOppna::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    ArrangePanels();
}
