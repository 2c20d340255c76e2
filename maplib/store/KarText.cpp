#include "maplib/store/KarText.h"

#include "platform/base/Text.h"

namespace KarText {

namespace {

struct Marker {
    qint32 kind;
    QStringView name;
};
const std::array<Marker, 3> markers{{{-32765, u"glapp"}, {-32767, u"streck"}, {-32766, u"avstånd"}}};

// ---- writing ----

class Writer {
public:
    QString text;

    void map(const MapContents& map) {
        text = QStringLiteral("karta");
        flag(map.attributes, u"attribut");
        flag(map.wide, u"bred");
        flag(map.oem, u"oem");
        if (map.textMode)
            text += QStringLiteral(" textläge=%1").arg(map.textMode);
        text += u'\n';
        each(map.lines, u"linje", [&](const Line& line) {
            nodes(line.nodes);
            attributes(line.attributes);
        });
        each(map.points, u"punkt", [&](const PointObject& point) {
            node(point.at);
            if (point.towards) {
                word(u"mot");
                node(point.towards);
            }
            attributes(point.attributes);
        });
        each(map.areas, u"yta", [&](const Area& area) {
            for (size_t i = 0; i < area.rings.size(); ++i) {
                if (i > 0)
                    word(u"hål");
                nodes(area.rings[i].nodes);
            }
            attributes(area.attributes);
        });
        for (const bool symbols : {false, true})
            each(map.groups[symbols], symbols ? u"symbol" : u"text", [&](const TextGroup& group) {
                quoted(group.name);
                for (const TextPlacement& p : group.placements)
                    placement(p);
                attributes(group.attributes);
            });
    }

private:
    template <class T, class Write> void each(const std::vector<std::vector<T>>& lists, QStringView name, Write write) {
        for (size_t code = 0; code < lists.size(); ++code)
            for (const T& object : lists[code]) {
                (text += name) += QStringLiteral(" %1").arg(code);
                write(object);
                text += u'\n';
            }
    }
    void word(QStringView word) { (text += u' ') += word; }
    void flag(bool on, QStringView name) {
        if (on)
            word(name);
    }
    void node(Node n) { text += QStringLiteral(" %1,%2").arg(n.x).arg(n.y); }
    void nodes(const Nodes& list) {
        for (Node n : list) {
            const auto marker = std::find_if(markers.begin(), markers.end(), [&](Marker m) { return m.kind == n.y; });
            if (marker == markers.end()) {
                node(n);
                continue;
            }
            word(marker->name);
            if (n.x != 0 || marker != markers.begin())
                text += QStringLiteral("=%1").arg(n.x);
        }
    }
    void quoted(const QString& value) {
        text += u" \"";
        for (QChar c : value) {
            if (c == u'"' || c == u'\\')
                text += u'\\';
            if (c < u' ' || (c >= u'\x7f' && c <= u'\x9f'))
                text += QStringLiteral("\\x%1").arg(c.unicode(), 2, 16, QLatin1Char('0'));
            else
                text += c;
        }
        text += u'"';
    }
    void numbers(QStringView name, const auto& bytes, QChar separator) {
        word(name);
        for (quint8 byte : bytes) {
            text += separator;
            text += QString::number(byte);
            separator = u',';
        }
    }
    void attributes(const AttributeRecords& records) {
        for (const TAttriRec& record : records) {
            word(u"attribut");
            qsizetype size = TAttriRec::dataSize;
            while (size > 0 && record.data[size_t(size) - 1] == '\0')
                --size;
            quoted(Text::decode(record.bytes().first(size)));
            if (record.flag)
                text += QStringLiteral(" flagga=%1").arg(record.flag);
            if (record.anchor != Node{0, 0}) {
                word(u"ankare");
                node(record.anchor);
            }
            if (record.style != decltype(record.style){})
                numbers(u"stil", record.style, u' ');
            if (!record.chain.empty()) {
                word(u"kedja");
                nodes(record.chain);
            }
        }
    }
    void placement(const TextPlacement& p) {
        word(u"plats");
        quoted(p.text);
        node(p.start);
        node(p.end);
        node(p.anchor);
        text += QStringLiteral(" läge=%1").arg(p.alignment);
        if (p.style)
            numbers(u"egen", std::array{p.style->flags, p.style->height}, u'=');
        flag(p.rotated, u"vriden");
        flag(p.spread, u"spärrad");
        flag(p.bent, u"böjd");
        if (!p.bend.empty()) {
            word(u"längs");
            nodes(p.bend);
        }
    }
};

// ---- reading ----

class Reader {
public:
    Reader(QStringView line, MapContents& map) : rest_(line), map_(map) {}

    QString error; // what was expected

    void line() {
        const QString kind = word();
        if (kind == u"karta")
            header();
        else if (kind == u"linje")
            put(map_.lines, ObjectType::Line, [&](Line& line) {
                line.nodes = nodes();
                line.attributes = attributes();
            });
        else if (kind == u"punkt")
            put(map_.points, ObjectType::Point, [&](PointObject& point) {
                point.at = node();
                if (take(u"mot"))
                    point.towards = node();
                point.attributes = attributes();
            });
        else if (kind == u"yta")
            put(map_.areas, ObjectType::Area, [&](Area& area) {
                do
                    area.rings.emplace_back(nodes());
                while (take(u"hål"));
                area.attributes = attributes();
            });
        else if (kind == u"text" || kind == u"symbol")
            put(map_.groups[kind == u"symbol"], kind == u"symbol" ? ObjectType::Symbol : ObjectType::Text,
                [&](TextGroup& group) {
                    group.name = quoted();
                    while (take(u"plats"))
                        group.placements.push_back(placement());
                    group.attributes = attributes();
                });
        else
            expect(u"karta, linje, punkt, yta, text eller symbol");
        if (!word().isEmpty())
            expect(u"radens slut");
    }

private:
    void expect(QStringView what) {
        if (error.isEmpty())
            error = what.toString();
    }
    // The next word without taking it.
    QStringView peek() {
        rest_ = rest_.trimmed();
        qsizetype end = 0;
        while (end < rest_.size() && !rest_[end].isSpace())
            ++end;
        return rest_.first(end);
    }
    QString word() {
        const QStringView next = peek();
        rest_ = rest_.sliced(next.size());
        return next.toString();
    }
    bool take(QStringView name) {
        if (peek() != name)
            return false;
        word();
        return true;
    }
    // "name=12" or "name=1,2"
    std::optional<std::vector<int>> value(QStringView name) {
        if (!peek().startsWith(name) || peek().sliced(name.size()).left(1) != u"=")
            return std::nullopt;
        return numbers(word().sliced(name.size() + 1));
    }
    std::vector<int> numbers(const QString& text) {
        std::vector<int> result;
        for (const QString& part : text.split(u',')) {
            bool ok = false;
            result.push_back(part.toInt(&ok));
            if (!ok)
                expect(u"tal");
        }
        return result;
    }

    void header() {
        while (!peek().isEmpty() && error.isEmpty()) {
            if (take(u"attribut"))
                map_.attributes = true;
            else if (take(u"bred"))
                map_.wide = true;
            else if (take(u"oem"))
                map_.oem = true;
            else if (const auto mode = value(u"textläge"))
                map_.textMode = mode->front();
            else
                expect(u"attribut, bred, oem eller textläge=");
        }
    }

    template <class T, class Read> void put(std::vector<std::vector<T>>& lists, ObjectType type, Read read) {
        bool ok = false;
        const int code = word().toInt(&ok);
        if (!ok || !Codes::valid(type, code)) {
            expect(u"objektkod");
            return;
        }
        if (lists.size() <= size_t(code))
            lists.resize(size_t(code) + 1);
        read(lists[size_t(code)].emplace_back());
    }

    static bool isPlace(QStringView word) {
        return !word.isEmpty() && (word[0].isDigit() || (word[0] == u'-' && word.size() > 1)) && word.contains(u',');
    }
    Node node() {
        if (!isPlace(peek())) {
            expect(u"koordinater x,y");
            return {};
        }
        const std::vector<int> xy = numbers(word());
        if (xy.size() != 2)
            expect(u"koordinater x,y");
        return {xy[0], xy[1]};
    }
    Nodes nodes() {
        Nodes result;
        while (error.isEmpty()) {
            if (isPlace(peek())) {
                result.push_back(node());
                continue;
            }
            const auto marker = std::find_if(markers.begin(), markers.end(), [&](Marker m) {
                return peek() == m.name || (peek().startsWith(m.name) && peek().sliced(m.name.size()).startsWith(u'='));
            });
            if (marker == markers.end())
                break;
            const auto number = value(marker->name);
            if (!number)
                word();
            result.push_back({number ? number->front() : 0, marker->kind});
        }
        return result;
    }
    QString quoted() {
        rest_ = rest_.trimmed();
        if (!rest_.startsWith(u'"')) {
            expect(u"text inom citattecken");
            return {};
        }
        QString result;
        for (qsizetype i = 1; i < rest_.size(); ++i) {
            QChar c = rest_[i];
            if (c == u'"') {
                rest_ = rest_.sliced(i + 1);
                return result;
            }
            if (c == u'\\' && i + 1 < rest_.size()) {
                c = rest_[++i];
                if (c == u'x' && i + 2 < rest_.size()) {
                    c = QChar(rest_.sliced(i + 1, 2).toString().toUShort(nullptr, 16));
                    i += 2;
                }
            }
            result += c;
        }
        expect(u"citattecken efter texten");
        rest_ = {};
        return result;
    }
    AttributeRecords attributes() {
        AttributeRecords records;
        while (take(u"attribut")) {
            TAttriRec& record = records.emplace_back();
            record.setBytes(Text::encode(quoted()));
            if (const auto flag = value(u"flagga"))
                record.flag = quint8(flag->front());
            if (take(u"ankare"))
                record.anchor = node();
            if (take(u"stil")) {
                const std::vector<int> bytes = numbers(word());
                for (size_t i = 0; i < std::min(bytes.size(), record.style.size()); ++i)
                    record.style[i] = quint8(bytes[i]);
            }
            if (take(u"kedja"))
                record.chain = nodes();
        }
        return records;
    }
    TextPlacement placement() {
        TextPlacement p;
        p.text = quoted();
        p.start = node();
        p.end = node();
        p.anchor = node();
        if (const auto alignment = value(u"läge"))
            p.alignment = alignment->front();
        if (const auto style = value(u"egen"); style && style->size() == 2)
            p.style = LetterStyle{quint8((*style)[0]), quint8((*style)[1])};
        p.rotated = take(u"vriden");
        p.spread = take(u"spärrad");
        p.bent = take(u"böjd");
        if (take(u"längs"))
            p.bend = nodes();
        return p;
    }

    QStringView rest_;
    MapContents& map_;
};

} // namespace

QString fromMap(const MapContents& map) {
    Writer writer;
    writer.map(map);
    return writer.text;
}

bool toMap(const QString& text, MapContents& map, QString& error) {
    int number = 0;
    for (QStringView line : QStringView(text).split(u'\n')) {
        ++number;
        line = line.trimmed();
        if (line.isEmpty() || line.startsWith(u'#'))
            continue;
        Reader reader(line, map);
        reader.line();
        if (!reader.error.isEmpty()) {
            error = QStringLiteral("Rad %1: här väntas %2").arg(number).arg(reader.error);
            return false;
        }
    }
    return true;
}

} // namespace KarText
