#pragma once
#include <string>
#include <string_view>

namespace shop {

/** A tokenizer for the texts that describe the menu and the rights. Both functions consume what they answer. */

/** The next line that is neither empty nor a comment (#). */
bool nextLine(std::string_view& text, std::string_view& line);
/** The next word, or what stands in quotation marks; `quoted` tells which. */
std::string nextWord(std::string_view& line, bool& quoted);

}  // namespace shop
