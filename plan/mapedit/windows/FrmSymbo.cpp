#include "plan/mapedit/windows/FrmSymbo.h"

#include "maplib/dialogs/codes/FrmGetOb.h"
#include "maplib/store/LagraTxt.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QShortcut>
#include <QTableWidget>
#include <QVBoxLayout>

int FrmSymbo::insertToken(QString& symbols, int at, int selected, const QString& token) {
    symbols.remove(at, selected);
    QString put = token;
    if (at > 0 && symbols[at - 1] != u' ')
        put.prepend(u' ');
    if (at < symbols.size() && symbols[at] != u' ')
        put.append(u' ');
    symbols.insert(at, put);
    return at + int(put.size());
}

namespace {

class TFormSymbolVal : public QDialog {
public:
    TFormSymbolVal(const QString& symbols, int code, QWidget* parent);
    QString symbols() const {
        return edit_->text().replace(QRegularExpression(QStringLiteral(" +\\|(?=.)")), QStringLiteral("|"));
    }

private:
    void insert(const QString& token);

    QLineEdit* edit_;
    QTableWidget* grid_;
};

TFormSymbolVal::TFormSymbolVal(const QString& symbols, int code, QWidget* parent) : QDialog(parent) {
    setObjectName(QStringLiteral("FormSymbolVal"));
    setWindowTitle(QStringLiteral("Symboler"));
    auto* rows = new QVBoxLayout(this);
    grid_ = new QTableWidget(0, 2, this);
    grid_->setObjectName(QStringLiteral("DrawGrid1"));
    grid_->setHorizontalHeaderLabels({QStringLiteral("Nr"), QStringLiteral("Namn")});
    grid_->verticalHeader()->hide();
    grid_->setSelectionBehavior(QAbstractItemView::SelectRows);
    grid_->setSelectionMode(QAbstractItemView::SingleSelection);
    grid_->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid_->setTabKeyNavigation(false);
    grid_->setColumnWidth(0, 44);
    grid_->horizontalHeader()->setStretchLastSection(true);
    grid_->verticalHeader()->setDefaultSectionSize(30);
    grid_->setItemDelegateForColumn(1, new FrmGetOb::CodeDelegate(grid_));
    for (const int symbol : FrmGetOb::SymbolsOf(code)) {
        const int line = grid_->rowCount();
        grid_->insertRow(line);
        grid_->setItem(line, 0, new QTableWidgetItem(QString::number(symbol)));
        auto* shown = new QTableWidgetItem;
        shown->setData(FrmGetOb::CodeDelegate::Type, int(ObjectType::Symbol));
        shown->setData(FrmGetOb::CodeDelegate::Code, code);
        shown->setData(FrmGetOb::CodeDelegate::Symbol, symbol);
        grid_->setItem(line, 1, shown);
    }
    grid_->selectRow(0);
    const auto choose = [this](int line) { insert(grid_->item(line, 0)->text()); };
    connect(grid_, &QTableWidget::cellClicked, this, choose);
    // Space does with the keyboard what a click does.
    auto* key = new QShortcut(Qt::Key_Space, grid_, nullptr, nullptr, Qt::WidgetShortcut);
    connect(key, &QShortcut::activated, this, [this, choose] {
        if (grid_->currentRow() >= 0)
            choose(grid_->currentRow());
    });
    rows->addWidget(grid_);
    auto* below = new QHBoxLayout;
    edit_ = new QLineEdit(symbols, this);
    edit_->setObjectName(QStringLiteral("EditInmat"));
    edit_->setMaxLength(LagraTxt::maxText);
    auto* row = new QPushButton(QStringLiteral("Ny &rad"), this);
    row->setObjectName(QStringLiteral("ButtonNyRad"));
    row->setAutoDefault(false);
    below->addWidget(edit_, 1);
    below->addWidget(row);
    rows->addLayout(below);
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    rows->addWidget(buttons);
    connect(row, &QPushButton::clicked, this, [this] {
        if (edit_->cursorPosition() > 1)
            insert(QStringLiteral("|"));
        grid_->setFocus();
    });
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    resize(360, 460);
}

void TFormSymbolVal::insert(const QString& token) {
    QString text = edit_->text();
    const int at = edit_->hasSelectedText() ? edit_->selectionStart() : edit_->cursorPosition();
    const int end = FrmSymbo::insertToken(text, at, int(edit_->selectedText().size()), token);
    edit_->setText(text);
    edit_->setCursorPosition(end);
}

} // namespace

bool FrmSymbo::PickSymbols(QString& symbols, int code, QWidget* parent) {
    TFormSymbolVal window(symbols, code, parent);
    if (window.exec() != QDialog::Accepted)
        return false;
    symbols = window.symbols();
    return true;
}
