// The budget items lie in BPOSTER2.DBF, where reports and other programs read them. Windows want them as a table like
// any other: they are read into a register in memory, and every change of it is brought into the file as it is then.
#pragma once

#include "platform/base/Files.h"
#include "platform/registers/Table.h"

class BudgetItems {
public:
    explicit BudgetItems(Table& table); // with the definition ASSETS
    void open(const QString& path);     // throws RegisterError
    void close();
    void catchUp(); // what others have changed in the file since; throws RegisterError
    static bool create(const QString& path, QString* error = nullptr);

private:
    using Rows = std::vector<QByteArray>;
    void save();
    void take(const Rows& file); // the table becomes as the file is
    Table& table_;
    QString path_;
    Rows known_; // the file's rows when it was last read or written here, which it was as `stamp_` says
    Files::Stamp stamp_;
};
