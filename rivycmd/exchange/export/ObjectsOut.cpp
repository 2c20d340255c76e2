#include "rivycmd/exchange/export/ObjectsOut.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/geometry/BlockLib.h"
#include "maplib/store/AreaShapes.h"
#include "maplib/symbology/LagraMan.h"

#include <numbers>

namespace {

constexpr int lowerLeft = 7; // as the map numbers its alignments: rows from the top

int exchanged(int alignment) {
    return otherRows(alignment < 1 || alignment > 9 ? lowerLeft : alignment);
}

PointD turned(PointD step, double cosine, double sine) {
    return {step.x * cosine - step.y * sine, step.x * sine + step.y * cosine};
}

// Gives the lines and letters that drawing makes. Places are map units.
class Strokes : public OutputDriver {
public:
    Strokes(std::function<void(const std::vector<PointD>&)> line, std::function<void(const TextRun&)> text)
        : line_(std::move(line)), text_(std::move(text)) {}
    ~Strokes() override = default;

    void MoveTo(double x, double y) override {
        end();
        open_ = {{x, y}};
    }
    void LineTo(double x, double y) override { open_.push_back({x, y}); }
    void Dot(double x, double y) override {
        constexpr double metres = 2; // a dot is seen as a line of this length
        end();
        line_({{x, y}, {x + metres / RivData::UnitGround(), y}});
    }
    void Text(const TextRun& run) override {
        end();
        if (text_)
            text_(run);
    }
    void WideText(const TextRun& run) override { Text(run); }
    void Polygon(PolygonOp op, double x, double y) override { // a filled figure is seen by its outline
        switch (op) {
        case PolygonOp::OuterStart:
        case PolygonOp::HoleStart:
            close();
            open_ = {{x, y}};
            return;
        case PolygonOp::Node:
            return LineTo(x, y);
        case PolygonOp::Fill:
            return close();
        }
    }
    void end() {
        if (open_.size() > 1)
            line_(open_);
        open_.clear();
    }

private:
    void close() {
        if (open_.size() > 2 && open_.front() != open_.back())
            open_.push_back(open_.front());
        end();
    }
    std::vector<PointD> open_;
    std::function<void(const std::vector<PointD>&)> line_;
    std::function<void(const TextRun&)> text_;
};

} // namespace

void ObjectsOut::begin(ObjectType type, ObjectType source, int code) {
    std::vector<ExchangeObject::Part> parts = std::move(object_.parts);
    object_ = {};
    object_.parts = std::move(parts);
    object_.type = type;
    object_.source = source;
    object_.code = code;
    object_.key = key_;
    used_ = 0;
}

ExchangeObject::Part& ObjectsOut::part() {
    if (object_.parts.size() == used_)
        object_.parts.emplace_back();
    object_.parts[used_].clear();
    return object_.parts[used_++];
}

void ObjectsOut::give() {
    if (used_ == 0)
        return;
    object_.parts.resize(used_);
    take_(object_);
}

// ---- lines and areas ----

void ObjectsOut::lines(int code, const std::vector<const Line*>& lines) {
    if (job_.gaps != ExportJob::Ignored) {
        for (const Line* line : lines)
            pieces(*line, code);
        return;
    }
    begin(ObjectType::Line, ObjectType::Line, code);
    for (const Line* line : lines) {
        ExchangeObject::Part& places = part();
        for (const Node& node : line->nodes)
            if (!node.isMarker())
                places.push_back(place_(node));
        if (places.size() < 2)
            --used_;
    }
    if (used_ > 0)
        object_.label = object_.parts[0][0];
    give();
}

// Cut at its gaps; a gap begins and ends at nodes of the line.
void ObjectsOut::pieces(const Line& line, int code) {
    bool gap = false;
    const auto start = [&] {
        begin(ObjectType::Line, ObjectType::Line, code);
        object_.gap = gap;
        part();
    };
    const auto end = [&] {
        const CodeNames::Entry& entry = job_.names.ofGap(code);
        const bool asCode =
            job_.gaps == ExportJob::AsCode && (job_.simpleSelection || (entry.selected && !entry.name.isEmpty()));
        if (object_.parts[0].size() < 2 || (gap && !asCode))
            return;
        object_.label = object_.parts[0][0];
        give();
    };
    std::optional<PointD> last;
    start();
    for (const Node& node : line.nodes) {
        if (!node.isMarker()) {
            last = place_(node);
            object_.parts[0].push_back(*last);
        } else if (node.y == Node::gapMarker && last) {
            end();
            gap = !gap;
            start();
            object_.parts[0].push_back(*last);
        }
    }
    end();
}

void ObjectsOut::areas(int code, const std::vector<const Area*>& areas) {
    const TUtkorPara::As as = job_.output.as[std::size_t(ObjectType::Area)];
    if (as == TUtkorPara::Points) {
        for (const Area* area : areas)
            if (const auto inner = AreaShapes::innerPoint(AreaShapes::ringsOf(*area))) {
                begin(ObjectType::Point, ObjectType::Area, code);
                part().push_back(place_(*inner));
                object_.label = object_.parts[0][0];
                give();
            }
        return;
    }
    begin(as == TUtkorPara::Lines ? ObjectType::Line : ObjectType::Area, ObjectType::Area, code);
    object_.outer.clear();
    for (const Area* area : areas) {
        bool outer = true;
        for (const Ring& ring : area->rings) {
            ExchangeObject::Part& places = part();
            for (const Node& node : ring.nodes)
                if (!node.isMarker())
                    places.push_back(place_(node));
            if (!places.empty() && places.front() != places.back())
                places.push_back(places.front());
            if (places.size() < 4) {
                --used_;
                if (outer) // its holes are holes in nothing
                    break;
                continue;
            }
            if (outer)
                object_.outer.push_back(int(used_) - 1);
            outer = false;
        }
    }
    if (used_ > 0) {
        const AttributeRecords& records = areas[0]->attributes;
        object_.label = records.empty() ? object_.parts[0][0] : place_(records.front().anchor);
    }
    give();
}

// ---- points ----

void ObjectsOut::point(int code, const PointObject& point) {
    const CodeNames::PointExtra& extra = job_.names.extra(code);
    PointD at(point.at);
    std::optional<PointD> towards = point.towards ? std::optional<PointD>(point.towards) : std::nullopt;
    if (extra.angle != 0) {
        constexpr double reach = 10;                                        // mm
        const double before = towards ? RivMath::Bearing(at, *towards) : 0; // with y downward
        const double angle = before - extra.angle * std::numbers::pi / 180;
        towards = at + PointD(std::cos(angle), std::sin(angle)) * (reach / job_.unitMm);
    }
    if (extra.east != 0 || extra.north != 0) {
        PointD step = PointD(extra.east, -extra.north) * (RivData::SymbolFactors()[0] / job_.unitMm);
        if (towards) {
            const double length = RivMath::Distance(at, *towards);
            if (length > 0)
                step = turned(step, (towards->x - at.x) / length, (towards->y - at.y) / length);
            towards = *towards + step;
        }
        at = at + step;
    }
    const bool asText = job_.output.as[std::size_t(ObjectType::Point)] == TUtkorPara::Texts;
    begin(asText ? ObjectType::Text : ObjectType::Point, ObjectType::Point, code);
    const bool moved = at != PointD(point.at);
    part().push_back(moved ? RivData::ToWorld(at) : place_(point.at));
    if (towards)
        object_.towards = RivData::ToWorld(*towards);
    object_.label = object_.parts[0][0];
    if (asText) {
        const QString& name = job_.names.of(ObjectType::Point, code).name;
        object_.text = name.isEmpty() ? QStringLiteral("P%1").arg(code) : name;
        object_.height = object_.width = 1;
    }
    give();
}

// ---- texts ----

void ObjectsOut::text(ObjectType type, int code, const TextGroup& group) {
    const DrawingScope scope;
    MapText text{code, type == ObjectType::Symbol, {}};
    key_ = group.attributes.empty() ? QByteArray() : group.attributes.front().bytes().toByteArray();
    RitaText::SetTextRenderMode(true, false);
    for (const TextPlacement& one : group.placements) {
        text.placement = one;
        RitaText::LayoutText(text);
        placement(text, group.name);
    }
    key_.clear();
}

void ObjectsOut::placement(const MapText& text, const QString& group) {
    const bool symbols = text.symbols;
    const bool asText =
        job_.output.as[std::size_t(symbols ? ObjectType::Symbol : ObjectType::Text)] == TUtkorPara::Texts;
    if (symbols && !asText)
        return this->symbols(text, group);
    if (symbols || !(job_.splitBent && text.placement.bent))
        return textParts(text, group);
    const auto letter = [&](const TextRun& run) {
        begin(ObjectType::Text, ObjectType::Text, text.code);
        part().push_back(RivData::ToWorld({run.baseLeft.x(), run.baseLeft.y()}));
        object_.label = object_.parts[0][0];
        object_.towards = RivData::ToWorld({run.baseRight.x(), run.baseRight.y()});
        object_.text = run.text;
        object_.group = group;
        object_.height = run.heightMm * job_.heightFactor;
        object_.width =
            RivMath::Distance({run.baseLeft.x(), run.baseLeft.y()}, {run.baseRight.x(), run.baseRight.y()}) *
            job_.unitMm * job_.heightFactor;
        object_.italic = run.italic;
        give();
    };
    Strokes driver([](const auto&) {}, letter);
    Grafikli::SetDriver(&driver);
    RitaText::DrawPlacementThroughDriver(text);
    Grafikli::SetDriver(nullptr);
}

void ObjectsOut::textParts(const MapText& text, const QString& group) {
    const TextPlacement& p = text.placement;
    const int code = text.code;
    const ObjectType source = text.type();
    static const TManerDef plain(ObjectType::Text);
    const TManerDef* found = LagraMan::GetDefinition(source, code);
    const TManerDef& definition = found ? *found : plain;
    const double height = p.style ? p.style->height / 10.0 : double(definition.Height);
    const bool italic = p.style ? p.style->flags & 1 : definition.Italic;

    QStringList parts{p.text};
    if (job_.splitHyphenated && !text.symbols && !p.bent && definition.LineBreak)
        parts = p.text.split(QLatin1Char(definition.LineBreak));
    const double whole = RitaText::TextWidth(text, p.text);
    const double line = (definition.Spacing > 0 ? height + double(definition.Spacing) : 1.2 * height) / job_.unitMm;
    const bool lowerLeftOnly = job_.format->lowerLeft && job_.format->lowerLeft(job_) && !p.bent;
    const PointD shift = lowerLeftOnly || parts.size() > 1 ? RitaText::AlignmentOffset(text, lowerLeft) : PointD();
    const int alignment = lowerLeftOnly || parts.size() > 1 ? 1 : exchanged(p.alignment);
    for (qsizetype i = 0; i < parts.size(); ++i) {
        const double width = parts.size() > 1 ? RitaText::TextWidth(text, parts[i]) : whole;
        PointD step = shift;
        if (i > 0)
            step = step + turned({(whole - width) / 2, line * double(i)}, text.cosine, text.sine);
        begin(ObjectType::Text, source, code);
        const bool moved = step != PointD();
        part().push_back(moved ? RivData::ToWorld(PointD(p.start) + step) : place_(p.start));
        object_.label = object_.parts[0][0];
        if ((p.rotated || p.spread || p.bent) && p.end != p.start)
            object_.towards = RivData::ToWorld(PointD(p.end) + step);
        object_.text = parts[i];
        RitaText::ConvertSpecialLetters(object_.text, false);
        if (!text.symbols && parts.size() == 1 && definition.LineBreak != '\\')
            object_.lineBreak = QLatin1Char(definition.LineBreak);
        object_.group = group;
        object_.alignment = alignment;
        object_.height = height * job_.heightFactor;
        object_.width = width * job_.unitMm * job_.heightFactor;
        object_.italic = italic;
        object_.stretched = p.spread;
        if (p.spread && whole > 0) {
            const double length =
                p.bent ? whole + std::max(RitaText::LetterCount(text, p.text) - 1, 0) * text.letterSpacing
                       : RivMath::DistanceInt(p.start, p.end);
            object_.spread = std::max(0.0, std::nearbyint((length - whole) * 100 / whole));
        }
        if (p.bent)
            for (const Node& node : p.bend)
                object_.bend.push_back(place_(node));
        give();
    }
}

// Each number of the string by itself, by its middle.
void ObjectsOut::symbols(const MapText& text, const QString& group) {
    const TextPlacement& p = text.placement;
    const int code = text.code;
    const TManerDef* definition = LagraMan::GetDefinition(ObjectType::Symbol, code);
    const double height = p.style && p.style->height ? p.style->height / 10.0
                          : definition               ? double(definition->Height)
                                                     : 2;
    const double spacing = (definition ? double(definition->Spacing) : 0) / job_.unitMm, size = height / job_.unitMm;
    const QStringList lines = p.text.split(u'|');
    const PointD first(RitaSymb::FirstSymbolOffset(text, p.start));
    for (qsizetype i = 0; i < lines.size(); ++i) {
        double along = 0;
        int position = 0;
        while (const auto ref = RitaSymb::ParseSymbolNumber(lines[i], position)) {
            const double width = RitaSymb::SymbolStringWidth(text, QString::number(ref->number));
            const PointD middle =
                first + turned({along + width / 2, double(i) * (size + spacing) - size / 2}, text.cosine, text.sine);
            begin(ObjectType::Symbol, ObjectType::Symbol, code);
            part().push_back(RivData::ToWorld(middle));
            object_.label = object_.parts[0][0];
            if (p.rotated)
                object_.towards = RivData::ToWorld(middle + PointD(text.cosine, text.sine) * 100);
            object_.text = QString::number(RitaSymb::ExtNumberOf(ref->number));
            object_.group = group;
            object_.alignment = 5;
            object_.height = height * job_.heightFactor;
            object_.width = width * job_.unitMm * job_.heightFactor;
            give();
            if (!ref->raised)
                along += width + spacing;
        }
    }
}

void ObjectsOut::strokes(ObjectType type, int code) {
    const auto line = [&](const std::vector<PointD>& nodes) {
        begin(ObjectType::Line, type, code);
        for (ExchangeObject::Part& places = part(); const PointD& node : nodes)
            places.push_back(RivData::ToWorld(node));
        object_.label = object_.parts[0][0];
        give();
    };
    const DrawingScope scope;
    Strokes driver(line, {});
    Grafikli::SetDriver(&driver);
    const Box map = BlockLib::MapExtent(false); // texts out of view are not drawn
    Grafikli::SetViewReal(false, 0, 0, map.x1 - map.x0, map.y1 - map.y0, 1, map.x0, map.y0);
    RitaText::SetTextRenderMode(true, true);
    if (type == ObjectType::Point)
        RitaPunk::DrawPointCode(code, 0, true);
    else
        RitaText::DrawTextCode(code, 0, false);
    driver.end();
    Grafikli::SetDriver(nullptr);
}
