/*
 * Converts between UTF-8, UTF-16 and Windows-1252 by way of single code points. take() reads one
 * from UTF-8 and append() writes one, and the public functions loop over them. Input that does not
 * fit gives no value, except in toUtf8, which then reads the whole text as Windows-1252. One table
 * serves both directions for the bytes 0x80 to 0x9F.
 */
#include "runtime/host/encoding.h"

namespace host {
namespace {

// What the bytes 0x80 to 0x9F mean; the five without a character stand for themselves, so that no byte is lost.
constexpr char16_t kUpperControls[32] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                         0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                         0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                         0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

/** Takes the first character off a text. Answers nothing when the text is not UTF-8. */
std::optional<char32_t> take(std::string_view& text) {
    // The text must not be empty. It is shortened only on success.
    const unsigned char lead = text[0];
    // The first byte tells the length. 0x80 to 0xBF only continue a character, 0xC0 and 0xC1 could
    // only start overlong forms, and from 0xF5 on the value would pass 0x10FFFF.
    const std::size_t size = lead < 0x80   ? 1
                             : lead < 0xC2 ? 0
                             : lead < 0xE0 ? 2
                             : lead < 0xF0 ? 3
                             : lead < 0xF5 ? 4
                                           : 0;
    if (size == 0 || size > text.size()) return std::nullopt;
    // The mask strips the length bits. For C3 B1, 0xC3 & 0x1F is 3, and 3 << 6 | 0x31 gives 0xF1,
    // the letter ñ.
    char32_t character = size == 1 ? lead : lead & (0x7F >> size);
    for (std::size_t i = 1; i < size; ++i) {
        if ((text[i] & 0xC0) != 0x80) return std::nullopt;
        character = character << 6 | (text[i] & 0x3F);
    }
    constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    // Refuses a character written longer than it needs, such as E0 80 80, and the surrogate
    // halves, which are no characters.
    if (character < kSmallest[size] || (character >= 0xD800 && character < 0xE000) || character > 0x10FFFF)
        return std::nullopt;
    text.remove_prefix(size);
    return character;
}

// Writes the lead byte and then six bits for each following one: 0x20AC has two following and
// becomes E2 82 AC.
void append(std::string& utf8, char32_t c) {
    const int following = c < 0x80 ? 0 : c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
    constexpr unsigned kLeads[] = {0, 0xC0, 0xE0, 0xF0};
    utf8 += char(kLeads[following] | c >> 6 * following);
    for (int i = following - 1; i >= 0; --i) utf8 += char(0x80 | (c >> 6 * i & 0x3F));
}

}  // namespace

std::optional<std::string> fromUtf16(std::string_view bytes) {
    if (bytes.size() < 2) return std::nullopt;
    // Without a mark the zero byte of a first character below 0x100 decides: 00 41 has the high
    // byte first, 41 00 the low one.
    const bool highFirst = bytes.starts_with("\xFE\xFF") || (!bytes[0] && bytes[1]);
    if (!highFirst && !bytes.starts_with("\xFF\xFE") && !(bytes[0] && !bytes[1])) return std::nullopt;
    const auto unitAt = [&](std::size_t at) -> char32_t {
        // Past the end the answer is 0, so a first half at the very end finds no partner.
        if (at + 1 >= bytes.size()) return 0;
        return static_cast<unsigned char>(bytes[at + !highFirst]) << 8 |
               static_cast<unsigned char>(bytes[at + highFirst]);
    };
    const auto isHalf = [](char32_t unit, char32_t first) { return unit >= first && unit < first + 0x400; };
    std::string utf8;
    for (std::size_t at = unitAt(0) == 0xFEFF ? 2 : 0; at + 1 < bytes.size(); at += 2) {
        char32_t c = unitAt(at);
        if (isHalf(c, 0xD800) && isHalf(unitAt(at + 2), 0xDC00)) {
            at += 2;
            // D83D and DE00 make 0x10000 + 0xF400 + 0x200, which is 0x1F600.
            c = 0x10000 + ((c - 0xD800) << 10) + (unitAt(at) - 0xDC00);
        }
        // A half without its partner becomes the replacement character, since UTF-8 has no valid
        // form for it.
        append(utf8, isHalf(c, 0xD800) || isHalf(c, 0xDC00) ? 0xFFFD : c);
    }
    return utf8;
}

bool isUtf8(std::string_view bytes) {
    while (!bytes.empty())
        if (!take(bytes)) return false;
    return true;
}

std::string toUtf8(std::string_view bytes) {
    // One invalid sequence is enough to have every byte read as Windows-1252, also those that
    // would form UTF-8.
    if (isUtf8(bytes)) return std::string(bytes);
    std::string utf8;
    for (const unsigned char byte : bytes)
        append(utf8, byte >= 0x80 && byte < 0xA0 ? kUpperControls[byte - 0x80] : byte);
    return utf8;
}

std::optional<std::string> toWindows1252(std::string_view utf8) {
    std::string bytes;
    while (!utf8.empty()) {
        const auto character = take(utf8);
        if (!character) return std::nullopt;
        int byte = *character < 0x80 || (*character >= 0xA0 && *character < 0x100) ? int(*character) : -1;
        // Only characters without a direct byte are searched: 0x20AC stands at index 0 and becomes
        // 0x80.
        for (int i = 0; i < 32 && byte < 0; ++i)
            if (kUpperControls[i] == *character) byte = 0x80 + i;
        if (byte < 0) return std::nullopt;
        bytes += char(byte);
    }
    return bytes;
}

}  // namespace host
