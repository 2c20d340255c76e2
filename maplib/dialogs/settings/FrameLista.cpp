#include "maplib/dialogs/settings/FrameLista.h"

#include "platform/base/Text.h"
#include "platform/widgets/Icons.h"

#include <QAbstractTableModel>
#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QStyledItemDelegate>
#include <QTableView>
#include <QToolButton>
#include <QVBoxLayout>
#include <QValidator>

namespace {

// "1234567,5" as "1 234 567,5".
QString grouped(QString text) {
    const qsizetype comma = text.indexOf(u',');
    for (qsizetype at = (comma < 0 ? text.size() : comma) - 3; at > (text.startsWith(u'-') ? 1 : 0); at -= 3)
        text.insert(at, u' ');
    return text;
}

} // namespace

class TFrameLista::Model : public QAbstractTableModel {
public:
    explicit Model(TFrameLista& list) : QAbstractTableModel(&list), list_(list) {}
    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : list_.rowCount(); }
    int columnCount(const QModelIndex& = {}) const override { return std::max(1, int(list_.headings.size())); }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
        if (orientation == Qt::Horizontal && role == Qt::DisplayRole)
            return list_.headings.value(section);
        if (orientation == Qt::Horizontal && role == Qt::TextAlignmentRole)
            return int(alignment(section));
        return {};
    }
    QVariant data(const QModelIndex& at, int role) const override {
        const QString text = list_.cellText(at.column(), at.row());
        const bool thousands = format(at.column()).thousands;
        switch (role) {
        case Qt::DisplayRole:
            if (list_.OnGetDisplayText)
                return list_.OnGetDisplayText(at.column(), at.row(), text);
            return thousands ? grouped(text) : text;
        case Qt::EditRole:
            return thousands ? grouped(text) : text;
        case Qt::TextAlignmentRole:
            return int(alignment(at.column()));
        case Qt::BackgroundRole:
            return list_.OnIsReadOnly && list_.OnIsReadOnly(at.column(), at.row())
                       ? QVariant(list_.palette().brush(QPalette::Button))
                       : QVariant();
        default:
            return {};
        }
    }
    bool setData(const QModelIndex& at, const QVariant& value, int role) override {
        return role == Qt::EditRole && list_.SetCellText(at.column(), at.row(), value.toString());
    }
    Qt::ItemFlags flags(const QModelIndex& at) const override {
        const bool readOnly = !list_.enabled_ || !list_.editable_.contains(at.column()) ||
                              (list_.OnIsReadOnly && list_.OnIsReadOnly(at.column(), at.row()));
        return Qt::ItemIsEnabled | Qt::ItemIsSelectable | (readOnly ? Qt::NoItemFlags : Qt::ItemIsEditable);
    }
    void reset() {
        beginResetModel();
        endResetModel();
    }
    Format format(int column) const {
        return std::size_t(column) < list_.formats_.size() ? list_.formats_[std::size_t(column)] : Format{.left = true};
    }

private:
    Qt::Alignment alignment(int column) const {
        return Qt::AlignVCenter | (format(column).left ? Qt::AlignLeft : Qt::AlignRight);
    }
    TFrameLista& list_;
};

// What could not be stored cannot be typed.
class TFrameLista::CellValidator : public QValidator {
public:
    CellValidator(const TFrameLista& list, const QModelIndex& at, QObject* parent)
        : QValidator(parent), list_(list), at_(at) {}
    State validate(QString& text, int&) const override {
        QString stored = text;
        return list_.accepts(at_.column(), at_.row(), stored) ? Acceptable : Invalid;
    }

private:
    const TFrameLista& list_;
    const QPersistentModelIndex at_;
};

class TFrameLista::Delegate : public QStyledItemDelegate {
public:
    explicit Delegate(TFrameLista& list) : QStyledItemDelegate(&list), list_(list) {}

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& at) const override {
        if (!list_.dropDown_.contains(at.column())) {
            QWidget* editor = QStyledItemDelegate::createEditor(parent, option, at);
            if (auto* edit = qobject_cast<QLineEdit*>(editor))
                edit->setValidator(new CellValidator(list_, at, edit));
            return editor;
        }
        auto* combo = new QComboBox(parent);
        combo->addItems(list_.choices(at.column(), at.data(Qt::EditRole).toString()));
        connect(combo, &QComboBox::activated, this, [this, combo] {
            auto* self = const_cast<Delegate*>(this); // Qt's own signals for "done"
            Q_EMIT self->commitData(combo);
            Q_EMIT self->closeEditor(combo);
        });
        return combo;
    }
    void setEditorData(QWidget* editor, const QModelIndex& at) const override {
        if (auto* combo = qobject_cast<QComboBox*>(editor))
            combo->setCurrentText(at.data(Qt::EditRole).toString());
        else
            QStyledItemDelegate::setEditorData(editor, at);
    }
    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& at) const override {
        if (auto* combo = qobject_cast<QComboBox*>(editor))
            model->setData(at, combo->currentText());
        else
            QStyledItemDelegate::setModelData(editor, model, at);
    }
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& at) const override {
        QStyleOptionViewItem cell = option;
        if (const Format format = list_.model_->format(at.column()); format.align) {
            const QString text = at.data().toString(), decimals = u',' + QString(format.decimals, u'0');
            if (!text.contains(u','))
                cell.rect.adjust(0, 0, -option.fontMetrics.horizontalAdvance(decimals), 0);
        }
        if (!list_.OnDrawText) {
            QStyledItemDelegate::paint(painter, cell, at);
            return;
        }
        painter->save();
        list_.OnDrawText(at.column(), at.row(), at.data().toString(), option.rect, *painter);
        painter->restore();
    }

private:
    // Alt with an arrow stores the cell and goes on in its neighbour.
    bool eventFilter(QObject* object, QEvent* event) override {
        const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        const int pressed = key && key->modifiers().testFlag(Qt::AltModifier) ? key->key() : 0;
        const QPoint step = pressed == Qt::Key_Left    ? QPoint(-1, 0)
                            : pressed == Qt::Key_Right ? QPoint(1, 0)
                            : pressed == Qt::Key_Up    ? QPoint(0, -1)
                            : pressed == Qt::Key_Down  ? QPoint(0, 1)
                                                       : QPoint();
        if (step.isNull())
            return QStyledItemDelegate::eventFilter(object, event);
        auto* editor = qobject_cast<QWidget*>(object);
        const QModelIndex at = list_.DrawGrid1->currentIndex();
        Q_EMIT commitData(editor);
        Q_EMIT closeEditor(editor);
        const QModelIndex next = list_.model_->index(at.row() + step.y(), at.column() + step.x());
        if (next.isValid() && next.flags().testFlag(Qt::ItemIsEditable)) {
            list_.DrawGrid1->setCurrentIndex(next);
            list_.DrawGrid1->edit(next);
        }
        return true;
    }
    TFrameLista& list_;
};

TFrameLista::TFrameLista(QWidget* parent) : QWidget(parent), model_(new Model(*this)) {
    DrawGrid1 = new QTableView;
    DrawGrid1->setObjectName(QStringLiteral("DrawGrid1"));
    DrawGrid1->setModel(model_);
    DrawGrid1->setItemDelegate(new Delegate(*this));
    DrawGrid1->setSelectionMode(QAbstractItemView::SingleSelection);
    DrawGrid1->setSelectionBehavior(QAbstractItemView::SelectRows);
    DrawGrid1->setEditTriggers(QAbstractItemView::SelectedClicked | QAbstractItemView::EditKeyPressed |
                               QAbstractItemView::AnyKeyPressed);
    DrawGrid1->setTabKeyNavigation(false);
    DrawGrid1->installEventFilter(this);
    DrawGrid1->setWordWrap(false);
    DrawGrid1->verticalHeader()->hide();
    DrawGrid1->verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    DrawGrid1->horizontalHeader()->setHighlightSections(false);
    DrawGrid1->horizontalHeader()->setStretchLastSection(true);

    auto* buttons = new QHBoxLayout;
    const auto button = [&](auto* made, const char* name, const QString& hint, auto run) {
        made->setObjectName(QString::fromLatin1(name));
        made->setToolTip(hint);
        buttons->addWidget(made);
        connect(made, &QAbstractButton::clicked, this, run);
        return made;
    };
    const auto text = [](const QString& caption) {
        auto* made = new QPushButton(caption);
        made->setAutoDefault(false);
        return made;
    };
    ButtonInsert = button(text(QStringLiteral("&Lägg till")), "ButtonInsert", {}, [this] { ButtonInsertClick(); });
    ButtonEdit = button(text(QStringLiteral("Än&dra")), "ButtonEdit", {}, [this] { ButtonEditClick(); });
    ButtonRemove = button(text(QStringLiteral("&Ta bort")), "ButtonRemove", {}, [this] { ButtonRemoveClick(); });
    ButtonUp = button(new QToolButton, "ButtonUp", QStringLiteral("Flytta upp"), [this] { move(-1); });
    ButtonDown = button(new QToolButton, "ButtonDown", QStringLiteral("Flytta ner"), [this] { move(1); });
    ButtonUp->setArrowType(Qt::UpArrow);
    ButtonDown->setArrowType(Qt::DownArrow);
    buttons->addStretch();
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(DrawGrid1, 1);
    column->addLayout(buttons);

    connect(DrawGrid1->selectionModel(), &QItemSelectionModel::currentChanged, this, &TFrameLista::UpdateButtons);
    connect(DrawGrid1, &QTableView::doubleClicked, this, [this] {
        if (ButtonEdit->isEnabled())
            ButtonEditClick();
    });
    connect(DrawGrid1->horizontalHeader(), &QHeaderView::sectionClicked, this, [this](int column) {
        if (!OnHeaderClick)
            return;
        FocusGrid();
        ascending = column != sortColumn || !ascending;
        sortColumn = column;
        DrawGrid1->horizontalHeader()->setSortIndicatorShown(true);
        DrawGrid1->horizontalHeader()->setSortIndicator(column, ascending ? Qt::AscendingOrder : Qt::DescendingOrder);
        OnHeaderClick(column, ascending);
        RefreshRows();
    });
    UpdateButtons();
}

// Enter is a double click, and not the window's default button.
bool TFrameLista::eventFilter(QObject* object, QEvent* event) {
    const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
    if (!key || (key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter))
        return QWidget::eventFilter(object, event);
    if (DrawGrid1->hasFocus() && ButtonEdit->isEnabled()) // a cell's editor lets its own Enter through
        ButtonEditClick();
    return true;
}

// ---- rows as texts ----

QString TFrameLista::Cell(const QString& row, int column, int columns) {
    return (column == columns - 1 ? row.section(u';', column) : row.section(u';', column, column)).trimmed();
}

std::optional<QString> TFrameLista::WithCell(const QString& row, int column, int columns, const QString& text) {
    const bool last = column == columns - 1;
    if (text.contains(u';') && !last)
        return {};
    QStringList cells = row.split(u';');
    while (cells.size() <= column)
        cells += QString();
    if (last)
        cells.resize(column + 1);
    cells[column] = text;
    return cells.join(u';');
}

int TFrameLista::rowCount() const {
    return source.count ? source.count() : int(rows.size());
}

QString TFrameLista::cellText(int column, int row) const {
    return source.count ? source.text(row, column) : Cell(rows.value(row), column, model_->columnCount());
}

bool TFrameLista::accepts(int column, int row, QString& text) const {
    if (OnValidateText && !OnValidateText(column, row, text))
        return false;
    return source.count || WithCell(rows.value(row), column, model_->columnCount(), text);
}

bool TFrameLista::SetCellText(int column, int row, QString text) {
    if (!accepts(column, row, text))
        return false;
    if (!OnValidateText && model_->format(column).thousands)
        text.remove(u' ').replace(u'.', u',');
    if (text == cellText(column, row))
        return false;
    if (source.count)
        source.setText(row, column, text);
    else
        rows[row] = *WithCell(rows[row], column, model_->columnCount(), text);
    if (OnChanged)
        OnChanged();
    return true;
}

// ---- the grid ----

void TFrameLista::SetColumnFormats(const QString& formats) {
    formats_.clear();
    const QFontMetrics metrics(DrawGrid1->font());
    const int blank = metrics.horizontalAdvance(u' ');
    int column = 0;
    for (const QString& item : Text::splitCommaText(formats)) {
        Format format;
        int width = 30;
        if (const auto s = item.indexOf(u's'); s >= 0) {
            format.left = item.startsWith(u'-');
            const int letters = item.left(s).remove(u'-').toInt();
            width = (letters ? letters : 30) * metrics.horizontalAdvance(u'X') + 2 * blank;
        } else if (const auto f = item.indexOf(u'f'); f > 0) {
            const QString number = item.left(f);
            const int whole = number.section(u'.', 0, 0).toInt();
            format.decimals = number.section(u'.', 1).toInt();
            format.thousands = item.mid(f + 1, 1) == QLatin1String("_");
            format.align = item.endsWith(u'x');
            const QString zeros(std::max(1, whole - (format.decimals ? format.decimals + 1 : 0)), u'0');
            const QString sample = format.decimals ? zeros + u',' + QString(format.decimals, u'0') : zeros;
            width = metrics.horizontalAdvance(format.thousands ? grouped(sample) : sample) + 2 * blank;
        }
        formats_.push_back(format);
        DrawGrid1->horizontalHeader()->resizeSection(column++, width + 8);
    }
    RefreshRows();
}

void TFrameLista::SetEditColumns(const QSet<int>& editable, const QSet<int>& dropDown) {
    editable_ = editable;
    dropDown_ = dropDown;
    DrawGrid1->setSelectionBehavior(editable.isEmpty() ? QAbstractItemView::SelectRows
                                                       : QAbstractItemView::SelectItems);
}

void TFrameLista::RefreshRows() {
    const QModelIndex at = DrawGrid1->currentIndex();
    QList<int> widths;
    for (int i = 0; i < model_->columnCount(); ++i)
        widths += DrawGrid1->columnWidth(i);
    model_->reset();
    for (int i = 0; i < widths.size(); ++i)
        if (widths[i] > 0)
            DrawGrid1->setColumnWidth(i, widths[i]);
    if (rowCount() > 0)
        DrawGrid1->setCurrentIndex(model_->index(std::clamp(at.row(), 0, rowCount() - 1),
                                                 std::clamp(at.column(), 0, model_->columnCount() - 1)));
    UpdateButtons();
}

int TFrameLista::currentRow() const {
    const int row = DrawGrid1->currentIndex().row();
    return row < rowCount() ? row : -1;
}

std::optional<QString> TFrameLista::GetCurrentRow() const {
    const int row = currentRow();
    return row < 0 || source.count ? std::nullopt : std::optional(rows[row]);
}

void TFrameLista::SetCurrentRow(const QString& text) {
    if (const int row = currentRow(); row >= 0 && !source.count && rows[row] != text) {
        rows[row] = text;
        changed(row);
    }
}

void TFrameLista::FocusGrid() {
    DrawGrid1->setFocus(); // the editor stores what it has when it loses the focus
}

QStringList TFrameLista::choices(int column, const QString& text) const {
    return OnFillCombo ? OnFillCombo(column, text) : QStringList{text};
}

void TFrameLista::UpdateButtons() {
    const int row = currentRow();
    ButtonInsert->setEnabled(enabled_);
    ButtonEdit->setEnabled(enabled_ && row >= 0);
    ButtonRemove->setEnabled(enabled_ && row >= 0);
    ButtonUp->setEnabled(enabled_ && row > 0);
    ButtonDown->setEnabled(enabled_ && row >= 0 && row + 1 < rowCount());
    if (OnButtonsUpdated)
        OnButtonsUpdated();
}

void TFrameLista::changed(int current) {
    const int column = std::max(0, DrawGrid1->currentIndex().column());
    RefreshRows();
    DrawGrid1->setCurrentIndex(model_->index(current, column));
    UpdateButtons();
    if (OnChanged)
        OnChanged();
}

void TFrameLista::ButtonInsertClick() {
    if (!source.count)
        rows += newRow;
    else if (source.add)
        source.add();
    changed(rowCount() - 1);
}

void TFrameLista::ButtonEditClick() {
    const QModelIndex at = DrawGrid1->currentIndex();
    if (OnEdit) {
        OnEdit();
        return;
    }
    if (!at.flags().testFlag(Qt::ItemIsEditable))
        return;
    const QString text = cellText(at.column(), at.row());
    const QStringList words = dropDown_.contains(at.column()) ? choices(at.column(), text) : QStringList();
    if (words.size() == 2) // the other one
        model_->setData(at, words[text == words[1] ? 0 : 1], Qt::EditRole);
    else
        DrawGrid1->edit(at);
}

void TFrameLista::ButtonRemoveClick() {
    const int row = currentRow();
    source.count ? source.remove(row) : rows.removeAt(row);
    changed(std::min(row, rowCount() - 1));
}

void TFrameLista::move(int by) {
    const int row = currentRow();
    source.count ? source.exchange(row, row + by) : rows.swapItemsAt(row, row + by);
    changed(row + by);
}
