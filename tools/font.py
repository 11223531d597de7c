#!/usr/bin/env python3
"""font.py SOURCE.otf TARGET: the suite's own cut of Inter for screen and paper.

Figures get one width by default, so that columns align; Latin letters with their kerning stay. A target that ends in
.ttf gets TrueType outlines, which printers and PDF take as they are; the others look crisper on a screen. The licence asks for no other name, but a font of the same name
on the user's system must not be taken instead.
"""
import sys

from fontTools import subset
from fontTools.pens.cu2quPen import Cu2QuPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTFont, newTable

FAMILY = "Quorvis"
LETTERS = [*range(0x20, 0x7F), *range(0xA0, 0x180), *range(0x2010, 0x2027), 0x2030, 0x2039, 0x203A, *range(0x20A0, 0x20C0),
           0x2122, *range(0x2190, 0x2194), 0x2212, 0x2248, 0x2260, 0x2264, 0x2265]


def tabular_figures(font):
    """The characters 0 to 9 show the figures of equal width."""
    table = font["GSUB"].table
    feature = next(r.Feature for r in table.FeatureList.FeatureRecord if r.FeatureTag == "tnum")
    swap = {}
    for lookup in feature.LookupListIndex:
        for part in table.LookupList.Lookup[lookup].SubTable:
            swap.update(getattr(part, "ExtSubTable", part).mapping)
    for cmap in font["cmap"].tables:
        for figure in range(ord("0"), ord("9") + 1):
            if figure in cmap.cmap:
                cmap.cmap[figure] = swap.get(cmap.cmap[figure], cmap.cmap[figure])


def true_type(font):
    glyphs, shapes = font.getGlyphSet(), {}
    for name in font.getGlyphOrder():
        pen = TTGlyphPen(glyphs)
        glyphs[name].draw(Cu2QuPen(pen, max_err=1.5, reverse_direction=True))
        shapes[name] = pen.glyph()
    font["loca"], font["glyf"] = newTable("loca"), newTable("glyf")
    font["glyf"].glyphOrder, font["glyf"].glyphs = font.getGlyphOrder(), shapes
    del font["CFF "]
    maxp = font["maxp"]
    maxp.tableVersion = 0x00010000
    for field in ("maxTwilightPoints", "maxStorage", "maxFunctionDefs", "maxInstructionDefs", "maxStackElements",
                  "maxSizeOfInstructions", "maxComponentElements"):
        setattr(maxp, field, 0)
    maxp.maxZones = 1
    font["post"].formatType = 3.0
    font.sfntVersion = "\000\001\000\000"


def rename(font):
    names = font["name"]
    style = str(names.getName(17, 3, 1) or names.getName(2, 3, 1))
    texts = {1: FAMILY if style in ("Regular", "Bold", "Italic") else f"{FAMILY} {style}",
             2: style if style in ("Regular", "Bold", "Italic") else "Regular",
             3: f"{FAMILY} {style}", 4: f"{FAMILY} {style}", 6: f"{FAMILY}-{style.replace(' ', '')}", 16: FAMILY, 17: style}
    kept = {n: str(names.getName(n, 3, 1)) for n in (0, 5, 13, 14)}
    names.names = []
    for number, text in {**kept, **texts}.items():
        names.setName(text, number, 3, 1, 0x409)


def main(source, target):
    font = TTFont(source)
    tabular_figures(font)
    options = subset.Options(layout_features=["kern"], name_IDs=["*"], hinting=not target.endswith(".ttf"), notdef_outline=True)
    cutter = subset.Subsetter(options)
    cutter.populate(unicodes=LETTERS)
    cutter.subset(font)
    if target.endswith(".ttf"):
        true_type(font)
    rename(font)
    font.save(target)


main(*sys.argv[1:])
