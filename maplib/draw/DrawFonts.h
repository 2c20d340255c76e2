// The one place of the drawing layer that knows font files. Letters are outlines, measured and drawn without hinting,
// so that a text is equally long at every scale and angle. Lengths are fractions of the em.
#pragma once

#include <QByteArray>
#include <QPainterPath>
#include <QString>
#include <QTransform>

namespace DrawFonts {

// The em of a text whose height is given as map texts count it, and the height of its cell.
constexpr double emOfHeight = 1.333, cellOfHeight = 1.47;

struct Face {
    QString family;
    bool italic = false, bold = false;
    friend bool operator==(const Face&, const Face&) = default;
};

double width(const Face& face, const QString& text);
// The text's outlines at `em`, with its base line starting at (0, 0), y downward.
QPainterPath outline(const Face& face, const QString& text, double em);
// For the bitmap: the same at its place, made of short lines; with a pen also what a round pen of that width covers
// along the outlines. Each letter is made once for a size and a pen, and kept.
QPainterPath shape(const Face& face, const QString& text, double em, double pen, const QTransform& place);
double descent(const Face& face);

// False when the machine lacks the family and another one stands in for it.
bool available(const QString& family);
struct CharacterRange {
    int first = 0, last = 0;
};
CharacterRange characters(const QString& family);
// The font's name as PostScript knows it, empty when its file does not say.
QString postScriptName(const Face& face);

} // namespace DrawFonts
