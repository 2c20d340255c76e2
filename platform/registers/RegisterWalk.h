// Looks at a register's stored records without moving the table or cursor that is on it and without posting an edit.
//
//     RegisterWalk walk(tableAVD, RegisterWalk::Shown);
//     while (walk.next())
//         total += walk.row<Avd>().AREAL;
//
// A walk ends only at the end: a lock or a damaged file throws RegisterError.
#pragma once

#include "platform/registers/RecordManager.h"
#include <functional>
#include <limits>
#include <optional>

class Table;

class RegisterWalk {
public:
    enum Rows { All, Shown };                                   // Shown: through the table's filter and master
    explicit RegisterWalk(const Table& table, Rows rows = All); // in the table's order
    explicit RegisterWalk(const Register& reg, int key = 0);    // an open one
    // Whoever can do without the file asks isOpen() first; else the first step throws.
    RegisterWalk(const QString& path, const RecordDefinition& definition, int key = 0);

    bool isOpen() const { return register_.isOpen(); }
    bool next();     // the first row at first; false at the end
    bool previous(); // the last row at first
    void restart() { started_ = false; }
    bool goTo(qint64 position); // walks on from there
    // The first row whose key begins with these values.
    bool find(const QVariantList& keyValues);

    qint64 position() const { return register_.position(); }
    QByteArrayView record() const { return register_.record(); }
    template <class Row> const Row& row() const { return register_.row<Row>(); }

private:
    bool move(bool forward);
    bool arrive(RegisterStatus status);
    Register register_;
    std::function<bool(QByteArrayView)> accept_;
    int key_;
    bool started_ = false;
    static constexpr qint64 notAll = std::numeric_limits<qint64>::min() / 2;
    qint64 seen_ = notAll; // rows since the first one
    quint64 state_ = 0;    // of the register then
    bool all_ = true, forward_ = true;
    std::optional<RegisterError> refused_; // by a file that cannot be opened
};
