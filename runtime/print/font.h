#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

#include "runtime/print/pages.h"

namespace print {

/**
 * Widths and kerning of the program's own typeface, read from its file: a page comes out the same on every system. Lengths
 * are units of the font, em() of them are the size of the letters.
 */
class Font {
  public:
    static const Font& of(Face face);

    std::string_view file() const { return file_; }
    int em() const { return em_; }
    int ascent() const { return ascent_; }
    int descent() const { return descent_; }  // below the base line, positive
    std::uint16_t glyph(char32_t letter) const { return letter < glyphs_.size() ? glyphs_[letter] : 0; }
    int advance(std::uint16_t glyph) const { return advances_[glyph]; }
    int kerning(std::uint16_t left, std::uint16_t right) const {
        return kerning_[static_cast<std::size_t>(left) * advances_.size() + right];
    }
    std::size_t glyphCount() const { return advances_.size(); }

    struct Placed {
        std::uint16_t glyph;
        char32_t letter;
        int x;  // from the left edge of the text
    };
    /** Places the letters of a text and answers its width. `spacing` is in thousandths of the font size. */
    int place(std::string_view text, int spacing, std::vector<Placed>& letters) const;
    int width(std::string_view text, int spacing = 0) const;

    explicit Font(std::string_view file);

  private:
    template <class Each>
    int walk(std::string_view text, int spacing, Each each) const;

    std::string_view file_;
    int em_ = 1000, ascent_ = 0, descent_ = 0;
    std::vector<std::uint16_t> glyphs_;  // by letter
    std::vector<std::uint16_t> advances_;
    std::vector<std::int16_t> kerning_;  // left glyph * glyphs + right glyph
};

/** A table of a TrueType file, empty when it is missing. */
std::string_view fontTable(std::string_view file, std::string_view name);
/** These read big-endian numbers from a font table, and 0 beyond its end. */
unsigned read16(std::string_view table, std::size_t at);
std::uint32_t read32(std::string_view table, std::size_t at);

/** Converts a font size from hundredths of a point to hundredths of a millimetre. */
constexpr double onPaper(int size) { return size * 25.4 / 72; }

}  // namespace print
