/*
 * Cuts a text into lines and a line into words by shortening the views it is given; the caller
 * repeats nextLine, then nextWord on its result.
 */
#include "data/tokenizer.h"

#include <algorithm>

namespace shop {

bool nextLine(std::string_view& text, std::string_view& line) {
    while (!text.empty()) {
        line = text.substr(0, text.find('\n'));
        // The last line may lack a line break, hence the min.
        text.remove_prefix(std::min(text.size(), line.size() + 1));
        const std::size_t first = line.find_first_not_of(' ');
        if (first != line.npos && line[first] != '#') return true;
    }
    return false;
}

std::string nextWord(std::string_view& line, bool& quoted) {
    quoted = line.starts_with('"');
    if (quoted) line.remove_prefix(1);
    // Without a closing quotation mark, the rest of the line is the word. `"Two words" 5` gives
    // "Two words" and leaves `5`.
    const std::size_t end = std::min(line.find(quoted ? '"' : ' '), line.size());
    const std::string word(line.substr(0, end));
    line.remove_prefix(std::min(end + 1, line.size()));
    line.remove_prefix(std::min(line.find_first_not_of(' '), line.size()));
    return word;
}

}  // namespace shop
