#!/usr/bin/env python3
"""Draws the sheet of the bench with Mapnik on one core and prints the best time in seconds.

mapnik_sheet.py LINES SIDE PIXELS [PICTURE]: each line of the file is KIND;CODE;WKT, y upward.
"""
import sys
import time

import mapnik

lines, side, pixels = sys.argv[1], int(sys.argv[2]), int(sys.argv[3])

STYLES = {
    "area": '<PolygonSymbolizer fill="rgb({r},{g},160)"/><LineSymbolizer stroke="#333333" stroke-width="1"/>',
    "line1": '<LineSymbolizer stroke="#b08050" stroke-width="0.8"/>',
    "line2": '<LineSymbolizer stroke="black" stroke-width="4"/><LineSymbolizer stroke="#ffe8a0" stroke-width="2.6"/>',
    "line3": '<LineSymbolizer stroke="#2060c0" stroke-width="1.3" stroke-dasharray="10,5"/>',
}


def style(name, key, body):
    return f'<Style name="{name}"><Rule><Filter>[key] = "{key}"</Filter>{body}</Rule></Style>'


names, xml = [], ""
for code in range(10):
    names.append(f"area{code}")
    xml += style(names[-1], f"area{code}", STYLES["area"].format(r=230 - 12 * code, g=120 + 10 * code))
for code in (1, 3, 2):
    names.append(f"line{code}")
    xml += style(names[-1], f"line{code}", STYLES[f"line{code}"])

sheet = mapnik.Map(pixels, pixels)
mapnik.load_map_from_string(sheet, f'<Map background-color="white">{xml}</Map>')
context = mapnik.Context()
context.push("key")
sources = {}
with open(lines) as file:
    for number, line in enumerate(file):
        kind, code, wkt = line.rstrip().split(";")
        feature = mapnik.Feature(context, number)
        feature["key"] = kind + code
        feature.geometry = mapnik.Geometry.from_wkt(wkt)
        sources.setdefault(kind + code, mapnik.MemoryDatasource()).add_feature(feature)
for name in names:
    if name in sources:
        layer = mapnik.Layer(name)
        layer.datasource = sources[name]
        layer.styles.append(name)
        sheet.layers.append(layer)
sheet.zoom_to_box(mapnik.Box2d(0, -side, side, 0))

best = 1e9
for _ in range(3):
    image = mapnik.Image(pixels, pixels)
    start = time.process_time()
    mapnik.render(sheet, image)
    best = min(best, time.process_time() - start)
print(best)
if len(sys.argv) > 4:
    image.save(sys.argv[4])
