// What the map exchanges with other programs: whole objects, in metres of the grid (x east, y north). Lengths are
// millimetres on the map. Formats know nothing else of the map.
#pragma once

#include "maplib/Codes.h"
#include "maplib/geom/RivMath.h"

#include <QString>
#include <QStringList>
#include <optional>
#include <stdexcept>
#include <vector>

struct ExchangeObject {
    using Part = std::vector<PointD>;

    ObjectType type = ObjectType::Point;   // what it is drawn as
    ObjectType source = ObjectType::Point; // out: whose code it has; an area's outline is a line with an area's code
    int code = -1;                         // out. In: chooses the code itself; -1: name or attributes choose it
    QString name, second;                  // as the translation table has them; out: empty when it has none
    std::vector<Part> parts;               // pieces of a line; rings; one place
    std::vector<int> outer{0};             // of areas: which parts are outer rings, each followed by its holes
    bool gap = false;                      // a line's gap, which has a code of its own ("U")

    std::optional<PointD> towards; // a place in the direction that a point or text is turned to
    PointD label;                  // of an area
    double angle = 0;              // in: degrees counter-clockwise from east, where there is no place for it

    QString text, group;          // as it is shown, and as the register knows it
    int alignment = 1;            // 1 lower left .. 5 centre .. 9 upper right
    double height = 0, width = 0; // of the whole text
    double spread = 0;            // letter spacing, in percent of the width
    bool stretched = false;       // its letters are spread from its place to `towards`
    bool italic = false;
    QChar lineBreak; // out: the letter between the lines of the text; 0: it has one line. In: always a line feed
    Part bend;       // the line that a bent text follows

    QString font; // in: a symbol that is a letter of a font, which may find its code by it
    int letter = 0;

    QByteArray key; // the 64 bytes of its attribute record as they are; empty: none, or not asked for

    // Out: one for each column of the job. In: the fields of its record, when it has one. See `recordNames`.
    QStringList attributes;
    bool recorded = false;    // out: it has a record; else its attributes are what the others get
    bool recordNames = false; // in: the record chooses the code
    bool regroup = false;     // in: the rings may be several areas, in any order
    bool smooth = false;      // in: corners become curves
    // In: a line stands for the two beside it, so far apart (millimetres on the map), and the area between them.
    struct Strip {
        double width = 0;
        int areaCode = -1; // none
        bool keepMiddle = false;
    };
    std::optional<Strip> strip;

    // As a format writes it that has room for nothing but a number: 12; an area's outline as a line: 1012.
    int number() const { return type == ObjectType::Line && source == ObjectType::Area ? code + 1000 : code; }
    QChar letterOfCode() const { return gap ? u'U' : QChar(u"PLYTS"[int(source)]); }
    QString nameOrNumber() const { return name.isEmpty() ? QString::number(number()) : name; }
    QString nameOrCode() const { return name.isEmpty() ? QString::number(code) : name; }

    bool isTextLike() const { return type == ObjectType::Text || type == ObjectType::Symbol; }
};

// The map counts the rows of alignments from above, exchange objects from below: one as the other has it.
inline int otherRows(int alignment) {
    return alignment > 6 ? alignment - 6 : alignment <= 3 ? alignment + 6 : alignment;
}

// A file that cannot be read or written, in words for people. Its text is the run's error line.
struct ExchangeError : std::runtime_error {
    explicit ExchangeError(const QString& text) : std::runtime_error(text.toStdString()) {}
    QString text() const { return QString::fromUtf8(what()); }
};

// The file ends before its end; what came before that has been handed on. So a reader that knows how its format ends
// asks that last.
struct CutFileError : ExchangeError {
    explicit CutFileError(const QString& text = QStringLiteral("Oväntat filslut.")) : ExchangeError(text) {}
};
