/*
 * Works on UTF-8 texts by character: cutting, counting, changing case and reading code points. The
 * text versions of upper and lower run through one helper that calls the versions for single
 * letters. Case changes reach up to U+017E; what lies beyond stays as it is.
 */
#include "runtime/values/text.h"

namespace qv {
namespace {

bool starts(char byte) { return (byte & 0xC0) != 0x80; }  // the first byte of a character

/** Changes the letter case of a text. `from` is the first ASCII letter of those that change. */
template <class Change>
std::string changed(std::string_view utf8, unsigned from, Change change) {
    std::string result(utf8);
    for (std::size_t i = 0; i < result.size(); ++i) {
        const auto byte = static_cast<unsigned char>(result[i]);
        if (byte < 0x80) {
            // The subtraction is unsigned, so bytes before the first letter wrap to large numbers
            // and fail the test too.
            if (byte - from < 26) result[i] = static_cast<char>(byte ^ 0x20);
        } else if ((byte & 0xE0) == 0xC0 && i + 1 < result.size()) {
            // Letters of two bytes stay at two bytes, so the text keeps its size: ñ is C3 B1, its
            // code F1 becomes D1, and Ñ is written as C3 91.
            const char32_t letter = change((byte & 0x1Fu) << 6 | (static_cast<unsigned char>(result[i + 1]) & 0x3Fu));
            result[i] = static_cast<char>(0xC0 | letter >> 6);
            result[++i] = static_cast<char>(0x80 | (letter & 0x3F));
        }
    }
    return result;
}

/** Beyond Latin-1 a capital and its small letter are neighbours: the capital is even in some ranges, odd in others. */
bool evenCapital(char32_t c) {
    return (c >= 0x100 && c < 0x130) || (c >= 0x132 && c < 0x138) || (c >= 0x14A && c < 0x178);
}
bool oddCapital(char32_t c) { return (c >= 0x139 && c < 0x149) || (c >= 0x179 && c < 0x17F); }

}  // namespace

std::string_view clip(std::string_view text) {
    const auto end = text.find_last_not_of(' ');
    return text.substr(0, end == text.npos ? 0 : end + 1);
}

std::size_t length(std::string_view utf8) {
    std::size_t count = 0;
    for (const char c : utf8) count += starts(c);
    return count;
}

std::string_view first(std::string_view utf8, std::size_t characters) {
    // A text has no more characters than bytes, so a short one needs no counting.
    if (utf8.size() <= characters) return utf8;
    std::size_t i = 0;
    for (; i < utf8.size(); ++i)
        if (starts(utf8[i]) && characters-- == 0) break;
    // The loop stops at the start of the first unwanted character, so none is split: two
    // characters of "ñandú" are three bytes.
    return utf8.substr(0, i);
}

char32_t upper(char32_t c) {
    // F7 is the division sign in the middle of the small letters; the multiplication sign D7 is
    // left out of lower() likewise.
    if ((c >= 'a' && c <= 'z') || (c >= 0xE0 && c <= 0xFE && c != 0xF7)) return c - 32;
    if (c == 0xFF) return 0x178;
    // Both formulas leave a capital unchanged: 0x13A and 0x139 both give 0x139.
    return evenCapital(c) ? c & ~char32_t(1) : oddCapital(c) ? (c - 1) | 1 : c;
}

char32_t lower(char32_t c) {
    if ((c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xDE && c != 0xD7)) return c + 32;
    if (c == 0x178) return 0xFF;
    return evenCapital(c) ? c | 1 : oddCapital(c) ? (c + 1) & ~char32_t(1) : c;
}

std::string upper(std::string_view utf8) {
    return changed(utf8, 'a', [](char32_t c) { return upper(c); });
}

std::string lower(std::string_view utf8) {
    return changed(utf8, 'A', [](char32_t c) { return lower(c); });
}

// The text must not be empty, since its first byte is read at once.
char32_t takeCharacter(std::string_view& utf8) {
    const auto lead = static_cast<unsigned char>(utf8.front());
    std::size_t bytes = 1;
    char32_t c = lead;
    if (lead >= 0xC0) {
        bytes = lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : 2;
        // Keeps the payload bits of the first byte: 0x1F for two bytes, 0x0F for three, 0x07 for
        // four.
        c = lead & (0x7F >> bytes);
        for (std::size_t i = 1; i < bytes && i < utf8.size(); ++i)
            c = c << 6 | (static_cast<unsigned char>(utf8[i]) & 0x3F);
    }
    // A character cut off at the end takes what is left, so loops that call this until the text is
    // empty do finish.
    utf8.remove_prefix(bytes < utf8.size() ? bytes : utf8.size());
    return c;
}

}  // namespace qv
