#pragma once
#include <algorithm>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "addons/request/request.h"

namespace fiscal {

constexpr char PART = '\x02';  // between the parts of a field

/** The members of a record in the order in which a line holds them; monostate is a field without meaning. */
template <typename Record>
using Field = std::variant<std::monostate, std::string Record::*, Parts Record::*>;
template <typename Record>
using Fields = std::vector<Field<Record>>;

/** Replaces the separators of fields, parts and lines in a text by blanks. */
inline std::string clean(std::string text) {
    const std::string_view separators("|\r\n\t\x02\0", 6);
    for (char& c : text) c = separators.find(c) == std::string_view::npos ? c : ' ';
    return text;
}

inline std::string join(const Parts& parts) {
    std::string text;
    for (const std::string& part : parts) text += (&part == &parts[0] ? "" : std::string(1, PART)) + clean(part);
    return text;
}

template <typename Record>
std::string writeFields(const Record& record, const Fields<Record>& fields) {
    std::string line;
    for (const auto& field : fields) {
        if (const auto text = std::get_if<std::string Record::*>(&field)) line += clean(record.*(*text));
        if (const auto parts = std::get_if<Parts Record::*>(&field)) line += join(record.*(*parts));
        line += '|';
    }
    return line;
}

}  // namespace fiscal
