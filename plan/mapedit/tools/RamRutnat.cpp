#include "plan/mapedit/tools/RamRutnat.h"

#include "maplib/draw/DrawingScope.h"
#include "maplib/state/RivData.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"

#include <cmath>
#include <numbers>

namespace RamRutnat {

namespace {

using std::numbers::pi;

double units(double mm) {
    return mm / RivData::UnitMm();
}

void line(MapEdit& edit, int code, Nodes nodes) {
    nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
    if (nodes.size() > 1)
        edit.add(code, Line(std::move(nodes)));
}

MapText text(int code, const QString& text, double heightMm, Node at, Node towards, int alignment) {
    const TManerDef& look = *LagraMan::GetDefinition(ObjectType::Text, code);
    MapText made{code, false, {}};
    made.placement.text = text;
    if (look.StylePrefix)
        made.placement.style = LetterStyle{quint8(look.Italic + 4 * look.Bold + 8 * look.Underline),
                                           quint8(std::clamp(int(std::lround(heightMm * 10)), 1, 255))};
    RitaText::SetTextPlacement(made, at, towards, bool(towards), false, false, alignment);
    return made;
}

void put(MapEdit& edit, const MapText& text) {
    edit.add(ObjectType::Text, text.code, TextGroup{{}, {text.placement}, {}});
}

class Frame {
public:
    Frame(MapEdit& edit, const Settings& settings, const Box& box, double width)
        : edit_(edit), settings_(settings), box_(box), width_(width) {}

    void draw() {
        const double most = std::min(double(box_.x1) - box_.x0, double(box_.y1) - box_.y0) / 2;
        const double radius = std::min(std::round(units(settings_.radius)), most);
        const int steps = int(std::sqrt(radius));
        const auto [x0, y0, x1, y1] = box_;
        if (steps < 1)
            line(edit_, settings_.frameCode, {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}, {x0, y0}});
        else
            rounded(qint32(radius), steps);
        if (settings_.kilometres)
            ticks(std::max(radius, std::floor(width_ / 2)));
    }

private:
    void rounded(qint32 r, int steps) {
        const auto [x0, y0, x1, y1] = box_;
        Nodes nodes{{x0 + r, y0}, {x1 - r, y0}};
        const auto arc = [&](Node centre, int quarter) {
            for (int k = quarter * steps + 1; k <= (quarter + 1) * steps; ++k) {
                const double angle = k * pi / 2 / steps;
                nodes.push_back({centre.x + qint32(std::lround(r * std::cos(angle))),
                                 centre.y + qint32(std::lround(r * std::sin(angle)))});
            }
        };
        arc({x1 - r, y0 + r}, 3);
        nodes.push_back({x1, y1 - r});
        arc({x1 - r, y1 - r}, 0);
        nodes.push_back({x0 + r, y1});
        arc({x0 + r, y1 - r}, 1);
        nodes.push_back({x0, y0 + r});
        arc({x0 + r, y0 + r}, 2);
        nodes.push_back({x0 + r, y0});
        line(edit_, settings_.frameCode, std::move(nodes));
    }

    void ticks(double inset) {
        const MapState& map = RivData::map();
        const PointD start = map.toWorld({box_.x0 + inset - 2, box_.y0 + inset - 2});
        const double step = 1000 / map.unitGround;
        const PointD first =
            map.toInternal({(std::floor(start.x / 1000) + 1) * 1000, std::floor(start.y / 1000) * 1000});
        for (double y = first.y; y < box_.y1 - inset; y += step)
            for (const qint32 x : {box_.x0, box_.x1})
                tick(RivMath::RoundCoord(PointD(x, y)), false, inset);
        for (double x = first.x; x < box_.x1 - inset; x += step)
            for (const qint32 y : {box_.y0, box_.y1})
                tick(RivMath::RoundCoord(PointD(x, y)), true, inset);
    }

    void tick(Node at, bool easting, double inset) {
        constexpr double height = 1.5;
        const qint32 half = qint32(std::lround(units(1)));
        const PointD world = RivData::ToWorld({double(at.x), double(at.y)});
        const QString number = QString::number(int((easting ? world.x : world.y) / 1000 + 0.5));
        const Node start = RivMath::RoundCoord(easting ? PointD(at.x + units(0.5), at.y + half - units(0.25))
                                                       : PointD(at.x + half - units(0.25), at.y - units(0.5)));
        const MapText label =
            text(settings_.kilometreText, number, height, start, easting ? Node() : Node{start.x, start.y - 100}, 7);
        const double width = RitaText::TextWidth(label, number);
        if (easting ? start.x + width >= box_.x1 - inset : start.y - width <= box_.y0)
            return;
        put(edit_, label);
        line(edit_, settings_.tickCode,
             easting ? Nodes{{at.x, at.y - half}, {at.x, at.y + half}}
                     : Nodes{{at.x - half, at.y}, {at.x + half, at.y}});
    }

    MapEdit& edit_;
    const Settings& settings_;
    const Box box_;
    const double width_;
};

class Grid {
public:
    Grid(MapEdit& edit, const Settings& settings, const Box& box) : edit_(edit), settings_(settings), box_(box) {}

    void draw() {
        const double width = double(box_.x1) - box_.x0, height = double(box_.y1) - box_.y0;
        const bool counted = settings_.rows && settings_.byCount;
        const double column = counted ? width / settings_.columnCount : units(settings_.columnWidth);
        const double row = counted ? height / settings_.rowCount : units(settings_.rowHeight);
        constexpr double finest = 2; // map units: closer lines are none
        if (column >= finest)
            columns(column, height);
        if (settings_.rows && row >= finest)
            rows(row);
    }

private:
    void columns(double step, double height) {
        const qint32 lean = qint32(std::lround(height * std::tan(settings_.angle * pi / 180)));
        QString label(settings_.digitsDown ? settings_.firstLetter : settings_.firstDigit);
        double x = box_.x0 + step;
        for (; std::lround(x) < box_.x1 - 10; x += step) {
            const Node foot{qint32(std::lround(x)), box_.y1};
            Node top{foot.x + lean, box_.y0};
            if (const qint32 edge = std::clamp(top.x, box_.x0, box_.x1); edge != top.x)
                top = {edge, qint32(std::lround(foot.y - height * (double(edge) - foot.x) / lean))};
            line(edit_, settings_.lineCode, {foot, top});
            place(label, qint32(std::lround(x - step / 2)), true);
        }
        if (const auto last = qint32(std::lround(x - step / 2)); last < box_.x1)
            place(label, last, true);
    }

    void rows(double step) {
        QString label(settings_.digitsDown ? settings_.firstDigit : settings_.firstLetter);
        double y = box_.y0 + step;
        for (; std::lround(y) < box_.y1; y += step) {
            const auto at = qint32(std::lround(y));
            line(edit_, settings_.lineCode, {{box_.x0, at}, {box_.x1, at}});
            place(label, qint32(std::lround(y - step / 2)), false);
        }
        if (const auto last = qint32(std::lround(y - step / 2)); last < box_.y1)
            place(label, last, false);
        const auto [x0, y0, x1, y1] = box_;
        line(edit_, settings_.lineCode, {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}, {x0, y0}});
    }

    // Beside the edge that a column or row begins at, and at its other end.
    void place(QString& label, qint32 at, bool column) {
        const double mm = column ? settings_.above : settings_.beside;
        const auto offset = qint32(std::lround(units(mm)));
        const int inside = mm > 0 ? 1 : mm < 0 ? -1 : 0;
        const int near = column ? 5 - 3 * inside : 5 - inside, far = column ? 5 + 3 * inside : 5 + inside;
        if (settings_.labels && settings_.rows) {
            one(label, column ? Node{at, box_.y0 + offset} : Node{box_.x0 + offset, at}, near);
            if (settings_.alsoBelow)
                one(label, column ? Node{at, box_.y1 - offset} : Node{box_.x1 - offset, at}, far);
        }
        label = labelAfter(label);
    }
    void one(const QString& label, Node at, int alignment) {
        int code = settings_.labelCode;
        if (!RivData::PointInDelblad(at) || !LagraMan::HasNamedDefinition(ObjectType::Text, code))
            return;
        const TManerDef& look = *LagraMan::GetDefinition(ObjectType::Text, code);
        put(edit_,
            text(code, label, settings_.labelHeight > 0 ? settings_.labelHeight : look.Height, at, {}, alignment));
    }

    MapEdit& edit_;
    const Settings& settings_;
    const Box box_;
};

Box grown(const Box& box, qint32 by) {
    return {box.x0 - by, box.y0 - by, box.x1 + by, box.y1 + by};
}

} // namespace

Settings& settings() {
    static Settings current;
    return current;
}

QString draw(const Settings& settings, Box extent, const Box& within, bool aroundObjects) {
    const DrawingScope keep;
    MapEdit edit;
    const TManerDef& look = *LagraMan::GetDefinition(ObjectType::Line, settings.frameCode);
    const auto width = qint32(std::lround(units(look.Pen[0].Width * RivData::SymbolFactors()[3])));
    if (settings.frame) {
        if (aroundObjects) {
            const Box outer = grown(extent, width);
            if (!within.contains({outer.x0, outer.y0}) || !within.contains({outer.x1, outer.y1}))
                return QStringLiteral("Ramen får ej plats på ritarean");
            extent = grown(outer, -(width / 2));
        }
        Frame(edit, settings, extent, width).draw();
    }
    if (settings.meridians)
        Grid(edit, settings, settings.frame && !aroundObjects ? grown(extent, -(width / 2)) : extent).draw();
    edit.commit();
    return {};
}

QString labelAfter(const QString& label) {
    if (label.isEmpty() || !label[0].isDigit())
        return label.isEmpty() ? label : QString(QChar(label[0].unicode() + 1));
    return QString::number(label.toInt() + 1).left(3);
}

double MeridianConvergence(PointD place, const TProjektion& grid) {
    constexpr double step = 1e-4; // of a radian, some 600 m
    RivMath::Geodetic north = RivMath::GridToGeodetic(RivMath::GridToGeodeticPara(grid), place);
    north.latitude += step;
    const PointD there = RivMath::GeodeticToGrid(RivMath::GeodeticToGridPara(grid), north);
    return std::atan2(there.x - place.x, there.y - place.y) * 180 / pi;
}

} // namespace RamRutnat
