/*
 * Turns the bytes of a TrueType file into advances, glyph numbers and kerning, and measures text
 * with them. The constructor parses once: fontTable finds a table, read16 and read32 take numbers
 * out of it, and Kerning fills a square matrix from the pair tables of GPOS. After that, walk goes
 * through a text letter by letter, and both width and place rest on it, so that a measured text
 * and a placed one agree. A font keeps a view of its file, not a copy, so the bytes have to
 * outlive it.
 */
#include "runtime/print/font.h"

#include "runtime/host/resource.h"
#include "runtime/values/text.h"

namespace print {

// Since a missing or short table reads as zeros, its counts come out as 0 and the loops over them
// do not run.
unsigned read16(std::string_view table, std::size_t at) {
    if (at + 2 > table.size()) return 0;
    return static_cast<unsigned char>(table[at]) * 256u + static_cast<unsigned char>(table[at + 1]);
}

std::uint32_t read32(std::string_view table, std::size_t at) {
    return static_cast<std::uint32_t>(read16(table, at)) << 16 | read16(table, at + 2);
}

// The directory starts at byte 12 and has 16 bytes for each table: name, checksum, offset, length.
// The third entry is at 12 + 2 * 16 = 44. The result is a view into `file`.
std::string_view fontTable(std::string_view file, std::string_view name) {
    for (unsigned i = 0; i < read16(file, 4); ++i)
        if (const std::size_t entry = 12 + i * 16; file.substr(entry, 4) == name)
            return file.substr(read32(file, entry + 8), read32(file, entry + 12));
    return {};
}

namespace {

int signed16(std::string_view table, std::size_t at) { return static_cast<std::int16_t>(read16(table, at)); }

/** Calls back with each glyph of a coverage table and its number there. */
template <class Each>
void covered(std::string_view table, Each each) {
    const unsigned count = read16(table, 2);
    for (unsigned i = 0; i < count; ++i) {
        if (read16(table, 0) == 1) {
            each(read16(table, 4 + i * 2), i);
            continue;
        }
        // Ranges take 6 bytes: first glyph, last glyph and the number of the first. A range from
        // 10 to 12 that starts at 5 calls back with (10, 5), (11, 6) and (12, 7).
        const unsigned first = read16(table, 4 + i * 6), last = read16(table, 6 + i * 6);
        for (unsigned g = first; g <= last; ++g) each(g, read16(table, 8 + i * 6) + g - first);
    }
}

// Answers the class of each glyph by its number. Glyphs that the table does not name stay in class
// 0; those from `glyphs` on are left out, as the vector has no room for them.
std::vector<unsigned> classes(std::string_view table, std::size_t glyphs) {
    std::vector<unsigned> all(glyphs);
    if (read16(table, 0) == 1) {
        for (unsigned i = 0; i < read16(table, 4); ++i)
            if (const std::size_t g = read16(table, 2) + i; g < glyphs) all[g] = read16(table, 6 + i * 2);
        return all;
    }
    for (unsigned i = 0; i < read16(table, 2); ++i)
        for (std::size_t g = read16(table, 4 + i * 6); g <= read16(table, 6 + i * 6) && g < glyphs; ++g)
            all[g] = read16(table, 8 + i * 6);
    return all;
}

/** Pairs of letters that stand closer together. Only the way to the next letter is ever changed. */
struct Kerning {
    std::vector<std::int16_t>& values;
    // Marks the pairs already decided, also those decided as 0, which `values` alone could not
    // tell from untouched ones.
    std::vector<bool> set;
    std::size_t glyphs;

    void put(std::size_t left, std::size_t right, int value) {
        if (left >= glyphs || right >= glyphs || set[left * glyphs + right]) return;
        values[left * glyphs + right] = static_cast<std::int16_t>(value);
        set[left * glyphs + right] = true;  // what comes first holds
    }
    // Each left glyph has a set of records of 4 bytes: the right glyph and the change. That size
    // holds only because read() turns other value formats away.
    void pairs(std::string_view table) {
        covered(table.substr(read16(table, 2)), [&](unsigned left, unsigned number) {
            const std::string_view set = table.substr(read16(table, 10 + number * 2));
            for (unsigned i = 0; i < read16(set, 0); ++i) put(left, read16(set, 2 + i * 4), signed16(set, 4 + i * 4));
        });
    }
    // The values form a matrix from byte 16 on, with a row for each left class. With a width of 5,
    // the classes 2 and 3 lead to 16 + (2 * 5 + 3) * 2 = 42. Zeros are put too, so a later table
    // changes nothing for a left glyph covered here.
    void byClass(std::string_view table) {
        const auto first = classes(table.substr(read16(table, 8)), glyphs);
        const auto second = classes(table.substr(read16(table, 10)), glyphs);
        const unsigned width = read16(table, 14);
        covered(table.substr(read16(table, 2)), [&](unsigned left, unsigned) {
            if (left >= glyphs) return;
            for (std::size_t right = 0; right < glyphs; ++right)
                put(left, right, signed16(table, 16 + (first[left] * width + second[right]) * 2));
        });
    }
    void read(std::string_view table) {
        // 4 stands for a change of the advance alone, 0 for no value on the right glyph. Other
        // combinations have records of another size and are skipped.
        if (read16(table, 4) != 4 || read16(table, 6) != 0) return;
        if (read16(table, 0) == 1) pairs(table);
        if (read16(table, 0) == 2) byClass(table);
    }
};

constexpr unsigned pairLookup = 2, extension = 9;

}  // namespace

Font::Font(std::string_view file) : file_(file) {
    const std::string_view head = fontTable(file, "head"), hhea = fontTable(file, "hhea");
    em_ = static_cast<int>(read16(head, 18));
    ascent_ = signed16(hhea, 4);
    descent_ = -signed16(hhea, 6);

    const std::string_view hmtx = fontTable(file, "hmtx");
    const unsigned widths = read16(hhea, 34), glyphs = read16(fontTable(file, "maxp"), 4);
    // Only the first `widths` glyphs have an entry of their own in hmtx; the others share the last
    // advance.
    for (unsigned g = 0; g < glyphs; ++g)
        advances_.push_back(static_cast<std::uint16_t>(read16(hmtx, std::min(g, widths - 1) * 4)));

    const std::string_view cmap = fontTable(file, "cmap"), map = cmap.substr(read32(cmap, 8));
    const unsigned doubled = read16(map, 6);  // twice the number of ranges
    // Letters from 0x2300 on have no entry, and glyph() answers 0 for them.
    glyphs_.resize(0x2300);
    for (unsigned i = 0; i < doubled; i += 2) {
        const std::size_t offsetAt = 16 + i + std::size_t(3) * doubled;
        const unsigned last = read16(map, 14 + i), first = read16(map, 16 + doubled + i);
        const unsigned delta = read16(map, 16 + i + 2 * doubled), offset = read16(map, offsetAt);
        for (std::size_t letter = first; letter <= last && letter < glyphs_.size(); ++letter) {
            // Without an offset the glyph is letter plus delta, modulo 65536: 65 + 65507 = 65572
            // becomes 36. With one, it comes from an array whose place is counted from the
            // position of the offset itself.
            const std::size_t glyph = offset ? read16(map, offsetAt + offset + (letter - first) * 2) : letter;
            glyphs_[letter] = static_cast<std::uint16_t>(glyph ? glyph + delta : 0);
        }
    }

    // Has to be sized before Kerning is made, which takes the size of its marks from it.
    kerning_.resize(advances_.size() * advances_.size());
    Kerning kerning{kerning_, std::vector<bool>(kerning_.size()), advances_.size()};
    const std::string_view gpos = fontTable(file, "GPOS"),
                           lookups = gpos.substr(std::min<std::size_t>(read16(gpos, 8), gpos.size()));
    for (unsigned i = 0; i < read16(lookups, 0); ++i) {
        const std::string_view lookup = lookups.substr(read16(lookups, 2 + i * 2));
        for (unsigned j = 0; j < read16(lookup, 4); ++j) {
            std::string_view table = lookup.substr(read16(lookup, 6 + j * 2));
            unsigned kind = read16(lookup, 0);
            if (kind == extension) {
                // An extension only wraps a table of another kind. The kind must be read before
                // `table` moves on, and the offset counts from the start of the wrapper.
                kind = read16(table, 2);
                table = table.substr(read32(table, 4));
            }
            if (kind == pairLookup) kerning.read(table);
        }
    }
}

const Font& Font::of(Face face) {
    // Built at the first call and kept. The order has to follow the values of Face, which serve as
    // the index.
    static const Font fonts[] = {Font(host::resource("font/regular.ttf")), Font(host::resource("font/medium.ttf")),
                                 Font(host::resource("font/semibold.ttf")), Font(host::resource("font/bold.ttf")),
                                 Font(host::resource("font/italic.ttf"))};
    return fonts[static_cast<int>(face)];
}

template <class Each>
int Font::walk(std::string_view text, int spacing, Each each) const {
    // Thousandths of the size become font units, cut to a whole number: 20 at an em of 2048 gives
    // 40.
    const int more = spacing * em_ / 1000;
    int x = 0;
    std::uint16_t before = 0;
    while (!text.empty()) {
        char32_t letter = static_cast<unsigned char>(text.front());
        if (letter < 0x80)
            text.remove_prefix(1);
        else
            letter = qv::takeCharacter(text);
        const std::uint16_t glyph = this->glyph(letter);
        if (before) x += kerning(before, glyph);
        each(glyph, letter, x);
        x += advance(glyph) + more;
        before = glyph;
    }
    // Spacing follows each letter, so the last one's is taken off again. Three letters of 1000
    // units with 40 between them and no kerning stand at 0, 1040 and 2080, and the width is 3120 -
    // 40 = 3080.
    return x ? x - more : 0;
}

int Font::width(std::string_view text, int spacing) const {
    return walk(text, spacing, [](std::uint16_t, char32_t, int) {});
}

int Font::place(std::string_view text, int spacing, std::vector<Placed>& letters) const {
    letters.clear();
    return walk(text, spacing,
                [&](std::uint16_t glyph, char32_t letter, int x) { letters.push_back({glyph, letter, x}); });
}

}  // namespace print
