#include "runtime/host/ini.h"

#include <algorithm>
#include <charconv>

#include "runtime/host/encoding.h"
#include "runtime/host/files.h"
#include "runtime/host/log.h"
#include "runtime/host/private_files.h"
#include "runtime/values/text.h"

namespace host {
namespace {

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";

std::string_view trim(std::string_view text) {
    const auto begin = text.find_first_not_of(" \t\r");
    return begin == text.npos ? "" : text.substr(begin, text.find_last_not_of(" \t\r") + 1 - begin);
}

bool inQuotes(std::string_view value) {
    return value.size() > 1 && value.front() == value.back() && (value.front() == '"' || value.front() == '\'');
}

std::string_view valueOf(std::string_view line) {
    const std::string_view value = trim(line.substr(line.find('=') + 1));
    return inQuotes(value) ? value.substr(1, value.size() - 2) : value;
}

std::string oneLine(std::string_view text) {
    std::string line(text);
    std::replace_if(line.begin(), line.end(), [](char c) { return c == '\n' || c == '\r' || c == '\0'; }, ' ');
    return line;
}

/** Quotes a value that has blanks at its ends. A value of blanks alone is written as empty. */
std::string written(std::string_view value) {
    const std::string line = oneLine(trim(value).empty() ? "" : value);
    return line != trim(line) || inQuotes(line) ? '"' + line + '"' : line;
}

std::string decoded(std::string_view bytes) { return fromUtf16(bytes).value_or(toUtf8(bytes)); }

/** The station's settings hold the password of the database, and may have been copied from another till. */
const std::filesystem::path& closedIfSecret(const std::filesystem::path& file) {
    if (qv::lower(fromPath(file.filename())) == "quorvis.ini") closeToOthers(file);
    return file;
}

/** An 8-bit encoding stays; plain, new and UTF-16 files become 8-bit, which all programs of a station can read. */
std::string encoded(const std::string& utf8, std::string_view before) {
    if (before.starts_with(kUtf8Mark)) return std::string(kUtf8Mark) + utf8;
    const bool plain = std::all_of(before.begin(), before.end(), [](char c) { return (c & 0x80) == 0; });
    if (!plain && isUtf8(before)) return utf8;
    const auto bytes = toWindows1252(utf8);
    return bytes && toUtf8(*bytes) == utf8 ? *bytes : utf8;
}

}  // namespace

Ini::Ini(std::filesystem::path file) : file_(std::move(file)) {
    parse(decoded(readFile(closedIfSecret(file_)).value_or("")));
}

void Ini::parse(std::string_view utf8) {
    if (utf8.starts_with(kUtf8Mark)) utf8.remove_prefix(kUtf8Mark.size());
    lineEnd_ = utf8.empty() || utf8.find("\r\n") != utf8.npos ? "\r\n" : "\n";
    lines_.clear();
    std::string section;
    while (!utf8.empty()) {
        const auto end = std::min(utf8.find('\n'), utf8.size());
        std::string_view line = utf8.substr(0, end);
        utf8.remove_prefix(std::min(end + 1, utf8.size()));
        if (line.ends_with('\r')) line.remove_suffix(1);

        const std::string_view content = trim(line);
        std::string key;
        if (content.starts_with('[')) {
            section = qv::lower(trim(content.substr(1, content.find(']') - 1)));
        } else if (const auto equals = content.find('='); equals != content.npos && !content.starts_with(';')) {
            key = qv::lower(trim(content.substr(0, equals)));
        }
        lines_.push_back({std::string(line), section, std::move(key)});
    }
}

std::string Ini::get(std::string_view section, std::string_view key, std::string_view missing) const {
    const std::string wantedSection = qv::lower(section), wantedKey = qv::lower(key);
    for (const Line& line : lines_)
        if (line.key == wantedKey && line.section == wantedSection && !line.key.empty())
            return std::string(valueOf(line.text));
    return std::string(missing);
}

int Ini::number(std::string_view section, std::string_view key, int missing) const {
    const std::string text = get(section, key, std::to_string(missing));
    int value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

std::vector<std::string> Ini::sections() const {
    std::vector<std::string> names;
    for (const Line& line : lines_)
        if (const std::string_view content = trim(line.text); content.starts_with('['))
            names.emplace_back(trim(content.substr(1, content.find(']') - 1)));
    return names;
}

std::vector<std::string> Ini::keys(std::string_view section) const {
    std::vector<std::string> names;
    for (const Line& line : lines_)
        if (!line.key.empty() && line.section == qv::lower(section))
            names.emplace_back(trim(std::string_view(line.text).substr(0, line.text.find('='))));
    return names;
}

void Ini::set(std::string_view section, std::string_view key, std::string_view value) {
    change({oneLine(section), oneLine(key), std::string(value)});
}
void Ini::set(std::string_view section, std::string_view key, int value) { set(section, key, std::to_string(value)); }
void Ini::remove(std::string_view section, std::string_view key) {
    change({std::string(section), std::string(key), std::nullopt});
}
void Ini::remove(std::string_view section) { change({std::string(section), "", std::nullopt}); }

void Ini::change(Change change) {
    apply(change);
    changes_.push_back(std::move(change));
}

void Ini::apply(const Change& change) {
    if (change.value) return put(change);
    std::erase_if(lines_, [section = qv::lower(change.section), key = qv::lower(change.key)](const Line& line) {
        return line.section == section && (key.empty() || line.key == key);
    });
}

void Ini::put(const Change& change) {
    Line line{change.key + "=" + written(*change.value), qv::lower(change.section), qv::lower(change.key)};
    auto place = lines_.end();  // behind the last line of the section that says something
    for (auto i = lines_.begin(); i != lines_.end(); ++i) {
        if (i->section != line.section) continue;
        if (i->key == line.key) {
            i->text = i->text.substr(0, i->text.find('=') + 1) + written(*change.value);
            return;
        }
        if (!trim(i->text).empty()) place = i + 1;
    }
    if (place == lines_.end() && (lines_.empty() || lines_.back().section != line.section))
        place = lines_.insert(lines_.end(), {"[" + change.section + "]", line.section, ""}) + 1;
    lines_.insert(place, std::move(line));
}

std::string Ini::text() const {
    std::string all;
    for (const Line& line : lines_) all += line.text + lineEnd_;
    return all;
}

void Ini::saveOrLog() {
    if (!save()) log("Could not write " + fromPath(file_));
}

bool Ini::save() {
    if (changes_.empty()) return true;
    const FolderLock lock(file_);
    std::error_code error;
    const auto before = readFile(file_);
    if (!before && std::filesystem::exists(file_, error)) return false;  // there but not readable: do not replace it
    closedIfSecret(file_);
    parse(decoded(before.value_or("")));
    for (const Change& change : changes_) apply(change);
    const std::string after = encoded(text(), before.value_or(""));
    if (after != before && !replaceFile(file_, after)) return false;
    if (!before) shareWithGroup(file_);
    changes_.clear();
    return true;
}

}  // namespace host
