// One report over registers: laid out once into pages, which a preview, a printer and a PDF paint alike. What a report
// file holds tells ReportFile.h. Tables, sections and subreports go by the numbers that the file gives them.
#pragma once

#include "platform/expression/Expression.h"

#include <QByteArray>
#include <QImage>
#include <QSizeF>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

class LongRun;
class QPainter;
class Table;
struct RecordDefinition;

// A value for formulas that a function gives at each reading.
Expression reportValue(ExpressionType type, std::function<QVariant()> value);

// What the engine asks of its program: it knows no forestry.
class ReportHost {
public:
    // The current record of a table of the report, blank where there is none; null when it has no such table. The bytes
    // stay where they are and change from row to row.
    using RecordOf = std::function<const QByteArray*(const QString& table)>;

    virtual ~ReportHost() = default;
    virtual const RecordDefinition* definition(const QString& table) const = 0;       // null: unknown
    virtual void prepare(Table& table) = 0;                                           // codes as texts
    virtual void asPrinted(const QString& /*table*/, QByteArray& /*record*/) const {} // may change what was read
    // A word that formulas may use, in upper case; null when there is none. Parameters may be taken.
    virtual Expression word(const QString& name, TParameterList* parameters, const RecordOf& record) = 0;
    virtual QImage picture(const QString& name, const QSizeF& millimetres) = 0; // null: nothing is drawn
    virtual QString registerFile(const QString& table) const = 0;               // of tables that nobody locates
    // The records of a file that is neither a register nor *.dbf; nothing: the engine reads it.
    virtual std::optional<std::vector<QByteArray>> records(const QString& file) const = 0;
};

class PrintJob {
public:
    // Null after an error, which names the file and, where there is one, the line. The host outlives the job.
    static std::unique_ptr<PrintJob> open(const QString& reportFile, ReportHost& host, QString* error);
    virtual ~PrintJob() = default;

    // All of these before layOut(). False: the report has no such thing.
    virtual bool locate(int table, const QString& registerFile) = 0; // a register or *.dbf; a missing file is empty
    virtual bool select(const QString& condition) = 0;               // {FAST.YEAR} = 2024 and {AVD.MALKLASS} in 3 to 4
    virtual QString selection() const = 0;
    virtual bool setFormula(const QString& name, const QVariant& value) = 0;
    virtual bool showSection(int number, bool visible) = 0;
    virtual PrintJob* subreport(int section, int number) = 0; // null when there is none
    virtual void setTitle(const QString& title) = 0;
    virtual QString title() const = 0;
    virtual void setLandscape(bool landscape) = 0; // at first as the file says
    virtual bool isLandscape() const = 0;
    virtual QStringList sortFields() const = 0;              // as people call them
    virtual void sortBy(int field, Qt::SortOrder order) = 0; // becomes the first; the others follow

    // The number of pages, at least one; 0 when the user has stopped it. Throws RegisterError.
    virtual int layOut(LongRun& run) = 0;
    virtual int pages() const = 0;
    // The whole page, A4, in hundredths of a millimetre from its upper left corner: the painter is scaled by the
    // caller.
    virtual void paint(QPainter& painter, int page) const = 0;
    virtual QString text(int page) const = 0; // the page as plain text, columns under one another
};
