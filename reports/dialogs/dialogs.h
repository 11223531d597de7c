#pragma once
#include <string>
#include <string_view>

#include "data/tables/inventml.h"
#include "reports/launch.h"
#include "runtime/windows/window.h"

namespace shop::reports {

/**
 * Windows that a print format opens by name before it reads its rows: lists to pick from, and questions whose answers are
 * variables of the run. Each family is one window with a table. What a window leaves in "Cancelo": "No" = accepted, "Si" =
 * left in any way; lists that are opened inside of another window leave it alone.
 */

/** Each of these binds one of its family of windows to the report. False: the family has no window of that name. */
bool addPickList(Launch& run, std::string_view name);
bool addQuestions(Launch& run, std::string_view name);
bool addOptions(Launch& run, std::string_view name);
bool addMovementOptions(Launch& run, std::string_view name);

/** Asks how many labels of a product to print, and proposes its stock; leaving the window answers 0. */
qv::Number GetCantidad(const InventML& product, const qv::Number& stock);

/** Whether the first day is not after the last; otherwise the user is told and stands in the field of the first. */
bool ensureDatesInOrder(ui::Window& w, ui::Control& firstField, const qv::Value& first, const qv::Value& last,
                        const char* title = "Mensaje de Advertencia");

/**
 * A code with its name beside it, and its list behind F2 and the icon. One that does not exist opens the list, too; when
 * that is left without a choice, the code stays, and is taken as it is the next time. It shows unless `all` is ticked.
 */
ui::Control& codeField(ui::Window& w, Launch& run, const std::string& caption, const qv::Variable& code,
                       const char* list, const bool& all, std::function<void()> accepted = {});

}  // namespace shop::reports
