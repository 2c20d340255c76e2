// A sheet of a million nodes and its symbology, in the current map session.
#pragma once

#include "maplib/draw/OutputDriver.h"
#include "maplib/store/LagraTxt.h"
#include "maplib/store/MapEdit.h"
#include "maplib/symbology/LagraMan.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace LargeSheet {

constexpr int side = 40000; // map units of 0.03 mm: a sheet of 1.2 m

inline TManerDef area(int code, qint8 cyan, qint8 yellow) {
    TManerDef d(ObjectType::Area);
    d.Code = code;
    d.Pen[0].Cmyk = {cyan, 10, yellow, 0};
    d.Border = true;
    d.Pen[2].Cmyk = {0, 0, 0, 80};
    d.Pen[2].Width = 0.6f;
    return d;
}

inline TManerDef line(int code, float width, Cmyk color) {
    TManerDef d(ObjectType::Line);
    d.Code = code;
    d.Pen[0].Width = width;
    d.Pen[0].Cmyk = color;
    return d;
}

inline void symbology() {
    TManerListor& set = *LagraMan::Set();
    for (int code = 0; code < 10; ++code)
        set.add(area(code, qint8(10 + 5 * code), qint8(60 - 3 * code)));
    set.add(line(1, 0.5f, {10, 40, 60, 20})); // contours
    TManerDef road = line(2, 2.4f, {0, 0, 0, 100});
    road.LineKind = TManerDef::TwoPart;
    road.Pen[1].Width = 1.6f;
    road.Pen[1].Cmyk = {0, 10, 40, 0};
    set.add(road);
    TManerDef ditch = line(3, 0.8f, {90, 40, 0, 20});
    ditch.LineKind = TManerDef::Dashed;
    ditch.DashLength = 6;
    ditch.GapLength = 3;
    set.add(ditch);
    TManerDef text(ObjectType::Text);
    text.Code = 1;
    text.Height = 8;
    text.LetterOutline = true;
    text.Pen[1].Cmyk = {0, 0, 0, 0};
    text.Pen[1].Width = 2;
    set.add(text);
    LagraMan::RebuildLevelTables(set);
    ManerOrder& order = set.order[TManerListor::DrawOrder]; // areas beneath the rest
    std::stable_partition(order.begin(), order.end(),
                          [](const TManerOrderEntry& entry) { return entry.type == ObjectType::Area; });
}

inline int sheet() {
    std::mt19937 random(1);
    int nodes = 0;
    MapEdit edit;
    // 2,000 stands of 200 nodes that share their boundaries, as a grid with wavy sides.
    const int across = 50, down = 40, perSide = 50;
    auto wave = [](double t, int seed) { return 90 * std::sin(t * 12 + seed) + 40 * std::sin(t * 37 + seed * 3); };
    auto at = [&](int c, int r, int edge, double t) {
        const double w = double(side) / across, h = double(side) / down;
        if (edge == 0) // along the top
            return Node{int((c + t) * w), int(r * h + wave(t, r * 61 + c) * t * (1 - t) * 4)};
        return Node{int(c * w + wave(t, c * 67 + r + 9) * t * (1 - t) * 4), int((r + t) * h)};
    };
    for (int r = 0; r < down; ++r) {
        for (int c = 0; c < across; ++c) {
            Nodes ring;
            for (int i = 0; i < perSide; ++i)
                ring.push_back(at(c, r, 0, double(i) / perSide));
            for (int i = 0; i < perSide; ++i)
                ring.push_back(at(c + 1, r, 1, double(i) / perSide));
            for (int i = perSide; i > 0; --i)
                ring.push_back(at(c, r + 1, 0, double(i) / perSide));
            for (int i = perSide; i >= 0; --i)
                ring.push_back(at(c, r, 1, double(i) / perSide));
            nodes += int(ring.size());
            Area stand;
            stand.rings.emplace_back(std::move(ring));
            edit.add(int(random() % 10), std::move(stand));
            TextPlacement text;
            text.text = QString::number(r * across + c);
            text.start = {(2 * c + 1) * side / across / 2, (2 * r + 1) * side / down / 2};
            text.end = text.anchor = text.start;
            text.alignment = 5;
            edit.add(ObjectType::Text, 1, TextGroup{{}, {text}, {}});
        }
    }
    // Contours, roads and ditches wander over it.
    for (int i = 0; i < 3000; ++i) {
        Nodes wandering;
        double x = random() % side, y = random() % side, angle = random() % 628 / 100.0;
        for (int n = 0; n < 200; ++n) {
            wandering.push_back({int(x), int(y)});
            angle += (int(random() % 100) - 50) / 160.0;
            x = std::clamp(x + 25 * std::cos(angle), 0.0, double(side));
            y = std::clamp(y + 25 * std::sin(angle), 0.0, double(side));
        }
        nodes += int(wandering.size());
        edit.add(i % 20 == 0 ? 2 : i % 10 == 1 ? 3 : 1, Line(std::move(wandering)));
    }
    edit.commit();
    return nodes;
}

} // namespace LargeSheet
