// A report file (*.rpt) as a tree. People read and change these files, so every fault is told with its line.
//
//     <report title="Beståndslista" landscape="yes">
//       <table n="0" name="AVD"/>                                 the rows; number 0 comes first
//       <table n="1" name="OMNUMRERING" join="AVD" fields="10"/>  joined by the first ten fields of both, or by pairs:
//                                                                 fields="LANKOD=COUNTYKOD". A row without a partner
//                                                                 stays. Without join: the first row that fits `if`
//       <sort by="AVD.SKIFTE"/>
//       <formula name="FASTYEAR">0</formula>                      the program may set it to another value of its kind
//       <section n="9" kind="detail" line="yes">
//         <cell w="18" head="Bestånd" bold="yes">BESTÅND</cell>   a formula; a bare field prints as windows show it
//         <cell w="11" head="Areal" unit="ha" align="right" sum="yes">AVD.AREAL</cell>
//       </section>
//       <section kind="foot" sums="Summa"/>                       what stands in columns with sum="yes" added up
//     </report>
//
// Sections come in the order of the file within their kind: `pagehead` and `pagefoot` on every page, `head` once,
// `group` and `groupfoot` where the field `by` changes, `detail` for each row, `foot` below them, `empty` in place of
// them all when there are no rows, `end` last of all. What a section's `if` hides counts in no sum. Where a table goes
// on on the next page, its column heads and the names of its groups stand there again. Places and sizes are
// millimetres; a cell without x stands beside the one before.
//
// Beside cells there are <text> (words as they stand), <line>, <box>, <picture>, <chart>, <richtext> (formatted texts),
// <keep name="X"> (gives the formula X a value for what stands further down) and <subreport>, a report in a report:
// written inside it, or in a file of its own, so that several can share it. It sees the tables around it, and a table
// joined to one of those shows the rows of the row being printed.
#pragma once

#include <QStringList>
#include <memory>
#include <stdexcept>
#include <vector>

class ReportError : public std::runtime_error {
public:
    ReportError(const QString& text, int line) : std::runtime_error(text.toStdString()), line(line) {}
    QString text() const { return QString::fromUtf8(what()); }
    int line;          // 0: not known
    QString file = {}; // empty: the report's own
};

struct ReportFormula {
    QString text; // empty: none
    int line = 0;
};

struct ReportTree;

struct ReportElement {
    enum Kind { Cell, Text, Line, Box, Picture, ChartBox, RichTextBox, Subreport, Keep } kind = Cell;
    int line = 0;
    ReportFormula formula, condition;
    QString words; // of a text; a picture's or kept value's name
    double x = 0, y = 0, w = 0, h = 0;
    Qt::Alignment align = Qt::AlignLeft;
    double size = 8.5; // points
    bool bold = false, italic = false, grey = false, wrap = false;
    int decimals = -1; // -1: as the field has them
    bool zero = false; // zeros are printed, too
    QString head, unit;
    ReportFormula sum;   // what stands in a row of sums
    ReportFormula shown; // of a column: asked once a report, for its head and sums, too

    struct Series {
        QString title;
        unsigned colour = 0;
        ReportFormula value;
    };
    std::vector<Series> series; // of a chart, whose formula is the label
    bool lying = false;         // its bars lie, for long labels

    int number = 0; // a subreport's
    std::unique_ptr<ReportTree> report;
};

struct ReportSection {
    enum Kind { PageHead, Head, Group, Detail, GroupFoot, Foot, Empty, End, PageFoot } kind = Detail;
    int number = -1; // -1: nobody asks for it
    int line = 0;
    QString by;   // of groups: TABLE.FIELD
    int part = 0; // of the field's text that counts: 4 groups dates by their years; 0: all of it
    ReportFormula condition;
    QString sums;          // the label of a row of sums
    bool hairline = false; // below it
    bool newPage = false;  // begins one
    bool apart = false;    // may stand on another page than the section before
    bool heads = true;     // column heads above the first row
    double space = 0, h = 0;
    QString fill; // #rrggbb
    std::vector<ReportElement> elements;
};

struct ReportTable {
    int number = 0;
    int line = 0;
    QString name, join;
    int fields = 0;                                 // the first so many of both
    std::vector<std::pair<QString, QString>> pairs; // the joined table's field, this one's
    ReportFormula condition;
};

struct ReportTree {
    QString title;
    bool landscape = false;
    std::vector<ReportTable> tables; // by their numbers
    struct Sort {
        QString by;
        bool descending = false;
        int line = 0;
    };
    std::vector<Sort> sorts;
    struct Named {
        QString name;
        ReportFormula value;
    };
    std::vector<Named> formulas;
    std::vector<ReportSection> sections;
};

// Throws ReportError.
std::unique_ptr<ReportTree> readReport(const QString& path);
