#include "maplib/store/KarFile.h"

#include "maplib/store/FIOUbe.h"
#include "maplib/store/MapStore.h"
#include "platform/base/Text.h"

#include <bit>

bool MapContents::empty() const {
    const auto none = [](const auto& codes) {
        return std::all_of(codes.begin(), codes.end(), [](const auto& objects) { return objects.empty(); });
    };
    return none(lines) && none(points) && none(areas) && none(groups[0]) && none(groups[1]);
}

namespace KarFile {

namespace {

constexpr qint32 endOfChain = -32767, endOfLines = -32766, endOfAreas = -32765;
constexpr int signature = -32765;
constexpr char more = '1', end = '0';
constexpr int chunk = 8; // bytes of text at a time

// ---- reading ----

class Reader {
public:
    Reader(ByteReader& file, MapContents& contents) : file_(file), map_(contents) {}

    void body() {
        skipBlock();
        lines();
        points();
        areas();
        texts(false);
        texts(true);
    }

private:
    void skipBlock() { FIOUbe::SkipAttributes(file_, map_.wide); }
    qint32 coord() { return FIOUbe::ReadCoord(file_, map_.wide); }
    Node node() {
        const qint32 x = coord();
        return {x, coord()};
    }
    AttributeRecords attributes() { return FIOUbe::ReadAttributes(file_, map_.wide); }

    // Visits the codes 0..N; those that this program does not know go into its highest.
    template <class Lists, class Visit> void eachCode(Lists& lists, ObjectType type, Visit visit) {
        const int highest = file_.i16();
        if (highest >= 0)
            lists.resize(size_t(std::min(highest, Codes::of(type) - 1)) + 1);
        for (int code = 0; code <= highest && !file_.failed(); ++code)
            visit(lists[size_t(std::min(code, Codes::of(type) - 1))]);
    }

    // A coordinate that ends a list, or the start of the next chain.
    bool ends(qint32 value) {
        const qsizetype before = file_.position();
        if (coord() == value || file_.failed())
            return true;
        file_.seek(before);
        return false;
    }

    Nodes chain() {
        Nodes nodes = FIOUbe::ReadChain(file_, map_.wide);
        bool repeats = false; // in one sweep, since hardly any line has them
        for (size_t i = 1; i < nodes.size(); ++i)
            repeats |= std::bit_cast<quint64>(nodes[i]) == std::bit_cast<quint64>(nodes[i - 1]);
        if (repeats)
            nodes.erase(std::unique(nodes.begin(), nodes.end(), [](Node a, Node b) { return a == b && !a.isMarker(); }),
                        nodes.end());
        return nodes;
    }

    void lines() {
        eachCode(map_.lines, ObjectType::Line, [&](std::vector<Line>& lines) {
            skipBlock();
            while (!ends(endOfLines)) {
                Line line(chain());
                line.attributes = attributes();
                if (line.nodes.size() > 1)
                    lines.push_back(std::move(line));
            }
        });
    }

    void points() {
        eachCode(map_.points, ObjectType::Point, [&](std::vector<PointObject>& points) {
            skipBlock();
            while (!ends(endOfChain)) {
                PointObject point;
                point.at = node();
                point.towards = node();
                point.attributes = attributes();
                points.push_back(std::move(point));
            }
        });
    }

    void areas() {
        eachCode(map_.areas, ObjectType::Area, [&](std::vector<Area>& areas) {
            skipBlock();
            while (!ends(endOfAreas)) {
                Area area;
                while (!ends(endOfLines)) {
                    area.rings.emplace_back(chain());
                    skipBlock();
                    if (area.rings.back().degenerate())
                        area.rings.pop_back();
                }
                area.attributes = attributes();
                if (!area.rings.empty())
                    areas.push_back(std::move(area));
            }
        });
    }

    QByteArray chunks() {
        QByteArray bytes;
        while (file_.u8() == more && !file_.failed()) {
            const QByteArrayView part = file_.bytes(chunk);
            bytes.append(part.data(), part.size());
        }
        const qsizetype zero = bytes.indexOf('\0');
        return zero < 0 ? bytes : bytes.left(zero);
    }

    QString decode(QByteArrayView bytes) const {
        return Text::decode(bytes, map_.oem ? Text::CodePage::Oem850 : Text::CodePage::Ansi1252);
    }

    TextPlacement placement() {
        TextPlacement p;
        QByteArray bytes = chunks();
        if (bytes.size() >= 2 && quint8(bytes[0]) < 32) {
            p.style = LetterStyle{quint8(bytes[0]), quint8(bytes[1])};
            bytes = bytes.mid(2);
        }
        p.text = decode(bytes);
        p.start = node();
        p.end = node();
        p.anchor = node();
        const int flags = file_.u16();
        p.rotated = flags & 1;
        p.spread = flags & 2;
        p.bent = flags & 4;
        p.alignment = flags >> 3 & 15;
        p.bend = FIOUbe::ReadChain(file_, map_.wide);
        skipBlock();
        return p;
    }

    void texts(bool symbols) {
        // Older files end after the areas.
        if (file_.atEnd() || file_.failed())
            return;
        if (file_.i16() != 0) {
            const int mode = file_.i16();
            if (!symbols)
                map_.textMode = mode == 1 || mode == 2 ? mode : 0;
        }
        eachCode(map_.groups[symbols], symbols ? ObjectType::Symbol : ObjectType::Text,
                 [&](std::vector<TextGroup>& groups) {
                     while (file_.u8() == more && !file_.failed()) {
                         TextGroup group;
                         group.name = decode(chunks());
                         while (file_.u8() == more && !file_.failed())
                             group.placements.push_back(placement());
                         group.attributes = attributes();
                         groups.push_back(std::move(group));
                     }
                 });
    }

    ByteReader& file_;
    MapContents& map_;
};

// ---- writing: the same for a store and for contents in memory ----

struct Source {
    const MapContents& contents;

    template <class T> static const std::vector<T>& at(const std::vector<std::vector<T>>& lists, int code) {
        static const std::vector<T> none;
        return size_t(code) < lists.size() ? lists[size_t(code)] : none;
    }
    const auto& lines(int code) const { return at(contents.lines, code); }
    const auto& points(int code) const { return at(contents.points, code); }
    const auto& areas(int code) const { return at(contents.areas, code); }
    const auto& groups(bool symbols, int code) const { return at(contents.groups[symbols], code); }
};

struct StoreSource {
    const MapStore& store;

    auto lines(int code) const { return store.lines(code, MapStore::Map); }
    auto points(int code) const { return store.points(code, MapStore::Map); }
    auto areas(int code) const { return store.areas(code, MapStore::Map); }
    auto groups(bool symbols, int code) const { return store.groups(symbols, code, MapStore::Map); }
};

template <class Objects> class Writer {
public:
    Writer(ByteWriter& file, const Objects& objects, const WriteOptions& options)
        : file_(file), objects_(objects), options_(options) {}

    // False when a coordinate was too large.
    bool all() {
        file_.i16(signature);
        if (options_.oem) {
            file_.i16(options_.wide ? 32 : 31);
            file_.i16(options_.attributes);
        } else {
            file_.i16(33);
            file_.i16(4);
            file_.i16(options_.attributes);
            file_.u8(options_.wide);
            file_.u8(0);
        }
        block();
        lines();
        points();
        areas();
        texts(false);
        texts(true);
        return fits_;
    }
    qsizetype count() const { return count_; }

private:
    void block() { file_.i16(0); }
    void coord(qint32 value) {
        fits_ &= options_.wide || value == qint16(value);
        FIOUbe::WriteCoord(file_, options_.wide, value);
    }
    void place(Node node) {
        coord(node.x);
        coord(node.y);
    }
    void chain(const Nodes& nodes) { fits_ &= FIOUbe::WriteChain(file_, options_.wide, nodes); }
    void attributes(const AttributeRecords& records) {
        fits_ &= FIOUbe::WriteAttributes(file_, options_.wide, records);
    }

    template <class List> void eachCode(ObjectType type, List list) {
        int highest = Codes::of(type) - 1;
        while (highest >= 0 && list(highest).begin() == list(highest).end())
            --highest;
        file_.i16(highest);
        for (int code = 0; code <= highest; ++code)
            write(code, list(code));
    }

    void write(int code, const auto& list) {
        using Object = std::decay_t<decltype(*list.begin())>;
        if constexpr (!std::is_same_v<Object, TextGroup>)
            block();
        for (const Object& object : list)
            write(code, object);
        if constexpr (std::is_same_v<Object, Line>)
            coord(endOfLines);
        else if constexpr (std::is_same_v<Object, PointObject>)
            coord(endOfChain);
        else if constexpr (std::is_same_v<Object, Area>)
            coord(endOfAreas);
        else
            file_.u8(end);
    }

    void write(int code, const Line& line) {
        if (code == options_.omittedLines || line.degenerate())
            return;
        ++count_;
        chain(line.nodes);
        attributes(line.attributes);
    }
    void write(int, const PointObject& point) {
        ++count_;
        place({FIOUbe::NoEndValue(point.at.x), point.at.y});
        place(point.towards);
        attributes(point.attributes);
    }
    void write(int, const Area& area) {
        if (!shown(area))
            return;
        ++count_;
        for (const Ring& ring : area.rings)
            if (!ring.degenerate()) {
                chain(ring.nodes);
                block();
            }
        coord(endOfLines);
        attributes(area.attributes);
    }
    void write(int, const TextGroup& group) {
        const auto written = [](const TextPlacement& p) { return !letters(p).isEmpty(); };
        if (std::none_of(group.placements.begin(), group.placements.end(), written))
            return;
        ++count_;
        file_.u8(more);
        chunks(encode(group.name));
        for (const TextPlacement& placement : group.placements)
            if (written(placement)) {
                file_.u8(more);
                write(placement);
            }
        file_.u8(end);
        attributes(group.attributes);
    }
    void write(const TextPlacement& p) {
        QByteArray bytes;
        if (p.style) {
            const int flags = p.style->flags & 31; // more would be a letter, a zero the text's end
            bytes.append(char(flags ? flags : 2));
            bytes.append(char(std::max<int>(p.style->height, 1)));
        }
        chunks(bytes + encode(letters(p)));
        place(p.start);
        place(p.end);
        place(p.anchor);
        file_.u16(int(p.rotated) | int(p.spread) << 1 | int(p.bent) << 2 | (p.alignment & 15) << 3);
        chain(p.bend);
        block();
    }

    // A character below 32 at its start would be read as the text's style.
    static QString letters(const TextPlacement& p) {
        qsizetype first = 0;
        while (first < p.text.size() && p.text[first] < u' ')
            ++first;
        return p.text.mid(first);
    }
    QByteArray encode(const QString& text) const {
        return Text::encode(text, options_.oem ? Text::CodePage::Oem850 : Text::CodePage::Ansi1252);
    }
    // With its end zero, filled up with zeros.
    void chunks(QByteArray bytes) {
        bytes.append(chunk - bytes.size() % chunk, '\0');
        for (qsizetype i = 0; i < bytes.size(); i += chunk) {
            file_.u8(more);
            file_.bytes(QByteArrayView(bytes).sliced(i, chunk));
        }
        file_.u8(end);
    }

    void lines() {
        eachCode(ObjectType::Line, [&](int code) { return objects_.lines(code); });
    }
    void points() {
        eachCode(ObjectType::Point, [&](int code) { return objects_.points(code); });
    }
    void areas() {
        eachCode(ObjectType::Area, [&](int code) { return objects_.areas(code); });
    }
    void texts(bool symbols) {
        file_.i16(!symbols && options_.textMode != 0);
        if (!symbols && options_.textMode != 0)
            file_.i16(options_.textMode);
        eachCode(symbols ? ObjectType::Symbol : ObjectType::Text,
                 [&](int code) { return objects_.groups(symbols, code); });
    }

    ByteWriter& file_;
    const Objects& objects_;
    const WriteOptions& options_;
    qsizetype count_ = 0;
    bool fits_ = true;
};

// Of lines and areas, which are most of a large sheet.
template <class Objects> qsizetype bytesOfNodes(const Objects& objects) {
    std::size_t nodes = 0;
    for (int code = 0; code < Codes::of(ObjectType::Line); ++code)
        for (const Line& line : objects.lines(code))
            nodes += line.nodes.size() + 1;
    for (int code = 0; code < Codes::of(ObjectType::Area); ++code)
        for (const Area& area : objects.areas(code))
            for (const Ring& ring : area.rings)
                nodes += ring.nodes.size() + 1;
    return qsizetype(nodes * sizeof(Node));
}

template <class Objects> qsizetype writeAll(ByteWriter& file, const Objects& objects, WriteOptions options) {
    const qsizetype start = file.data().size();
    file.data().reserve(start + bytesOfNodes(objects) * 9 / 8); // growing it step by step takes as long as writing
    Writer writer(file, objects, options);
    if (writer.all())
        return writer.count();
    file.data().truncate(start);
    options.wide = true;
    Writer wide(file, objects, options);
    wide.all();
    return wide.count();
}

} // namespace

bool read(ByteReader& file, MapContents& contents, QString& error) {
    if (file.atEnd())
        return true; // an empty file is an empty map
    int version = 0;
    if (file.i16() == signature)
        version = file.i16();
    if (version < 31) {
        error = QStringLiteral("Kan inte läsa *.KAR filen. Kör programmet TILLRIV3.");
        return false;
    }
    if (version > 33) {
        error = QStringLiteral("Kan inte läsa *.KAR filen. Skapad av nyare version.");
        return false;
    }
    const int length = version == 33 ? file.i16() : 2;
    contents.attributes = file.i16() != 0;
    contents.wide = version == 32;
    contents.oem = version < 33;
    if (version == 33) {
        contents.wide = file.u8() != 0;
        contents.oem = file.u8() != 0;
        file.skip(std::max(length - 4, 0));
    }
    Reader(file, contents).body();
    if (file.failed())
        error = QStringLiteral("Kan inte läsa *.KAR filen. Den är skadad.");
    return !file.failed();
}

qsizetype write(ByteWriter& file, const MapStore& store, const WriteOptions& options) {
    return writeAll(file, StoreSource{store}, options);
}

qsizetype write(ByteWriter& file, const MapContents& c) {
    return writeAll(file, Source{c}, {c.wide, c.oem, c.attributes, c.textMode, -1});
}

} // namespace KarFile
