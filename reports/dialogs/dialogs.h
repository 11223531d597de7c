#pragma once
#include <string>
#include <string_view>

#include "reports/launch.h"
#include "runtime/windows/window.h"

namespace shop::reports {

/**
 * Windows that a print format opens by name before it reads its rows: lists to pick from, and questions whose answers are
 * variables of the run. Each family is one window with a table. What a window leaves in "Cancelo": "No" = accepted, "Si" =
 * left in any way; lists that are opened inside of another window leave it alone.
 */

/** Each makes one of its family known to the report; false: it has none of that name. */
bool addPickList(Launch& run, std::string_view name);
bool addQuestions(Launch& run, std::string_view name);
bool addOptions(Launch& run, std::string_view name);

/**
 * A code with its name beside it, and its list behind F2 and the icon. One that does not exist opens the list, too; when
 * that is left without a choice, the code stays, and is taken as it is the next time. It shows unless `all` is ticked.
 */
void codeField(ui::Window& w, Launch& run, const std::string& caption, const qv::Variable& code, const char* list,
               const bool& all);

}  // namespace shop::reports
