// A planner's own property, of which nothing is as it is with the sample: the second one in a project folder apart,
// with a map in SWEREF 99 TM. Tests of keys, paths and coordinates use it beside the sample. They link plan_property.
#pragma once

#include "maplib/definitions/SheetIndex.h"
#include "maplib/state/RivData.h"
#include "maplib/store/KarText.h"
#include "plan/data/property/NewProperty.h"
#include "plan/data/property/StandRows.h"
#include "platform/base/Files.h"

#include <gtest/gtest.h>

namespace OwnProperty {

inline constexpr PointD northWest{501000, 6363000}; // of its stands, metres
inline constexpr int side = 200;                    // of each: 4 ha
inline constexpr int stands = 3;                    // 1/1 to 1/3, from west to east

// Into a copy of the installation.
inline TActProjPara make(const QString& home) {
    const TActProjPara property{home, home + "/Planer", "Åsen", "0101", "2025"};
    QString error;
    for (const char* name : {"Grannen", "Åsen"})
        EXPECT_TRUE(PropertyMaker::create({.projectFolder = property.projectFolder,
                                           .name = name,
                                           .year = property.year.toInt(),
                                           .title = QString::fromUtf8(name) + " 2:7",
                                           .county = 7},
                                          &error))
            << error.toStdString();

    PlanSession& session = PlanApp::take();
    EXPECT_TRUE(session.data.OppnaAllaReg(property.projectFolder, property.property, property.year));
    StandKey key(session.data.PropertyKeyHead());
    EXPECT_EQ(key.part(StandKey::FASTID), "2");
    key.set(StandKey::SKIFTE, u"1").set(StandKey::AVDDEL, u"0").set(StandKey::AVDSKIKT, u"0");
    key.set(StandKey::TRAKT, u"0").set(StandKey::KOD, u"0");

    // The template's sheet, moved.
    MapState map;
    EXPECT_TRUE(SheetIndex::read(Files::readAll(home + "/KV_MALL/KV_M0000").value_or(QByteArray()), map));
    constexpr double width = 5000;
    map.para.origin = {500000, 6365000};
    map.projection = {0, TProjektion::Grs80, 6378137, 298.257222101, "15", 0.9996, 0, 500000};
    TDelbladRec& sheet = map.sheet(1, 1);
    sheet.w = sheet.h = int(width / map.unitGround);
    sheet.corner1 = map.para.origin;
    sheet.corner2 = {map.para.origin.x + width, map.para.origin.y - width};

    QString text = QStringLiteral("karta attribut bred\n");
    StandRows rows(session.data);
    for (int number = 1; number <= stands; ++number) {
        rows.store(rows.newStand(key.set(StandKey::AVDNR, QString::number(number))));
        const auto at = [&](double east, double south) {
            const PointD place = map.toInternal({northWest.x + (number - 1 + east) * side, northWest.y - south * side});
            return QStringLiteral(" %1,%2").arg(int(place.x)).arg(int(place.y));
        };
        text += "yta 42" + at(0, 0) + at(1, 0) + at(1, 1) + at(0, 1) + at(0, 0) + " attribut \"" + key.text() +
                "\" ankare" + at(0.5, 0.5) + " stil 6,26,0,0,0,0,0\n";
    }
    rows.commit();
    PlanApp::giveBack(session);

    MapContents contents;
    EXPECT_TRUE(KarText::toMap(text, contents, error)) << error.toStdString();
    ByteWriter file;
    KarFile::write(file, contents);
    const QString folder = property.projectFolder + "/Åsen/Åsen";
    EXPECT_TRUE(Files::writeAll(folder + "0000", SheetIndex::write(map)) &&
                Files::writeAll(folder + "0101.KAR", file.data()));
    return property;
}

} // namespace OwnProperty
