#pragma once
#include <string>
#include <string_view>

namespace print {

/** A text of reports and of their tree, by section and key. "lrb_nls.ini" beside the program may hold another one. */
std::string NLS(std::string_view section, std::string_view key);

}  // namespace print
