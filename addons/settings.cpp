/*
 * Reads and writes small KEY=VALUE files and converts between the Windows-1252 of requests and
 * answers, UTF-8 and the paths of the system. A Values object loads its file when it is made,
 * answers from memory afterwards and touches the disk again in save, which goes through writeFile.
 * Changes that are set but not saved are lost with the object.
 */
#include "addons/settings.h"

#include <cstdlib>
#include <fstream>

#include "addons/disk.h"
#include "addons/request/request.h"

namespace fiscal {
namespace {

// Windows-1252 from 0x80 to 0x9F; all other bytes are their own characters.
constexpr char16_t SPECIAL[] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
                                0x2039, 0x0152, 0x8D,   0x017D, 0x8F,   0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
                                0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

constexpr std::string_view written = "%3D";  // a "=" within a key, such as that of a serial

std::string replaced(std::string text, std::string_view from, std::string_view to) {
    for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}

}  // namespace

std::filesystem::path utf8Path(std::string_view name) { return std::u8string(name.begin(), name.end()); }

std::filesystem::path windowsPath(std::string_view name) {
    std::u16string wide;
    // 0x80 becomes U+20AC through the table, while 0xF1 stays U+00F1. The byte has to be unsigned,
    // or those from 0x80 on could compare as negative.
    for (const unsigned char c : name) wide += c >= 0x80 && c < 0xA0 ? SPECIAL[c - 0x80] : char16_t(c);
    return wide;
}

std::string utf8(const std::filesystem::path& path) {
    const std::u8string text = path.u8string();
    return {text.begin(), text.end()};
}

std::string answerField(std::string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const unsigned char c = text[i];
        // C3 B1 gives (3 << 6) | 0x31 = 0xF1. A longer sequence gives one '?' for its lead byte,
        // while its continuation bytes match no branch and vanish.
        if (c < 0x80)
            result += c == '|' || c < ' ' ? ' ' : char(c);
        else if ((c == 0xC2 || c == 0xC3) && i + 1 < text.size())
            result += char((c & 3) << 6 | (text[++i] & 0x3F));
        else if (c >= 0xC0)
            result += '?';
    }
    return result;
}

void writeFile(const std::filesystem::path& file, std::string_view content) {
    std::filesystem::path temporary = file;
    temporary += ".tmp";
    if (disk::write(temporary, content) && disk::rename(temporary, file)) return;
    // With an error code, a failed remove does not throw in place of the Failure below.
    std::error_code error;
    std::filesystem::remove(temporary, error);
    throw Failure("No se pudo escribir \"" + utf8(file) + "\". Revise que la carpeta exista y permita escribir.");
}

Values::Values(std::filesystem::path file) : file_(std::move(file)) {
    std::ifstream in(file_, std::ios::binary);
    for (std::string line; std::getline(in, line);) {
        while (!line.empty() && (line.back() == '\r' || line.back() == ' ')) line.pop_back();
        // Cuts at the first "=", so values may hold more of them. Lines without one, such as
        // "[KelbAdds]", are skipped, and of a repeated key the last line counts.
        if (const std::size_t at = line.find('='); at != std::string::npos)
            values_[replaced(line.substr(0, at), written, "=")] = line.substr(at + 1);
    }
}

std::string Values::get(const std::string& key, const std::string& missing) const {
    const auto found = values_.find(key);
    return found == values_.end() ? missing : found->second;
}

long long Values::number(const std::string& key, long long missing) const {
    const std::string text = get(key);
    return text.empty() ? missing : std::strtoll(text.c_str(), nullptr, 10);
}

void Values::save() const {
    std::string text;
    for (const auto& [key, value] : values_) text += replaced(key, "=", written) + '=' + value + '\n';
    writeFile(file_, text);
}

}  // namespace fiscal
