#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace host {

bool isUtf8(std::string_view bytes);
std::string toUtf8(std::string_view bytes);                       // what is no UTF-8 is taken as Windows-1252
std::optional<std::string> fromUtf16(std::string_view bytes);     // as UTF-8, without its mark; none: it is no UTF-16
std::optional<std::string> toWindows1252(std::string_view utf8);  // none: a character has no place in it

}  // namespace host
