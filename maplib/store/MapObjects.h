// The things a map is made of, as plain values in internal map units. The store (MapStore.h) keeps them by code;
// drawing, clipping and checks take and make them freely, outside the store too.
#pragma once

#include "maplib/geom/Node.h"

#include <QByteArray>
#include <QString>
#include <algorithm>
#include <array>
#include <optional>
#include <vector>

// What a map object carries beside its shape. The 64 bytes mean what the attribute definitions of its code say; for a
// stand area they are the stand's key.
struct TAttriRec {
    static constexpr int dataSize = 64;

    quint8 flag = 0;
    std::array<char, dataSize> data{};
    Node anchor{0, 0};
    // Label style: flags (2 shown, 1 italic, 4 bold, 8 underline, 32 and more: not shown), height in tenths of a
    // millimetre, then five characters of label formula.
    std::array<quint8, 7> style{};
    Nodes chain;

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

// A line, or a ring of an area. Marker nodes (Node::isMarker) follow the real node they belong to; a ring's last node
// repeats its first.
struct Line {
    Nodes nodes;
    AttributeRecords attributes;

    // Of the real nodes; kept until the store changes the line. After changing `nodes` of a line of your own, call
    // changed().
    const Box& box() const;
    void changed() { box_ = {}; }
    bool degenerate() const; // fewer than two real nodes

    Line() = default;
    explicit Line(Nodes n) : nodes(std::move(n)) {}

private:
    mutable Box box_;
};

struct Ring : Line {
    using Line::Line;
    quint32 id = 0; // names a ring within its area in the store
};

// The outer ring first, then the holes.
struct Area {
    std::vector<Ring> rings;
    AttributeRecords attributes;

    const Box& box() const { return rings.front().box(); }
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
};

// A text (or a symbol string) under the name it is known by, with one or more placements, newest first.
struct TextGroup {
    QString name; // the register text
    std::vector<TextPlacement> placements;
    AttributeRecords attributes;
};

inline bool shown(const PointObject&) {
    return true;
}
inline bool shown(const TextGroup&) {
    return true;
}
