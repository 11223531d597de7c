#pragma once
#include <string>
#include <string_view>

namespace qv {

/**
 * The order of texts, the same as the database server's: letter case and trailing blanks do not count, accents do, and
 * Ñ comes after N. Keys compare byte by byte, so any database can index them.
 */
std::string sortKey(std::string_view utf8);
/** Compares two texts as their sort keys would, only faster. Answers less than, equal to or greater than 0. */
int compareTexts(std::string_view a, std::string_view b);
/** The small letter without its accent, as texts are ordered first. Ñ is a letter of its own. */
char32_t plainLetter(char32_t letter);
std::string withoutAccents(std::string_view utf8);
inline bool sameText(std::string_view a, std::string_view b) { return compareTexts(a, b) == 0; }

}  // namespace qv
