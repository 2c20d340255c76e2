// A grid over a table. It reads only the rows on screen, so that ten thousand are as quick as ten; the marked row is
// the table's current record. The user chooses columns from the title's menu, sorts by a click on a title, and both are
// remembered under the form's and the grid's names.
#pragma once

#include <QColor>
#include <QHash>
#include <QPointer>
#include <QStringList>
#include <QStyledItemDelegate>
#include <QTableView>
#include <functional>

class Field;
class FixedColumns;
class QHeaderView;
class Table;
class TableModel;

// Edits cells from a list of texts; also for grids that hold their cells themselves (QTableWidget).
class ChoiceDelegate : public QStyledItemDelegate {
    Q_OBJECT
public:
    explicit ChoiceDelegate(const QStringList& texts, QObject* owner = nullptr);
    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    void setEditorData(QWidget* editor, const QModelIndex& index) const override;
    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override;

private:
    QStringList texts_;
};

class TableGrid : public QTableView {
    Q_OBJECT
public:
    explicit TableGrid(QWidget* parent = nullptr);
    ~TableGrid() override;

    void setTable(Table* table);
    Table* table() const;

    // Fields by name, in their order. Without them: the fields that are marked visible.
    void setColumns(const QStringList& fields);
    QStringList columns() const;
    Field* fieldAt(int column) const;
    int columnOf(const QString& field) const; // -1: not shown

    // Columns that stay in sight when the user scrolls; they can't be edited meanwhile.
    void keepInSight(std::function<bool(const Field& field)> keeps);
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;
    using QTableView::edit;

    void setEditable(bool editable); // at first not
    // More rules, all optional. `record` is the row's bytes.
    std::function<bool(const Field& field, QByteArrayView record)> canEdit;
    std::function<QColor(const Field& field, QByteArrayView record)> cellColor;
    std::function<bool()> mayLeaveRow; // asked before a click or key makes another record the current one
    void setChoices(const QString& field, const QStringList& texts); // a drop-down column
    bool isWriting() const;                                          // the field that changes now was written in a cell
    bool storeTyped(); // what is being typed in a cell; false when its field refuses it, which is then said

    void sortBy(const QString& field, Qt::SortOrder order = Qt::AscendingOrder); // empty: the table's own order

    // Columns and widths; by itself when the grid is shown and closed inside a named form.
    void restoreLayout();
    void saveLayout() const;

private:
    void giveMenu(QHeaderView* titles);
    void titleMenu(int column, const QPoint& onScreen);
    void follow();
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool event(QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool edit(const QModelIndex& cell, EditTrigger trigger, QEvent* event) override;
    void chooseColumns();
    QString settingsKey() const;

    TableModel* model_;
    FixedColumns* fixed_ = nullptr;
    QStringList chosen_;         // empty: the visible fields
    QHash<QString, int> widths_; // that the user gave, by field
    QHash<QString, ChoiceDelegate*> choices_;
    bool following_ = false, arranging_ = false, restored_ = false, stale_ = false;
};
