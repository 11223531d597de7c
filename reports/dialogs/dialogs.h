#pragma once
#include <string>
#include <string_view>

#include "data/tables/inventml.h"
#include "reports/report_run.h"
#include "runtime/windows/window.h"

namespace shop::reports {

/**
 * Windows that a print format opens by name before it reads its rows: lists to pick from, and questions whose answers are
 * variables of the run. Each family is one window with a table. What a window leaves in "Cancelo": "No" = accepted, "Si" =
 * left in any way; lists that are opened inside of another window leave it alone.
 */

/** Each of these binds one of its family of windows to the report. False: the family has no window of that name. */
bool addPickList(ReportRun& run, std::string_view name);
bool addQuestions(ReportRun& run, std::string_view name);
bool addOptions(ReportRun& run, std::string_view name);
bool addMovementOptions(ReportRun& run, std::string_view name);

/** Asks how many labels of a product to print, and proposes its stock. Returns 0 if the user cancels. */
qv::Number GetCantidad(const InventML& product, const qv::Number& stock);

/** Refuses a first day after the last one. False: the user was told so, and the focus is in `firstField`. */
bool ensureDatesInOrder(ui::Window& w, ui::Control& firstField, const qv::Value& first, const qv::Value& last,
                        const char* title = "Mensaje de Advertencia");

/**
 * Adds an entry for a code, with its name beside it and a list behind F2 and the icon. The list also opens for a code that
 * does not exist. If the user leaves it without a choice, the code stays, and is accepted the next time. The entry is
 * hidden while `all` is ticked.
 */
ui::Control& codeField(ui::Window& w, ReportRun& run, const std::string& caption, const qv::Variable& code,
                       const char* list, const bool& all, std::function<void()> accepted = {});

}  // namespace shop::reports
