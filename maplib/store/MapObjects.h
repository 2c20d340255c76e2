// The things a map is made of, as plain values in internal map units. The store (MapStore.h) keeps them by code;
// drawing, clipping and checks take and make them freely, outside the store too.
#pragma once

#include "maplib/geom/Node.h"

#include <QByteArray>
#include <QString>
#include <algorithm>
#include <array>
#include <atomic>
#include <memory>
#include <optional>
#include <vector>

// How a label looks: flags, height in tenths of a millimetre, then five characters of label formula.
using AttributeStyle = std::array<quint8, 7>;
namespace LabelFlag {
enum : quint8 { Italic = 1, Shown = 2, Bold = 4, Underline = 8, Hidden = 32 }; // hidden from there on
}

// What a map object carries beside its shape. The 64 bytes mean what the attribute definitions of its code say; for a
// stand area they are the stand's key.
struct TAttriRec {
    static constexpr int dataSize = 64;

    quint8 flag = 0;
    std::array<char, dataSize> data{};
    Node anchor{0, 0};
    AttributeStyle style{}; // of its label
    Nodes chain;

    // That of a pattern which a theme map has laid over a stand: what people draw has letters of some height.
    static constexpr AttributeStyle patternStyle{LabelFlag::Hidden};

    bool isLabelHidden() const { return style[0] >= LabelFlag::Hidden; }
    QByteArrayView bytes() const { return {data.data(), dataSize}; }
    void setBytes(QByteArrayView bytes); // cut or filled with zeros to 64

    friend bool operator==(const TAttriRec&, const TAttriRec&) = default;
};

// Normally none or one; files may carry several, which are kept. The first is the one that counts.
using AttributeRecords = std::vector<TAttriRec>;
// What they say is their data; a label's place and style are not.
bool saysNothing(const AttributeRecords& records);
bool saysAll(const AttributeRecords& records, const AttributeRecords& others); // of what the others say
// Whether two objects may become one.
inline bool sameOrNone(const AttributeRecords& a, const AttributeRecords& b) {
    return saysAll(a, b) || saysAll(b, a);
}

// The nodes of a line. Reads like Nodes; copies share them until one of them edits.
class LineNodes {
public:
    using value_type = Node;
    using const_iterator = Nodes::const_iterator;

    LineNodes() = default;
    LineNodes(Nodes nodes) : nodes_(nodes.empty() ? nullptr : std::make_shared<Nodes>(std::move(nodes))) {}
    LineNodes(std::initializer_list<Node> nodes) : LineNodes(Nodes(nodes)) {}

    const Nodes& all() const { return nodes_ ? *nodes_ : none(); }
    operator const Nodes&() const { return all(); }
    Nodes& edit(); // afterwards the line has changed()
    Nodes take() { return std::exchange(edit(), {}); }

    size_t size() const { return all().size(); }
    bool empty() const { return all().empty(); }
    const Node& operator[](size_t i) const { return all()[i]; }
    const Node& front() const { return all().front(); }
    const Node& back() const { return all().back(); }
    const_iterator begin() const { return all().begin(); }
    const_iterator end() const { return all().end(); }
    auto rbegin() const { return all().rbegin(); }
    auto rend() const { return all().rend(); }
    friend bool operator==(const LineNodes& a, const LineNodes& b) {
        return a.nodes_ == b.nodes_ || a.all() == b.all();
    }

private:
    static const Nodes& none();
    std::shared_ptr<Nodes> nodes_;
};

// A box that is filled when it is first asked for, perhaps by several threads at once: each half is written whole.
class KnownBox {
public:
    KnownBox() = default;
    KnownBox(const KnownBox& other) { set(other.get()); }
    KnownBox& operator=(const KnownBox& other) {
        set(other.get());
        return *this;
    }
    Box get() const { return {high(low_), lowPart(low_), high(high_), lowPart(high_)}; }
    void set(const Box& box) {
        low_.store(pack(box.x0, box.y0), std::memory_order_relaxed);
        high_.store(pack(box.x1, box.y1), std::memory_order_relaxed);
    }

private:
    static constexpr quint64 pack(qint32 a, qint32 b) { return quint64(quint32(a)) << 32 | quint32(b); }
    static qint32 high(const std::atomic<quint64>& half) { return qint32(half.load(std::memory_order_relaxed) >> 32); }
    static qint32 lowPart(const std::atomic<quint64>& half) { return qint32(half.load(std::memory_order_relaxed)); }
    std::atomic<quint64> low_ = pack(Box().x0, Box().y0), high_ = pack(Box().x1, Box().y1);
};

// A line, or a ring of an area. Marker nodes (Node::isMarker) follow the real node they belong to; a ring's last node
// repeats its first.
struct Line {
    LineNodes nodes;
    AttributeRecords attributes;

    // Of the real nodes; kept until the store changes the line. After changing `nodes` of a line of your own, call
    // changed().
    Box box() const;
    void changed() { box_.set({}); }
    bool degenerate() const; // fewer than two real nodes

    Line() = default;
    explicit Line(Nodes n) : nodes(std::move(n)) {}
    friend bool operator==(const Line& a, const Line& b) { return a.nodes == b.nodes && a.attributes == b.attributes; }

private:
    mutable KnownBox box_;
};

struct Ring : Line {
    using Line::Line;
    quint32 id = 0; // names a ring within its area in the store
};

// The outer ring first, then the holes.
struct Area {
    std::vector<Ring> rings;
    AttributeRecords attributes;

    Box box() const { return rings.front().box(); }
    friend bool operator==(const Area&, const Area&) = default;
};

// What a walk over a code shows: a line with fewer than two real nodes is no line yet.
inline bool shown(const Line& line) {
    return !line.degenerate();
}
inline bool shown(const Area& area) {
    return std::any_of(area.rings.begin(), area.rings.end(), [](const Ring& ring) { return !ring.degenerate(); });
}

struct PointObject {
    Node at;
    Node towards; // its direction point; tests false when the point has none
    AttributeRecords attributes;

    explicit operator bool() const { return bool(at); }
    friend bool operator==(const PointObject&, const PointObject&) = default;
};

// A text's own style, which overrides that of its code. In files it stands as two bytes before the text.
struct LetterStyle {
    quint8 flags = 2;  // 2 always, + 1 italic, 4 bold, 8 underline; 1 alone slants a symbol string
    quint8 height = 0; // tenths of a millimetre
    friend bool operator==(const LetterStyle&, const LetterStyle&) = default;
};

struct TextPlacement {
    QString text; // without its style
    std::optional<LetterStyle> style;
    Node start{0, 0}, end{0, 0}, anchor{0, 0};
    bool rotated = false; // the end point gives the direction
    bool spread = false;  // the letters are spread from start to end
    bool bent = false;    // the letters follow the bend line
    int alignment = 1;    // 1..9; 7 for bent text
    Nodes bend;
    quint32 id = 0; // names a placement within its group in the store

    bool empty() const { return text.isEmpty(); }
    friend bool operator==(const TextPlacement&, const TextPlacement&) = default;
};

// A text (or a symbol string) under the name it is known by, with one or more placements, newest first.
struct TextGroup {
    QString name; // the register text
    std::vector<TextPlacement> placements;
    AttributeRecords attributes;

    friend bool operator==(const TextGroup&, const TextGroup&) = default;
};

inline bool shown(const PointObject&) {
    return true;
}
inline bool shown(const TextGroup&) {
    return true;
}
