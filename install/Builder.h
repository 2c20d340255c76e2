// Makes an installation, the program folder and the sample's project folder in one, from the readable sources in this
// room. One step makes one thing; the table in Steps.cpp lists them in order. A step reads from Place::source, writes
// to Place::target, which is empty before the first, and throws BuildError when it cannot. The same sources always give
// the same bytes. platform/base/Delivery.h brings the result to where it is used.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <array>
#include <stdexcept>
#include <vector>

struct BuildError : std::runtime_error {
    explicit BuildError(const QString& text) : std::runtime_error(text.toStdString()) {}
};

struct Place {
    QString source; // the folder of this room
    QString target; // the new installation

    QString from(const QString& name) const { return source + u'/' + name; }
    QString to(const QString& name) const { return target + u'/' + name; }

    QString property() const;                     // the sample property's name, which is its folder's
    QStringList lines(const QString& name) const; // of a source in UTF-8, without comments (";") and empty lines
    void save(const QString& name, QByteArrayView bytes) const; // makes its folder
};

struct Step {
    const char* makes;
    void (*run)(const Place&);
};
extern const std::vector<Step> steps;

namespace Steps {
void files(const Place& place);          // files/: text files of the program folder, to code page 1252
void fonts(const Place& place);          // fonts/: stroke letters, letter widths, font files
void symbols(const Place& place);        // symbology/symboler.txt: the symbol library
void symbology(const Place& place);      // symbology/skog.txt
void exchangeTables(const Place& place); // code translation files, from the symbology
void definitions(const Place& place);    // RIVDEF.DAT
void maps(const Place& place);           // sample/: the map of the sample property, the template of new maps
void registers(const Place& place);      // registers/: code registers, lists, nature values
void reports(const Place& place);        // rapskriv/reports/, logos/: what the report printer reads
void property(const Place& place);       // sample/: the sample property's registers, calculated
void valuation(const Place& place);      // registers/, sample/: templates, price lists, the sample property's values
} // namespace Steps

// "M 0,0 L 10,5 20,0 O 0,0,8": strokes of symbols and letters, as their sources write them. Circles become lines.
struct Stroke {
    enum Kind { Line, Dot, Fill, Hole };
    Kind kind;
    std::vector<std::array<double, 2>> points;
};
std::vector<Stroke> readStrokes(const QString& text);
