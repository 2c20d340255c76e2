// What the legends window lists, taken from the open map and the property's folder. No widgets.
#pragma once

#include "maplib/geom/Node.h"

#include <QStringList>
#include <optional>
#include <set>
#include <vector>

struct NamedSheet;

namespace LegendLists {

struct File {
    QString path;
    std::optional<Box> placement;
    QString size() const;   // "60 * 141", mm
    QString corner() const; // "1452.430    6346.430", km east and north
};
std::vector<File> files(const QString& folder); // *.LEG

// A text whose register text names what it shows: "%Kommun%Kommun:".
struct ControlText {
    QString code, caption, text; // "%Kommun%", "Kommun:", "Vetlanda"
    Node anchor;
};
// By their first letter, then from north to south. A code without its closing "%" gets one, in the map too.
std::vector<ControlText> controlTexts();

struct Found {
    Node anchor;
    Box box;
};
enum class Search { RegisterText, MapText };
std::vector<Found> find(Search where, const QString& text);

// The numbers of all symbols on these sheets, ascending. The open sheet counts as it is now. Throws FileError.
std::set<int> symbolNumbers(const std::vector<NamedSheet>& sheets);

} // namespace LegendLists
