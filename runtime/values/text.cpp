#include "runtime/values/text.h"

namespace qv {
namespace {

bool starts(char byte) { return (byte & 0xC0) != 0x80; }  // the first byte of a character

/** Letters of the languages our users write: Latin-1 and the pairs of Latin Extended-A. */
template <class Change>
std::string changed(std::string_view utf8, Change change) {
    std::string result(utf8);
    for (std::size_t i = 0; i < result.size(); ++i) {
        const auto byte = static_cast<unsigned char>(result[i]);
        if (byte < 0x80) {
            result[i] = static_cast<char>(change(byte));
        } else if ((byte & 0xE0) == 0xC0 && i + 1 < result.size()) {
            const unsigned letter = change((byte & 0x1Fu) << 6 | (static_cast<unsigned char>(result[i + 1]) & 0x3Fu));
            result[i] = static_cast<char>(0xC0 | letter >> 6);
            result[++i] = static_cast<char>(0x80 | (letter & 0x3F));
        }
    }
    return result;
}

bool extendedPair(unsigned c) { return (c >= 0x100 && c < 0x138) || (c >= 0x14A && c < 0x178); }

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
    if (utf8.size() <= characters) return utf8;
    std::size_t i = 0;
    for (; i < utf8.size(); ++i)
        if (starts(utf8[i]) && characters-- == 0) break;
    return utf8.substr(0, i);
}

std::string upper(std::string_view utf8) {
    return changed(utf8, [](unsigned c) -> unsigned {
        if ((c >= 'a' && c <= 'z') || (c >= 0xE0 && c <= 0xFE && c != 0xF7)) return c - 32;
        return c == 0xFF ? 0x178 : extendedPair(c) ? c & ~1u : c;
    });
}

std::string lower(std::string_view utf8) {
    return changed(utf8, [](unsigned c) -> unsigned {
        if ((c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xDE && c != 0xD7)) return c + 32;
        return c == 0x178 ? 0xFF : extendedPair(c) ? c | 1u : c;
    });
}

}  // namespace qv
