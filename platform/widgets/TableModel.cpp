#include "platform/widgets/TableModel.h"

#include "platform/base/Text.h"
#include "platform/registers/Table.h"

#include <QGuiApplication>
#include <QPalette>
#include <QScopedValueRollback>
#include <algorithm>

void TableModel::setTable(Table* table) {
    beginResetModel();
    table_ = table;
    fields_.clear();
    sortField_ = nullptr;
    rows_.clear();
    rowOf_.clear();
    cache_.clear();
    reader_.reset();
    endResetModel();
    reload();
}

Table* TableModel::table() const {
    return table_;
}

void TableModel::setFields(std::vector<Field*> fields) {
    beginResetModel();
    fields_ = std::move(fields);
    endResetModel();
}

std::vector<qint64> TableModel::wantedRows() const {
    if (!table_ || !table_->isOpen())
        return {};
    std::vector<qint64> rows = table_->positions();
    if (sortField_) {
        const bool byNumber = !sortField_->onGetText && sortField_->definition().isNumber();
        struct Entry {
            double number;
            QString text;
            qint64 position;
        };
        std::vector<Entry> entries;
        entries.reserve(rows.size());
        for (RegisterWalk walk(*table_, RegisterWalk::Shown); walk.next();) {
            Entry entry{0, {}, walk.position()};
            if (byNumber)
                entry.number = sortField_->value(walk.record()).toDouble();
            else
                entry.text = sortField_->displayText(walk.record());
            entries.push_back(std::move(entry));
        }
        const bool falling = sortOrder_ == Qt::DescendingOrder;
        std::stable_sort(entries.begin(), entries.end(), [&](const Entry& a, const Entry& b) {
            const Entry &first = falling ? b : a, &second = falling ? a : b;
            return byNumber ? first.number < second.number : Text::compare(first.text, second.text) < 0;
        });
        rows.clear();
        for (const Entry& entry : entries)
            rows.push_back(entry.position);
    }
    return rows;
}

void TableModel::reload() {
    cache_.clear();
    const bool open = table_ && table_->isOpen();
    if (!open)
        reader_.reset();
    const bool inserting = open && table_->state() == Table::State::Insert;
    // An edited row stays where it is, also in a sorted column: only rows that come or go make a new order.
    const std::vector<qint64> now = open ? table_->positions() : std::vector<qint64>{};
    const size_t before = rows_.size() - (!rows_.empty() && rows_.back() == 0 ? 1 : 0);
    bool same = before == now.size() && (inserting == (!rows_.empty() && rows_.back() == 0));
    if (same && sortField_)
        same = std::all_of(now.begin(), now.end(), [this](qint64 position) { return rowOf(position) >= 0; });
    else if (same)
        same = std::equal(now.begin(), now.end(), rows_.begin());
    if (same) {
        if (!rows_.empty() && !fields_.empty())
            Q_EMIT dataChanged(index(0, 0), index(int(rows_.size()) - 1, int(fields_.size()) - 1));
        return;
    }
    std::vector<qint64> rows = sortField_ ? wantedRows() : now;
    beginResetModel();
    rows_ = std::move(rows);
    if (inserting)
        rows_.push_back(0);
    rowOf_.clear();
    endResetModel();
}

void TableModel::sortBy(Field* field, Qt::SortOrder order) {
    sortField_ = field;
    sortOrder_ = order;
    std::vector<qint64> rows = wantedRows();
    Q_EMIT layoutAboutToBeChanged();
    rows_ = std::move(rows);
    if (table_ && table_->state() == Table::State::Insert)
        rows_.push_back(0);
    rowOf_.clear();
    Q_EMIT layoutChanged();
}

int TableModel::rowOf(qint64 position) const {
    if (rowOf_.isEmpty() && !rows_.empty()) {
        rowOf_.reserve(qsizetype(rows_.size()));
        for (size_t row = 0; row < rows_.size(); ++row)
            rowOf_.insert(rows_[row], int(row));
    }
    return rowOf_.value(position, -1);
}

qint64 TableModel::positionAt(int row) const {
    return row >= 0 && size_t(row) < rows_.size() ? rows_[size_t(row)] : 0;
}

QByteArray TableModel::record(int row) const {
    const qint64 position = positionAt(row);
    if (!table_ || !table_->isOpen())
        return {};
    if (position == table_->position())
        return table_->record().toByteArray(); // with the half-made edit
    if (const auto known = cache_.constFind(position); known != cache_.constEnd())
        return *known;
    if (!reader_)
        reader_ = std::make_unique<RegisterWalk>(*table_);
    QByteArray bytes;
    if (reader_->goTo(position))
        bytes = reader_->record().toByteArray();
    if (cache_.size() > 500)
        cache_.clear();
    cache_.insert(position, bytes);
    return bytes;
}

int TableModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : int(rows_.size());
}

int TableModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : int(fields_.size());
}

QVariant TableModel::data(const QModelIndex& index, int role) const {
    if (!index.isValid() || size_t(index.column()) >= fields_.size())
        return {};
    const Field& field = *fields_[size_t(index.column())];
    const bool logical = field.type() == FieldType::Boolean && !field.onGetText;
    switch (role) {
    case Qt::TextAlignmentRole:
        // A code's text stands as a text does; one with a number's format still is a number.
        return int(Qt::AlignVCenter |
                   (field.definition().isNumber() && (!field.onGetText || !field.displayFormat().isEmpty())
                        ? Qt::AlignRight
                        : Qt::AlignLeft));
    case Qt::DisplayRole:
    case Qt::EditRole:
    case Qt::CheckStateRole:
    case Qt::BackgroundRole:
    case Qt::ForegroundRole:
        break;
    default:
        return {};
    }
    const QByteArray bytes = record(index.row());
    if (bytes.isEmpty())
        return {};
    if (role == Qt::CheckStateRole)
        return logical ? QVariant(field.value(bytes).toBool() ? Qt::Checked : Qt::Unchecked) : QVariant();
    if (role == Qt::BackgroundRole || role == Qt::ForegroundRole) {
        const QColor color = cellColor ? cellColor(field, bytes) : QColor();
        if (!color.isValid())
            return {};
        if (role == Qt::BackgroundRole)
            return color;
        return qGray(color.rgb()) < 110 ? QColor(Qt::white) : QColor(Qt::black);
    }
    if (logical)
        return {};
    if (role == Qt::EditRole && positionAt(index.row()) == table_->position())
        return field.editText();
    return field.displayText(bytes);
}

QVariant TableModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation == Qt::Vertical)
        return role == Qt::DisplayRole ? QVariant(section + 1) : QVariant();
    if (section < 0 || size_t(section) >= fields_.size())
        return {};
    const Field& field = *fields_[size_t(section)];
    if (role == Qt::DisplayRole) // the model's property "units" tells them by field
        return (field.displayLabel().trimmed() + u' ' + property("units").toMap().value(field.name()).toString())
            .trimmed();
    if (role == Qt::ToolTipRole)
        return field.name();
    return {};
}

bool TableModel::editableAt(const QModelIndex& index) const {
    if (!editable || !table_ || !table_->isOpen() || table_->isReadOnly())
        return false;
    const Field& field = *fields_[size_t(index.column())];
    return !field.isReadOnly() && (!canEdit || canEdit(field, record(index.row())));
}

Qt::ItemFlags TableModel::flags(const QModelIndex& index) const {
    Qt::ItemFlags flags = Qt::ItemIsSelectable | Qt::ItemIsEnabled | Qt::ItemNeverHasChildren;
    if (index.isValid() && editableAt(index)) {
        const Field& field = *fields_[size_t(index.column())];
        flags |= field.type() == FieldType::Boolean && !field.onGetText ? Qt::ItemIsUserCheckable : Qt::ItemIsEditable;
    }
    return flags;
}

bool TableModel::setData(const QModelIndex& index, const QVariant& value, int role) {
    if (!index.isValid() || !editableAt(index) || (role != Qt::EditRole && role != Qt::CheckStateRole))
        return false;
    Field& field = *fields_[size_t(index.column())];
    refusal.clear();
    const QScopedValueRollback writes(writing, true);
    try {
        if (makeCurrent)
            makeCurrent(index.row());
        if (role == Qt::EditRole && value.toString() == field.editText())
            return true;
        if (!table_->isEditing())
            table_->edit();
        if (role == Qt::CheckStateRole)
            field.setBoolean(value.toInt() == Qt::Checked);
        else
            field.setEditText(value.toString());
    } catch (const std::exception& error) {
        refusal = QString::fromUtf8(error.what());
        return false;
    }
    Q_EMIT dataChanged(this->index(index.row(), 0), this->index(index.row(), int(fields_.size()) - 1));
    return true;
}
