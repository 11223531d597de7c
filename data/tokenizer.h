#pragma once
#include <string>
#include <string_view>

namespace shop {

/** How the texts are read that say what menu and user form show. Both take away what they answer. */

/** The next line that is neither empty nor a comment (#). */
bool nextLine(std::string_view& text, std::string_view& line);
/** The next word, or what stands in quotation marks; `quoted` tells which. */
std::string nextWord(std::string_view& line, bool& quoted);

}  // namespace shop
