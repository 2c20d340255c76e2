#include "platform/widgets/TableGrid.h"

#include "platform/base/Messages.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"
#include "platform/registers/Table.h"
#include "platform/widgets/Application.h"
#include "platform/widgets/FixedColumns.h"
#include "platform/widgets/FormState.h"
#include "platform/widgets/TableModel.h"

#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMdiSubWindow>
#include <QMenu>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTimer>
#include <QVBoxLayout>

// --- drop-down cells -------------------------------------------------------------------------------------------------

ChoiceDelegate::ChoiceDelegate(const QStringList& texts, QObject* owner) : QStyledItemDelegate(owner), texts_(texts) {}

// What is typed is sought in the open list. A closed one would take the first letter for a choice, and the next for
// another.
class ChoiceList : public QComboBox {
public:
    using QComboBox::QComboBox;

private:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->text().isEmpty() || !event->text().front().isPrint())
            return QComboBox::keyPressEvent(event);
        showPopup();
        view()->keyboardSearch(event->text());
    }
};

QWidget* ChoiceDelegate::createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex&) const {
    auto* combo = new ChoiceList(parent);
    combo->addItems(texts_);
    combo->setMaxVisibleItems(20);
    // A choice from the list is the whole edit.
    connect(combo, &QComboBox::activated, this, [this, combo] {
        auto* self = const_cast<ChoiceDelegate*>(this);
        Q_EMIT self->commitData(combo);
        Q_EMIT self->closeEditor(combo);
    });
    QTimer::singleShot(0, combo, [combo] {
        if (!combo->view()->isVisible())
            combo->showPopup();
    });
    return combo;
}

void ChoiceDelegate::setEditorData(QWidget* editor, const QModelIndex& index) const {
    auto* combo = static_cast<QComboBox*>(editor);
    combo->setCurrentIndex(combo->findText(index.data(Qt::EditRole).toString(), Qt::MatchFixedString));
}

void ChoiceDelegate::setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const {
    const auto* combo = static_cast<QComboBox*>(editor);
    if (combo->currentIndex() >= 0)
        model->setData(index, combo->currentText(), Qt::EditRole);
}

// --- the grid --------------------------------------------------------------------------------------------------------

static const QWidget* formOf(const QWidget* widget) {
    while (widget->parentWidget() && !widget->isWindow() && !qobject_cast<const QMdiSubWindow*>(widget->parentWidget()))
        widget = widget->parentWidget();
    return widget;
}

TableGrid::TableGrid(QWidget* parent) : QTableView(parent), model_(new TableModel(this)) {
    setModel(model_);
    setSelectionBehavior(QAbstractItemView::SelectRows);
    setSelectionMode(QAbstractItemView::SingleSelection);
    setAlternatingRowColors(true);
    setWordWrap(false);
    setTabKeyNavigation(false);
    setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    setEditTriggers(QAbstractItemView::DoubleClicked | QAbstractItemView::EditKeyPressed |
                    QAbstractItemView::AnyKeyPressed);
    verticalHeader()->setVisible(false);
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed); // no row is measured
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    horizontalHeader()->setSectionsMovable(true);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(true);
    giveMenu(horizontalHeader());
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, [this](int column, int, int width) {
        const bool stretched = horizontalHeader()->stretchLastSection() &&
                               horizontalHeader()->visualIndex(column) == horizontalHeader()->count() - 1;
        if (const Field* field = fieldAt(column); field && width > 0 && !arranging_ && !stretched)
            widths_.insert(field->name(), width);
    });
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this, [this](int column) {
        // Up, down, and back to the register's own order.
        const QHeaderView* header = horizontalHeader();
        const bool again = header->isSortIndicatorShown() && header->sortIndicatorSection() == column;
        Field* field = fieldAt(column);
        if (!field)
            return;
        WaitCursor hourglass;
        if (again && header->sortIndicatorOrder() == Qt::DescendingOrder)
            sortBy({});
        else
            sortBy(field->name(), again ? Qt::DescendingOrder : Qt::AscendingOrder);
    });
    model_->makeCurrent = [this](int row) {
        if (const qint64 position = model_->positionAt(row); position && position != table()->position())
            table()->goTo(position);
    };
    model_->canEdit = [this](const Field& field, QByteArrayView record) { return !canEdit || canEdit(field, record); };
    model_->cellColor = [this](const Field& field, QByteArrayView record) {
        return cellColor ? cellColor(field, record) : QColor();
    };
}

TableGrid::~TableGrid() = default;

Table* TableGrid::table() const {
    return model_->table();
}

void TableGrid::setTable(Table* table) {
    if (this->table())
        this->table()->disconnect(this);
    model_->setTable(table);
    if (!table)
        return;
    const auto reload = [this] {
        stale_ = !isVisible(); // a grid behind the form is filled when it is shown
        if (stale_)
            return;
        // An editor that goes with its row leaves the keyboard here, not with the next button.
        const bool written = viewport()->isAncestorOf(QApplication::focusWidget());
        following_ = true;
        model_->reload();
        following_ = false;
        follow();
        if (written)
            setFocus();
    };
    connect(table, &Table::rowsChanged, this, reload);
    connect(table, &Table::stateChanged, this, [this, reload] {
        const bool shown = model_->rowOf(0) >= 0;
        if (shown != (this->table()->state() == Table::State::Insert) || !this->table()->isOpen())
            reload();
    });
    connect(table, &Table::flushEdits, this, &TableGrid::storeTyped);
    connect(table, &Table::recordChanged, this, [this] { follow(); });
    connect(table, &Table::fieldChanged, this, [this] { viewport()->update(); });
    connect(table, &Table::layoutChanged, this, [this] {
        if (chosen_.isEmpty())
            setColumns({});
        else
            horizontalHeader()->viewport()->update();
    });
    setColumns(chosen_);
    follow();
}

void TableGrid::setColumns(const QStringList& names) {
    chosen_ = names;
    std::vector<Field*> fields;
    if (table()) {
        for (const QString& name : names)
            if (Field* field = table()->findField(name))
                fields.push_back(field);
        if (names.isEmpty())
            for (const auto& field : table()->fields())
                if (field->isVisible())
                    fields.push_back(field.get());
    }
    if (fields == model_->fields())
        return;
    const QScopedValueRollback arranging(arranging_, true);
    following_ = true;
    model_->setFields(fields);
    following_ = false;
    const int digit = fontMetrics().horizontalAdvance(u'0');
    for (size_t column = 0; column < fields.size(); ++column) {
        const int title = fontMetrics().horizontalAdvance(
                              model_->headerData(int(column), Qt::Horizontal, Qt::DisplayRole).toString()) +
                          24;
        const int usual = std::clamp(fields[column]->displayWidth() * digit + 10, std::min(title, 160), 400);
        setColumnWidth(int(column), widths_.value(fields[column]->name(), usual));
        const auto choices = choices_.constFind(fields[column]->name().toUpper());
        setItemDelegateForColumn(int(column), choices == choices_.constEnd() ? nullptr : *choices);
    }
    follow();
}

QStringList TableGrid::columns() const {
    QStringList names; // as the user sees them
    for (int place = 0; place < horizontalHeader()->count(); ++place)
        if (const Field* field = fieldAt(horizontalHeader()->logicalIndex(place)))
            names += field->name();
    return names;
}

Field* TableGrid::fieldAt(int column) const {
    const auto& fields = model_->fields();
    return column >= 0 && size_t(column) < fields.size() ? fields[size_t(column)] : nullptr;
}

int TableGrid::columnOf(const QString& name) const {
    for (size_t column = 0; column < model_->fields().size(); ++column)
        if (Text::sameText(model_->fields()[column]->name(), name))
            return int(column);
    return -1;
}

void TableGrid::keepInSight(std::function<bool(const Field&)> keeps) {
    delete fixed_;
    fixed_ = new FixedColumns(this, [this, keeps = std::move(keeps)](int column) {
        const Field* field = fieldAt(column);
        return field && keeps(*field);
    });
    giveMenu(fixed_->horizontalHeader());
}

void TableGrid::scrollTo(const QModelIndex& index, ScrollHint hint) {
    QTableView::scrollTo(index, hint);
    const int hidden = fixed_ ? fixed_->covered() - columnViewportPosition(index.column()) : 0;
    if (hidden > 0 && fixed_->isColumnHidden(index.column())) // the others are in sight
        horizontalScrollBar()->setValue(horizontalScrollBar()->value() - hidden);
}

void TableGrid::setEditable(bool editable) {
    model_->editable = editable;
    viewport()->update();
}

bool TableGrid::isWriting() const {
    return model_->writing;
}

bool TableGrid::storeTyped() {
    QWidget* editor = state() == EditingState ? indexWidget(currentIndex()) : nullptr;
    if (!editor || isWriting())
        return true;
    commitData(editor);
    const bool taken = model_->refusal.isEmpty();
    closeEditor(editor, QAbstractItemDelegate::NoHint);
    return taken;
}

// Typing puts the table into edit state, as in a form: so whatever posts or moves it asks for the text first.
bool TableGrid::edit(const QModelIndex& cell, EditTrigger trigger, QEvent* event) {
    const bool opened = QTableView::edit(cell, trigger, event);
    auto* line = opened ? qobject_cast<QLineEdit*>(indexWidget(cell)) : nullptr;
    const auto typed = [this] {
        if (!table()->isEditing())
            guarded(objectName(), [this] { table()->edit(); });
    };
    if (line && line->isModified())
        typed();
    if (line)
        connect(line, &QLineEdit::textEdited, this, typed);
    return opened;
}

void TableGrid::setChoices(const QString& field, const QStringList& texts) {
    auto* delegate = new ChoiceDelegate(texts, this);
    delete choices_.value(field.toUpper());
    choices_.insert(field.toUpper(), delegate);
    if (const int column = columnOf(field); column >= 0)
        setItemDelegateForColumn(column, delegate);
}

void TableGrid::sortBy(const QString& field, Qt::SortOrder order) {
    const int column = columnOf(field);
    horizontalHeader()->setSortIndicatorShown(column >= 0);
    if (column >= 0)
        horizontalHeader()->setSortIndicator(column, order);
    following_ = true;
    model_->sortBy(column >= 0 ? fieldAt(column) : nullptr, order);
    following_ = false;
    follow();
}

// --- the marked row and the current record ---------------------------------------------------------------------------

void TableGrid::follow() {
    if (following_ || !table() || !isVisible())
        return;
    following_ = true;
    const int row = table()->isOpen() ? model_->rowOf(table()->position()) : -1;
    const QModelIndex now = currentIndex();
    int column = now.isValid() ? now.column() : horizontalHeader()->logicalIndex(0);
    if (row >= 0 && row != now.row() && table()->state() == Table::State::Insert) // to where writing begins
        for (int place = 0; place < horizontalHeader()->count(); ++place)
            if (const int first = horizontalHeader()->logicalIndex(place);
                model_->index(row, first).flags() & Qt::ItemIsEditable) {
                column = first;
                break;
            }
    if (row != now.row() || !now.isValid())
        setCurrentIndex(row >= 0 ? model_->index(row, std::max(0, column)) : QModelIndex());
    else
        viewport()->update();
    following_ = false;
}

void TableGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    QTableView::currentChanged(current, previous);
    if (following_ || !current.isValid() || !table() || current.row() == previous.row())
        return;
    const qint64 position = model_->positionAt(current.row());
    if (!position || position == table()->position())
        return;
    bool moved = false;
    guarded(objectName(), [&] { moved = (!mayLeaveRow || mayLeaveRow()) && table()->goTo(position); });
    if (!moved) // a half-made edit that is refused keeps the user on its row
        QTimer::singleShot(0, this, [this] { follow(); });
}

void TableGrid::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) {
    const QString refusal = std::exchange(model_->refusal, {});
    const QPersistentModelIndex cell = currentIndex();
    const auto* line = qobject_cast<QLineEdit*>(editor);
    const QString typed = line ? line->text() : QString();
    QTableView::closeEditor(editor, refusal.isEmpty() ? hint : QAbstractItemDelegate::NoHint);
    if (refusal.isEmpty())
        return;
    // The refused text goes back into its cell, to be mended.
    QTimer::singleShot(0, this, [this, refusal, cell, typed] {
        messages().error(refusal);
        if (!cell.isValid())
            return;
        setCurrentIndex(cell);
        edit(cell);
        if (auto* again = viewport()->findChild<QLineEdit*>()) {
            again->setText(typed);
            again->selectAll();
        }
    });
}

bool TableGrid::event(QEvent* event) {
    // Its pages go before a command of the window on the same keys.
    if (event->type() == QEvent::ShortcutOverride)
        if (const int key = static_cast<QKeyEvent*>(event)->key(); key == Qt::Key_PageUp || key == Qt::Key_PageDown)
            event->accept();
    return QTableView::event(event);
}

void TableGrid::keyPressEvent(QKeyEvent* event) {
    // Cells that were left are written: Escape takes back a new row, never the others' work.
    if (event->key() == Qt::Key_Escape && table() && table()->state() == Table::State::Insert) {
        guarded(objectName(), [&] { table()->cancel(); });
        return;
    }
    QTableView::keyPressEvent(event);
}

// --- columns chosen by the user --------------------------------------------------------------------------------------

void TableGrid::giveMenu(QHeaderView* titles) {
    titles->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(titles, &QWidget::customContextMenuRequested, this,
            [this, titles](const QPoint& at) { titleMenu(titles->logicalIndexAt(at), titles->mapToGlobal(at)); });
}

void TableGrid::titleMenu(int column, const QPoint& onScreen) {
    if (!table())
        return;
    QMenu menu;
    QAction* hide = menu.addAction(QStringLiteral("&Dölj kolumnen"));
    hide->setEnabled(column >= 0 && model_->fields().size() > 1);
    QAction* choose = menu.addAction(QStringLiteral("&Välj kolumner..."));
    QAction* reset = menu.addAction(QStringLiteral("&Återställ kolumnerna"));
    const QAction* action = menu.exec(onScreen);
    if (action == hide) {
        QStringList names = columns();
        names.removeOne(fieldAt(column)->name());
        setColumns(names);
    } else if (action == choose) {
        chooseColumns();
    } else if (action == reset) {
        setColumns({});
    }
}

void TableGrid::chooseColumns() {
    QDialog dialog(window());
    dialog.setObjectName(QStringLiteral("frmKolumner"));
    dialog.setWindowTitle(QStringLiteral("Välj kolumner"));
    auto* column = new QVBoxLayout(&dialog);
    auto* search = new QLineEdit;
    search->setPlaceholderText(QStringLiteral("Sök"));
    search->setClearButtonEnabled(true);
    auto* list = new QListWidget;
    list->setObjectName(QStringLiteral("lstKolumner"));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    column->addWidget(search);
    column->addWidget(list);
    column->addWidget(buttons);
    const QStringList shown = columns();
    const auto add = [&](const Field& field, bool on) {
        auto* item = new QListWidgetItem(field.displayLabel().trimmed().isEmpty() ? field.name()
                                                                                  : field.displayLabel().trimmed());
        item->setData(Qt::UserRole, field.name());
        item->setToolTip(field.name());
        item->setCheckState(on ? Qt::Checked : Qt::Unchecked);
        list->addItem(item);
    };
    for (const QString& name : shown)
        add(table()->field(name), true);
    for (const auto& field : table()->fields())
        if (!shown.contains(field->name()))
            add(*field, false);
    connect(search, &QLineEdit::textChanged, list, [list](const QString& text) {
        for (int row = 0; row < list->count(); ++row)
            list->item(row)->setHidden(!list->item(row)->text().contains(text, Qt::CaseInsensitive));
    });
    connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    dialog.resize(320, 460);
    if (dialog.exec() != QDialog::Accepted)
        return;
    QStringList names;
    for (int row = 0; row < list->count(); ++row)
        if (list->item(row)->checkState() == Qt::Checked)
            names += list->item(row)->data(Qt::UserRole).toString();
    if (!names.isEmpty())
        setColumns(names);
}

QString TableGrid::settingsKey() const {
    return objectName().isEmpty() ? QStringLiteral("Grid") : objectName();
}

void TableGrid::saveLayout() const {
    if (!table())
        return;
    const QWidget* form = formOf(this);
    const bool moved = [this] {
        for (int place = 0; place < horizontalHeader()->count(); ++place)
            if (horizontalHeader()->logicalIndex(place) != place)
                return true;
        return false;
    }();
    // Columns that nobody chose keep following the fields' visibility.
    Settings::setText(FormSettingsKey(form), settingsKey() + QStringLiteral(".Columns"),
                      chosen_.isEmpty() && !moved ? QString() : Text::joinCommaText(columns()));
    QStringList fields = widths_.keys(), widths;
    for (const QString& field : std::as_const(fields))
        widths += QString::number(widths_[field]);
    Settings::setText(FormSettingsKey(form), settingsKey() + QStringLiteral(".WidthFields"),
                      Text::joinCommaText(fields));
    Settings::setText(FormSettingsKey(form), settingsKey() + QStringLiteral(".Widths"), Text::joinCommaText(widths));
}

void TableGrid::restoreLayout() {
    if (!table())
        return;
    const QWidget* form = formOf(this);
    const auto kept = [&](const char* name) {
        return Text::splitCommaText(
            Settings::text(FormSettingsKey(form), settingsKey() + u'.' + QLatin1StringView(name)));
    };
    const QStringList fields = kept("WidthFields"), widths = kept("Widths");
    if (const QStringList columns = kept("Columns"); !columns.isEmpty())
        setColumns(columns);
    for (int i = 0; i < fields.size() && i < widths.size(); ++i)
        if (const int width = widths[i].toInt(); width >= 8 && width <= 4000) {
            widths_.insert(fields[i], width);
            if (const int column = columnOf(fields[i]); column >= 0)
                setColumnWidth(column, width);
        }
}

void TableGrid::showEvent(QShowEvent* event) {
    QTableView::showEvent(event);
    if (stale_) {
        stale_ = false;
        following_ = true;
        model_->reload();
        following_ = false;
    }
    if (!restored_ && table()) {
        restored_ = true;
        restoreLayout();
    }
    follow();
}

void TableGrid::hideEvent(QHideEvent* event) {
    if (restored_ && !event->spontaneous())
        saveLayout();
    QTableView::hideEvent(event);
}
