// The budget items lie in BPOSTER2.DBF, where reports and other programs read them. Windows want them as a table like
// any other: they are read into a register of the program's own, and every change of it writes the file anew.
#pragma once

#include "platform/registers/Table.h"

#include <QTemporaryDir>

class BudgetItems {
public:
    explicit BudgetItems(Table& table); // with the definition ASSETS
    void open(const QString& path);     // throws RegisterError
    void close();
    static bool create(const QString& path, QString* error = nullptr);

private:
    void save();
    Table& table_;
    QTemporaryDir folder_;
    QString path_;
};
