// What a report's formulas mean: the language of platform/expression with the fields of its tables (AVD.ALDER), the
// formulas that the file names, the program's own words, and
//
//     SUMMA(x)  MEDEL(x)  ANTAL        over the rows of a group, in its foot; over all rows in the report's foot
//     TEXT(AVD.MALKLASS)               a code as its window shows it; in formulas a code is its number
//     FORMAT(x; 1)                     a number with so many decimals
//     SIDA  SIDOR  TITEL  DATUM        page, pages, the report's title, today
//     GRUPPERAT                        the rows stand in the groups that the file names, not in another order
#pragma once

#include "platform/report/PrintJob.h"
#include "platform/report/ReportFile.h"
#include "platform/report/Rows.h"

#include <deque>

// Grows with each row of its group.
struct Aggregate {
    Expression what;                   // null: the rows are counted
    const ReportSection* of = nullptr; // what it does not print adds nothing; null: any of a row's sections
    bool mean = false;
    double sum = 0;
    qint64 count = 0;
    void add();
    void reset() { sum = 0, count = 0; }
    double value() const { return mean ? (count ? sum / double(count) : 0) : what ? sum : double(count); }
};
using Aggregates = std::vector<std::unique_ptr<Aggregate>>;

struct PageWords { // of the whole report
    QString title;
    int page = 1, pages = 1;
};

// A number as paper shows it: a blank between thousands, decimal comma.
QString printedNumber(double value, int decimals);

// A formula ready to be printed.
class Compiled {
public:
    Expression expression; // null: there is none
    const Source* source = nullptr;
    const Field* field = nullptr; // when the formula is nothing but a field
    int decimals = 0;             // the most that any of its fields has
    int line = 0;

    void add(Compiled&& other); // becomes the sum of both
    // What can't be computed, such as a share of nothing, is an empty text and 0.
    QString text(int decimals, bool zeros) const;
    double number() const;
    bool holds() const; // true without a formula
};

class Scope {
public:
    Scope(ReportHost& host, Scope* outer, PageWords& words) : host_(host), outer_(outer), words_(words) {}

    Source& addTable(const ReportTable& table); // throws ReportError
    Source* source(const QString& table) const;
    Source* own(int number) const;
    // "AVD.ALDER"; throws ReportError.
    std::pair<const Source*, const Field*> field(const QString& name, int line) const;

    void define(const QString& name, const ReportFormula& value);
    bool set(const QString& name, const QVariant& value);  // it keeps the kind that it was defined with
    bool keep(const QString& name, const QVariant& value); // the same, also in the reports around this one

    // Throws ReportError. `sums` takes the aggregates; without it there can be none.
    Compiled compile(const ReportFormula& formula, Aggregates* sums = nullptr) const;

    const std::vector<std::unique_ptr<Source>>& tables() const { return tables_; }
    bool grouped = true;

private:
    struct Named {
        QString name;
        ExpressionType type;
        QVariant value;
    };
    Expression resolve(const QString& name, TParameterList* parameters, Aggregates* sums, Compiled& made) const;
    const Named* named(const QString& name) const;

    ReportHost& host_;
    Scope* outer_;
    PageWords& words_;
    std::vector<std::unique_ptr<Source>> tables_;
    std::deque<Named> named_; // formulas point into it
};
