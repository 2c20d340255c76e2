#include "rivycmd/exchange/import/GapPieces.h"

#include <QMultiHash>
#include <optional>

namespace {

constexpr qint32 near = 1;

bool meet(Node a, Node b) {
    return std::abs(a.x - b.x) <= near && std::abs(a.y - b.y) <= near;
}

// Lines by the squares that their ends lie in.
class Ends {
public:
    explicit Ends(const std::vector<Line>& lines) : lines_(lines) {
        for (std::size_t i = 0; i < lines.size(); ++i)
            add(i);
    }
    void add(std::size_t line) {
        for (const Node& end : {lines_[line].nodes.front(), lines_[line].nodes.back()})
            squares_.insert(square(end.x / size, end.y / size), line);
    }
    std::optional<std::size_t> find(Node at, std::optional<std::size_t> but = {}) const {
        for (qint32 x = -1; x <= 1; ++x)
            for (qint32 y = -1; y <= 1; ++y) {
                const quint64 key = square(at.x / size + x, at.y / size + y);
                for (auto found = squares_.constFind(key); found != squares_.cend() && found.key() == key; ++found) {
                    const Nodes& nodes = lines_[*found].nodes;
                    if (*found != but && !nodes.empty() && (meet(nodes.front(), at) || meet(nodes.back(), at)))
                        return *found;
                }
            }
        return {};
    }

private:
    static constexpr qint32 size = 2;
    static quint64 square(qint32 x, qint32 y) { return quint64(quint32(x)) << 32 | quint32(y); }
    const std::vector<Line>& lines_;
    QMultiHash<quint64, std::size_t> squares_;
};

// Markers follow the node they belong to, also when the line runs the other way.
void reverse(Nodes& nodes) {
    std::reverse(nodes.begin(), nodes.end());
    for (std::size_t i = 0; i + 1 < nodes.size(); ++i)
        if (nodes[i].isMarker())
            std::swap(nodes[i], nodes[i + 1]);
}

void append(Nodes& line, const Nodes& more) { // without the node that they share
    line.push_back({0, Node::gapMarker});
    line.insert(line.end(), more.begin() + 1, more.end());
}

} // namespace

std::vector<Line> GapPieces::join(std::vector<Line> lines, std::vector<Nodes> pieces) {
    std::erase_if(lines, [](const Line& line) { return line.nodes.size() < 2; });
    lines.reserve(lines.size() + pieces.size()); // Ends looks into them
    Ends ends(lines);
    for (Nodes& piece : pieces) {
        auto first = ends.find(piece.front());
        if (!first) {
            std::reverse(piece.begin(), piece.end());
            first = ends.find(piece.front());
        }
        if (!first) {
            std::reverse(piece.begin(), piece.end());
            lines.emplace_back(std::move(piece));
            ends.add(lines.size() - 1);
            continue;
        }
        Nodes& line = lines[*first].nodes.edit();
        if (!meet(line.back(), piece.front()))
            reverse(line);
        append(line, piece);
        if (const auto second = ends.find(piece.back(), first)) {
            Nodes& next = lines[*second].nodes.edit();
            if (!meet(next.front(), piece.back()))
                reverse(next);
            append(line, next);
            next.clear();
        }
        lines[*first].changed();
        ends.add(*first);
    }
    std::erase_if(lines, [](const Line& line) { return line.nodes.empty(); });
    return lines;
}
