// The rows of a report: its first table, joined with the others, selected and sorted. Records are read when they are
// printed and never kept, so ten thousand rows take little more room than a hundred.
#pragma once

#include "platform/registers/RecordManager.h"
#include "platform/registers/Table.h"

#include <functional>
#include <optional>
#include <vector>

// One table of a report: its file and the record that is being printed.
class Source {
public:
    // `read` may change a record before anybody sees it.
    Source(int number, const QString& name, const RecordDefinition& definition, std::function<void(QByteArray&)> read);

    const int number;
    const QString name;
    Table table;       // never open: its fields know how values are shown
    QByteArray record; // the current one, or a blank one

    void open(const QString& path); // a missing file has no rows; throws RegisterError for one that can't be read
    void open(std::vector<QByteArray> records);
    void close();

    // In the order of the register's first key.
    bool first();
    bool next();
    qint64 position() const { return position_; }
    void goTo(qint64 position); // 0: a blank record

private:
    bool take(RegisterStatus status);
    const std::function<void(QByteArray&)> read_;
    bool readDbase(const QString& path);
    Register register_;
    std::vector<QByteArray> loaded_; // of no register; their positions begin with 1
    bool isLoaded_ = false;
    qint64 position_ = 0;
    QByteArray blank_;
};

class Rows {
public:
    struct Join {
        Source* with = nullptr;                                    // null: the first row that fits
        std::vector<std::pair<const Field*, const Field*>> fields; // its field, this table's
        std::function<bool()> accepts;                             // of this table's own records; may be empty
    };
    struct Sort {
        const Source* source;
        const Field* field;
        bool descending;
    };

    // Tables in their order; a join leads to a table before it or outside. Sources live as long as this.
    void add(Source& source, Join join) { tables_.push_back({&source, std::move(join), {}, false}); }
    void forget(); // what was read of the registers

    // Finds the rows anew. `goOn` is asked for each; false stops it.
    bool find(const std::function<bool()>& accepts, const std::vector<Sort>& sorting,
              const std::function<bool()>& goOn);
    size_t count() const { return tables_.empty() ? 0 : found_.size() / tables_.size(); }
    void show(size_t row); // makes its records current
    void showNone();       // blank ones, but for tables that are not joined row by row

private:
    struct Joined {
        Source* source;
        Join join;
        std::vector<std::pair<size_t, qint64>> index; // hashes of the joined values, positions
        bool indexed;
    };
    void makeIndex(Joined& table);
    void showOnly(Joined& table);
    bool fits(const Joined& table) const;
    template <class Take> bool each(size_t table, const Take& take);

    std::vector<Joined> tables_;
    std::vector<qint64> found_; // positions, a table after the other
};
