/*
 * Carries requests to the add-ons and makes their replies readable. Caller::ask() converts the
 * request, calls the function and splits its reply at each bar into the fields that Answer reads.
 */
#include "sales/fiscal/addon_calls.h"

#include <charconv>

#include "addons/kelbadds.h"
#include "addons/request/request.h"
#include "runtime/host/encoding.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/values/text.h"

namespace shop::sales {

// The whole field must be a number: "12" gives 12, while "12a", an empty field or a value beyond
// 32 bits gives 0.
std::int32_t Answer::number(std::size_t at) const {
    const std::string digits = field(at);
    std::int32_t value = 0;
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), value);
    return end == digits.data() + digits.size() ? value : 0;
}

std::string Answer::text() const {
    std::string all;
    const std::size_t first = code() == -1 ? 1 : 0;  // that code is the add-ons' own, and tells nobody anything
    for (std::size_t at = first; at < fields.size(); ++at)
        if (!fields[at].empty()) all += (all.empty() ? "" : " · ") + fields[at];
    return all.empty() ? "No hubo respuesta." : all;
}

Answer Caller::ask(Function function, const std::string& request) {
    _IfCarpeta(host::fromPath(host::programFolder()).c_str());
    Answer answer{fiscal::split(host::toUtf8(call(function, forAddons(request))), '|')};
    for (std::string& field : answer.fields) field.resize(qv::clip(field).size());
    return answer;
}

std::string forAddons(std::string_view utf8) {
    std::string result;
    while (!utf8.empty()) {
        // The difference in length before and after taking one character is its size in bytes, so
        // each is converted, or replaced, alone.
        const std::string_view rest = utf8;
        qv::takeCharacter(utf8);
        result += host::toWindows1252(rest.substr(0, rest.size() - utf8.size())).value_or("?");
    }
    return result;
}

}  // namespace shop::sales
