#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <string_view>

namespace fiscal {

std::filesystem::path utf8Path(std::string_view name);
std::filesystem::path windowsPath(std::string_view name);  // from Windows-1252
std::string utf8(const std::filesystem::path& path);
/** Converts a text into a field of an answer: Windows-1252, without separators. */
std::string answerField(std::string_view utf8);

/** Writes the whole file under another name first, so that nobody ever reads half of it, and waits for the disk. */
void writeFile(const std::filesystem::path& file, std::string_view content);  // throws Failure

/** A file of KEY=VALUE lines. */
class Values {
  public:
    explicit Values(std::filesystem::path file);
    std::string get(const std::string& key, const std::string& missing = "") const;
    long long number(const std::string& key, long long missing = 0) const;
    void set(const std::string& key, const std::string& value) { values_[key] = value; }
    void set(const std::string& key, long long value) { set(key, std::to_string(value)); }
    void save() const;

  private:
    std::filesystem::path file_;
    std::map<std::string, std::string> values_;
};

}  // namespace fiscal
