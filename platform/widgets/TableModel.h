// The rows of a table for TableGrid: reads a row when it is shown and keeps the last few hundred.
#pragma once

#include "platform/registers/RegisterWalk.h"
#include <QAbstractTableModel>
#include <QColor>
#include <QHash>
#include <QPointer>
#include <functional>
#include <memory>
#include <vector>

class Field;
class Table;

class TableModel : public QAbstractTableModel {
    Q_OBJECT
public:
    using QAbstractTableModel::QAbstractTableModel;

    void setTable(Table* table);
    Table* table() const;
    void setFields(std::vector<Field*> fields);
    const std::vector<Field*>& fields() const { return fields_; }

    void reload(); // rows came, went or changed
    void sortBy(Field* field, Qt::SortOrder order);
    int rowOf(qint64 position) const; // a new record has position 0; -1: not here
    qint64 positionAt(int row) const;
    QByteArray record(int row) const;
    bool editableAt(const QModelIndex& index) const;

    std::function<bool(const Field&, QByteArrayView)> canEdit;
    std::function<QColor(const Field&, QByteArrayView)> cellColor;
    bool editable = false;
    std::function<void(int row)> makeCurrent; // moves the table to a row before it is edited
    QString refusal;                          // why the last edit was not taken; the view shows it
    bool writing = false;                     // a cell is handing over what was typed

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;

private:
    std::vector<qint64> wantedRows() const;
    QPointer<Table> table_;
    std::vector<Field*> fields_;
    std::vector<qint64> rows_;
    mutable QHash<qint64, int> rowOf_;
    mutable QHash<qint64, QByteArray> cache_;
    mutable std::unique_ptr<RegisterWalk> reader_;
    Field* sortField_ = nullptr;
    Qt::SortOrder sortOrder_ = Qt::AscendingOrder;
};
