#pragma once
#include <string>
#include <vector>

#include "runtime/windows/window.h"

namespace print {

/** For a drop list: no printer under the caption `none`, the system's printers, and the present one also while it is away. */
std::vector<ui::Choice> printerChoices(const char* none, const std::string& present);

}  // namespace print
