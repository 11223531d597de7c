#pragma once
#include <string>
#include <string_view>

namespace print {

/** Looks up a text of the reports by section and key. "lrb_nls.ini" beside the program can override it. */
std::string NLS(std::string_view section, std::string_view key);

}  // namespace print
