#!/usr/bin/env python3
"""Makes the sample property's map, as kardump writes it, from its features and stands.

    convert.py MAP.geojson STANDS.csv TREE.csv BOKSTBR2.TAB > Ekbacken.txt

Run once; the text is the source from then on. Internal units are 0.1 m, (0, 0) is the sheet's north-west corner.
"""
import configparser
import csv
import json
import math
import os
import struct
import sys

features = json.load(open(sys.argv[1], encoding="utf-8"))
stands = {(r["SKIFTE"], r["AVDNR"]): r for r in csv.DictReader(open(sys.argv[2], encoding="utf-8"))
          if r["AVDSKIKT"] == "0" and r["AVDDEL"] == "0"}
species_group = {row[0]: row for row in csv.reader(open(sys.argv[3], encoding="utf-8"))}
group_column = species_group[next(iter(species_group))].index("SUMMA")
widths = open(sys.argv[4], "rb").read()
settings = configparser.ConfigParser(comment_prefixes=(";",))
settings.read(os.path.join(os.path.dirname(__file__), "..", "property.ini"))
head = settings["Ekbacken"]

west, south, east, north = features["bbox"]
UNITS_PER_METRE = 10
UNITS_PER_MM = 100  # on the map at 1:10 000


def place(p):
    return round((p[0] - west) * UNITS_PER_METRE), round((north - p[1]) * UNITS_PER_METRE)


def nodes(coordinates):
    out = []
    for p in map(place, coordinates):
        if not out or out[-1] != p:
            out.append(p)
    return " ".join("%d,%d" % p for p in out)


def quoted(text):
    return '"%s"' % "".join("\\x%02x" % ord(c) if ord(c) < 32 else "\\" + c if c in '"\\' else c for c in text)


def named(properties):
    name = properties.get("namn")
    # A name is kept but not shown; the map's own texts show what should be read.
    return " attribut %s stil 34,20,0,0,0,0,0" % quoted(name.ljust(40)) if name else ""


def key(parcel, number):
    parts = [(head["IDTYP"], 4), (head["REGION"], 12), (head["FASTID"], 9), (head["UPPDRAG"], 7), (parcel, 6),
             (number, 14), ("0", 2), ("0", 2), (head["TRAKT"], 4), (head["KOD"], 4)]
    return "".join(str(text).rjust(width) for text, width in parts)


def stand_code(stand):
    """The land-use theme's codes: see common/MapAreaCodes.h."""
    if stand["AGOSLAG"] != "0":
        return 130 + int(stand["AGOSLAG"])
    age = int(stand["ALDER"])
    if age == 0 or stand["TSLKOD1"] == "0":
        return 122
    shares = {}
    for i in range(1, 7):
        if stand["TSLKOD%d" % i] != "0":
            group = int(species_group[stand["TSLKOD%d" % i]][group_column])
            shares[group] = shares.get(group, 0) + int(stand["TSL%d" % i])
    group = max(shares, key=lambda g: (shares[g], -g))
    return 101 + group * 3 + (0 if age <= 40 else 1 if age <= 80 else 2)


def text_width(text, font, style, height):
    """In internal units; height in mm."""
    table = 2 + font * 2246 + 16 + style * 553 + 41
    value = lambda code: struct.unpack_from("<h", widths, table + 2 * code)[0]
    return sum(value(c) for c in text.encode("cp1252")) / value(0) * height * UNITS_PER_MM


def text(feature):
    properties = feature["properties"]
    # code, font, style table (1 italic, 2 bold), letter flags
    code, font, style, flags = {"gard": (1, 1, 2, 4), "vatten": (2, 1, 1, 1), "granne": (3, 1, 0, 0),
                                "terrang": (4, 1, 1, 1)}[properties["typ"]]
    height = properties["storlek"] / 10
    width = text_width(properties["text"], font, style, height)
    x, y = place(feature["geometry"]["coordinates"])
    angle = math.radians(properties["vinkel"])
    cosine, sine = math.cos(angle), -math.sin(angle)
    anchor = round(x - width / 2 * cosine), round(y - width / 2 * sine)
    if properties["vinkel"]:
        end = round(x + width * cosine), round(y + width * sine)
    else:
        end = round(anchor[0] + width), anchor[1]
    points = " ".join("%d,%d" % p for p in ((x, y), end, anchor))
    return "text %d %s plats %s %s läge=8 egen=%d,%d%s" % (
        code, quoted(properties["text"]), quoted(properties["text"]), points, flags, round(height * 10),
        " vriden" if properties["vinkel"] else "")


LINES = {"back": 20, "dike": 21, "traktorvag": 32, "skogsbilvag": 31, "vag": 35, "kraftledning": 40,
         "grannegrans": 8, "fastighetsgrans": 7}
AREAS = {"sjo": 195, "vandplan": 196, "byggnad": 197}
POINTS = {"gransmarke": 1, "kulturlamning": 2, "naturvardestrad": 3}

print("# Ekbacken 1:4, sheet 0101")
print("karta attribut bred")
for feature in features["features"]:
    properties, geometry = feature["properties"], feature["geometry"]
    kind, coordinates = properties["kind"], geometry["coordinates"]
    if kind == "avdelning":
        parcel, number = str(properties["skifte"]), str(properties["avdnr"])
        stand = stands[parcel, number]
        anchor = place((float(stand["KOORDX1"]), float(stand["KOORDY1"])))
        print("yta %d %s attribut %s ankare %d,%d stil 6,26,0,0,0,0,0" % (
            stand_code(stand), " hål ".join(map(nodes, coordinates)), quoted(key(parcel, number)), *anchor))
    elif kind == "hojdkurva":
        height = int(properties["hojd"])
        data = struct.pack("<i", height).decode("cp1252")
        print("linje %d %s attribut %s stil 34,16,0,0,0,0,0" % (11 if height % 25 == 0 else 10, nodes(coordinates),
                                                              quoted(data)))
    elif kind in LINES:
        print("linje %d %s%s" % (LINES[kind], nodes(coordinates), named(properties)))
    elif kind in AREAS:
        print("yta %d %s%s" % (AREAS[kind], " hål ".join(map(nodes, coordinates)), named(properties)))
    elif kind in POINTS:
        print("punkt %d %d,%d%s" % (POINTS[kind], *place(coordinates), named(properties)))
    elif kind == "text":
        print(text(feature))
    # Parcels have no areas of their own: their boundary is a line, and a click should find the stand.
