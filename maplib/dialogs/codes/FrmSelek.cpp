#include "maplib/dialogs/codes/FrmSelek.h"

#include "maplib/definitions/DefFiler.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/dialogs/codes/ManFPkt.h"
#include "maplib/project/ProjUtil.h"
#include "maplib/state/Meny.h"
#include "maplib/state/RivData.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Messages.h"

#include <QComboBox>
#include <QHeaderView>
#include <QMenuBar>
#include <QPushButton>
#include <QShortcut>
#include <QTabBar>
#include <QTableWidget>
#include <QVBoxLayout>

namespace {

const QStringList typeNames{QStringLiteral("Punkter"), QStringLiteral("Linjer"),   QStringLiteral("Ytor"),
                            QStringLiteral("Text"),    QStringLiteral("Symboler"), QStringLiteral("Koder")};
constexpr int typeFlags = Codes::types, everything = -1;

} // namespace

TFormSelektering::TFormSelektering(const TKodSelektering& selection, bool needsCode)
    : TfmGrundIns(QStringLiteral("Selektering"), QStringLiteral("Selektera_objekt"), nullptr, QStringLiteral("S_")),
      selection_(selection), needsCode_(needsCode) {
    setObjectName(QStringLiteral("TFormSelektering"));
    TabControlManerTyp = new QTabBar;
    TabControlManerTyp->setObjectName(QStringLiteral("TabControlManerTyp"));
    for (const QString& name : typeNames)
        TabControlManerTyp->addTab(name);
    DrawGridNr = new QTableWidget(0, 2);
    DrawGridNr->setObjectName(QStringLiteral("DrawGridNr"));
    DrawGridNr->setHorizontalHeaderLabels({{}, QStringLiteral("Uppritning")});
    DrawGridNr->verticalHeader()->hide();
    DrawGridNr->verticalHeader()->setDefaultSectionSize(22);
    DrawGridNr->horizontalHeader()->setSectionResizeMode(0, QHeaderView::Stretch);
    DrawGridNr->setItemDelegateForColumn(0, new FrmGetOb::CodeDelegate(this));
    DrawGridNr->setEditTriggers(QAbstractItemView::NoEditTriggers);
    DrawGridNr->setSelectionBehavior(QAbstractItemView::SelectRows);
    body->addWidget(TabControlManerTyp);
    body->addWidget(DrawGridNr, 1);
    PanelBottomRight->hide();
    BitBtnOk = new QPushButton(QStringLiteral("Ok"));
    BitBtnOk->setObjectName(QStringLiteral("BitBtnOk"));
    BitBtnOk->setDefault(true);
    BitBtnAvbryt = new QPushButton(QStringLiteral("Avbryt"));
    BitBtnAvbryt->setObjectName(QStringLiteral("BitBtnAvbryt"));
    bottom->addWidget(BitBtnOk);
    bottom->addWidget(BitBtnAvbryt);

    auto* tools = new QMenu(QStringLiteral("&Verktyg"), this);
    menuBar->insertMenu(menuBar->actions().last(), tools);
    const QStringList items{QStringLiteral("Alla"), QStringLiteral("Punkter"), QStringLiteral("Linjer"),
                            QStringLiteral("Ytor"), QStringLiteral("Texter"),  QStringLiteral("Symboler"),
                            QStringLiteral("Koder")};
    for (const bool invert : {false, true}) {
        QMenu* menu =
            tools->addMenu(invert ? QStringLiteral("S&kifta aktiv / ej aktiv") : QStringLiteral("Sätt alla &aktiva"));
        for (int i = 0; i < items.size(); ++i)
            menu->addAction(items[i], this, [this, i, invert] { change(i - 1, invert); });
    }
    tools->addAction(QStringLiteral("Sätt &manér aktiva"), this, [this] {
        if (!Meny::AskYesNo(QStringLiteral("Vill Du sätta de som inte finns eller är inaktiva i manérfilen \n"
                                           "till inaktiva även vid selekteringen")))
            return;
        selection_.codes = DefFiler::DrawList().listed;
        fillGrid();
    });

    MenuSymbol = tools->addAction(QStringLiteral("S&ymbol..."), this, [this] {
        ManFPkt::EditPointSymbol(
            DrawGridNr->item(DrawGridNr->currentRow(), 0)->data(FrmGetOb::CodeDelegate::Code).toInt());
        fillGrid();
    });
    MenuSymbol->setObjectName(QStringLiteral("MenuSymbol"));
    connect(tools, &QMenu::aboutToShow, this, [this] {
        MenuSymbol->setEnabled(TabControlManerTyp->currentIndex() == int(ObjectType::Point) &&
                               DrawGridNr->currentRow() >= 0);
    });

    connect(TabControlManerTyp, &QTabBar::currentChanged, this, &TFormSelektering::fillGrid);
    connect(DrawGridNr, &QTableWidget::cellClicked, this, [this](int row, int column) {
        if (column == 1)
            toggle(row);
    });
    connect(new QShortcut(Qt::Key_Space, DrawGridNr, nullptr, nullptr, Qt::WidgetShortcut), &QShortcut::activated, this,
            [this] {
                if (DrawGridNr->currentRow() >= 0)
                    toggle(DrawGridNr->currentRow());
            });
    connect(BitBtnOk, &QPushButton::clicked, this, &TFormSelektering::accept);
    connect(BitBtnAvbryt, &QPushButton::clicked, this, &QDialog::reject);
    resize(420, 620);
    fillGrid();
}

bool TFormSelektering::typesShown() const {
    return TabControlManerTyp->currentIndex() == typeFlags;
}

void TFormSelektering::fillGrid() {
    static const QStringList names{QStringLiteral("Punkt koder"), QStringLiteral("Linje koder"),
                                   QStringLiteral("Yt koder"), QStringLiteral("Text koder"),
                                   QStringLiteral("Symbol koder")};
    const int page = TabControlManerTyp->currentIndex();
    const auto type = ObjectType(page);
    std::vector<int> codes;
    if (!typesShown()) {
        codes = FrmGetOb::ListCodes(type, FrmGetOb::Defined);
        if (codes.empty()) // no symbology is loaded
            codes = FrmGetOb::ListCodes(type, FrmGetOb::Every);
    }
    DrawGridNr->setRowCount(typesShown() ? Codes::types : int(codes.size()));
    for (int row = 0; row < DrawGridNr->rowCount(); ++row) {
        auto* item = new QTableWidgetItem(typesShown() ? names[row] : QString::number(codes[std::size_t(row)]));
        if (!typesShown()) {
            item->setData(FrmGetOb::CodeDelegate::Code, codes[std::size_t(row)]);
            item->setData(FrmGetOb::CodeDelegate::Type, page);
        }
        DrawGridNr->setItem(row, 0, item);
        auto* mark = new QTableWidgetItem(flag(row) ? QStringLiteral("X") : QString());
        mark->setTextAlignment(Qt::AlignCenter);
        DrawGridNr->setItem(row, 1, mark);
    }
    updateButtons();
}

bool& TFormSelektering::flag(int row) {
    if (typesShown())
        return selection_.types[std::size_t(row)];
    return selection_.codes[std::size_t(TabControlManerTyp->currentIndex())]
                           [std::size_t(DrawGridNr->item(row, 0)->data(FrmGetOb::CodeDelegate::Code).toInt())];
}

void TFormSelektering::toggle(int row) {
    bool& on = flag(row);
    on = !on;
    DrawGridNr->item(row, 1)->setText(on ? QStringLiteral("X") : QString());
    MarkChanged();
}

void TFormSelektering::change(int type, bool invert) {
    const auto set = [invert](bool& on) { on = !invert || !on; };
    for (int t = 0; t < Codes::types; ++t) {
        if (type == everything || type == t)
            for (bool& on : selection_.codes[std::size_t(t)])
                set(on);
        if (type == everything || type == typeFlags)
            set(selection_.types[std::size_t(t)]);
    }
    fillGrid();
    MarkChanged();
}

void TFormSelektering::updateButtons() {
    TfmGrundIns::updateButtons();
    BitBtnOk->setEnabled(!needsCode_ || !RivUrval::CodeSelectionText(selection_).isEmpty());
}

void TFormSelektering::setLines(const QStringList&) {
    selection_.setAll(true);
    fillGrid();
}

bool TFormSelektering::readFile(const QString& path) {
    if (!RivUrval::LoadCodeSelection(settingsName(), selection_)) {
        messages().error(path + QStringLiteral(" kunde ej läsas."));
        return false;
    }
    fillGrid();
    return true;
}

bool TFormSelektering::writeFile(const QString& path) {
    return RivUrval::SaveCodeSelection(path, selection_);
}

void TFormSelektering::accept() {
    if (IsChanged() && !settingsName().isEmpty()) { // who chose that file works with what it says
        const Answer answer = messages().ask(QStringLiteral("Spara ändringarna i %1?").arg(settingsName()),
                                             Answer::Cancel, true, windowTitle());
        if (answer == Answer::Cancel || (answer == Answer::Yes && !MenuSparaClick()))
            return;
    }
    TfmGrundIns::accept();
}

bool FrmSelek::ShowSelection(bool global, QString& text) {
    TKodSelektering& own = RivData::map().selection;
    TFormSelektering form(global ? own : RivUrval::ParseCodeSelection(text), !global);
    if (global && !text.isEmpty())
        form.SetSettingsFile(true, form.kind(), text);
    form.MenuArkiv->menuAction()->setVisible(global);
    if (!UbeUtils::ExecForm(form))
        return false;
    if (global) {
        own = form.selection();
        text = form.settingsName();
    } else {
        text = RivUrval::CodeSelectionText(form.selection());
    }
    return true;
}

void FrmSelek::FillChoices(QComboBox& combo) {
    combo.clear();
    combo.addItems({QStringLiteral("<Ingen selektering>"), QStringLiteral("<Enligt rita programmet>")});
    combo.addItems(ProjUtil::ListSettingsFiles(QStringLiteral("S_"), 0, true));
}

// Nothing when the user gave up, else the file that was edited, or "".
static std::optional<QString> editShown(QComboBox& combo) {
    QString spec = combo.currentIndex() > 1 ? combo.currentText() : QString();
    if (!FrmSelek::ShowSelection(true, spec))
        return {};
    FrmSelek::FillChoices(combo);
    return spec;
}

void FrmSelek::EditChoice(QComboBox& combo) {
    if (const auto spec = editShown(combo))
        combo.setCurrentIndex(std::max(1, combo.findText(*spec, Qt::MatchFixedString)));
}

void FrmSelek::EditForRun(QComboBox& combo) {
    if (!editShown(combo))
        return;
    combo.setItemText(1, QStringLiteral("<Senaste angivna>"));
    combo.setCurrentIndex(1);
}
