/*
 * Builds a smaller TrueType file in memory. The wanted glyphs are first widened by the parts their
 * outlines refer to, then glyf and loca are written side by side so that offsets match, and last
 * come the directory and the tables. A dropped glyph keeps an empty range in loca, so glyph
 * numbers stay valid and hhea, hmtx and maxp are copied as they are.
 */
#include "runtime/print/subset.h"

namespace print {
namespace {

void put16(std::string& out, unsigned value) { out += {static_cast<char>(value >> 8), static_cast<char>(value)}; }
void put32(std::string& out, std::uint32_t value) { put16(out, value >> 16), put16(out, value & 0xFFFF); }

/** Calls back with the glyphs that an accented letter is made of. */
template <class Each>
void components(std::string_view outline, Each each) {
    enum Flag : unsigned { words = 1, scale = 8, more = 0x20, twoScales = 0x40, matrix = 0x80 };
    // A negative contour count marks a letter made of parts; an empty outline, as that of a space,
    // leaves here too.
    if (outline.size() < 10 || read16(outline, 0) < 0x8000) return;  // a plain outline
    unsigned flags = more;
    // A part takes 6 or 8 bytes, then 0, 2, 4 or 8 for its scaling. Flags 0x29 mean 8 + 2, so the
    // next part starts 10 bytes on.
    for (std::size_t at = 10; flags & more;) {
        flags = read16(outline, at);
        each(read16(outline, at + 2));
        at += flags & words ? 8 : 6;
        at += flags & scale ? 2 : flags & twoScales ? 4 : flags & matrix ? 8 : 0;
    }
}

std::uint32_t checksum(std::string_view table) {
    std::uint32_t sum = 0;
    for (std::size_t at = 0; at < table.size(); at += 4) sum += read32(table, at);
    return sum;
}

}  // namespace

std::string subsetOf(const Font& font, std::vector<bool> glyphs) {
    const std::string_view file = font.file(), loca = fontTable(file, "loca"), glyf = fontTable(file, "glyf");
    const bool wide = read16(fontTable(file, "head"), 50) != 0;
    const auto outline = [&](std::size_t glyph) {
        const std::size_t from = wide ? read32(loca, glyph * 4) : read16(loca, glyph * 2) * std::size_t(2);
        const std::size_t to = wide ? read32(loca, glyph * 4 + 4) : read16(loca, glyph * 2 + 2) * std::size_t(2);
        return glyf.substr(from, to - from);
    };
    glyphs.resize(font.glyphCount());
    glyphs[0] = true;
    // A part numbered below its user is found after the loop has passed it, so passes repeat until
    // one adds nothing.
    for (bool found = true; found;) {  // parts of parts
        found = false;
        for (std::size_t g = 0; g < glyphs.size(); ++g)
            if (glyphs[g])
                components(outline(g), [&](unsigned part) {
                    if (part < glyphs.size() && !glyphs[part]) found = glyphs[part] = true;
                });
    }

    std::string outlines, places;
    for (std::size_t g = 0; g < glyphs.size(); ++g) {
        put32(places, static_cast<std::uint32_t>(outlines.size()));
        if (glyphs[g]) outlines += outline(g);
        outlines.resize((outlines.size() + 3) / 4 * 4);
    }
    put32(places, static_cast<std::uint32_t>(outlines.size()));

    std::string head(fontTable(file, "head"));
    // loca is written with 32-bit offsets even where the source had the short form, so head must
    // say so.
    head.replace(50, 2, std::string("\0\1", 2));
    const std::pair<const char*, std::string> tables[] = {{"glyf", outlines},
                                                          {"head", head},
                                                          {"hhea", std::string(fontTable(file, "hhea"))},
                                                          {"hmtx", std::string(fontTable(file, "hmtx"))},
                                                          {"loca", places},
                                                          {"maxp", std::string(fontTable(file, "maxp"))}};
    std::string result("\0\1\0\0", 4), body;
    // For 6 tables: the largest power of two within is 4, 4 * 16 = 64, its exponent is 2, and 6 *
    // 16 - 64 = 32.
    for (const unsigned value : {6u, 64u, 2u, 32u}) put16(result, value);  // how many, and numbers that follow from it
    const std::size_t start = 12 + std::size(tables) * 16;
    for (const auto& [name, table] : tables) {
        result += name;
        put32(result, checksum(table));
        put32(result, static_cast<std::uint32_t>(start + body.size()));
        put32(result, static_cast<std::uint32_t>(table.size()));
        body += table;
        body.resize((body.size() + 3) / 4 * 4);
    }
    return result + body;
}

}  // namespace print
