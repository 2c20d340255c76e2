// The stands' figures as columns of a file: which fields are exported, under what titles, and each value as text.
#pragma once

#include "plan/data/property/PlanSession.h"

#include <vector>

struct TextFormat {
    QChar field = u';', text = u'"'; // a null `text`: texts stand bare
    QByteArray record = "\r\n";
    bool oem = false;     // texts in code page 850
    bool numbers = false; // codes as their numbers
};

struct StandColumn {
    const Field* field = nullptr; // null: computed
    QString source, title;        // the register's name, or "*PRI1" and its kin
    bool code = false;            // its number stands for a text
    int width = 20;               // characters, after measure()
    bool isNumber(const TextFormat& format) const;
};

class StandColumns {
public:
    // Those that the field catalogue marks for export, in the register's order.
    static StandColumns chosen(TDataModule1& plan, bool fieldNames);
    // Those that a file of lines "FIELD=Target name" names, in its order. Throws FileError when it can't be read.
    static StandColumns mapped(TDataModule1& plan, const QString& path);

    const std::vector<StandColumn>& all() const { return columns_; }
    const QStringList& unknown() const { return unknown_; } // fields of the file that the register lacks
    void drop(const QStringList& fields);
    void measure(); // as wide as the longest value, and never narrower than the field is shown
    // A value as it stands in the file, texts between their marks.
    QByteArray value(const StandColumn& column, QByteArrayView record, const TextFormat& format) const;
    static QByteArray quoted(const QString& text, const TextFormat& format);

private:
    explicit StandColumns(TDataModule1& plan) : plan_(&plan) {}
    QString computed(const StandColumn& column, QByteArrayView record) const;
    TDataModule1* plan_;
    std::vector<StandColumn> columns_;
    QStringList unknown_;
};
