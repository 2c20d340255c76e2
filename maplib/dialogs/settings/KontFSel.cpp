#include "maplib/dialogs/settings/KontFSel.h"

#include "maplib/dialogs/UbeUtilsViews.h"
#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/project/ProjUtil.h"

#include <QComboBox>
#include <QFontDatabase>
#include <QHeaderView>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTableWidget>
#include <QVBoxLayout>

namespace {

// Another code of the same type, out of a list that shows them all.
class CodeChooser : public FrmGetOb::CodeDelegate {
public:
    CodeChooser(QObject* owner, std::function<void(int row, int code)> chosen)
        : CodeDelegate(owner), chosen_(std::move(chosen)) {}
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& at) const override {
        const auto line = TFormKontSelekt::ParseLine(at.siblingAtColumn(1).data().toString());
        if (!line)
            return nullptr;
        auto* combo = new QComboBox(parent);
        FrmGetOb::FillCodes(*combo, line->type, FrmGetOb::Defined, line->code);
        connect(combo, &QComboBox::activated, this, [this, combo, row = at.row()] {
            const int code = combo->currentData().toInt();
            Q_EMIT const_cast<CodeChooser*>(this)->closeEditor(combo);
            chosen_(row, code);
        });
        return combo;
    }
    void setEditorData(QWidget*, const QModelIndex&) const override {}
    void setModelData(QWidget*, QAbstractItemModel*, const QModelIndex&) const override {}

private:
    std::function<void(int, int)> chosen_;
};

} // namespace

TFormKontSelekt::TFormKontSelekt(const QString& kind)
    : TfmGrundIns(QStringLiteral("Avancerad selektering"), kind == QLatin1String("Sd")
                                                               ? QStringLiteral("Detaljtabell")
                                                               : QStringLiteral("Kontroll_seleketrings_tabell")) {
    setObjectName(QStringLiteral("TFormKontSelekt"));
    const QFont fixed = QFontDatabase::systemFont(QFontDatabase::FixedFont);
    Memo1 = new QPlainTextEdit;
    Memo1->setObjectName(QStringLiteral("Memo1"));
    Memo1->setFont(fixed);
    Memo1->setLineWrapMode(QPlainTextEdit::NoWrap);
    DrawGrid1 = new QTableWidget(0, 2);
    DrawGrid1->setObjectName(QStringLiteral("DrawGrid1"));
    DrawGrid1->setFont(fixed);
    DrawGrid1->setHorizontalHeaderLabels({QStringLiteral("Kod"), QStringLiteral("Rad")});
    DrawGrid1->verticalHeader()->hide();
    DrawGrid1->verticalHeader()->setDefaultSectionSize(22);
    DrawGrid1->horizontalHeader()->resizeSection(0, 280);
    DrawGrid1->horizontalHeader()->setStretchLastSection(true);
    DrawGrid1->setItemDelegateForColumn(0, new CodeChooser(this, [this](int row, int code) { codeChosen(row, code); }));
    DrawGrid1->setEditTriggers(QAbstractItemView::DoubleClicked | QAbstractItemView::SelectedClicked |
                               QAbstractItemView::EditKeyPressed);
    DrawGrid1->hide();
    body->addWidget(Memo1);
    body->addWidget(DrawGrid1);
    auto* view = new QMenu(QStringLiteral("&Visa"), this);
    menuBar->insertMenu(menuBar->actions().last(), view);
    MenuVisaSomText = view->addAction(QStringLiteral("&Visa som text"));
    MenuVisaSomText->setObjectName(QStringLiteral("MenuVisaSomText"));
    MenuVisaSomText->setCheckable(true);
    MenuVisaSomText->setChecked(true);
    connect(MenuVisaSomText, &QAction::toggled, this, [this](bool text) {
        Memo1->setVisible(text);
        DrawGrid1->setVisible(!text);
        fillGrid();
    });
    connect(Memo1, &QPlainTextEdit::textChanged, this, [this] {
        if (!filling_)
            MarkChanged();
    });
    connect(DrawGrid1, &QTableWidget::itemChanged, this, [this](const QTableWidgetItem* item) {
        if (filling_ || item->column() != 1)
            return;
        QStringList all = lines();
        all[item->row()] = item->text();
        Memo1->setPlainText(all.join(u'\n'));
        fillGrid();
    });
    resize(620, 640);
}

std::optional<TFormKontSelekt::CodeLine> TFormKontSelekt::ParseLine(const QString& line) {
    static const QRegularExpression form(QStringLiteral("^(-?)([PLYTSU])(\\d{1,3})(?=\\s|$)(.*)$"),
                                         QRegularExpression::CaseInsensitiveOption);
    const auto match = form.match(line);
    const auto letter = QStringLiteral("PLYTSU").indexOf(match.captured(2).toUpper());
    const auto type = letter == 5 ? ObjectType::Line : ObjectType(std::max<qsizetype>(letter, 0));
    const int code = match.captured(3).toInt();
    if (!match.hasMatch() || !Codes::valid(type, code))
        return {};
    return CodeLine{!match.captured(1).isEmpty(), type, code, match.captured(4)};
}

void TFormKontSelekt::fillGrid() {
    if (MenuVisaSomText->isChecked())
        return;
    filling_ = true;
    const QStringList all = lines();
    DrawGrid1->setRowCount(int(all.size()));
    for (int row = 0; row < all.size(); ++row) {
        auto* item = new QTableWidgetItem;
        const auto code = ParseLine(all[row]);
        if (code && code->skipped) {
            item->setText(QStringLiteral("Behandlas ej"));
        } else if (code) {
            item->setData(FrmGetOb::CodeDelegate::Type, int(code->type));
            item->setData(FrmGetOb::CodeDelegate::Code, code->code);
        } else {
            item->setBackground(palette().button());
        }
        DrawGrid1->setItem(row, 0, item);
        DrawGrid1->setItem(row, 1, new QTableWidgetItem(all[row]));
    }
    filling_ = false;
}

void TFormKontSelekt::codeChosen(int row, int code) {
    QStringList all = lines();
    const auto old = ParseLine(all[row]);
    if (!old || old->code == code)
        return;
    const QString letter = all[row].left(1 + old->skipped);
    all[row] = letter + QString::number(code) + old->rest;
    Memo1->setPlainText(all.join(u'\n'));
    fillGrid();
}

void TFormKontSelekt::setLines(const QStringList& lines) {
    filling_ = true;
    Memo1->setPlainText(lines.join(u'\n'));
    filling_ = false;
    fillGrid();
}

QStringList TFormKontSelekt::lines() {
    return Memo1->toPlainText().split(u'\n');
}

void KontFSel::EditAdvancedSelection(const QString& kind, QString& spec) {
    TFormKontSelekt form(kind);
    form.SetSettingsFile(true, kind, spec);
    UbeUtils::ExecForm(form);
    spec = form.settingsName();
}

void KontFSel::FillSettingsCombo(const QString& kind, QComboBox* combo) {
    QString spec = combo->currentText();
    EditAdvancedSelection(kind, spec);
    combo->clear();
    combo->addItems(ProjUtil::ListSettingsFiles(kind, 0, true));
    combo->setCurrentIndex(combo->findText(spec, Qt::MatchFixedString));
}
