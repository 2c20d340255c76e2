#include "install/Builder.h"

#include "platform/base/Files.h"
#include "platform/base/Text.h"

#include <QMap>
#include <cmath>

namespace {

constexpr int endOfLine = -32767, endOfHoles = -32766, endOfAreas = -32765;
constexpr int recordLength = 108, partLength = 26, nameLength = 12;

struct Symbol {
    QString name;
    int width, height;
    float pen;
    std::vector<Stroke> strokes;
};

void writeNodes(ByteWriter& out, const Stroke& stroke) {
    for (const auto& point : stroke.points)
        for (const double value : point)
            out.i16(int(std::lround(value)));
    out.i16(endOfLine);
}

// A symbol has three parts of areas, lines and dots; these use the first.
void write(ByteWriter& out, const Symbol& symbol) {
    out.i16(recordLength);
    QByteArray name = Text::encode(symbol.name, Text::CodePage::Oem850);
    name.resize(nameLength, '\0');
    out.bytes(name);
    for (int part = 0; part < 3; ++part) {
        out.zeros(12);
        out.f32(symbol.pen);
        out.u8(1);
        out.u8(1);
        out.zeros(partLength - 18);
    }
    out.zeros(4);
    out.i16(symbol.width);
    out.i16(symbol.height);
    out.zeros(10);

    for (int part = 0; part < 3; ++part) {
        const std::vector<Stroke> strokes = part == 0 ? symbol.strokes : std::vector<Stroke>();
        for (std::size_t i = 0; i < strokes.size(); ++i) {
            if (strokes[i].kind != Stroke::Fill)
                continue;
            writeNodes(out, strokes[i]);
            while (i + 1 < strokes.size() && strokes[i + 1].kind == Stroke::Hole)
                writeNodes(out, strokes[++i]);
            out.i16(endOfHoles);
        }
        out.i16(endOfAreas);
        for (const auto kind : {Stroke::Line, Stroke::Dot}) {
            for (const Stroke& stroke : strokes)
                if (stroke.kind == kind)
                    writeNodes(out, stroke);
            out.i16(endOfHoles);
        }
    }
}

} // namespace

void Steps::symbols(const Place& place) {
    QMap<int, Symbol> symbols;
    for (const QString& line : place.lines(QStringLiteral("symbology/symboler.txt"))) {
        const QString name = line.section(u'"', 1, 1);
        const QStringList rest = line.section(u'"', 2).split(u' ', Qt::SkipEmptyParts);
        const int number = line.section(u' ', 1, 1).toInt();
        if (number <= 0 || rest.size() < 5 || name.size() >= nameLength)
            throw BuildError(line);
        symbols[number] = {name, rest[0].toInt(), rest[1].toInt(), rest[2].toFloat(),
                           readStrokes(rest.sliced(3).join(u' '))};
    }
    ByteWriter out;
    out.i16(0);
    out.i16(0); // no attributes
    out.i16(symbols.lastKey());
    for (int number = 0; number <= symbols.lastKey(); ++number)
        if (const auto symbol = symbols.find(number); symbol != symbols.end())
            write(out, *symbol);
        else
            out.i16(0);
    place.save(QStringLiteral("RITVY.UBE/SYM.DAT"), out.data());
}
