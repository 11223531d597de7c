#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/store/table.h"

namespace qv {

/** A parsed JSON value. */
struct Json {
    enum Kind : std::uint8_t { null, boolean, number, text, array, object } kind = null;
    std::string value;  // a text without its quotes and escapes; a number as written; "true" or "false"
    std::vector<std::pair<std::string, Json>> members;  // of an array without names

    /** Parses a whole text, and answers false when it is not JSON. */
    static bool parse(std::string_view text, Json& json);
    /** Finds an object's member in any letter case. A missing member gives an empty value. */
    const Json& operator[](std::string_view name) const;
    std::string asText() const { return kind == text || kind == number || kind == boolean ? value : std::string(); }
    int asNumber(int missing = 0) const;
};

/** Writes objects, records, lists and arrays as JSON, and reads them back. */
class JsonText {
  public:
    /**
     * Sets how fields of this name are written: a picture, or "@BOOL" for true and false. An empty picture resets it.
     */
    JsonText& format(std::string_view name, std::string_view picture);

    std::string of(const Record& record) const;
    template <class Row>
    std::string of(const std::vector<Row>& rows) const {
        std::string items;
        for (const Row& row : rows) items += (items.empty() ? "" : ",") + of(static_cast<const Record&>(row));
        return "[" + items + "]";
    }
    static std::string of(const std::vector<std::string>& texts);
    static std::string of(const std::vector<std::int32_t>& numbers);
    static std::string of(const std::vector<bool>& flags);
    static std::string quoted(std::string_view text);

    /** Reads members into the fields of the same name and skips the others. False: the text is not such JSON. */
    bool read(std::string_view text, Record& record) const;
    template <class Row>
    bool read(std::string_view text, std::vector<Row>& rows) const {
        Json json;
        rows.clear();
        if (!Json::parse(text, json) || json.kind != Json::array) return false;
        for (const auto& [name, item] : json.members) assign(item, rows.emplace_back());
        return true;
    }

  private:
    void assign(const Json& object, Record& record) const;
    std::map<std::string, std::string> pictures_;  // by the field's name in capitals
};

/** An object, member by member: JsonObject().add("Cliente", "ANA").add("Total", 15).text() */
class JsonObject {
  public:
    JsonObject& add(std::string_view name, std::string_view text) { return put(name, JsonText::quoted(text)); }
    JsonObject& add(std::string_view name, const char* text) { return add(name, std::string_view(text)); }
    JsonObject& add(std::string_view name, bool yes) { return put(name, yes ? "true" : "false"); }
    JsonObject& add(std::string_view name, const Number& number) { return put(name, number.plain()); }
    JsonObject& add(std::string_view name, int number) { return put(name, std::to_string(number)); }
    JsonObject& put(std::string_view name, std::string_view json);  // what is JSON already
    std::string text() const { return "{" + members_ + "}"; }

  private:
    std::string members_;
};

}  // namespace qv
