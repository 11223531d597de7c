#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace host {

/**
 * A settings file of plain KEY=VALUE lines below [section] lines, as other programs of the station read and write it
 * too: backslashes are ordinary, letter case does not count, and whatever we do not know stays where it is.
 *
 * It is read once, when made. `save` takes the file as it is by then and changes only what was set here, so programs
 * that share a file do not undo each other's changes.
 */
class Ini {
  public:
    explicit Ini(std::filesystem::path file);  // a file that is not there reads as an empty one

    std::string get(std::string_view section, std::string_view key, std::string_view missing = "") const;
    int number(std::string_view section, std::string_view key, int missing = 0) const;  // what is no number gives 0
    std::vector<std::string> sections() const;
    std::vector<std::string> keys(std::string_view section) const;

    void set(std::string_view section, std::string_view key, std::string_view value);
    void set(std::string_view section, std::string_view key, int value);
    void remove(std::string_view section, std::string_view key);
    void remove(std::string_view section);

    [[nodiscard]] bool save();  // false: the file could not be written and is as it was
    /** Saves values that are only a convenience. A failure goes to the log and stops nothing. */
    void saveOrLog();

  private:
    struct Line {
        std::string text;
        std::string section, key;  // in small letters; a line without key is a heading, a comment or empty
    };
    struct Change {
        std::string section, key;          // without key: the whole section
        std::optional<std::string> value;  // none: removed
    };
    void parse(std::string_view utf8);
    void apply(const Change& change);
    void put(const Change& change);
    void change(Change change);
    std::string text() const;

    std::filesystem::path file_;
    std::vector<Line> lines_;
    std::vector<Change> changes_;
    std::string lineEnd_;
};

}  // namespace host
