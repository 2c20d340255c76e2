#include "kvstod2/calc/Legends.h"

#include "common/MapAreaCodes.h"
#include "kvstod2/calc/MapColours.h"
#include "platform/base/Format.h"
#include "platform/base/Paths.h"
#include "platform/base/Text.h"

#include <cmath>
#include <utility>
#include <vector>

namespace Legends {

namespace {

struct Entry {
    QString text; // without a colour: a heading
    std::vector<int> colours;
};

// Positions are whole millimetres, sizes have one decimal.
class Drawing {
public:
    explicit Drawing(double scale) : scale_(scale) {}

    void title(const QString& text) {
        line("%3d %3d T0F%3.1f %s", 3, 5, {3.5 * scale_, text});
        y_ = 10;
    }
    void entry(const Entry& entry) {
        line("%3d %3d T0 %3.1f %s", 3, y_ + 3.5, {2.2 * scale_, entry.text});
        double x = textWidth;
        for (int colour : entry.colours) {
            const double width = 8.3 * scale_, height = 5.3 * scale_;
            lines_ += FormatPrintf("%3d %3d Y%d %3.1f %3.1f", {at(x), at(y_), colour, width, height});
            lines_ += FormatPrintf("%3d %3d R1 %3.1f %3.1f", {at(x), at(y_), width, height});
            x += 11;
        }
        right_ = std::max(right_, x);
        y_ += 7;
    }
    // Around what has come since the last one. What follows has a frame of its own below it: where the legend's place
    // has no room for that, the rest stands as it did.
    void frame() {
        lines_ +=
            FormatPrintf("%3d %3.1f R2 %3.1f %3.1f", {0, top_ * scale_, right_ * scale_, (y_ + 1 - top_) * scale_});
        top_ = y_ + 1;
        y_ += 2;
    }
    bool save(const QString& path, QString* error) {
        QStringList all;
        // The placement, if the user has given the legend one; without it the first line is empty.
        const Text::Lines old = Text::readLines(path);
        const QString first = old.ok && !old.lines.isEmpty() ? old.lines.first() : QString();
        all += Text::startsWithText(first, u"Placering=") ? first : QString();
        all += lines_;
        return Text::writeLines(path, all, Text::CodePage::Ansi1252, error);
    }

private:
    static constexpr double textWidth = 45;
    int at(double millimetres) const { return int(std::lround(millimetres * scale_)); }
    void line(const char* format, double x, double y, std::pair<double, QString> text) {
        lines_ += FormatPrintf(QString::fromUtf8(format), {at(x), at(y), text.first, text.second});
    }
    double scale_, y_ = 5, top_ = 0, right_ = textWidth;
    QStringList lines_;
};

QString patternName(int meaning) {
    switch (meaning) {
    case MapAreaCodes::nobleBroadleaves:
        return QStringLiteral("Ädellövskog");
    case MapAreaCodes::careProduction:
        return QStringLiteral("Förstärkt hänsyn");
    case MapAreaCodes::careManaged:
        return QStringLiteral("Naturvård med skötsel");
    case MapAreaCodes::careUntouched:
        return QStringLiteral("Naturvård orörd");
    case MapAreaCodes::keyHabitat:
        return QStringLiteral("Nyckelbiotop");
    case MapAreaCodes::layerOver:
        return QStringLiteral("Överståndare");
    case MapAreaCodes::layerUnder:
        return QStringLiteral("Underbestånd");
    default:
        return QString::number(meaning);
    }
}

bool write(const QString& folder, const QString& name, double scale, const QString& title,
           const std::vector<Entry>& entries, const Patterns& patterns, QString* error) {
    Drawing drawing(scale);
    drawing.title(title);
    for (const Entry& entry : entries)
        drawing.entry(entry);
    drawing.frame();
    for (const auto& [meaning, code] : patterns)
        drawing.entry({patternName(meaning), {code}});
    if (!patterns.empty())
        drawing.frame();
    return drawing.save(Paths::join(folder, name), error);
}

QString measureName(int colour) {
    const int kind = (colour - MapAreaCodes::measure(0)) / 3;
    return kind >= 0 && kind < MapAreaCodes::measureKinds ? QString::fromUtf8(MapAreaCodes::measureKindName[kind])
                                                          : QString::number(colour);
}

} // namespace

double scale(int size) {
    return size >= 0 && size <= 3 ? 0.6 + 0.2 * size : size == 4 || size == 5 ? 1.5 : 1.0;
}

bool writeLandUse(const QString& folder, double scale, const std::set<int>& colours, const Patterns& patterns,
                  const StandCalculation::Context& context, QString* error) {
    std::vector<Entry> entries;
    for (int colour : colours)
        entries.push_back({MapColours::landUseName(colour, context), {colour}});
    return write(folder, QStringLiteral("AGOSLAG.LEG"), scale, QStringLiteral("Skogsmark"), entries, patterns, error);
}

bool writeMeasures(const QString& folder, double scale, const std::set<int>& colours, const Patterns& patterns,
                   QString* error) {
    std::vector<Entry> entries;
    for (int colour : colours)
        entries.push_back({measureName(colour), {colour}});
    return write(folder, QStringLiteral("ATGARD.LEG"), scale, QStringLiteral("Åtgärder"), entries, patterns, error);
}

bool writeBudget(const QString& folder, double scale, const std::set<int>& colours, const Patterns& patterns,
                 bool byYear, QString* error) {
    std::vector<Entry> entries;
    if (byYear && !colours.empty())
        entries.push_back({QStringLiteral("År 1-3, 4-7, 8-"), {}});
    for (int colour : colours) {
        if (byYear)
            entries.push_back({measureName(colour), {colour + 1, colour, colour - 1}});
        else // periods 1 to 3 all are early ones to the map
            entries.push_back({measureName(colour), {colour + 1}});
    }
    return write(folder, QStringLiteral("BUDGET.LEG"), scale, QStringLiteral("Budget"), entries, patterns, error);
}

} // namespace Legends
