#include "runtime/host/files.h"

#include <fstream>
#include <sstream>

namespace host {

std::filesystem::path toPath(std::string_view utf8) { return std::u8string(utf8.begin(), utf8.end()); }

std::string fromPath(const std::filesystem::path& path) {
    const std::u8string name = path.u8string();
    return {name.begin(), name.end()};
}

std::optional<std::string> readFile(const std::filesystem::path& file) {
    std::ifstream in(file, std::ios::binary);
    std::ostringstream content;
    if (!in || (in.peek() != EOF && !(content << in.rdbuf()))) return std::nullopt;
    return content.str();
}

}  // namespace host
