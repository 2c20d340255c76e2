#include "install/Builder.h"

#include "platform/base/Files.h"
#include "platform/base/Text.h"

#include <QFile>
#include <QMap>
#include <QRawFont>
#include <QStandardPaths>
#include <cmath>

namespace {

constexpr double unit = 20;              // stroke-font units a unit of the source font
constexpr int capitalHeight = 21;        // of the source font
constexpr double capitalOfHeight = 0.95; // capital letters are so much of a text's height, as the font files draw them
constexpr int widthReference = 1000;

// From a package of the system: see packages.txt.
QString dataFile(const QString& name) {
    const QString path = QStandardPaths::locate(QStandardPaths::GenericDataLocation, name);
    if (path.isEmpty())
        throw BuildError(name + QStringLiteral(" is missing; scripts/packages installs it"));
    return path;
}

QByteArray readFile(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw BuildError(path + QStringLiteral(": ") + file.errorString());
    return file.readAll();
}

// x from the letter's left edge, y from the base line downward.
struct Glyph {
    double width = 0;
    std::vector<Stroke> strokes;

    double top() const {
        double y = 0;
        for (const Stroke& stroke : strokes)
            for (const auto& point : stroke.points)
                y = std::min(y, point[1]);
        return y;
    }
    void add(const Glyph& other, double scale, double dx, double dy) {
        for (Stroke stroke : other.strokes) {
            for (auto& point : stroke.points)
                point = {point[0] * scale + dx, point[1] * scale + dy};
            strokes.push_back(std::move(stroke));
        }
    }
};
using Glyphs = QMap<QChar, Glyph>;

// One letter a line from the blank on: five characters, three for the number of pairs, then pairs of letters, each a
// number counted from 'R'. The first pair is the left and right edge; " R" lifts the pen.
Glyphs readStrokeFont(const QString& path) {
    constexpr int baseLine = 9;
    Glyphs glyphs;
    char16_t letter = u' ';
    for (const QByteArray& line : readFile(path).split('\n')) {
        if (line.size() < 10)
            continue;
        const int left = line[8] - 'R', right = line[9] - 'R';
        Glyph glyph{double(right - left), {}};
        bool pen = false;
        for (qsizetype i = 10; i + 1 < line.size(); i += 2) {
            if (line[i] == ' ' && line[i + 1] == 'R') {
                pen = false;
                continue;
            }
            if (!pen)
                glyph.strokes.push_back({Stroke::Line, {}});
            glyph.strokes.back().points.push_back({double(line[i] - 'R' - left), double(line[i + 1] - 'R' - baseLine)});
            pen = true;
        }
        glyphs[QChar(letter++)] = glyph;
    }
    return glyphs;
}

void compose(const QStringList& lines, Glyphs& glyphs) {
    Glyphs marks;
    for (const QString& line : lines) {
        const QStringList words = line.split(u' ', Qt::SkipEmptyParts);
        if (words[0] == u"märke") {
            marks[words[1][0]] = {0, readStrokes(words.sliced(2).join(u' '))};
            continue;
        }
        if (words[0] == u"tecken") {
            glyphs[words[1][0]] = {words[2].toDouble(), readStrokes(words.sliced(3).join(u' '))};
            continue;
        }
        Glyph glyph;
        for (QString word : words.sliced(1)) {
            const bool over = word.size() > 1 && word[0] == u'&';
            if (over)
                word.remove(0, 1);
            const QChar part = word[0];
            if (over && marks.contains(part) && word.size() == 1) {
                const bool below = marks[part].top() >= 0;
                glyph.add(marks[part], 1, glyph.width / 2, below ? 0 : glyph.top() - 1);
                continue;
            }
            if (!glyphs.contains(part))
                throw BuildError(line + QStringLiteral(": unknown part ") + part);
            const QStringList place = word.sliced(1).section(u'@', 1).split(u',');
            const QString factor = word.sliced(1).section(u'@', 0, 0);
            const double scale = factor.startsWith(u'*') ? factor.sliced(1).toDouble() : 1;
            const double dx = place.value(0).toDouble(), dy = place.value(1).toDouble();
            const Glyph source = glyphs[part];
            const double width = source.width * scale;
            if (over) {
                // Centred on the letter's height too: bars and small letters lie in its middle.
                const double middle = (glyph.top() - source.top() * scale) / 2;
                glyph.add(source, scale, (glyph.width - width) / 2 + dx, (source.top() < -15 ? middle : 0) + dy);
            } else {
                glyph.add(source, scale, glyph.width + dx, dy);
                glyph.width += width + dx;
            }
        }
        glyphs[words[0][0]] = glyph;
    }
}

QByteArray strokeFont(const Glyphs& glyphs) {
    ByteWriter out;
    const auto node = [&](int command, double x, double y) {
        const int v = int(std::lround(x * unit)), value = command * 1000 + std::min(std::abs(v), 999);
        out.i16(v < 0 ? -value : value);
        out.i16(int(std::lround(y * unit)));
    };
    for (int code = 0; code < 256; ++code) {
        const QChar letter = Text::decode(QByteArray(1, char(code)))[0];
        if (code == 0) {
            out.i16(int(std::lround(capitalHeight * unit / capitalOfHeight))); // the reference height
            out.i16(0);
        } else if (const auto glyph = glyphs.find(letter); glyph != glyphs.end()) {
            for (const Stroke& stroke : glyph->strokes)
                for (std::size_t i = 0; i < stroke.points.size(); ++i)
                    node(i == 0 ? 1 : 0, stroke.points[i][0], stroke.points[i][1]);
            node(1, glyph->width, 0); // where the next letter begins
        }
        out.i16(-32767);
    }
    return out.data();
}

// Each with the fonts of the same letter widths that every PostScript printer has: plots name those.
struct FontFiles {
    const char *name, *file;
    const char* printer[4]; // in the order of the styles
};
constexpr FontFiles fontFiles[]{
    {"Liberation Sans",
     "LiberationSans",
     {"Helvetica", "Helvetica-Oblique", "Helvetica-Bold", "Helvetica-BoldOblique"}},
    {"Liberation Serif", "LiberationSerif", {"Times-Roman", "Times-Italic", "Times-Bold", "Times-BoldItalic"}},
    {"Liberation Sans Narrow",
     "LiberationSansNarrow",
     {"Helvetica-Narrow", "Helvetica-Narrow-Oblique", "Helvetica-Narrow-Bold", "Helvetica-Narrow-BoldOblique"}},
    {"Liberation Mono", "LiberationMono", {"Courier", "Courier-Oblique", "Courier-Bold", "Courier-BoldOblique"}}};
constexpr const char* styles[]{"Regular", "Italic", "Bold", "BoldItalic"};

// Widths are fractions of the text height, as the drawing layer sets letters: the em is 4/3 of it.
QByteArray letterWidths(const Place& place) {
    constexpr double emOfHeight = 1.333;
    constexpr int fontCount = 10, headLength = 16, fontLength = 2246, faceLength = 40;
    ByteWriter out;
    out.i16(1);
    for (int font = 0; font < fontCount; ++font) {
        const qsizetype begin = out.data().size();
        out.zeros(headLength);
        for (int style = 0; style < int(std::size(styles)); ++style) {
            const bool exists = font < int(std::size(fontFiles));
            const QString face =
                exists ? QStringLiteral("%1-%2").arg(QLatin1String(fontFiles[font].file), QLatin1String(styles[style]))
                       : QString();
            QByteArray name = exists ? fontFiles[font].printer[style] : "";
            name.resize(faceLength, '\0');
            out.bytes(name);
            out.u8(0);
            QRawFont raw;
            if (exists) {
                raw = QRawFont(place.to(QStringLiteral("fonts/%1.ttf").arg(face)), 2048, QFont::PreferNoHinting);
                if (!raw.isValid())
                    throw BuildError(face + QStringLiteral(" cannot be read"));
            }
            out.i16(exists ? widthReference : 0);
            for (int code = 1; code < 256; ++code) {
                double advance = 0;
                if (exists && code >= 32) {
                    const auto glyphs = raw.glyphIndexesForString(Text::decode(QByteArray(1, char(code))));
                    advance = raw.advancesForGlyphIndexes(glyphs).value(0).x() / 2048;
                }
                out.i16(int(std::lround(advance * emOfHeight * widthReference)));
            }
        }
        out.zeros(begin + fontLength - out.data().size());
    }
    for (int font = 0; font < fontCount; ++font) {
        const QByteArray name = font < int(std::size(fontFiles)) ? fontFiles[font].name : "";
        out.u8(int(name.size()));
        out.bytes(name);
    }
    return out.data();
}

} // namespace

void Steps::fonts(const Place& place) {
    for (const FontFiles& font : fontFiles)
        for (const char* style : styles) {
            const QString name = QStringLiteral("%1-%2.ttf").arg(QLatin1String(font.file), QLatin1String(style));
            place.save(QStringLiteral("fonts/") + name,
                       readFile(dataFile(QStringLiteral("fonts/truetype/liberation/") + name)));
        }
    place.save(QStringLiteral("fonts/LIBERATION.txt"),
               readFile(dataFile(QStringLiteral("doc/fonts-liberation/copyright"))));
    place.save(QStringLiteral("RITVY.UBE/BOKSTBR2.TAB"), letterWidths(place));

    Glyphs glyphs = readStrokeFont(dataFile(QStringLiteral("hershey-fonts/futural.jhf")));
    compose(place.lines(QStringLiteral("fonts/latin1.txt")), glyphs);
    place.save(QStringLiteral("RITVY.UBE/TEXTFON2.DAT"), strokeFont(glyphs));
}
