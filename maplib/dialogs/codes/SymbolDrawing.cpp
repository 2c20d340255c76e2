#include "maplib/dialogs/codes/SymbolDrawing.h"

#include "maplib/draw/DrawFonts.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/store/KarFile.h"
#include "platform/base/Paths.h"

#include <QPainterPath>

namespace {

using namespace SymbolDrawing;

constexpr int coordinates = 1000; // a node's x is its command times this, plus the place
enum Command { Next, LineStart, Nothing, DotAt, AreaStart, HoleStart };
constexpr int widest = 999, widestLetter = 990; // drawing units, pixels
constexpr int archiveUnits = 10;                // of an archive in a drawing unit

Node encoded(int command, PointD at) {
    const Node place = RivMath::RoundCoord(at);
    return {place.x < 0 ? place.x - coordinates * command : place.x + coordinates * command, place.y};
}

Nodes chain(const std::vector<Shape>& shapes, PointD origin, double divisor) {
    Nodes nodes;
    const auto add = [&](int command, PointD at) { nodes.push_back(encoded(command, (at - origin) * (1 / divisor))); };
    for (const Shape& shape : shapes)
        for (std::size_t part = 0; part < shape.parts.size(); ++part) {
            int command = shape.kind == Shape::Line  ? LineStart
                          : shape.kind == Shape::Dot ? DotAt
                          : part == 0                ? AreaStart
                                                     : HoleStart;
            for (const PointD at : shape.parts[part])
                add(std::exchange(command, int(Next)), at);
        }
    return nodes;
}

std::vector<PointD> places(const Nodes& nodes) {
    std::vector<PointD> all;
    for (const Node node : nodes)
        if (!node.isMarker())
            all.emplace_back(node);
    return all;
}

std::vector<Shape> areas(const std::vector<std::vector<Ring>>& found) {
    std::vector<Shape> shapes;
    for (const auto& rings : found) {
        Shape area{Shape::Area, {}};
        for (const Ring& ring : rings)
            area.parts.push_back(places(ring.nodes));
        shapes.push_back(std::move(area));
    }
    return shapes;
}

template <class Objects> const auto& ofCode(const Objects& objects, std::size_t code) {
    static const typename Objects::value_type none;
    return code < objects.size() ? objects[code] : none;
}

} // namespace

Shapes SymbolDrawing::shapes(const Drawing& drawing) {
    Shapes all;
    for (std::size_t pen = 0; pen < drawing.size(); ++pen) {
        std::vector<Shape>& shapes = all[pen];
        bool open = false; // a line or an area that further nodes belong to
        for (const Node node : drawing[pen]) {
            const int command = std::abs(node.x) / coordinates;
            const PointD at(node.x % coordinates, node.y);
            if (command == HoleStart && open && shapes.back().kind == Shape::Area)
                shapes.back().parts.push_back({at});
            else if (command == LineStart || command == AreaStart || command == HoleStart || (command == Next && !open))
                shapes.push_back({command == AreaStart || command == HoleStart ? Shape::Area : Shape::Line, {{at}}});
            else if (command == Next)
                shapes.back().parts.back().push_back(at);
            else if (command == DotAt)
                shapes.push_back({Shape::Dot, {{at}}});
            else
                continue;
            open = command != DotAt;
        }
    }
    return all;
}

Drawing SymbolDrawing::moved(const Drawing& drawing, Node by) {
    Drawing result = drawing;
    for (Nodes& nodes : result)
        for (Node& node : nodes)
            node = encoded(std::abs(node.x) / coordinates,
                           {double(std::clamp(node.x % coordinates + by.x, -widest, widest)), double(node.y + by.y)});
    return result;
}

Box SymbolDrawing::extent(const Drawing& drawing) {
    Box box;
    for (const Nodes& nodes : drawing)
        for (const Node node : nodes)
            if (std::abs(node.x) / coordinates != Nothing)
                box.add({node.x % coordinates, node.y});
    return box;
}

Fitted SymbolDrawing::fit(const Shapes& shapes, Insertion insertion, const Letter& letter, double divisor) {
    Box box;
    for (const auto& pen : shapes)
        for (const Shape& shape : pen)
            for (const auto& part : shape.parts)
                for (const PointD at : part)
                    box.add(RivMath::RoundCoord(at));
    if (box.empty())
        return {{}, {}, QStringLiteral("Koordinater saknas för linje/punkt/yta nr 0.")};
    const auto units = [divisor](double pixels) { return std::nearbyint(pixels / divisor); };
    if (units(double(box.x1) - box.x0) > widest || units(double(box.y1) - box.y0) > widest)
        return {{}, {}, QStringLiteral("Symbolen har för stor utbredning")};
    const PointD origin = insertion == Middle       ? PointD((box.x0 + box.x1) / 2.0, (box.y0 + box.y1) / 2.0)
                          : insertion == FontMiddle ? PointD(letter.width / 2.0, letter.height / 2.0)
                          : insertion == BaseLine   ? PointD(0, letter.ascent)
                          : insertion == Bottom     ? PointD(0, letter.height)
                                                    : PointD();
    Fitted result;
    for (std::size_t pen = 0; pen < shapes.size(); ++pen)
        result.drawing[pen] = chain(shapes[pen], origin, divisor);
    result.offset = RivMath::RoundCoord(PointD() - origin);
    return result;
}

Shapes SymbolDrawing::letterShapes(Letter& letter) {
    const DrawFonts::Face face{letter.font};
    const char32_t character = char32_t(letter.character);
    const QString text = QString::fromUcs4(&character, 1);
    const auto em = [&] { return letter.height * DrawFonts::emOfHeight / DrawFonts::cellOfHeight; };
    const auto measure = [&] {
        letter.width = int(std::lround(DrawFonts::width(face, text) * em()));
        letter.ascent = int(std::lround(letter.height - DrawFonts::descent(face) * em()));
    };
    measure();
    if (letter.width > widestLetter) {
        letter.height = int(std::lround(double(letter.height) * widestLetter / letter.width));
        measure();
    }
    std::vector<Ring> rings;
    for (const QPolygonF& polygon : DrawFonts::outline(face, text, em()).toSubpathPolygons()) {
        Nodes ring;
        for (const QPointF at : polygon)
            if (const Node node{int(std::floor(at.x())), int(std::floor(letter.ascent + at.y()))};
                ring.empty() || !(ring.back() == node))
                ring.push_back(node);
        if (ring.size() > 2 && !(ring.front() == ring.back()))
            ring.push_back(ring.front());
        rings.emplace_back(std::move(ring));
    }
    return {areas(AreaShapes::regroup(std::move(rings))), {}, {}};
}

Fitted SymbolDrawing::readArchive(const QString& file) {
    QString error;
    const auto bytes = Files::readAll(Paths::resolve(file), &error);
    if (!bytes)
        return {{}, {}, error};
    ByteReader reader(*bytes);
    for (int i = 0; i < 4; ++i)
        reader.i16(); // its extent, which the drawing says itself
    MapContents contents;
    if (!KarFile::read(reader, contents, error))
        return {{}, {}, error};
    Shapes shapes;
    for (std::size_t pen = 0; pen < shapes.size(); ++pen) {
        for (const Line& line : ofCode(contents.lines, pen))
            shapes[pen].push_back({Shape::Line, {places(line.nodes)}});
        for (const PointObject& point : ofCode(contents.points, pen))
            shapes[pen].push_back({Shape::Dot, {{point.at}}});
        std::vector<std::vector<Ring>> found;
        for (const Area& area : ofCode(contents.areas, pen))
            found.push_back(area.rings);
        for (Shape& area : areas(found))
            shapes[pen].push_back(std::move(area));
    }
    return fit(shapes, Middle, {}, archiveUnits);
}

QString SymbolDrawing::writeArchive(const QString& file, const Drawing& drawing) {
    MapContents contents;
    contents.lines.resize(drawing.size());
    contents.points.resize(drawing.size());
    contents.areas.resize(drawing.size());
    const Shapes all = shapes(drawing);
    for (std::size_t pen = 0; pen < all.size(); ++pen)
        for (const Shape& shape : all[pen]) {
            std::vector<Ring> rings;
            for (const auto& part : shape.parts) {
                Nodes nodes;
                for (const PointD at : part)
                    nodes.push_back(RivMath::RoundCoord(at * archiveUnits));
                if (shape.kind == Shape::Area && !(nodes.front() == nodes.back()))
                    nodes.push_back(nodes.front());
                rings.emplace_back(std::move(nodes));
            }
            if (shape.kind == Shape::Line)
                contents.lines[pen].push_back(rings.front());
            else if (shape.kind == Shape::Dot)
                contents.points[pen].push_back({rings.front().nodes.front(), {}, {}});
            else
                contents.areas[pen].push_back({std::move(rings), {}});
        }
    ByteWriter bytes;
    const Box box = extent(drawing);
    for (const qint32 value : {box.x0, box.y0, box.x1, box.y1})
        bytes.i16(qint16(value * archiveUnits));
    KarFile::write(bytes, contents);
    QString error;
    return Files::writeAll(Paths::resolve(file), bytes.data(), &error) ? QString() : error;
}
