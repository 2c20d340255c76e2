// The check functions on points, texts and symbol strings, and the one that gives objects attributes.
#include "maplib/definitions/LagraKod.h"
#include "maplib/definitions/RivUrval.h"
#include "maplib/draw/RitaPunk.h"
#include "maplib/draw/RitaSymb.h"
#include "maplib/draw/RitaText.h"
#include "maplib/draw/StateScope.h"
#include "maplib/geom/LinePieces.h"
#include "maplib/geom/SegmentIndex.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"
#include "platform/base/Numbers.h"
#include "rivycmd/check/functions/Walks.h"

#include <QHash>
#include <numbers>

namespace {

double unitsOf(double mm) {
    return RivData::UnitMm() > 0 ? mm / RivData::UnitMm() : 0;
}

// Each object of a code: `change` tells whether it has changed it.
template <class T> void each(ObjectType type, int code, const std::function<bool(T&)>& change) {
    MapEdit edit;
    for (const Ref<T> ref : edit.objects<T>(type, code))
        if (T object = *edit.find(ref); change(object))
            *edit.change(ref) = std::move(object);
    edit.commit();
}

} // namespace

void CheckFunctions::movePoints(CheckSheet& sheet) {
    const auto& para = sheet.para.move;
    if (!RivData::IsCodeSelected(ObjectType::Point, para.code))
        return;
    const Node step{Numbers::toInt32(unitsOf(para.east)), -Numbers::toInt32(unitsOf(para.north))};
    constexpr double arm = 10; // mm
    const auto moved = [&](Node at) { return RivMath::RoundCoord(PointD(at) + PointD(step)); };
    each<PointObject>(ObjectType::Point, para.code, [&](PointObject& point) {
        sheet.watch(u"Flyttar punkter..", para.code);
        ++sheet.count(ObjectType::Point, para.code).count;
        if (para.turn != 0) { // y grows southward, so that more degrees turn clockwise on the map
            const double now = point.towards ? RivMath::BearingDegrees(point.at, point.towards) : 0;
            const double angle = (now + para.turn) * std::numbers::pi / 180, length = unitsOf(arm);
            point.towards = {point.at.x + qint32(std::cos(angle) * length),
                             point.at.y + qint32(std::sin(angle) * length)};
        }
        point.at = moved(point.at);
        if (point.towards)
            point.towards = moved(point.towards);
        return para.turn != 0 || step != Node{0, 0};
    });
}

// ---- texts ----

namespace {

// As people count them the lowest row comes first, in the store the uppermost.
int storedAlignment(int number) {
    return number >= 1 && number <= 3 ? number + 6 : number >= 7 && number <= 9 ? number - 6 : number;
}

} // namespace

void CheckFunctions::alignTexts(CheckSheet& sheet) {
    const QChar from = sheet.para.alignment.from.toUpper(), to = sheet.para.alignment.to.toUpper();
    forTextTypes([&](ObjectType type) {
        forCodes(type, true, [&](int code) {
            const TManerDef* definition = LagraMan::GetDefinition(type, code);
            const int wanted = to != u'D' ? to.digitValue() : definition ? definition->DefaultAlignment : 0;
            if (wanted < 1 || wanted > 9)
                return;
            const int alignment = storedAlignment(wanted);
            each<TextGroup>(type, code, [&](TextGroup& group) {
                bool changed = false;
                for (TextPlacement& placement : group.placements) {
                    sheet.watch(u"Textlägen..", code);
                    if ((from != u'A' && placement.alignment != storedAlignment(from.digitValue())) ||
                        placement.alignment == alignment || placement.bent)
                        continue;
                    MapText text{code, type == ObjectType::Symbol, placement};
                    RitaText::LayoutText(text);
                    const PointD step = RitaText::AlignmentOffset(text, alignment);
                    RitaText::SetTextPlacement(text, RivMath::RoundCoord(PointD(placement.start) + step),
                                               RivMath::RoundCoord(PointD(placement.end) + step), placement.rotated,
                                               placement.spread, false, alignment);
                    placement = text.placement;
                    changed = true;
                    ++sheet.count(type, code).count;
                }
                return changed;
            });
        });
    });
}

void CheckFunctions::markSameTexts(CheckSheet& sheet) {
    enum { MapTexts = 0, RegisterTexts = 1 };
    const auto& para = sheet.para.sameTexts;
    const double distance = unitsOf(para.distance);
    struct Text {
        Node at;
        int group;
    };
    std::vector<std::pair<int, Node>> marks; // point codes and places
    forCodes(ObjectType::Text, true, [&](int code) {
        QHash<QString, std::vector<Text>> texts; // in the order of the walk
        int number = 0;
        for (const TextGroup& group : mapStore().texts(code)) {
            ++number;
            for (const TextPlacement& placement : group.placements) {
                const QString& text = para.among == MapTexts ? placement.text : group.name;
                if (text.isEmpty()) {
                    ++sheet.count(ObjectType::Text, code).count;
                    ++sheet.count(ObjectType::Text, code).second;
                    marks.emplace_back(para.emptyPoint, placement.start);
                } else if (para.among == MapTexts || text.compare(u"x", Qt::CaseInsensitive) != 0) {
                    texts[text.toCaseFolded()].push_back({placement.start, number});
                }
            }
        }
        for (const std::vector<Text>& same : std::as_const(texts))
            for (auto text = same.begin(); text != same.end(); ++text) {
                sheet.watch(u"Lika texter..", code);
                if (std::any_of(text + 1, same.end(), [&](const Text& later) {
                        return (para.among != RegisterTexts || later.group != text->group) &&
                               RivMath::DistanceInt(text->at, later.at) < distance;
                    })) {
                    ++sheet.count(ObjectType::Text, code).count;
                    marks.emplace_back(para.point, text->at);
                }
            }
    });
    MapEdit edit;
    for (const auto& [code, at] : marks)
        edit.add(code, PointObject{at, {}, {}});
    edit.commit();
}

// ---- points to texts and back ----

namespace {

using Side = decltype(CheckParameters::exchange.from);
constexpr std::array sideTypes{ObjectType::Point, ObjectType::Text, ObjectType::Symbol};

class Exchange {
public:
    explicit Exchange(CheckSheet& sheet)
        : sheet_(sheet), from_(sheet.para.exchange.from), to_(sheet.para.exchange.to) {}

    void run() {
        for (const Side* side : {&from_, &to_})
            if (!Codes::valid(sideTypes[size_t(side->type)], side->code)) {
                sheet_.error = QStringLiteral("Koden %1 finns inte").arg(side->code);
                return;
            }
        if (from_.type == to_.type && from_.code == to_.code)
            return;
        from_.type == 0 ? points() : groups();
        edit_.commit();
    }

private:
    CodeCount& count() { return sheet_.count(sideTypes[size_t(from_.type)], from_.code); }

    // A symbol string must name symbols that there are.
    bool possible(const QString& text) const {
        const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Symbol, to_.code);
        if (to_.type != 2 || (definition && definition->TrueType))
            return true;
        int position = 0;
        const auto symbol = RitaSymb::NextSymbolRef(to_.text.isEmpty() ? text : to_.text, position);
        return symbol && symbol->record;
    }

    void make(Node at, Node towards, const QString& text, const AttributeRecords& attributes) {
        if (to_.type == 0) {
            edit_.add(to_.code, PointObject{at, towards, attributes});
            return;
        }
        MapText made{to_.code, to_.type == 2, {}};
        made.placement.text = to_.text.isEmpty() ? text : to_.text;
        constexpr int middle = 5;
        RitaText::SetTextPlacement(made, at, towards ? towards : at, bool(towards), false, false, middle);
        edit_.add(sideTypes[size_t(to_.type)], to_.code, TextGroup{{}, {made.placement}, attributes});
    }

    void points() {
        const QString text = u'P' + QString::number(from_.code);
        if (!possible(text))
            return;
        for (const Ref<PointObject> ref : edit_.points(from_.code)) {
            const PointObject point = *edit_.find(ref);
            edit_.remove(ref);
            make(point.at, point.towards, text, point.attributes);
            ++count().count;
        }
    }

    void groups() {
        const auto concerned = [&](const TextPlacement& placement) {
            return (from_.text.isEmpty() || placement.text == from_.text) && possible(placement.text);
        };
        for (const Ref<TextGroup> ref : edit_.objects<TextGroup>(sideTypes[size_t(from_.type)], from_.code)) {
            TextGroup group = *edit_.find(ref);
            const auto changed = std::count_if(group.placements.begin(), group.placements.end(), concerned);
            if (changed == 0)
                continue;
            count().count += int(changed);
            if (from_.type == to_.type) { // a group goes as a whole
                for (TextPlacement& placement : edit_.change(ref)->placements)
                    if (!to_.text.isEmpty() && concerned(placement))
                        placement.text = to_.text;
                edit_.move(ref, to_.code);
                continue;
            }
            for (const TextPlacement& placement : group.placements)
                if (concerned(placement))
                    make(placement.start, placement.rotated ? placement.end : Node(), placement.text, group.attributes);
            std::erase_if(group.placements, concerned);
            if (group.placements.empty())
                edit_.remove(ref);
            else
                *edit_.change(ref) = std::move(group);
        }
    }

    MapEdit edit_;
    CheckSheet& sheet_;
    const Side &from_, &to_;
};

} // namespace

void CheckFunctions::exchangePointsTexts(CheckSheet& sheet) {
    Exchange(sheet).run();
}

// ---- points onto lines ----

namespace {

class PointSnapper {
public:
    explicit PointSnapper(CheckSheet& sheet) : sheet_(sheet), para_(sheet.para.snap) {
        most_ = unitsOf(para_.positive);
        least_ = para_.alongTurn ? unitsOf(para_.negative) : most_;
        for (const Line& line : mapStore().lines(para_.line)) {
            quint32 before = none;
            NodeEdit::eachSegment(line.nodes, [&](Node a, Node b, bool) {
                const quint32 id = quint32(segments_.size());
                segments_.push_back({a, b, before, none});
                if (before != none)
                    segments_[before].next = id;
                index_.add({id, id, a, b});
                before = id;
            });
        }
        if (const auto size = RitaPunk::SymbolSize(para_.point); para_.rightAngles)
            symbol_ = para_.alongTurn ? size.width : size.height;
    }

    void run() {
        each<PointObject>(ObjectType::Point, para_.point, [&](PointObject& point) {
            sheet_.watch(u"Snappar punkter..", para_.point);
            return (point.towards || para_.straight) && snap(point);
        });
    }

private:
    static constexpr quint32 none = ~0u;
    struct Piece {
        Node a, b;
        quint32 before, next;
    };
    struct Place {
        quint32 segment = none;
        PointD at;
        double distance = 0;
    };

    bool snap(PointObject& point) {
        const bool axis = para_.alongTurn && point.towards;
        Place place;
        if (axis)
            place = alongAxis(point);
        else if (!para_.alongTurn || para_.rightAngles)
            place = nearest(point.at);
        CodeCount& count = sheet_.count(ObjectType::Point, para_.point);
        if (place.segment == none) {
            ++count.second;
            sheet_.actions.add(
                {para_.point, false, QStringLiteral("Punkt ej om snappad"), QStringLiteral("#RITPUNKT"), point.at});
            return false;
        }
        const Node at = RivMath::RoundCoord(place.at);
        const Node step{at.x - point.at.x, at.y - point.at.y};
        count.count += std::abs(step.x) > 1 || std::abs(step.y) > 1;
        const PointObject before = point;
        point.at = at;
        if (point.towards)
            point.towards = {point.towards.x + step.x, point.towards.y + step.y};
        if (para_.rightAngles)
            turn(point, place.segment);
        return point.at != before.at || point.towards != before.towards;
    }

    Box reach(Node at) const {
        const int r = int(std::ceil(std::max(most_, least_))) + 1;
        return {at.x - r, at.y - r, at.x + r, at.y + r};
    }

    // Where lines cross the point's own direction, or the one at right angles to it.
    Place alongAxis(const PointObject& point) const {
        const PointD from = point.at, way = PointD(point.towards) - from;
        const RivMath::Frame frame(from, para_.turnAsLine ? from + PointD(-way.y, way.x) : PointD(point.towards));
        Place best;
        index_.near(reach(point.at), [&](const SegmentIndex::Entry& entry) {
            const PointD a = frame.WorldToFrame(entry.a), b = frame.WorldToFrame(entry.b);
            if ((a.y > 0 && b.y > 0) || (a.y < 0 && b.y < 0) || a.y == b.y)
                return true;
            const double along = a.x + (b.x - a.x) * a.y / (a.y - b.y);
            const bool fits = along >= 0 ? along < most_ : -along < least_;
            if (fits && (best.segment == none || std::abs(along) < best.distance))
                best = {entry.id, frame.FrameToWorld({along, 0}), std::abs(along)};
            return true;
        });
        return best;
    }

    Place nearest(Node at) const {
        Place best;
        index_.near(reach(at), [&](const SegmentIndex::Entry& entry) {
            const RivMath::Foot foot = RivMath::FootOn(at, entry.a, entry.b);
            if (foot.distance <= std::max(most_, least_) && (best.segment == none || foot.distance < best.distance))
                best = {entry.id, foot.at, foot.distance};
            return true;
        });
        return best;
    }

    // Along the line at the new place, or across it. Near a corner the line's direction is that between the two sides.
    void turn(PointObject& point, quint32 segment) const {
        const Piece& piece = segments_[segment];
        const auto directionOf = [](const Piece& p) {
            const double length = RivMath::DistanceInt(p.a, p.b);
            return length > 0 ? (1 / length) * (PointD(p.b) - PointD(p.a)) : PointD();
        };
        PointD direction = directionOf(piece);
        if (piece.before != none && RivMath::DistanceInt(point.at, piece.a) < symbol_ / 2)
            direction = direction + directionOf(segments_[piece.before]);
        else if (piece.next != none && RivMath::DistanceInt(point.at, piece.b) < symbol_ / 2)
            direction = direction + directionOf(segments_[piece.next]);
        const RivMath::Frame frame(point.at, PointD(point.at) + 1000 * direction);
        if (!frame)
            return;
        constexpr double arm = 100;
        const PointD now =
            frame.WorldToFrame(point.towards ? PointD(point.towards) : PointD(point.at) + PointD(arm, 0));
        const auto atLeast = [&](double value) { return value < 0 ? std::min(value, -arm) : std::max(value, arm); };
        const PointD wanted = para_.turnAsLine ? PointD(atLeast(now.x), 0) : PointD(0, atLeast(now.y));
        const Node towards = RivMath::RoundCoord(frame.FrameToWorld(wanted));
        if (towards != point.at)
            point.towards = towards;
    }

    CheckSheet& sheet_;
    const decltype(CheckParameters::snap)& para_;
    double most_ = 0, least_ = 0, symbol_ = 1;
    std::vector<Piece> segments_;
    SegmentIndex index_;
};

} // namespace

void CheckFunctions::snapPoints(CheckSheet& sheet) {
    PointSnapper(sheet).run();
}

// ---- attributes ----

namespace {

// Into the fields in their order; an empty value leaves its field, two quotes empty it.
QByteArray withValues(QByteArray data, int definition, const QString& values) {
    const auto& fields = LagraKod::Definition(definition)->fields;
    const QStringList tokens = values.split(u',');
    for (qsizetype i = 0; i < std::min(tokens.size(), qsizetype(fields.size())); ++i)
        if (!tokens[i].isEmpty())
            LagraKod::PutFieldValue(fields[size_t(i)], data,
                                    tokens[i] == QLatin1String("\"\"") ? QString() : tokens[i]);
    return data;
}

template <class T>
void setAttributesOf(ObjectType type, CheckSheet& sheet, const TKodSelektering& chosen, MapEdit& edit) {
    const auto& para = sheet.para.attributes;
    forCodes(type, true, [&](int code) {
        if (!chosen.selected(type, code))
            return;
        for (const Ref<T> object : edit.objects<T>(type, code)) {
            sheet.watch(u"Attribut..", code);
            int definition = LagraKod::DefinitionOfCode(type, code);
            const AttributeRecords& records = edit.find(object)->attributes;
            if (definition < 0 || (para.onlyWithout && !records.empty()))
                continue;
            QByteArray data = LagraKod::DataOf(records, definition);
            if (data.isEmpty())
                data = LagraKod::BuildAttributeData(definition, LagraKod::Definition(definition)->fields);
            LagraKod::PutData(edit.change(object)->attributes, definition, withValues(data, definition, para.values));
            ++sheet.count(type, code).count;
        }
    });
}

} // namespace

void CheckFunctions::setAttributes(CheckSheet& sheet) {
    const TKodSelektering chosen = RivUrval::ParseCodeSelection(sheet.para.attributes.selection);
    MapEdit edit;
    setAttributesOf<PointObject>(ObjectType::Point, sheet, chosen, edit);
    setAttributesOf<Line>(ObjectType::Line, sheet, chosen, edit);
    setAttributesOf<Area>(ObjectType::Area, sheet, chosen, edit);
    forTextTypes([&](ObjectType type) { setAttributesOf<TextGroup>(type, sheet, chosen, edit); });
    edit.commit();
}
