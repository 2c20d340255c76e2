#include "plan/mapwindow/gps/mArea.h"

#include "maplib/state/RivData.h"
#include "plan/mapedit/edit/MapChange.h"
#include "plan/mapedit/edit/MapView.h"
#include "platform/base/Files.h"
#include "platform/base/Messages.h"
#include "platform/base/Paths.h"
#include "platform/base/Settings.h"
#include "platform/base/Text.h"

namespace mArea {

namespace {

// What lies between semicolons, without blanks and line ends.
class Tokens {
public:
    enum { Empty = 0, End = -1, Decimal = -2, Heading = -3, Unreadable = -4 }; // all else is a point's number

    Tokens(const QByteArray& text, char heading) : heading_(heading) {
        for (QByteArray& token : text.split(';')) {
            token.removeIf([](char c) { return quint8(c) < '!'; });
            tokens_.push_back(std::move(token));
        }
        while (!tokens_.empty() && tokens_.back().isEmpty())
            tokens_.pop_back();
    }
    bool atEnd() const { return next_ >= tokens_.size(); }
    const QByteArray& last() const { return last_; }
    int next() {
        if (atEnd())
            return End;
        const QByteArray& token = last_ = tokens_[next_++];
        if (token.isEmpty())
            return Empty;
        if (token[0] == heading_ || token[0] == '!')
            return token[0] == '!' ? End : Heading;
        bool readable = false;
        const int number = token.toInt(&readable);
        return token.contains('.') ? Decimal : readable ? number : Unreadable;
    }

private:
    std::vector<QByteArray> tokens_;
    size_t next_ = 0;
    QByteArray last_;
    char heading_;
};

// "A1;4;5;6;4;;7;8;9;7;!;A2;..." are blocks of shapes. A line ends where a number is repeated, a ring at its first one.
// False when the file ends, or another block begins, within a shape.
bool readShapes(Tokens tokens, bool rings, std::vector<Block>& blocks) {
    tokens.next();
    while (!tokens.atEnd()) {
        Block block{QString::fromLatin1(tokens.last()), {}};
        int after = Tokens::Empty;
        while (after == Tokens::Empty && !tokens.atEnd()) {
            PointNumbers shape{tokens.next()};
            if (shape[0] <= 0)
                continue;
            for (int number = tokens.next();; number = tokens.next()) {
                if (number == Tokens::End || number == Tokens::Heading)
                    return false;
                const bool last = number == (rings ? shape.front() : shape.back());
                if (rings || !last)
                    shape.push_back(number);
                if (last)
                    break;
            }
            block.shapes.push_back(std::move(shape));
            after = tokens.next();
        }
        if (after == Tokens::End)
            tokens.next();
        blocks.push_back(std::move(block));
    }
    return true;
}

bool readPoints(const QString& path, std::vector<GPSSupport::Position>& points, QString& problem) {
    const Text::Lines file = Text::readLines(path);
    if (!file.ok) {
        problem = QStringLiteral("Kunde inte läsa in \"%1\"!\r\n%2").arg(path, file.error);
        return false;
    }
    qsizetype count = file.lines.size();
    while (count > 0 && file.lines[count - 1].trimmed().isEmpty())
        --count;
    for (qsizetype i = 0; i < count; ++i) {
        const QStringList fields = file.lines[i].split(u';');
        const auto north = GpsObjects::number(fields.value(9)), east = GpsObjects::number(fields.value(10)),
                   height = GpsObjects::number(fields.value(11));
        if (!north || !east || !height) {
            problem = QStringLiteral("Rad %1 i all.txt har inga läsbara koordinater. Inget har lagts in.\r\n%2")
                          .arg(i + 1)
                          .arg(file.lines[i]);
            return false;
        }
        points.push_back({*north, *east, *height});
    }
    return true;
}

// A missing file has no shapes.
bool readFile(const QString& folder, const QString& name, char heading, bool rings, std::vector<Block>& blocks,
              QString& problem) {
    const QString path = Paths::join(folder, name);
    if (!Paths::fileExists(path))
        return true;
    QString error;
    const auto text = Files::readAll(path, &error);
    if (!text)
        problem = QStringLiteral("Kunde inte läsa in \"%1\"!\r\n%2").arg(path, error);
    else if (!readShapes(Tokens(*text, heading), rings, blocks))
        problem = QStringLiteral("%1 är inte hel: den slutar mitt i ett objekt. Inget har lagts in.").arg(name);
    return problem.isEmpty();
}

// The nodes that shapes get from the numbers of points.
class Surveyed {
public:
    Surveyed(const Survey& survey, const TProjektion& map, const Box& view) : used_(survey.points.size()) {
        const GPSSupport::MapGrid grid(GPSSupport::Rt90, map);
        for (const GPSSupport::Position& point : survey.points) {
            const auto at = grid.place(point);
            nodes_.push_back(at ? GpsObjects::nodeIn(view, *at) : std::nullopt);
            count_.outside += !nodes_.back();
        }
    }
    Nodes shape(const PointNumbers& numbers) {
        Nodes nodes;
        for (const int number : numbers) {
            if (number < 1 || size_t(number) > nodes_.size()) {
                ++count_.unknown;
                continue;
            }
            const auto& at = nodes_[size_t(number) - 1];
            if (at && (nodes.empty() || nodes.back() != *at))
                nodes.push_back(*at);
        }
        return nodes;
    }
    Nodes ring(const PointNumbers& numbers) {
        Nodes nodes = shape(numbers);
        if (!nodes.empty() && nodes.back() != nodes.front())
            nodes.push_back(nodes.front());
        return nodes;
    }
    // Of a number that all.txt has: is its place in the view?
    bool sees(int number) const { return number < 1 || size_t(number) > nodes_.size() || nodes_[size_t(number) - 1]; }
    std::vector<PointNumbers> seenParts(const PointNumbers& numbers) const {
        std::vector<PointNumbers> parts(1);
        for (const int number : numbers)
            if (sees(number))
                parts.back().push_back(number);
            else
                parts.emplace_back();
        return parts;
    }
    void leaveOut(const QString& area) { count_.cutAreas += area; }
    void use(const PointNumbers& numbers) {
        for (const int number : numbers)
            if (number >= 1 && size_t(number) <= used_.size())
                used_[size_t(number) - 1] = true;
    }
    void addUnused(MapChange& change) const {
        for (size_t i = 0; i < nodes_.size(); ++i)
            if (nodes_[i] && !used_[i])
                change.add(GpsObjects::pointCode, PointObject{*nodes_[i], {}, {}});
    }
    const Count& count() const { return count_; }

private:
    std::vector<std::optional<Node>> nodes_; // none outside the view
    std::vector<bool> used_;
    Count count_;
};

} // namespace

std::optional<Survey> read(const QString& folder, QString& problem) {
    const QString all = Paths::join(folder, QStringLiteral("all.txt"));
    if (!Paths::fileExists(all)) {
        problem = QStringLiteral("Saknar ALL.TXT (innehåller alla mätpunkter).\r\nAvbryter!");
        return {};
    }
    Survey survey;
    std::vector<Block> lines;
    if (!readPoints(all, survey.points, problem) ||
        !readFile(folder, QStringLiteral("linedata.txt"), 'L', false, lines, problem) ||
        !readFile(folder, QStringLiteral("areadata.txt"), 'A', true, survey.areas, problem))
        return {};
    for (Block& block : lines)
        std::ranges::move(block.shapes, std::back_inserter(survey.lines));
    return survey;
}

std::optional<Count> add(const Survey& survey, const TProjektion& map, const Box& view) {
    if (!mapMayChange())
        return {};
    Surveyed surveyed(survey, map, view);
    MapChange shapes;
    for (const PointNumbers& numbers : survey.lines)
        for (const PointNumbers& seen : surveyed.seenParts(numbers))
            if (Nodes nodes = surveyed.shape(seen); nodes.size() > 1) {
                shapes.add(GpsObjects::lineCode, Line(std::move(nodes)));
                surveyed.use(seen);
            }
    for (const auto& [name, rings] : survey.areas) {
        if (!std::ranges::all_of(
                rings, [&](const PointNumbers& numbers) { return surveyed.seenParts(numbers).size() == 1; })) {
            surveyed.leaveOut(name); // the rest of it would be another area
            continue;
        }
        Area area;
        bool outer = true;
        for (const PointNumbers& numbers : rings) {
            Nodes nodes = surveyed.ring(numbers);
            if (nodes.size() > 3 && (outer || !area.rings.empty())) {
                area.rings.emplace_back(std::move(nodes));
                surveyed.use(numbers);
            }
            outer = false;
        }
        if (!area.rings.empty())
            shapes.add(GpsObjects::areaCode, std::move(area));
    }
    surveyed.addUnused(shapes);
    return shapes.commit() ? std::optional(surveyed.count()) : std::nullopt;
}

void ImportMicroArea() {
    const QString key = Settings::root + QStringLiteral("\\microArea"), name = QStringLiteral("path");
    const QString folder = messages().chooseFolder(QStringLiteral("Import av microArea"),
                                                   Settings::text(key, name, Paths::programFolder()));
    if (folder.isEmpty())
        return;
    QString problem;
    const auto survey = read(folder, problem);
    if (!survey)
        return ShowError(problem);
    const auto count = add(*survey, RivData::map().projection, mapView()->drawingArea());
    if (!count)
        return;
    Settings::setText(key, name, folder);
    mapView()->redraw();
    messages().status(
        QStringLiteral("%1 mätpunkter har lagts in.").arg(survey->points.size() - size_t(count->outside)));
    QStringList missing;
    if (count->outside > 0)
        missing
            << QStringLiteral("%1 punkter av %2 ligger utanför kartan.").arg(count->outside).arg(survey->points.size());
    if (!count->cutAreas.isEmpty())
        missing << QStringLiteral("Ytor som når utanför kartan har inte lagts in: %1.")
                       .arg(count->cutAreas.join(QStringLiteral(", ")));
    if (count->unknown > 0)
        missing << QStringLiteral("%1 punktnummer finns inte i all.txt.").arg(count->unknown);
    if (!missing.isEmpty())
        ShowWarning(missing.join(QStringLiteral("\r\n")));
}

} // namespace mArea
